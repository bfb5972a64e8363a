/*
 * Measures how long type rules need to derive an output or accumulator type for sums, products and
 * an accumulator. Each benchmark builds its rule object and client once, outside the timed part,
 * and gives `measureRule` a closure that sets up a question and returns the answer. The product
 * benchmark writes its inputs into a block that the rule object was built with, while the sum
 * benchmarks write to the rule object itself. The shortest call goes into the counters, beside its
 * share of a limit where there is one.
 */
#include "bestTime.h"
#include "ownNames.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleFullPrecisionFactory.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/legacySumRules.h>
#include <ktvarnex/client/clients.h>
#include <ktvarnex/type_basic/dataType.h>

#include <benchmark/benchmark.h>

// One call of a rule on inputs with their full ranges, for the host's hardware. The inputs are set anew for each call,
// so the time includes that of their ranges.

using namespace DatatypeRules;

namespace {

struct Product final : ProductRuleAttributes {
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override { return common; }
    boost::tribool getNeedsReorder() const override { return false; }
    unsigned long getCompositeWidth() const override { return 1; }
    bool isMatrixMultiply() const override { return false; }

    // The getter returns a copy of the pointer, not of the object, so inputs set here reach every
    // holder of the block.
    std::shared_ptr<CommonAttributes_SetterBase> common = std::make_shared<CommonAttributes_SetterDefaultImpl>();
};

/// Reports the best time of a call, and its ratio to the limit unless that is 0.
template <class Call> void measureRule(benchmark::State& aState, double aLimitInMicroseconds, Call const& aCall)
{
    // One step for each run, so the best time is that of a whole call.
    BestTime time(1);
    for (auto _ : aState) time.measure([&] { benchmark::DoNotOptimize(aCall()); });
    aState.counters["best_ns"] = time.nanoseconds();
    // The limit is converted to nanoseconds: 5,000 ns against a limit of 20 gives 5,000 / 20,000 =
    // 0.25, and a value above 1 means too slow.
    if (aLimitInMicroseconds != 0) aState.counters["of_limit"] = time.nanoseconds() / (1000 * aLimitInMicroseconds);
}

void ruleOfSum(benchmark::State& aState)
{
    SumRuleInterface sum;
    sum.setClient(&FxpClientCalvaneHost::getInstance());
    sum.setRule(SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
    measureRule(aState, 20, [&] {
        for (const unsigned long index : {0, 1})
            sum.addInput(index, 2, makeFixedPoint(true, 16), FXP_SIGN_PLUS, {1}, false, false);
        // Removes the type that the previous call left, so each run starts from the same state.
        sum.setOutputType({});
        sum.computeOutputType();
        return sum.getOutputType();
    });
}

// The first input always multiplies and `aSecond` is the operator of the second, so `DIVIDE` turns
// the product into a quotient.
void ruleOfProduct(benchmark::State& aState, fxpDataTypeProp const& aType, MulDivOperator aSecond, bool aIsComplex,
                   double aLimitInMicroseconds)
{
    const auto block = std::make_shared<Product>();
    block->common->setClient(&FxpClientCalvaneHost::getInstance());
    const ProductRuleInterface product(block,
                                       ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
    measureRule(aState, aLimitInMicroseconds, [&] {
        block->common->setInput(2, 0, {aType, MulDivOperator::MULTIPLY, {1}, aIsComplex, false, {}});
        block->common->setInput(2, 1, {aType, aSecond, {1}, aIsComplex, false, {}});
        return product.getOutputType();
    });
}

// The input is added before the timed part here, so the time is that of the accumulator's type
// alone. The limit of 0 leaves out `of_limit`.
void ruleOfSumBlockAccumulator(benchmark::State& aState)
{
    SumRuleInterface sum;
    sum.setClient(&FxpClientCalvaneHost::getInstance());
    sum.setRule(SumRuleLegacySumBlock::getInstance());
    sum.setOperationChoices(fxpOperationChoices{FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 0});
    sum.addInput(0, 1, makeFixedPoint(true, 16), FXP_SIGN_PLUS, {1'000'000}, false, false);
    measureRule(aState, 0, [&] {
        sum.setOutputType({});
        sum.setAccumulatorType({});
        sum.computeAccumulatorType();
        return sum.getAccumulatorType().value();
    });
}

} // namespace

BENCHMARK(ruleOfSum);
BENCHMARK_CAPTURE(ruleOfProduct, s16, makeFixedPoint(true, 16), MulDivOperator::MULTIPLY, false, 20);
BENCHMARK_CAPTURE(ruleOfProduct, u100, makeFixedPoint(false, 100), MulDivOperator::MULTIPLY, false, 50);
BENCHMARK_CAPTURE(ruleOfProduct, complexQuotient, makeFixedPoint(true, 16), MulDivOperator::DIVIDE, true, 1000);
// The unit changes only the time column; `best_ns` stays in nanoseconds.
BENCHMARK(ruleOfSumBlockAccumulator)->Unit(benchmark::kMillisecond);
