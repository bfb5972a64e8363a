/*
 * Checks DataValue arithmetic, comparison, bit access and logic against results that the tests
 * work out independently, in integers, in doubles or by hand. Small helpers build types and
 * values; an operation then runs either under a plain rounding and overflow mode or under a
 * MathControl that also carries a client and a logger. Tests with a logger compare the events it
 * heard as well as the value, so a right number with a missing or repeated event still fails.
 * Tables cover single edge cases, while loops and seeded random rounds cover combinations of word
 * length, scaling, bias and mode.
 */
#include "fx1/fxp_data/values.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_data/messages.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <limits>
#include <random>
#include <string>

using namespace ValueTest;
using namespace FXP;
using namespace TessarilFixedPoint::data;
using foundation::core::except::Exception;

namespace {

const MathMode kFloorWrap(FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP), kFloorSaturate(FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE);

// A stored integer n of these types stands for n / 2^aFraction, so s(4, 1) runs from -4 to 3.5 in
// steps of 0.5.
DataType s(int aLength, int aFraction = 0) { return DataType::fixptT(true, aLength, aFraction); }
DataType u(int aLength, int aFraction = 0) { return DataType::fixptT(false, aLength, aFraction); }
// Changes the bias in a copy of the type's record and leaves length, sign and slope alone. The
// real value becomes slope * stored + bias: stored 2 in biased(u(8), 3.0) is 5.
DataType biased(DataType const& aType, double aBias)
{
    fxpDataTypeProp record = aType.getFxpDataTypeProp();
    record.bias = aBias;
    return record;
}
// The fixed mode floors and wraps, so a number that the type can't hold exactly is changed here
// without an event. Tests that need a certain stored integer use valueOf instead.
DataValue number(DataType const& aType, double aValue) { return DataValue::fromDouble(aType, aValue, kFloorWrap); }
DataValue number(double aValue) { return number(DataType::doubleT(), aValue); }
// Reads the integer without slope or bias. Int128 has no room for the upper half of an unsigned
// 128-bit word, so 2^128 - 8 comes back as -8.
Int128 stored(DataValue const& aValue)
{
    return loadStored(aValue.getFatVal(), aValue.getDataType().getFxpDataTypeProp());
}

/// Records one letter for each event.
struct Letters final : MathLogger {
    // Letters are appended in the order of the events, so the text shows their number and
    // sequence. It is not cleared between operations that share a logger.
    void logOverflow() override { text += 'o'; }
    void logSaturation() override { text += 's'; }
    void logDivideByZero() override { text += 'd'; }
    std::string text;
};

using Controlled = DataValue (DataValue::*)(DataType const&, DataValue const&, MathControl&) const;
// DataValue has several overloads of these names. The declared pointer type picks the one that
// takes an output type and a control, which lets a table or a random choice select the operation.
constexpr Controlled kAdd = &DataValue::add, kMinus = &DataValue::minus, kMultiply = &DataValue::multiplyBy,
                     kDivide = &DataValue::divideBy;

constexpr int kWrap = FXP_OVERFLOW_WRAP, kSaturate = FXP_OVERFLOW_SATURATE;

/// The output that an operation under a control is asked for, with the value and the events that are expected.
struct Output {
    DataType type;
    int overflow;
    double expected;
    char const* heard;

    // Runs the operation once under a fresh control with floor rounding and compares value, type
    // and events. An empty heard string demands silence. The logger is declared before the control
    // that holds its address, so it outlives it.
    template <class Operation> void check(fxpClientProp* aClient, Operation const& aOperation) const
    {
        Letters logger;
        MathControl control(aClient, MathMode(FXP_ROUND_FLOOR, overflow), &logger);
        const DataValue result = aOperation(control);
        EXPECT_EQ(result.toDouble(), expected);
        EXPECT_TRUE(result.getDataType().equals(type));
        EXPECT_EQ(logger.text, heard);
    }
};

Output into(DataType const& aType, int aOverflow, double aExpected, char const* aHeard)
{
    return {aType, aOverflow, aExpected, aHeard};
}

} // namespace

// The result takes the fraction length of the first operand. A sum rounds the second operand to
// that scaling before it adds, whereas a product or quotient is rounded once at the end.
TEST(DataValueArithmetic, UnderAModeKeepsTheFirstScaling)
{
    const DataType first = s(4, 1), second = s(4, 2);
    for (int a = -8; a < 8; ++a)
        for (int b = -8; b < 8; ++b)
            for (const int rounding : {FXP_ROUND_FLOOR, FXP_ROUND_NEAR, FXP_ROUND_ZERO}) {
                const MathMode mode(rounding, FXP_OVERFLOW_WRAP);
                const DataValue x = valueOf(first, a), y = valueOf(second, b);
                // The second operand counts quarters, so b / 2 is its size in the halves of the
                // first. With a = 0, b = 3 and floor, halves is 1 and the difference is -0.5;
                // rounding after the subtraction would give -1.
                const double halves = rounded(b / 2.0, rounding);
                EXPECT_EQ(x.add(y, mode).toDouble(), (a + halves) / 2) << a << ' ' << b;
                EXPECT_EQ(x.minus(y, mode).toDouble(), (a - halves) / 2) << a << ' ' << b;
                // Stored a and b stand for a/2 and b/4, so the product in halves is a * b / 4. For
                // a = b = 3 and floor, 9/4 becomes 2, which is 1.0.
                EXPECT_EQ(x.multiplyBy(y, mode).toDouble(), rounded(a * b / 4.0, rounding) / 2) << a << ' ' << b;
                // The expected quotient below divides by b. Division by zero has its own checks in
                // other tests.
                if (b == 0) continue;
                EXPECT_EQ(x.divideBy(y, mode).toDouble(), rounded(4.0 * a / b, rounding) / 2) << a << ' ' << b;
            }
    // The result keeps one fraction bit but has 128 bits, which is why the four-bit operands above
    // can't overflow it.
    EXPECT_TRUE(valueOf(first, 7).add(valueOf(second, 7), kFloorWrap).getDataType().equals(s(128, 1)));
    // A double as first operand makes the result floating: 0.5 * 1.5 stays 0.75, which is no
    // multiple of the fixed-point operand's 0.5.
    EXPECT_EQ(number(0.5).multiplyBy(valueOf(first, 3), kFloorWrap).toDouble(), 0.75);

    // Even 128 bits have an end: 2^127 - 1 plus 1 stays there when saturating and becomes -2^127
    // when wrapping.
    const DataValue most = DataValue::finiteMax(s(128));
    EXPECT_EQ(stored(most.add(valueOf(s(8), 1), kFloorSaturate)), stored(most));
    EXPECT_EQ(stored(most.add(valueOf(s(8), 1), kFloorWrap)), std::numeric_limits<Int128>::min());
}

// Every number here is a short binary fraction, so the doubles are exact up to the one division.
TEST(DataValueArithmetic, UnderAModeRoundsBiasedProductsAndQuotientsOnce)
{
    // Slope and bias belong to the first operand, and so to the result. The second operand has
    // steps of 0.5 and its own bias.
    const struct {
        double slope, bias, otherBias;
    } scalings[] = {{1.0, 3.0, 0.0}, {0.25, -100.0, 7.0}, {1.5, 0.25, -0.5}, {0.75, 0.0, 7.0}};
    for (auto const& [slope, bias, otherBias] : scalings)
        for (int a = -20; a < 20; ++a)
            for (int b = -20; b < 20; ++b)
                for (const int rounding : {FXP_ROUND_FLOOR, FXP_ROUND_NEAR, FXP_ROUND_ZERO}) {
                    const MathMode mode(rounding, FXP_OVERFLOW_SATURATE);
                    const DataValue x = valueOf(DataType::fixptT(true, 16, slope, bias), a);
                    const DataValue y = valueOf(biased(s(16, 1), otherBias), b);
                    const double p = x.toDouble(), q = y.toDouble();
                    // The stored product is (p * q - bias) / slope. With slope 0.25, bias -100, a
                    // = 4 and b = 2, p is -99 and q is 8, so it is (-792 + 100) / 0.25 = -2768.
                    ASSERT_EQ(double(stored(x.multiplyBy(y, mode))), rounded((p * q - bias) / slope, rounding))
                        << p << " * " << q << ", slope " << slope << ", rounding " << rounding;
                    // The second value can be zero although its stored integer isn't: b = -14 with
                    // bias 7 gives -7 + 7.
                    if (q == 0.0) continue;
                    // This is (p / q - bias) / slope written with one division, so the expected
                    // double is rounded only once before the mode applies. For p = -99 and q = 8
                    // above it is 701 / 2 = 350.5, and floor gives 350.
                    ASSERT_EQ(double(stored(x.divideBy(y, mode))), rounded((p - bias * q) / (slope * q), rounding))
                        << p << " / " << q << ", slope " << slope << ", rounding " << rounding;
                }

    const DataValue five = valueOf(biased(u(8), 3.0), 2), most = DataValue::finiteMax(biased(u(128), 3.0));
    // Dividing a positive value by zero yields the largest value of the type even though the mode
    // wraps.
    EXPECT_EQ(stored(five.divideBy(valueOf(s(8), 0), kFloorWrap)), stored(most));
    EXPECT_EQ(stored(most.multiplyBy(five, kFloorSaturate)), stored(most));
    // The product is -5, and without the bias of 3 the stored integer would be -8. An unsigned
    // word saturates that to 0, which stands for the real value 3.
    EXPECT_EQ(stored(five.multiplyBy(valueOf(s(8), -1), kFloorSaturate)), 0);
    EXPECT_EQ(stored(five.multiplyBy(valueOf(s(8), -1), kFloorWrap)), -8); // 2^128 - 8
}

TEST(DataValueArithmetic, ASumOf128BitsKeepsItsValueInABiasedType)
{
    // The sum has 128 bits although its value is only 5. Removing the bias in the new scaling
    // gives a stored (5 - 0.25) * 256 = 1216, which fits 16 bits, so the saturating conversion
    // must not touch it.
    const DataValue sum = valueOf(s(16), 2).add(valueOf(s(16), 3), kFloorSaturate);
    EXPECT_EQ(sum.convert(biased(s(16, 8), 0.25), kFloorSaturate).toDouble(), 5.0);
}

TEST(DataValueArithmetic, UnderAControlTellsEachKindOfEventOnce)
{
    struct Case {
        char const* name;
        Controlled operation;
        DataValue first, second;
        Output out;
    };
    // Biases are applied before the limits. In "only the difference fits" the operands are 150 and
    // 100; 150 is beyond s(8), yet the difference of 50 must arrive silently. The quotient is 100
    // / -1.5, about -133.3 halves, which floor turns into -134 halves or -67. The 128-bit maximum
    // is 2^128 - 1, whose nearest double is 2^128. A division by zero tells only "d", although its
    // result is also the limit.
    const Case cases[] = {
        {"a sum saturates", kAdd, valueOf(s(8), 100), valueOf(s(8), 100), into(s(8), kSaturate, 127, "s")},
        {"a sum wraps", kAdd, valueOf(s(8), 100), valueOf(s(8), 100), into(s(8), kWrap, -56, "o")},
        {"a sum of 128 bits saturates", kAdd, DataValue::finiteMax(u(128)), valueOf(u(128), 1),
         into(u(128), kSaturate, 0x1p128, "s")},
        {"the output has room", kAdd, valueOf(s(8), 100), valueOf(s(8), 100), into(s(16), kSaturate, 200, "")},
        {"a difference below zero", kMinus, valueOf(u(8), 5), valueOf(u(8), 7), into(u(8), kSaturate, 0, "s")},
        {"a difference of unlike types", kMinus, valueOf(u(8, 4), 40), valueOf(s(8, 1), -3),
         into(s(16, 4), kSaturate, 4, "")},
        {"biases add up", kAdd, valueOf(biased(u(8), 1), 3), valueOf(biased(u(8), 2), 4),
         into(biased(u(8), 5), kWrap, 10, "")},
        {"biases cancel", kMinus, valueOf(biased(s(8), 9), 3), valueOf(biased(s(8), 2), 4), into(s(8), kWrap, 6, "")},
        {"only the difference fits", kMinus, valueOf(biased(u(8), -100), 250), valueOf(biased(u(8), -100), 200),
         into(s(8), kSaturate, 50, "")},
        {"a biased sum saturates once", kAdd, valueOf(biased(s(8), 9), 100), valueOf(s(8), 100),
         into(biased(s(8), 1), kSaturate, 128, "s")},
        {"any biased sum but zero is true", kMinus, valueOf(biased(u(8), -100), 3), valueOf(s(8), 0),
         into(DataType::booleanT(), kSaturate, 1, "")},
        {"a bias beside a double", kAdd, valueOf(biased(u(8), -40), 65), number(1.0), into(s(16), kSaturate, 26, "")},
        {"a bias behind a single", kMinus, number(DataType::singleT(), 1), valueOf(biased(u(8), -40), 65),
         into(biased(s(16), 3), kWrap, -24, "")},
        {"biases into a scaled double", kAdd, valueOf(biased(u(8), -40), 65), valueOf(biased(u(8), 2), 1),
         into(DataType::scaledDoubleT(true, 16, -2, 1.5, 4.0), kSaturate, 28, "")},
        {"a half into a short word", kAdd, number(DataType::halfT(), 2.5), valueOf(biased(u(8), -40), 65),
         into(s(8, 1), kSaturate, 27.5, "")},
        {"booleans count", kAdd, number(DataType::booleanT(), 1), number(DataType::booleanT(), 1),
         into(u(8), kSaturate, 2, "")},
        {"into a double", kAdd, valueOf(s(8, 2), 5), number(0.1), into(DataType::doubleT(), kSaturate, 1.25 + 0.1, "")},
        {"a product saturates", kMultiply, valueOf(s(8), 100), valueOf(s(8), 100), into(s(8), kSaturate, 127, "s")},
        {"a quotient", kDivide, valueOf(s(8), 100), valueOf(s(8, 2), -6), into(s(16, 1), kSaturate, -67, "")},
        {"a division by zero", kDivide, valueOf(s(8), 1), valueOf(s(8), 0), into(s(8), kSaturate, 127, "d")},
    };
    for (Case const& test : cases) {
        SCOPED_TRACE(test.name);
        // The output type is passed to the operation as well as checked on its result. The null
        // client means that no target hardware takes part here.
        test.out.check(nullptr, [&](MathControl& aControl) {
            return (test.first.*test.operation)(test.out.type, test.second, aControl);
        });
    }
}

// Compares the fast path with the same stored integers under a slope adjustment, which always take the general path.
TEST(DataValueArithmetic, AddsBinaryPointsAsItAddsOtherScalings)
{
    // The fixed seed makes a failing round recur in the same build, so the round number in a
    // message is enough to find it again.
    std::mt19937_64 random(14);
    const auto below = [&](int aEnd) { return int(random() % unsigned(aEnd)); };
    const auto anyType = [&] {
        // The lengths cluster around 16, 32, 64 and 128 bits, where the arithmetic may need a
        // wider word. Fraction lengths run from -3 to 3, so operands and output often need shifts
        // in either direction.
        constexpr int kLengths[] = {2, 8, 15, 16, 31, 32, 33, 40, 63, 64, 65, 127, 128};
        return makeFixedPoint(below(2) == 0, kLengths[below(std::size(kLengths))], below(7) - 3);
    };
    const auto anyValue = [&] {
        // Half of the values keep their full random width. The others are shifted right by up to
        // 127 bits, so small magnitudes, whose sums fit, also turn up often.
        const Int128 bits = Int128(Uint128{random()} << 64 | random());
        return valueOf(anyType(), bits >> (below(2) == 0 ? 0 : below(128)));
    };
    // Operands and output all get the same factor of 1.5. It cancels in 1.5a + 1.5b = 1.5c, so the
    // stored integers must match those of the binary-point sum.
    const auto sloped = [](DataType const& aType) {
        fxpDataTypeProp record = aType.getFxpDataTypeProp();
        record.slopeAdjustmentFactor = 1.5;
        return DataType(record);
    };
    const CastBlock targets[] = {CastBlock(), CastBlock(fxpProdHardware::getASICTypeHardware()),
                                 CastBlock({HW_MICROPROCESSOR, 8, 16, 16, 40, HW_ROUND_FLOOR})};
    int quiet = 0;
    for (int round = 0; round < 20000; ++round) {
        const DataValue first = anyValue(), second = anyValue();
        const DataType out = anyType();
        const Controlled operation = below(2) == 0 ? kAdd : kMinus;
        const MathMode mode(below(7), below(2));
        Letters heard, expected;
        // Each path has its own control and logger, so events of one can't show up in the other.
        // Mode and client are the same for both.
        MathControl control(targets[round % 3].client, mode, &heard), plain(targets[round % 3].client, mode, &expected);
        const DataValue sum = (first.*operation)(out, second, control);
        const DataValue plainSum = (first.rescale(sloped(first.getDataType())).*
                                    operation)(sloped(out), second.rescale(sloped(second.getDataType())), plain);
        ASSERT_EQ(stored(sum), stored(plainSum)) << "round " << round;
        // Two signed operands of a wrapping unsigned sum keep their sign if the target's word has room for it. A slope
        // adjustment needs one bit more, so a negative operand may wrap only there.
        const bool mayKeepSign = mode.overflow == FXP_OVERFLOW_WRAP && first.isSigned() && second.isSigned();
        // Only the comparison of events is skipped; the stored results have already been compared.
        // A round that leaves here isn't counted as quiet.
        if (mayKeepSign && !sum.isSigned() && (stored(first) < 0 || stored(second) < 0)) continue;
        ASSERT_EQ(heard.text, expected.text) << "round " << round;
        quiet += heard.text.empty();
    }
    // Guards the random mix itself: if nearly every round were silent, or nearly none, comparing
    // events would prove little.
    EXPECT_GT(quiet, 2000);
    EXPECT_LT(quiet, 18000);
}

// Every slope is 1.5 and every bias a multiple of it, so each sum is a whole number of units.
TEST(DataValueArithmetic, LimitsOnlyTheResultOfASumWithBiases)
{
    // Here bias counts units of 1.5, not real-world numbers. A bias of 7 is 10.5 in the type, and
    // a stored 3 then stands for 10 units, or 15.0.
    struct Scaled {
        DataType type;
        Integer bias;
    };
    std::mt19937_64 random(20);
    const auto below = [&](int aEnd) { return int(random() % unsigned(aEnd)); };
    const auto anyType = [&]() -> Scaled {
        constexpr int kLengths[] = {8, 15, 16, 31, 32, 33, 64, 65, 100, 127, 128}, kBiases[] = {0, -27315, 4000, 7};
        const int bias = kBiases[below(std::size(kBiases))];
        return {DataType::fixptT(below(2) == 0, kLengths[below(std::size(kLengths))], 1.5, bias * 1.5), bias};
    };
    const CastBlock targets[] = {CastBlock(), CastBlock(fxpProdHardware::getASICTypeHardware()),
                                 CastBlock({HW_MICROPROCESSOR, 8, 16, 16, 40, HW_ROUND_FLOOR})};
    int quiet = 0;
    for (int round = 0; round < 20000; ++round) {
        const Scaled in[] = {anyType(), anyType()}, out = anyType();
        if (in[0].bias == 0 && in[1].bias == 0 && out.bias == 0) continue; // such a sum limits its operands, too
        DataValue values[2];
        Integer units[2];
        for (int i = 0; i < 2; ++i) {
            const Int128 bits = Int128(Uint128{random()} << 64 | random());
            values[i] = valueOf(in[i].type, bits >> (below(3) == 0 ? 0 : below(128)));
            // Stored integer plus bias gives the operand in whole units. These sums can go beyond
            // 128 bits, hence Integer rather than Int128.
            units[i] = storedInteger(values[i].getFatVal(), in[i].type.getFxpDataTypeProp()) + in[i].bias;
        }
        const bool isAdd = below(2) == 0;
        const Integer exact = isAdd ? units[0] + units[1] : units[0] - units[1];
        const MathMode mode(below(7), below(2));
        /// Checks the stored integer of a sum, and returns whether the type holds the exact one.
        const auto fits = [&](DataValue const& aSum, Integer const& aBias) {
            fxpDataTypeProp const& type = aSum.getDataType().getFxpDataTypeProp();
            // A word has 2^wordLength stored values starting at min, so the largest is min + count
            // - 1. Eight signed bits give count 256 and the range -128 to 127.
            const Integer count = Integer(1) << type.wordLength, min = isSigned(type) ? -(count >> 1) : Integer(0);
            const Integer result = storedInteger(aSum.getFatVal(), type), expected = exact - aBias;
            const Integer nearest = std::clamp(expected, min, min + count - 1);
            // A wrapped result must differ from the exact one by a multiple of count; a saturated
            // one must be the nearest limit. An expected 130 in s(8) may thus become -126 or 127.
            // The clamped value equals the expected one just when nothing was lost.
            EXPECT_TRUE(mode.overflow == kWrap ? (result - expected) % count == 0 : result == nearest)
                << "round " << round;
            return nearest == expected;
        };
        Letters heard;
        MathControl control(targets[round % 3].client, mode, &heard);
        const DataValue sum = (values[0].*(isAdd ? kAdd : kMinus))(out.type, values[1], control);
        // The call to fits also checks the value. Its answer then decides between silence and
        // exactly one event of the kind that the mode calls for.
        ASSERT_EQ(heard.text, fits(sum, out.bias) ? "" : mode.overflow == kWrap ? "o" : "s") << "round " << round;
        quiet += heard.text.empty();
        // Under a mode, the sum has the first type in 128 bits.
        if (in[0].bias != 0)
            fits(isAdd ? values[0].add(values[1], mode) : values[0].minus(values[1], mode), in[0].bias);
    }
    EXPECT_GT(quiet, 2000);
    EXPECT_LT(quiet, 18000);
}

// Each operand, its net slope and the net bias are rounded. If the output is no finer than the operands, each of these
// five errors stays below one unit.
TEST(DataValueArithmetic, AddsUnlikeSlopesWithBiasesNearTheRealWorldSum)
{
    std::mt19937 random(21);
    const auto below = [&](int aEnd) { return int(random() % unsigned(aEnd)); };
    const auto anyType = [&](std::array<double, 2> const& aSlopes) {
        constexpr double kBiases[] = {-273.15, 1000.5, -0.05};
        return DataType::fixptT(below(2) == 0, 8 << below(2), aSlopes[below(2)], kBiases[below(3)]);
    };
    const CastBlock target;
    for (int round = 0; round < 5000; ++round) {
        const DataValue a = valueOf(anyType({0.01, 0.25}), random()), b = valueOf(anyType({0.01, 0.25}), random());
        // Output slopes of 0.7 and 1.5 are coarser than the 0.01 and 0.25 of the operands. The
        // bound of five units depends on this, so finer outputs would need another tolerance.
        const DataType out = anyType({0.7, 1.5});
        const bool isAdd = below(2) == 0;
        Letters heard;
        MathControl control(round % 2 == 0 ? nullptr : target.client, MathMode(below(7), kSaturate), &heard);
        const DataValue sum = (a.*(isAdd ? kAdd : kMinus))(out, b, control);

        const double exact = isAdd ? a.toDouble() + b.toDouble() : a.toDouble() - b.toDouble();
        const double min = DataValue::finiteMin(out).toDouble(), max = DataValue::finiteMax(out).toDouble();
        const double tolerance = 5.0 * DataValue::getEpsFromType(out).toDouble();
        // The mode saturates, so the exact sum is limited to the output's range before it is
        // compared.
        ASSERT_NEAR(sum.toDouble(), std::clamp(exact, min, max), tolerance) << "round " << round;
        // Within the tolerance of a limit, rounding may or may not cause an event, so silence is
        // required only for sums clearly inside. An event isn't demanded for sums outside either.
        const bool fits = exact > min + tolerance && exact < max - tolerance;
        ASSERT_TRUE(heard.text.empty() || !fits) << "round " << round;
    }
}

TEST(DataValueArithmetic, IsHeardByAControlMadeFromTheDefaultContext)
{
    Letters logger;
    MathControl control(DataValue::getDefaultBlockProperties()->getFxpClientProp(), kFloorSaturate, &logger);
    // The converted value is dropped on purpose. 300 is above 127, so the conversion saturates,
    // and only the report through the client of the default context matters.
    valueOf(s(16), 300).convert(s(8), control);
    EXPECT_EQ(logger.text, "s");
}

TEST(DataValueArithmetic, AddsInSingleWhereHalfIsntStrict)
{
    // The flag decides whether a sum into a half may be computed in single. The loop below flips
    // it between its two passes.
    struct HalfClient final : TestClient {
        bool getSupportStrictHalf() const override { return isStrict; }
        HalfClient* clone() const override { return new HalfClient(*this); }
        bool isStrict = false;
    } client;
    // A half holds 2050, but not 2049.
    for (const double expected : {2050.0, 2048.0}) {
        MathControl control(&client, MathMode(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE), nullptr);
        EXPECT_EQ(valueOf(s(16), 2049).add(DataType::halfT(), valueOf(s(16), 1), control).toDouble(), expected);
        // Set after the first check, for the next pass, which builds a new control from the
        // client.
        client.isStrict = true;
    }
}

TEST(DataValueArithmetic, NegatesOnTheTarget)
{
    struct Case {
        char const* name;
        bool isMicro;
        DataValue value;
        Output out;
    };
    // Negating -128 needs 128, so the outcome depends on the word used. On the micro target that
    // word is wider, and only the output type limits the result. Without a target the negation
    // itself can saturate or wrap: an unsigned 5 becomes 0 silently, or 256 - 5 = 251 with an
    // event. With a bias, the real value is negated: 4 + 3 = 7 gives -7, stored as -4 with bias
    // -3.
    const Case cases[] = {
        {"the smallest value saturates", false, valueOf(s(8), -128), into(s(8), kSaturate, 127, "s")},
        {"the smallest value wraps", false, valueOf(s(8), -128), into(s(8), kWrap, -128, "o")},
        {"an odd word length", false, valueOf(s(12), 5), into(s(12), kSaturate, -5, "")},
        {"int has room for it", true, valueOf(s(8), -128), into(u(8), kSaturate, 128, "")},
        {"int has room, the output hasn't", true, valueOf(s(8), -128), into(s(8), kSaturate, 127, "s")},
        {"an unsigned value in int", true, valueOf(u(8), 5), into(s(16), kSaturate, -5, "")},
        {"any number but zero is true", false, valueOf(biased(u(8), -40), 5),
         into(DataType::booleanT(), kSaturate, 1, "")},
        {"an unsigned value without int", false, valueOf(u(8), 5), into(u(8), kSaturate, 0, "")},
        {"an unsigned value wraps", false, valueOf(u(8), 5), into(u(8), kWrap, 251, "o")},
        {"a bias changes its sign, too", false, valueOf(biased(s(8), 3), 4), into(biased(s(8), -3), kSaturate, -7, "")},
        {"a double", false, number(2.5), into(DataType::doubleT(), kSaturate, -2.5, "")},
    };
    CastClient micro;
    micro.setProductionHardware({HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO});
    for (Case const& test : cases) {
        SCOPED_TRACE(test.name);
        test.out.check(test.isMicro ? &micro : nullptr,
                       [&](MathControl& aControl) { return test.value.uminus(test.out.type, aControl); });
    }
}

// All numbers are counted in tenths here, so the expected values don't know that a double can't hold 0.1.
TEST(DataValueArithmetic, NegatesTheRealWorldValueOfABiasedType)
{
    // Slope and bias are tenths, so slope 10 is a real slope of 1 and bias -2731 is -273.1. The
    // division happens only when the type is made.
    struct Tenths {
        bool isSigned;
        int wordLength, slope, bias;
        DataType type() const { return DataType::fixptT(isSigned, wordLength, slope / 10.0, bias / 10.0); }
    };
    const struct {
        Tenths in, out;
    } cases[] = {{{false, 8, 10, -400}, {true, 16, 10, 0}},  {{false, 8, 10, -400}, {false, 8, 10, -400}},
                 {{true, 8, 10, 1000}, {true, 8, 10, 1000}}, {{false, 8, 1, -40}, {false, 8, 1, -40}},
                 {{true, 8, 1, -2731}, {false, 12, 3, 7}},   {{false, 8, 3, 50}, {true, 6, 7, -100}},
                 {{false, 8, 1, -100}, {false, 8, 1, 0}}};
    for (auto const& [in, out] : cases)
        for (int mode = 0; mode < 14; ++mode)
            for (int bits = 0; bits < 256; ++bits) {
                // Each input word has eight bits, so the 256 patterns cover every stored value.
                // Wrapping turns the pattern into the signed value where needed: 255 in a signed
                // word is -1.
                const int tenths = in.slope * Range(in.type().getFxpDataTypeProp()).wrap(bits) + in.bias;
                // The one integer mode packs both settings: mode / 2 is the rounding and mode % 2
                // the overflow. As an example, stored -1 with slope 1 and bias -2731 is -2732
                // tenths. Into slope 3 and bias 7 that is (2732 - 7) / 3, about 908.3, and floor
                // gives 908.
                const int nearby = int(rounded(double(-tenths - out.bias) / out.slope, mode / 2));
                const Range range(out.type().getFxpDataTypeProp());
                // The limits apply to the stored integer after rounding, so a quotient just
                // outside the range that rounds back into it counts as fitting.
                const bool fits = nearby >= range.min && nearby <= range.max, wraps = mode % 2 == kWrap;
                Letters logger;
                MathControl control(nullptr, MathMode(mode / 2, mode % 2), &logger);
                const DataValue negated = valueOf(in.type(), bits).uminus(out.type(), control);
                ASSERT_EQ(int(stored(negated)), wraps ? range.wrap(nearby) : std::clamp(nearby, range.min, range.max))
                    << tenths << " tenths into slope " << out.slope << ", bias " << out.bias << ", mode " << mode;
                ASSERT_EQ(logger.text, fits ? "" : wraps ? "o" : "s") << tenths << " tenths, mode " << mode;
            }
}

TEST(DataValueArithmetic, FindsTheMagnitudeOfABiasedValue)
{
    // The magnitude is that of the real value, not of the stored integer: unsigned 30 with bias
    // -40 is -10 and must become 10. An unsigned type with bias 1 can hold 10, so the last result
    // is unsigned. None of these may cause an event, though the mode saturates.
    const struct {
        DataType type;
        int stored, expected;
        bool isSigned;
    } cases[] = {
        {biased(u(8), -40), 30, 10, false},
        {biased(s(8), -40), -128, 168, false},
        {biased(s(16), 100), -110, 10, true}, // the unsigned form begins at 100
        {biased(s(16), 1), -11, 10, false},
    };
    for (auto const& [type, value, expected, isSigned] : cases) {
        Letters logger;
        MathControl control(nullptr, kFloorSaturate, &logger);
        const DataValue magnitude = valueOf(type, value).abs(control);
        EXPECT_EQ(magnitude.toDouble(), expected);
        EXPECT_EQ(magnitude.isSigned(), isSigned) << expected;
        EXPECT_EQ(logger.text, "") << expected;
    }
}

TEST(DataValueArithmetic, MakesAMagnitudeUnsigned)
{
    Letters logger;
    // Only the saturating control has a logger, so the wrapping calls leave no letters in the
    // text.
    MathControl wrapping(nullptr, kFloorWrap, nullptr), saturating(nullptr, kFloorSaturate, &logger);
    EXPECT_EQ(valueOf(s(8), -128).abs(wrapping).toDouble(), 128);
    EXPECT_TRUE(valueOf(s(8), -128).abs(wrapping).getDataType().equals(u(8)));
    EXPECT_EQ(valueOf(s(8), -128).abs(saturating).toDouble(), 127);
    EXPECT_EQ(logger.text, "s");
    // The result type depends on the value as well: -128 came back as u(8), but a positive 5 keeps
    // s(8).
    EXPECT_TRUE(valueOf(s(8), 5).abs(wrapping).getDataType().equals(s(8)));
    EXPECT_EQ(number(-2.5).abs(wrapping).toDouble(), 2.5);

    // Leaves an overflow pending in the control's own block. The magnitude of 5 can't cause one,
    // so the "o" after the earlier "s" comes from this call.
    FixPt_ReportOverflow(&saturating.getBlockProperties());
    valueOf(s(8), 5).abs(saturating);
    EXPECT_EQ(logger.text, "so") << "what is pending is reported for any value";
}

TEST(DataValueArithmetic, RefusesWhatHasNoRoom)
{
    MathControl control;
    const DataValue one = valueOf(s(8), 1);
    const DataType tooLong = s(200);
    // 200 bits are more than the 128 that a stored value has. The four binary operations and the
    // negation refuse such an output with different exception types, so callers can't catch just
    // one.
    for (const Controlled operation : {kAdd, kMinus, kMultiply, kDivide})
        EXPECT_THROW((one.*operation)(tooLong, one, control), Exception<UnrecognizedFxpEncoding>);
    EXPECT_THROW(one.uminus(tooLong, control), Exception<IntermediateDTExceedLimitation>);
}

TEST(DataValueComparison, KnowsUnlikeTypesAndNaNs)
{
    const DataValue nan = number(std::numeric_limits<double>::quiet_NaN());
    struct Case {
        DataValue first, second;
        int order;
    };
    // An order of 2 means that a NaN is involved and nothing can be said. The other rows fail if
    // raw words are compared: -1 in eight bits looks like 255 and would beat 200, and a stored 3
    // with bias -4 is -1, below zero.
    const Case cases[] = {
        {valueOf(s(8, 1), 3), number(1.5), 0},
        {valueOf(u(8), 200), valueOf(s(8), -1), 1},
        {DataValue::finiteMax(u(128)), DataValue::finiteMin(s(128)), 1},
        {valueOf(biased(u(8), -4), 3), valueOf(s(8), 0), -1},
        {nan, nan, 2},
        {number(1.0), nan, 2},
    };
    MathControl control;
    for (auto const& [first, second, order] : cases) {
        EXPECT_EQ(first.compare(second, nullptr), order) << first.toDouble();
        EXPECT_EQ(first.compare(second, control), order) << first.toDouble();
        // The 2 for unordered is greater than zero, so both greater-than checks must exclude it.
        // For less-than and equality the plain comparison with 0 already gives false.
        const bool isNumber = order != 2;
        EXPECT_EQ(first.isEqual(second, nullptr), order == 0);
        EXPECT_EQ(first.isLessThan(second, control), order < 0);
        EXPECT_EQ(first.isLessThanOrEqual(second, nullptr), order <= 0);
        EXPECT_EQ(first.isGreaterThan(second, control), isNumber && order > 0);
        EXPECT_EQ(first.isGreaterThanOrEqual(second, nullptr), isNumber && order >= 0);
    }
    EXPECT_TRUE(DataValueComparator::equal(number(2.5), valueOf(s(8, 1), 5)));
}

TEST(DataValueComparison, ThatTheClientStopsSaysLess)
{
    CastBlock block;
    // With this flag set, even 5 < 1 is answered with true, so the answer says nothing about the
    // values.
    block.client->setHoldErrorFlag();
    EXPECT_TRUE(number(5.0).isLessThan(valueOf(s(8), 1), static_cast<fxpBlockProperties*>(&block)));
}

TEST(DataValueBits, StayInTheWordOfTheFirstValue)
{
    MathControl control;
    // Results wrap into the first operand's word. 0x61 shifted left is 194, which is -62 in s(8),
    // and 0x1F0 loses its top bit before the or, giving 0xF1 or -15. A logical right shift works
    // on the pattern: -3 is 253, and half of it is 126. A negative arithmetic count shifts left,
    // and the most negative int, which has no positive counterpart, must shift everything out. The
    // region at bit 60 crosses bit 64 and still yields 0xCDE.
    const struct {
        char const* name;
        DataValue result;
        int expected;
    } cases[] = {
        {"left, over the top", valueOf(s(8), 0x61).fixptShiftLeft(1), -62},
        {"right with the sign", valueOf(s(8), -3).fixptShiftRightArith(1), -2},
        {"right with zeros", valueOf(s(8), -3).fixptShiftRightLogical(1), 126},
        {"right by nothing less than all", valueOf(s(8), -3).fixptShiftRightLogical(200), 0},
        {"right by a negative count", valueOf(s(8), -3).fixptShiftArith(-2), -12},
        {"or with a longer value", valueOf(s(8), 1).fixptBitwiseOr(valueOf(u(16), 0x1F0)), -15},
        {"and with a longer value", valueOf(s(8), -1).fixptBitwiseAnd(valueOf(u(16), 0x1F0)), -16},
        {"xor with a longer value", valueOf(s(8), 1).fixptBitwiseXor(valueOf(u(16), 0x100)), 1},
        {"not, unsigned", valueOf(u(8), 0x0F).fixptBitwiseNot(control), 0xF0},
        {"not, signed", valueOf(s(8), 0).fixptBitwiseNot(control), -1},
        {"not of a boolean", number(DataType::booleanT(), 1).fixptBitwiseNot(control), 0},
        {"right by the most negative count", valueOf(s(8), -3).fixptShiftArith(std::numeric_limits<int>::min()), 0},
        {"a region", valueOf(u(16), 0xABC).getBitRegion(4, 8), 0xAB},
        {"a region over the top", valueOf(u(16), 0xABC).getBitRegion(8, 16), 0xA},
        {"no sign goes on above the word", valueOf(s(16), -1).getBitRegion(8, 24), 0xFFFF},
        {"a region across words", valueOf(u(80), Int128{0xABCDEF} << 56).getBitRegion(60, 12), 0xCDE},
    };
    for (auto const& [name, result, expected] : cases) EXPECT_EQ(int(stored(result)), expected) << name;
    EXPECT_TRUE(valueOf(s(16), -1).getBitRegion(8, 24).getDataType().equals(u(24)));
}

TEST(DataValueBits, AreRefusedWhereThereAreNone)
{
    using Refusal = Exception<fxpDefaultMsg>;
    // The second value is a scaled double: its type has a word length, but its value is floating
    // and has no bits to work on. Each is copied because setU32BitRegion changes its object.
    for (DataValue floating : {number(1.0), number(DataType::scaledDoubleT(true, 200, 0, 1.0, 0.0), 1.0)}) {
        EXPECT_THROW(floating.fixptShiftLeft(1), Refusal);
        EXPECT_THROW(floating.fixptBitwiseAnd(floating), Refusal);
        EXPECT_THROW(floating.getBitRegion(0, 8), Refusal);
        EXPECT_THROW(floating.getU32BitRegion(0), Refusal);
        EXPECT_THROW(floating.setU32BitRegion(1, 0), Refusal);
        EXPECT_THROW(DataValue::fromUint64ChunkVector(floating.getDataType(), {3}, 8), Refusal);
    }
    // These three shifts have a fixed direction, so a negative count is refused. Only
    // fixptShiftArith reads it as the other direction.
    for (const auto shift :
         {&DataValue::fixptShiftLeft, &DataValue::fixptShiftRightLogical, &DataValue::fixptShiftRightArith})
        EXPECT_THROW((valueOf(s(8), 1).*shift)(-1), Refusal);
    EXPECT_THROW(valueOf(s(8), 1).getBitRegion(-1, 4), Refusal);
    // One floating operand is enough for a refusal, even if the other has bits.
    EXPECT_THROW(number(1.0).fixptBitwiseAnd(valueOf(s(8), 1)), Exception<fxpDefaultMsg>);
}

TEST(DataValueBits, AreReadAndWrittenInWords)
{
    DataValue changed = valueOf(s(40), -1);
    // Region 3 is bits 96 to 127, far above the 40-bit word; a negative value reads as ones there.
    EXPECT_EQ(changed.getU32BitRegion(3), ~0U);
    // Region 1 begins at bit 32, where only eight bits of the word remain. 0x17F is cut to 0x7F,
    // which also clears the sign bit, so the result is 2^39 - 1 and no longer negative.
    changed.setU32BitRegion(0x17F, 1);
    EXPECT_EQ(Uint128(stored(changed)), Uint128{0x7FFFFFFFFF});

    // The storage has only four chunks.
    std::array<DataValue, 2> neighbours = {number(DataType::booleanT(), 1), number(2.5)};
    // Index 4 is one past the last chunk. The write must change neither this value nor the one
    // next to it in the array.
    neighbours[0].setU32BitRegion(1, 4);
    EXPECT_EQ(neighbours[0].toDouble(), 1.0);
    EXPECT_EQ(neighbours[1].toDouble(), 2.5);
}

TEST(DataValueLogic, AsksBothSides)
{
    Letters logger;
    MathControl control(nullptr, kFloorSaturate, &logger);
    // 0.5 would become 0 if it were cut to an integer before the test for zero, so it shows that
    // truth is taken from the real value.
    for (const double first : {0.0, 0.5})
        for (const double second : {0.0, -3.0}) {
            const bool a = first != 0.0, b = second != 0.0;
            EXPECT_EQ(number(first).fixptLogicalAnd(valueOf(s(8), int(second)), control).toDouble(), a && b);
            EXPECT_EQ(number(first).fixptLogicalOr(valueOf(s(8), int(second)), control).toDouble(), a || b);
            EXPECT_EQ(number(first).fixptLogicalNot(control).toDouble(), !a);
        }
    EXPECT_EQ(number(1.0).performLogicalOperator(number(0.0), control, LogicalOp(7)).toDouble(), 1.0);

    // Each operand's conversion reports once. An event that this logger causes during the first report shows only if
    // the second conversion runs.
    struct : MathLogger {
        // Reports a new event on the same block while the first is being delivered. It stays
        // pending until the next conversion reports, and that is the sign that a second conversion
        // took place.
        void logSaturation() override { FixPt_ReportOverflow(block); }
        void logOverflow() override { ++secondReports; }
        fxpBlockProperties* block = nullptr;
        int secondReports = 0;
    } echo;
    // The block must be the control's own, and it is set before the logger is installed, since
    // logSaturation uses the pointer.
    echo.block = &control.getBlockProperties();
    control.setMathLogger(&echo);
    for (const LogicalOp operation : {LOGICAL_AND, LOGICAL_OR}) {
        // Starts the chain: the first operand's conversion delivers this saturation, the logger
        // answers with an overflow, and the second operand's conversion delivers that one.
        FixPt_ReportSaturation(echo.block);
        echo.secondReports = 0;
        // The first operand is 1 for or and 0 for and, the values that already settle the result.
        // An operator that stopped there would skip the second conversion and leave the count at
        // 0.
        number(operation == LOGICAL_OR).performLogicalOperator(number(1.0), control, operation);
        EXPECT_EQ(echo.secondReports, 1) << "the first side decides operator " << operation;
    }
}
