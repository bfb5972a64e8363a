/*
 * Builds a second, slow calculation of errors and verdicts in exact fractions and holds the
 * calculator, the conversion diagnostic and the design range check to it. The first test places a
 * value and a reference of many types near chosen targets, derives the exact error from what was
 * really stored, and tries tolerances on and right beside that error. The second test uses decimal
 * slopes, where a double can't state the bound exactly, and so works in whole hundredths. Both end
 * in the same helper, which gives one tolerance at a time to the diagnostic and to the range check
 * and expects them to agree.
 */
#include "mpr/exact/plainValue.h"
#include "mpr/numericError/NumericErrorCalculator.h"
#include "mpr/numericError/scalars.h"

#include <ktvarnex/mpr/conversionDiagnostic/ConversionDiagnosticFactory.h>
#include <ktvarnex/mpr/designRange/DesignRangeCheck.h>

#include <gtest/gtest.h>

#include <array>
#include <cmath>

// Errors, tolerance verdicts and statuses of finite values, against a plain calculation in fractions.

namespace errorTests {
namespace {

using Status = ConversionDiagnosticStatus;

/// A scalar, its real-world value, and the distance to the next value of larger magnitude.
struct Sample {
    // The value must be derived from the stored bits and not from the number asked for, since
    // storing it may round or clamp it.
    Scalars scalar;
    Fraction value, eps;
    bool isFloatingPowerOfTwo = false;
};

Fraction slopeOf(fxpDataTypeProp const& aType)
{
    // A fraction takes over the double bit for bit, so a factor such as 1.3 counts here as the
    // double nearest to it.
    return timesPowerOfTwo(Fraction(aType.slopeAdjustmentFactor), aType.fixedExponent);
}

Wide floorOf(Fraction const& aValue)
{
    // Integer division truncates towards zero: -7/2 gives -3, which is greater than -3.5, and so
    // one is subtracted to reach -4.
    const Wide truncated = numerator(aValue) / denominator(aValue);
    return Fraction(truncated) > aValue ? truncated - 1 : truncated;
}

/// The exponent of the leading bit of a value whose denominator is a power of two.
int log2Of(Fraction const& aValue) { return int(msb(abs(numerator(aValue)))) - int(msb(denominator(aValue))); }

Sample floatingSample(fxpDataTypeProp const& aType, double aStored)
{
    const Scalars scalar(aType, aStored);
    // Reading the number back includes the rounding to single or half, so the sample describes
    // what the container holds.
    const Fraction number(*mpr::floatingNumber(scalar[0]));
    // A scaled double steps by its slope at any magnitude, so its eps doesn't depend on the number
    // and isn't halved at powers of two.
    if (isScaledDouble(aType)) return {scalar, number * slopeOf(aType) + Fraction(aType.bias), slopeOf(aType)};

    // The pairs are the fraction bits of the format and the exponent of its smallest subnormal
    // number.
    const auto [fractionBits, lowest] = isHalf(aType)         ? std::pair(10, -24)
                                        : isSingleMode(aType) ? std::pair(23, -149)
                                                              : std::pair(52, -1074);
    // Zero has no leading bit, so it must return before log2Of is called. Its next value is the
    // smallest subnormal.
    if (number == 0) return {scalar, number, timesPowerOfTwo(1, lowest)};
    // For a half near 3.33 the leading bit is 2^1, which gives an eps of 2^(1 - 10) = 2^-9. The
    // maximum keeps subnormal numbers at their constant spacing.
    return {scalar, number, timesPowerOfTwo(1, std::max(log2Of(number) - fractionBits, lowest)),
            abs(number) == timesPowerOfTwo(1, log2Of(number))};
}

/// The value of a type next to a given one, or the end of its range.
Sample sampleNear(fxpDataTypeProp const& aType, Fraction const& aValue)
{
    const Fraction ideal = (aValue - Fraction(aType.bias)) / slopeOf(aType);
    if (isFloating(aType)) {
        // The limits lie a little inside each format's range, so that a target such as 2^210
        // becomes a large finite number and not infinity.
        const double largest = isHalf(aType) ? 6e4 : isSingleMode(aType) ? 3e38 : 1e300;
        return floatingSample(aType, std::clamp(ideal.convert_to<double>(), -largest, largest));
    }
    // For s(8) the end is 2^7, which allows -128 to 127; for u(8) it is 2^8, which allows 0 to
    // 255.
    const Wide end = Wide(1) << (aType.wordLength - isSigned(aType));
    const Wide stored = std::clamp<Wide>(floorOf(ideal), isSigned(aType) ? -end : 0, end - 1);
    Scalars scalar(aType, 0.0);
    // Adding 2^512 turns a negative number into its two's complement pattern without changing the
    // bytes that are written. Stored -3 gives 253 in the lowest byte and 255 in all higher ones,
    // which extends the sign through the container.
    const Wide bits = stored + (Wide(1) << 512);
    for (std::byte* byte = scalar.at(0); byte != scalar.at(1); ++byte)
        *byte = std::byte(int(bits >> 8 * (byte - scalar.at(0)) & 255));
    return {scalar, Fraction(stored) * slopeOf(aType) + Fraction(aType.bias), slopeOf(aType)};
}

/// Rounded to 62 or 63 bits with ties upwards, then to a double.
double twiceRounded(Fraction const& aDividend, Fraction const& aDivisor)
{
    if (aDividend == 0) return 0.0;
    // The logarithms ignore the fraction, so the quotient may be almost twice as large or as small
    // as their difference suggests. Scaled by this exponent it lies between 2^61 and 2^63. For 1/4
    // over 3/4 they are -2 and -1, the exponent is -63, and the word is about 2^61.4.
    const int exponent = log2Of(aDividend) - log2Of(aDivisor) - 62;
    const Wide word = floorOf(timesPowerOfTwo(aDividend / aDivisor, -exponent) + Fraction(0.5));
    return std::ldexp(word.sign() * double(abs(word).convert_to<std::uint64_t>()), exponent);
}

Status statusOfMiss(Sample const& aValue, double aErrorInEps)
{
    // The limits are not symmetric: a miss of exactly one step upwards is an overflow, while one
    // step downwards is not yet.
    if (isFixedPoint(aValue.scalar.type) && (aErrorInEps >= 1.0 || aErrorInEps < -1.0)) return Status::Overflow;
    return aValue.value == 0 ? Status::Underflow : Status::PrecisionLoss;
}

/// Whether the slope or the bias is a decimal, which a double rounds.
bool isDecimal(fxpDataTypeProp const& aType)
{
    // A binary factor such as 1.25 survives the conversion to float, while 1.1 or -0.1 changes.
    return aType.slopeAdjustmentFactor != float(aType.slopeAdjustmentFactor) || aType.bias != float(aType.bias);
}

/// Gives the diagnostic and the range check one tolerance: the absolute (0), the relative (1) or the one in bits (2).
void expectStatus(Scalars const& aValue, Scalars const& aReference, std::size_t aKind, double aTolerance,
                  Status aExpected)
{
    // The other two tolerances stay empty and so can't decide the outcome in place of the one
    // under test.
    std::array<Tolerance, 3> given;
    given[aKind] = aTolerance;
    const ConversionDiagnosticResult result =
        ConversionDiagnosticFactory(given[0], given[1], given[2])
            .getConversionDiagnosticObj(aValue.data(), aValue.type, aReference.data(), aReference.type, 1, false)
            ->diagnoseElementAtIndex(0, true);
    EXPECT_EQ(result.error, mpr::NumericErrorCalculator(aValue[0], aReference[0]).getError());
    EXPECT_EQ(result.status, aExpected) << "tolerance " << aKind << " of " << aTolerance;

    // The reference is both minimum and maximum, so the checker has to reject exactly the values
    // that the diagnostic finds out of tolerance. A violation of the minimum then means a negative
    // error.
    const auto checker =
        DesignRangeCheck().makeMinMaxChecker(aReference.data(), aReference.type, aReference.data(), aReference.type,
                                             aValue.type, false, given[0], given[1], given[2]);
    EXPECT_EQ(checker->check(aValue.data(), 1), aExpected != Status::WithinTolerance)
        << "tolerance " << aKind << " of " << aTolerance;
    for (auto const& violation : checker->diagnostics({1})) EXPECT_EQ(violation.fIsMin, result.error < 0);
}

/// Tries each tolerance at the double nearest to the error and at its two neighbours. Returns how often the error lay
/// exactly on the bound.
int expectPlainResults(Sample const& aValue, Sample const& aReference)
{
    Scalars const &value = aValue.scalar, &reference = aReference.scalar;
    SCOPED_TRACE(nameOf(value) + " against " + nameOf(reference));
    const Fraction error = aValue.value - aReference.value;
    const mpr::NumericErrorCalculator calculator(value[0], reference[0]);
    const double inEps = twiceRounded(error, aValue.eps);
    EXPECT_EQ(calculator.getErrorSign(), error.sign());
    EXPECT_EQ(calculator.getErrorInEps(), inEps);
    if (aReference.value != 0) {
        EXPECT_EQ(calculator.getRelativeError(), twiceRounded(error, aReference.value));
    }
    // A long difference is summed 64 bits at a time, which may miss the nearest double by one.
    EXPECT_LE(abs(Fraction(calculator.getError()) - error), timesPowerOfTwo(abs(error), -52));
    if (error == 0 || isDecimal(value.type) || isDecimal(reference.type)) return 0; // decimals blur the bound

    // The spacing halves only on the side towards zero. The reference lies there if the error has
    // the sign of the value: 2 against 1.75 qualifies, -2 against -1.75 as well, but 2 against
    // 2.25 doesn't.
    const bool isHalved = aValue.isFloatingPowerOfTwo && error.sign() == aValue.value.sign();
    const Fraction units[] = {1, abs(aReference.value), timesPowerOfTwo(aValue.eps, -isHalved)};
    int ties = 0;
    for (std::size_t kind = 0; kind < 3; ++kind) {
        // A relative tolerance has no unit if the reference is zero. Any finite number then gives
        // a bound of zero, which a nonzero error exceeds, so 1.0 will do.
        const double nearest = units[kind] == 0 ? 1.0 : twiceRounded(abs(error), units[kind]);
        if (std::isinf(nearest)) continue;
        for (const double tolerance : {std::nextafter(nearest, 0.0), nearest, std::nextafter(nearest, kInf)}) {
            const Fraction bound = Fraction(tolerance) * units[kind];
            const bool exceeds = abs(error) > bound;
            // An error on the bound is still within. Counting these cases shows the caller that
            // the bound itself was hit and not only its neighbours.
            ties += abs(error) == bound;
            expectStatus(value, reference, kind, tolerance,
                         exceeds ? statusOfMiss(aValue, inEps) : Status::WithinTolerance);
        }
    }
    return ties;
}

TEST(EveryTypePair, AgreesWithFractionsOnAndBesideEachTolerance)
{
    const Fraction third = Fraction(1) / Fraction(3), beyondAll = timesPowerOfTwo(1, 210);
    // The thirds are rounded differently by each type, 2 is a power of two with its reference
    // below, a value of 0 leads to underflow, and the huge targets end at the limits of each
    // range.
    const std::pair<Fraction, Fraction> targets[] = {{third * 10, third * 10}, {-third, -third},
                                                     {2, Fraction(1.75)},      {0, 1},
                                                     {beyondAll, -beyondAll},  {-beyondAll, 0}};
    int ties = 0;
    for (auto const& [valueTarget, referenceTarget] : targets) {
        std::vector<Sample> values, references;
        for (fxpDataTypeProp const& type : everyKindOfType()) {
            values.push_back(sampleNear(type, valueTarget));
            references.push_back(sampleNear(type, referenceTarget));
        }
        for (Sample const& value : values)
            for (Sample const& reference : references) {
                if (isDoubleMode(value.scalar.type) && isDoubleMode(reference.scalar.type)) continue; // rounded error
                ties += expectPlainResults(value, reference);
                ASSERT_FALSE(HasFailure());
            }
    }
    EXPECT_GT(ties, 1000);
}

/// A type for values in whole hundredths, so that plain integers tell what is meant. As a double, 0.1 is rounded.
struct Hundredths {
    fxpDataTypeProp type;
    int slope, bias;

    // The division truncates, so the result moves from the wanted number towards the bias. With
    // slope 70 and bias 30, 2000 becomes 1970 / 70 = 28 steps, which is 1990.
    int nearest(int aValue) const { return (aValue - bias) / slope * slope + bias; }
    Scalars scalar(int aValue) const
    {
        return {type, isTrueFloat(type) ? aValue / 100.0 : double((aValue - bias) / slope)};
    }
};

/// The status of a value that misses its tolerance.
Status statusOf(Hundredths const& aType, int aValue, int aError)
{
    if (isFixedPoint(aType.type) && (aError >= aType.slope || aError < -aType.slope)) return Status::Overflow;
    return aValue == 0 ? Status::Underflow : Status::PrecisionLoss;
}

TEST(EveryTypePair, TakesADecimalOnItsToleranceForWithin)
{
    std::vector<Hundredths> types = {{kDoubleType, 1, 0}, {kSingleType, 25, 0}, {kHalfType, 25, 0}, {s(16, -2), 25, 0}};
    for (auto const& [slope, bias] : {std::pair(10, 0), {10, -4000}, {1, -27315}, {7, 0}, {70, 30}, {100, 30}})
        for (const int length : {16, 64, 150}) {
            const fxpDataTypeProp type = sensorType(true, length, slope / 100.0, bias / 100.0);
            types.push_back({type, slope, bias});
            if (length == 16) types.push_back({scaledDouble(type), slope, bias});
        }

    for (Hundredths const& type : types)
        for (Hundredths const& referenceType : types) {
            if (isBinaryPoint(type.type) && isBinaryPoint(referenceType.type)) continue; // these compare exactly
            for (const int target : {-3210, 0, 7, 2000})
                for (const int distance : {-700, -7, 0, 100}) {
                    // The value is put on its own grid after the distance is added, so the error
                    // may differ from the distance. With reference slope 7 and value slope 10,
                    // target 2000 gives 1995, then 2095 becomes 2090 and the error is 95.
                    const int reference = referenceType.nearest(target), value = type.nearest(reference + distance),
                              error = value - reference;
                    const Scalars first = type.scalar(value), second = referenceType.scalar(reference);
                    SCOPED_TRACE(nameOf(first) + " against " + nameOf(second));
                    // The units are 1.00, the reference and one step, all in hundredths. A zero
                    // skips the kind: a reference of zero has no relative bound, and the step of a
                    // true float is no whole number of hundredths.
                    const int units[] = {100, std::abs(reference), isTrueFloat(type.type) ? 0 : type.slope};
                    for (std::size_t kind = 0; kind < 3; ++kind) {
                        if (units[kind] == 0) continue;
                        const double tolerance = std::abs(error) / double(units[kind]);
                        expectStatus(first, second, kind, tolerance, Status::WithinTolerance);
                        // The tolerance is a rounded decimal, so one a billionth smaller has to
                        // fail while the rounded one passes. An error of zero can't be made to
                        // fail this way.
                        if (error != 0)
                            expectStatus(first, second, kind, tolerance * (1 - 1e-9), statusOf(type, value, error));
                        if (HasFailure()) return;
                    }
                }
        }
}

} // namespace
} // namespace errorTests
