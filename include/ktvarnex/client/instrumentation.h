#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <vector>

/// What a block's run produced: extremes, magnitudes, and whether all values were integers. The client's log keeps it,
/// unless the environment's data manager collects the values itself. The type given with a value is the one that it is
/// held in; a context without a client logs nothing.

/// Starts a log: counts, extremes and logging type anew. `aLocalSetting` 2 asks for counts only. With `aRegister`, the
/// data manager is told of the client, once.
KTVARNEX_API void fxpLogStruct_Init(fxpClientProp* aClient, int aLocalSetting, bool aRegister);
KTVARNEX_API void fxpLogStruct_Init(fxpBlockProperties* aBlock, int aLocalSetting, bool aRegister);

/// The type whose name is saved with the log.
KTVARNEX_API void fxpLogStruct_SetLogDataType(fxpBlockProperties* aBlock, int aTypeId);

KTVARNEX_API bool fxpLogActive(fxpBlockProperties const* aBlock);

/// Takes the data manager's record of the client away. The client isn't registered again.
KTVARNEX_API void fxpCleanUpDataManager(fxpBlockProperties* aBlock);

/// A run of real-world values, in whatever mode the log is. One call for many is the same as many calls.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double* aValues,
                                     unsigned long aCount);

/// One value in its fat form, or thin ones as they lie in a buffer: only in log mode 1.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                     fxpDataTypeProp const* aType);
KTVARNEX_API void fxpLogUpdateMinMaxSc(fxpBlockProperties* aBlock, char const* aValue, fxpDataTypeProp const* aType);
KTVARNEX_API void fxpLogUpdateMinMaxVec(fxpBlockProperties* aBlock, char const* aValues, fxpDataTypeProp const* aType,
                                        int aCount);

/// The two parts of logging a value that don't need the extremes.
KTVARNEX_API void fxpLogIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double aValue);
KTVARNEX_API void fxpLogHistogram(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double aValue);

/// Adds what the second block has logged to the first.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpBlockProperties* aSource);

// Operations with many outputs collect them first and log them in one pass. `aCollect` says whether the log is in
// mode 1; without a vector a value is logged at once.

KTVARNEX_API void addToInstrumentationVector(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                             fxpScalarOversized* aValue, bool const& aCollect,
                                             std::vector<double>* aValues);
KTVARNEX_API void instrumentationDispatcher(fxpBlockProperties* aBlock, std::vector<double>& aValues,
                                            fxpDataTypeProp const* aType, bool const& aCollect);
/// Puts every magnitude one bin higher than the others do, and a NaN into bin 0.
KTVARNEX_API void parallelInstrumentation(fxpBlockProperties* aBlock, std::vector<double>& aValues,
                                          fxpDataTypeProp const* aType);
KTVARNEX_API void instrumentIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                            std::vector<double>& aValues);
