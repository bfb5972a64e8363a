#pragma once

#include "export.h"
#include "type_basic/fxpScalarOversized.h"

/// The words of stored integers, 32 bits each, the lowest first.

// As long as the type. Nothing is masked: a complement leaves bits above the word set.

KTVARNEX_API void fxp_FATPT_BitwiseAndEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_BitwiseXorEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_BitwiseNot(fxpScalarOversized* aOut, fxpScalarOversized const* aValue,
                                       fxpDataTypeProp const* aType);

/// One word, sign-extended. Behind the last one there is only the sign, and nothing is written.
unsigned int fxpGetU32BitRegionOfWords(std::uint32_t const* aWords, fxpDataTypeProp const* aType, unsigned int aIndex);
/// Gives the word as it reads afterwards.
unsigned int fxpSetU32BitRegionOfWords(std::uint32_t* aWords, fxpDataTypeProp const* aType, unsigned int aValue,
                                       unsigned int aIndex);
