/*
 * Tests thin values for zero and writes signs or flags into them, going through a fat value so
 * that one piece of code serves each type.
 */
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

#include "fx1/fxp_util/scalar/fatQueries.h"
#include "type_basic/container.h"

#include <ktvarnex/type_basic/thinValue.h>

bool fxpDataTypeCanRepresentZero(fxpDataTypeProp const* aType)
{
    if (aType->mode >= FXP_MODE_DOUBLE && aType->mode <= FXP_MODE_HALF) return true;
    // Zero is rounded to the type and read back. With slope 1 and bias 0.5 the nearest values are
    // 0.5 and -0.5, so the answer is false.
    const fxpScalarOversized zero = quantizeTruth(0, *aType);
    return fxp_FAT_IsZero(&zero, aType);
}

bool fxpScValueIsZero(fxpBlockProperties*, void const* aThin, fxpDataTypeProp const* aType)
{
    fxpScalarOversized value = readFat(aThin, *aType);
    return fxp_FAT_IsZero(&value, aType);
}

bool fxpThinIsNonZero(void const* aThin, fxpDataTypeProp const* aType)
{
    return !fxpScValueIsZero(nullptr, aThin, aType);
}

void fxpThinSetBoolean(void* aThin, fxpDataTypeProp const* aType, int aFlag)
{
    // Comparing with 0 first makes a flag of -3 count as 1, not as a negative sign.
    fxpThinSetSign(aThin, aType, aFlag != 0);
}

void fxpThinSetSign(void* aThin, fxpDataTypeProp const* aType, int aCode)
{
    const fxpScalarOversized value = quantizeTruth(aCode, *aType);
    fhpReformatFat2Thin(aThin, &value, aType);
}
