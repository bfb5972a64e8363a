#pragma once

#include <ktvarnex/Range/FixptRange.h>
#include <ktvarnex/export.h>

/// Finds the range of a data type, and the shortest data type for a range.
namespace FixptRangeUtilities {

/// Returns the range from the lowest to the highest finite value. A scaled double has the range of the fixed-point type
/// with the same word length and scaling. Throws for fixed point of more than 128 bits.
KTVARNEX_API FixptRange getFullRangeFromType(FXP::DataType const& aType);

/// Returns whether `aFirst` lies within `aSecond`. The result is indeterminate when either range has its maximum below
/// its minimum, or an end that is not finite.
KTVARNEX_API ktboost::logic::tribool rangeOneFitsInRangeTwo(FixptRange const& aFirst, FixptRange const& aSecond);

/// Casts a scaled-double range into the fixed-point type with the same word length and scaling, rounding to nearest. If
/// it overflows, the result is that type's full range. A range of any other type is returned unchanged.
KTVARNEX_API FixptRange changeScaledDoubleToFixpt(FixptRange const& aRange);

/// Returns the range's type without the most significant bits that the range never uses. Signedness and scaling are
/// kept, and a signed type is not shortened below two bits. A boolean becomes an unsigned integer. The type of a
/// floating-point range, or of one whose maximum lies below its minimum, is returned unchanged.
KTVARNEX_API fxpDataTypeProp getShrunkenTypeFromRange(FixptRange const& aRange);

} // namespace FixptRangeUtilities
