#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>

/// Hands what a block's log holds to the host, or its counts to the data manager if that has collected the values, and
/// starts the log anew. The name becomes the context's path and the signal's name. Null when done; a log that the host
/// couldn't take stays.
KTVARNEX_API tssvDiagnosticImpl* fxpInstrumentLogSaveNamed(fxpBlockProperties* aBlock, char const* aName);

/// Hands the extremes of one data item of a state chart to the host.
KTVARNEX_API void fxpLogCorvelle(unsigned int, char* aSignalName, char* aPath, char* aDataName, int aDataId,
                                 fxpModeDataType aMode, bool aIsSigned, unsigned int aWordLength,
                                 unsigned int aFixedExponent, double aSlopeAdjustment, double aBias, double aMinimum,
                                 double aMaximum);
