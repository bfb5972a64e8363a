/*
 * Checks which data types and correction factors are derived for arithmetic on a given target. A
 * rule object is built from a block that describes the hardware, and the same request is made for
 * microprocessors and for programmable logic to show where the target changes the answer. Most
 * tests walk through a table of cases and compare results as short text, such as "s16 e-8" for a
 * signed 16-bit type with the exponent -8. The correction tests cover the factor left over when
 * the slopes of operands and result do not cancel, and the conditions under which no factor is
 * given.
 */
#include <ktvarnex/fx1/fxp_data/DataTypeRule.h>

#include "dataTypeUtil/targetClient.h"
#include "fx1/fxp_util/castClient.h"
#include "ownNames.h"
#include "type_basic/typeText.h"

#include <ktplatform/exception.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_data/messages.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <string>
#include <vector>

using namespace FXP;

namespace {

// The leading :: selects the global function for raw type properties; without it the name would be
// looked up among this namespace's own overloads first.
std::string textOf(DataType const& aType) { return ::textOf(aType.getFxpDataTypeProp()); }

/// Integers of 8, 16, 32 and 64 bits, or programmable logic.
const CastBlock kMicro(micro64()), kMicro32(micro32()), kAsic(fxpProdHardware::getASICTypeHardware());

constexpr fxpDataTypeProp s16 = makeFixedPoint(true, 16), u8 = makeFixedPoint(false, 8), s8 = makeFixedPoint(true, 8);

TEST(DataTypeRule, KnowsTheTargetsIntegers)
{
    const DataTypeRule rule(kMicro);
    EXPECT_EQ(textOf(rule.currentTargetIntT()), "s32 e0");
    const DataType type = DataType::fixptT(true, 12, 4);
    // The flag decides what happens to the four bits gained from s12 to s16: with it they become
    // fraction bits and the exponent drops from -4 to -8, without it the exponent stays.
    // Programmable logic needs no container and keeps 12 bits.
    EXPECT_EQ(textOf(rule.promoteToContainer(type, true)), "s16 e-8");
    EXPECT_EQ(textOf(rule.promoteToContainer(type, false)), "s16 e-4");
    EXPECT_EQ(textOf(DataTypeRule(kAsic).promoteToContainer(type, true)), "s12 e-4");
}

TEST(DataTypeRule, NegatesWhereTheTargetDoes)
{
    struct Case {
        CastBlock const& block;
        fxpDataTypeProp in, out;
        char const *input, *between, *output;
    };
    // The input's bias can move into the output type. With input bias 3 and output bias 0.5, a
    // stored 2 means 5; its negation -2 goes into a type with bias 3.5 and is stored as -5.5,
    // which under the real bias of 0.5 means -5. A boolean output cannot take the bias, so there
    // it stays with the input. Negating s8 takes nine bits because of -128, and u128 gives up its
    // lowest bit, as 128 bits are the limit.
    const Case cases[] = {
        {kMicro, u8, s16, "u8 e0", "s32 e0", "s16 e0"},
        {kMicro, makeFixedPoint(false, 32), s16, "u32 e0", "u32 e0", "s16 e0"},
        {kMicro, makeFixedPoint(false, 33, -2), s16, "u33 e-2", "s64 e-2", "s16 e0"},
        {kMicro32, makeFixedPoint(false, 33, -2), s16, "u33 e-2", "u64 e-2", "s16 e0"},
        {kAsic, u8, s16, "u8 e0", "u8 e0", "s16 e0"},
        {kAsic, makeFixedPoint(true, 8, 0, 1.0, 3.0), makeFixedPoint(true, 16, 0, 1.0, 0.5), "s8 e0", "s9 e0",
         "s16 e0 *1 +3.5"},
        {kAsic, makeFixedPoint(true, 8, 0, 1.0, 3.0), kBooleanType, "s8 e0 *1 +3", "s9 e0", "u1 e0 mode 4"},
        {kMicro, makeFixedPoint(false, 32, 0, 1.0, -40.0), s16, "u32 e0", "s64 e0", "s16 e0 *1 +-40"},
        {kAsic, makeFixedPoint(false, 128, 0, 1.0, 3.0), s16, "u128 e0", "s128 e1", "s16 e0 *1 +3"},
        {kMicro, kBooleanType, s16, "u1 e0 mode 4", "s32 e0", "s16 e0"},
        {kMicro, u8, kSingleType, "u8 e0", "s32 e0 mode 3", "s32 e0 mode 3"},
        {kMicro, makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 0, 1.0, 3.0), s16, "s16 e0 *1 +3 mode 1", "s64 e0 mode 2",
         "s16 e0"},
    };
    for (auto const& [block, in, out, expectedInput, expectedBetween, expectedOutput] : cases) {
        SCOPED_TRACE(::textOf(in) + " into " + ::textOf(out));
        // All three are results: input is the type in which the operand is to be read, and it can
        // differ from in by its missing bias.
        DataType input, between, output;
        DataTypeRule(block).uminus(in, out, input, between, output);
        EXPECT_EQ(textOf(input), expectedInput);
        EXPECT_EQ(textOf(between), expectedBetween);
        EXPECT_EQ(textOf(output), expectedOutput);
    }
}

TEST(DataTypeRule, FindsTheShortestTypeOfAllValues)
{
    // Names for the flags in the table, where a bare true would not tell which of the two it sets.
    constexpr bool kLonger = true, kContainer = true;
    constexpr double kTiny = std::numeric_limits<double>::denorm_min(), kInfinity = HUGE_VAL;
    struct Case {
        CastBlock const& block;
        std::vector<double> values;
        bool allowsLonger, toContainer;
        bool isExact;
        char const* type;
    };
    // 0.75 and 3 are 3 and 12 quarters, hence u4 e-2; a byte adds four fraction bits and gives
    // e-6. 2^40 together with 1 takes 41 bits: limited to 32, the exponent rises to 9, the 1 is
    // lost and the answer is false, whereas a 64-bit container leaves 23 bits for the fraction. No
    // values at all give one bit, and zeros do not move the point even in a container.
    const Case cases[] = {
        {kMicro, {0.75, 3.0}, false, false, true, "u4 e-2"},
        {kMicro, {0.75, 0.0, 3.0}, false, kContainer, true, "u8 e-6"},
        {kMicro, {-4.0, 0.75}, false, false, true, "s5 e-2"},
        {kMicro, {kTiny}, false, false, true, "u1 e-1074"},
        {kMicro, {}, false, false, true, "u1 e0"},
        {kMicro, {0.0, -0.0}, false, kContainer, true, "u8 e0"},
        {kAsic, {0.0}, false, kContainer, true, "u1 e0"},
        {kMicro32, {0x1p40, 1.0}, false, kContainer, false, "u32 e9"},
        {kMicro32, {0x1p40, 1.0}, kLonger, false, true, "u41 e0"},
        {kMicro32, {0x1p40, 1.0}, kLonger, kContainer, true, "u64 e-23"},
        {kAsic, {0x1p100, 0x1p-100}, false, kContainer, false, "u128 e-27"},
        {kAsic, {-0x1p100, 0x1p-100}, false, false, false, "s128 e-27"},
    };
    for (auto const& [block, values, allowsLonger, toContainer, isExact, expected] : cases) {
        SCOPED_TRACE(expected);
        DataType type;
        EXPECT_EQ(DataTypeRule(block).fullFxpPrecision(values.data(), values.size(), allowsLonger, toContainer, type),
                  isExact);
        EXPECT_EQ(textOf(type), expected);
    }
    DataType type;
    // No fixed-point type holds these values, so the answer has to be false whatever the target.
    for (const double value : {kInfinity, -kInfinity, std::nan("")})
        EXPECT_FALSE(DataTypeRule(kMicro).fullFxpPrecision(value, false, false, type)) << value;
}

TEST(DataTypeRule, MovesTheBinaryPointToWhereLeastIsLost)
{
    struct Case {
        fxpDataTypeProp type;
        std::vector<double> values;
        int exponent;
    };
    // 1000 needs e2, where it is stored as 250; at e1 it would be 500, too much for a byte. 3 and
    // 5 are exact at e0, so the point stays there although finer exponents would fit. With 0.1 and
    // 100, e-1 would fit too, but 0.1 still rounds to 0 and nothing is gained. A scaled double
    // takes the finest exponent in range: 5 is stored as 80 at e-4 and would be 160 at e-5, above
    // 127.
    const Case cases[] = {
        {u8, {3.0, 5.0}, 0},     {u8, {0.5, 1.5}, -1}, {s8, {-0.5, 0.0}, -1},
        {u8, {0.1, 100.0}, 0}, // 0.1 quantizes to 0
        {u8, {1000.0}, 2},       {u8, {0.0}, -1000},   {makeType(FXP_MODE_SCALED_DOUBLE, true, 8), {3.0, 5.0}, -4},
        {kDoubleType, {0.5}, 0},
    };
    for (auto const& [given, values, exponent] : cases) {
        // A copy, because bestPrecision changes the type in place and the failure message still
        // needs the given one.
        DataType type = given;
        DataTypeRule::bestPrecision(values.data(), values.size(), type);
        EXPECT_EQ(type.getFxpDataTypeProp().fixedExponent, exponent) << ::textOf(given) << ", " << values[0];
    }
}

TEST(DataTypeRule, RefusesBestPrecisionOfSlopesAndOfNothing)
{
    using namespace TessarilFixedPoint::data;
    using foundation::core::except::Exception;
    const double value = 1.0;
    DataType sloped = makeFixedPoint(false, 8, 0, 1.5), biased = makeFixedPoint(false, 8, 0, 1.0, 1.0), plain = u8;
    EXPECT_THROW(DataTypeRule::bestPrecision(value, sloped), Exception<InvalidTypeforBestPrecision>);
    EXPECT_THROW(DataTypeRule::bestPrecision(value, biased), Exception<InvalidTypeforBestPrecision>);
    // The pointer is valid and the type acceptable, so only the count of zero can cause this
    // exception.
    EXPECT_THROW(DataTypeRule::bestPrecision(&value, 0, plain), Exception<InvalidNumber>);
}

// Fixes sign, length and exponent, so the cases below differ only in slope and bias.
constexpr fxpDataTypeProp sloped(double aSlopeAdjustment, double aBias = 0.0)
{
    return makeFixedPoint(true, 16, 0, aSlopeAdjustment, aBias);
}

/// "none", "one", "shift 1", or a multiplier with its type.
std::string textOf(FractionCorrection const& aCorrection, fxpDataTypeProp const& aType)
{
    switch (aCorrection.kind) {
    case FractionCorrection::None: return "none";
    case FractionCorrection::One: return "one";
    case FractionCorrection::PowerOfTwo: return "shift " + std::to_string(aCorrection.shift);
    default: break;
    }
    // The value is held in a compact form that has a meaning only together with its type. Dropping
    // the scaling leaves the stored integer: the factor 1.875 at e-3 prints as 15.
    const DataValue stored = DataValue::fromCompact(aType, aCorrection.value).nominallyScaledValue();
    return std::to_string(int(stored.toDouble())) + " as " + ::textOf(aType);
}

TEST(FractionCorrection, OfDotProducts)
{
    struct Case {
        fxpDataTypeProp out, first, second;
        char const* expected;
    };
    // The factor is first * second / out: 1.5 * 1.5 / 1.125 = 2 is a plain shift, and 1.5 * 1.25 =
    // 1.875 needs a multiplier. A bias or a floating-point output rules a correction out.
    const Case cases[] = {
        {sloped(1.125), sloped(1.5), sloped(1.5), "shift 1"},
        {sloped(1.5), sloped(1.5), sloped(1.0), "one"},
        {sloped(1.0), sloped(1.0), sloped(1.0), "one"},
        {sloped(1.0), sloped(1.5), sloped(1.25), "15 as s16 e-3"},
        {sloped(1.0), sloped(1.5), sloped(1.25, 1.0), "none"},
        {kSingleType, sloped(1.5), sloped(1.25), "none"},
    };
    DataTypeRule rule(kMicro);
    FractionCorrection correction;
    fxpDataTypeProp type;
    for (auto const& [out, first, second, expected] : cases) {
        // A null result means that no diagnostic was raised. The multiplier's type comes back in a
        // separate argument here, while the reciprocal and the square store it in the correction.
        EXPECT_EQ(rule.dotProductFractionCorrection(false, &out, &first, &second, &correction, &type), nullptr);
        EXPECT_EQ(textOf(correction, type), expected);
    }
    EXPECT_EQ(
        rule.dotProductFractionCorrection(true, &cases[0].out, &cases[0].first, &cases[0].second, &correction, &type),
        nullptr);
    EXPECT_EQ(correction.kind, FractionCorrection::None);
}

TEST(FractionCorrection, OfReciprocals)
{
    struct Case {
        fxpDataTypeProp in, out;
        char const* expected;
    };
    // The factor is 1 / (in * out). 1 / (1.25 * 1.6) = 0.5 counts as shift 1 here, whereas in the
    // dot product shift 1 stands for a factor of 2. 0.8 becomes 52429 / 65536. Two slopes of 1
    // give "none", not the "one" of a dot product.
    const Case cases[] = {
        {sloped(1.25), sloped(1.6), "shift 1"},
        {sloped(1.25), sloped(1.0), "52429 as u16 e-16"},                 // 0.8
        {sloped(1.0), makeFixedPoint(true, 4, 0, 1.0 + 1.0 / 64), "one"}, // the factor rounds to 1 in four bits
        {sloped(1.0), sloped(1.0), "none"},
        {sloped(1.25, 1.0), sloped(1.6), "none"},
    };
    DataTypeRule rule(kMicro);
    FractionCorrection correction;
    for (auto const& [in, out, expected] : cases) {
        EXPECT_EQ(rule.getFractionCorrectionForReciprocal(false, in, out, correction), nullptr);
        EXPECT_EQ(textOf(correction, correction.type), expected);
    }
}

TEST(FractionCorrection, OfSquaresUnlessTheTargetDivides)
{
    // A separate block, since the method is changed through its client and kMicro is shared by the
    // other tests.
    CastBlock dividing(micro64());
    dividing.client->method = FxpUseDivisionForNetSlopeComputation(2);
    struct Case {
        CastBlock const& block;
        double inSlope, outSlope;
        char const* expected;
    };
    // The factor is the squared input slope over the output slope. 2.25 / 1.125 = 2 is shift -1,
    // and 2.25 / 1.25 = 9 / 5 is approximated by 29491 / 16384. A dividing target gets no
    // multiplier for 9 / 5, but 9 / 4 still yields the multiplier 9 at e-2, as its denominator is
    // a power of two.
    const Case cases[] = {
        {kMicro, 1.5, 1.125, "shift -1"}, {kMicro, 1.5, 1.25, "29491 as s16 e-14"}, // 9 / 5
        {dividing, 1.5, 1.25, "none"},    {dividing, 1.5, 1.0, "9 as s16 e-2"},     // no division by 4
        {kMicro, 1.0, 1.0, "none"},
    };
    FractionCorrection correction;
    for (auto const& [block, inSlope, outSlope, expected] : cases) {
        EXPECT_EQ(DataTypeRule(block).getFractionCorrectionForSquare(false, sloped(inSlope), sloped(outSlope),
                                                                     {FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP}, correction),
                  nullptr);
        EXPECT_EQ(textOf(correction, correction.type), expected) << inSlope << ", " << outSlope;
    }
}

TEST(FractionCorrection, IsNoneWhenTheClientMindsItsPrecision)
{
    CastBlock block;
    block.table.precisionLoss = 2;
    FractionCorrection correction;
    // The caller owns the returned diagnostic, hence the smart pointer. The same slopes gave a
    // multiplier for 0.8 above; that factor has no exact binary form, so using it would lose
    // precision.
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
        DataTypeRule(block).getFractionCorrectionForReciprocal(false, sloped(1.25), sloped(1.0), correction));
    EXPECT_NE(diagnostic, nullptr);
    EXPECT_EQ(correction.kind, FractionCorrection::None);
}

TEST(DataTypeRule, GivesPolarConversionItsFractions)
{
    const DataTypeRule rule(kMicro);
    const auto typesFor = [&](fxpDataTypeProp const& aType) {
        fxpDataTypeProp factor, table;
        rule.GetMagAng2CmpxKFactorDTypeProp(&aType, factor);
        rule.GetMagAng2CmpxLutDTypeProp(&aType, table);
        return ::textOf(factor) + ", " + ::textOf(table);
    };
    // Only the word length of the given type survives; its sign, exponent, slope and bias do not.
    // At e-14 the table can hold exactly 1 as 16384, while the factor at e-15 stays below 1.
    // Floating types pass through, and a scaled double becomes a true double.
    EXPECT_EQ(typesFor(makeFixedPoint(false, 16, 3, 1.5, 1.0)), "s16 e-15, s16 e-14");
    EXPECT_EQ(typesFor(kSingleType), "s32 e0 mode 3, s32 e0 mode 3");
    EXPECT_EQ(typesFor(makeType(FXP_MODE_SCALED_DOUBLE, true, 16)), "s64 e0 mode 2, s64 e0 mode 2");
}

} // namespace
