#pragma once

#include <cstddef>
#include <string>

/// The fewest digits, from four on, that read back as aValue, without idle zeros: "0.1", "1.5e+20".
std::string fhpDoubleToShortestText(double aValue);

/// "infinity", "-infinity", "NaN", the digits of a whole number within 64 bits, or "notSpecialDbl".
std::string fhpDoubleToSpecialText(double aValue);

/// Where the exponent of a number begins, or `npos`.
std::size_t findExponentMarker(const std::string& aText);

void trimExponentZeros(std::string& aText); ///< "1e+05" becomes "1e+5"
void trimFractionZeros(std::string& aText); ///< "2.500" becomes "2.5", "3.000" becomes "3"
