#include "fx1/fxp_util/lookup/TwoPointStep.h"

#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "mpr/exact/scaledComparison.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <optional>

namespace lookup {
namespace {

/// What all forms share.
class Form : public TwoPointStep {
public:
    Form(StepSettings const& aSettings, Progress& aGoesOn)
        : fSettings(aSettings), fGoesOn(aGoesOn), fRounding(int(aSettings.choices.rounding)),
          fOverflow(int(aSettings.choices.overflow))
    {
    }
    virtual bool prepare() { return true; }

protected:
    bool logs() const { return logsValues(fSettings.intermediateBlock); }
    /// A block's log gets the result from the level anyway, so the step logs it only for a separate intermediate block.
    bool logsResult() const { return fSettings.intermediateBlock != fSettings.block && logs(); }
    void log(double aValue, fxpDataTypeProp const& aType) const
    {
        fxpLogUpdateMinMax(fSettings.intermediateBlock, &aType, &aValue, 1);
    }

    const StepSettings fSettings;
    Progress& fGoesOn;
    const int fRounding, fOverflow;
};

/// y0 + f * (y1 - y0) on real-world values. The template arguments are the precisions of the difference, of the product
/// before it is rounded to that of the sum, and of the sum.
template <class Difference, class Product, class Sum> class FloatingForm final : public Form {
public:
    using Form::Form;

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        fxpDataTypeProp const &valueType = fSettings.valueType, &resultType = fSettings.resultType;
        const Difference difference = real<Difference>(aY1, valueType) - real<Difference>(aY0, valueType);
        const Sum product = Sum(real<Product>(aFraction, fSettings.fractionType) * Product(difference));
        const Sum sum = real<Sum>(aY0, valueType) + product;
        if (fSettings.logsFloatingSteps && logs()) {
            log(product, resultType);
            if (logsResult()) log(sum, resultType);
        }
        return fGoesOn(storeRealWorldValue(fSettings.block, aOut, resultType, sum, fRounding, fOverflow));
    }

private:
    template <class Calc> static Calc real(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
    {
        if constexpr (std::is_same_v<Calc, double>)
            return fhpConvertFat2RwvDbl(&aValue, &aType);
        else
            return fatToRealWorld<float>(aValue, aType);
    }
};

/// A difference type with a bias is one that holds the values. Their difference has no bias and may be negative, so it
/// needs a sign and one more bit.
fxpDataTypeProp withRoomForDifference(fxpDataTypeProp aType)
{
    if (isFixedPoint(aType) && aType.bias != 0.0 && aType.wordLength < FXP_MAX_BITS) {
        aType.isSigned = 1;
        ++aType.wordLength;
    }
    return aType;
}

/// y0 + f * (y1 - y0) with a result in fixed point. The product is rounded to its own type's grid and then to the
/// result's, as is y0, but only their sum is limited to a range. Two values have their bias in common: where the
/// difference type has one, neither the difference nor the product is given any.
///
/// The type of a difference also decides how its product with the fraction is rounded. Therefore each element's
/// difference has one of two types:
/// - If it fits `fDifferenceType`, the type that `InputInfo` documents, it keeps this type, and so the result keeps the
///   bits that this type gives.
/// - If it doesn't fit, it would wrap. It gets `fLongType` instead. Where the larger value minus the smaller only takes
///   the sign bit, that is the same word, read as unsigned. Where nobody chose a difference type, it is a word of 128
///   bits, or a double in place of a single or half. Only a type that the caller chose too short still wraps.
class FixedForm final : public Form {
public:
    using Form::Form;

    bool prepare() override
    {
        StepSettings const& s = fSettings;
        return fGoesOn(fToOperand.prepare(nullptr, withRoomForDifference(s.operandType), s.valueType, fRounding,
                                          FXP_OVERFLOW_WRAP)) &&
               fGoesOn(fDifference.prepare(nullptr, fDifferenceType, fDifferenceType, fRounding, FXP_OVERFLOW_WRAP)) &&
               fGoesOn(fProduct.prepare(s.intermediateBlock, fProductType, s.fractionType, fDifferenceType, fRounding,
                                        fOverflow)) &&
               fGoesOn(fToResult.prepare(s.block, s.resultType, s.valueType, fRounding, fOverflow)) &&
               fGoesOn(
                   fToTerm.prepare(s.intermediateBlock, withoutBias(s.resultType), fProductType, fRounding, fOverflow));
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        const int direction =
            fSettings.method == kSignedDifference ? 1 : fxp_FAT_ValueCompareSameDT(&aY1, &aY0, &fSettings.valueType);
        if (direction == 0 ? !fGoesOn(fToResult.apply(aOut, aY0)) : !addTerm(aOut, aFraction, aY0, aY1, direction < 0))
            return false;
        if (logsResult()) fxpLogUpdateMinMax(fSettings.intermediateBlock, &aOut, &fSettings.resultType);
        return true;
    }

private:
    bool addTerm(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized const& aY0,
                 fxpScalarOversized const& aY1, bool aFalls)
    {
        fxpScalarOversized difference;
        fxpScalarOversized const &minuend = aFalls ? aY0 : aY1, &subtrahend = aFalls ? aY1 : aY0;
        const bool fits = fMayCutDifference && !(isSmall(minuend) && isSmall(subtrahend))
                              ? subtractWhole(difference, minuend, subtrahend)
                              : subtract(difference, minuend, subtrahend);
        if (!fits && !prepareLongProduct()) return false;

        Integer term, start;
        return multiply(term, fits ? fProduct : *fLongProduct, aFraction, difference) &&
               fGoesOn(fToResult.applyUnlimited(start, aY0)) &&
               fGoesOn(storeFitted(fSettings.intermediateBlock, aOut, fSettings.resultType,
                                   aFalls ? start - term : start + term, fSettings.choices.overflow));
    }

    /// Whether the difference of two such values fits its own type. Saves most elements the slower subtraction.
    bool isSmall(fxpScalarOversized const& aValue) const
    {
        return std::abs(fhpConvertFat2RwvDbl(&aValue, &fSettings.valueType)) < fSmallEnd;
    }

    // Both subtractions return whether the difference has its own type, and not `fLongType`. Their plans have
    // no block, so they report nothing and never stop.

    bool subtract(fxpScalarOversized& aDifference, fxpScalarOversized const& aMinuend,
                  fxpScalarOversized const& aSubtrahend) const
    {
        fxpScalarOversized subtrahend;
        fToOperand.apply(aDifference, aMinuend);
        fToOperand.apply(subtrahend, aSubtrahend);
        fDifference.subtract(aDifference, subtrahend);
        // The larger value minus the smaller is never negative. If its sign bit is set, it has to be read as unsigned.
        return fSettings.method == kSignedDifference || !isFixedPoint(fDifferenceType) ||
               !isStoredNegative(aDifference, fDifferenceType);
    }
    /// For a type that nobody chose and that may be too short: nothing is cut off. Few elements need it, and inlined it
    /// would slow down the others.
    [[gnu::noinline]] bool subtractWhole(fxpScalarOversized& aDifference, fxpScalarOversized const& aMinuend,
                                         fxpScalarOversized const& aSubtrahend)
    {
        fxpDataTypeProp const &type = fDifferenceType, &valueType = fSettings.valueType;
        if (!isFixedPoint(type)) {
            subtract(aDifference, aMinuend, aSubtrahend);
            if (std::isfinite(fhpConvertFat2RwvDbl(&aDifference, &type))) return true;
            aDifference.FltPt =
                fhpConvertFat2RwvDbl(&aMinuend, &valueType) - fhpConvertFat2RwvDbl(&aSubtrahend, &valueType);
            return false;
        }
        Integer difference, subtrahend;
        fToOperand.applyUnlimited(difference, aMinuend);
        fToOperand.applyUnlimited(subtrahend, aSubtrahend);
        difference = difference - subtrahend;
        const bool fits = mpr::fit(difference, type, FXP_OVERFLOW_WRAP).event == mpr::Event::none;
        if (fits) {
            storeBits(aDifference, type, Uint128(difference.lowBits128()));
        } else {
            // A difference of more than 128 bits gives up its lowest ones.
            fxpDataTypeProp held = longDifferenceType();
            const std::int64_t excess = std::max<std::int64_t>(difference.length() + isSigned(held) - FXP_MAX_BITS, 0);
            held.fixedExponent += int(excess);
            if (!sameType(held, fLongType)) fLongProduct.reset();
            fLongType = held;
            storeBits(aDifference, held, Uint128((difference >> excess).lowBits128()));
        }
        return fits;
    }

    /// Logs the product, and gives it in units of the result.
    bool multiply(Integer& aTerm, ProductPlan const& aProduct, fxpScalarOversized const& aFraction,
                  fxpScalarOversized const& aDifference) const
    {
        fxpDataTypeProp const& type = fProductType;
        if (isFloating(type)) {
            fxpScalarOversized product;
            if (!fGoesOn(aProduct.apply(product, aFraction, aDifference))) return false;
            fxpLogUpdateMinMax(fSettings.intermediateBlock, &product, &type);
            return fGoesOn(fToTerm.applyUnlimited(aTerm, product));
        }
        if (!fGoesOn(aProduct.applyUnlimited(aTerm, aFraction, aDifference))) return false;
        if (logs())
            log(scaledInteger<double>(aTerm, type.fixedExponent) * type.slopeAdjustmentFactor + type.bias, type);
        return fGoesOn(fToTerm.applyUnlimited(aTerm));
    }

    /// Whether nobody chose the type of the difference, and it is too short for some values.
    bool mayCutDifference() const
    {
        StepSettings const& s = fSettings;
        if (!s.keepsWholeDifference) return false;
        if (!isFixedPoint(fDifferenceType)) return isSingleOrHalf(fDifferenceType);
        return s.method == kSignedDifference || !sameSlopeAndBias(s.operandType, s.valueType) ||
               fxpRadixCastMayOverflow(&s.operandType, &s.valueType, s.choices.rounding, FXP_OVERFLOW_SATURATE);
    }
    /// The type for a difference that doesn't fit its own type.
    fxpDataTypeProp longDifferenceType() const
    {
        if (!isFixedPoint(fDifferenceType)) return kDoubleType;
        fxpDataTypeProp type = fDifferenceType;
        type.isSigned = fSettings.method == kSignedDifference;
        if (fMayCutDifference) type.wordLength = FXP_MAX_BITS;
        return type;
    }
    [[gnu::noinline]] bool prepareLongProduct()
    {
        if (fLongProduct != nullptr) return true;
        fLongProduct = std::make_unique<ProductPlan>(ProductPlan::Operation::multiply);
        // Singles would lose the low bits of a difference that is so much longer than the result.
        fxpDataTypeProp const& fraction = fSettings.fractionType;
        return fGoesOn(fLongProduct->prepare(fSettings.intermediateBlock, fProductType,
                                             isSingleOrHalf(fraction) ? kDoubleType : fraction, fLongType, fRounding,
                                             fOverflow));
    }

    const fxpDataTypeProp fDifferenceType = withoutBias(withRoomForDifference(fSettings.differenceType));
    const fxpDataTypeProp fProductType =
        fSettings.differenceType.bias != 0.0 ? withoutBias(fSettings.productType) : fSettings.productType;
    CastPlan fToOperand, fToResult, fToTerm;
    SumPlan fDifference;
    ProductPlan fProduct{ProductPlan::Operation::multiply};
    const bool fMayCutDifference = mayCutDifference();
    const double fSmallEnd =
        isFixedPoint(fDifferenceType) && isSigned(fDifferenceType) && isBinaryPoint(fSettings.differenceType)
            ? std::ldexp(1.0, int(magnitudeTop(fDifferenceType)) - 2)
            : 0.0;
    fxpDataTypeProp fLongType = longDifferenceType(); ///< of the last difference that didn't fit its own type
    std::unique_ptr<ProductPlan> fLongProduct;        ///< for a difference of that type; made when needed
};

/// 1 - f as a binary-point value. It is exact unless its significant bits are more than a fat value holds.
mpr::ExactValue complementOf(fxpScalarOversized const& aFraction, fxpDataTypeProp const& aType)
{
    mpr::ExactValue complement = mpr::subtract({1, makeFixedPoint(false, 1)}, exactValue(aFraction, aType));
    if (complement.type.wordLength <= FXP_MAX_BITS) return complement;
    const fxpDataTypeProp type = limitedToMaxBits(mpr::getMinimalType(complement));
    return {mpr::roundTo(complement, type.fixedExponent, FXP_ROUND_FLOOR), type};
}

/// (1 - f) * y0 + f * y1. Nothing is logged.
class WeightedForm : public Form {
public:
    using Form::Form;

protected:
    bool prepareUpperProduct()
    {
        StepSettings const& s = fSettings;
        if (!hasExactValues(s.fractionType) &&
            !fGoesOn(fComplement.prepare(s.block, s.fractionType, s.fractionType, fRounding, fOverflow)))
            return false;
        return fGoesOn(fUpperProduct.prepare(s.block, fProductType, s.fractionType, fValueType, fRounding, fOverflow));
    }
    /// Computes the weight 1 - f, and prepares its product with y0.
    bool prepareLowerProduct(fxpScalarOversized& aWeight, fxpScalarOversized const& aFraction)
    {
        fxpDataTypeProp type = fSettings.fractionType;
        if (hasExactValues(type)) {
            const mpr::ExactValue complement = complementOf(aFraction, type);
            type = complement.type;
            storeBits(aWeight, type, Uint128(complement.value.lowBits128()));
        } else if (!fGoesOn(storeRealWorldValue(fSettings.block, aWeight, type, 1.0, fRounding, fOverflow)) ||
                   !fGoesOn(fComplement.subtract(aWeight, aFraction))) {
            return false;
        }
        // The weight's type changes from value to value only for a very long or a slope-scaled fraction.
        if (fLowerProduct && sameType(type, fWeightType)) return true;
        fWeightType = type;
        return fGoesOn(fLowerProduct.emplace(ProductPlan::Operation::multiply)
                           .prepare(fSettings.block, fProductType, type, fValueType, fRounding, fOverflow));
    }

    fxpDataTypeProp fValueType = fSettings.valueType, fProductType = fSettings.resultType, fWeightType = {};
    SumPlan fComplement;
    std::optional<ProductPlan> fLowerProduct;
    ProductPlan fUpperProduct{ProductPlan::Operation::multiply};
};

class FloatingWeightedForm final : public WeightedForm {
public:
    using WeightedForm::WeightedForm;

    bool prepare() override
    {
        // The slope adjustment and the bias of the values are then applied to the sum.
        if (hasSlopeOrBias(fSettings.valueType) && isDoubleOrSingle(fSettings.fractionType)) {
            fValueType = toBinaryPoint(fValueType);
            if (!fRescaling.emplace(fSettings, fGoesOn).prepare()) return false;
        }
        return prepareUpperProduct() &&
               fGoesOn(fSum.prepare(fSettings.block, fProductType, fProductType, fRounding, fOverflow));
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        fxpScalarOversized weight;
        return prepareLowerProduct(weight, aFraction) && fGoesOn(fLowerProduct->apply(aOut, weight, aY0)) &&
               fGoesOn(fUpperProduct.apply(aY1, aFraction, aY1)) && fGoesOn(fSum.add(aOut, aY1)) &&
               (!fRescaling || fRescaling->apply(aOut));
    }

private:
    SumPlan fSum;
    std::optional<Rescaling> fRescaling;
};

/// The weighted form with a result in fixed point, which has the slope adjustment and the bias of the values. The
/// products are rounded to the result's grid, but only their sum is limited to a range.
class FixedWeightedForm final : public WeightedForm {
public:
    using WeightedForm::WeightedForm;

    bool prepare() override
    {
        // The weights add up to 1, so the sum has the bias that values and result have in common.
        fValueType.bias = fProductType.bias = 0.0;
        return prepareUpperProduct();
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        fxpScalarOversized weight;
        Integer sum, term;
        return prepareLowerProduct(weight, aFraction) && fGoesOn(fLowerProduct->applyUnlimited(sum, weight, aY0)) &&
               fGoesOn(fUpperProduct.applyUnlimited(term, aFraction, aY1)) &&
               fGoesOn(
                   storeFitted(fSettings.block, aOut, fSettings.resultType, sum + term, fSettings.choices.overflow));
    }
};

/// The weighted form with a result that has another slope adjustment or bias than the values. The sum is exact and is
/// cast once. Two rounded products would miss it by up to two units, even between equal values.
class ScaledWeightedForm final : public Form {
public:
    using Form::Form;

    static bool suits(StepSettings const& aSettings)
    {
        fxpDataTypeProp const& value = aSettings.valueType;
        return hasExactValues(aSettings.resultType) && (hasExactValues(value) || isFloating(value)) &&
               !sameSlopeAndBias(isTrueFloat(value) ? toBinaryPoint(value) : value, aSettings.resultType);
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        fxpDataTypeProp const &valueType = fSettings.valueType, &fractionType = fSettings.fractionType;
        const double f = fhpConvertFat2RwvDbl(&aFraction, &fractionType);
        const double y0 = fhpConvertFat2RwvDbl(&aY0, &valueType), y1 = fhpConvertFat2RwvDbl(&aY1, &valueType);
        const double sum = (1.0 - f) * y0 + f * y1;
        if (!std::isfinite(sum))
            return fGoesOn(storeRealWorldValue(fSettings.block, aOut, fSettings.resultType, sum, fRounding, fOverflow));

        // The weights add up to 1, so a sum of stored integers keeps their slope adjustment and bias.
        const auto inUnits = [&](fxpScalarOversized const& aValue, double aReal) {
            if (isFloating(valueType)) return exactNumber(aReal);
            return mpr::ExactValue{storedInteger(aValue, valueType), toBinaryPoint(valueType)};
        };
        const mpr::ExactValue start = inUnits(aY0, y0);
        const mpr::ExactValue fraction =
            hasExactValues(fractionType) ? exactValue(aFraction, fractionType) : exactNumber(f);
        return store(aOut, mpr::add(start, mpr::multiply(fraction, mpr::subtract(inUnits(aY1, y1), start))),
                     roundingError(fractionType, f, f * (y1 - y0)) + roundingError(valueType, y0, (1.0 - f) * y0) +
                         roundingError(valueType, y1, f * y1));
    }

private:
    static mpr::ExactValue exactNumber(double aNumber)
    {
        // The exponent of a floating 0 would make the sum a thousand bits long.
        return aNumber == 0.0 ? mpr::ExactValue{0, makeFixedPoint(false, 1)} : mpr::exactFloat(aNumber);
    }
    /// The error that a term may have because a number in it was rounded to a floating type. A number that doesn't use
    /// the type's last bits, such as 0.5, is taken as exact.
    static double roundingError(fxpDataTypeProp const& aType, double aNumber, double aTerm)
    {
        if (!isFloating(aType) || aNumber == 0.0) return 0.0;
        const int mantissaBits = floatingFormat(aType).mantissaBits;
        const Integer mantissa = mpr::exactFloat(aNumber).value;
        const bool isShort = mantissa.length() - mantissa.trailingZeros() <= mantissaBits * 3 / 4;
        return isShort ? 0.0 : std::ldexp(std::abs(aTerm), -mantissaBits);
    }

    /// Casts a sum, which has the scaling of the values. `aError` is its error from floating numbers.
    bool store(fxpScalarOversized& aOut, mpr::ExactValue const& aSum, double aError) const
    {
        fxpDataTypeProp const &valueType = fSettings.valueType, &out = fSettings.resultType;
        mpr::ExactValue sum = aSum;
        double noise = aError;
        if (!isFloating(valueType)) {
            fxpDataTypeProp type = valueType;
            type.fixedExponent = aSum.type.fixedExponent;
            sum = mpr::scale(aSum.value, type);
            noise += mpr::scalingNoise(valueType, mpr::toDouble(sum.value, sum.type.fixedExponent));
        }
        noise += mpr::scalingNoise(out, mpr::toDouble(sum.value, sum.type.fixedExponent));
        // Rounding must not make a whole unit of a rounding error. So a sum that may be meant to be a multiple of half
        // a unit is rounded as that multiple.
        const fxpDataTypeProp halves =
            makeFixedPoint(true, storedLength(out) + 3, out.fixedExponent - 1, out.slopeAdjustmentFactor, out.bias);
        const Integer nearest = mpr::nearestStored(sum, halves);
        const mpr::ExactValue multiple = mpr::scale(nearest, halves);
        const bool isMeant = mpr::compareWithNoise(sum, multiple, noise, totalSlope(halves)) == 0;
        if (isBoolean(out)) {
            storeBits(aOut, out, !isMeant || nearest != 0);
            return true;
        }
        // A division tests for overflow before it rounds. Two more bits leave that test to `fit`.
        const fxpDataTypeProp roomy =
            makeFixedPoint(true, out.wordLength + 2, out.fixedExponent, out.slopeAdjustmentFactor, out.bias);
        const mpr::Quotient quotient =
            mpr::divideIntoScaled(isMeant ? multiple : sum, {1, makeFixedPoint(false, 1)}, roomy,
                                  castRounding(fRounding), fSettings.choices.overflow, fSimplestIsFloor);
        const auto [stored, event] = mpr::fit(quotient.value, out, fSettings.choices.overflow);
        storeBits(aOut, out, Uint128(stored.lowBits128()));
        return fGoesOn(reportEvent(fSettings.block, event == mpr::Event::none ? quotient.event : event));
    }

    /// As in a cast, the simplest rounding of a floating number is towards zero.
    const bool fSimplestIsFloor = !isFloating(fSettings.valueType) && !isFloating(fSettings.fractionType);
};

std::unique_ptr<Form> chooseForm(StepSettings const& aSettings, Progress& aGoesOn)
{
    fxpDataTypeProp const &result = aSettings.resultType, &value = aSettings.valueType;
    fxpDataTypeProp const& fraction = aSettings.fractionType;
    if (!isFloating(result)) {
        if (aSettings.isWeighted && ScaledWeightedForm::suits(aSettings))
            return std::make_unique<ScaledWeightedForm>(aSettings, aGoesOn);
        if (aSettings.isWeighted) return std::make_unique<FixedWeightedForm>(aSettings, aGoesOn);
        return std::make_unique<FixedForm>(aSettings, aGoesOn);
    }
    if (aSettings.isWeighted) return std::make_unique<FloatingWeightedForm>(aSettings, aGoesOn);
    if (isDoubleOrScaledDouble(result) || (isHalf(result) && !isFloating(value)))
        return std::make_unique<FloatingForm<double, double, double>>(aSettings, aGoesOn);

    if ((isSingleOrHalf(fraction) || isFixedPoint(fraction)) && (isSingleOrHalf(value) || isFixedPoint(value)))
        return std::make_unique<FloatingForm<float, float, float>>(aSettings, aGoesOn);
    if (isDoubleMode(fraction) && isSingleOrHalf(value))
        return std::make_unique<FloatingForm<float, double, float>>(aSettings, aGoesOn);
    return std::make_unique<FloatingForm<double, double, float>>(aSettings, aGoesOn);
}

} // namespace

std::unique_ptr<TwoPointStep> TwoPointStep::make(StepSettings const& aSettings, Progress& aGoesOn)
{
    std::unique_ptr<Form> form = chooseForm(aSettings, aGoesOn);
    if (!form->prepare()) return nullptr;
    return form;
}

bool Rescaling::prepare()
{
    fxpDataTypeProp const& type = fSettings.resultType;
    const int rounding = int(fSettings.choices.rounding), overflow = int(fSettings.choices.overflow);
    return fGoesOn(fProduct.prepare(fSettings.block, type, type, type, rounding, overflow)) &&
           fGoesOn(fSum.prepare(fSettings.block, type, type, rounding, overflow));
}

bool Rescaling::apply(fxpScalarOversized& aResult) const
{
    const auto quantize = [&](fxpScalarOversized& aOut, double aValue) {
        return fGoesOn(storeRealWorldValue(fSettings.block, aOut, fSettings.resultType, aValue,
                                           int(fSettings.choices.rounding), int(fSettings.choices.overflow)));
    };
    fxpScalarOversized slope, bias;
    return quantize(slope, fSettings.valueType.slopeAdjustmentFactor) && quantize(bias, fSettings.valueType.bias) &&
           fGoesOn(fProduct.apply(aResult, slope, aResult)) && fGoesOn(fSum.add(aResult, bias));
}

} // namespace lookup
