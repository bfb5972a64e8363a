#pragma once

#include <ktvarnex/Range/FixptRange.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_data/MathControl.h>

/// Interval arithmetic: the range of a result, given the ranges of its operands.
///
///     FixptRangeMath::FixptRangeMathLogger logger;
///     const FixptRange power = FixptRangeMath::multiply(voltage, current, type, logger);
///     if (logger.fullRangeEventOccurred()) ... // `type` is too short
///
/// An operation is computed on the ends of its operands, in the output type `aType`. As soon as one result wraps,
/// saturates or divides by zero, the answer is the full range of that type. Results that are NaN are left out; when
/// all are, the answer is the whole number line in double. There are two calling forms:
///
/// - With a client and a mode, it computes as the client's target would. Only `cast` and `uminus` take a null client.
/// - With a logger, it saturates and rounds outwards, so that the answer holds the exact results. The logger hears of
///   the events; finite operands with an infinite floating result count as a saturation.
///
/// An end that is NaN, a divisor with a bias and a missing client end the process.
namespace FixptRangeMath {

/// Remembers which events have occurred.
class KTVARNEX_API FixptRangeMathLogger : public FXP::MathLogger {
public:
    ~FixptRangeMathLogger() override;
    void logOverflow() override { fOverflow = true; }
    void logSaturation() override { fSaturation = true; }
    void logDivideByZero() override { fDivideByZero = true; }

    bool overflowOccurred() const { return fOverflow; }
    bool saturationOccurred() const { return fSaturation; }
    bool divideByZeroOccurred() const { return fDivideByZero; }
    bool fullRangeEventOccurred() const { return fOverflow || fSaturation || fDivideByZero; }

private:
    bool fOverflow = false, fSaturation = false, fDivideByZero = false;
};

/// The same stored integers under another scaling. The word length may change, provided that they still fit.
KTVARNEX_API FixptRange rescale(FixptRange const& aRange, FXP::DataType const& aType);

// Comparisons and logical operations give a boolean range: [0, 0] is never, [1, 1] always, [0, 1] undecided.
// Ranges that touch are undecided, unless both are single values.

KTVARNEX_API FixptRange isLessThan(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                                   FXP::MathMode const& aMode);
KTVARNEX_API FixptRange isLessThanOrEqual(FixptRange const& aFirst, FixptRange const& aSecond,
                                          fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange isGreaterThan(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                                      FXP::MathMode const& aMode);
KTVARNEX_API FixptRange isGreaterThanOrEqual(FixptRange const& aFirst, FixptRange const& aSecond,
                                             fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange isEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                                FXP::MathMode const& aMode);
KTVARNEX_API FixptRange isNotEqual(FixptRange const& aFirst, FixptRange const& aSecond, fxpClientProp* aClientProp,
                                   FXP::MathMode const& aMode);

KTVARNEX_API FixptRange logicalAnd(FixptRange const& aFirst, FixptRange const& aSecond);
KTVARNEX_API FixptRange logicalOr(FixptRange const& aFirst, FixptRange const& aSecond);
KTVARNEX_API FixptRange logicalNot(FixptRange const& aRange, fxpClientProp* aClientProp, FXP::MathMode const& aMode);

KTVARNEX_API FixptRange cast(FixptRange const& aRange, FXP::DataType const& aType, fxpClientProp* aClientProp,
                             FXP::MathMode const& aMode);
/// As with a null client: no target limits it.
KTVARNEX_API FixptRange cast(FixptRange const& aRange, FXP::DataType const& aType, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange cast(FixptRange const& aRange, FXP::DataType const& aType, FXP::MathLogger& aLogger);

KTVARNEX_API FixptRange uminus(FixptRange const& aRange, FXP::DataType const& aType, fxpClientProp* aClientProp,
                               FXP::MathMode const& aMode);
KTVARNEX_API FixptRange uminus(FixptRange const& aRange, FXP::DataType const& aType, FXP::MathLogger& aLogger);

KTVARNEX_API FixptRange add(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                            fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange add(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                            FXP::MathLogger& aLogger);

KTVARNEX_API FixptRange minus(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                              fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange minus(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                              FXP::MathLogger& aLogger);

KTVARNEX_API FixptRange multiply(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                                 fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange multiply(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                                 FXP::MathLogger& aLogger);

/// A denominator that can be zero gives the full range.
KTVARNEX_API FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, FXP::DataType const& aType,
                               fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, FXP::DataType const& aType,
                               FXP::MathLogger& aLogger);
/// Bounds the quotients by the denominator's values other than zero. Only [0, 0] is a division by zero.
KTVARNEX_API FixptRange divide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                               FXP::DataType const& aType, FXP::MathLogger& aLogger);

// The range of a complex operand or result bounds its real and its imaginary part; either part may also be zero.
// Every intermediate product and sum is rounded and saturated into `aType`.

KTVARNEX_API FixptRange complexMultiply(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                                        FXP::MathLogger& aLogger);
KTVARNEX_API FixptRange complexDivide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                                      FXP::DataType const& aType, FXP::MathLogger& aLogger);
/// A real numerator over a complex denominator.
KTVARNEX_API FixptRange realDivideComplex_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                                          FXP::DataType const& aType, FXP::MathLogger& aLogger);

} // namespace FixptRangeMath
