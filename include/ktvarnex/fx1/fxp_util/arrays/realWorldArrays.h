#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// The real-world values of a buffer, on several threads.
KTVARNEX_API void fxpScGetRealWorldValueArray(void const* aThin, fxpDataTypeProp const* aType,
                                              std::uint64_t const& aCount, double* aOut);
