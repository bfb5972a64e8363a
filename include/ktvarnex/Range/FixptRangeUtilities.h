#pragma once

#include <ktvarnex/Range/FixptRange.h>
#include <ktvarnex/export.h>

/// From a type to its range, and from a range to the shortest type that holds it.
namespace FixptRangeUtilities {

/// From the lowest to the highest finite value. A scaled double has the range of the fixed-point type that it stands
/// for. Throws for fixed point of more than 128 bits.
KTVARNEX_API FixptRange getFullRangeFromType(FXP::DataType const& aType);

/// Indeterminate when either range is reversed or has an end that is not finite.
KTVARNEX_API ktboost::logic::tribool rangeOneFitsInRangeTwo(FixptRange const& aFirst, FixptRange const& aSecond);

/// Casts a scaled-double range into the fixed-point type that it stands for, to nearest; one that doesn't fit becomes
/// that type's full range. Any other range is copied.
KTVARNEX_API FixptRange changeScaledDoubleToFixpt(FixptRange const& aRange);

/// The range's type without the top bits that the range never uses; signedness and scaling stay, and a signed type
/// keeps two bits. A boolean becomes an unsigned integer. A floating or reversed range gives its own type.
KTVARNEX_API fxpDataTypeProp getShrunkenTypeFromRange(FixptRange const& aRange);

} // namespace FixptRangeUtilities
