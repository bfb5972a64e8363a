/*
 * Computes natural logarithms and powers without the platform's `log` and `pow`, whose last bits
 * can differ between machines. A power first settles the special arguments, then takes the base-2
 * logarithm of the magnitude, multiplies it by the exponent and raises 2 to the product. Logarithm
 * and product are kept as a head and a tail, because a large exponent magnifies an error in the
 * logarithm. The natural logarithm has no such step after it and makes do with plain doubles.
 */
#include "util/exactMath.h"

#include <limits>

// fxpLog and fxpPow follow the algorithms of fdlibm 5.3. Don't reorder the operations: their order decides the last
// bit.

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
// Given as bits, because the sign of a NaN that comes out of arithmetic can differ between
// processors.
constexpr double kNaN = std::bit_cast<double>(0xFFF8000000000000);

/// A number held as the unevaluated sum of two doubles, for extra precision.
struct TwoPart {
    // The head carries the leading bits, the tail the small remainder that adding it to the head
    // would round away.
    double head, tail;
};

/// Clears the lower 32 bits of the mantissa, so that the product of two such heads is exact.
double headOf(double aValue) { return std::bit_cast<double>(std::bit_cast<std::uint64_t>(aValue) & ~0xFFFFFFFFULL); }

/// log2(1 + t) for t within about 2^-20 of zero.
TwoPart log2NearOne(double t)
{
    constexpr double kPerLn2 = 1.44269504088896338700e+00;
    constexpr double kPerLn2Head = 1.44269502162933349609e+00;
    constexpr double kPerLn2Tail = 1.92596299112661746887e-08;

    // The terms of ln(1 + t) after the first, with their signs turned: t²/2 - t³/3 + t⁴/4. For so
    // small a t, the next term lies below the precision needed.
    const double square = (t * t) * (0.5 - t * (0.3333333333333333333333 - t * 0.25));
    const double high = kPerLn2Head * t;
    const double low = t * kPerLn2Tail - square * kPerLn2;
    const double head = headOf(high + low);
    // `head - high` is the part of `low` that the head has taken up already; what is left becomes
    // the tail. The other tails in this function's siblings are recovered in the same way, so the
    // brackets must stay.
    return {head, low - (head - high)};
}

/// log2 of a positive finite number.
TwoPart log2Of(double aValue)
{
    constexpr double kScale = 9.61796693925975554329e-01; // 2 / (3 ln 2)
    constexpr double kScaleHead = 9.61796700954437255859e-01;
    constexpr double kScaleTail = -7.02846165095275826516e-09;

    // aValue = 2^power × x, where x lies near the centre 1 or 1.5.
    int power;
    // `fxpFrexp` gives a value in [0.5, 1). Doubling it puts x in [1, 2), which costs one power of
    // two.
    double x = 2 * fxpFrexp(aValue, &power);
    --power;
    double centre = 1, centreLog2Head = 0, centreLog2Tail = 0;
    // Picks the centre that keeps s small, at most about 0.101 in magnitude, so that the short
    // series below suffices. From about 1.732 on, x is halved: 1.75 becomes 0.875 with centre 1.
    // From about 1.225 on, the centre is 1.5.
    if (x >= 0x1.BB67Ap0) {
        x /= 2;
        ++power;
    } else if (x >= 0x1.3988Fp0) {
        centre = 1.5;
        centreLog2Head = 5.84962487220764160156e-01;
        centreLog2Tail = 1.35003920212974897128e-08;
    }

    // s = (x - centre) / (x + centre)
    const double difference = x - centre;
    const double perSum = 1 / (x + centre);
    const double s = difference * perSum;
    const double sHead = headOf(s);
    const double sumHead = headOf(headOf(x) + centre);
    const double sumTail = x - (sumHead - centre);
    // The bracket is the remainder of the division, difference - sHead × (x + centre), with the
    // sum split into two parts. Scaled by `perSum`, it is what sHead lacks.
    const double sTail = perSum * ((difference - sHead * sumHead) - sHead * sumTail);

    // 3 + s² + rest, which times s gives 3/2 of the logarithm
    const double s2 = s * s;
    double rest = s2 * s2 *
                  (5.99999999999994648725e-01 +
                   s2 * (4.28571428578550184252e-01 +
                         s2 * (3.33333329818377432918e-01 +
                               s2 * (2.72728123808534006489e-01 +
                                     s2 * (2.30660745775561754067e-01 + s2 * 2.06975017800338417784e-01)))));
    // Completes the square: s² - sHead² = (s - sHead) × (s + sHead), and sTail stands for the
    // first factor.
    rest += sTail * (sHead + s);
    const double sHead2 = sHead * sHead;
    const double seriesHead = headOf(3.0 + sHead2 + rest);
    const double seriesTail = rest - ((seriesHead - 3.0) - sHead2);

    const double high = sHead * seriesHead;
    const double low = sTail * seriesHead + seriesTail * s;
    const double productHead = headOf(high + low);
    const double productTail = low - (productHead - high);
    const double logHead = kScaleHead * productHead;
    const double logTail = kScaleTail * productHead + productTail * kScale + centreLog2Tail;
    const double head = headOf(((logHead + logTail) + centreLog2Head) + power);
    return {head, logTail - (((head - power) - centreLog2Head) - logHead)};
}

/// 2^(head + tail)
double exp2Of(TwoPart aExponent)
{
    constexpr double kLn2 = 6.93147180559945286227e-01;
    constexpr double kLn2Head = 6.93147182464599609375e-01;
    constexpr double kLn2Tail = -1.90465429995776804525e-09;
    constexpr double kToOverflow = 8.0085662595372944372e-17; // how far below 2^1024 a result still rounds up to it

    const auto [head, tail] = aExponent;
    const double sum = tail + head;
    if (sum > 1024 || (sum == 1024 && tail + kToOverflow > sum - head)) return kInfinity;
    // 2^-1075 is half the smallest subnormal number, so a result at or below it rounds to 0. At
    // equality the tail tells on which side the exact exponent lies.
    if (sum < -1075 || (sum == -1075 && tail <= sum - head)) return 0;

    // Leaves a fraction of at most about one half. An exponent of 10.75 splits into 11 and -0.25.
    const double whole = std::fabs(sum) < 0x1.00001p-1 ? 0 : std::round(sum);
    const double fraction = head - whole;
    const double t = headOf(tail + fraction);
    const double high = t * kLn2Head;
    const double low = (tail - (t - fraction)) * kLn2 + t * kLn2Tail;
    const double z = high + low;
    const double zTail = low - (z - high);
    const double z2 = z * z;
    const double series = z - z2 * (1.66666666666666019037e-01 +
                                    z2 * (-2.77777777770155933842e-03 +
                                          z2 * (6.61375632143793436117e-05 +
                                                z2 * (-1.65339022054652515390e-06 + z2 * 4.13813679705723846039e-08))));
    const double rest = (z * series) / (series - 2) - (zTail + z * zTail);
    // `whole` can be 1024 for a finite result, such as 2^1023.75. `fxpScalbn` then takes the way
    // through `ldexp`, as it does for subnormal results.
    return fxpScalbn(int(whole), 1 - (rest - z));
}

} // namespace

double fxpLog(double aValue)
{
    if (aValue == 0) return -kInfinity;
    if (aValue < 0) return kNaN;
    // Only infinity and NaN get here; a NaN fails both comparisons above.
    if (!std::isfinite(aValue)) return aValue;

    // aValue = 2^power × (1 + f), where 1 + f lies between √2/2 and √2.
    int power;
    // For 6, the significand is 1.5 and the power 3; halving gives 8 × 0.75, so f is -0.25. For 5,
    // the significand 1.25 stays and the power drops to 2, so f is 0.25.
    const double significand = 2 * fxpFrexp(aValue, &power);
    const bool halve = significand >= 0x1.6A09Cp0;
    const double f = (halve ? significand / 2 : significand) - 1;
    power -= !halve;
    // ln 2 is split in two. The product with the larger part is exact, and the small part joins
    // the small terms.
    const double high = power * 6.93147180369123816490e-01;
    const double low = power * 1.90821492927058770002e-10;

    if (f >= -0x1p-20 && f < 0x1p-20) return high - ((f * f * (0.5 - 0.33333333333333333 * f) - low) - f);

    const double s = f / (2.0 + f);
    const double z = s * s;
    const double w = z * z;
    const double even = w * (3.999999999940941908e-01 + w * (2.222219843214978396e-01 + w * 1.531383769920937332e-01));
    const double odd =
        z * (6.666666666666735130e-01 +
             w * (2.857142874366239149e-01 + w * (1.818357216161805012e-01 + w * 1.479819860511658591e-01)));
    const double rest = odd + even;
    // Equal to the last return in exact arithmetic, but with f²/2 taken out of the series. The two
    // can round differently, so these bounds affect the last bit.
    if (significand >= 0x1.6147Ap0 && significand < 0x1.6B852p0) {
        const double halfSquare = 0.5 * f * f;
        return high - ((halfSquare - (s * (halfSquare + rest) + low)) - f);
    }
    return high - ((s * (f - rest) - low) - f);
}

double fxpPow(double aBase, double aExponent)
{
    if (aExponent == 2) return aBase * aBase;
    if (aExponent == 1) return aBase;
    // A NaN base is let through to the test below, which makes it NaN.
    if (aExponent == 0 && !std::isnan(aBase)) return 1;
    if (aExponent == -1) return 1 / aBase;
    if (std::isnan(aBase) || std::isnan(aExponent)) return kNaN;

    const double magnitude = std::fabs(aBase);
    // Whether the magnitude of the result tends to infinity rather than 0. Base 0.5 with exponent
    // -3 gives false == false, hence true: the result is 8.
    const bool grows = (magnitude > 1) == (aExponent > 0);
    // Unlike `pow`, a base of 1 or -1 with an infinite exponent gives NaN.
    if (std::isinf(aExponent)) return magnitude == 1 ? kNaN : grows ? kInfinity : 0;
    // Negative zero is left out because its root would be -0; further down it gives 0.
    if (aExponent == 0.5 && !std::signbit(aBase)) return std::sqrt(aBase);

    const bool isWhole = std::floor(aExponent) == aExponent;
    const bool isOdd = isWhole && std::floor(aExponent / 2) != aExponent / 2;
    // Tests the sign bit instead of `< 0`, so that -0 to the power -3 gives -infinity.
    const double sign = std::signbit(aBase) && isOdd ? -1 : 1;
    if (magnitude == 0 || std::isinf(magnitude)) return sign * (grows ? kInfinity : 0);
    if (aBase < 0 && !isWhole) return kNaN;
    if (magnitude == 1) return sign;

    // A huge exponent overflows or underflows, unless the base is very close to 1.
    const double size = std::fabs(aExponent);
    const bool isHuge = size >= 0x1.00001p31;
    if (isHuge && (size >= 0x1.00001p64 || magnitude < 0x1.FFFFFp-1 || magnitude >= 0x1.00001p0))
        return sign * (grows ? kInfinity : 0);

    const TwoPart logarithm = isHuge ? log2NearOne(magnitude - 1) : log2Of(magnitude);
    // Both heads have their lower 32 bits clear, so their product is exact. The remaining products
    // go into the tail.
    const double exponentHead = headOf(aExponent);
    return sign * exp2Of({exponentHead * logarithm.head,
                          (aExponent - exponentHead) * logarithm.head + aExponent * logarithm.tail});
}
