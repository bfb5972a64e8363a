#pragma once

#include <cstddef>
#include <string>

/// Doubles as short decimal text, for messages.

/// Returns the shortest "%g" text with a precision of at least 4 that reads back as aValue, without redundant zeros:
/// "0.1", "1.5e+20". A value with a special text (below) gets that one.
std::string fhpDoubleToShortestText(double aValue);

/// Returns "infinity", "-infinity", "NaN" or the digits of an integer below 2^63 in magnitude; for any other value the
/// marker "notSpecialDbl".
std::string fhpDoubleToSpecialText(double aValue);

/// Returns the position of the "e" or "E" in a number, or `npos`.
std::size_t findExponentMarker(const std::string& aText);

void trimExponentZeros(std::string& aText); ///< "1e+05" becomes "1e+5"
void trimFractionZeros(std::string& aText); ///< "2.500" becomes "2.5", "3.000" becomes "3"
