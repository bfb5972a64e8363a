#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <utility>

namespace VARNEX {

/// How stored integers become real-world values: slope adjustment * 2^fixed exponent * Q + bias, with the slope
/// adjustment in [1, 2) unless it isn't positive and finite.
///
/// The fractions are found when they are first asked for: ask before you share an object between threads.
class KTVARNEX_API ScalingBase {
public:
    using Fraction = std::pair<std::uint64_t, std::uint64_t>;

    ScalingBase(double aSlopeAdjustment, int aFixedExponent, double aBias);
    ScalingBase(double aTotalSlope, double aBias);
    ScalingBase(ScalingBase const&) = default;
    ScalingBase& operator=(ScalingBase const&) = default;
    virtual ~ScalingBase() = 0;

    double SlopeAdjustmentFactor() const { return fSlopeAdjustment; }
    int FixedExponent() const { return fFixedExponent; }
    double Bias() const { return fBias; }
    double TotalSlope() const;
    bool isBinaryPoint() const { return fSlopeAdjustment == 1.0 && fBias == 0.0; }

    /// The value as a fraction of two 64-bit integers; none when there is none that close.
    std::optional<Fraction> SlopeAdjustRationalApproximation() const { return fSlopeAdjustRat.of(fSlopeAdjustment); }
    std::optional<Fraction> TotalSlopeRationalApproximation() const { return fTotalSlopeRat.of(TotalSlope()); }
    bool slopeSupportsRationalApproximation() const
    {
        return SlopeAdjustRationalApproximation() && TotalSlopeRationalApproximation();
    }

    bool operator==(ScalingBase const& aOther) const
    {
        return fSlopeAdjustment == aOther.fSlopeAdjustment && fFixedExponent == aOther.fFixedExponent &&
               fBias == aOther.fBias;
    }
    std::string toString() const;

private:
    struct Approximation {
        std::optional<Fraction> const& of(double aValue);
        bool isComputed = false;
        std::optional<Fraction> fraction;
    };

    double fSlopeAdjustment;
    int fFixedExponent;
    double fBias;
    mutable Approximation fSlopeAdjustRat;
    mutable Approximation fTotalSlopeRat;
};
KTVARNEX_API std::ostream& operator<<(std::ostream& aStream, ScalingBase const& aScaling);

class KTVARNEX_API NormalizedScaling final : public ScalingBase {
public:
    using ScalingBase::ScalingBase;
    explicit NormalizedScaling(fxpDataTypeProp const& aType)
        : ScalingBase(aType.slopeAdjustmentFactor, aType.fixedExponent, aType.bias)
    {
    }
    ~NormalizedScaling() override;
};

} // namespace VARNEX
