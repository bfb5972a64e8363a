/*
 * Checks when the net slope between two fixed-point types, input slope over output slope, can be
 * applied as an exact integer fraction. A table row names a target, a division policy, two types
 * and a rounding; the test turns it into a client and asks for the fraction twice, once with plain
 * words and once with oversized scalars, and both answers have to agree. The rounding travels in
 * and out of the call, so a row can also expect it to be settled to a concrete mode. A refusal has
 * to leave words and rounding as they were.
 */
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>

#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>

#include <gtest/gtest.h>

#include <cmath>

namespace {

enum Target { micro64Zero, micro64Floor, micro32Zero, asic };

fxpProdHardware hardwareFor(Target aTarget)
{
    switch (aTarget) {
    case micro64Zero: return micro64();
    case micro64Floor: return micro64(HW_ROUND_FLOOR);
    case micro32Zero: return micro32();
    case asic: break;
    }
    return fxpProdHardware::getASICTypeHardware();
}

// Passed to the client as its division policy. The rows show the steps: 0 refuses 1/3, 1 accepts
// it but refuses 3 and 5/3, and 2 accepts those as well.
constexpr int kNever = 0, kReciprocals = 1, kAll = 2;
constexpr fxpDataTypeProp kInt16 = makeFixedPoint(true, 16), kUint16 = makeFixedPoint(false, 16);

// Replaces the slope and keeps the sign, word length and bias. The slope is aAdjustment times two
// to the power aExponent, so (1.5, 1) means 3. Nothing is normalised here, which lets rows pass 0,
// a negative adjustment or NaN.
constexpr fxpDataTypeProp withSlope(fxpDataTypeProp aType, double aAdjustment, int aExponent)
{
    aType.slopeAdjustmentFactor = aAdjustment;
    aType.fixedExponent = aExponent;
    return aType;
}

/// A denominator of 0 stands for a refusal.
struct SlopeCase {
    char const* name;
    Target target;
    int method;
    fxpDataTypeProp in, out;
    fxpModeRounding rounding;
    unsigned long numerator, denominator;
    // Defaults to the rounding above, which works because members are initialised in declaration
    // order. A row names it where the call has to replace FXP_ROUND_SIMPLEST by the target's own
    // division rounding.
    fxpModeRounding settled = rounding;
};

// Each slope is an adjustment times a power of two: 1.25 * 4 over 1.5 * 2 gives 5/3. A denominator
// of 1 needs no division, so 3 passes even to nearest, while 1/3 needs a target whose division
// rounds as asked. Rounding down and to zero agree for unsigned values, hence the unsigned floor
// row passes where the signed one is refused. The product has to fit as well: 32 bits times 5,
// which has 3 bits, takes 35 and fails on the 32-bit target.
const SlopeCase kSlopeCases[] = {
    {"3, any rounding", micro64Zero, kAll, withSlope(kInt16, 1.5, 1), kInt16, FXP_ROUND_NEAR, 3, 1},
    {"3, reciprocals only", micro64Zero, kReciprocals, withSlope(kInt16, 1.5, 1), kInt16, FXP_ROUND_NEAR, 0, 0},
    {"1/3", micro64Zero, kReciprocals, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_ZERO, 1, 3},
    {"1/3, never", micro64Zero, kNever, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_ZERO, 0, 0},
    {"1/3, ASIC", asic, kAll, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_ZERO, 0, 0},
    {"1/3 to nearest", micro64Zero, kAll, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_NEAR, 0, 0},
    {"1/3 down, divides to zero", micro64Zero, kAll, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_FLOOR, 0, 0},
    {"1/3 simplest, divides down", micro64Floor, kAll, kInt16, withSlope(kInt16, 1.5, 1), FXP_ROUND_SIMPLEST, 1, 3,
     FXP_ROUND_FLOOR},
    {"1/3 unsigned down", micro64Zero, kAll, kUint16, withSlope(kUint16, 1.5, 1), FXP_ROUND_FLOOR, 1, 3},
    {"1/3 unsigned up", micro64Zero, kAll, kUint16, withSlope(kUint16, 1.5, 1), FXP_ROUND_CEIL, 0, 0},
    {"5/3", micro64Zero, kAll, withSlope(kInt16, 1.25, 2), withSlope(kInt16, 1.5, 1), FXP_ROUND_ZERO, 5, 3},
    {"5/3, reciprocals only", micro64Zero, kReciprocals, withSlope(kInt16, 1.25, 2), withSlope(kInt16, 1.5, 1),
     FXP_ROUND_ZERO, 0, 0},
    {"3/4 is a shift", micro64Zero, kAll, withSlope(kInt16, 1.5, -1), kInt16, FXP_ROUND_ZERO, 0, 0},
    {"a power of two", micro64Zero, kAll, withSlope(kInt16, 1.5, 3), withSlope(kInt16, 1.5, 0), FXP_ROUND_ZERO, 0, 0},
    {"scaled double", micro64Zero, kAll, makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 1, 1.5), kInt16, FXP_ROUND_ZERO, 0,
     0},
    {"largest numerator of one bit pattern", micro64Zero, kAll, withSlope(kUint16, 1.5, 30), kUint16, FXP_ROUND_ZERO,
     3ul << 29, 1},
    {"numerator beyond 31 bits", micro64Zero, kAll, withSlope(kUint16, 1.5, 31), kUint16, FXP_ROUND_ZERO, 0, 0},
    {"product of 35 bits", micro64Zero, kAll, makeFixedPoint(false, 32, 2, 1.25), kUint16, FXP_ROUND_ZERO, 5, 1},
    {"product of 35 bits in 32", micro32Zero, kAll, makeFixedPoint(false, 32, 2, 1.25), kUint16, FXP_ROUND_ZERO, 0, 0},
    {"two words", micro32Zero, kAll, kInt16, makeFixedPoint(true, 33, 1, 1.5), FXP_ROUND_ZERO, 0, 0},
    {"denominator of 42 bits", micro64Zero, kAll, kInt16, withSlope(kInt16, 1.5, 41), FXP_ROUND_ZERO, 1, 3ul << 40},
    {"denominator of 42 bits in 32", micro32Zero, kAll, kInt16, withSlope(kInt16, 1.5, 41), FXP_ROUND_ZERO, 0, 0},
    {"odd denominator of 53 bits", micro64Zero, kAll, kInt16, withSlope(kInt16, 1 + 0x1p-52, 52), FXP_ROUND_ZERO, 1,
     (1ul << 52) + 1},
    {"denominator beyond all words", micro64Zero, kAll, kInt16, withSlope(kInt16, 1.5, 900), FXP_ROUND_ZERO, 0, 0},
    {"slope 0", micro64Zero, kAll, withSlope(kInt16, 0.0, 0), kInt16, FXP_ROUND_ZERO, 0, 0},
    {"negative slope", micro64Zero, kAll, withSlope(kInt16, -1.5, -1), withSlope(kInt16, 1.125, 1), FXP_ROUND_ZERO, 0,
     0},
    {"NaN", micro64Zero, kAll, withSlope(kInt16, std::nan(""), 0), kInt16, FXP_ROUND_ZERO, 0, 0},
};

TEST(RationalNetSlope, IsWhatTheTargetComputesExactly)
{
    for (SlopeCase const& row : kSlopeCases) {
        SCOPED_TRACE(row.name);
        TargetClient client(hardwareFor(row.target), row.method);
        fxpDataTypeProp types[2] = {}, fatTypes[2] = {};
        // The 7 is a marker: a refused call has to leave it in place.
        unsigned long words[2] = {7, 7};
        fxpScalarOversized fat[2] = {};
        int rounding = row.rounding, fatRounding = row.rounding;
        const bool found = VARNEX::canComputeNetSlopeViaRationalApprox(client, row.out, row.in, &types[0], &words[0],
                                                                       &types[1], &words[1], rounding);
        EXPECT_EQ(VARNEX::canComputeNetSlopeViaRationalApprox(client, row.out, row.in, &fatTypes[0], &fat[0],
                                                              &fatTypes[1], &fat[1], fatRounding),
                  found);
        // A mismatch here ends the whole test, since the expectations below make sense only once
        // the outcome is the expected one.
        ASSERT_EQ(found, row.denominator != 0);
        EXPECT_EQ(rounding, row.settled);
        EXPECT_EQ(fatRounding, row.settled);
        const unsigned long expected[] = {row.numerator, row.denominator};
        for (int part = 0; part < 2; ++part) {
            // The conditional covers both outcomes; types and oversized values are compared only
            // for a fraction that was found.
            EXPECT_EQ(words[part], found ? expected[part] : 7);
            if (!found) continue;
            // The part takes the shortest of 8, 16, 32 or 64 bits that holds it, with one bit set
            // aside for the sign if the input is signed. For 3 << 40, which has 42 bits, the
            // shifts by 7, 15 and 31 leave something and the shift by 63 does not, so the length
            // is 64. The values in the table end the loop by then, before a shift could reach the
            // width of the word.
            int length = 8;
            while (expected[part] >> (length - isSigned(row.in)) != 0) length *= 2;
            EXPECT_TRUE(sameType(types[part], makeFixedPoint(isSigned(row.in), length)));
            EXPECT_TRUE(sameType(fatTypes[part], types[part]));
            EXPECT_EQ(std::uint64_t(loadBits(fat[part])), expected[part]);
        }
    }
}

TEST(RationalNetSlope, NeedsATarget)
{
    // Slopes of 3 and 1 are a pair for which the table expects fractions when a target is known,
    // so the refusal here comes from the null client.
    EXPECT_FALSE(findRationalNetSlope(getNullClient(), makeFixedPoint(true, 16, 1, 1.5), kInt16, FXP_ROUND_ZERO));
}

} // namespace
