#include <ktvarnex/dataTypeUtil/commonScaling.h>

#include "mpr/exact/Integer.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/ratSteps.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/rat.h>

#include <algorithm>
#include <limits>

namespace VARNEX {

static Integer greatestCommonDivisor(Integer aFirst, Integer aSecond)
{
    while (aSecond.sign() != 0) {
        const Integer rest = aFirst % aSecond;
        aFirst = aSecond;
        aSecond = rest;
    }
    return aFirst;
}

OptionalNormalizedScaling getFxpBestPrecisionScaling(VarnexClientInterface const&,
                                                     std::vector<fxpDataTypeProp> const& aTypes)
{
    for (fxpDataTypeProp const& type : aTypes)
        if (!isFixedPointOrBoolean(type) && !isScaledDouble(type)) return {};
    if (aTypes.empty()) return {};
    if (aTypes.size() == 1) return NormalizedScaling(aTypes[0].slopeAdjustmentFactor, aTypes[0].fixedExponent, 0.0);

    struct Fraction {
        Integer numerator, denominator;
    };
    std::vector<Fraction> fractions;
    Integer divisor = 0, multiple = 1; // of all numerators, and of all denominators
    for (fxpDataTypeProp const& type : aTypes) {
        const auto fraction = rat(type.slopeAdjustmentFactor, kRatTolerance);
        const auto isUsable = [](double aTerm) { return aTerm >= 1.0 && aTerm < 0x1p127; };
        if (!fraction || !isUsable(fraction->numerator) || !isUsable(fraction->denominator)) return {};
        const Integer numerator = Int128(fraction->numerator), denominator = Int128(fraction->denominator);
        fractions.push_back({numerator, denominator});
        divisor = greatestCommonDivisor(divisor, numerator);
        multiple = multiple / greatestCommonDivisor(multiple, denominator) * denominator;
    }
    const double slope = mpr::toDouble(divisor, 0) / mpr::toDouble(multiple, 0);
    if (slope == 0.0) return {}; // the common slope underflows

    // Each slope adjustment is an integer multiple of `slope`. The trailing zeros of that integer raise its exponent.
    std::int64_t exponent = std::numeric_limits<std::int64_t>::max();
    for (std::size_t index = 0; index < aTypes.size(); ++index) {
        auto const& [numerator, denominator] = fractions[index];
        const Integer times = numerator / divisor * (multiple / denominator);
        exponent = std::min(exponent, aTypes[index].fixedExponent + times.trailingZeros());
    }
    return NormalizedScaling(slope, int(exponent), 0.0);
}

} // namespace VARNEX
