#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/FxpVector.h>
#include <ktvarnex/type_basic/modes.h>

/// The output and accumulator types of a sum over one or more inputs. Each function returns null, or the diagnostic
/// that stopped it; it also stops, and returns null, when the client holds an error.

/// The output type has the length of the longest input, widened to an integer of the target. It covers the range of
/// every input, but not of their sum, and drops least significant bits where it has to.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aOutType,
                                                              VARNEX::FxpVector<fxpDataTypeProp> const& aInputs);
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aInputs, int aCount);

/// The accumulator type for a given output type holds every partial sum, as far as the target allows.
/// `aAreBitsDiscarded` tells whether a limit shortened it, except that on a microprocessor a wrapping sum is cut to the
/// length of int, or of a longer output, without setting the flag. Of the choices only the overflow mode is read. A
/// fixed-point sum needs one sign for each input, or the process ends.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(
    VarnexClientInterface& aClient, fxpDataTypeProp& aAccumulator, fxpDataTypeProp const& aOutType,
    VARNEX::FxpVector<fxpDataTypeProp> const& aInputs, VARNEX::FxpVector<fxpSign> const& aSigns,
    fxpOperationChoices const& aChoices, bool& aAreBitsDiscarded);
KTVARNEX_API tssvDiagnosticImpl*
fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aAccumulator,
                                      fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInputs,
                                      fxpSign const* aSigns, long aCount, fxpOperationChoices const* aChoices,
                                      bool* aAreBitsDiscarded);

/// The type in which a table lookup subtracts a breakpoint from its input: the accumulator of a saturating difference,
/// whatever overflow mode is passed. It may be longer than the target's largest integer.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectPrelookupBlockSubtractionDataType(fxpBlockProperties* aBlock,
                                                                            fxpDataTypeProp const* aBreakpointType,
                                                                            fxpDataTypeProp const* aInputType,
                                                                            fxpDataTypeProp* aOutType,
                                                                            fxpOperationChoices aChoices);
