#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstddef>
#include <cstdint>

/// Logging for loops that compute many stored integers at a time. Defined in instrumentation.cpp, beside the log that
/// these functions fill.

/// Logs fewer than 2^32 stored integers of a fixed-point type of up to 63 bits, with the same outcome as one by one.
/// Bits above the word are ignored. Does nothing unless the block logs values.
void logStoredIntegers(fxpBlockProperties* aBlock, std::int64_t const* aStored, std::size_t aCount,
                       fxpDataTypeProp const& aType);

/// Whether the order of the logged values matters: the data manager keeps them in a list, the client's own log only
/// counts them.
bool logKeepsOrder(fxpBlockProperties const* aBlock);
