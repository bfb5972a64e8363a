#pragma once

#include <ktvarnex/export.h>

#include <cstdint>

struct _tsDataTypeAccess_tag;

/// The callbacks that this library installs in the environment's type table for each type that it registers. They
/// return 1 when they have processed every element, otherwise 0. `aName` is not used.

/// Converts elements between two types of the table, of which at least one is built in or was registered by this
/// library. Wraps and saturations are neither failures nor reported. Long arrays are converted in parallel, so source
/// and destination must not overlap.
///
/// `aOptions` may point to a record that begins with the string "fixptv0" and has the rounding and overflow modes as
/// two ints at byte 32. Without such a record the conversion rounds to nearest and saturates.
KTVARNEX_API int FixPt_DtConvertBetween(_tsDataTypeAccess_tag* aAccess, char const* aName, int aDestinationId,
                                        int aSourceId, int aCount, void const* aSource, void const* aOptions,
                                        void* aDestination);

/// These write one byte for each element: 1 if it is greater than the element of `aSecond`, or than zero, otherwise 0.
/// They return 0 for an id that this library has not registered.
KTVARNEX_API int fxpDtGreaterThan(_tsDataTypeAccess_tag* aAccess, char const* aName, int aId, int aCount,
                                  void const* aFirst, void const* aSecond, void const* aOptions,
                                  std::uint8_t* aResults);
KTVARNEX_API int fxpDtGreaterThanZero(_tsDataTypeAccess_tag* aAccess, char const* aName, int aId, int aCount,
                                      void const* aValues, std::uint8_t* aResults);
