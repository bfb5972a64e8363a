#include <ktvarnex/type_basic/ScalingBase.h>

#include "ownNames.h"
#include "type_basic/ratSteps.h"
#include "util/exactMath.h"

#include <ktplatform/text.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/rat.h>

#include <cmath>
#include <ostream>

namespace VARNEX {

ScalingBase::ScalingBase(double aSlopeAdjustment, int aFixedExponent, double aBias)
    : fSlopeAdjustment(aSlopeAdjustment), fFixedExponent(aFixedExponent), fBias(aBias)
{
    splitSlope(fSlopeAdjustment, fFixedExponent);
}

ScalingBase::ScalingBase(double aTotalSlope, double aBias) : fBias(aBias)
{
    fSlopeAdjustment = 2.0 * fxpFrexp(aTotalSlope, &fFixedExponent);
    --fFixedExponent;
}

ScalingBase::~ScalingBase() = default;
NormalizedScaling::~NormalizedScaling() = default;

double ScalingBase::TotalSlope() const { return fxpScalbn(fFixedExponent, fSlopeAdjustment); }

std::optional<ScalingBase::Fraction> const& ScalingBase::Approximation::of(double aValue)
{
    if (isComputed) return fraction;
    isComputed = true;
    if (!std::isfinite(aValue) || !std::isfinite(1.0 / aValue)) return fraction;
    const auto found = rat(aValue, kRatTolerance);
    if (found && found->numerator < 0x1p64 && found->denominator < 0x1p64)
        fraction = {std::uint64_t(found->numerator), std::uint64_t(found->denominator)};
    return fraction;
}

std::string ScalingBase::toString() const
{
    char text[160];
    utSNprintf(text, sizeof text, "Normalized Scaling:\nSlope Adjust: %.17g\nFixed Exponent: %d\nBias: %.17g\n",
               fSlopeAdjustment, fFixedExponent, fBias);
    return text;
}

std::ostream& operator<<(std::ostream& aStream, ScalingBase const& aScaling) { return aStream << aScaling.toString(); }

} // namespace VARNEX
