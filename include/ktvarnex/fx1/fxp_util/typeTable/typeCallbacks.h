#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

struct _tsDataTypeAccess_tag;

/// What the environment's type table calls for the types that this library registered. All of them answer 1 when they
/// have done every element, else 0.

/// Converts elements between a registered or built-in type and any type of the table. Wraps and saturations are no
/// failures, and nobody hears of them. The options begin with "fixptv0"; without them it rounds to nearest and
/// saturates. Many elements are shared among threads.
KTVARNEX_API int FixPt_DtConvertBetween(_tsDataTypeAccess_tag* aAccess, char const* aName, int aDestinationId,
                                        int aSourceId, int aCount, void const* aSource, void const* aOptions,
                                        void* aDestination);

KTVARNEX_API int fxpDtGreaterThan(_tsDataTypeAccess_tag* aAccess, char const* aName, int aId, int aCount,
                                  void const* aFirst, void const* aSecond, void const* aOptions,
                                  std::uint8_t* aResults);
KTVARNEX_API int fxpDtGreaterThanZero(_tsDataTypeAccess_tag* aAccess, char const* aName, int aId, int aCount,
                                      void const* aValues, std::uint8_t* aResults);
