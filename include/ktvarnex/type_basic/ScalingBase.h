#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>
#include <iosfwd>
#include <optional>
#include <string>
#include <utility>

/// The scaling of a type as an object, with rational approximations of its slope.

namespace VARNEX {

/// Maps a stored integer Q to the real-world value slope adjustment * 2^fixed exponent * Q + bias. The constructors
/// normalize a positive finite slope adjustment into [1, 2).
///
/// The rational approximations are computed on first use and cached without a lock. Ask for them once before you share
/// an object between threads.
class KTVARNEX_API ScalingBase {
public:
    using Fraction = std::pair<std::uint64_t, std::uint64_t>; ///< numerator, denominator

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

    /// These return a fraction within a relative error of 2^-50, or nothing when none is found whose terms fit 64 bits.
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
    /// Returns four lines: a heading, the slope adjustment, the fixed exponent and the bias.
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

/// The concrete scaling class.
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
