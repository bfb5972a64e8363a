/*
 * Feeds hand-picked values to the elementwise operations and compares what they store with literal
 * results. A table row gives types and real-world values; a ValueArray turns them into stored data
 * with a type tag, the operation works on the raw pointers and tags, and values() reads the result
 * back as doubles. Outputs often start at a number such as 9 that the row doesn't expect, so that
 * an element left unwritten shows up. Where a block with a client is passed, some tests also
 * compare how many values and saturations its log has counted.
 */
#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/elementwise/calls.h"
#include "fx1/fxp_util/valueArray.h"
#include "type_basic/storedBits.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>

// The cases that the comparison with wide integers doesn't cover: floating and biased types, expanded and empty inputs,
// and the scalar forms.

namespace {
using Reals = std::vector<double>;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN(), kInfinity = std::numeric_limits<double>::infinity();
// Rounds down and saturates: 12.7 enters u(8) as 12, and 300 enters it as 255.
constexpr fxpOperationChoices kFloor = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};
// With slope 1 and bias -3, a stored 0 means -3 and a real 0 is stored as 3. An operation that
// confuses the two zeros gives a different result in this type.
constexpr fxpDataTypeProp kBiased = s(8, 0, 1.0, -3.0);

/// Real-world values in a type.
struct Signal {
    // As an aggregate inside a table's rows, it makes g++ 12 warn falsely at -O3 that the vector is uninitialized.
    Signal(fxpDataTypeProp const& aType, Reals aValues, bool aIsComplex = false)
        : type(aType), values(std::move(aValues)), isComplex(aIsComplex)
    {
    }
    fxpDataTypeProp type;
    Reals values;
    bool isComplex;
    // The rows are const, and each conversion builds a new array, so an operation can overwrite
    // its output without changing the table.
    operator ValueArray() const { return {type, values, isComplex}; }
};

/// Tells 0 from -0, and takes a NaN for equal to another.
std::string textOf(Reals const& aValues)
{
    std::ostringstream text;
    // Hexfloat prints a double exactly and keeps the sign of a zero, which == would ignore. NaNs
    // are replaced by one and the same NaN first, because the text of a NaN may show its sign.
    for (const double value : aValues) text << std::hexfloat << (std::isnan(value) ? kNaN : value) << ' ';
    return text.str();
}

/// Returns how many values the block has logged, NaNs excepted.
unsigned int loggedCount(fxpBlockProperties const& aBlock)
{
    // The log is reached through the client, so the block must already have one.
    fxpLogStruct_tag const& log = *aBlock.getFxpClientProp()->getFxpLogs();
    // Zeros are counted apart from the histogram's bins, so both parts are needed for the total.
    unsigned int count = log.zeros;
    for (FxpHistogramBin const& bin : log.histogram) count += bin.positive + bin.other;
    return count;
}

// The output is also the first operand of the Equal and Refine operations: 0x0F in u(8) and an
// input of 12.7 give 0x0F & 12 = 0x0C. An input of one value serves all outputs: 300 saturates to
// 255 once, and 1, 2 and 3 become 254, 253 and 252.
TEST(ElementwiseValues, OfOperationsWithOneInput)
{
    // An empty input has no single meaning. fxpComplement takes it for false and gives 1,
    // fxpMinCollapse gives -3 for an empty kBiased, which is its stored 0, and fxpMaxRefine raises
    // -9 to -3, the stored 0 of the output's type rather than of the input's.
    const struct {
        decltype(&fxpAbs) function;
        Signal out, in;
        // The extremes skip NaNs and keep the first of two equal values, hence -0.0 from {NaN,
        // -0.0, NaN, 0.0, -1}. Complex values are stored as real and imaginary part in turn, so
        // {1, 300} is one number.
        Reals expected;
        // The log counts conversions, not outputs. The absolute value of -128 is limited to 127
        // once for three outputs, so it counts once. fxpConj into a real output stores just the 1,
        // but logs the imaginary 128 too, with its saturation. The logical operations log nothing.
        unsigned int logged = 0, saturations = 0;
    } cases[] = {{fxpCleanBoolean, {kBooleanType, {0, 1, 0}}, {kDoubleType, {2.5, -0.0, kNaN}}, {1, 0, 1}},
                 {fxpCleanBoolean, {s(8, -7), {0, 0}}, {kBiased, {-3, 0}}, {127.0 / 128, 0}},
                 {fxpXorEqual, {kBiased, {-3, 0}}, {kSingleType, {7}}, {0, 1}},
                 {fxpComplement, {kSingleType, {5, 5}}, {kBiased, {}}, {1, 1}},
                 {fxpAndCollapse, {kDoubleType, {5}}, {kHalfType, {kNaN, -1}}, {1}},

                 {fxpBitwiseAndEqual, {u(8), {0x0F}}, {kDoubleType, {12.7}}, {0x0C}, 1},
                 {fxpBitwiseXorEqual, {u(8), {1, 2, 3}}, {s(16), {300}}, {254, 253, 252}, 1, 1},
                 {fxpBitwiseOrEqual, {kBooleanType, {0, 0, 1}}, {s(8), {0, 4, 0}}, {0, 1, 1}, 3},
                 {fxpBitwiseAndEqual, {kDoubleType, {3}}, {s(8), {2}}, {2}, 1},
                 {fxpBitwiseComplement, {kBooleanType, {1, 1}}, {kBooleanType, {1, 0}}, {0, 1}},
                 {fxpBitwiseComplement, {kSingleType, {9}}, {kSingleType, {1}}, {1 + 0x1p-20}},
                 {fxpBitwiseComplement, {s(8), {5, 5}}, {s(8), {}}, {0, 0}},

                 {fxpMaxCollapse, {kDoubleType, {9}}, {kDoubleType, {kNaN, -0.0, kNaN, 0.0, -1}}, {-0.0}, 1},
                 {fxpMinCollapse, {s(8), {9}}, {s(8, -2, 1.0, 100.0), {101.75, 100.5, 102}}, {100}, 1},
                 {fxpMinCollapse, {s(8), {9}}, {kBiased, {}}, {-3}, 1},
                 {fxpMinCollapse, {s(8), {9, 9, 9, 9}, true}, {s(16), {1, 300}, true}, {1, 127, 1, 127}, 4, 2},
                 {fxpMinRefine, {kSingleType, {kNaN, 1, 0.0, 3}}, {kSingleType, {2, kNaN, -0.0, 2}}, {2, 1, 0.0, 2}, 3},
                 {fxpMaxRefine, {kBiased, {-9, 9}}, {s(8), {}}, {-3, 9}},

                 {fxpAbs, {kDoubleType, {9, 9, 9}}, {kDoubleType, {-0.0, -2.5, kNaN}}, {-0.0, 2.5, kNaN}, 2},
                 {fxpAbs, {s(8), {9, 9, 9}}, {s(8), {-128}}, {127, 127, 127}, 1, 1},
                 {fxpAbs, {u(8), {9, 9}}, {kHalfType, {-2.5, -300}}, {2, 255}, 2, 1},
                 {fxpConj, {kDoubleType, {9, 9, 9, 9}, true}, {s(8), {1, 0, -2, -128}, true}, {1, -0.0, -2, 128}, 4},
                 {fxpConj, {s(8), {9, 9, 9, 9}, true}, {s(8), {1, 2}}, {1, 0, 2, 0}, 3},
                 {fxpConj, {s(8), {9, 9, 9, 9}, true}, {s(8), {1, -128}, true}, {1, 127, 1, 127}, 2, 1},
                 {fxpConj, {s(8), {9}}, {s(8), {1, -128}, true}, {1}, 2, 1}};
    for (auto const& row : cases) {
        SCOPED_TRACE("row " + std::to_string(&row - cases));
        ValueArray out = row.out, in = row.in;
        fxpBlockProperties block;
        block.setFxpClientProp(new LenientClient);
        // This has to follow setFxpClientProp, as the log that it prepares belongs to the client.
        fxpLogStruct_Init(&block, 1, false);
        EXPECT_EQ(row.function(&block, out.data(), &out.fTag, in.data(), &in.fTag, &kFloor), nullptr);
        EXPECT_EQ(textOf(out.values()), textOf(row.expected));
        EXPECT_EQ(loggedCount(block), row.logged);
        EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->saturations, row.saturations);
    }
}

// A NaN is unequal to everything, and LT, LE, GE and GT are false for it, but SIGN gives 1. The
// single second value is compared with both values of the first operand.
TEST(ElementwiseValues, OfComparisons)
{
    // EQ and NE look at both parts of complex numbers, while LE looks at the real parts, so 1+5i
    // <= 1 holds. A real operand has the imaginary part 0 even in kBiased: 1 differs from 1-3i,
    // although -3 is that type's stored 0. An empty operand compares as 0 with {1, -1}, yet two
    // empty ones give 0 even for EQ.
    const struct {
        fxpComparisonType comparison;
        Signal first, second;
        Reals expected;
    } cases[] = {{FXP_COMPARE_EQ, {kDoubleType, {kNaN, -0.0}}, {s(8), {0}}, {0, 1}},
                 {FXP_COMPARE_NE, {kDoubleType, {kNaN, -0.0}}, {s(8), {0}}, {1, 0}},
                 {FXP_COMPARE_LT, {kDoubleType, {kNaN, -1}}, {s(8), {0}}, {0, 1}},
                 {FXP_COMPARE_LE, {kDoubleType, {kNaN, 0}}, {s(8), {0}}, {0, 1}},
                 {FXP_COMPARE_GE, {kDoubleType, {kNaN, 0}}, {s(8), {0}}, {0, 1}},
                 {FXP_COMPARE_GT, {kDoubleType, {kNaN, 1}}, {s(8), {0}}, {0, 1}},
                 {FXP_COMPARE_SIGN, {kDoubleType, {kNaN, -1}}, {s(8), {0}}, {1, -1}},
                 {FXP_COMPARE_EQ, {s(8), {1, 2, 1, 3}, true}, {s(8), {1, 3}, true}, {0, 1}},
                 {FXP_COMPARE_NE, {kBiased, {1}}, {s(8), {1, 0, 1, -3}, true}, {0, 1}},
                 {FXP_COMPARE_LE, {s(8), {1, 5, 2, -5}, true}, {s(8), {1}}, {1, 0}},
                 {FXP_COMPARE_LT, {s(8), {}}, {s(8), {1, -1}}, {1, 0}},
                 {FXP_COMPARE_EQ, {s(8), {}}, {s(8), {}}, {0, 0}}};
    for (auto const& row : cases) {
        ValueArray out(s(16, -4), {9, 9}), first = row.first, second = row.second;
        // The comparison is made in double, which holds all the 8-bit operands exactly, so no
        // rounding can decide a row.
        EXPECT_EQ(fxpCompare(nullptr, row.comparison, out.data(), &out.fTag, &kDoubleType, first.data(), &first.fTag,
                             second.data(), &second.fTag, &kFloor),
                  nullptr);
        EXPECT_EQ(out.values(), row.expected) << "row " << &row - cases;
    }
}

// The operands are 2 and 1.75, the latter stored as 7 quarters. Comparing them in integers rounds
// 1.75 first, so the answer depends on the rounding mode.
TEST(ScalarComparisons, DifferInTheTypeInWhichTheyCompare)
{
    constexpr fxpDataTypeProp integers = s(8), quarters = s(8, -2);
    const std::int8_t two = 2, sevenQuarters = 7;
    int result = 9;
    EXPECT_EQ(fxpScCompare(nullptr, FXP_COMPARE_SIGN, &two, &integers, &sevenQuarters, &quarters, &kFloor, &result),
              nullptr);
    EXPECT_EQ(result, 1);
    const fxpOperationChoices ceiling = {FXP_ROUND_CEIL, FXP_OVERFLOW_WRAP, 2};
    fxpScCompare(nullptr, FXP_COMPARE_EQ, &two, &integers, &sevenQuarters, &quarters, &ceiling, &result);
    // Rounded up, 1.75 becomes 2 and counts as equal. A comparison in quarters would have told
    // them apart.
    EXPECT_EQ(result, 1);
    fxpScCompare2(nullptr, FXP_COMPARE_SIGN, &sevenQuarters, &quarters, &two, &integers, &result, nullptr);
    // fxpScCompare2 gets no rounding choices here and still sees that 1.75 is less than 2.
    EXPECT_EQ(result, -1);
    fxpScCompareBySpecifiedCompareType(nullptr, FXP_COMPARE_LT, &sevenQuarters, &quarters, &two, &integers, &integers,
                                       &result, nullptr);
    EXPECT_EQ(result, 0) << "rounded to nearest";
    fxpScCompareBySpecifiedCompareType(nullptr, FXP_COMPARE_LT, &sevenQuarters, &quarters, &two, &integers, &integers,
                                       &result, &kFloor);
    // With kFloor, 1.75 becomes 1, and 1 < 2 holds. Without choices it became 2 just above, and 2
    // < 2 doesn't hold.
    EXPECT_EQ(result, 1);
    fxpScCompare2(nullptr, FXP_COMPARE_SIGN, &kNaN, &kDoubleType, &two, &integers, &result, nullptr);
    // An unordered pair has its own sign, 2, unlike in fxpCompare, which gives 1 for a NaN.
    EXPECT_EQ(result, 2);
}

TEST(ScalarComparisons, GiveNoAnswerWhenTheClientStopsThem)
{
    // s(4) ends at 7, so 100 saturates to 7 in it and would then equal the small value. An answer
    // of 1 would mean that the limited value had been compared after all.
    constexpr fxpDataTypeProp narrow = s(4), wide = s(8);
    const std::int8_t small = 7, large = 100;
    // A diagnostic comes back exactly when the client doesn't hold it, but the result is the same
    // in both cases.
    for (const bool holds : {false, true}) {
        fxpBlockProperties block, other;
        block.setFxpClientProp(new StoppingClient(holds));
        other.setFxpClientProp(new StoppingClient(holds));
        int result = 9;
        std::unique_ptr<tssvDiagnosticImpl> diagnostic(
            fxpScCompare(&block, FXP_COMPARE_EQ, &small, &narrow, &large, &wide, &kFloor, &result));
        EXPECT_EQ(diagnostic == nullptr, holds);
        EXPECT_EQ(result, 0);
        diagnostic.reset(fxpScCompareBySpecifiedCompareType(&other, FXP_COMPARE_EQ, &small, &narrow, &large, &wide,
                                                            &narrow, &result, nullptr));
        EXPECT_EQ(diagnostic == nullptr, holds);
        // This function marks a missing answer with -10, where fxpScCompare leaves 0, which can't
        // be told from "not equal".
        EXPECT_EQ(result, -10);
    }
    TestBlock block;
    int result = -1;
    // 7 names no comparison. The function then reports a diagnostic, which the caller has to
    // delete, and leaves the result alone.
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(fxpGetCompResult(fxpComparisonType(7), &block, &result));
    ASSERT_NE(diagnostic, nullptr);
    EXPECT_EQ(diagnostic->fMessage.fId, "fxpCompare_Unsupportedrelationaloperator");
    EXPECT_EQ(result, -1);
}

// Below the lower limit the output is the input minus that limit, above the upper limit the input
// minus the upper one, and 0 between them. With limits -5 and 5, 8 gives 3, -7 gives -2 and 2
// gives 0. A NaN input gives 0, and a comparison with a NaN limit doesn't hold.
TEST(ElementwiseValues, OfTheDeadZone)
{
    // The upper limit is tested first where the limits cross: 3 with a lower limit of 4 and an
    // upper one of 1 gives 3 - 1 = 2, not -1. Empty limits act as 0. The biased rows have limits
    // or differences near or beyond the ends of the type, such as an upper limit of 5 for a type
    // that starts at 100.
    const struct {
        fxpDataTypeProp type;
        Reals in, lower, upper, expected;
    } cases[] = {{kDoubleType, {kNaN, -kInfinity, 1, 4.5}, {-1}, {1}, {0, -kInfinity, 0, 3.5}},
                 {kSingleType, {-0.0, -3}, {kNaN, -1}, {kNaN}, {0, -2}},
                 {kBiased, {8, -7, 2}, {-5}, {5}, {3, -2, 0}},
                 {u(8, 0, 1.0, -40.0), {-20, 200, 3}, {-5}, {5}, {-15, 195, 0}},
                 {s(8, 0, 1.0, 40.0), {160, -80, 3}, {-5}, {150}, {10, -75, 0}},
                 {u(8, 0, 1.0, 100.0), {300, 200}, {100}, {5}, {295, 195}},
                 {s(8, 0, 1.0, 1000.0), {1100, 1000}, {900}, {50}, {1050, 950}},
                 {s(8, 0, 1.0, 40.0), {160, -80}, {-5}, {kInfinity}, {0, -75}},
                 {scaledDouble(u(8, 0, 1.0, -40.0)), {-20, 200, 3}, {-5}, {5}, {-15, 195, 0}},
                 {s(8), {3}, {5, 4, -9}, {9, 1, 3}, {-2, 2, 0}},
                 {s(8), {3, -3}, {}, {}, {3, -3}}};
    for (auto const& row : cases) {
        // The lower limit shares the input's type, but the upper one is a double, so it can lie
        // outside that type or be infinite.
        ValueArray out(row.type, Reals(row.expected.size(), 9)), in(row.type, row.in), lower(row.type, row.lower),
            upper(kDoubleType, row.upper);
        // The arrays are captured by reference, so a later scatter() takes effect in the next
        // call. The unique_ptr deletes a returned diagnostic, even where the caller ignores it.
        const auto run = [&](fxpBlockProperties* aBlock) {
            return std::unique_ptr<tssvDiagnosticImpl>(fxpDeadZone(aBlock, out.data(), &out.fTag, in.data(), &in.fTag,
                                                                   lower.data(), &lower.fTag, upper.data(), &upper.fTag,
                                                                   &kFloor));
        };
        TestBlock block;
        in.scatter();
        EXPECT_EQ(run(&block), nullptr);
        EXPECT_EQ(textOf(out.values()), textOf(row.expected)) << "row " << &row - cases;

        (&row == cases ? lower : upper).scatter();
        // The input was already scattered in the accepted call above, so this diagnostic is due to
        // the limit alone: the lower one in the first row, the upper one in the others.
        const auto diagnostic = run(&block);
        ASSERT_NE(diagnostic, nullptr);
        EXPECT_EQ(diagnostic->fMessage.fId, "fxpDeadZone_neitherLoLimnorHiLimallowedbediscontiguous");
        run(nullptr);
        EXPECT_EQ(textOf(out.values()), textOf(row.expected)) << "limits behind pointers, row " << &row - cases;
    }
}

// values() reads the output as s(8), whatever logging type the operation wrote it in. That makes
// the type used visible in the numbers.
TEST(ElementwiseValues, TheDeadZoneAndTheSliceUseLoggingTypes)
{
    constexpr fxpDataTypeProp nibble = s(4), halves = u(8, -1);
    ValueArray out(s(8), {9, 9}), in(s(8), {-1, 0}), none(s(8), {});
    out.fTag.loggingDataType = &kBiased;
    fxpDeadZone(nullptr, out.data(), &out.fTag, in.data(), &in.fTag, nullptr, &none.fTag, nullptr, &none.fTag, &kFloor);
    // The real 0 is written in kBiased, where it is stored as 3.
    EXPECT_EQ(out.values(), (Reals{-1, 3}));

    out.fTag.loggingDataType = &halves;
    in.fTag.loggingDataType = &nibble;
    in.fTag.isDiscontiguous = 1;
    fxpBitSlice(nullptr, out.data(), &out.fTag, in.data(), &in.fTag, 7, 1, &kFloor);
    // As a nibble, -1 has the four bits 0xF, and its bits 7 to 1 are 7. In halves, 7 is stored as
    // 14. The full eight bits would have given 127 instead.
    EXPECT_EQ(out.values(), (Reals{14, 0}));
}

TEST(ElementwiseValues, OfThePowerOfTwoGain)
{
    // Huge and infinite exponents go to the limits: 3 becomes 127, or 0 for a negative exponent,
    // where -3 is rounded down to -1. The factor can't be formed as a double, since 0x1p-1070
    // times 2 to the 1075 is 32, while that power alone overflows.
    const struct {
        Signal in;
        Reals exponents;
        Signal expected;
        // One value spread over two outputs is logged twice here. The imaginary zero of real
        // inputs in a complex output is logged once, so two values make 3.
        unsigned int logged, saturations = 0;
    } cases[] = {
        {{s(8, -2), {0.75}}, {2.9, -2.9, kNaN}, {s(16, -4), {3, 0.1875, 0.75, 0.75}}, 4},
        {{s(8), {3, -3, 0, 3, -3}}, {kInfinity, 1e10, 1e10, -kInfinity, -1e10}, {s(8), {127, -128, 0, 0, -1}}, 5, 2},
        {{s(8, 0, 1.5), {3, -3}}, {kInfinity, -kInfinity}, {s(8), {127, -1}}, 2, 1},
        {{s(8), {100}}, {1}, {s(8), {127, 127}}, 2, 2},
        {{s(8), {3, -3}}, {}, {s(8), {3, -3}}, 2},
        {{kBiased, {2, -3}}, {2}, {s(8), {8, -12}}, 2},
        {{kBiased, {2, -2, 0}}, {2000}, {s(8), {127, -128, 0}}, 3, 2},
        {{kBooleanType, {1, 0}}, {3}, {s(8), {1, 0}}, 2},
        {{kBooleanType, {1, 0}}, {3}, {kSingleType, {8, 0}}, 2},
        {{kDoubleType, {0x1p-1070, -0.0}}, {1075}, {kDoubleType, {32, -0.0}}, 2},
        {{kSingleType, {1.75, 100}}, {1}, {s(8), {3, 127}}, 2, 1},
        {{s(8), {1, -2, 3, 4}, true}, {1, 2}, {s(8), {2, -4, 12, 16}, true}, 4},
        {{s(8), {1, 3}}, {1}, {kBiased, {2, 0, 6, 0}, true}, 3}};
    for (auto const& row : cases) {
        SCOPED_TRACE("row " + std::to_string(&row - cases));
        ValueArray out(row.expected.type, Reals(row.expected.values.size(), 9), row.expected.isComplex);
        ValueArray in = row.in, exponents(kDoubleType, row.exponents);
        TestBlock block;
        fxpLogStruct_Init(&block, 1, false);
        EXPECT_EQ(fxpPower2Gain(&block, out.data(), &out.fTag, in.data(), &in.fTag,
                                static_cast<char const*>(exponents.data()), &exponents.fTag, &kFloor),
                  nullptr);
        EXPECT_EQ(textOf(out.values()), textOf(row.expected.values));
        EXPECT_EQ(loggedCount(block), row.logged);
        EXPECT_EQ(block.log().saturations, row.saturations);
    }
}

// The high index counts down from 127 as the top bit of any word, while the low index counts up
// from bit 0. For u(16), 123 lies 4 below the top and means bit 11, so 123 and 4 give bits 11 to
// 4, or 0xFF0.
TEST(CreateBitMask, CountsFromBit127WhateverTheWordLength)
{
    // A high index of 7 in u(16) falls below the word, so the mask is empty, as it is for an index
    // of 128. The sign bit is left out: s(16) from 127 to 4 gives 0x7FF0.
    const struct {
        fxpDataTypeProp type;
        unsigned int high, low;
        Uint128 expected;
    } cases[] = {{u(128), 7, 4, 0xF0}, {u(128), 127, 0, ~Uint128{0}}, {u(128), 65, 63, Uint128{7} << 63},
                 {u(16), 7, 4, 0},     {u(16), 123, 4, 0xFF0},        {s(16), 127, 4, 0x7FF0},
                 {u(128), 128, 0, 0},  {u(128), 127, 128, 0}};
    for (auto const& row : cases) {
        fxpScalarOversized mask;
        fxpCreateBitMask(&mask, &row.type, row.high, row.low);
        EXPECT_TRUE(loadBits(mask) == row.expected) << "row " << &row - cases;
    }
}

} // namespace
