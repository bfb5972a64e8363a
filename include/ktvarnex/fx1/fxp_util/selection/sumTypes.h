#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/FxpVector.h>
#include <ktvarnex/type_basic/modes.h>

/// The types of a sum over any number of inputs, at least one. A diagnostic that comes back stopped the selection.

/// The output: as long as the longest input.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aOutType,
                                                              VARNEX::FxpVector<fxpDataTypeProp> const& aInputs);
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                              fxpDataTypeProp const* aInputs, int aCount);

/// The accumulator for a given output: what all partial sums need, as far as the target allows. A sum that wraps may
/// lose bits above the output without a word; the flag tells of any other loss.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(
    VarnexClientInterface& aClient, fxpDataTypeProp& aAccumulator, fxpDataTypeProp const& aOutType,
    VARNEX::FxpVector<fxpDataTypeProp> const& aInputs, VARNEX::FxpVector<fxpSign> const& aSigns,
    fxpOperationChoices const& aChoices, bool& aAreBitsDiscarded);
KTVARNEX_API tssvDiagnosticImpl*
fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aAccumulator,
                                      fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInputs,
                                      fxpSign const* aSigns, long aCount, fxpOperationChoices const* aChoices,
                                      bool* aAreBitsDiscarded);

/// The type in which a table lookup subtracts a breakpoint, of the first type, from its input, of the second. It always
/// saturates.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectPrelookupBlockSubtractionDataType(fxpBlockProperties* aBlock,
                                                                            fxpDataTypeProp const* aBreakpointType,
                                                                            fxpDataTypeProp const* aInputType,
                                                                            fxpDataTypeProp* aOutType,
                                                                            fxpOperationChoices aChoices);
