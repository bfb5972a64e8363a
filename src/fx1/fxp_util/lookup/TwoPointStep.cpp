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

/// y0 + f * (y1 - y0) with a result in fixed point. The product is rounded to its own type's grid and then to the
/// result's, as is y0, but only their sum is limited to a range.
class FixedForm final : public Form {
public:
    using Form::Form;

    bool prepare() override
    {
        StepSettings const& s = fSettings;
        return fGoesOn(fToOperand.prepare(nullptr, s.operandType, s.valueType, fRounding, FXP_OVERFLOW_WRAP)) &&
               fGoesOn(
                   fDifference.prepare(nullptr, s.differenceType, s.differenceType, fRounding, FXP_OVERFLOW_WRAP)) &&
               fGoesOn(fProduct.prepare(s.intermediateBlock, s.productType, s.fractionType, s.differenceType, fRounding,
                                        fOverflow)) &&
               fGoesOn(fToResult.prepare(s.block, s.resultType, s.valueType, fRounding, fOverflow)) &&
               fGoesOn(fToTerm.prepare(s.intermediateBlock, withoutBias(s.resultType), s.productType, fRounding,
                                       fOverflow));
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
        fxpDataTypeProp const& type = fSettings.productType;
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

/// (1 - f) * y0 + f * y1. Both products and their sum wrap or saturate, and nothing is logged.
class WeightedForm final : public Form {
public:
    using Form::Form;

    bool prepare() override
    {
        StepSettings const& s = fSettings;
        const bool mayRescale = hasSlopeOrBias(s.valueType) && isDoubleOrSingle(s.fractionType);
        if (mayRescale && canRescale(s)) {
            fValueType = toBinaryPoint(s.valueType);
            if (!fRescaling.emplace(s, fGoesOn).prepare()) return false;
        }
        // An unsigned type with a positive bias doesn't hold the products, which reach down to 0.
        if (isFixedPoint(s.resultType) && !isSigned(s.resultType) && s.resultType.bias > 0.0 &&
            (isFixedPoint(s.fractionType) || mayRescale))
            fSumType.bias = 0.0;
        if (!hasExactValues(s.fractionType) &&
            !fGoesOn(fComplement.prepare(s.block, s.fractionType, s.fractionType, fRounding, fOverflow)))
            return false;
        return fGoesOn(fUpperProduct.prepare(s.block, fSumType, s.fractionType, fValueType, fRounding, fOverflow)) &&
               fGoesOn(fSum.prepare(s.block, fSumType, fSumType, fRounding, fOverflow)) &&
               fGoesOn(fToResult.prepare(s.block, s.resultType, fSumType, fRounding, fOverflow));
    }

    bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
               fxpScalarOversized aY1) override
    {
        return weighLower(aOut, aFraction, aY0) && fGoesOn(fUpperProduct.apply(aY1, aFraction, aY1)) &&
               fGoesOn(fSum.add(aOut, aY1)) && (!fRescaling || fRescaling->apply(aOut)) &&
               fGoesOn(fToResult.apply(aOut, aOut));
    }

private:
    /// Computes (1 - f) * y0.
    bool weighLower(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized const& aY0)
    {
        fxpScalarOversized weight;
        fxpDataTypeProp type = fSettings.fractionType;
        if (hasExactValues(type)) {
            const mpr::ExactValue complement = complementOf(aFraction, type);
            type = complement.type;
            storeBits(weight, type, Uint128(complement.value.lowBits128()));
        } else if (!fGoesOn(storeRealWorldValue(fSettings.block, weight, type, 1.0, fRounding, fOverflow)) ||
                   !fGoesOn(fComplement.subtract(weight, aFraction))) {
            return false;
        }
        // The weight's type changes from value to value only for a very long or a slope-scaled fraction.
        if (!fLowerProduct || !sameType(type, fWeightType)) {
            fWeightType = type;
            if (!fGoesOn(fLowerProduct.emplace(ProductPlan::Operation::multiply)
                             .prepare(fSettings.block, fSumType, type, fValueType, fRounding, fOverflow)))
                return false;
        }
        return fGoesOn(fLowerProduct->apply(aOut, weight, aY0));
    }

    fxpDataTypeProp fValueType = fSettings.valueType, fSumType = fSettings.resultType, fWeightType = {};
    SumPlan fComplement, fSum;
    std::optional<ProductPlan> fLowerProduct;
    ProductPlan fUpperProduct{ProductPlan::Operation::multiply};
    std::optional<Rescaling> fRescaling;
    CastPlan fToResult;
};

std::unique_ptr<Form> chooseForm(StepSettings const& aSettings, Progress& aGoesOn)
{
    fxpDataTypeProp const &result = aSettings.resultType, &value = aSettings.valueType;
    fxpDataTypeProp const& fraction = aSettings.fractionType;
    if (aSettings.isWeighted) return std::make_unique<WeightedForm>(aSettings, aGoesOn);
    if (!isFloating(result)) return std::make_unique<FixedForm>(aSettings, aGoesOn);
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
