#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <vector>

/// Logs the values that a block produces: their minimum and maximum, a histogram of their magnitudes, and whether all
/// were integers. The array operations call these functions for their outputs. The results go into the client's
/// `fxpLogStruct_tag`, unless the client is registered with the environment's data manager, which then receives the
/// values instead. `aType` is the type in which the values are held. With a null context, or one without a client,
/// nothing happens.

/// Resets the event counts, the extremes and the logging type, but not the histogram or the count of zeros, and sets
/// the log mode from the client's `getSystemSettingForDoMinMaxLog()`. `aLocalSetting` 2 lowers mode 1 to counts only.
/// `aRegister` registers the client with the data manager, at most once. The client must not be null.
KTVARNEX_API void fxpLogStruct_Init(fxpClientProp* aClient, int aLocalSetting, bool aRegister);
KTVARNEX_API void fxpLogStruct_Init(fxpBlockProperties* aBlock, int aLocalSetting, bool aRegister);

/// Sets the type whose name is saved with the log.
KTVARNEX_API void fxpLogStruct_SetLogDataType(fxpBlockProperties* aBlock, int aTypeId);

/// Whether the log mode is 1 (values) or 2 (counts only).
KTVARNEX_API bool fxpLogActive(fxpBlockProperties const* aBlock);

/// Removes the client from the data manager. The client keeps its id, so `fxpLogStruct_Init` won't register it again.
KTVARNEX_API void fxpCleanUpDataManager(fxpBlockProperties* aBlock);

/// Logs real-world values, whatever the log mode is. One call with many values equals many calls with one. `aType` may
/// be null.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double* aValues,
                                     unsigned long aCount);

/// These three log one fat value, one thin value, or consecutive thin values. They do nothing unless the log mode is 1.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                     fxpDataTypeProp const* aType);
KTVARNEX_API void fxpLogUpdateMinMaxSc(fxpBlockProperties* aBlock, char const* aValue, fxpDataTypeProp const* aType);
KTVARNEX_API void fxpLogUpdateMinMaxVec(fxpBlockProperties* aBlock, char const* aValues, fxpDataTypeProp const* aType,
                                        int aCount);

/// These two update only the always-integer state, or only the histogram, of the client's own log. A fixed-point type
/// without any scaling sets the state to 1 whatever the value is.
KTVARNEX_API void fxpLogIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double aValue);
KTVARNEX_API void fxpLogHistogram(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double aValue);

/// Merges the log of `aSource`, event counts included, into that of `aBlock`.
KTVARNEX_API void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpBlockProperties* aSource);

// An operation with many outputs can collect them in a vector and log them in one pass. It passes `aCollect` as true if
// the log mode is 1.

/// Appends the real-world value to `aValues` if `aCollect` is true. If `aValues` is null, logs the value at once.
KTVARNEX_API void addToInstrumentationVector(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                             fxpScalarOversized* aValue, bool const& aCollect,
                                             std::vector<double>* aValues);
/// Logs the collected values if `aCollect` is true. With the switch "DataManagerInstrumentation" off, more than 100,000
/// values go to `parallelInstrumentation`.
KTVARNEX_API void instrumentationDispatcher(fxpBlockProperties* aBlock, std::vector<double>& aValues,
                                            fxpDataTypeProp const* aType, bool const& aCollect);
/// Logs the values on several threads. Unlike the functions above, it counts each finite value one histogram bin
/// higher, and a NaN in bin 0.
KTVARNEX_API void parallelInstrumentation(fxpBlockProperties* aBlock, std::vector<double>& aValues,
                                          fxpDataTypeProp const* aType);
/// `fxpLogIsAlwaysInteger` for all values.
KTVARNEX_API void instrumentIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                            std::vector<double>& aValues);
