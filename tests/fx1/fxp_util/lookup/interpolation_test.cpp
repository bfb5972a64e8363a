/*
 * Checks table interpolation by running InterpolationCall and comparing it with results found
 * another way: by hand, in doubles, or in exact wide integers. Two of the tests feed it from a
 * prelookup, so the indices and fractions come out of a real search. RandomInterpolation draws
 * types, options, dimensions and a table; ExactInterpolation repeats that computation rounding by
 * rounding and counts the values that don't fit, and both results and counts are compared. Where
 * doubles mix with words, the plain and the general road are compared with each other, and the log
 * mode chooses the road. Tables store the first dimension fastest.
 */
#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/castClient.h"
#include "fx1/fxp_util/lookup/interpolationCall.h"
#include "fx1/fxp_util/lookup/prelookupCall.h"
#include "fx1/fxp_util/lookup/randomTables.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace lookupTest;

namespace {

using Types = InterpolationCall::Types;
using Dimensions = std::vector<InterpolationCall::Dimension>;
using Records = std::array<int, 4>;
constexpr double kUntouched = InterpolationCall::kUntouched;
// The differences 10, 20 and 40 are all distinct, so a result also tells which interval it came
// from.
const Values kLine = {10, 20, 40, 80};

/// 0, 1, 2 and so on: each element is its own offset.
Values counting(std::size_t aCount)
{
    Values table(aCount);
    std::iota(table.begin(), table.end(), 0.0);
    return table;
}

// The plane (x - 3) * y is linear in each input, so linear interpolation in both dimensions meets
// it exactly and EXPECT_EQ is possible. Input 1.5 lies 0.75 of the way from 0 to 2, and 9 lies
// 0.75 of the way from 3 to 11, which gives -1.5 * 9 = -13.5. Inputs outside the breakpoints are
// held at the nearer end.
TEST(Interpolation, IsFedByAPrelookupInTheTypesChosenForTheTarget)
{
    const Values xs = {-8, 0, 2, 6}, ys = {1, 3, 11}, u = {-9, -2, 0, 1.5, 5, 6}, v = {2, 3, 12, 9, 1, 4};
    const auto plane = [](double aX, double aY) { return aX * aY - 3 * aY; };
    Values table, expected;
    // x runs fastest because the first dimension has stride 1 in the table, so the dimensions
    // below have to be pushed in the order x, y.
    for (const double y : ys)
        for (const double x : xs) table.push_back(plane(x, y));
    for (std::size_t index = 0; index < u.size(); ++index)
        expected.push_back(plane(std::clamp(u[index], -8.0, 6.0), std::clamp(v[index], 1.0, 11.0)));

    for (const bool staysBelowLast : {false, true}) {
        CastBlock block;
        // u(8, -7) counts in 1/128 and reaches 255/128. It holds the fractions of these inputs
        // exactly, and also the 1 that stands for the last breakpoint when indices stay below the
        // last.
        InterpolationCall call = {.tableType = s(16, -4), .fractionType = ::u(8, -7), .indexType = ::u(32)};
        call.convention = staysBelowLast ? kIndexStaysBelowLast : kIndexReachesLast;
        fxpDataTypeProp intermediate, first, higher;
        fxpGetInterpIntermediate(&block, &call.outType, &call.fractionType, &call.tableType, 2, &intermediate);
        fxpMakeDifferenceType(&block, &call.tableType, &call.fractionType, &intermediate, &first, &call.method);
        // The first level subtracts table elements, the levels above it subtract results of the
        // level below. That is why this type is made from the intermediate type in place of the
        // table type.
        fxpMakeDifferenceType(&block, &intermediate, &call.fractionType, &intermediate, &higher, &call.higherMethod);
        call.intermediate = Types{intermediate}, call.difference = Types{first}, call.higherDifference = Types{higher};

        Dimensions dimensions;
        for (auto const& [points, inputs] : {std::pair(xs, u), std::pair(ys, v)}) {
            const PrelookupCall prelookup = {.inType = s(16, -4),
                                             .fractionType = call.fractionType,
                                             .points = points,
                                             .staysBelowLast = staysBelowLast};
            const PrelookupCall::Result found = prelookup.run(inputs, &block, &block);
            dimensions.push_back({points.size(), found.indices, found.fractions});
        }
        const auto result = call.run(table, dimensions, &block);
        EXPECT_EQ(result.values, expected);
        EXPECT_EQ(result.records, (Records{-1, -1, -1, -1}));
    }
}

/// Inputs, breakpoints and table have the same slope, and the expected results are counted in its steps.
void expectRealWorldAnswers(double aSlope, double aBias, bool aIsSigned, LookupIntrp aInterpolation, bool aChoosesTypes)
{
    // The unsigned table touches 0 and 255, the ends of its 8 bits, so a result that strays past a
    // table value overflows and shows up among the events. The interval from 60 to 61 is one step
    // wide and has no input inside it.
    const Values points = {0, 60, 61, 101}, inputs = {0, 1, 30, 59, 60, 61, 80, 100, 101};
    const Values left = aIsSigned ? Values{-60, 60, 55, 10} : Values{0, 255, 200, 1};
    const Values right = aIsSigned ? Values{-50, -50, 60, 9} : Values{255, 130, 131, 3};
    const auto real = [&](Values aSteps, double aFrom) {
        for (double& each : aSteps) each = each * aSlope + aFrom;
        return aSteps;
    };
    CastBlock block;
    const fxpDataTypeProp type = sensorType(aIsSigned, 8, aSlope, aBias);
    InterpolationCall call = {
        .tableType = type, .fractionType = ::u(16, -15), .indexType = ::u(32), .interpolation = aInterpolation};
    if (aChoosesTypes) {
        fxpDataTypeProp first;
        fxpMakeDifferenceType(&block, &type, &call.fractionType, &type, &first, &call.method);
        // The difference was made with the table's type as the intermediate too, so the same type
        // and method fit the second level.
        call.higherMethod = call.method;
        call.difference = call.higherDifference = Types{first};
    }
    // The inputs are counted from 0, so the prelookup gets the type without its bias. Staying
    // below the last places 101 at index 2 with fraction 1, which u(16, -15) holds exactly.
    const PrelookupCall prelookup = {.inType = withoutBias(type),
                                     .fractionType = call.fractionType,
                                     .points = real(points, 0),
                                     .staysBelowLast = true};
    const PrelookupCall::Result found = prelookup.run(real(inputs, 0), &block, &block);
    Values table = real(left, aBias), upper = real(right, aBias);
    table.insert(table.end(), upper.begin(), upper.end());
    // The second dimension has one index and one fraction for all inputs: a quarter of the way
    // from the left table to the right one.
    const Values results = call.run(table, {{4, found.indices, found.fractions}, {2, {0}, {0.25}}}, &block).values;

    // Each of the two levels rounds down, once in the linear method and twice in the weighted one.
    const double steps = aInterpolation == kInterpLinear ? 2.01 : 4.01;
    for (std::size_t index = 0; index < inputs.size(); ++index) {
        const double input = inputs[index];
        const std::size_t low = input < 60 ? 0 : input < 61 ? 1 : 2;
        const double fraction = (input - points[low]) / (points[low + 1] - points[low]);
        // For the unsigned table, input 30 has fraction 0.5: the left side gives 127.5, the right
        // side 192.5, and a quarter of the way between them is 143.75. The linear method may then
        // return from 141.74 to 145.76.
        const double expected = std::lerp(std::lerp(left[low], left[low + 1], fraction),
                                          std::lerp(right[low], right[low + 1], fraction), 0.25);
        const double result = (results[index] - aBias) / aSlope;
        const auto [least, most] = std::minmax({left[low], left[low + 1], right[low], right[low + 1]});
        EXPECT_NEAR(result, expected, steps) << textOf(type) << ", input " << input << ", method " << aInterpolation;
        // The weighted method rounds two products down before it adds them and may so fall below
        // the smallest corner. That is why only the linear one is held to the range of its four
        // corners.
        if (aInterpolation == kInterpLinear) {
            EXPECT_GT(result, least - 0.01) << textOf(type) << ", input " << input;
            EXPECT_LT(result, most + 0.01) << textOf(type) << ", input " << input;
        }
    }
    EXPECT_EQ(block.heard(), std::pair(0U, 0U)) << textOf(type) << ", method " << aInterpolation;
}

TEST(Interpolation, GivesRealWorldAnswersUnderDecimalSlopesAndBiases)
{
    for (const double slope : {0.1, 0.01, 0.05, 1.0 / 360, 5.0 / 1023, 1.0})
        for (const double bias : {0.0, -40.0, 100.0, -273.15})
            for (const bool isSigned : {false, true})
                for (const LookupIntrp interpolation : {kInterpLinear, kInterpWeighted})
                    for (const bool choosesTypes : {false, true})
                        expectRealWorldAnswers(slope, bias, isSigned, interpolation, choosesTypes);
}

// Under slope 0.1 the index 3 is stored as 30, and as 430 with the bias -40. Since 0.1 has no
// exact binary form, a conversion that merely rounds down could land just below 3 and pick 40 in
// place of 80.
TEST(Interpolation, TakesAWholeIndexUnderADecimalSlopeAsItIsMeant)
{
    const Values indices = {0, 1, 2, 3}, table = {10, 20, 40, 80};
    for (fxpDataTypeProp const& type :
         {sensorType(true, 16, 0.1), sensorType(true, 16, 0.1, -40), sensorType(false, 16, 0.05)})
        for (const LookupIntrp interpolation : {kInterpLinear, kInterpBelow})
            for (fxpDataTypeProp const& work : {::u(8), s(32, -8), type}) {
                CastBlock block;
                const InterpolationCall call = {.indexType = type,
                                                .indexWork = work,
                                                .interpolation = interpolation,
                                                .convention = kIndexReachesLast};
                EXPECT_EQ(call.run(table, {{4, indices, {0}}}, &block).values, table) << textOf(type);
                // Without a fraction array the dimension only selects, and has to pick the same
                // elements.
                EXPECT_EQ(call.run(table, {{4, indices}}, &block).values, table) << textOf(type);
                EXPECT_EQ(block.heard(), std::pair(0U, 0U)) << textOf(type);
            }
}

// Index 2 with fraction 0.25 lies between 40 and 80, so linear gives 50. Fraction 1.5 is held at 1
// by kExtrapClip, giving 80, and followed by kExtrapLinear, giving 40 + 1.5 * 40 = 100. For
// kInterpBelow the convention decides at the end: if indices stay below the last, a fraction of 1
// in the last interval means the last element, 80; if they reach it, index 2 keeps its own 40.
TEST(Interpolation, AppliesEachMethodInsideAndAtTheEnds)
{
    const Dimensions inputs = {{4, {0, 0, 1, 2, 2, 2, 2}, {0.25, 0.5, 1, 0, 0.25, 1.5, -1}}};
    const struct {
        LookupIntrp interpolation;
        LookupExtrp extrapolation;
        IndexingConvention_tag convention;
        Values expected;
    } cases[] = {
        {kInterpLinear, kExtrapClip, kIndexStaysBelowLast, {12.5, 15, 40, 40, 50, 80, 40}},
        {kInterpLinear, kExtrapLinear, kIndexStaysBelowLast, {12.5, 15, 40, 40, 50, 100, 0}},
        {kInterpWeighted, kExtrapLinear, kIndexReachesLast, {12.5, 15, 40, 40, 50, 100, 0}},
        {kInterpBelow, kExtrapClip, kIndexStaysBelowLast, {10, 10, 20, 40, 40, 80, 40}},
        {kInterpBelow, kExtrapClip, kIndexReachesLast, {10, 10, 20, 40, 40, 40, 40}},
        {kInterpAbove, kExtrapClip, kIndexStaysBelowLast, {10, 10, 20, 40, 80, 80, 40}},
        {kInterpNearest, kExtrapClip, kIndexStaysBelowLast, {10, 20, 40, 40, 40, 80, 40}},
    };
    for (auto const& [interpolation, extrapolation, convention, expected] : cases) {
        const InterpolationCall call = {
            .interpolation = interpolation, .extrapolation = extrapolation, .convention = convention};
        EXPECT_EQ(call.run(kLine, inputs).values, expected) << interpolation << ", " << convention;
    }
    // Without the buffer the nearest method has no fraction to go by and takes the element at the
    // index, so the second input gives 10 here and 20 above.
    const InterpolationCall withoutFractions = {.interpolation = kInterpNearest, .hasFractionBuffer = false};
    EXPECT_EQ(withoutFractions.run(kLine, inputs).values, (Values{10, 10, 20, 40, 40, 40, 40}));
}

// u(8, -8) ends at 255/256, so casting the fraction 1 into it wraps to 0 and counts one wrap,
// which makes a read of the fraction audible. At index 3 nothing is heard. At index 2 the wrap is
// heard, and the result is 40 where a fraction of 1 would have given 80.
TEST(Interpolation, DoesNotReadTheFractionAtTheLastIndex)
{
    CastBlock block;
    const InterpolationCall call = {
        .indexType = u(8), .indexWork = s(16, -4), .fractionWork = u(8, -8), .convention = kIndexReachesLast};
    EXPECT_EQ(call.run(kLine, {{4, {3}, {1}}}, &block).values, Values{80});
    EXPECT_EQ(block.heard().first, 0U);
    EXPECT_EQ(call.run(kLine, {{4, {2}, {1}}}, &block).values, Values{40});
    EXPECT_EQ(block.heard().first, 1U);
}

TEST(Interpolation, ClipsInputsAndRecordsTheFirstProblemOfEachKind)
{
    const Dimensions inputs = {{2, {0, 0, 5}, {1.5, 0, 0}},
                               {3, {1, 0.5, 0}, {0, -1, 0}},
                               {2, {-1, 0, 0}, {0}},
                               {2, {0, 0, -1}},
                               {3, {1, 9, 0.5}}};
    InterpolationCall call = {.indexType = kDoubleType, .extrapolation = kExtrapClip};
    for (const LookupIntrp interpolation : {kInterpLinear, kInterpNearest}) {
        call.interpolation = interpolation;
        const auto result = call.run(counting(72), inputs);
        EXPECT_EQ(result.values, (Values{27, 48, 0}));
        EXPECT_EQ(result.records, (Records{4, 1, 7, 1}));
    }
    // Testing one side only moves the records to the first problems on that side, so they change
    // although the inputs stay the same.
    call.rangeMode = InputInfo::kTestAbove;
    EXPECT_EQ(call.run(counting(72), inputs).records, (Records{0, 1, 7, 2}));
    call.rangeMode = InputInfo::kTestBelow;
    EXPECT_EQ(call.run(counting(72), inputs).records, (Records{4, 3, 6, 1}));

    // Both dimensions only select here. The offsets are 1 + 2 * 2 = 5 and 0 + 1 * 2 = 2, the index
    // 1.5 having dropped to 1.
    const auto slices = InterpolationCall{.indexType = kSingleType}.run(counting(6), {{2, {1, 0}}, {3, {2, 1.5}}});
    EXPECT_EQ(slices.values, (Values{5, 2}));
    EXPECT_EQ(slices.records, (Records{-1, -1, -1, 1001}));
}

// 4e9 and -3e9 lie outside a signed 32-bit integer and 1e300 outside the integer types altogether,
// so converting them unchecked would give a meaningless offset. The result has to come from the
// table even when the range tests are off.
TEST(Interpolation, KeepsWildIndicesInsideTheTable)
{
    for (int method = 0; method <= 5; ++method) {
        for (const int rangeMode : {InputInfo::kTestNone, InputInfo::kTestBoth}) {
            InterpolationCall call = {
                .indexType = kDoubleType, .interpolation = LookupIntrp(method), .rangeMode = rangeMode};
            EXPECT_EQ(call.run(kLine, {{4, {7, 4e9}, {1}}}).values, (Values{80, 80})) << method;
            EXPECT_EQ(call.run(kLine, {{4, {7, 4e9}}}).values, (Values{80, 80})) << method;
            const Values wild = {0, 1, -1, -3e9, 1e300, kNaN, -kInfinity};
            // A dimension of size 1 has the single valid index 0 and no interval, so the sole
            // element comes back for each wild index, both with a fraction and when only
            // selecting.
            EXPECT_EQ(call.run({5}, {{1, wild, {1}}, {1, wild}}).values, Values(wild.size(), 5)) << method;
        }
    }
}

TEST(Interpolation, ReadsADimensionThatDoesNotAdvanceOnce)
{
    for (const LookupIntrp interpolation : {kInterpLinear, kInterpBelow}) {
        const auto result = InterpolationCall{.interpolation = interpolation}.run(
            counting(12), {{4, {2}, {0}}, {3, {0, 1, 0}, {0, 0, 0}}});
        EXPECT_EQ(result.values, (Values{2, 6, 2}));
        // The scalar index and fraction are tested once, which makes 2, and the three elements of
        // the second dimension add an index and a fraction each. Rereading the scalar for each
        // element would make 12.
        EXPECT_EQ(result.rangeTests, 2 + 3 * 2);
    }
}

// A complex table holds pairs of real and imaginary parts: 2, 10, 4, 30 means 2 + 10i and 4 + 30i.
// Halfway that is 3 + 20i, and fraction 1 gives 4 + 30i.
TEST(Interpolation, WritesComplexAndInterleavedOutputs)
{
    const Dimensions line = {{2, {0}, {0.5, 1}}};
    for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, s(16)}) {
        InterpolationCall call = {.tableType = type, .isTableComplex = true};
        EXPECT_EQ(call.run({2, 10, 4, 30}, line).values, (Values{3, 20, 4, 30}));
        call.intermediate = Types{type};
        // In the middle of two dimensions the four pairs from 0 + 1i to 6 + 7i average to 3 + 4i.
        EXPECT_EQ(call.run(counting(8), {{2, {0}, {0.5}}, {2, {0}, {0.5}}}).values, (Values{3, 4}));
        call.intermediate.reset();
        call.interpolation = kInterpBelow;
        EXPECT_EQ(call.run({2, 10, 4, 30}, line).values, (Values{2, 10, 4, 30}));
        // The table turns real while the output stays complex, so each result is followed by an
        // imaginary part of 0.
        call.isTableComplex = false;
        EXPECT_EQ(call.run({2, 4}, line).values, (Values{2, 0, 4, 0}));
        call.interpolation = kInterpLinear;
        EXPECT_EQ(call.run({2, 4}, line).values, (Values{3, 0, 4, 0}));

        // Only the second slot of each pair is written, and the slot before it has to keep what it
        // held.
        call = {.tableType = type, .skipsEveryOther = true, .startsAtSecond = true};
        EXPECT_EQ(call.run({2, 4}, line).values, (Values{kUntouched, 3, kUntouched, 4}));
    }
    // With slope 1.5 and bias 10 the elements are stored as 0, 2, 4 and 10. The bias belongs to
    // both parts, so halfway gives 2 * 1.5 + 10 = 13 and 6 * 1.5 + 10 = 19.
    const InterpolationCall scaled = {.tableType = s(16, 0, 1.5, 10), .outType = kDoubleType, .isTableComplex = true};
    EXPECT_EQ(scaled.run({10, 13, 16, 25}, line).values, (Values{13, 19, 16, 25}));
}

// Selecting needs no arithmetic, so 20 has to come out unchanged in each output type, with or
// without an intermediate type on the way.
TEST(Interpolation, ConvertsASelectedElementIntoTheOutputType)
{
    const Dimensions second = {{4, {1}, {0}}};
    for (fxpDataTypeProp const& out : {s(16), s(16, -1), s(16, 0, 1.0, 4), s(8), s(32), kDoubleType, kSingleType})
        for (const bool hasIntermediate : {false, true}) {
            InterpolationCall call = {.tableType = s(16, -1), .outType = out, .interpolation = kInterpBelow};
            if (hasIntermediate) call.intermediate = Types{out};
            TestBlock block;
            block.log().logMode = 1;
            EXPECT_EQ(call.run(kLine, second, &block).values, Values{20}) << textOf(out);
            // The log has to see the real-world value 20, not the 40 that s(16, -1) stores for it.
            EXPECT_EQ(std::pair(block.log().minimum, block.log().maximum), std::pair(20.0, 20.0)) << textOf(out);
        }
}

// All elements are 110, which each of the types holds, so the real part is 110 for each method and
// index. The imaginary 0 is the interesting part: saturation lifts it to 100 in the unsigned type,
// where wrapping would make it 256.
TEST(Interpolation, GivesAComplexOutputTheImaginaryPartZeroOfARealTable)
{
    const Dimensions plane = {{2, {0, 1}, {0.5}}, {2, {0}, {0.5}}};
    const fxpDataTypeProp types[] = {kDoubleType, s(16), s(16, -2, 1.0, -40), u(8, 0, 1.0, 100), s(32, -8, 1.0, 10)};
    for (fxpDataTypeProp const& table : types)
        for (fxpDataTypeProp const& out : types) {
            // The unsigned type begins at 100, which is as near to 0 as it gets.
            const double zero = isFixedPoint(out) && !isSigned(out) ? 100 : 0;
            for (const LookupIntrp interpolation : {kInterpLinear, kInterpWeighted, kInterpBelow})
                for (fxpDataTypeProp const& intermediate : {out, kDoubleType, s(32, -12)}) {
                    InterpolationCall call = {.tableType = table,
                                              .outType = out,
                                              .interpolation = interpolation,
                                              .convention = kIndexReachesLast,
                                              .choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2},
                                              .isOutComplex = true};
                    if (!sameType(out, intermediate)) call.intermediate = Types{intermediate};
                    EXPECT_EQ(call.run({110, 110, 110, 110}, plane).values, (Values{110, zero, 110, zero}))
                        << textOf(table) << " to " << textOf(out) << " through " << textOf(intermediate) << ", method "
                        << interpolation;
                }
        }
}

// Fraction 2 in the second element extrapolates from 0 and 100 to 200, beyond the 127 of s(8), and
// there the client stops the call. The 50 before it stays, and neither that element nor the one
// after it is written.
TEST(Interpolation, StopsAtADiagnosticOrAHeldErrorOfEitherBlock)
{
    const InterpolationCall call = {.tableType = s(8), .fractionType = u(8, -4)};
    for (const bool holds : {false, true}) {
        for (const bool isSeparate : {false, true}) {
            TestBlock quiet;
            fxpBlockProperties stopping;
            stopping.setFxpClientProp(new StoppingClient(holds));
            const auto result = call.run({0, 100, 0, 100}, {{2, {0}, {0.5, 2, 0.5}}, {2, {0}, {0.5}}},
                                         isSeparate ? &quiet : &stopping, &stopping);
            EXPECT_EQ(result.values, (Values{50, kUntouched, kUntouched}));
            EXPECT_EQ(result.hasDiagnostic, !holds);
        }
    }
}

/// A table of binary-point types, interpolated in exact fractions that are rounded step by step.
struct ExactInterpolation {
    /// Wraps or saturates a value on the type's grid.
    Wide fit(Wide const& aValue, fxpDataTypeProp const& aType, bool aIsSilent = false)
    {
        // A Wide counts in units of 2^-kFinest, so span is the whole range of the type in these
        // units. The value has to lie on the type's grid already, since nothing is rounded here.
        // In s(8), 200 wraps to (200 + 128) % 256 - 128 = -56 or saturates to 127.
        const Wide span = Wide(1) << (kFinest + aType.fixedExponent + aType.wordLength);
        const Wide least = isSigned(aType) ? -span / 2 : 0;
        if (aValue >= least && aValue < least + span) return aValue;
        events += !aIsSilent;
        // A silent fit wraps even if the options say saturate. As % keeps the sign of its left
        // side, span is added before the second % so that values below the range come back as
        // well.
        if (aIsSilent || call.choices.overflow == FXP_OVERFLOW_WRAP)
            return ((aValue - least) % span + span) % span + least;
        return aValue < least ? least : least + span - (span >> aType.wordLength);
    }
    Wide product(Wide const& aFirst, Wide const& aSecond, fxpDataTypeProp const& aType) const
    {
        // Both factors carry the scale exact(1), so their product carries it twice and is divided
        // by its square. With exact(1) as the second factor this only rounds, which round() uses.
        return roundToGrid(aFirst * aSecond, exact(1) * exact(1), aType.fixedExponent, int(call.choices.rounding));
    }
    Wide round(Wide const& aValue, fxpDataTypeProp const& aType) const { return product(aValue, exact(1), aType); }

    // Combines two neighbours with the roundings in the order the tested call has to follow,
    // because both the value and the number of events depend on it. Weighted, each product is
    // rounded to the result's grid before the sum. Linear, the share of the difference is rounded
    // on the product's grid and again on the result's, then added to the first neighbour.
    Wide step(Wide const& aY0, Wide const& aY1, Wide const& aFraction, bool aIsHigher)
    {
        auto const& [result, productType] = *call.intermediate;
        if (call.interpolation == kInterpWeighted)
            return fit(product(exact(1) - aFraction, aY0, result) + product(aFraction, aY1, result), result);
        std::optional<Types> const& chosen = aIsHigher ? call.higherDifference : call.difference;
        fxpDataTypeProp type = chosen ? chosen->logging : call.outType;
        // An unsigned difference subtracts the smaller value from the larger and puts the sign
        // back at the end. In whole numbers with floor rounding and fraction 0.5, going from 40 to
        // 25 gives 40 - 7 = 33, while a signed difference gives 40 - 8 = 32.
        const bool subtractsSmaller = (aIsHigher ? call.higherMethod : call.method) == kUnsignedDifference;
        const int sign = subtractsSmaller && aY1 < aY0 ? -1 : 1;
        Wide difference = (round(aY1, type) - round(aY0, type)) * sign;
        if (subtractsSmaller) type.isSigned = 0;
        // A chosen difference type may be too short, and the difference then wraps without an
        // event. If none is chosen, the operands are rounded to the output type's grid but their
        // difference keeps its full range.
        if (chosen) difference = fit(difference, type, true);
        return fit(round(aY0, result) + sign * round(product(aFraction, difference, productType), result), result);
    }
    /// Folds one dimension after the other, from the top level down.
    Wide level(std::size_t aLevel, std::size_t aOffset, std::size_t aElement)
    {
        // Level 0 reads the table, a higher level interpolates between results of the level below.
        // Reversing the levels changes which dimension is folded first but not where the elements
        // lie, so the stride stays the product of the sizes before the dimension.
        const std::size_t dimension = call.reversesLevels ? dimensions.size() - 1 - aLevel : aLevel;
        std::size_t stride = 1;
        for (std::size_t before = 0; before < dimension; ++before) stride *= dimensions[before].size;
        auto const& [size, indices, fractions] = dimensions[dimension];
        const auto at = [&](std::size_t aIndex) {
            const std::size_t offset = aOffset + aIndex * stride;
            return aLevel == 0 ? exact(table[offset]) : level(aLevel - 1, offset, aElement);
        };
        const std::size_t index = std::size_t(indices[aElement]);
        // The last index has no right neighbour. Its value is only converted to the intermediate
        // type, and the fraction isn't read.
        if (index == size - 1) return fit(round(at(index), call.intermediate->logging), call.intermediate->logging);
        return step(at(index), at(index + 1), exact(fractions[aElement]), aLevel > 0);
    }
    Values all()
    {
        Values values;
        // The first dimension sets the number of results, so the arrays of the others need at
        // least as many elements. The conversion to the output type can add an event of its own.
        for (std::size_t element = 0; element < dimensions[0].indices.size(); ++element) {
            const Wide value = fit(round(level(dimensions.size() - 1, 0, element), call.outType), call.outType);
            values.push_back(std::ldexp(double(value), -kFinest));
        }
        return values;
    }

    // The object holds references only, so the call, the table and the dimensions have to outlive
    // it.
    InterpolationCall const& call;
    Values const& table;
    Dimensions const& dimensions;
    // Adds up over the life of the object, so running all() twice would double it.
    unsigned events = 0;
};

struct RandomInterpolation {
    /// `aType(longest)` draws each type of the computation.
    template <class Draw> RandomInterpolation(Random& aRandom, Draw const& aType)
    {
        // Without the extra 17 bits an unsigned fraction type ends just below 1, 2 or 4, so
        // fractions beyond 1 occur. With them the values stay below 2^-15 and products reach far
        // below the grid of the result.
        const int fractionLength = aRandom.oneIn(2) ? 32 : aRandom.between(2, 40);
        const int fractionBits = fractionLength - aRandom.between(0, 2) + (aRandom.oneIn(8) ? 17 : 0);
        call = {.tableType = aType(aRandom.oneIn(8) ? 48 : 32),
                .outType = aType(aRandom.oneIn(8) ? 48 : 32),
                .fractionType = makeFixedPoint(aRandom.oneIn(3), fractionLength, -fractionBits),
                .intermediate = Types{aType(70), aType(70)},
                .difference = Types{aType(70)},
                .higherDifference = Types{aType(70)},
                .method = HowLinInterp(aRandom.between(0, 1)),
                .higherMethod = HowLinInterp(aRandom.between(0, 1)),
                .interpolation = aRandom.oneIn(3) ? kInterpWeighted : kInterpLinear,
                .convention = kIndexReachesLast,
                .choices = aRandom.choices(),
                .reversesLevels = aRandom.oneIn(2)};
        if (aRandom.oneIn(3)) call.difference.reset();
        if (aRandom.oneIn(3)) call.higherDifference.reset();
        int count = 1;
        for (int left = aRandom.between(1, 3); left > 0; --left) {
            const int size = aRandom.between(1, 4);
            Values indices(4);
            // The last index is drawn as well, which needs kIndexReachesLast and leads to the case
            // without a right neighbour. In a dimension of size 1 it is the only one.
            for (double& index : indices) index = aRandom.between(0, size - 1);
            dimensions.push_back({unsigned(size), indices, aRandom.values(call.fractionType, 4)});
            count *= size;
        }
        table = aRandom.values(call.tableType, count);
    }

    InterpolationCall call;
    Dimensions dimensions;
    Values table;
};

TEST(Interpolation, AgreesWithExactFractionsOnBothRoads)
{
    Random random;
    for (int round = 0; round < 3000; ++round) {
        const auto [call, dimensions, table] =
            RandomInterpolation(random, [&](int aLongest) { return random.word(aLongest); });
        ExactInterpolation exactly = {call, table, dimensions};
        // The model runs once, before the calls, so its count serves both roads. Each road gets a
        // new block and starts counting from zero.
        const Values expected = exactly.all();
        for (const bool isGeneral : {false, true}) {
            CastBlock block;
            block.client->getFxpLogs()->logMode = isGeneral;
            ASSERT_EQ(call.run(table, dimensions, &block).values, expected) << "round " << round << ", " << isGeneral;
            const auto [wraps, saturations] = block.heard();
            ASSERT_EQ(wraps + saturations, exactly.events) << "round " << round << ", " << isGeneral;
        }
    }
}

TEST(Interpolation, PlainAndGeneralRoadAgreeWhereDoublesAndWordsMix)
{
    Random random;
    for (int round = 0; round < 6000; ++round) {
        // Even rounds make about half of the types doubles, odd rounds about one in twelve, so
        // both mostly mixed and mostly fixed-point computations occur.
        const int rarity = round % 2 == 0 ? 2 : 12;
        auto [call, dimensions, table] = RandomInterpolation(
            random, [&](int aLongest) { return random.oneIn(rarity) ? kDoubleType : random.word(aLongest); });
        if (isDoubleMode(call.intermediate->logging)) call.intermediate->stored = kDoubleType;
        if (random.oneIn(2)) call.fractionType = kDoubleType;
        random.spoil(table, dimensions[0].fractions);
        const auto outcome = [&call = call, &table = table, &dimensions = dimensions](bool aIsGeneral) {
            CastBlock block;
            block.client->getFxpLogs()->logMode = aIsGeneral;
            // NaN is unequal to itself and would fail the comparison even where the roads agree.
            const Values values = withoutNaN(call.run(table, dimensions, &block).values);
            return std::pair(values, block.heard());
        };
        ASSERT_EQ(outcome(false), outcome(true)) << "round " << round;
    }
}

// The table 0, 1 turns the result into the fraction itself, as its work type holds it. The options
// of the call are random while the expected cast uses floor and wrap, so the test shows that this
// cast ignores the options: events are wraps, and saturations stay 0.
TEST(Interpolation, CastsFractionsIntoTheirWorkTypeWithFloorAndWrap)
{
    Random random;
    for (int round = 0; round < 1000; ++round) {
        const fxpDataTypeProp type = random.oneIn(3) ? kDoubleType : random.word(33), work = random.word(33);
        const Values fractions = random.values(type, 6);
        const InterpolationCall wrapping = {.choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2}};
        const Dimensions dimensions = {{2, {0}, fractions}};
        // Only fit and round are used here, so the fractions merely fill the place of the table.
        ExactInterpolation exactly = {wrapping, fractions, dimensions};
        Values expected;
        for (const double fraction : fractions)
            expected.push_back(std::ldexp(double(exactly.fit(exactly.round(exact(fraction), work), work)), -kFinest));

        CastBlock block;
        const InterpolationCall call = {.fractionType = type, .fractionWork = work, .choices = random.choices()};
        ASSERT_EQ(call.run({0, 1}, dimensions, &block).values, expected) << "round " << round;
        ASSERT_EQ(block.heard(), std::pair(exactly.events, 0U)) << "round " << round;
    }
}

} // namespace
