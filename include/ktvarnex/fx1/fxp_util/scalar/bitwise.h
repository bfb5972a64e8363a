#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// The words of stored integers, 32 bits each, the lowest first.

// As long as the type. Nothing is masked: a complement leaves bits above the word set.

KTVARNEX_API void fxp_FATPT_BitwiseAndEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_BitwiseXorEqual(fxpScalarOversized* aValue, fxpScalarOversized const* aOther,
                                            fxpDataTypeProp const* aType);
KTVARNEX_API void fxp_FATPT_BitwiseNot(fxpScalarOversized* aOut, fxpScalarOversized const* aValue,
                                       fxpDataTypeProp const* aType);
