#pragma once

#include "mpr/exact/Integer.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>

/// Values that never lose a bit. Sums, products and differences choose a type in which every result of their
/// operands' types fits; rounding is left to a later cast.
namespace mpr {

/// An integer with its type. It stands for value * 2^type.fixedExponent: slope adjustment and bias are already in.
struct ExactValue {
    Integer value;
    fxpDataTypeProp type;
};

// The types of results. A word that no type can describe throws std::length_error before anything is allocated.

fxpDataTypeProp getFullPrecisionSumType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getFullPrecisionDifferenceType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getFullPrecisionProductType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond);
fxpDataTypeProp getNegationType(fxpDataTypeProp const& aType);

/// The narrowest type that holds this one value; slope adjustment and bias stay as they are.
fxpDataTypeProp getMinimalType(ExactValue const& aValue);

ExactValue add(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue subtract(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue multiply(ExactValue const& aFirst, ExactValue const& aSecond);
ExactValue negate(ExactValue const& aValue);

/// The value as a stored integer of `aTo`, whose slope adjustment and bias don't count: rounded, then fitted.
Fitted<Integer> cast(ExactValue const& aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                     fxpModeOverflow aOverflow);

/// The value in whole units of 2^aExponent, however many.
Integer roundTo(ExactValue const& aValue, int aExponent, fxpModeRounding aRounding);

int compare(ExactValue const& aFirst, ExactValue const& aSecond);

/// A finite floating value of so many mantissa bits: 53 for a double, 24 for a single. Zero gets the exponent -1000.
ExactValue exactFloat(double aValue, int aMantissaBits = 53);

/// The cast of a real number into a stored integer of `aTo`, from which the caller has taken slope adjustment and bias.
/// The simplest rounding is towards zero here; a NaN gives 0, and so does an infinity that wraps.
Fitted<Integer> quantize(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                         fxpModeOverflow aOverflow);
/// The same in machine integers, for words of at most 128 bits.
Fitted<Int128> castDouble(double aValue, fxpDataTypeProp const& aTo, fxpModeRounding aRounding,
                          fxpModeOverflow aOverflow);

/// A stored integer under its whole scaling: times the slope adjustment, plus the bias.
ExactValue scale(Integer const& aStored, fxpDataTypeProp const& aType);

} // namespace mpr
