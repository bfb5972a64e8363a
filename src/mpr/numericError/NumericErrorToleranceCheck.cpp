/*
 * Answers each question about a measured error by handing the calculator a signed tolerance and
 * reading back how the error compares with that bound. One helper does this for all three
 * tolerances and receives the comparison as a member pointer. The lambdas postpone each comparison
 * until the short-circuit operators ask for it.
 */
#include "mpr/numericError/NumericErrorToleranceCheck.h"

using mpr::NumericErrorCalculator;
using ErrorComparison = int (NumericErrorCalculator::*)(double) const;

static bool checkOneTolerance(NumericErrorCalculator const& aCalculator, ToleranceSide aSide, ErrorComparison aCompare,
                              ktboost::optional<double> const& aTolerance)
{
    // An absent tolerance gives the answer that leaves the others to decide: true under `&&`,
    // false under `||`.
    if (!aTolerance) return aSide == ToleranceSide::Within;
    if (aSide == ToleranceSide::Above) return (aCalculator.*aCompare)(*aTolerance) == 1;
    if (aSide == ToleranceSide::Below) return (aCalculator.*aCompare)(-*aTolerance) == -1;

    const int sign = aCalculator.getErrorSign();
    if (sign == 0) return true;
    // A NaN error meets a tolerance only if it is the difference of two equal infinities.
    if (sign != 1 && sign != -1) return aCalculator.compareValueWithReference() == 0;
    // The bound takes the error's sign: an error of -3 under a tolerance of 5 is compared with -5,
    // gives 1, and passes.
    const int order = (aCalculator.*aCompare)(sign * *aTolerance);
    return order == 0 || order == -sign;
}

bool NumericErrorToleranceCheck::checkTolerances(NumericErrorCalculator const& aCalculator, ToleranceSide aSide) const
{
    const auto absolute = [&] {
        return checkOneTolerance(aCalculator, aSide, &NumericErrorCalculator::compareErrorWithAbsoluteTolerance,
                                 fAbsoluteTolerance);
    };
    const auto relative = [&] {
        return checkOneTolerance(aCalculator, aSide, &NumericErrorCalculator::compareErrorWithRelativeTolerance,
                                 fRelativeTolerance);
    };
    const auto bits = [&] {
        return checkOneTolerance(aCalculator, aSide, &NumericErrorCalculator::compareErrorWithBitTolerance,
                                 fBitTolerance);
    };
    return aSide == ToleranceSide::Within ? absolute() && relative() && bits() : absolute() || relative() || bits();
}
