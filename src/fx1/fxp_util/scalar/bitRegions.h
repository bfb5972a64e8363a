#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Stored integers as words of 32 bits, the lowest first.

/// One word, sign-extended. Behind the last one there is only the sign, and nothing is written.
unsigned int fxpGetU32BitRegionOfWords(std::uint32_t const* aWords, fxpDataTypeProp const* aType, unsigned int aIndex);

/// Gives the word as it reads afterwards.
unsigned int fxpSetU32BitRegionOfWords(std::uint32_t* aWords, fxpDataTypeProp const* aType, unsigned int aValue,
                                       unsigned int aIndex);
