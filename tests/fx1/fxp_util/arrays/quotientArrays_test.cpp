#include <ktvarnex/fx1/fxp_util/arrays/quotientArrays.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"
#include "fx1/fxp_util/valueArray.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>
#include <memory>

namespace {

using Values = std::vector<double>;

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8);

constexpr fxpDataTypeProp kTypes[] = {
    kInt8,
    makeFixedPoint(false, 8, -3),
    makeFixedPoint(true, 40, -20),
    makeFixedPoint(true, 16, -4, 1.25),
    makeFixedPoint(true, 16, -4, 1.0, 0.5),
    kHalfType,
    kSingleType,
    kDoubleType,
};

/// Calls `aTest` for each combination of output, dividend and divisor type, rounding mode and overflow mode.
template <class Test> void forAllTypesAndModes(Test const& aTest)
{
    for (fxpDataTypeProp const& out : kTypes)
        for (fxpDataTypeProp const& first : kTypes)
            for (fxpDataTypeProp const& second : kTypes)
                for (std::uint32_t mode = 0; mode < 14; ++mode) {
                    const fxpOperationChoices choices = {fxpModeRounding(mode / 2), fxpModeOverflow(mode % 2), 2};
                    SCOPED_TRACE(textOf(first) + " / " + textOf(second) + " into " + textOf(out) + ", mode " +
                                 std::to_string(mode));
                    aTest(out, first, second, choices);
                    if (testing::Test::HasFailure()) return;
                }
}

TEST(QuotientArrays, ElementsAreWhatTheSingleValuesGive)
{
    const Values dividends = {0.0, 7.0, -7.0, 100.0, -128.0, 5.0}, divisors = {0.0, 2.0, 3.0, 0.25, -1.0, 0.0};
    TestBlock block, plainBlock;
    forAllTypesAndModes([&](fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aFirstType,
                            fxpDataTypeProp const& aSecondType, fxpOperationChoices const& aChoices) {
        for (int expanded = 0; expanded < 3; ++expanded) {
            ValueArray first(aFirstType, expanded == 1 ? Values{-7.0} : dividends);
            ValueArray second(aSecondType, expanded == 2 ? Values{-3.0} : divisors);
            ValueArray out(aOutType, Values(dividends.size()));
            if (expanded == 0) {
                first.scatter();
                second.scatter();
            }
            ASSERT_EQ(fxpDivide(&block, out.data(), &out.fTag, first.data(), &first.fTag, second.data(), &second.fTag,
                                &aChoices),
                      nullptr);
            for (std::size_t index = 0; index < dividends.size(); ++index) {
                fxpScalarOversized expected = {};
                fhpFsoDivide(&plainBlock, &expected, &aOutType, first.fat(expanded == 1 ? 0 : index), &aFirstType,
                             second.fat(expanded == 2 ? 0 : index), &aSecondType, int(aChoices.rounding),
                             int(aChoices.overflow));
                ASSERT_EQ(loadBits(out.fat(index)), loadBits(expected)) << "element " << index;
            }
            ASSERT_EQ(takeEventCounts(block), takeEventCounts(plainBlock));
        }
    });
}

TEST(QuotientArrays, ReciprocalsAndChainsAreWhatTheSingleValuesGive)
{
    // The input is 2 x 3 x 2. The rows give the elements that make up an output element, and their spacing.
    struct {
        int dimension;
        std::size_t length, spacing;
        std::vector<std::size_t> starts;
    } const cases[] = {
        {0, 2, 1, {0, 2, 4, 6, 8, 10}},
        {1, 3, 2, {0, 1, 6, 7}},
        {2, 2, 6, {0, 1, 2, 3, 4, 5}},
        {-1, 12, 1, {0}},
    };
    const Values values = {0.0, 0.25, 1.0, 0.375, -0.5, 2.0, 3.0, -1.0, 0.125, 1.5, 0.5, 1.0};
    TestBlock block, plainBlock;
    for (fxpDataTypeProp const& outType : kTypes)
        for (fxpDataTypeProp const& inType : kTypes) {
            SCOPED_TRACE(textOf(inType) + " into " + textOf(outType));
            ValueArray in(inType, values), reciprocals(outType, Values(values.size()));
            ASSERT_EQ(fxpReciprocal(&block, reciprocals.data(), &reciprocals.fTag, in.data(), &in.fTag, &kNearest),
                      nullptr);
            const auto invertPlainly = [&](std::size_t aIndex) {
                fxpScalarOversized result = {};
                fhpFsoReciprocal(&plainBlock, &result, &outType, in.fat(aIndex), &inType, FXP_ROUND_NEAR,
                                 FXP_OVERFLOW_SATURATE);
                return result;
            };
            for (std::size_t index = 0; index < values.size(); ++index)
                ASSERT_EQ(loadBits(reciprocals.fat(index)), loadBits(invertPlainly(index))) << "element " << index;
            ASSERT_EQ(takeEventCounts(block), takeEventCounts(plainBlock));

            in.setShape({2, 3, 2});
            for (auto const& [dimension, length, spacing, starts] : cases) {
                ValueArray out(outType, Values(starts.size()));
                out.fTag.isRowMajor = 1; // of no effect here
                ASSERT_EQ(fxpDivideCollapse(&block, out.data(), &out.fTag, in.data(), &in.fTag, dimension, &kNearest),
                          nullptr);
                for (std::size_t index = 0; index < starts.size(); ++index) {
                    fxpScalarOversized total = invertPlainly(starts[index]);
                    for (std::size_t step = 1; step < length; ++step)
                        fhpFsoDivide(&plainBlock, &total, &outType, total, &outType,
                                     in.fat(starts[index] + step * spacing), &inType, FXP_ROUND_NEAR,
                                     FXP_OVERFLOW_SATURATE);
                    ASSERT_EQ(loadBits(out.fat(index)), loadBits(total))
                        << "dimension " << dimension << ", element " << index;
                }
                ASSERT_EQ(takeEventCounts(block), takeEventCounts(plainBlock));
            }
        }
}

TEST(QuotientArrays, AComplexDividendKeepsItsDirection)
{
    constexpr fxpDataTypeProp kQuarters = makeFixedPoint(true, 8, -2);
    struct {
        fxpDataTypeProp type;
        double real, imaginary, divisor;
        Values expected;
        std::array<std::uint32_t, 3> heard;
    } const cases[] = {
        {kDoubleType, 0.0, 4.0, 2.0, {0.0, 2.0}, {}},
        {kDoubleType, 3.0, 0.0, 2.0, {1.5, 0.0}, {}},
        {kDoubleType, 0.0, -4.0, 0.0, {0.0, -kInfinity}, {0, 0, 1}},
        {kDoubleType, 3.0, 0.0, 0.0, {kInfinity, 0.0}, {0, 0, 1}},
        {kSingleType, 1.0, 2.0, 3.0, {1.0f / 3.0f, 2.0f / 3.0f}, {}},
        {kHalfType, 1.0, -2.0, 3.0, {0x1.554p-2, -0x1.554p-1}, {}},
        {kQuarters, 1.0, -5.0, 2.0, {0.5, -2.5}, {}},
        {kQuarters, 0.0, -5.0, 0.0, {31.75, -32.0}, {0, 0, 2}}, // each part is divided separately
    };
    TestBlock block;
    for (auto const& [type, real, imaginary, divisor, expected, reports] : cases) {
        SCOPED_TRACE(testing::Message() << real << " + " << imaginary << "i by " << divisor << ", " << textOf(type));
        ValueArray first(type, {real, imaginary}, true), second(type, {divisor}), out(type, Values(4), true);
        EXPECT_EQ(
            fxpDivide(&block, out.data(), &out.fTag, first.data(), &first.fTag, second.data(), &second.fTag, &kNearest),
            nullptr);
        EXPECT_EQ(out.values(), Values({expected[0], expected[1], expected[0], expected[1]}));
        auto twice = reports;
        for (std::uint32_t& count : twice) count *= 2;
        EXPECT_EQ(takeEventCounts(block), twice);
    }

    // 3 tenths less 0.3 is a zero, although it isn't one as a double.
    ValueArray first(kDoubleType, {0.0, 4.0}, true), second(makeFixedPoint(true, 8, -4, 1.6, -0.3), {0.0});
    ValueArray out(kDoubleType, {9.0, 9.0}, true);
    EXPECT_EQ(
        fxpDivide(&block, out.data(), &out.fTag, first.data(), &first.fTag, second.data(), &second.fTag, &kNearest),
        nullptr);
    EXPECT_EQ(out.values(), Values({0.0, kInfinity}));
    EXPECT_EQ(takeEventCounts(block), (std::array<std::uint32_t, 3>{0, 0, 1}));
}

TEST(QuotientArrays, ARealInputLeavesTheImaginaryPartNearZero)
{
    constexpr fxpDataTypeProp kBiased = makeFixedPoint(false, 8, -2, 1.0, 0.5); // can't represent 0
    ValueArray in(kDoubleType, {2.0, 0.5}), one(kDoubleType, {1.0}), out(kBiased, Values(4, 9.0), true);
    in.setShape({1, 2});
    const auto expectQuotients = [&](tssvDiagnosticImpl* aDiagnostic) {
        EXPECT_EQ(aDiagnostic, nullptr);
        EXPECT_EQ(out.values(), Values({0.5, 0.5, 2.0, 0.5}));
    };
    expectQuotients(fxpDivide(nullptr, out.data(), &out.fTag, one.data(), &one.fTag, in.data(), &in.fTag, &kNearest));
    expectQuotients(fxpReciprocal(nullptr, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest));
    expectQuotients(fxpDivideCollapse(nullptr, out.data(), &out.fTag, in.data(), &in.fTag, 0, &kNearest));
}

using Ids = std::vector<std::string>;

Ids idsOf(DiagnosticRecorder const& aRecorder)
{
    Ids ids;
    for (resource_core::BaseMsgID const& message : aRecorder.messages()) ids.push_back(message.fId);
    return ids;
}

TEST(QuotientArrays, MismatchedArgumentsAreErrorsThatStayInTheirBuffers)
{
    const auto divide = [](fxpBlockProperties* aBlock, ValueArray& aOut, ValueArray& aFirst, ValueArray& aSecond) {
        return fxpDivide(aBlock, aOut.data(), &aOut.fTag, aFirst.data(), &aFirst.fTag, aSecond.data(), &aSecond.fTag,
                         &kNearest);
    };
    const auto invert = [](fxpBlockProperties* aBlock, ValueArray& aOut, ValueArray&, ValueArray& aIn) {
        return fxpReciprocal(aBlock, aOut.data(), &aOut.fTag, aIn.data(), &aIn.fTag, &kNearest);
    };
    const auto collapseAll = [](fxpBlockProperties* aBlock, ValueArray& aOut, ValueArray&, ValueArray& aIn) {
        return fxpDivideCollapse(aBlock, aOut.data(), &aOut.fTag, aIn.data(), &aIn.fTag, -1, &kNearest);
    };
    const auto collapseFirst = [](fxpBlockProperties* aBlock, ValueArray& aOut, ValueArray&, ValueArray& aIn) {
        return fxpDivideCollapse(aBlock, aOut.data(), &aOut.fTag, aIn.data(), &aIn.fTag, 0, &kNearest);
    };
    const std::string size = "_nonscalarinputsbethesamesizeastheoutput", complex = "_inputdenominatorcannotcomplex";
    struct {
        tssvDiagnosticImpl* (*operation)(fxpBlockProperties*, ValueArray&, ValueArray&, ValueArray&);
        Values first, second;
        bool isFirstComplex, isSecondComplex;
        std::size_t outCount; ///< real
        std::vector<std::uint64_t> shape;
        Values expected;
        Ids ids;
    } const cases[] = {
        {divide, {8, 4}, {2, 4, 2}, false, false, 4, {3}, {4, 1, 2, 2}, {"fxpDivide" + size}},
        {divide, {8, 4, 6}, {2}, false, false, 2, {1}, {4, 2}, {"fxpDivide" + size}},
        {divide, {8, 9, 4, 9}, {2}, true, false, 2, {1}, {4, 2}, {"fxpDivide_outputbecomplexifeitherinputcomplex"}},
        {divide,
         {8},
         {2, 9},
         false,
         true,
         1,
         {1},
         {4},
         {"fxpDivide_secondinputdenominatorcannotcomplex", "fxpDivide_outputbecomplexifeitherinputcomplex"}},
        {invert, {}, {1, 0.5}, false, false, 3, {2}, {1, 2, 2}, {"fxpReciprocal" + size}},
        {invert, {}, {1, 9, 0.5, 9}, false, true, 2, {2}, {1, 2}, {"fxpReciprocal" + complex}},
        {collapseAll, {}, {0.5, 0.25}, false, false, 2, {2}, {8, 0}, {"fxpSumPosCollapse_outputbescalar"}},
        {collapseAll, {}, {0.5, 0.25}, false, false, 0, {2}, {}, {"fxpSumPosCollapse_outputbescalar"}},
        {collapseFirst, {}, {1, 0.5, 1, 0.25}, false, false, 1, {2, 2}, {2}, {}}, // too short
        {collapseFirst,
         {},
         {1, 9, 0.5, 9, 1, 9, 0.25, 9},
         false,
         true,
         2,
         {2, 2},
         {2, 4},
         {"fxpDivideCollapse" + complex, "fxpDivideCollapse" + complex}},
    };
    for (std::size_t row = 0; row < std::size(cases); ++row) {
        SCOPED_TRACE(row);
        auto const& [operation, first, second, isFirstComplex, isSecondComplex, outCount, shape, expected, ids] =
            cases[row];
        for (const bool isLenient : {true, false}) {
            TestBlock block;
            if (isLenient) block.setFxpClientProp(new LenientClient);
            ValueArray dividend(kDoubleType, first, isFirstComplex), divisor(kDoubleType, second, isSecondComplex);
            ValueArray out(kInt8, Values(outCount));
            divisor.setShape(shape);
            const DiagnosticRecorder recorder;
            const Diagnostic diagnostic(operation(&block, out, dividend, divisor));
            const bool isStopped = !isLenient && !ids.empty();
            EXPECT_EQ(diagnostic != nullptr, isStopped);
            EXPECT_EQ(idsOf(recorder), isStopped ? Ids{ids[0]} : ids);
            EXPECT_EQ(out.values(), isStopped ? Values(outCount) : expected);
        }
    }
}

TEST(QuotientArrays, AStopLeavesTheRestOfTheOutputAlone)
{
    for (const bool holds : {true, false}) {
        SCOPED_TRACE(holds);
        ValueArray in(kDoubleType, {0.5, 0.001, 0.25}), one(kDoubleType, {1.0}), out(kInt8, {7, 7, 7});
        const auto expectStop = [&](auto const& aOperation) {
            fxpBlockProperties block;
            block.setFxpClientProp(new StoppingClient(holds));
            EXPECT_EQ(Diagnostic(aOperation(&block)) == nullptr, holds);
            EXPECT_EQ(out.values(), Values({2, 7, 7}));
        };
        expectStop([&](fxpBlockProperties* aBlock) {
            return fxpDivide(aBlock, out.data(), &out.fTag, one.data(), &one.fTag, in.data(), &in.fTag, &kNearest);
        });
        expectStop([&](fxpBlockProperties* aBlock) {
            return fxpReciprocal(aBlock, out.data(), &out.fTag, in.data(), &in.fTag, &kNearest);
        });
        in.setShape({1, 3});
        expectStop([&](fxpBlockProperties* aBlock) {
            return fxpDivideCollapse(aBlock, out.data(), &out.fTag, in.data(), &in.fTag, 0, &kNearest);
        });
    }
}

} // namespace
