/*
 * Checks the slope that several fixed-point types can share, of which each of their slopes is a
 * whole multiple. A table pins small answers, random slopes are compared with a divisor worked out
 * in exact fractions, and the last test asks for slopes that end in no answer. An empty optional
 * stands for "no common slope".
 */
#include <ktvarnex/dataTypeUtil/commonScaling.h>

#include "dataTypeUtil/referenceScaling.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <ktvarnex/client/clients.h>

#include <gtest/gtest.h>

#include <random>
#include <vector>

using VARNEX::getFxpBestPrecisionScaling;
using VARNEX::NormalizedScaling;

namespace {

TEST(CommonScaling, DividesTheSlopesOfItsTypes)
{
    // Biases play no part: the type with bias 2.0 yields bias 0.0. Slopes 1.25 and 1.5 are 5 and 6
    // quarters, so the answer is 2^-2; 1.001 and 1.25 are 1001 and 1250 thousandths, which leaves
    // 0.001. One floating-point type in the list is enough for no answer.
    const struct {
        std::vector<fxpDataTypeProp> types;
        std::optional<NormalizedScaling> expected;
    } cases[] = {
        {{}, {}},
        {{makeFixedPoint(true, 16), kDoubleType}, {}},
        {{kHalfType}, {}},
        {{makeFixedPoint(true, 16, -3, 1.5, 2.0)}, NormalizedScaling(1.5, -3, 0.0)},
        {{makeFixedPoint(true, 16, -4), makeFixedPoint(true, 16, -2, 1.5)}, NormalizedScaling(1.0, -4, 0.0)},
        {{makeFixedPoint(true, 16, 0, 1.25), makeFixedPoint(true, 16, 0, 1.5)}, NormalizedScaling(1.0, -2, 0.0)},
        {{makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 3), kBooleanType}, NormalizedScaling(1.0, 0, 0.0)},
        // These slopes, as multiples of the common slope, need more bits than their types have.
        {{makeFixedPoint(true, 8, 0, 1.001), makeFixedPoint(true, 8, 0, 1.25)}, NormalizedScaling(0.001, 0.0)},
        {{makeFixedPoint(true, 8, -20, 1.001), makeFixedPoint(true, 8, -20, 1.25)},
         NormalizedScaling(0x1p-20 * 0.001, 0.0)},
    };
    for (auto const& row : cases)
        EXPECT_EQ(getFxpBestPrecisionScaling(getNullClient(), row.types), row.expected) << "row " << &row - cases;
}

/// The greatest fraction of which both are whole multiples.
Fraction commonDivisor(Fraction const& aFirst, Fraction const& aSecond)
{
    // Over a shared denominator, 5/4 and 3/2 become 10/8 and 12/8; the numerators' divisor 2 then
    // gives 2/8 = 1/4.
    const Wide first = numerator(aFirst) * denominator(aSecond), second = numerator(aSecond) * denominator(aFirst);
    return Fraction(Wide(gcd(first, second)), Wide(denominator(aFirst) * denominator(aSecond)));
}

TEST(CommonScaling, IsTheGreatestCommonDivisor)
{
    std::mt19937 random(8);
    for (int round = 0; round < 2000; ++round) {
        std::vector<fxpDataTypeProp> types;
        Fraction expected;
        // Six long denominators have a common multiple beyond 64 bits.
        for (int count = 2 + round % 5; count > 0; --count) {
            // The numerator runs from the denominator to just below twice it, which keeps the
            // slope in [1, 2) before the exponent is applied.
            const int denominator = 1 + int(random() % 100000),
                      numerator = denominator + int(random() % unsigned(denominator));
            const int exponent = int(random() % 60) - 30;
            types.push_back(makeFixedPoint(true, 8, exponent, double(numerator) / denominator));
            const Fraction slope = timesPowerOfTwo(Fraction(numerator, denominator), exponent);
            // The first slope is its own divisor; each later one is folded into the result so far.
            expected = types.size() == 1 ? slope : commonDivisor(expected, slope);
        }
        const auto scaling = getFxpBestPrecisionScaling(getNullClient(), types);
        ASSERT_TRUE(scaling);
        EXPECT_DOUBLE_EQ(scaling->TotalSlope(), expected.convert_to<double>());
    }
}

TEST(CommonScaling, EndsWhereDoublesEnd)
{
    // No two of these denominators share a factor.
    std::vector<fxpDataTypeProp> types;
    Wide product = 1;
    for (int denominator = 1 << 20; types.size() < 60; ++denominator)
        if (gcd(product, Wide(denominator)) == 1) {
            // Sixty coprime factors of at least 2^20 multiply to more than 2^1200, so the common
            // divisor, 1 / product, lies far below the smallest double, 2^-1074.
            product *= denominator;
            types.push_back(makeFixedPoint(true, 8, 0, 1.0 + 1.0 / denominator));
        }
    EXPECT_FALSE(getFxpBestPrecisionScaling(getNullClient(), types));

    // One such slope is enough to prevent an answer, even beside types[0], whose slope is an
    // ordinary 1 + 2^-20.
    for (const double slope : {1e40, 1e-300, 0.0, -1.5})
        EXPECT_FALSE(getFxpBestPrecisionScaling(getNullClient(), {makeFixedPoint(true, 8, 0, slope), types[0]}))
            << slope;
}

} // namespace
