/*
 * Adapts the mixed-cast promotion functions to the rule interface, so that code which works with
 * any `FloatingPointPromotionRule` can use them. The scaling constants are taken from the cast
 * once, when the rule is made.
 */
#include <ktvarnex/fx1/fxp_util/scalar/mixedCastRule.h>

#include "dataTypeUtil/promotionSteps.h"
#include "fx1/fxp_util/scalar/floatingCast.h"

namespace DatatypeRules {

namespace {

class MixedCastRule final : public FloatingPointPromotionRule {
public:
    explicit MixedCastRule(CastScaling const& aScaling) : fScaling(aScaling) {}

    FloatPromotion resultForType(VarnexClientInterface const* aClient, fxpDataTypeProp const& aType) const override
    {
        return mixedCastPromotionOf(aClient, aType, fScaling);
    }
    FloatPromotion combineResults(VarnexClientInterface const* aClient, FloatPromotion const& aFirst,
                                  FloatPromotion const& aSecond) const override
    {
        // Combining needs no scaling, because `resultForType` has already applied it to each of
        // the two promotions.
        return combineForMixedCast(aClient, aFirst, aSecond);
    }

private:
    const CastScaling fScaling;
};

} // namespace

std::unique_ptr<FloatingPointPromotionRule>
makeFloatingPointPromotionMixedCastRule(CastMixFloatFixptRealization const& aCast)
{
    return std::make_unique<MixedCastRule>(castScalingOf(aCast));
}

} // namespace DatatypeRules
