/*
 * Moves numbers between their packed storage and the wide fat form, and turns fat values into
 * real-world doubles. Stored integers travel as masked bits, while floating types travel through
 * the field FltPt as a double. Reading a real-world value from packed storage therefore takes two
 * steps: widen it, then apply slope and bias.
 */
#include <ktvarnex/type_basic/thinValue.h>

#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktplatform/half.h>

#include <algorithm>
#include <cmath>

void fhpReformatThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin)
{
    if (holdsStoredInteger(*aType)) return storeBits(*aFat, *aType, readContainer(aThin, aType->wordLength));

    *aFat = {};
    if (isSingleMode(*aType))
        aFat->FltPt = readUnaligned<float>(aThin);
    else if (isHalf(*aType))
        aFat->FltPt = half_scalar::impl::convertHalfToDouble(readUnaligned<half_t>(aThin));
    else
        aFat->FltPt = readUnaligned<double>(aThin);
}

void fhpReformatFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType)
{
    if (holdsStoredInteger(*aType)) {
        const Uint128 bits = loadBits(*aFat);
        const bool hasSign = isSigned(*aType) && !isBoolean(*aType);
        // The fat value has zeros above its word length, so a signed number needs its sign bit
        // copied upwards. In 5 bits, -3 is 0x1D; an 8-bit integer needs 0xFD.
        return writeContainer(aThin, aType->wordLength, hasSign ? signExtend(bits, fatLength(*aType)) : bits);
    }
    if (isSingleMode(*aType)) return writeUnaligned(aThin, float(aFat->FltPt));
    if (isHalf(*aType)) return writeUnaligned(aThin, half_scalar::impl::convertDoubleToHalf(aFat->FltPt));
    writeUnaligned(aThin, aFat->FltPt);
}

double fhpConvertFat2RwvDbl(fxpScalarOversized const* aFat, fxpDataTypeProp const* aType)
{
    if (isScaledDouble(*aType)) // a stored 0 gives the bias even when the slope overflows to infinity
        return aFat->FltPt == 0.0 ? aType->bias : aFat->FltPt * totalSlope(*aType) + aType->bias;
    if (!holdsStoredInteger(*aType)) return aFat->FltPt;

    // Up to 64 bits, one conversion to double rounds exactly like the sum of two chunks below, unless those are
    // subnormal.
    const int length = std::clamp(aType->wordLength, 1, FXP_MAX_BITS), exponent = aType->fixedExponent;
    if (length <= 64 && isNormalExponent(exponent)) {
        const std::uint64_t bits = std::uint64_t(loadBits(*aFat));
        const double number = isSigned(*aType) ? double(signExtend(bits, length)) : double(bits);
        return fxpScalbn(exponent, number) * aType->slopeAdjustmentFactor + aType->bias;
    }

    const bool negative = isStoredNegative(*aFat, *aType);
    Uint128 magnitude = loadBits(*aFat);
    // Negates within the word. The smallest 8-bit integer, 0x80, gives 0x80 again, which now reads
    // as the magnitude 128.
    if (negative) magnitude = -magnitude & lowBits(length);

    double sum = 0.0;
    // Adds 32-bit chunks from the lowest up. A chunk times its unit is exact, since 32 bits fit
    // into the mantissa of a double.
    for (double unit = 1.0; magnitude != 0; magnitude >>= 32, unit *= 0x1p32)
        sum += std::ldexp(std::uint32_t(magnitude) * unit, exponent);
    return (negative ? -sum : sum) * aType->slopeAdjustmentFactor + aType->bias;
}

double fxpScGetRealWorldValue(fxpInterfaceHolder*, void const* aThin, fxpDataTypeProp const* aType)
{
    fxpScalarOversized fat = readFat(aThin, *aType);
    return fhpConvertFat2RwvDbl(&fat, aType);
}
