#pragma once

#include "fx1/fxp_util/lookup/PlainFormat.h"
#include "fx1/fxp_util/lookup/levels.h"
#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"

#include <array>
#include <cstdint>

/// The levels of an interpolation in machine numbers, for types that suit `PlainFormat` and blocks that log no values.
/// They report nothing: an element in which a value would wrap or saturate is left to `GeneralLevels`.
namespace lookup {

/// What both kinds of plain levels share.
class PlainLevels {
public:
    void log(unsigned int, auto const&) const {}

protected:
    static bool suits(LevelsRequest const& aRequest)
    {
        // With such an exponent, 1 - f is exact in a double and in a 64-bit integer.
        constexpr int kFinestFraction = -48;
        fxpDataTypeProp const& fraction = aRequest.fractionType;
        return PlainFormat::suits(*aRequest.table.loggingDataType) &&
               PlainFormat::suits(*aRequest.out.loggingDataType) && PlainFormat::suits(fraction) &&
               fraction.fixedExponent <= 0 && fraction.fixedExponent >= kFinestFraction &&
               !logsValues(aRequest.block) && !logsValues(aRequest.intermediateBlock) &&
               (aRequest.out.isComplex != 0 ? aRequest.table.isComplex != 0 : aRequest.intermediate.isComplex == 0);
    }
    explicit PlainLevels(LevelsRequest const& aRequest)
        : fTable(*aRequest.table.loggingDataType), fFraction(aRequest.fractionType),
          fOut(*aRequest.out.loggingDataType), fRounding(castRounding(aRequest.choices.rounding)),
          fIsWeighted(aRequest.isWeighted)
    {
    }

    std::int64_t storedFraction(fxpScalarOversized const& aFraction) const
    {
        return fFraction.range.wrap(aFraction.FixPt[0]);
    }
    /// Rounds a double to units of 2^aExponent; false when 64 bits don't hold the result.
    bool quantize(std::int64_t& aOut, double aValue, int aExponent) const
    {
        const auto [stored, event] =
            mpr::castDouble(aValue, makeFixedPoint(true, 64, aExponent), fRounding, FXP_OVERFLOW_SATURATE);
        aOut = std::int64_t(stored);
        return event == mpr::Event::none;
    }
    bool writeWord(char* aOut, std::int64_t aStored) const
    {
        if (!fOut.holds(aStored)) return false;
        fOut.writeStored(aOut, aStored);
        return true;
    }

    const PlainFormat fTable, fFraction, fOut;
    const fxpModeRounding fRounding;
    const bool fIsWeighted;
};

/// For intermediate results in double.
class DoubleLevels : public PlainLevels {
public:
    using Value = double;

    static bool suits(LevelsRequest const& aRequest)
    {
        // A cast that scales a double down may underflow before it rounds, which `write` doesn't imitate.
        fxpDataTypeProp const& result = *aRequest.intermediate.loggingDataType;
        return isDoubleMode(result) && PlainFormat::suits(result) && PlainLevels::suits(aRequest) &&
               aRequest.out.loggingDataType->fixedExponent <= 0;
    }
    explicit DoubleLevels(LevelsRequest const& aRequest) : PlainLevels(aRequest) {}

    double read(char const* aElement) const { return fTable.real(aElement); }
    bool convertTableValue(double&) const { return true; }
    bool step(unsigned int, double& aLower, double aUpper, fxpScalarOversized const& aFraction) const
    {
        const double f = fFraction.isDouble() ? aFraction.FltPt : double(storedFraction(aFraction)) * fFraction.unit;
        aLower = fIsWeighted ? (1.0 - f) * aLower + f * aUpper : aLower + f * (aUpper - aLower);
        return true;
    }
    bool write(char* aOut, double aResult) const
    {
        if (fOut.isDouble()) {
            writeUnaligned(aOut, aResult);
            return true;
        }
        std::int64_t stored;
        return quantize(stored, aResult, fOut.exponent) && writeWord(aOut, stored);
    }
};

/// For a table of words, and intermediate results that a signed 64-bit integer holds.
class WordLevels : public PlainLevels {
public:
    using Value = std::int64_t;

    static bool suits(LevelsRequest const& aRequest)
    {
        fxpDataTypeProp const& result = *aRequest.intermediate.loggingDataType;
        // Where nobody chose the type of a difference, it has 64 bits here. A signed one must not need them all.
        const auto suitsStep = [](StepSettings const& aStep) {
            return aStep.isWeighted ||
                   (isWordOfUpTo64Bits(aStep.productType) && isWordOfUpTo64Bits(aStep.operandType) &&
                    isWordOfUpTo64Bits(aStep.differenceType) &&
                    aStep.operandType.wordLength == aStep.differenceType.wordLength &&
                    (!aStep.keepsWholeDifference || aStep.method != kSignedDifference ||
                     magnitudeTop(aStep.valueType) - aStep.operandType.fixedExponent < 62));
        };
        return isWordOfUpTo64Bits(result) && (isSigned(result) || result.wordLength < 64) &&
               PlainLevels::suits(aRequest) && isFixedPoint(*aRequest.table.loggingDataType) &&
               suitsStep(aRequest.stepSettings(false)) && (aRequest.top == 0 || suitsStep(aRequest.stepSettings(true)));
    }
    explicit WordLevels(LevelsRequest const& aRequest)
        : PlainLevels(aRequest), fSteps{Step(aRequest.stepSettings(false)), Step(aRequest.stepSettings(true))},
          fRange(*aRequest.intermediate.loggingDataType, FXP_OVERFLOW_SATURATE),
          fExponent(aRequest.intermediate.loggingDataType->fixedExponent),
          fProductExponent(aRequest.intermediate.dataType->fixedExponent)
    {
    }

    Value read(char const* aElement) const { return fTable.stored(aElement); }
    bool convertTableValue(Value& aValue) const { return shift(aValue, fTable.exponent - fExponent) && holds(aValue); }
    bool step(unsigned int aLevel, Value& aLower, Value aUpper, fxpScalarOversized const& aFraction) const
    {
        Step const& step = fSteps[aLevel > 0];
        if (fFraction.isDouble()) return compute(step, aLower, aUpper, aFraction.FltPt, 1.0);
        return compute(step, aLower, aUpper, storedFraction(aFraction), Value{1} << -fFraction.exponent);
    }
    bool write(char* aOut, Value aResult) const
    {
        if (!fOut.isDouble()) return shift(aResult, fExponent - fOut.exponent) && writeWord(aOut, aResult);
        writeUnaligned(aOut, fxpScalbn(fExponent, double(aResult)));
        return true;
    }

private:
    /// What differs between level 0 and the levels above it.
    struct Step {
        explicit Step(StepSettings const& aSettings)
            : valueExponent(aSettings.valueType.fixedExponent), operandExponent(aSettings.operandType.fixedExponent),
              differenceExponent(aSettings.differenceType.fixedExponent),
              differenceLength(aSettings.keepsWholeDifference ? 64 : aSettings.differenceType.wordLength),
              subtractsSmaller(aSettings.method != kSignedDifference),
              isDifferenceSigned(!subtractsSmaller &&
                                 (aSettings.keepsWholeDifference || isSigned(aSettings.differenceType)))
        {
        }
        int valueExponent, operandExponent, differenceExponent, differenceLength;
        bool subtractsSmaller, isDifferenceSigned;
    };

    /// Like `PlainFormat::isWord`, but of up to 64 bits.
    static bool isWordOfUpTo64Bits(fxpDataTypeProp aType)
    {
        if (aType.wordLength > 64) return false;
        aType.wordLength = std::min(aType.wordLength, 32);
        return PlainFormat::isWord(aType);
    }
    bool holds(Value aValue) const { return aValue >= fRange.least && aValue <= fRange.greatest; }

    // These return false when 64 bits don't hold the result.

    /// Multiplies by 2^aUp, and rounds.
    bool shift(Value& aValue, int aUp) const
    {
        if (aUp > 0) return aUp < 63 && !__builtin_mul_overflow(aValue, Value{1} << aUp, &aValue);
        aValue = mpr::shiftRounded(aValue, -aUp, fRounding);
        return true;
    }
    /// A stored fraction times aValue * 2^aFrom, rounded to units of 2^aTo.
    bool multiply(Value& aOut, Value aFraction, Int128 aValue, int aFrom, int aTo) const
    {
        const int up = fFraction.exponent + aFrom - aTo;
        Int128 product = aValue * aFraction;
        aOut = Value(product);
        if (aOut == product) return shift(aOut, up);
        if (up >= 0) return false;
        product = mpr::shiftRounded(product, -up, fRounding);
        aOut = Value(product);
        return aOut == product;
    }
    bool multiply(Value& aOut, double aFraction, Int128 aValue, int aFrom, int aTo) const
    {
        return quantize(aOut, fxpScalbn(aFrom, double(aValue)) * aFraction, aTo);
    }

    /// The fraction is a double or a stored integer, and `aOne` is 1 in the same form.
    template <class Fraction>
    bool compute(Step const& aStep, Value& aLower, Value aUpper, Fraction aFraction, Fraction aOne) const
    {
        Value term;
        if (fIsWeighted)
            return multiply(aLower, aOne - aFraction, aLower, aStep.valueExponent, fExponent) &&
                   multiply(term, aFraction, aUpper, aStep.valueExponent, fExponent) &&
                   !__builtin_add_overflow(aLower, term, &aLower) && holds(aLower);

        // The processor can't predict whether a table rises or falls, so the direction is a factor and not a branch.
        const Value sign = 1 - 2 * Value(aStep.subtractsSmaller & (aUpper < aLower));
        Value first = aLower, second = aUpper;
        const int operandUp = aStep.valueExponent - aStep.operandExponent;
        if (!shift(first, operandUp) || !shift(second, operandUp)) return false;
        const Int128 difference = extendWord((std::uint64_t(second) - std::uint64_t(first)) * std::uint64_t(sign),
                                             aStep.differenceLength, aStep.isDifferenceSigned);
        return multiply(term, aFraction, difference, aStep.differenceExponent, fProductExponent) &&
               shift(term, fProductExponent - fExponent) && shift(aLower, aStep.valueExponent - fExponent) &&
               !__builtin_mul_overflow(term, sign, &term) && !__builtin_add_overflow(aLower, term, &aLower) &&
               holds(aLower);
    }

    const std::array<Step, 2> fSteps;
    const LaneRange fRange; ///< of the intermediate results
    const int fExponent, fProductExponent;
};

} // namespace lookup
