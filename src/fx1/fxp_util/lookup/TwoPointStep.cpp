#include "fx1/fxp_util/lookup/TwoPointStep.h"

#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/ExactValue.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <optional>

namespace lookup {
namespace {

/// What the three forms share.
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
                 fxpScalarOversized const& aY1, bool aFalls) const
    {
        // The plans of the difference have no block, so they report nothing and never stop.
        fxpScalarOversized difference, subtrahend;
        fToOperand.apply(difference, aFalls ? aY0 : aY1);
        fToOperand.apply(subtrahend, aFalls ? aY1 : aY0);
        fDifference.subtract(difference, subtrahend);

        Integer term, start;
        return multiply(term, aFraction, difference) && fGoesOn(fToResult.applyUnlimited(start, aY0)) &&
               fGoesOn(storeFitted(fSettings.intermediateBlock, aOut, fSettings.resultType,
                                   aFalls ? start - term : start + term, fSettings.choices.overflow));
    }

    /// Logs the product, and gives it in units of the result.
    bool multiply(Integer& aTerm, fxpScalarOversized const& aFraction, fxpScalarOversized const& aDifference) const
    {
        fxpDataTypeProp const& type = fProductType;
        if (isFloating(type)) {
            fxpScalarOversized product;
            if (!fGoesOn(fProduct.apply(product, aFraction, aDifference))) return false;
            fxpLogUpdateMinMax(fSettings.intermediateBlock, &product, &type);
            return fGoesOn(fToTerm.applyUnlimited(aTerm, product));
        }
        if (!fGoesOn(fProduct.applyUnlimited(aTerm, aFraction, aDifference))) return false;
        if (logs())
            log(scaledInteger<double>(aTerm, type.fixedExponent) * type.slopeAdjustmentFactor + type.bias, type);
        return fGoesOn(fToTerm.applyUnlimited(aTerm));
    }

    const fxpDataTypeProp fDifferenceType = withoutBias(withRoomForDifference(fSettings.differenceType));
    const fxpDataTypeProp fProductType =
        fSettings.differenceType.bias != 0.0 ? withoutBias(fSettings.productType) : fSettings.productType;
    CastPlan fToOperand, fToResult, fToTerm;
    SumPlan fDifference;
    ProductPlan fProduct{ProductPlan::Operation::multiply};
};

/// 1 - f as a binary-point value. It is exact unless its significant bits are more than a fat value holds.
mpr::ExactValue complementOf(fxpScalarOversized const& aFraction, fxpDataTypeProp const& aType)
{
    mpr::ExactValue complement = mpr::subtract({1, makeFixedPoint(false, 1)}, exactValue(aFraction, aType));
    if (complement.type.wordLength <= FXP_MAX_BITS) return complement;
    const fxpDataTypeProp type = limitedToMaxBits(mpr::getMinimalType(complement));
    return {mpr::roundTo(complement, type.fixedExponent, FXP_ROUND_FLOOR), type};
}

/// Whether the slope adjustment and the bias of the values can be applied in the result's type. A fixed-point type has
/// to hold both exactly: an integer type would turn the slope adjustment 1.5 into 1.
bool canRescale(StepSettings const& aSettings)
{
    fxpDataTypeProp const& type = aSettings.resultType;
    const auto holds = [&](double aConstant) {
        const fxpScalarOversized value = quantizeToFat(type, aConstant, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE).value;
        return fhpConvertFat2RwvDbl(&value, &type) == aConstant;
    };
    return isFloating(type) ||
           (isBinaryPoint(type) && holds(aSettings.valueType.slopeAdjustmentFactor) && holds(aSettings.valueType.bias));
}

/// (1 - f) * y0 + f * y1. Nothing is logged.
class WeightedForm : public Form {
public:
    using Form::Form;

protected:
    /// Whether the step computes without the slope adjustment and the bias of the values, and applies them to the sum.
    bool rescales() const
    {
        return hasSlopeOrBias(fSettings.valueType) && isDoubleOrSingle(fSettings.fractionType) && canRescale(fSettings);
    }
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
        if (rescales()) {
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

/// The weighted form with a result in fixed point. The products are rounded to the result's grid, but only their sum is
/// limited to a range.
class FixedWeightedForm final : public WeightedForm {
public:
    using WeightedForm::WeightedForm;

    bool prepare() override
    {
        fxpDataTypeProp const &valueType = fSettings.valueType, &resultType = fSettings.resultType;
        fxpDataTypeProp sumType = resultType;
        if (rescales()) {
            fValueType.slopeAdjustmentFactor = 1.0;
            sumType.slopeAdjustmentFactor = valueType.slopeAdjustmentFactor;
        }
        // The weights add up to 1, so the bias of the values counts once: the cast of the sum adds it.
        fValueType.bias = 0.0;
        // Generated code computes the products without a positive bias of an unsigned type, which wouldn't hold them.
        if (valueType.bias != 0.0 || (!isSigned(resultType) && resultType.bias > 0.0)) fProductType.bias = 0.0;
        sumType.bias = valueType.bias + fProductType.bias;
        return prepareUpperProduct() &&
               fGoesOn(
                   fToTerm.prepare(fSettings.block, withoutBias(fProductType), fProductType, fRounding, fOverflow)) &&
               fGoesOn(fToResult.prepare(fSettings.block, resultType, sumType, fRounding, fOverflow));
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        fxpScalarOversized weight;
        Integer sum, term;
        if (!prepareLowerProduct(weight, aFraction) || !fGoesOn(fLowerProduct->applyUnlimited(sum, weight, aY0)) ||
            !fGoesOn(fUpperProduct.applyUnlimited(term, aFraction, aY1)) || !fGoesOn(fToTerm.applyUnlimited(term)))
            return false;
        sum = sum + term;
        return fGoesOn(fToResult.applyUnlimited(sum)) &&
               fGoesOn(storeFitted(fSettings.block, aOut, fSettings.resultType, sum, fSettings.choices.overflow));
    }

private:
    CastPlan fToTerm, fToResult;
};

std::unique_ptr<Form> chooseForm(StepSettings const& aSettings, Progress& aGoesOn)
{
    fxpDataTypeProp const &result = aSettings.resultType, &value = aSettings.valueType;
    fxpDataTypeProp const& fraction = aSettings.fractionType;
    if (!isFloating(result)) {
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
