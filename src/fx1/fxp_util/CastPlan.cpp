#include "fx1/fxp_util/CastPlan.h"

#include "client/clients.h"
#include "client/instrumentation.h"
#include "dataTypeUtil/NetSlopeAdjustQuantizer.h"
#include "dataTypeUtil/castIntermediateType.h"
#include "dataTypeUtil/rationalNetSlope.h"
#include "dataTypeUtil/typeOperations.h"
#include "fx1/fxp_util/calcType.h"
#include "fx1/fxp_util/fatTests.h"
#include "fx1/fxp_util/fixedCast.h"
#include "fx1/fxp_util/netScalingDiagnostics.h"
#include "fx1/fxp_util/realWorldValues.h"
#include "mpr/divide.h"
#include "type_basic/thinValue.h"
#include "util/shortestText.h"

#include <cmath>

using mpr::ExactValue;

static fxpDataTypeProp withoutScaling(fxpDataTypeProp aType, int aFixedExponent)
{
    aType.fixedExponent = aFixedExponent;
    aType.slopeAdjustmentFactor = 1.0;
    aType.bias = 0.0;
    return aType;
}

NetScalingStep::Constant NetScalingStep::makeConstant(fxpBlockProperties* aBlock, double aIdeal, double aValue,
                                                      fxpDataTypeProp const& aType, FxpDiagnosticType aWhat)
{
    fxpScalarOversized quantized, ideal = {};
    fhpConvertRwvDbl2Fat(nullptr, &quantized, &aType, aValue, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    ideal.FltPt = aIdeal;
    const FxpConversionLoss loss =
        hearsOfNetScaling(aBlock) ? fhpFsoDiagnoseConvertedDataWithOriginal(&quantized, &aType, &ideal, &kDoubleType)
                                  : FXP_LOSS_NONE;
    return {Integer::ofStored(loadStored(quantized, aType), isSigned(aType)),
            aType,
            fhpConvertFat2RwvDbl(&quantized, &aType),
            aIdeal,
            loss,
            aWhat};
}

NetScalingStep::NetScalingStep(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                               fxpDataTypeProp const& aInType, int aRounding, int aOverflow)
    : fInType(withoutScaling(aInType, aInType.fixedExponent)),
      fOutType(withoutScaling(aOutType, aOutType.fixedExponent)), fRounding(fxpModeRounding(aRounding)),
      fOverflow(fxpModeOverflow(aOverflow))
{
    VarnexClientInterface& client = clientOrNull(aBlock);
    if (aInType.slopeAdjustmentFactor != aOutType.slopeAdjustmentFactor) {
        const double ratio = aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor;
        if (const auto fraction = findRationalNetSlope(client, aOutType, aInType, fRounding)) {
            fNumerator = Integer(Int128(fraction->numerator));
            fDenominator = Integer(Int128(fraction->denominator));
            fFraction = double(fraction->numerator) / double(fraction->denominator);
            fIdealSlope = std::ldexp(ratio, aInType.fixedExponent - aOutType.fixedExponent);
            fFractionLoss = std::fabs(1.0 - fFraction / fIdealSlope) > 0x1p-52 ? FXP_LOSS_PRECISION : FXP_LOSS_NONE;
            fDivisionFloors = hardwareOf(client).getHWIntDivRndMode() == HW_ROUND_FLOOR;
        } else {
            const VARNEX::NetSlopeAdjustQuantizer quantizer(client, aInType, aOutType, fRounding);
            fSlope = makeConstant(aBlock, ratio, quantizer.Value(), quantizer.Type(), FXP_NET_SLOPE);
        }
    }
    if (aInType.bias == aOutType.bias) {
        if (!fSlope) return;
        fProductType = mpr::getFullPrecisionProductType(fInType, fSlope->type);
        fIsShortProduct = fProductType.wordLength < 128;
        return;
    }

    const double bias = (aInType.bias - aOutType.bias) / aOutType.slopeAdjustmentFactor;
    fBiasIsSubtracted = bias < 0.0 && !isSigned(aOutType);
    const double magnitude = fBiasIsSubtracted ? -bias : bias;
    fBias = makeConstant(aBlock, magnitude, magnitude, fOutType, FXP_NET_BIAS);
    // What is added isn't cut to the output's word: the sum may lie within it.
    if (std::isfinite(bias))
        fBias->stored = mpr::roundTo(mpr::exactFloat(bias), fOutType.fixedExponent, FXP_ROUND_NEAR);
}

/// The fraction stands for the whole net slope, powers of two included.
mpr::Quotient NetScalingStep::divided(Integer const& aStored, fxpDataTypeProp const& aOutType) const
{
    const ExactValue product = {aStored * *fNumerator, kUint8Type}, denominator = {fDenominator, kUint8Type};
    return mpr::divide(product, denominator, aOutType, fRounding, fOverflow, fDivisionFloors);
}

tssvDiagnosticImpl* NetScalingStep::apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                          fxpScalarOversized const& aIn) const
{
    const Int128 stored = loadStored(aIn, fInType);
    const auto finish = [&](Int128 aValue, mpr::Event aEvent) {
        storeBits(aOut, fOutType, Uint128(aValue));
        return reportEvent(aBlock, aEvent);
    };
    if (!fSlope && !fNumerator && !fBias) {
        const auto [value, event] = mpr::cast(stored, fInType, fOutType, castRounding(int(fRounding)), fOverflow);
        return finish(value, event);
    }

    tssvDiagnosticImpl* diagnostic = nullptr;
    if (fSlope) diagnostic = fSlope->report(aBlock);
    if (fNumerator) diagnostic = reportNetScaling(aBlock, fFractionLoss, fFraction, fIdealSlope, FXP_NET_SLOPE);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    if (fIsShortProduct) {
        // The product and its type fit machine integers.
        const auto [value, event] = mpr::cast(stored * fSlope->stored.lowBits128(), fProductType, fOutType,
                                              castRounding(int(fRounding)), fOverflow);
        return finish(value, event);
    }

    const Integer number = Integer::ofStored(stored, isSigned(fInType));
    const fxpModeRounding rounding = castRounding(int(fRounding));
    ExactValue value = {number, fInType};
    if (fSlope) value = multiply({fSlope->stored, fSlope->type}, value);
    if (!fBias) {
        if (!fNumerator) {
            const auto [fitted, event] = mpr::cast(value, fOutType, rounding, fOverflow);
            return finish(fitted.lowBits128(), event);
        }
        return storeQuotient(aBlock, aOut, fOutType, divided(number, withoutScaling(fOutType, 0)), fOverflow);
    }

    // Slope and bias are rounded each for itself, and only their sum has to fit.
    diagnostic = fBias->report(aBlock);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    const Integer scaled = fNumerator
                               ? divided(number, makeFixedPoint(true, int((number * *fNumerator).length()) + 2)).value
                               : mpr::roundTo(value, fOutType.fixedExponent, rounding);
    const auto [fitted, event] = mpr::fit(scaled + fBias->stored, fOutType, fOverflow);
    return finish(fitted.lowBits128(), event);
}

tssvDiagnosticImpl* CastPlan::prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                      fxpDataTypeProp const& aInType, int aRounding, int aOverflow)
{
    fBlock = clientOf(aBlock) == nullptr ? nullptr : aBlock;
    fOutType = aOutType;
    fInType = aInType;
    fRounding = aRounding;
    fOverflow = aOverflow;
    if (sameType(aOutType, aInType)) {
        fRoad = Road::copy;
    } else if (isFloating(aInType) || isFloating(aOutType)) {
        fRoad = Road::floating;
        const bool multiplies = fBlock != nullptr && fBlock->getFxpClientProp()->getUseFloatMulNetSlope();
        fFloating.emplace(aOutType, aInType, multiplies, isStrictSingleMathOn());
    } else if (isBoolean(aOutType)) {
        fRoad = Road::toBoolean;
    } else {
        fRoad = Road::fixedPoint;
        fxpDataTypeProp between;
        fxpOperationChoices first, last;
        const fxpOperationChoices choices = {fxpModeRounding(aRounding), fxpModeOverflow(aOverflow), 2};
        tssvDiagnosticImpl* const diagnostic =
            fxpSelectCastIntermediateDataType(fBlock, &between, &first, &last, &aOutType, &aInType, &choices);
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        const bool isDirect = sameType(between, aInType);
        if (!isDirect) fFirst.emplace(fBlock, between, aInType, int(first.rounding), int(first.overflow));
        fLast.emplace(fBlock, aOutType, between, int(last.rounding), int(last.overflow));
    }
    return nullptr;
}

template <class Calc>
tssvDiagnosticImpl* CastPlan::applyFloating(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const
{
    const Calc value = applyCastRealization(fatStoredTo<Calc>(aIn, fInType), *fFloating);
    tssvDiagnosticImpl* const diagnostic =
        storeRealWorldValue(fBlock, aOut, *fFloating->pFxpDtpYNet(), value, fRounding, fOverflow);
    const bool hasUnderflow =
        fFloating->ApproachNetSlope() == 0.0 && (isScaledDouble(fOutType) || isScaledDouble(fInType));
    if (diagnostic != nullptr || !hasUnderflow || fBlock == nullptr || holdsError(fBlock)) return diagnostic;

    VarnexClientInterface& client = *fBlock->getFxpClientProp();
    const std::string slope = fhpDoubleToShortestText(fFloating->ApproachNetSlopeAdjustment()) + "*2^" +
                              fhpDoubleToShortestText(fFloating->ApproachNetFixedExponent());
    return client.reportDiagnosticEvent(FxpNetScalingDiagnosticUnderflowNoQuantError(client, slope));
}

tssvDiagnosticImpl* CastPlan::apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const
{
    switch (fRoad) {
    case Road::copy: aOut = aIn; return nullptr;
    case Road::toBoolean: storeBits(aOut, fOutType, !fxp_FAT_IsZero(&aIn, &fInType)); return nullptr;
    case Road::floating:
        if (fFloating->CalcUseDouble()) return applyFloating<double>(aOut, aIn);
        return fFloating->CalcUseSingle() ? applyFloating<float>(aOut, aIn) : applyFloating<half_t>(aOut, aIn);
    case Road::fixedPoint: break;
    }
    if (!fFirst) return fLast->apply(fBlock, aOut, aIn);
    fxpScalarOversized between;
    tssvDiagnosticImpl* const diagnostic = fFirst->apply(fBlock, between, aIn);
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fLast->apply(fBlock, aOut, between);
}

tssvDiagnosticImpl* fhpFsoConvertFat2Fat(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                         fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    CastPlan plan;
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, *aOutType, *aInType, aRounding, aOverflow);
    return diagnostic != nullptr || holdsError(aBlock) ? diagnostic : plan.apply(*aOut, aIn);
}

tssvDiagnosticImpl* fhpFsoConvertFat2FatNetScaling(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                   fxpDataTypeProp const* aOutType, fxpScalarOversized const& aIn,
                                                   fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    return NetScalingStep(aBlock, *aOutType, *aInType, aRounding, aOverflow).apply(aBlock, *aOut, aIn);
}

tssvDiagnosticImpl* fhpConvertThinAndLog(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                         fxpDataTypeProp const* aOutType, void const* aIn,
                                         fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices)
{
    fxpScalarOversized in;
    fhpReformatThin2Fat(&in, aInType, aIn);
    tssvDiagnosticImpl* const diagnostic =
        fhpFsoConvertFat2Fat(aBlock, aOut, aOutType, in, aInType, int(aChoices->rounding), int(aChoices->overflow));
    if (diagnostic == nullptr && !holdsError(aBlock)) fxpLogUpdateMinMax(aBlock, aOut, aOutType);
    return diagnostic;
}
