/*
 * Tests the checkers that compare data with a design minimum and maximum. They are made in two
 * ways: quantizing has the bounds cast into the data's type, tolerating keeps them as given and
 * allows a tolerance. A checker's check tells whether a bound is violated, and diagnostics then
 * describes the extreme value on each violated side of that last check. violationsOf runs the two
 * in this order and joins the records into one text, which the tables of cases state as their
 * expectation.
 */
#include <ktvarnex/mpr/designRange/DesignRangeCheck.h>

#include "mpr/numericError/scalars.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace errorTests {
namespace {

using Checker = std::unique_ptr<DesignRangeCheckInterface>;
using Dims = std::vector<unsigned long>;

// The bounds, their types and the factory are gone when these return.

Checker quantizing(Scalars const& aMin, Scalars const& aMax, fxpDataTypeProp aType, bool aIsComplex = false)
{
    // Without tolerance arguments, the factory casts the bounds into aType. For int8 data, a
    // maximum of 2.5 becomes 3, and 4 is the first value beyond it.
    const auto min = std::make_unique<Scalars>(aMin), max = std::make_unique<Scalars>(aMax);
    return DesignRangeCheck().makeMinMaxChecker(min->data(), min->type, max->data(), max->type,
                                                *std::make_unique<fxpDataTypeProp>(aType), aIsComplex);
}

// Any tolerance argument, even an empty one, selects the overload that leaves the bounds uncast. A
// minimum of 0.3 then rejects 0.25 in u(8, -2), which quantizing accepts because it rounds the
// bound to 0.25 as well.
Checker tolerating(Scalars const& aMin, Scalars const& aMax, fxpDataTypeProp aType, Tolerance const& aAbsolute)
{
    const auto min = std::make_unique<Scalars>(aMin), max = std::make_unique<Scalars>(aMax);
    return DesignRangeCheck().makeMinMaxChecker(min->data(), min->type, max->data(), max->type, aType, false, aAbsolute,
                                                {}, {});
}

/// The violations of real data, such as "int8(-4)<int8(-3) int8(9)>int8(5) ".
std::string violationsOf(Checker const& aChecker, Scalars const& aData)
{
    // check has to come first, as diagnostics reports on it. Only the extreme of a side is
    // recorded, the minimum's side first: of 6, 9, -4 and 7 between -3 and 5, the records name -4
    // and 9 but neither 6 nor 7.
    const bool isViolated = aChecker->check(aData.data(), aData.count());
    std::string text;
    for (auto const& record : aChecker->diagnostics({aData.count()}))
        text += (text.empty() ? "" : " ") + record.fValueText + (record.fIsMin ? "<" : ">") + record.fBoundText;
    // The result of check and the records must agree: a violation is reported exactly when there
    // is a record for it.
    EXPECT_EQ(isViolated, !text.empty());
    return text;
}

// The cast rounds to nearest with ties upwards, so -2.5 becomes -2, and it saturates: for uint8
// data a maximum of -5 becomes 0, which 1 violates. Crossed bounds aren't refused; with a minimum
// of 5 and a maximum of -3, a single 0 violates both.
TEST(DesignRangeCheck, ComparesWithBoundsCastIntoTheDataType)
{
    // One step of scaled is 1/2, so its stored 0.6 and 2000 are 0.3 and 1000. The latter is far
    // beyond what 8 bits hold, which shows that the bound wasn't saturated.
    const fxpDataTypeProp scaled = scaledDouble(s(8, -1)), coarse = scaledDouble(s(8, 0, 1.0, 0x1p60));
    const struct {
        Scalars min, max, data;
        char const* violations;
    } cases[] = {
        {-3.0, 5.0, {s(8), {-3, 5, 0}}, ""},
        {-3.0, 5.0, {s(8), {6, 9, -4, 7}}, "int8(-4)<int8(-3) int8(9)>int8(5)"},
        {5.0, -3.0, {s(8), 0}, "int8(0)<int8(5) int8(0)>int8(-3)"},
        {-2.5, single(2.5), {s(8), {-3, 4}}, "int8(-3)<int8(-2) int8(4)>int8(3)"},
        {0.3, 1e9, {u(8, -2), {1, 255}}, ""},
        {0.3, 1e9, {u(8, -2), 0}, "fi(0,0,8,2)<fi(0.25,0,8,2)"},
        {-kInf, -5.0, {u(8), {0, 1}}, "uint8(1)>uint8(0)"},
        {half(1.5), boolean(2), {u(8, -2), {5, 9}}, "fi(1.25,0,8,2)<fi(1.5,0,8,2) fi(2.25,0,8,2)>fi(2,0,8,2)"},
        {{s(200), -0x1p150}, {u(128), 0x1p127}, {s(8), {-128, 127}}, ""},
        {0.0,
         {s(8), 100},
         {s(32, -16, 1.3), 5017601},
         "fi([],1,32,1.3,-16,0,'int',int32(5017601))>"
         "fi([],1,32,1.3,-16,0,'int',int32(5017600))"},
        {-1e300, 1e300, {kSingleType, {-kInf, kInf}}, ""},
        {-1.0, 0.1, {kSingleType, {-kInf, 0.1, kNaN}}, "single(-Inf)<single(-1)"},
        {0.0, boolean(2), {kDoubleType, {-0.0, 2.5}}, "2.5>2"},
        {1.0, 2.0, {kDoubleType, {kNaN, kNaN}}, ""},
        {0.0, 0.1, half(0.5), "fi(0.5,'DataType','Half')>fi(0.0999755859375,'DataType','Half')"},
        // A bound for scaled doubles is neither rounded nor saturated.
        {0.3, 1000.0, {scaled, {0.6, 2000}}, ""},
        {0.3,
         1000.0,
         {scaled, 0.5},
         "fi(0.25,1,8,1,'DataType','ScaledDouble')<fi(0.3,1,8,1,'DataType','ScaledDouble')"},
        // All these real-world values round to 2^60, so the first one is both extremes, and its stored value counts.
        {{coarse, 0}, {coarse, 2}, {coarse, {1, 3}}, ""},
        {{coarse, 0},
         {coarse, 2},
         {coarse, {3, 1}},
         "fi(1152921504606846976,1,8,1,0,1152921504606846976,'DataType',"
         "'ScaledDouble')>fi(1152921504606846976,1,8,1,0,"
         "1152921504606846976,'DataType','ScaledDouble')"},
        // Only an infinity on its own side, or a NaN, switches a side off.
        {kNaN, 3.0, {s(16), {-5, 4}}, "int16(4)>int16(3)"},
        {-3.0, half(kNaN), {s(16), {-5, 4}}, "int16(-5)<int16(-3)"},
        {single(kNaN), {scaled, kNaN}, {kBooleanType, {0, 2}}, ""},
        {kInf, half(-kInf), {s(8), 0}, "int8(0)<int8(127) int8(0)>int8(-128)"},
        {-0x1.fffffffffffffp1023, kInf, -kInf, "-Inf<-1.7976931348623157e+308"},
        // Boolean data never violate a range that contains 0 and 1.
        {-1.0, 1.0, {kBooleanType, {0, 1, 2}}, ""},
        {{s(8, 0, 1.0, -3.0), 2}, 5.0, {kBooleanType, {0, 1}}, ""},
        {{s(16, -4, 1.6, -40.0), 400}, 1.0, {kBooleanType, {0, 1}}, ""}, // 0.0 in tenths
        {0.0, {s(16, -4, 1.6, -40.0), 400}, {kBooleanType, {0, 1}}, "logical(1)>logical(0)"},
        {1e-300, 0.0, {kBooleanType, {0, 1}}, "logical(0)<logical(1) logical(1)>logical(0)"},
        {0.0, {s(8, 0, 1.0, 2.0), -2}, boolean(1), "logical(1)>logical(0)"},
        {0.0, -5.0, {kBooleanType, {1, 2}}, "logical(2)>logical(1)"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(violationsOf(quantizing(row.min, row.max, row.data.type), row.data), row.violations)
            << "row " << &row - cases;
}

TEST(DesignRangeCheck, TakesBoundsOfEveryTypeForDataOfEveryType)
{
    // Each type holds 2 and 5 exactly, so the cast of these bounds must be exact.
    const auto holding = [](fxpDataTypeProp const& aType, double aValue) {
        // Scalars takes stored numbers, so the real-world value is converted back first. In s(16,
        // -8, 1.0, -1.0), 2 is stored as (2 + 1) * 256 = 768.
        return Scalars(aType, (aValue - aType.bias) / totalSlope(aType));
    };
    // The word lengths lie on both sides of 64 and 128 bits, and each type is paired with each,
    // itself included. A type added here must also represent 1 and 6, the values outside the range
    // that the innermost loop expects to fail.
    const fxpDataTypeProp types[] = {kDoubleType,
                                     kSingleType,
                                     kHalfType,
                                     kNoHalf,
                                     scaledDouble(s(16, -4, 1.0, 1.0)),
                                     u(7, -2),
                                     s(16, -8, 1.0, -1.0),
                                     u(33, -20),
                                     s(64, -30),
                                     u(65, -60),
                                     s(128, -64),
                                     s(129, -120),
                                     u(200, -100, 1.0, 0.5)};
    for (fxpDataTypeProp const& boundType : types)
        for (fxpDataTypeProp const& type : types) {
            const Checker checker = quantizing(holding(boundType, 2), holding(boundType, 5), type);
            for (const double value : {1, 2, 5, 6})
                EXPECT_EQ(checker->check(holding(type, value).data(), 1), value < 2 || value > 5)
                    << value << " in " << textOf(type) << ", bounds in " << textOf(boundType);
        }
}

TEST(DesignRangeCheck, KeepsBoundsWhoseCastNeedsMoreThan128Bits)
{
    // `stored` is the bound in the data's type. As both minimum and maximum, it is the only value that passes.
    const struct {
        // The expected integer is (bound - bias) / slope in the data's type, rounded. For 5 with a
        // bias of 0.3 and 8 fraction bits, that is 4.7 * 256 = 1203.2, hence 1203. For 400 with a
        // bias of 250 and a slope of 1.25, it is 150 / 1.25 = 120.
        Scalars bound;
        fxpDataTypeProp type;
        Integer stored;
    } cases[] = {
        {{s(128), 5}, s(16, -8, 1.0, 0.3), 1203},
        {{s(123, 28), 0}, s(19, -10, 1.0, -245.0), 245 << 10},
        {{s(200, -190), 400 * 0x1p190}, u(8, 0, 1.25, 250.0), 120},
        {{s(8), -100}, s(148, -140, 1.0, -200.0), Integer(100) << 140},
        {{s(8, -140, 1.0, 1.0), 3}, u(148, -140), (Integer(1) << 140) + 3},
        // Both sides of the limit.
        {{s(119), 5}, s(16, -8, 1.0, 0.3), 1203},
        {{s(118), 5}, s(16, -8, 1.0, 0.3), 1203},
        // Below the limit the net slope is quantized as in any cast: 1 / 1.3 becomes 49 / 64.
        {{s(8), 100}, s(32, -16, 1.3, 1.3), 100 * 49 * 1024 - 65536},
    };
    for (auto const& [bound, type, stored] : cases) {
        const Checker checker = quantizing(bound, bound, type);
        // The neighbours one step away must fail, which shows that the cast bound isn't off by
        // even the last bit.
        for (const int step : {-1, 0, 1})
            EXPECT_EQ(checker->check(Scalars::ofInteger(type, stored + step).data(), 1), step != 0)
                << nameOf(bound) << " for " << textOf(type) << ", step " << step;
    }
    // The data are both ends of their type, 20 and 275 with the bias. The bounds lie outside and
    // saturate to these ends, so nothing is violated.
    const Scalars low(s(200), -1000), high(s(200), 1000), data(u(8, 0, 1.0, 20.0), {0, 255});
    EXPECT_EQ(violationsOf(quantizing(low, high, data.type), data), "");
}

TEST(DesignRangeCheck, ComparesWithBoundsAsGivenWithinTolerances)
{
    const struct {
        Scalars min, max, data;
        // A value violates a bound when it lies beyond it by more than this. With 0.5 and a
        // maximum of 10, 10.5 passes and 10.75 doesn't. A negative tolerance narrows the range, so
        // at -1 the value 10 itself is too large. An empty one turns the comparison off, even for
        // infinities.
        Tolerance absolute;
        char const* violations;
    } cases[] = {
        {-1.0, 10.0, {kDoubleType, {kNaN, 10.5, -1.5}}, 0.5, ""},
        {{s(16), -1}, single(10), {kDoubleType, {10.75, -1.75, 0}}, 0.5, "-1.75<int16(-1) 10.75>single(10)"},
        {0.3, 1e9, {u(8, -2), 1}, 0.0, "fi(0.25,0,8,2)<0.3"},
        {0.0, 10.0, 10.0, -1.0, "10>10"},
        {0.0, 10.0, kInf, kInf, "Inf>10"},
        {0.0, 10.0, {kDoubleType, {kInf, -kInf}}, {}, ""},
        {0.0, 10.0, {kHalfType, {kNaN, kNaN}}, -100.0, ""},
        {kNaN, kInf, {s(16), -5}, -100.0, ""},
        {0.0, 1.0, {kBooleanType, {0, 1}}, -0.5, "logical(0)<0 logical(1)>1"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(violationsOf(tolerating(row.min, row.max, row.data.type, row.absolute), row.data), row.violations)
            << "row " << &row - cases;
}

TEST(DesignRangeCheck, DescribesEachViolation)
{
    // As complex data these are six elements of two scalars, each worth a sixteenth of its stored
    // number. The smallest real part, -48 or -3.0, occurs in elements 4 and 5, and the largest
    // imaginary part, 80 or 5.0, in elements 2 and 5. The first occurrence is the one to be
    // reported.
    const Scalars data(s(16, -4), {0, 1, 2, 3, 4, 80, 6, 7, -48, 8, -48, 80});
    const Checker checker = quantizing(-1.01, {u(8), 4}, data.type, true);
    ASSERT_TRUE(checker->check(data.data(), 6));
    // Coordinates count from 1 with the first dimension fastest: in a 2 by 3 matrix, element 4 is
    // (1,3) and element 2 is (1,2).
    const std::vector<DesignMinMaxDiagnostic> records = checker->diagnostics({2, 3});
    ASSERT_EQ(records.size(), 2u);

    DesignMinMaxDiagnostic const &min = records[0], &max = records[1];
    EXPECT_EQ(min.fMessage, "\nThe real part of the output value, which is fi(-3,1,16,4), is less than the quantized "
                            "design min fi(-1,1,16,4). This occurs for element (1,3).\n");
    // The record has the whole complex element, although only its real part violates the bound.
    EXPECT_EQ(min.fValue, std::complex(-3.0, 0.5));
    EXPECT_EQ(textOf(min.fValueType), "s16 e-4");
    EXPECT_EQ(min.fBound, -1.01);
    // The errors are measured from the bound as given, -1.01, not from the -1 in the message. One
    // eps is 1/16, hence the factor of 16 below.
    EXPECT_EQ(min.fAbsoluteError, 3 - 1.01);
    EXPECT_EQ(min.fErrorInEps, (3 - 1.01) * 16);
    EXPECT_TRUE(min.fIsMin && !min.fIsImaginary && min.fIsComplex);

    EXPECT_EQ(max.fMessage, "\nThe imaginary part of the output value, which is fi(5,1,16,4), is greater than the "
                            "quantized design max fi(4,1,16,4). This occurs for element (1,2).\n");
    EXPECT_EQ(max.fValue, std::complex(0.25, 5.0));
    EXPECT_EQ(textOf(max.fBoundType), "u8 e0");
    EXPECT_TRUE(!max.fIsMin && max.fIsImaginary && max.fIsComplex);

    // The same buffer now counts as twelve real scalars. The minimum of -Inf is switched off, so
    // only the first 80, at index 5, is reported.
    const Checker real = tolerating(-kInf, 4.0, data.type, 0.0);
    ASSERT_TRUE(real->check(data.data(), 12));
    const DesignMinMaxDiagnostic record = real->diagnostics({2, 2, 3}).at(0);
    EXPECT_EQ(record.fMessage, "\nThe real part of the output value, which is fi(5,1,16,4), is greater than the "
                               "quantized design max 4. This occurs for element (2,1,2).\n");
    EXPECT_EQ(record.fValue, std::complex(5.0, 0.0));
    EXPECT_FALSE(record.fIsComplex);
    // None of these shapes contains index 5, since they hold 1, 5, 5 and 0 elements. The
    // coordinates then fall back to the position in the buffer, counted from 1.
    for (Dims const& dims : {Dims{}, Dims{5}, Dims{1, 5}, Dims{0, 12}})
        EXPECT_EQ(real->diagnostics(dims).at(0).fCoordinates, Dims{6});
    EXPECT_EQ(DesignMinMaxDiagnostic::getCoordinateIdxAsString({}), "()");
}

TEST(DesignRangeCheck, RemembersTheLastCheckOnly)
{
    const Scalars low(s(8), -9), high(s(8), 9);
    // Both kinds of checker must behave alike, and each keeps its state between the calls below,
    // so their order matters.
    for (Checker const& checker : {quantizing(0.0, 1.0, s(8)), tolerating({s(8), 0}, {s(8), 1}, s(8), 0.0)}) {
        EXPECT_TRUE(checker->diagnostics({1}).empty());
        EXPECT_EQ(violationsOf(checker, low), "int8(-9)<int8(0)");
        EXPECT_EQ(checker->diagnostics({}).at(0).fCoordinates, Dims{1});
        EXPECT_EQ(violationsOf(checker, high), "int8(9)>int8(1)");
        // A check of no data succeeds even with a null pointer, and it clears the records of the
        // check before.
        EXPECT_FALSE(checker->check(nullptr, 0));
        EXPECT_TRUE(checker->diagnostics({1}).empty());
    }
}

TEST(DesignRangeCheck, RefusesBadInput)
{
    EXPECT_THROW(quantizing(-kInf, 1.0, s(8))->check(nullptr, 1), std::invalid_argument);
    // With both sides switched off there is nothing to compare, so the null data aren't refused.
    EXPECT_FALSE(quantizing(-kInf, kNaN, s(8))->check(nullptr, 1));

    const char bound = 0;
    const auto expectRefusal = [](void const* aMin, fxpDataTypeProp const& aMinType, void const* aMax,
                                  fxpDataTypeProp const& aMaxType, fxpDataTypeProp const& aType) {
        const DesignRangeCheck factory;
        // Both overloads have to refuse the same input, with and without tolerances.
        EXPECT_THROW(factory.makeMinMaxChecker(aMin, aMinType, aMax, aMaxType, aType, false), std::invalid_argument);
        EXPECT_THROW(factory.makeMinMaxChecker(aMin, aMinType, aMax, aMaxType, aType, false, 1.0, 1.0, 1.0),
                     std::invalid_argument);
    };
    expectRefusal(nullptr, s(8), &bound, s(8), s(8));
    expectRefusal(&bound, s(8), nullptr, s(8), s(8));
    std::vector<fxpDataTypeProp> types = malformedTypes();
    // An unknown mode is refused here, whereas a conversion diagnostic reads its elements as
    // bytes.
    types.push_back(makeType(fxpModeDataType(6), false, 8));
    for (fxpDataTypeProp const& type : types) {
        SCOPED_TRACE(textOf(type));
        expectRefusal(&bound, type, &bound, s(8), s(8));
        expectRefusal(&bound, s(8), &bound, type, s(8));
        expectRefusal(&bound, s(8), &bound, s(8), type);
    }
}

} // namespace
} // namespace errorTests
