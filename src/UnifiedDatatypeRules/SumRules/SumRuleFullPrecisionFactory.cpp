/*
 * Provides sum rules that derive the exact type of a sum from its inputs and then shorten it to a
 * word length limit. One rule class does the work, and the four factory methods differ only in the
 * limiter they pass to it. The accumulator takes the output's type, so computing it first makes
 * sure that the output has been computed.
 */
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>

#include "UnifiedDatatypeRules/FullPrecisionUtilities.h"

#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include <utility>

namespace DatatypeRules {

namespace {

class SumRuleTSFullPrecision final : public SumRuleBase {
public:
    explicit SumRuleTSFullPrecision(std::shared_ptr<WordlengthLimiter> aLimiter) : fLimiter(std::move(aLimiter)) {}

    std::u16string getName() const override { return u"SumRuleFullPrecision"; }

    void computeOutputType(SumRuleInterface* aSum) override
    {
        using namespace FullPrecisionUtilities;
        // A known output is kept, and with an unknown input nothing is stored, so the call can be
        // repeated once the types are there.
        if (aSum->isOutputTypeKnown() || !aSum->inputTypesAreKnown()) return;
        const auto attributes = aSum->getCommonAttributes();
        const SigTypeAndRange exact = getFullPrecisionType_Sum(*attributes, aSum->getNumberOfAddends());
        aSum->setOutputType(limitAndOverride(exact, *fLimiter, attributes));
    }

    void computeAccumulatorType(SumRuleInterface* aSum) override
    {
        if (aSum->isAccumulatorTypeKnown() || !aSum->inputTypesAreKnown()) return;
        // Returns at once if the output is known, so the accumulator also follows an output type
        // that was set by other means.
        computeOutputType(aSum);
        aSum->setAccumulatorType(aSum->getOutputType());
    }

private:
    const std::shared_ptr<WordlengthLimiter> fLimiter;
};

// The getter is a template argument, so each one has its own static rule, built once on the first
// call. Callers share it, which works because the rule holds nothing but a constant pointer to its
// limiter.
template <auto GetLimiter> std::shared_ptr<SumRuleBase> sharedSumRule()
{
    static const auto rule = std::make_shared<SumRuleTSFullPrecision>(GetLimiter());
    return rule;
}

} // namespace

std::shared_ptr<SumRuleBase> SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited()
{
    return sharedSumRule<getWordlengthLimiter_KeepRange_HWLimited>();
}
std::shared_ptr<SumRuleBase> SumRuleFullPrecisionFactory::getTSFullPrecision_KeepPrecision_HWLimited()
{
    return sharedSumRule<getWordlengthLimiter_KeepPrecision_HWLimited>();
}
std::shared_ptr<SumRuleBase> SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_InputLimited()
{
    return sharedSumRule<getWordlengthLimiter_KeepRange_InputLimited>();
}
std::shared_ptr<SumRuleBase> SumRuleFullPrecisionFactory::getTSFullPrecision_KeepPrecision_InputLimited()
{
    return sharedSumRule<getWordlengthLimiter_KeepPrecision_InputLimited>();
}

} // namespace DatatypeRules
