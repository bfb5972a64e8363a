/*
 * Combines a double input with a fixed-point output under the mixed cast rule and expects the
 * calculation to be done in double.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

static const Check promotion("promotion", [] {
    using namespace DatatypeRules;
    const fxpDataTypeProp in = ktvarnex::kDoubleType, out = ktvarnex::makeFixedPoint(true, 8);
    const auto rule = makeFloatingPointPromotionMixedCastRule({out, in, false, false});
    // Starting from the fixed-point type shows that the rule itself turned it into double.
    fxpDataTypeProp calc = out;
    rule->combineResults(nullptr, rule->resultForType(nullptr, in), rule->resultForType(nullptr, out))
        .toOutputFxpDataType(calc);
    return ktvarnex::isDoubleMode(calc) && typeExceedsSingle(in, 1.0, 1.0, 0.0);
});
