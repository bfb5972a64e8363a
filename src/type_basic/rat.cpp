#include <ktvarnex/type_basic/rat.h>

#include "type_basic/ratSteps.h"

#include <cmath>

namespace VARNEX {

std::optional<RatResult<double>> rat(double aValue, double aTolerance)
{
    constexpr int kMostTerms = 22;
    if (!std::isfinite(aValue) || aValue <= 0.0) return {};

    const auto isClose = [=](double aNumerator, double aDenominator) {
        return std::fabs(1.0 - aNumerator / aDenominator / aValue) <= aTolerance;
    };
    double terms[kMostTerms];
    double numerator = 0.0, denominator = 1.0, rest = aValue;
    for (int count = 0; !isClose(numerator, denominator) && count < kMostTerms;) {
        const double term = terms[count] = roundToInteger(rest);
        // Evaluate the continued fraction from its last term to its first.
        numerator = term;
        denominator = 1.0;
        for (int index = count++; index-- > 0;) {
            const double next = terms[index] * numerator + denominator;
            denominator = numerator;
            numerator = next;
        }
        if (rest == term) break;
        rest = 1.0 / (rest - term);
    }
    // Terms may be negative, which can make both the numerator and the denominator negative.
    numerator = roundToInteger(std::fabs(numerator));
    denominator = roundToInteger(std::fabs(denominator));
    if (!std::isfinite(numerator) || !std::isfinite(denominator) || !isClose(numerator, denominator)) return {};
    return RatResult<double>{numerator, denominator};
}

} // namespace VARNEX
