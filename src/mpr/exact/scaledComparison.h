#pragma once

#include "mpr/exact/ExactValue.h"

/// Comparison of values whose slopes or biases may be decimal numbers.
///
/// A double can't hold a decimal such as 0.1 exactly, so stored 200 under the slope 0.1 is not exactly 20. Two values
/// count as equal when the rounding error of such constants explains their difference, and the difference is also at
/// most a quarter of one least significant bit. Constants of at most 40 significant bits are taken as exact, so values
/// under binary slopes and biases compare exactly.
namespace mpr {

/// Whose least significant bit limits the difference between equal values of two types. With that of the finer type,
/// neighbouring values always differ. A search in a table doesn't need this: with that of the coarser type, it also
/// recognises a breakpoint when one type is finer than the rounding errors. A single or a double has no least
/// significant bit of its own; there the precision of the number takes its place.
enum class Unit { finer, coarser };

// The types of these stored integers are fixed point or boolean, with finite slopes and biases.

/// Compares two real-world values: 1, 0 or -1.
int compareScaled(Integer const& aFirst, fxpDataTypeProp const& aFirstType, Integer const& aSecond,
                  fxpDataTypeProp const& aSecondType, Unit aUnit = Unit::finer);
/// Compares a real-world value with a finite double, which may be a rounded decimal too if the type's constants are.
int compareScaled(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber);
/// The same with the real-world value of a floating type, which may be rounded to a single or a half.
int compareWithFloating(Integer const& aStored, fxpDataTypeProp const& aType, double aNumber,
                        fxpDataTypeProp const& aNumberType, Unit aUnit = Unit::finer);
/// Compares a real-world value with zero. In a long word with a bias, none may be zero exactly. There the value to
/// which 0 is quantized counts as zero if a double can't tell it from 0.
int signOfScaled(Integer const& aStored, fxpDataTypeProp const& aType);

// A search compares a value with many values of another type. It can compare this one instead: the greatest value of
// that type which the given one reaches, that is, to which it is greater or equal. A cast would round its constants,
// and could miss a value that both types hold.

/// Returns a stored integer, limited to the type's range, of at most 128 bits.
Int128 floorScaled(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo);
/// The same for the real-world value of a floating type.
Int128 floorOfFloating(double aNumber, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo);
/// Returns a real-world value for a floating `aTo`. It can be any double, whatever the precision of `aTo` is.
double floorScaledToDouble(Integer const& aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo);

// The steps of these comparisons, for values that are not stored integers, such as a difference.

/// Returns the error that a term may have because its constant is a rounded decimal.
double roundingNoise(double aConstant, double aTerm);
/// Returns that error for a real-world value under a type's slope and bias.
double scalingNoise(fxpDataTypeProp const& aType, double aNumber);
/// Whether the type's slope or bias is a rounded decimal.
bool hasDecimals(fxpDataTypeProp const& aType);
/// Compares two values, which count as equal if `aNoise` explains their difference and it is at most a quarter of
/// `aUnit`. `aNoise` is the sum of the errors of both values. `aUnit` is a distance at which such values have to
/// differ, mostly a slope.
int compareWithNoise(ExactValue const& aFirst, ExactValue const& aSecond, double aNoise, double aUnit);

} // namespace mpr
