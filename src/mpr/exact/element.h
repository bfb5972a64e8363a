#pragma once

#include "mpr/exact/ExactValue.h"

#include <ktvarnex/type_basic/dataType.h>

#include <optional>
#include <variant>

/// Reads, compares and subtracts single elements of any type, exactly unless a function says otherwise.
namespace mpr {

/// A view of one element in the container of its type (see `container.h`), of any word length. Null data counts as a
/// NaN.
struct Element {
    void const* data;
    fxpDataTypeProp const& type;
};

/// An exact difference; an infinity or a NaN if an operand is not finite.
using Difference = std::variant<ExactValue, double>;

/// Returns the stored integer of a fixed-point or boolean element. Bits above the word length are ignored, except that
/// a boolean is read as a whole byte.
Integer storedInteger(Element const& aElement);

/// Writes an element of a type that holds a stored integer: the value is wrapped to the word length, without an event,
/// and sign-extended to the container.
void writeStoredInteger(void* aData, fxpDataTypeProp const& aType, Integer const& aValue);

/// Returns the floating-point number that an element holds, without its scaling; nothing if it holds a stored integer.
std::optional<double> floatingNumber(Element const& aElement);

bool isFinite(Element const& aElement);
bool isNaN(Element const& aElement);

/// The real-world value of a finite element. A boolean is read as a whole byte.
ExactValue exactValue(Element const& aElement);

/// Returns aFirst - aSecond. The result's type depends on the values: if one operand is zero, it is the type of the
/// other's exact value, or of its negation.
Difference subtract(Element const& aFirst, Element const& aSecond);

/// Returns the sign of the real-world value: 1, 0 or -1, and -101 for a NaN.
int sign(Element const& aElement);
int sign(Difference const& aDifference);

/// Compares real-world values exactly and returns 1, 0 or -1. Returns -101 if the first is a NaN, -102 if the second
/// is, and -100 if both are.
int compare(Element const& aFirst, Element const& aSecond);
int compareDoubles(double aFirst, double aSecond);

/// The comparison of `Number`. Stored integers with equal slope adjustments and biases compare exactly, all other pairs
/// as doubles. Returns 1, 0 or -1, and 2 if either is a NaN.
int compareRounded(Element const& aFirst, Element const& aSecond);

/// Converts aInteger * 2^aExponent by summing its 64-bit words, the least significant one first. Each step rounds, so
/// the result is not always the nearest double.
double toDouble(Integer const& aInteger, std::int64_t aExponent);

/// The real-world value; a NaN for null data.
double toDouble(Element const& aElement);

/// Returns the value of a half, or of a binary-point element of at most 53 value bits if a double holds it exactly.
/// Returns nothing for all other elements, even for singles and doubles.
std::optional<double> exactDouble(Element const& aElement);

/// Returns one unit in the last place for a half, single or double, and the total slope for all other types.
ExactValue spacing(Element const& aElement);

/// Returns the exact weight of the type's least significant bit: its total slope.
ExactValue unitOf(fxpDataTypeProp const& aType);

} // namespace mpr
