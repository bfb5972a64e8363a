/*
 * Folds the one or two steps of a fixed-point plan into a single multiply, add and shift on stored
 * integers. Constants grow in `Integer` and are narrowed once their bound is checked. Fitting
 * results to the output type is left to the map's users.
 */
#include "fx1/fxp_util/loops/CastMap.h"

#include "ownNames.h"

#include <algorithm>
#include <cstdlib>

std::optional<CastMap> CastMap::of(CastPlan const& aPlan)
{
    if (aPlan.fRoad != CastPlan::Road::fixedPoint) return {};
    const auto last = aPlan.fLast->plainForm();
    if (!last || std::abs(last->up) > kMostBits) return {};
    Integer factor = last->factor, bias = 0;
    if (aPlan.fFirst) {
        // Two steps are one when the first one holds every input exactly.
        const auto first = aPlan.fFirst->plainForm();
        if (!first || first->up < 0 || first->up > kMostBits) return {};
        const Integer exact = first->factor << first->up;
        // The step is linear, so testing both ends covers all inputs.
        for (Integer const& limit : {mpr::minStored<Integer>(aPlan.fInType), mpr::maxStored<Integer>(aPlan.fInType)}) {
            const Integer between = limit * exact + first->bias;
            if (mpr::fit(between, aPlan.fFirst->outType(), FXP_OVERFLOW_WRAP).event != mpr::Event::none) return {};
        }
        // Needs `factor` before the next line changes it: 2x + 3, then times 5, gives 10x + 15.
        bias = first->bias * factor;
        factor = factor * exact;
    }
    CastMap cast;
    cast.map.setRounding(int(std::max<std::int64_t>(-last->up, 0)), last->rounding);
    const std::int64_t up = std::max<std::int64_t>(last->up, 0);
    factor = factor << up;
    bias = bias << up;
    // The output bias joins after rounding is chosen, so ties and signs depend on the product
    // alone; bias 3 with drop 4 adds 48.
    const Integer add = cast.map.add + (last->bias << cast.map.drop);
    const Integer slack = std::max(bias, -bias) + std::max(add, -add) + (Integer(1) << cast.map.drop);
    if (factor + slack > Integer(1) << kMostBits) return {};

    cast.map.factor = factor.asShort();
    cast.map.bias = bias.asShort();
    cast.map.add = add.asShort();
    cast.fSlack = slack.asShort();
    return cast;
}

std::optional<LaneCast> CastMap::forLanes(CastPlan const& aPlan)
{
    if (!fitsLanes(aPlan.fInType) || !fitsLanes(aPlan.fOutType)) return {};
    const std::optional<CastMap> cast = of(aPlan);
    // A positive reach also bounds factor and constants by 2^kLaneBits.
    if (!cast || cast->reach(kLaneBits) < Int128{1} << magnitudeBits(aPlan.fInType)) return {};
    auto const& [factor, bias, add, addNegative, addOdd, drop] = cast->map;
    return LaneCast{{Lane(factor), Lane(bias), Lane(add), Lane(addNegative), Lane(addOdd), drop},
                    {aPlan.fOutType, fxpModeOverflow(aPlan.fOverflow)}};
}
