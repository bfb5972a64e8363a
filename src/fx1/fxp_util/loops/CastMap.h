#pragma once

#include "fx1/fxp_util/loops/IntegerMap.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "fx1/fxp_util/scalar/CastPlan.h"

#include <optional>

/// A planned cast between fixed-point types as one map of stored integers, which both fast roads compute.
class CastMap {
public:
    /// Nothing for a cast that divides, rounds twice, reports its constants or has constants beyond 126 bits.
    static std::optional<CastMap> of(CastPlan const& aPlan);

    /// The cast of a plan for the lanes, if they hold it for every input.
    static std::optional<LaneCast> forLanes(CastPlan const& aPlan);

    /// The largest magnitude of an input for which no sum of the map exceeds 2^aBits; 0 or less when there is none.
    Int128 reach(int aBits) const { return ((Int128{1} << aBits) - fSlack) / map.factor; }

    static constexpr int kMostBits = 126;
    IntegerMap<Int128> map;

private:
    Int128 fSlack = 0; ///< an upper bound of what the constants add to the magnitude of a product
};
