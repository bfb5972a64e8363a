#pragma once

#include "mpr/exact/ExactValue.h"

/// Comparison of values whose slopes or biases may be decimal numbers.
///
/// A double can't hold a decimal such as 0.1 exactly, so stored 200 under the slope 0.1 is not exactly 20. Two values
/// count as equal when the rounding error of such constants explains their difference, and the difference is also far
/// smaller than one least significant bit. Constants of at most 40 significant bits are taken as exact, so values under
/// binary slopes and biases compare exactly.
namespace mpr {

// The types of these stored integers are fixed point or boolean, with finite slopes and biases.

/// Compares two real-world values: 1, 0 or -1.
int compareScaled(Integer const& aFirst, fxpDataTypeProp const& aFirstType, Integer const& aSecond,
                  fxpDataTypeProp const& aSecondType);
/// Compares a real-world value with a finite double, which may be a rounded decimal too if the type's constants are.
int compareScaled(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber);
/// Compares a real-world value with zero. In a long word with a bias, none may be zero exactly. There the value to
/// which 0 is quantized counts as zero if a double can't tell it from 0.
int signOfScaled(Integer const& aStored, fxpDataTypeProp const& aType);
/// Returns the stored integer of the greatest value of `aTo` that is not above the given one, limited to the type's
/// range, of at most 128 bits. A cast would round its constants, and could miss a value that both types hold.
Int128 floorScaled(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo);

// The steps of these comparisons, for values that are not stored integers, such as a difference.

/// Returns the error that a term may have because its constant is a rounded decimal.
double roundingNoise(double aConstant, double aTerm);
/// Returns that error for a real-world value under a type's slope and bias.
double scalingNoise(fxpDataTypeProp const& aType, double aNumber);
/// Compares two values, which count as equal if `aNoise` explains their difference. `aNoise` is the sum of the errors
/// of both values, and `aUnit` the smaller of their slopes.
int compareWithNoise(ExactValue const& aFirst, ExactValue const& aSecond, double aNoise, double aUnit);

} // namespace mpr
