/*
 * Compares half-precision operations and conversions with a baseline, carrying each half as its 16
 * raw bits. The baseline is first held against fixed bit patterns, and the tested functions are
 * then held against the baseline over many operands. Results of arithmetic pass through
 * comparable() because the sign of a NaN may differ there, while conversions have to keep that
 * sign.
 */
#include <ktvarnex/harness/HalfFloatTestTools.h>

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdint>
#include <random>
#include <vector>

namespace VARNEX::testTools::HalfFloatTestTools {
namespace {

using namespace baseline;
using Bits = unsigned short;

// Pairs a tested function with its reference under one signature, so one loop can run the four
// operations.
struct Operation {
    char name;
    Bits (*tested)(Bits, Bits), (*reference)(Bits, Bits);
};
constexpr Operation kAdd = {'+', testAddOperation, baselineAddOperation},
                    kSubtract = {'-', testSubtractOperation, baselineSubtractOperation},
                    kMultiply = {'*', testMultiplyOperation, baselineMultiplyOperation},
                    kDivide = {'/', testDivideOperation, baselineDivideOperation};

/// Clears the sign of a NaN, which depends on the processor.
Bits comparable(Bits aHalf) { return aHalf == 0xFE00 ? 0x7E00 : aHalf; }

TEST(HalfTools, TheBaselineGivesTheResultsOfTheStandard)
{
    // Ties go to the even neighbour: 0x1000 is 2^-11, half a step at 1, so 0x3C00 stays while
    // 0x3C01 rises to 0x3C02. Overflow follows the same rule: 65504 + 16 is halfway to 65536 and
    // becomes infinity, while 65504 + 8 falls back.
    const struct {
        Bits first;
        Operation operation;
        Bits second, expected;
    } cases[] = {
        {0x3C00, kAdd, 0xBC00, 0x0000},      {0x8000, kAdd, 0x8000, 0x8000},      // the sign of zero
        {0x0000, kAdd, 0x8000, 0x0000},      {0xBC00, kMultiply, 0x0000, 0x8000}, // the sign of zero
        {0x3C00, kAdd, 0x1000, 0x3C00},      {0x3C01, kAdd, 0x1000, 0x3C02},      // ties
        {0x7BFF, kAdd, 0x4C00, 0x7C00},      {0x7BFF, kAdd, 0x4800, 0x7BFF},      // overflow
        {0x7BFF, kDivide, 0x8001, 0xFC00},   {0xFBFF, kMultiply, 0xFBFF, 0x7C00}, // overflow
        {0x0400, kSubtract, 0x0001, 0x03FF}, {0x3C01, kSubtract, 0x3C00, 0x1400}, // subnormals, cancellation
        {0x8001, kMultiply, 0x3800, 0x8000}, {0x8001, kDivide, 0x4000, 0x8000},   // underflow
        {0x0003, kDivide, 0x4000, 0x0002},   {0x3C00, kDivide, 0x4200, 0x3555},   // quotients that round
        {0x3C00, kDivide, 0x8000, 0xFC00},   {0x3C00, kSubtract, 0x7C00, 0xFC00}, // special operands
        {0x0000, kSubtract, 0x3C00, 0xBC00}, {0x0000, kDivide, 0x0000, 0x7E00},   // special operands
        {0x7C00, kSubtract, 0x7C00, 0x7E00}, {0x7C01, kMultiply, 0x3C00, 0x7E00},
    };
    for (auto const& [first, operation, second, expected] : cases)
        EXPECT_EQ(comparable(operation.reference(first, second)), expected)
            << std::hex << first << operation.name << second;

    EXPECT_EQ(baselineHalfCastToDouble(0x0001), 0x1p-24);
    EXPECT_EQ(baselineHalfCastToSingle(0xFBFF), -65504.0f);
    // A NaN is unequal even to itself, so the bits are compared. The sign survives the cast, the
    // payload does not.
    EXPECT_EQ(std::bit_cast<std::uint64_t>(baselineHalfCastToDouble(0x7C01)), 0x7FF8000000000000U);
    EXPECT_EQ(std::bit_cast<std::uint64_t>(baselineHalfCastToDouble(0xFFFF)), 0xFFF8000000000000U);
    EXPECT_EQ(baselineDoubleCastToHalf(-double(NAN)), 0xFE00);
}

template <class Float> bool agree(Float aFirst, Float aSecond)
{
    // The operator == takes +0 for -0 and finds a NaN unequal to itself, so both need their own
    // test.
    return std::signbit(aFirst) == std::signbit(aSecond) &&
           (aFirst == aSecond || (std::isnan(aFirst) && std::isnan(aSecond)));
}

/// Each half, the tie between it and the next one, and the neighbours of that tie.
template <class Float>
void compareConversions(Float (*aTestedFromHalf)(Bits), Float (*aReferenceFromHalf)(Bits), Bits (*aTestedToHalf)(Float),
                        Bits (*aReferenceToHalf)(Float))
{
    using Limits = std::numeric_limits<Float>;
    // 65520 has to be listed by hand: the half after 65504 is infinity, so the mean in the loop is
    // infinity there and not the tie.
    std::vector<Float> values = {Limits::denorm_min(), -Limits::min(), Limits::max(), -65520, 65520, 65519, 65536};
    // An int can pass 0xFFFF and end the loop, where Bits would wrap to 0.
    for (int half = 0; half <= 0xFFFF; ++half) {
        const Float value = aReferenceFromHalf(half), tie = (value + aReferenceFromHalf(half + 1)) / 2;
        ASSERT_TRUE(agree(aTestedFromHalf(half), value)) << std::hex << half;
        // NaNs fold into one pattern per sign, such as 0xFC01 into 0xFE00. Other halves come back
        // unchanged.
        ASSERT_EQ(aReferenceToHalf(value), std::isnan(value) ? (half & 0x8000) | 0x7E00 : half) << std::hex << half;
        // For both signs, 0 and 2 * tie lie on opposite sides of the tie, which gives the closest
        // values that must round to different halves.
        values.insert(values.end(), {value, tie, std::nextafter(tie, Float(0)), std::nextafter(tie, 2 * tie)});
    }
    for (const Float value : values) ASSERT_EQ(aTestedToHalf(value), aReferenceToHalf(value)) << std::hexfloat << value;
}

TEST(HalfTools, BothSidesAgreeOnTheConversionsOfAllHalves)
{
    compareConversions(testHalfCastToDouble, baselineHalfCastToDouble, testDoubleCastToHalf, baselineDoubleCastToHalf);
    compareConversions(testHalfCastToSingle, baselineHalfCastToSingle, testSingleCastToHalf, baselineSingleCastToHalf);
}

TEST(HalfTools, BothSidesAgreeOnOperations)
{
    // These fractions under every exponent make ties, subnormal results and overflows for each operation.
    std::vector<Bits> operands;
    // 64 prefixes times 4 fractions give 256 operands, with infinities and NaNs under exponent 31.
    for (int signAndExponent = 0; signAndExponent < 64; ++signAndExponent)
        for (const int fraction : {0, 1, 0x200, 0x3FF}) operands.push_back(Bits(signAndExponent << 10 | fraction));
    std::mt19937 random(1);
    while (operands.size() < 500) operands.push_back(Bits(random()));

    for (auto const& [name, tested, reference] : {kAdd, kSubtract, kMultiply, kDivide})
        for (const Bits first : operands)
            for (const Bits second : operands)
                ASSERT_EQ(comparable(tested(first, second)), comparable(reference(first, second)))
                    << std::hex << first << name << second;
}

} // namespace
} // namespace VARNEX::testTools::HalfFloatTestTools
