#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Access to a stored integer as four 32-bit words, the least significant first.

/// Returns word `aIndex`, sign-extended. A word above the type consists of sign bits only.
unsigned int fxpGetU32BitRegionOfWords(std::uint32_t const* aWords, fxpDataTypeProp const* aType, unsigned int aIndex);

/// Writes word `aIndex` and returns it as it reads afterwards. An index above 3 writes nothing.
unsigned int fxpSetU32BitRegionOfWords(std::uint32_t* aWords, fxpDataTypeProp const* aType, unsigned int aValue,
                                       unsigned int aIndex);
