#pragma once

#include "mpr/exact/ExactValue.h"

#include <ktvarnex/type_basic/dataType.h>

#include <optional>
#include <variant>

namespace mpr {

/// One element where it lies, in the container of its type (see `container.h`), of any word length. Null data counts as
/// a NaN.
struct Element {
    void const* data;
    fxpDataTypeProp const& type;
};

/// An exact difference, or the infinity or NaN that stands for it.
using Difference = std::variant<ExactValue, double>;

/// The stored integer of an element that has one. Bits above the word length are ignored.
Integer storedInteger(Element const& aElement);

/// Writes an element of a type that holds a stored integer: the value is wrapped to the word length, without an event,
/// and sign-extended to the container.
void writeStoredInteger(void* aData, fxpDataTypeProp const& aType, Integer const& aValue);

/// The floating number that an element holds, unscaled; nothing for a stored integer.
std::optional<double> floatingNumber(Element const& aElement);

bool isFinite(Element const& aElement);
bool isNaN(Element const& aElement);

/// The real-world value of a finite element. A boolean is read as a whole byte.
ExactValue exactValue(Element const& aElement);

/// aFirst - aSecond. Its type depends on the way: a zero operand leaves the other one's type.
Difference subtract(Element const& aFirst, Element const& aSecond);

/// 1, 0 or -1; -101 for a NaN.
int sign(Element const& aElement);
int sign(Difference const& aDifference);

/// 1, 0 or -1 for the exact values; with a NaN -101 when it is the first, -102 when it is the second, -100 when
/// both are.
int compare(Element const& aFirst, Element const& aSecond);
int compareDoubles(double aFirst, double aSecond);

/// The order that the number classes use: exact while slope adjustments and biases agree, otherwise that of the
/// rounded real-world values, and 2 with a NaN.
int compareRounded(Element const& aFirst, Element const& aSecond);

/// An integer times a power of two. It becomes a double 64 bits at a time, from the lowest up, and each step
/// rounds: the result is not always the nearest double.
double toDouble(Integer const& aInteger, std::int64_t aExponent);

/// The real-world value; a NaN for null data.
double toDouble(Element const& aElement);

/// The value, if a double holds it and its type needs no more than 53 bits.
std::optional<double> exactDouble(Element const& aElement);

/// The distance to the next value: of a floating number at the number, else one unit of the type.
ExactValue spacing(Element const& aElement);

/// What the lowest bit of a type counts.
ExactValue unitOf(fxpDataTypeProp const& aType);

} // namespace mpr
