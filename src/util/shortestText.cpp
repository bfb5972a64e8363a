#include "util/shortestText.h"

#include <ktplatform/text.h>

#include <algorithm>
#include <cmath>

std::string fhpDoubleToShortestText(double aValue)
{
    if (std::string special = fhpDoubleToSpecialText(aValue); special != "notSpecialDbl") return special;

    char digits[64];
    int precision = 4;
    do utSNprintf(digits, sizeof digits, "%.*g", precision, aValue);
    while (ut_strtod(digits, nullptr, utGetFpcContext()) != aValue && ++precision < 20);

    std::string text = digits;
    trimExponentZeros(text);
    trimFractionZeros(text);
    return text;
}

std::string fhpDoubleToSpecialText(double aValue)
{
    if (std::isinf(aValue)) return aValue < 0 ? "-infinity" : "infinity";
    if (std::isnan(aValue)) return "NaN";
    if (std::fabs(aValue) < 0x1p63 && std::trunc(aValue) == aValue)
        return std::to_string(static_cast<long long>(aValue));
    return "notSpecialDbl";
}

std::size_t findExponentMarker(const std::string& aText)
{
    const std::size_t marker = aText.find('e');
    return marker != std::string::npos ? marker : aText.find('E');
}

void trimExponentZeros(std::string& aText)
{
    const std::size_t marker = findExponentMarker(aText);
    if (marker == std::string::npos) return;
    const std::size_t digits = aText.find_first_not_of("+-", marker + 1);
    if (digits != std::string::npos) aText.erase(digits, aText.find_first_not_of('0', digits) - digits);
}

void trimFractionZeros(std::string& aText)
{
    const std::size_t point = aText.find('.');
    if (point == std::string::npos) return;
    const std::size_t end = std::min(findExponentMarker(aText), aText.size());
    const std::size_t last = aText.find_last_not_of('0', end - 1);
    const std::size_t kept = last == point ? point : last + 1;
    aText.erase(kept, end - kept);
}
