#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>

#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/byteArrays.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "ownNames.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <memory>
#include <numeric>
#include <tuple>

namespace {

using Lengths = std::vector<std::uint64_t>;

const fxpDataTypeProp kIn = makeFixedPoint(true, 8, -1), kOut = makeFixedPoint(true, 6);

/// A block that ignores failed checks and logs values.
struct LoggingBlock : LenientBlock {
    LoggingBlock() { fxpLogStruct_Init(this, 0, false); }
    /// Summarizes the log: event counts, extremes and the number of logged values.
    auto heard() const
    {
        fxpLogStruct_tag const& log = *getFxpClientProp()->getFxpLogs();
        unsigned values = log.zeros;
        for (FxpHistogramBin const& bin : log.histogram) values += bin.positive + bin.other;
        return std::tuple(unsigned(log.overflows), unsigned(log.saturations), log.minimum, log.maximum, values);
    }
};

/// Computes the reference sums with the scalar operations, for the real or the imaginary parts.
class SingleSum {
public:
    SingleSum(LoggingBlock& aBlock, fxpOperationChoices const& aChoices, bool aIsSubtracted)
        : fBlock(aBlock), fRounding(int(aChoices.rounding)), fOverflow(int(aChoices.overflow)),
          fAccumulate(aIsSubtracted ? fhpFsoAccumNeg : fhpFsoAccumPos)
    {
    }
    fxpScalarOversized cast(std::int8_t aPart)
    {
        fxpScalarOversized value;
        fhpReformatThin2Fat(&value, &kIn, &aPart);
        fhpFsoConvertFat2Fat(&fBlock, &value, &kOut, value, &kIn, fRounding, fOverflow);
        return log(value);
    }
    void add(std::int8_t& aTotal, fxpScalarOversized const& aValue)
    {
        fxpScalarOversized total;
        fhpReformatThin2Fat(&total, &kOut, &aTotal);
        fAccumulate(&fBlock, &total, &kOut, aValue, &kOut, fRounding, fOverflow);
        store(aTotal, log(total));
    }
    static void store(std::int8_t& aTotal, fxpScalarOversized const& aValue)
    {
        fhpReformatFat2Thin(&aTotal, &aValue, &kOut);
    }
    fxpScalarOversized log(fxpScalarOversized aValue)
    {
        fxpLogUpdateMinMax(&fBlock, &aValue, &kOut);
        return aValue;
    }

private:
    LoggingBlock& fBlock;
    const int fRounding, fOverflow;
    decltype(&fhpFsoAccumPos) fAccumulate;
};

/// Returns, for each output element, the indices of its input elements in order.
std::vector<std::vector<std::size_t>> slicesOf(Lengths const& aLengths, int aDimension, bool aIsRowMajor)
{
    std::map<Lengths, std::vector<std::size_t>> slices, rows;
    const std::size_t count = std::accumulate(aLengths.begin(), aLengths.end(), std::size_t{1}, std::multiplies<>());
    for (std::size_t element = 0; element < count; ++element) {
        Lengths subscripts;
        for (std::size_t rest = element; const std::uint64_t length : aLengths) {
            subscripts.push_back(rest % length);
            rest /= length;
        }
        rows[subscripts].push_back(element);
        if (aDimension < 0)
            subscripts.clear();
        else
            subscripts[std::size_t(aDimension)] = 0;
        slices[{subscripts.rbegin(), subscripts.rend()}].push_back(element);
    }
    std::vector<std::vector<std::size_t>> result;
    for (auto const& [subscripts, elements] : slices) result.push_back(elements);
    if (aDimension < 0 && aIsRowMajor) {
        result[0].clear();
        for (auto const& [subscripts, elements] : rows) result[0].push_back(elements[0]);
    }
    return result;
}

struct Collapse {
    decltype(&fxpSumPosCollapse) run;
    bool isSubtracted, startsAnew;
};
constexpr Collapse kCollapses[] = {
    {fxpSumPosCollapse, false, true}, {fxpAccumPosCollapse, false, false}, {fxpAccumNegCollapse, true, false}};

/// Compares one collapse with the scalar operations, and checks that nothing is written beside the output.
void checkCollapse(Collapse const& aCollapse, Lengths const& aLengths, int aDimension, int aTooMany, int aFlags,
                   fxpOperationChoices const& aChoices)
{
    const bool isInComplex = aFlags & 1, isOutComplex = aFlags & 2, isScattered = aFlags & 4, isRowMajor = aFlags & 8,
               isExpanded = aFlags & 16;
    const std::size_t inSize = isInComplex ? 2 : 1, outSize = isOutComplex ? 2 : 1;
    const bool inRows = isRowMajor && !isScattered && aCollapse.startsAnew;
    const auto slices = slicesOf(aLengths, aDimension, inRows);
    const std::size_t inCount = std::accumulate(aLengths.begin(), aLengths.end(), inSize, std::multiplies<>());
    const Bytes parts = randomParts(isExpanded ? inSize : inCount, -128, 127);
    Bytes expected = randomParts((slices.size() + std::size_t(aTooMany)) * outSize, -32, 31);

    const ByteInput input(kIn, aLengths, parts, isInComplex, isScattered);
    ByteOutput output(kOut, expected, isOutComplex);
    output.array.isRowMajor = isRowMajor;
    LoggingBlock block, singleBlock;
    EXPECT_EQ(aCollapse.run(&block, output.data(), &output.array, input.data(), &input.array, aDimension, &aChoices),
              nullptr);

    SingleSum sum(singleBlock, aChoices, aCollapse.isSubtracted);
    for (std::size_t slice = 0; slice < std::min(slices.size(), expected.size() / outSize); ++slice) {
        std::int8_t dropped = 0;
        std::int8_t* const totals[] = {&expected[slice * outSize],
                                       isOutComplex ? &expected[slice * outSize + 1] : &dropped};
        if (aCollapse.startsAnew && isOutComplex && !isInComplex) SingleSum::store(*totals[1], sum.log({}));
        for (std::size_t const& element : slices[slice])
            for (std::size_t part = 0; part < inSize; ++part) {
                const fxpScalarOversized value = sum.cast(parts[isExpanded ? part : element * inSize + part]);
                if (aCollapse.startsAnew && &element == slices[slice].data())
                    SingleSum::store(*totals[part], value);
                else
                    sum.add(*totals[part], value);
            }
    }
    EXPECT_EQ(output.parts(), expected);
    EXPECT_EQ(block.heard(), singleBlock.heard());
}

TEST(SumCollapse, AgreesWithSingleValuesAlongEveryDimension)
{
    for (Lengths const& lengths : {Lengths{2, 3}, Lengths{3, 1, 2}, Lengths{4}, Lengths{2, 2, 2}})
        for (int dimension = -1; dimension < int(lengths.size()); ++dimension)
            for (const int tooMany : {-1, 0, 1})
                for (int flags = 0; flags < 32; ++flags)
                    for (Collapse const& collapse : kCollapses)
                        for (const auto overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE}) {
                            checkCollapse(collapse, lengths, dimension, tooMany, flags, {FXP_ROUND_CEIL, overflow, 2});
                            ASSERT_FALSE(testing::Test::HasFailure())
                                << testing::PrintToString(lengths) << " along " << dimension << " into " << tooMany
                                << " too many, flags " << flags << ", operation " << &collapse - kCollapses
                                << ", overflow " << overflow;
                        }
}

TEST(SumCollapse, TakesInputsWithoutElements)
{
    struct {
        Lengths lengths;
        int dimension;
        Bytes sums, accumulated; ///< the output starts as 5
    } const rows[] = {{{2, 0}, 1, {0, 0}, {5, 5}},
                      {{2, 0}, 0, {5, 5}, {5, 5}},
                      {{0}, -1, {0}, {5}},
                      {{0, 3}, 0, {0, 0, 0}, {5, 5, 5}}};
    for (auto const& [lengths, dimension, sums, accumulated] : rows)
        for (auto const& [run, isSubtracted, startsAnew] : kCollapses) {
            const ByteInput input(kIn, lengths, {});
            ByteOutput output(kOut, Bytes(sums.size(), 5));
            EXPECT_EQ(run(nullptr, output.data(), &output.array, input.data(), &input.array, dimension, &kNearest),
                      nullptr);
            EXPECT_EQ(output.parts(), startsAnew ? sums : accumulated)
                << testing::PrintToString(lengths) << " along " << dimension;
        }
}

TEST(SumArrays, AccumulateLikeSingleValues)
{
    constexpr fxpOperationChoices choices = {FXP_ROUND_CEIL, FXP_OVERFLOW_SATURATE, 2};
    for (const std::size_t inCount : {0, 1, 2, 3, 4})
        for (int flags = 0; flags < 32; ++flags) {
            const bool isInComplex = flags & 1, isOutComplex = flags & 2, isScattered = flags & 4,
                       isSubtracted = flags & 8, isOne = flags & 16;
            if (isOne && (inCount != 1 || isScattered)) continue;
            SCOPED_TRACE(testing::Message() << inCount << " elements, flags " << flags);
            const std::size_t inSize = isInComplex ? 2 : 1, outSize = isOutComplex ? 2 : 1;
            const Bytes parts = randomParts(inCount * inSize, -128, 127);
            Bytes expected = randomParts(3 * outSize, -32, 31);
            const ByteInput input(kIn, {inCount}, parts, isInComplex, isScattered);
            ByteOutput output(kOut, expected, isOutComplex);
            LoggingBlock block, singleBlock;
            const auto run =
                isOne ? (isSubtracted ? fxpScAccumNeg : fxpScAccumPos) : (isSubtracted ? fxpAccumNeg : fxpAccumPos);
            EXPECT_EQ(run(&block, output.data(), &output.array, input.data(), &input.array, &choices), nullptr);

            SingleSum sum(singleBlock, choices, isSubtracted);
            fxpScalarOversized value[2] = {};
            for (std::size_t element = 0; element < (isOne ? 1 : 3); ++element)
                for (std::size_t part = 0; part < inSize; ++part) {
                    if (element < inCount) value[part] = sum.cast(parts[element * inSize + part]);
                    if (part < outSize) sum.add(expected[element * outSize + part], value[part]);
                }
            EXPECT_EQ(output.parts(), expected);
            EXPECT_EQ(block.heard(), singleBlock.heard());
        }
}

TEST(SumArrays, TellOfFailedChecksInOrder)
{
    const std::string outBias = "_notyetconfiguredhandleoutputsnonzerobias",
                      inBias = "_notyetconfiguredhandleinputsnonzerobias",
                      complexity = "_outputbecomplexifinputcomplex", size = "_nonscalarinputbethesamesizeasoutput";
    const auto biased = makeFixedPoint(true, 8, 0, 1.0, 1.0);
    const auto elementwise = [&](auto aRun) {
        return [=](fxpBlockProperties* aBlock, ByteOutput& aOut, ByteInput const& aIn) {
            return aRun(aBlock, aOut.data(), &aOut.array, aIn.data(), &aIn.array, &kNearest);
        };
    };
    const auto whole = [&](auto aRun) {
        return [=](fxpBlockProperties* aBlock, ByteOutput& aOut, ByteInput const& aIn) {
            return aRun(aBlock, aOut.data(), &aOut.array, aIn.data(), &aIn.array, -1, &kNearest);
        };
    };
    struct {
        char const* name;
        std::function<tssvDiagnosticImpl*(fxpBlockProperties*, ByteOutput&, ByteInput const&)> run;
        std::vector<std::string> checks;
    } const rows[] = {
        {"fxpAccumPos", elementwise(fxpAccumPos), {outBias, complexity, size}},
        {"fxpAccumNeg", elementwise(fxpAccumNeg), {outBias, complexity, size}},
        {"fxpAccumPos", elementwise(fxpScAccumPos), {outBias, complexity}},
        {"fxpAccumNeg", elementwise(fxpScAccumNeg), {outBias, complexity}},
        {"fxpSumPosCollapse", whole(fxpSumPosCollapse), {outBias, inBias, complexity}},
        {"fxpAccumPosCollapse", whole(fxpAccumPosCollapse), {outBias, inBias, complexity}},
        {"fxpAccumNegCollapse", whole(fxpAccumNegCollapse), {outBias, inBias, complexity}},
    };
    const ByteInput input(biased, {2}, {1, 2, 3, 4}, true);
    for (auto const& [name, run, checks] : rows) {
        std::vector<std::string> expected, ids;
        if (std::string(name).ends_with("Collapse")) expected.emplace_back("fxpSumPosCollapse_outputbescalar");
        for (std::string const& check : checks) expected.push_back(name + check);

        LoggingBlock lenient;
        TestBlock strict;
        ByteOutput output(biased, {55, 55, 55}), untouched = output;
        const DiagnosticRecorder recorder;
        EXPECT_EQ(run(&lenient, output, input), nullptr);
        for (resource_core::BaseMsgID const& message : recorder.messages()) ids.push_back(message.fId);
        EXPECT_EQ(ids, expected);
        EXPECT_NE(output.parts(), untouched.parts()) << "goes on";

        const Diagnostic diagnostic(run(&strict, untouched, input));
        ASSERT_NE(diagnostic, nullptr);
        EXPECT_EQ(diagnostic->fMessage.fId, expected.front());
        EXPECT_EQ(untouched.parts(), Bytes({55, 55, 55}));
    }
}

TEST(SumArrays, StopBeforeTheElementThatTheClientMinds)
{
    const ByteInput rising(kOut, {2, 3}, {1, 2, 20, 20, 3, 4}), three(kOut, {3}, {1, 20, 1});
    for (const bool holds : {false, true}) {
        const auto check = [&](auto const& aRun, Bytes const& aExpected) {
            fxpBlockProperties block;
            block.setFxpClientProp(new StoppingClient(holds));
            ByteOutput output(kOut, {15, 15, 15});
            const Diagnostic diagnostic(aRun(&block, output));
            EXPECT_EQ(diagnostic == nullptr, holds);
            EXPECT_EQ(output.parts(), aExpected);
            EXPECT_EQ(block.getFxpClientProp()->getFxpLogs()->saturations, 1u);
        };
        check(
            [&](fxpBlockProperties* aBlock, ByteOutput& aOut) {
                return fxpAccumPos(aBlock, aOut.data(), &aOut.array, three.data(), &three.array, &kNearest);
            },
            {16, 15, 15});
        check(
            [&](fxpBlockProperties* aBlock, ByteOutput& aOut) {
                return fxpSumPosCollapse(aBlock, aOut.data(), &aOut.array, rising.data(), &rising.array, 0, &kNearest);
            },
            {3, 15, 15});
        check(
            [&](fxpBlockProperties* aBlock, ByteOutput& aOut) {
                return fxpAccumPosCollapse(aBlock, aOut.data(), &aOut.array, rising.data(), &rising.array, 0,
                                           &kNearest);
            },
            {18, 15, 15});
    }
}

} // namespace
