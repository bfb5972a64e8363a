/*
 * Supplies shared product rules that keep full precision and then limit the word length. Each
 * getter pairs one limiter with one way of scaling a quotient. The rule first makes sure that all
 * input types are known, passes biased inputs to the legacy Product block rule, and otherwise
 * works out the exact type and has it limited and overridden.
 */
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleFullPrecisionFactory.h>

#include "UnifiedDatatypeRules/FullPrecisionUtilities.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>
#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include <algorithm>
#include <utility>

namespace DatatypeRules {

using FullPrecisionUtilities::QuotientScaling;

namespace {

// Both members are const and set on construction, so one instance can serve many callers.
class ProductRuleTSFullPrecision final : public ProductRuleBase {
public:
    ProductRuleTSFullPrecision(std::shared_ptr<WordlengthLimiter> aLimiter, QuotientScaling aScaling)
        : fLimiter(std::move(aLimiter)), fScaling(aScaling)
    {
    }

    // The name follows the scaling alone, so rules that differ only in their limiter share a name.
    std::u16string getName() const override
    {
        return fScaling == QuotientScaling::Net ? u"ProductRuleTSNetScaling" : u"ProductRuleFullPrecision";
    }

    SignalType getOutputType(ProductRuleAttributes const& aAttributes) const override
    {
        using namespace FullPrecisionUtilities;
        const auto common = aAttributes.getCommonAttributes();
        // This must precede the bias test, whose value() throws for an unknown type. Having no
        // inputs also ends here.
        if (!common->allTypesAreKnown()) return {};
        const auto isBiased = [](Signal const& aInput) { return aInput.DataType().value().bias != 0.0; };
        // One biased input is enough, since getProductType must not be given any. On this path
        // neither fLimiter nor fScaling has a say.
        if (std::ranges::any_of(common->getPortProperties(), isBiased))
            return ProductRuleLegacyProductBlock::getInstance()->getOutputType(aAttributes);
        return limitAndOverride(getProductType(aAttributes, fScaling), *fLimiter, common);
    }

private:
    const std::shared_ptr<WordlengthLimiter> fLimiter;
    const QuotientScaling fScaling;
};

// Each pair of template arguments has its own static rule, made on the first call. Later calls
// return the same object and do not ask for the limiter again.
template <auto GetLimiter, QuotientScaling Scaling> std::shared_ptr<ProductRuleBase> sharedProductRule()
{
    static const auto rule = std::make_shared<ProductRuleTSFullPrecision>(GetLimiter(), Scaling);
    return rule;
}

} // namespace

std::shared_ptr<ProductRuleBase> ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited()
{
    return sharedProductRule<getWordlengthLimiter_KeepRange_HWLimited, QuotientScaling::FullPrecision>();
}
std::shared_ptr<ProductRuleBase> ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_InputLimited()
{
    return sharedProductRule<getWordlengthLimiter_KeepRange_InputLimited, QuotientScaling::FullPrecision>();
}
std::shared_ptr<ProductRuleBase> ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepPrecision_InputLimited()
{
    return sharedProductRule<getWordlengthLimiter_KeepPrecision_InputLimited, QuotientScaling::FullPrecision>();
}
std::shared_ptr<ProductRuleBase> ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepPrecision_HWLimited()
{
    // Unlike the other three, this rule scales a quotient by the reciprocal of the divisor's
    // slope.
    return sharedProductRule<getWordlengthLimiter_KeepPrecision_HWLimited, QuotientScaling::Net>();
}

} // namespace DatatypeRules
