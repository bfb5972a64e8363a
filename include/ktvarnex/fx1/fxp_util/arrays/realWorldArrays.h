#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Reads a whole buffer as doubles.

/// Writes the real-world values of `aCount` contiguous elements to `aOut`. It may use several threads, so the buffers
/// must not overlap.
KTVARNEX_API void fxpScGetRealWorldValueArray(void const* aThin, fxpDataTypeProp const* aType,
                                              std::uint64_t const& aCount, double* aOut);
