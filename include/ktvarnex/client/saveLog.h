#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>

/// Saves a log by passing it, as a struct, to the host function "TessarilFixedPoint.ApplicationData.addDataFromSrc".

/// Saves the block's log and resets it. If the data manager has collected the values, only the names and event counts
/// are handed over, to the data manager. Nothing is saved if the log mode or the client's settings rule it out (see
/// `fxpClientProp`). `aName`, which may be null, becomes the context's path and the signal's name. The client's
/// `resetDiagnostics` is called too.
///
/// Returns null, the client's pending error, or the error that the host ran out of memory; after an error the log is
/// kept. Errors of the host function itself are discarded.
KTVARNEX_API tssvDiagnosticImpl* fxpInstrumentLogSaveNamed(fxpBlockProperties* aBlock, char const* aName);

/// Saves the minimum and maximum of one data item of a state chart. The first argument is unused, null texts count as
/// empty, and `aFixedExponent` is a signed number cast to unsigned. Failures are ignored.
KTVARNEX_API void fxpLogCorvelle(unsigned int, char* aSignalName, char* aPath, char* aDataName, int aDataId,
                                 fxpModeDataType aMode, bool aIsSigned, unsigned int aWordLength,
                                 unsigned int aFixedExponent, double aSlopeAdjustment, double aBias, double aMinimum,
                                 double aMaximum);
