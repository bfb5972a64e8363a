#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <algorithm>
#include <cmath>
#include <limits>

#if defined(__x86_64__)
#include <xmmintrin.h>
#endif

bool fxpDataTypeIsProper(fxpDataTypeProp const* aType) { return aType->mode <= FXP_MODE_HALF; }
bool fxpDataTypeIsProperRelaxed(fxpDataTypeProp const*) { return true; }
bool fxpDataTypeIsProperPartsRelaxed(bool, int, double, int, double, bool) { return true; }

unsigned int fxpDataTypeProp_GetSize(fxpDataTypeProp const* aType)
{
    if (isSingleMode(*aType)) return 4;
    if (!holdsStoredInteger(*aType) && !isHalf(*aType)) return 8;
    if (hasLongWord(*aType)) return unsigned(8 * chunkCount(*aType));

    const int bits = aType->wordLength;
    return bits <= 8 ? 1 : bits <= 16 ? 2 : bits <= 32 ? 4 : bits <= 64 ? 8 : 16;
}

int fxpDataTypeProp_GetChunkSize(fxpDataTypeProp const* aType)
{
    const bool isWide = isFixedPointOrBoolean(*aType) && aType->wordLength > 32;
    return isWide ? fxpGetChunkSizeOfHost() : 32;
}

int fxpGetChunkSizeOfHost() { return 64; }

bool fxpDataTypeProp_IsHostBuiltIn(fxpDataTypeProp const* aType)
{
    return isDoubleOrSingle(*aType) || isBoolean(*aType) || (isBuiltinInteger(*aType) && aType->wordLength <= 32);
}

double fxpDataTypeStoredIntLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit)
{
    const double end = std::ldexp(1.0, magnitudeBits(*aType));
    if (aLimit == FIXPT_LIMIT_MAX) return end - 1.0;
    return isSigned(*aType) ? -end : 0.0;
}

double fxpDataTypeRWVLimit(fxpDataTypeProp const* aType, fixptTypeLimit aLimit)
{
    if (isFixedPointOrBoolean(*aType)) {
        // The exponent is applied last: the total slope may overflow to infinity, and infinity times 0 would be NaN.
        const double adjusted = aType->slopeAdjustmentFactor * fxpDataTypeStoredIntLimit(aType, aLimit);
        return std::ldexp(adjusted, aType->fixedExponent) + aType->bias;
    }

    const double largest = (isSingleMode(*aType) ? kSingleFormat : kDoubleFormat).largestFinite;
    return aLimit == FIXPT_LIMIT_MAX ? largest : -largest;
}

double fxpDataTypeGetGround(fxpDataTypeProp const* aType)
{
    return aType->bias == 0.0 ? 0.0 : -aType->bias / totalSlope(*aType);
}

int fxpBestPrecisionExponent(double aValue, fxpDataTypeProp const* aType)
{
    if (isDoubleOrSingle(*aType)) return 0;
    if (aValue == 0.0 || !std::isfinite(aValue) || (aValue < 0.0 && !isSigned(*aType))) return kNoExponent;

    const int bits = magnitudeBits(*aType);
    int exponent = 0;
    const double mantissa = std::frexp(aValue, &exponent);

    // A negative power of two fits as the minimum stored integer, which gains one bit. A positive value that rounds up
    // to a power of two exceeds the maximum, which costs one bit.
    if (mantissa == -0.5) return exponent - 1 - bits;
    const double rounded = std::ldexp(std::round(std::ldexp(mantissa, bits)), -bits);
    return exponent + (rounded == 1.0) - bits;
}

int fxpCxParameterGetFixExp(cxArray_tag const* aParameter, fxpDataTypeProp const* aType, bool aBestPrecision)
{
    if (!aBestPrecision || isDoubleOrSingle(*aType) || isBoolean(*aType)) return aType->fixedExponent;
    if (aParameter->doubles.empty()) return kNoExponent;

    int largest = std::numeric_limits<int>::min();
    for (const double value : aParameter->doubles) largest = std::max(largest, fxpBestPrecisionExponent(value, aType));
    return largest;
}

bool fxpDataTypeFitsInFloatSingle(fxpDataTypeProp const* aType)
{
    return isSingleMode(*aType) || isBoolean(*aType) || isHalf(*aType) ||
           (isFixedPoint(*aType) && isBinaryPoint(*aType) &&
            aType->wordLength <= kSingleFormat.mantissaBits + isSigned(*aType));
}

bool fxpDataTypeUseStrictSingleIfNeeded(fxpDataTypeProp const* aType, bool aStrictSingle)
{
    return !isDoubleOrScaledDouble(*aType) && (aStrictSingle || fxpDataTypeFitsInFloatSingle(aType));
}

bool fxpConversionIsExpressionFriendly(fxpBlockProperties*, fxpDataTypeProp const* aOutType,
                                       fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    fxpDataTypeProp const& out = *aOutType;
    fxpDataTypeProp const& in = *aInType;

    if (isFloatingButNotHalf(out)) return true;
    if (!isFixedPointOrBoolean(out) || !isFixedPointOrBoolean(in)) return false;
    if (!sameSlopeAndBias(out, in)) return false;
    if (aRounding != FXP_ROUND_FLOOR && out.fixedExponent > in.fixedExponent) return false;
    if (aOverflow == FXP_OVERFLOW_WRAP) return true;
    return isSigned(out) == isSigned(in) && in.wordLength + in.fixedExponent <= out.wordLength + out.fixedExponent;
}

int fxpDataTypeForRunTimeParam(fxpBlockProperties*, int aTypeId)
{
    constexpr int kUint8Id = 3, kBooleanId = 8;
    return aTypeId == kBooleanId ? kUint8Id : aTypeId;
}

void fxpSetDenormalBehavior([[maybe_unused]] int aFlushToZero)
{
#if defined(__x86_64__)
    _MM_SET_FLUSH_ZERO_MODE(aFlushToZero != 0 ? _MM_FLUSH_ZERO_ON : _MM_FLUSH_ZERO_OFF);
#elif defined(__aarch64__)
    constexpr std::uint64_t kFlushToZero = 1 << 24; // the bit FZ of the floating-point control register
    std::uint64_t control = 0;
    asm volatile("mrs %0, fpcr" : "=r"(control));
    control = aFlushToZero != 0 ? control | kFlushToZero : control & ~kFlushToZero;
    asm volatile("msr fpcr, %0" : : "r"(control));
#endif
}
