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
/// `FixptRangeMath.h` computes with ranges, and `FixptRangeUtilities.h` converts between types and ranges.
class KTVARNEX_API FixptRange {
public:
    using tribool = ktboost::logic::tribool;

    /// Terminates the process if the two values have different types.
    FixptRange(FXP::DataValue const& aMin, FXP::DataValue const& aMax);
    /// Rounds both ends to nearest in `aType`, and saturates them. In boolean, a range that includes 0 begins at false.
    FixptRange(double aMin, double aMax, FXP::DataType const& aType);
    /// These two make a range of the signed or the unsigned 64-bit integer type.
    FixptRange(long aMin, long aMax);
    FixptRange(unsigned long aMin, unsigned long aMax);

    FXP::DataType const& getType() const { return fMin.getDataType(); }
    FXP::DataValue const& getMin() const { return fMin; }
    FXP::DataValue const& getMax() const { return fMax; }
    /// Always true: every constructor sets both ends.
    bool isInitialized() const { return true; }

    /// Narrows this range to the part that lies in `aOther`. An end taken from `aOther` is rounded to nearest in this
    /// range's type.
    void intersect(FixptRange const& aOther);
    /// Changes the scaling and keeps the stored integers. Throws unless `aType` has the same signedness and word
    /// length.
    void rescale(FXP::DataType const& aType);
    /// Rounds both ends to nearest in `aType`, and saturates them. In boolean, a range that includes 0 begins at false.
    void convert(FXP::DataType const& aType);

    // These predicates never return indeterminate. A comparison with a NaN is false.

    tribool isValueWithinRange(FXP::DataValue const& aValue) const;
    /// Returns whether both ends would still be representable if the type had the opposite signedness.
    tribool isOkToChangeSignedness() const;
    tribool isSingleValueRange() const;
    tribool isAlwaysGreaterThan(FXP::DataValue const& aValue) const;
    tribool isAlwaysLessThan(FXP::DataValue const& aValue) const;
    tribool isAlwaysGreaterThanOrEqual(FXP::DataValue const& aValue) const;
    tribool isAlwaysLessThanOrEqual(FXP::DataValue const& aValue) const;
    tribool minMaxIsFinite() const;
    /// Returns whether the signal can be zero: zero lies between the ends, and the type can represent it.
    tribool checkZeroInRange() const;

    ktboost::optional<FXP::DataValue> getValueIfIsSingleValueRange() const;
    /// Returns "FixptRange: [min, max] ", then the type as `getStringFromSignalType` writes it, with its newline.
    std::string toString() const;

private:
    FXP::DataValue fMin, fMax;
};
KTVARNEX_API std::ostream& operator<<(std::ostream& aStream, FixptRange const& aRange);

namespace VARNEX {

/// Marks a record as holding no type: word length, exponent, slope adjustment and bias become 9999.
KTVARNEX_API void createBadFxpDtpProp(fxpDataTypeProp* aType);

} // namespace VARNEX
