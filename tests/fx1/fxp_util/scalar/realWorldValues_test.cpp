/*
 * Checks the conversion of real-world numbers to stored values and back, for double, float and
 * half input. The typed tests send each value through a `quantize` overload and compare the stored
 * integer and the event counts with `storePlainly`, a second calculation in long double that takes
 * its input from `unscaled`. The later tests use tables of hand-worked rows for what that model
 * leaves out: words of up to 128 bits, floating types, clients that stop a conversion, stored
 * zeros and net slopes. Events are counted in the log of the block's client, so a test that reads
 * counts either resets them or starts with a new block.
 */
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include "client/blockClient.h"
#include "client/testClient.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/diagnostic.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <memory>
#include <vector>

namespace {

using Diagnostic = std::unique_ptr<tssvDiagnosticImpl>;

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();

// Overloads for the three quantizers, and for the unscaled value that each computes in its own format.

Diagnostic quantize(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aType, double aValue,
                    int aRounding, int aOverflow)
{
    // The returned pointer goes straight into a `Diagnostic`, so a caller that ignores the result
    // still frees it. Null means that nothing was reported.
    return Diagnostic(fhpConvertRwvDbl2Fat(aBlock, &aOut, &aType, aValue, aRounding, aOverflow));
}
Diagnostic quantize(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aType, float aValue,
                    int aRounding, int aOverflow)
{
    return Diagnostic(fhpConvertRwvSgl2Fat(aBlock, &aOut, &aType, aValue, aRounding, aOverflow));
}
Diagnostic quantize(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aType, half_t aValue,
                    int aRounding, int aOverflow)
{
    return Diagnostic(fhpQuantizeRwvHalf2Fat(aBlock, &aOut, &aType, aValue, aRounding, aOverflow));
}

double unscaled(double aValue, fxpDataTypeProp const& aType)
{
    // Takes off the bias and the slope adjustment factor but not the power of two, which the
    // caller applies afterwards with `ldexp`.
    return (aValue - aType.bias) / aType.slopeAdjustmentFactor;
}
double unscaled(float aValue, fxpDataTypeProp const& aType)
{
    // Bias and factor are rounded to float before they are used, so a value of 3.1f less a bias of
    // 3.1 gives exactly 0. A double subtraction would leave a small remainder, and the expected
    // integer could then round differently.
    const float distance = aValue - float(aType.bias);
    return distance / float(aType.slopeAdjustmentFactor);
}
double unscaled(half_t aValue, fxpDataTypeProp const& aType)
{
    // Each step is worked out in double and then rounded to half, which stands in for arithmetic
    // in half. A double has more than twice the digits of a half, so rounding its difference or
    // quotient gives the same number as a single operation in half would.
    const auto rounded = [](double aExact) { return asDouble(toCalc<half_t>(aExact)); };
    return rounded(rounded(asDouble(aValue) - rounded(aType.bias)) / rounded(aType.slopeAdjustmentFactor));
}

// The stored integer that a conversion should leave and the events that it should count.
// `storePlainly` sets at most one of the two counts, and sets it to 1 however far the value lies
// outside the range.
struct Expected {
    long double stored;
    unsigned int wraps = 0, saturations = 0;
};

/// Rounds and fits a value given in least significant bits, using the rounding functions of the C library.
Expected storePlainly(long double aBits, fxpDataTypeProp const& aType, int aRounding, int aOverflow)
{
    // The range follows from the word length: 8 bits give a count of 256, so -128 to 127 if signed
    // and 0 to 255 if not. A signed word of one bit holds -1 and 0.
    const long double count = std::ldexp(1.0L, aType.wordLength), min = aType.isSigned != 0 ? -count / 2 : 0.0L;
    const long double max = min + count - 1;
    // An infinity has no remainder, since `fmod` would return NaN, so wrapping is defined here as
    // 0 with one wrap. When saturating, an infinity passes through the rounding unchanged and is
    // clamped like a finite value that is too large.
    if (std::isinf(aBits) && aOverflow == 0) return {0, 1, 0};

    // The rounding mode is the index, so the order of the entries matters. Ties show how the three
    // nearest modes differ: -2.5 becomes -2 in mode 1, -3 in mode 5 and -2 in mode 6, while 2.5
    // becomes 3, 3 and 2. Mode 6 relies on the default rounding direction of the C library, which
    // sends ties to even.
    const long double rounded[] = {std::trunc(aBits), std::floor(aBits + 0.5L), std::ceil(aBits), std::floor(aBits),
                                   std::trunc(aBits), std::round(aBits),        std::rint(aBits), std::floor(aBits)};
    const long double stored = rounded[aRounding];
    // The range is tested after rounding, so 127.4 rounded down fits a signed 8-bit word and
    // counts no event, while the same value rounded up becomes 128 and does.
    if (stored >= min && stored <= max) return {stored};
    if (aOverflow != 0) return {stored < min ? min : max, 0, 1};
    // `fmod` keeps the sign of its first argument and returns less than one full count, so a
    // single correction is enough. In signed 8 bits 300 leaves 44, 200 leaves 200 and becomes -56,
    // and -200 becomes 56.
    const long double wrapped = std::fmod(stored, count);
    return {wrapped < min ? wrapped + count : wrapped > max ? wrapped - count : wrapped, 1, 0};
}

// An empty fixture whose parameter is the format of the input. The test bodies convert their
// values to it, and that type then selects the overloads of `quantize` and `unscaled`.
template <class Calc> class Quantizer : public testing::Test {
};
using CalcTypes = testing::Types<double, float, half_t>;
TYPED_TEST_SUITE(Quantizer, CalcTypes);

TYPED_TEST(Quantizer, StoresWhatAPlainCalculationSays)
{
    // Chosen for the edges. 0.49999999999999994 is the double just below one half: adding 0.5 in
    // double gives 1, so a careless round to nearest would store 1 instead of 0. 65504 is the
    // largest finite half, 1e30 is infinite in half, -1e300 is infinite in float as well, and 3.1
    // equals one of the biases below.
    std::vector<double> values = {
        0.1, -0.1, 0.49999999999999994, -0.49999999999999994, 5e-324, -1e-30, 65504, 1e30, -1e300, -kInfinity, 3.1};
    // Quarter steps are exact in all three formats and produce many exact ties, for example 0.25
    // at exponent -1 or 1.0 at exponent 1, where the rounding modes part.
    for (double value = -12.0; value <= 12.0; value += 0.25) values.push_back(value);

    std::vector<fxpDataTypeProp> types;
    for (int length : {1, 3, 8})
        for (int exponent : {-2, 0, 1})
            for (bool isSigned : {false, true}) {
                // Each shape comes with no scaling, with a factor and bias that are exact in
                // binary, and with a pair that is not. In the last one the three formats round 1.7
                // and 3.1 differently, so the expected integer depends on the format of the
                // calculation.
                types.push_back(makeFixedPoint(isSigned, length, exponent));
                types.push_back(makeFixedPoint(isSigned, length, exponent, 1.25, 0.5));
                types.push_back(makeFixedPoint(isSigned, length, exponent, 1.7, 3.1));
            }

    TestBlock block;
    // These refer to the counters in the block's log, so the loop can both reset and read them
    // without asking for the log again.
    FxpEventCounter &wraps = block.log().overflows, &saturations = block.log().saturations;
    for (auto const& type : types)
        for (const double ideal : values)
            for (int rounding = 0; rounding <= 7; ++rounding)
                for (int overflow = 0; overflow <= 1; ++overflow) {
                    const auto value = toCalc<TypeParam>(ideal);
                    // The first part is done in the format under test and the power of two in long
                    // double, where it adds no rounding. For 1.75 with factor 1.25, bias 0.5 and
                    // exponent -2, this gives 1.25 / 1.25 = 1, then 1 * 4 = 4 bits.
                    const long double bits = asDouble(value) == type.bias
                                                 ? 0.0L
                                                 : std::ldexp((long double)unscaled(value, type), -type.fixedExponent);
                    const Expected expected = storePlainly(bits, type, rounding, overflow);

                    // The counters add up over calls, so they must be cleared before each
                    // conversion for the comparison with 0 or 1 to hold.
                    wraps = saturations = 0;
                    fxpScalarOversized out;
                    // Assertions end the test at the first mismatch. There are 54 types, 108
                    // values and 16 pairs of modes, and one mistake could otherwise print
                    // thousands of messages.
                    ASSERT_EQ(quantize(&block, out, type, value, rounding, overflow), nullptr);
                    ASSERT_TRUE((long double)loadStored(out, type) == expected.stored && wraps == expected.wraps &&
                                saturations == expected.saturations)
                        << ideal << " in " << (type.isSigned ? 's' : 'u') << type.wordLength << " e"
                        << type.fixedExponent << " *" << type.slopeAdjustmentFactor << " +" << type.bias << ", modes "
                        << rounding << ' ' << overflow << ": " << int(loadStored(out, type)) << " instead of "
                        << expected.stored << ", " << wraps << " wraps, " << saturations << " saturations";
                }
}

TYPED_TEST(Quantizer, StoresWhatIsNoNumber)
{
    TestBlock block;
    const auto nan = toCalc<TypeParam>(kNaN), infinite = toCalc<TypeParam>(-kInfinity);
    fxpScalarOversized out;
    // NaN is stored as integer 0 whatever the bias, so here it reads back as 5.0 and not as 0. A
    // boolean takes NaN as true, like other values that are not zero.
    quantize(&block, out, makeFixedPoint(true, 8, 0, 1.0, 5.0), nan, 1, 1);
    EXPECT_TRUE(loadBits(out) == 0);
    quantize(&block, out, kBooleanType, nan, 1, 1);
    EXPECT_TRUE(loadBits(out) == 1);
    // The fat form of every type in this list is a double, so `FltPt` is read for single and half
    // too. Saturation is requested, yet infinity must stay infinite, even in a scaled double with
    // a word length of 8.
    for (auto const& type : {kDoubleType, kSingleType, kHalfType, makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3, 1.5)}) {
        quantize(&block, out, type, nan, 1, 1);
        EXPECT_TRUE(std::isnan(out.FltPt)) << type.mode;
        quantize(&block, out, type, infinite, 1, 1);
        EXPECT_EQ(out.FltPt, -kInfinity) << type.mode;
    }
    // Neither NaN nor an infinity kept by a floating type counts as an event.
    EXPECT_EQ(block.log().overflows + block.log().saturations, 0u);
}

TEST(RealWorldValue, BecomesTheNumberThatAFloatingTypeHolds)
{
    // A scaled double holds (value - bias) / slope without rounding it to an integer. With factor
    // 1.5 and exponent -2 the slope is 0.375, so 4.0 gives 3 / 0.375 = 8 and 4000.0 gives 3999 /
    // 0.375 = 10664. In the last row the value equals the bias and must give 0, where dividing by
    // an underflowed slope would give 0 / 0, a NaN.
    struct {
        fxpDataTypeProp type;
        double value, expected;
    } const cases[] = {
        {kDoubleType, 0.1, 0.1},
        {kSingleType, 0.1, 0.1f},
        {kSingleType, 1e300, kInfinity},
        {kHalfType, 0.1, 0.0999755859375},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -2, 1.5, 1.0), 4.0, 8.0},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -2, 1.5, 1.0), 4000.0, 10664.0}, // the word length is no limit
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -1080, 1.0, 1.0), 1.0, 0.0},     // the slope underflows a double
    };
    for (auto const& [type, value, expected] : cases) {
        fxpScalarOversized out;
        // Conversion must also work without a block, and then has nobody to report to.
        EXPECT_EQ(quantize(nullptr, out, type, value, 0, 0), nullptr);
        EXPECT_EQ(out.FltPt, expected) << value << " in mode " << type.mode;
    }
}

TEST(RealWorldValue, FillsLongWords)
{
    // `most` is the largest signed 128-bit number and `~most` the smallest, written this way
    // because shifting into the sign bit gives only the latter.
    const Int128 one = 1, most = ~(one << 127);
    // The rows sit at the limits: 2^127 is one too many for a signed word, and unsigned saturation
    // gives all ones, which reads as -1 here. 0.1 is 0x1999999999999A * 2^-56, so exponent -90
    // shifts it left by 90 - 56 = 34. In the last row the 1.0 is lost when added to 1.5 * 2^63 and
    // again when the bias is removed, which leaves exactly 2^63 after the division by 1.5.
    struct {
        fxpDataTypeProp type;
        double value;
        Int128 expected;
        unsigned int saturations;
    } const cases[] = {
        {makeFixedPoint(true, 128), -(0x1p100 + 0x1p60), -((one << 100) + (one << 60)), 0},
        {makeFixedPoint(true, 128), -0x1p127, ~most, 0},
        {makeFixedPoint(true, 128), 0x1p127, most, 1},
        {makeFixedPoint(false, 128), 0x1.8p127, one << 127 | one << 126, 0},
        {makeFixedPoint(false, 128), 0x1p128, -1, 1},
        {makeFixedPoint(true, 100, -90), -0.1, -(one * 0x1999999999999A << 34), 0},
        {makeFixedPoint(true, 65, 0, 1.5, 1.0), 1.0 + 0x1.8p63, one << 63, 0},
    };
    for (auto const& [type, value, expected, saturations] : cases) {
        TestBlock block;
        fxpScalarOversized out;
        EXPECT_EQ(quantize(&block, out, type, value, 1, 1), nullptr);
        EXPECT_TRUE(loadStored(out, type) == expected) << value << " in " << type.wordLength << " bits";
        EXPECT_EQ(block.log().saturations, saturations) << value << " in " << type.wordLength << " bits";
    }
}

TEST(RealWorldValue, KeepsZeroWhenTheClientStopsAnInfinity)
{
    constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kFarBias = makeFixedPoint(true, 8, 0, 1.0, -1.7e308);
    // `expected` is stored when the conversion runs to its end, `stopped` when the client ends it.
    // An infinity then leaves 0, but a finite 300 has already been fitted, to 127 by saturation or
    // to 300 - 256 = 44 by wrapping. 3.0 fits, so nothing is reported and both columns agree.
    struct {
        fxpDataTypeProp type;
        double value;
        int overflow, expected, stopped;
    } const cases[] = {
        {kInt8, kInfinity, 1, 127, 0},  {kInt8, -kInfinity, 1, -128, 0}, {kInt8, kInfinity, 0, 0, 0},
        {kFarBias, 1.7e308, 1, 127, 0}, // overflows when the bias is removed
        {kInt8, 300.0, 1, 127, 127},    {kInt8, 300.0, 0, 44, 44},       {kInt8, 3.0, 1, 3, 3},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(testing::Message() << row.value << ", overflow mode " << row.overflow);
        const bool isReported = row.value != 3.0;
        // Runs each row at three levels, with and without a held error flag. Level 2 turns a
        // report into a returned diagnostic. A held flag leads to the same stored value at every
        // level but returns no diagnostic by itself.
        for (int level : {0, 1, 2})
            for (bool holds : {false, true}) {
                fxpBlockProperties block;
                auto* const client = new BlockClient;
                block.setFxpClientProp(client);
                client->level = level;
                if (holds) client->setHoldErrorFlag();
                fxpScalarOversized out;
                const Diagnostic diagnostic = quantize(&block, out, row.type, row.value, 0, row.overflow);
                EXPECT_EQ(diagnostic != nullptr, level == 2 && isReported);
                EXPECT_EQ(int(loadStored(out, row.type)), level == 2 || holds ? row.stopped : row.expected);
            }
    }
}

TEST(BestPrecision, KeepsTheHighestBitsOfAnyDouble)
{
    const Int128 one = 1;
    // `bits` excludes the sign, so the word is one longer. The exponent puts the highest bit of
    // the value at the top: 0.1 is 0.8 * 2^-3, so 11 bits give -3 - 11 = -14. The smallest double,
    // 2^-1074, fills 31 bits as 2^30 * 2^-1104. Zero and NaN have no highest bit and get 0 with
    // exponent -bits.
    struct {
        int bits;
        double value;
        Int128 stored;
        int exponent;
    } const cases[] = {
        {11, 0.1, 1638, -14}, // 0.8 * 2048 = 1638.4
        {11, -0.1, -1638, -14},
        {53, 1.0 + 0x1p-52, (one << 52) + 1, -52},
        {127, -1.5, -(one * 3 << 125), -126},
        {31, 5e-324, one << 30, -1104},
        {24, 0.0, 0, -24},
        {24, kNaN, 0, -24},
    };
    for (auto const& [bits, value, stored, exponent] : cases) {
        SCOPED_TRACE(testing::Message() << value << " in " << bits << " bits");
        fxpScalarOversized out;
        fxpDataTypeProp type;
        EXPECT_EQ(fhpQuantizeRwvDbl2FatBestPrecision(nullptr, &out, &type, bits, value), nullptr);
        EXPECT_TRUE(sameType(type, makeFixedPoint(true, bits + 1, exponent))) << type.fixedExponent;
        EXPECT_TRUE(loadStored(out, type) == stored);
    }

    TestBlock block;
    fxpScalarOversized out;
    fxpDataTypeProp type;
    // An infinity saturates to the largest finite double of its sign. Its 53 significant bits fit
    // the requested word exactly, so reading it back must give that double without error.
    EXPECT_EQ(fhpQuantizeRwvDbl2FatBestPrecision(&block, &out, &type, 53, -kInfinity), nullptr);
    EXPECT_EQ(fhpConvertFat2RwvDbl(&out, &type), -std::numeric_limits<double>::max());
    EXPECT_EQ(block.log().saturations, 1u);
}

TEST(StoredZero, IsTheNearestThatATypeHolds)
{
    // The stored zero is (0 - bias) / slope fitted to the type. Bias 10 gives -10, which is 0xF6
    // in signed 8 bits and is clamped to 0 if unsigned. The 12-bit row rounds -1.33 to -1 and
    // extends the sign through its 16-bit container.
    struct {
        fxpDataTypeProp type;
        std::uint64_t thin;
    } const cases[] = {
        {makeFixedPoint(true, 8, 0, 1.0, 10.0), 0xF6},
        {makeFixedPoint(false, 8, 0, 1.0, 10.0), 0},
        {makeFixedPoint(true, 12, -1, 1.5, 1.0), 0xFFFF}, // -1/0.75
        {kSingleType, 0},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, -1, 1.0, 1.0), 0xC000000000000000}, // -2.0
    };
    for (auto const& [type, thin] : cases) {
        // Cleared first because a narrow type fills just the low bytes, while the check compares
        // the whole 64-bit word.
        fxpScalarUnionAll zero = {};
        fhpDtpZeroRwv2UnionAll(&type, &zero);
        EXPECT_EQ(zero.fWords[0], thin) << "mode " << type.mode << ", bias " << type.bias;
    }
}

TEST(StoredZero, LiesInTheTypeTable)
{
    TSTypeSys::DataTypeTable table;
    const int id = table.registerDataType(std::make_unique<TSTypeSys::DataType>("sfix8_B10"));
    fxpBlockProperties block;
    auto* const client = new BlockClient;
    block.setFxpClientProp(client);
    // The lookup goes from the block through its client to the type table, and a gap at any of
    // these steps gives null. The order matters here: this call must come before the table is
    // attached on the next line.
    EXPECT_EQ(fxpGetDataTypeStoredZero(&block, id), nullptr); // no table yet
    client->access.fTable = &table;
    // Compares pointers: the caller gets the ground value that the table itself holds, not a copy.
    EXPECT_EQ(fxpGetDataTypeStoredZero(&block, id), table.getDataTypeAliasedThruTo(id)->fGroundValue);
    EXPECT_EQ(fxpGetDataTypeStoredZero(&block, kNoDataType), nullptr);
    EXPECT_EQ(fxpGetDataTypeStoredZero(&block, 1000), nullptr);
    EXPECT_EQ(fxpGetDataTypeStoredZero(nullptr, id), nullptr);
}

TEST(StoredInteger, IsReadWithoutScalingAndWithoutStrayBits)
{
    const auto thinDouble = std::bit_cast<std::uint64_t>(2.5);
    // Slope and bias differ from 1 and 0 in several rows to show that they are ignored. Bits above
    // the word length must be ignored too: 0xFF in 5 unsigned bits is 31, and in the 100-bit row
    // the low 36 bits of the upper word are all ones, so it counts as -1 and the value is -2^64.
    // The 64-bit row holds 2^64 - 1, which a double rounds to 2^64.
    struct {
        fxpDataTypeProp type;
        std::uint64_t thin[2];
        double expected;
    } const cases[] = {
        {makeFixedPoint(true, 5, 3, 1.25, 7.0), {0x1F}, -1.0},
        {makeFixedPoint(false, 5, 3, 1.25, 7.0), {0xFF}, 31.0},
        {makeFixedPoint(false, 64, -9), {~0ull}, 0x1p64},
        {makeFixedPoint(true, 100, 3, 1.25, 7.0), {0, 0xF00000FFFFFFFFF}, -0x1p64},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 3, 1.25, 7.0), {thinDouble}, 2.5},
        {kHalfType, {0x3E00}, 1.5},
    };
    for (auto const& [type, thin, expected] : cases)
        EXPECT_EQ(fxpScGetStoredIntegerValue(nullptr, thin, &type), expected)
            << "mode " << type.mode << ", " << type.wordLength << " bits";
}

TEST(CalcType, TakesStoredIntegersWordByWord)
{
    // Built with 128-bit operands because the shifts below go past 64 bits.
    const Int128 one = 1;
    // The low word is rounded first. That makes the sum a tie, which rounds down.
    const Int128 twice = (one << 64) + (one << 63) + (one << 11) + 1;
    // In the 70-bit row the low word, 2^63 + 2^11 + 1, loses its last 1 in a double. The remaining
    // 2^11 is half a step at 2^64, so the tie goes to the even 1.5 * 2^64, where rounding the
    // whole number once would go one step further. The other rows pass the exact range of a
    // format: 4099 becomes 4100 in half, and 16777217 becomes 16777216 in float.
    struct {
        fxpDataTypeProp type;
        Int128 stored;
        double asDouble, asSingle, asHalf;
    } const cases[] = {
        {makeFixedPoint(true, 12, 5, 1.5, 9.0), -2047, -2047, -2047, -2047},
        {makeFixedPoint(false, 16), 4099, 4099, 4099, 4100},
        {makeFixedPoint(true, 32), -16777217, -16777217, -16777216, -kInfinity},
        {makeFixedPoint(true, 70), -twice, -0x1.8p64, -0x1.8p64, -kInfinity},
        {makeFixedPoint(true, 128), one << 127, -0x1p127, -0x1p127, -kInfinity},
        {kBooleanType, 1, 1, 1, 1},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.asDouble);
        fxpScalarOversized fat;
        storeBits(fat, row.type, Uint128(row.stored));
        EXPECT_EQ(fatStoredTo<double>(fat, row.type), row.asDouble);
        EXPECT_EQ(fatStoredTo<float>(fat, row.type), row.asSingle);
        EXPECT_EQ(asDouble(fatStoredTo<half_t>(fat, row.type)), row.asHalf);
    }
}

TEST(CalcType, RoundsAScaledWordOnceToHalf)
{
    // The smallest half is 2^-24, so 2^-25 is a tie that goes to 0 and 3 * 2^-25 a tie that goes
    // to 2 units. 2047 * 2^5 is 65504, the largest finite half, and 4095 * 2^4 is 65520, the tie
    // from which rounding gives infinity.
    struct {
        std::uint64_t word;
        int exponent;
        std::uint16_t expected;
    } const cases[] = {
        {1, -24, 0x0001},
        {1, -25, 0x0000},
        {3, -25, 0x0002},
        {2047, 5, 0x7BFF},
        {4095, 4, 0x7C00},
        {~0ull, -64, 0x3C00},
        {1, 100, 0x7C00},
        {1, -1000, 0x0000},
        {1, -200, 0x0000},
        {2047, -25, 0x0400},                            // up to the smallest normal
        {(1ull << 60) + (1ull << 49) + 1, -60, 0x3C01}, // a double would lose the last bit and make a tie
        {(1ull << 63) + (1ull << 52) + 1, -63, 0x3C01},
    };
    for (auto const& [word, exponent, expected] : cases)
        EXPECT_EQ(scaledWord<half_t>(word, exponent).bits, expected) << word << " * 2^" << exponent;
}

TEST(CalcType, ScalesInItsOwnPrecision)
{
    // The slope is 1.25 / 8 = 0.15625, so a stored 100 is worth 15.625 before the bias. In half,
    // 0.1 is 0.0999755859375 and the sum is rounded to a multiple of 1/128, which gives
    // 15.7265625.
    constexpr fxpDataTypeProp kSloped = makeFixedPoint(false, 8, -3, 1.25, 0.1);
    const fxpScalarOversized hundred = {{100}}, none = {};
    EXPECT_EQ(fatToRealWorld<double>(hundred, kSloped), 15.625 + 0.1);
    EXPECT_EQ(fatToRealWorld<float>(hundred, kSloped), 15.625f + 0.1f);
    EXPECT_EQ(asDouble(fatToRealWorld<half_t>(hundred, kSloped)), 15.7265625);

    fxpScalarOversized scaledDouble;
    scaledDouble.FltPt = 4.0;
    // The stored double is scaled like an integer: 4.0 * (1.5 * 2) + 1 = 13. A plain double, as in
    // the next check, is returned as it is.
    EXPECT_EQ(fatToRealWorld<float>(scaledDouble, makeType(FXP_MODE_SCALED_DOUBLE, true, 8, 1, 1.5, 1.0)), 13.0f);
    EXPECT_EQ(fatToRealWorld<double>(scaledDouble, kDoubleType), 4.0);

    // A stored 0 gives the bias even if the slope overflows the format.
    EXPECT_EQ(fatToRealWorld<float>(none, makeFixedPoint(false, 8, 130, 1.0, 2.0)), 2.0f);
    // A half ends at 65504, so a slope of 2^20 is infinite in it, and multiplying 0 by it would
    // give NaN.
    EXPECT_EQ(asDouble(fatToRealWorld<half_t>(none, makeFixedPoint(false, 8, 20))), 0.0);
}

TEST(ScalarQuantize, AnswersAndTellsNobody)
{
    fxpBlockProperties block;
    auto* const client = new BlockClient;
    block.setFxpClientProp(client);
    // The level at which a conversion that overflows returns a diagnostic, so silence here comes
    // from the function and not from a lenient client.
    client->level = 2;
    constexpr fxpDataTypeProp kType = makeFixedPoint(true, 8, -1, 1.5, 1.0);
    // (201 - 1) / 0.75 is 266.67, rounded to 267. Saturated it is 127, worth 127 * 0.75 + 1 =
    // 96.25. Wrapped it is 267 - 256 = 11, worth 9.25.
    for (const auto& [choices, expected] :
         {std::pair(fxpOperationChoices{FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 0}, 96.25),
          std::pair(fxpOperationChoices{FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 0}, 9.25)})
        EXPECT_EQ(fxpScQuantize(&block, 201.0, &kType, &choices), expected);
    EXPECT_EQ(client->getFxpLogs()->overflows + client->getFxpLogs()->saturations + client->errors, 0u);
}

TEST(NetSlopeFraction, ComesFromTheHoldersTarget)
{
    // Allows division for any fraction, so that the outcomes below depend on the holder and the
    // rounding mode alone.
    struct DividingClient : TestClient {
        FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
        {
            return FxpUseDivisionForNetSlopeComputation::AnyFraction;
        }
    };
    fxpBlockProperties block;
    auto* const client = new DividingClient;
    // The target's division rounds toward zero. A fraction is therefore accepted for that rounding
    // mode and refused for floor, which such a division would not deliver for negative quotients.
    client->setProductionHardware(fxpProdHardware(HW_MICROPROCESSOR, HW_ROUND_ZERO));
    block.setFxpClientProp(client);

    // The net slope is the input slope over the output slope: 1.25 * 2 / 1.5 = 5/3, hence the 5
    // and the 3 checked at the end.
    constexpr fxpDataTypeProp kOut = makeFixedPoint(true, 16, 0, 1.5), kIn = makeFixedPoint(true, 16, 1, 1.25);
    fxpDataTypeProp numeratorType, denominatorType;
    fxpScalarOversized numerator, denominator;
    const auto find = [&](fxpInterfaceHolder* aHolder, int aRounding) {
        return fxpCanComputeNetSlopeViaRationalApprox(aHolder, &kOut, &kIn, &numeratorType, &numerator,
                                                      &denominatorType, &denominator, aRounding);
    };
    EXPECT_FALSE(find(nullptr, FXP_ROUND_ZERO));
    EXPECT_FALSE(find(&block, FXP_ROUND_FLOOR));
    ASSERT_TRUE(find(&block, FXP_ROUND_ZERO));
    EXPECT_EQ(fhpConvertFat2RwvDbl(&numerator, &numeratorType), 5.0);
    EXPECT_EQ(fhpConvertFat2RwvDbl(&denominator, &denominatorType), 3.0);
}

} // namespace
