#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>

#include <boost/logic/tribool.hpp>
#include <boost/optional/optional.hpp>

#include <iosfwd>
#include <string>

/// The closed interval of values that a signal can take: two values of one type.
///
///     const FixptRange speed(-2.5, 40.0, FXP::DataType::fixptT(true, 16, 8));
///
/// The order of the ends is not enforced: the intersection of disjoint ranges has its minimum above its maximum.
/// `FixptRangeMath.h` computes with ranges, and `FixptRangeUtilities.h` leads from types to ranges and back.
class KTVARNEX_API FixptRange {
public:
    using tribool = ktboost::logic::tribool;

    /// Ends of different types end the process.
    FixptRange(FXP::DataValue const& aMin, FXP::DataValue const& aMax);
    /// Each end becomes the nearest value of the type.
    FixptRange(double aMin, double aMax, FXP::DataType const& aType);
    /// In the integer type of 64 bits.
    FixptRange(long aMin, long aMax);
    FixptRange(unsigned long aMin, unsigned long aMax);

    FXP::DataType const& getType() const { return fMin.getDataType(); }
    FXP::DataValue const& getMin() const { return fMin; }
    FXP::DataValue const& getMax() const { return fMax; }
    /// Always true: every constructor sets both ends.
    bool isInitialized() const { return true; }

    /// Keeps this range's type: an end taken from `aOther` becomes the nearest value of it.
    void intersect(FixptRange const& aOther);
    /// Keeps the stored integers. Throws unless the type has the same signedness and word length.
    void rescale(FXP::DataType const& aType);
    /// Each end becomes the nearest value of the type.
    void convert(FXP::DataType const& aType);

    // These always answer true or false. A comparison with a NaN is false.

    tribool isValueWithinRange(FXP::DataValue const& aValue) const;
    /// Whether both ends are values of the type with the other signedness.
    tribool isOkToChangeSignedness() const;
    tribool isSingleValueRange() const;
    tribool isAlwaysGreaterThan(FXP::DataValue const& aValue) const;
    tribool isAlwaysLessThan(FXP::DataValue const& aValue) const;
    tribool isAlwaysGreaterThanOrEqual(FXP::DataValue const& aValue) const;
    tribool isAlwaysLessThanOrEqual(FXP::DataValue const& aValue) const;
    tribool minMaxIsFinite() const;
    /// Whether the signal can be zero: zero lies between the ends and is a value of the type.
    tribool checkZeroInRange() const;

    ktboost::optional<FXP::DataValue> getValueIfIsSingleValueRange() const;
    std::string toString() const;

private:
    FXP::DataValue fMin, fMax;
};
KTVARNEX_API std::ostream& operator<<(std::ostream& aStream, FixptRange const& aRange);

namespace VARNEX {

/// Marks a record as holding no type: word length, exponent, slope adjustment and bias become 9999.
KTVARNEX_API void createBadFxpDtpProp(fxpDataTypeProp* aType);

} // namespace VARNEX
