#include <ktvarnex/harness/HalfFloatTestTools.h>

#include "mpr/exact/ExactValue.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

// Nothing here may use `half_t`, `half_scalar` or `FloatingPointMath`: they are what this file is compared with.
namespace VARNEX::testTools::HalfFloatTestTools::baseline {

using Bits = unsigned short;
using mpr::ExactValue;

constexpr int kFractionBits = 10;
constexpr int kSubnormalUnit = -24; ///< the exponent of the smallest half
constexpr Bits kSign = 0x8000, kInfinity = 0x7C00, kQuietNaN = 0x7E00;

static Bits withSign(bool aIsNegative, Bits aMagnitude) { return aIsNegative ? aMagnitude | kSign : aMagnitude; }

/// Zeros count as special because an exact value cannot keep their sign.
static bool isSpecial(double aValue) { return aValue == 0.0 || !std::isfinite(aValue); }

/// The exponent of the last place of a half whose leading bit has the given exponent.
static int unitBelow(int aLeadingExponent) { return std::max(aLeadingExponent - kFractionBits, kSubnormalUnit); }

static Bits baselineExactToHalf(ExactValue const& aValue)
{
    if (aValue.value == 0) return 0;

    const int unit = unitBelow(int(aValue.value.length()) - 1 + aValue.type.fixedExponent);
    const int significand = std::abs(int(mpr::roundTo(aValue, unit, FXP_ROUND_CONVERGENT).asShort()));
    // The leading bit of a normal significand adds 1 to the exponent field, and a carry from rounding adds another.
    const int magnitude = ((unit - kSubnormalUnit) << kFractionBits) + significand;
    return withSign(aValue.value < 0, Bits(std::min<int>(magnitude, kInfinity)));
}

/// Divides straight into the last place of the result, so that the quotient is rounded only once.
static Bits baselineExactDivide(double aDividend, double aDivisor)
{
    // Both integers have the same number of bits, so their quotient lies between 1/2 and 2.
    const ExactValue dividend = mpr::exactFloat(std::abs(aDividend)), divisor = mpr::exactFloat(std::abs(aDivisor));
    const int leading = dividend.type.fixedExponent - divisor.type.fixedExponent - (dividend.value < divisor.value);

    const fxpDataTypeProp type = makeFixedPoint(false, kFractionBits + 2, unitBelow(leading));
    const mpr::Quotient quotient =
        mpr::divide(dividend, divisor, type, FXP_ROUND_CONVERGENT, FXP_OVERFLOW_SATURATE, false);
    return withSign((aDividend < 0.0) != (aDivisor < 0.0), baselineExactToHalf({quotient.value, type}));
}

template <ExactValue (*kOperation)(ExactValue const&, ExactValue const&)>
static Bits exactly(double aFirst, double aSecond)
{
    return baselineExactToHalf(kOperation(mpr::exactFloat(aFirst), mpr::exactFloat(aSecond)));
}

/// With a special operand the result is special too, or has the magnitude of the other operand. Doubles give it without
/// rounding.
template <class InDoubles> static Bits operate(Bits aFirst, Bits aSecond, Bits (*aExactly)(double, double))
{
    const double first = baselineHalfCastToDouble(aFirst), second = baselineHalfCastToDouble(aSecond);
    if (isSpecial(first) || isSpecial(second)) return baselineDoubleCastToHalf(InDoubles{}(first, second));
    return aExactly(first, second);
}

Bits baselineAddOperation(Bits aFirst, Bits aSecond)
{
    return operate<std::plus<>>(aFirst, aSecond, exactly<mpr::add>);
}

Bits baselineSubtractOperation(Bits aFirst, Bits aSecond)
{
    return operate<std::minus<>>(aFirst, aSecond, exactly<mpr::subtract>);
}

Bits baselineMultiplyOperation(Bits aFirst, Bits aSecond)
{
    return operate<std::multiplies<>>(aFirst, aSecond, exactly<mpr::multiply>);
}

Bits baselineDivideOperation(Bits aFirst, Bits aSecond)
{
    return operate<std::divides<>>(aFirst, aSecond, baselineExactDivide);
}

Bits baselineDoubleCastToHalf(double aValue)
{
    if (!isSpecial(aValue)) return baselineExactToHalf(mpr::exactFloat(aValue));
    return withSign(std::signbit(aValue), std::isnan(aValue) ? kQuietNaN : std::isinf(aValue) ? kInfinity : 0);
}

Bits baselineSingleCastToHalf(float aValue) { return baselineDoubleCastToHalf(aValue); }

double baselineHalfCastToDouble(Bits aHalf)
{
    using Limits = std::numeric_limits<double>;
    constexpr int kLeadingBit = 1 << kFractionBits;
    const int exponent = (aHalf & kInfinity) >> kFractionBits, fraction = aHalf % kLeadingBit;

    double magnitude = fraction == 0 ? Limits::infinity() : Limits::quiet_NaN();
    if (exponent == 0)
        magnitude = std::ldexp(fraction, kSubnormalUnit);
    else if ((aHalf & kInfinity) != kInfinity)
        magnitude = std::ldexp(kLeadingBit + fraction, kSubnormalUnit + exponent - 1);
    return std::copysign(magnitude, (aHalf & kSign) != 0 ? -1.0 : 1.0);
}

float baselineHalfCastToSingle(Bits aHalf) { return float(baselineHalfCastToDouble(aHalf)); }

} // namespace VARNEX::testTools::HalfFloatTestTools::baseline
