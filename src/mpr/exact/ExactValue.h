#pragma once

#include "mpr/exact/Integer.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <ktvarnex/type_basic/dataType.h>

/// Arithmetic without rounding or overflow. The type of a sum, difference or product is wide enough for all values of
/// the operands' types; rounding is left to a later cast.
namespace mpr {

/// An integer with its type. It stands for value * 2^type.fixedExponent: any slope adjustment and bias have already
/// been applied.
struct ExactValue {
    Integer value;
    fxpDataTypeProp type;
};

// The types of exact results. If the word length or the exponent of a sum, difference or product exceeds an int, they
// throw `std::length_error`.

fxpDataTypeProp getFullPrecisionSumType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getFullPrecisionDifferenceType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getFullPrecisionProductType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getNegationType(fxpDataTypeProp const& aType);

/// Returns the narrowest type that holds this one value, with the same slope adjustment and bias. A signed type has at
/// least two bits.
fxpDataTypeProp getMinimalType(ExactValue const& aValue);

ExactValue add(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue subtract(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue multiply(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue negate(ExactValue const& aValue);

/// Rounds the value to the exponent of `aTo`, then wraps or saturates it. The slope adjustment and bias of `aTo` are
/// ignored.
Fitted<Integer> cast(ExactValue const& aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                     fxpModeOverflow aOverflow);

/// Rounds the value to a multiple of 2^aExponent and returns the multiplier, without limiting its range.
Integer roundTo(ExactValue const& aValue, int aExponent, fxpModeRounding aRounding);

/// Lowers the exponents of two terms that lie thousands of bits above the range of `aTo`, so that their sum needs less
/// memory. The sum still is zero, or overflows `aTo` to the same side.
void lowerFarTerms(fxpDataTypeProp& aFirst, fxpDataTypeProp& aSecond, fxpDataTypeProp const& aTo);

/// Returns 1, 0 or -1.
int compare(ExactValue const& aFirst, ExactValue const& aSecond);

/// Splits a finite floating value into its mantissa, as an integer, and its exponent. `aMantissaBits` is 53 for a
/// double and 24 for a single. Zero gets the exponent -1000. The slope or bias of an invalid type may not be
/// finite: an infinity counts as 2^1024 with its sign, and a NaN as 2^1024.
ExactValue exactFloat(double aValue, int aMantissaBits = kDoubleFormat.mantissaBits);

/// Casts a double to a stored integer of `aTo`. The caller must have subtracted the bias and divided by the slope
/// adjustment. The simplest rounding is towards zero here. A NaN gives 0, and so does an infinity that wraps.
Fitted<Integer> quantize(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                         fxpModeOverflow aOverflow);
/// The same in machine integers, for words of at most 128 bits.
Fitted<Int128> castDouble(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                          fxpModeOverflow aOverflow);

/// Returns the exact real-world value of a stored integer, with the slope adjustment and bias applied.
ExactValue scale(Integer const& aStored, fxpDataTypeProp const& aType);

} // namespace mpr
