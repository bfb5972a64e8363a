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
/// An operation is computed on the ends of its operands, in the output type `aType`. If any result wraps, saturates or
/// divides by zero, the full range of that type is returned. Results that are NaN are ignored; if all are, the range is
/// [-Inf, +Inf] in double. There are two calling forms:
///
/// - With a client and a mode, it computes as the client's target would. Only `cast` and `uminus` take a null client.
/// - With a logger, it saturates, rounds the minimum down and the maximum up, so that the range contains the exact
///   results. Only floating-point arithmetic rounds to nearest, and a step between different slope adjustments rounds
///   its constants. The events are reported to the logger; an infinite result of finite operands is reported as a
///   saturation. Sums and differences round their operands to the slope of `aType` first. Their range can therefore be
///   some steps wider than needed, and an operand that `aType` doesn't hold saturates unless a type has a bias.
///
/// An end that is NaN, a divisor with a bias, or a missing client terminates the process.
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

/// Returns the same stored integers with the scaling of `aType`. The word length may change; the process terminates if
/// they no longer fit.
KTVARNEX_API FixptRange rescale(FixptRange const& aRange, FXP::DataType const& aType);

// Comparisons and logical operations return a boolean range: [0, 0] is always false, [1, 1] always true, and [0, 1]
// either. Ranges that share an end compare as [0, 1], unless both are single values.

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
/// Casts in full precision, without the limits of a target, as the form above does for a null client.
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

/// If the denominator can be zero, both forms return the full range of `aType`; the second also logs a division by
/// zero.
KTVARNEX_API FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, FXP::DataType const& aType,
                               fxpClientProp* aClientProp, FXP::MathMode const& aMode);
KTVARNEX_API FixptRange divide(FixptRange const& aNumerator, FixptRange const& aDenominator, FXP::DataType const& aType,
                               FXP::MathLogger& aLogger);
/// Returns the range of the quotients by the denominator's non-zero values. Only a denominator of [0, 0] counts as a
/// division by zero.
KTVARNEX_API FixptRange divide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                               FXP::DataType const& aType, FXP::MathLogger& aLogger);

// The range of a complex operand or result bounds its real and its imaginary part; either part may also be zero.
// Every intermediate product and sum is rounded and saturated into `aType`. The range of a quotient is therefore only
// reliable if `aType` holds the products of the operands' parts exactly.

KTVARNEX_API FixptRange complexMultiply(FixptRange const& aFirst, FixptRange const& aSecond, FXP::DataType const& aType,
                                        FXP::MathLogger& aLogger);
KTVARNEX_API FixptRange complexDivide_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                                      FXP::DataType const& aType, FXP::MathLogger& aLogger);
/// Divides a real numerator by a complex denominator.
KTVARNEX_API FixptRange realDivideComplex_IgnoreDivByZero(FixptRange const& aNumerator, FixptRange const& aDenominator,
                                                          FXP::DataType const& aType, FXP::MathLogger& aLogger);

} // namespace FixptRangeMath
