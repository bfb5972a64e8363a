#include "fx1/fxp_util/scalar/CastPlan.h"

#include "client/clientQueries.h"
#include "client/raiseEvent.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/NetScalingConstant.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"
#include "util/shortestText.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/netScalingDiagnostics.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <limits>

using mpr::ExactValue;

NetScalingConstant NetScalingStep::examine(fxpBlockProperties* aBlock, double aValue, fxpDataTypeProp const& aType,
                                           double aIdeal)
{
    fxpScalarOversized quantized;
    fhpConvertRwvDbl2Fat(nullptr, &quantized, &aType, aValue, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    return examineNetScaling(aBlock, quantized, aType, aIdeal);
}

NetScalingStep::NetScalingStep(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                               fxpDataTypeProp const& aInType, int aRounding, int aOverflow)
    : fInType(toBinaryPoint(aInType)), fOutType(toBinaryPoint(aOutType)), fRounding(castRounding(aRounding)),
      fOverflow(fxpModeOverflow(aOverflow)), fProductType(fInType)
{
    if (aInType.slopeAdjustmentFactor != aOutType.slopeAdjustmentFactor) setSlope(aBlock, aOutType, aInType);
    if (aInType.bias != aOutType.bias) setBias(aBlock, (aInType.bias - aOutType.bias) / aOutType.slopeAdjustmentFactor);
    const bool isShift = sameType(fProductType, fInType);
    fIsSimple = !fDenominator && !fBias && fSlopeConstant.loss == FXP_LOSS_NONE &&
                (isShift || fProductType.wordLength < FXP_MAX_BITS);

    // A left shift that far overflows every type anyway, and a longer one would only take memory.
    constexpr std::int64_t kFar = 5000;
    if (!fBias)
        fProductType.fixedExponent =
            int(std::min<std::int64_t>(fProductType.fixedExponent, fOutType.fixedExponent + kFar));
}

void NetScalingStep::setSlope(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                              fxpDataTypeProp const& aInType)
{
    VarnexClientInterface& client = clientOrNullClient(aBlock);
    const double ratio = aInType.slopeAdjustmentFactor / aOutType.slopeAdjustmentFactor;
    if (const auto fraction = findRationalNetSlope(client, aOutType, aInType, fRounding)) {
        fFactor = Int128(fraction->numerator);
        fDenominator = Int128(fraction->denominator);
        fRounding = fraction->rounding;
        fProductType.fixedExponent = fOutType.fixedExponent; // the fraction includes all powers of two
        const double ideal = std::ldexp(ratio, aInType.fixedExponent - aOutType.fixedExponent);
        const double quantized = double(fraction->numerator) / double(fraction->denominator);
        fSlopeConstant = {lossOfRatio(quantized, ideal), quantized, ideal};
        return;
    }
    const VARNEX::NetSlopeAdjustQuantizer quantizer(client, aInType, aOutType, fRounding);
    fxpDataTypeProp const& type = quantizer.Type();
    fFactor = mpr::quantize(quantizer.Value(), type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
    fProductType = mpr::getFullPrecisionProductType(fInType, type);
    fSlopeConstant = examine(aBlock, quantizer.Value(), type, ratio);
}

void NetScalingStep::setBias(fxpBlockProperties* aBlock, double aBias)
{
    // An unsigned output subtracts the magnitude of a negative bias, so the magnitude is what is rounded.
    const bool isSubtracted = aBias < 0.0 && !isSigned(fOutType);
    const double magnitude = isSubtracted ? -aBias : aBias;

    // The bias is not limited to the output's range, because the sum may still fit.
    constexpr double kMost = std::numeric_limits<double>::max();
    const ExactValue exact = mpr::exactFloat(std::isnan(aBias) ? 0.0 : std::clamp(magnitude, -kMost, kMost));
    ExactValue term = exact;
    mpr::lowerFarTerms(fProductType, term.type, fOutType);
    const Integer rounded = mpr::roundTo(term, fOutType.fixedExponent, FXP_ROUND_NEAR);
    fBias = isSubtracted ? -rounded : rounded;

    // The diagnostic compares the constant that is really added with the ideal one, so it needs a type that holds it.
    fxpDataTypeProp constantType = exact.type;
    constantType.fixedExponent = std::max(constantType.fixedExponent, fOutType.fixedExponent);
    fBiasConstant = examine(aBlock, magnitude, constantType, magnitude);
}

/// The fraction is the whole net slope, including its power of two, so this divides plain integers.
mpr::Quotient NetScalingStep::divide(Integer const& aProduct, fxpDataTypeProp const& aType) const
{
    const fxpDataTypeProp type = withoutScaling(aType);
    return mpr::divide({aProduct, type}, {*fDenominator, type}, type, fRounding, fOverflow, false);
}

tssvDiagnosticImpl* NetScalingStep::apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                          fxpScalarOversized const& aIn) const
{
    const Int128 stored = loadStored(aIn, fInType);
    if (!fIsSimple) return applyLong(aBlock, aOut, stored);
    const auto [value, event] = mpr::cast(stored * fFactor.lowBits128(), fProductType, fOutType, fRounding, fOverflow);
    storeBits(aOut, fOutType, Uint128(value));
    return reportEvent(aBlock, event);
}

tssvDiagnosticImpl* NetScalingStep::reportConstants(fxpBlockProperties* aBlock) const
{
    for (NetScalingConstant const* const constant : {&fSlopeConstant, &fBiasConstant}) {
        if (constant->loss == FXP_LOSS_NONE) continue;
        tssvDiagnosticImpl* const diagnostic =
            constant->report(aBlock, constant == &fBiasConstant ? FXP_NET_BIAS : FXP_NET_SLOPE);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}

/// The scaled value and the bias are rounded separately; only their sum has to fit the output.
Integer NetScalingStep::scaleAndAddBias(Integer const& aProduct) const
{
    if (fDenominator)
        return divide(aProduct, makeFixedPoint(true, int(aProduct.length()) + 2)).value + fBias.value_or(0);
    return mpr::roundTo({aProduct, fProductType}, fOutType.fixedExponent, fRounding) + fBias.value_or(0);
}

tssvDiagnosticImpl* NetScalingStep::applyUnlimited(fxpBlockProperties* aBlock, Integer& aValue) const
{
    aValue = scaleAndAddBias(aValue * fFactor);
    return reportConstants(aBlock);
}

tssvDiagnosticImpl* NetScalingStep::applyLong(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                              Int128 aStored) const
{
    tssvDiagnosticImpl* const diagnostic = reportConstants(aBlock);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    const Integer product = Integer::ofStored(aStored, isSigned(fInType)) * fFactor;
    if (!fBias)
        return fDenominator ? storeQuotient(aBlock, aOut, fOutType, divide(product, fOutType), fOverflow)
                            : storeLongProduct(aBlock, aOut, fOutType, {product, fProductType}, fRounding, fOverflow);

    const auto [value, event] = mpr::fit(scaleAndAddBias(product), fOutType, fOverflow);
    storeBits(aOut, fOutType, Uint128(value.lowBits128()));
    return reportEvent(aBlock, event);
}

std::optional<NetScalingStep::Plain> NetScalingStep::plainForm() const
{
    if (fDenominator || fFactor <= 0 || fSlopeConstant.loss != FXP_LOSS_NONE || fBiasConstant.loss != FXP_LOSS_NONE)
        return {};
    const std::int64_t zeros = fFactor.trailingZeros();
    return Plain{fFactor >> zeros, std::int64_t{fProductType.fixedExponent} - fOutType.fixedExponent + zeros,
                 fBias.value_or(0), fRounding};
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
        const bool isLost =
            fFloating->ApproachNetSlope() == 0.0 && (isScaledDouble(aOutType) || isScaledDouble(aInType));
        if (isLost && fBlock != nullptr)
            fLostSlope = fhpDoubleToShortestText(fFloating->ApproachNetSlopeAdjustment()) + "*2^" +
                         fhpDoubleToShortestText(fFloating->ApproachNetFixedExponent());
    } else if (isBoolean(aOutType)) {
        fRoad = Road::toBoolean;
    } else {
        fRoad = Road::fixedPoint;
        fxpDataTypeProp between;
        fxpOperationChoices first, last;
        const fxpOperationChoices choices = {fxpModeRounding(aRounding), fxpModeOverflow(aOverflow), 2};
        tssvDiagnosticImpl* const diagnostic =
            fxpSelectCastIntermediateDataType(fBlock, &between, &first, &last, &aOutType, &aInType, &choices);
        if (diagnostic != nullptr) return diagnostic;
        if (!sameType(between, aInType))
            fFirst.emplace(fBlock, between, aInType, int(first.rounding), int(first.overflow));
        fLast.emplace(fBlock, aOutType, between, int(last.rounding), int(last.overflow));
    }
    return nullptr;
}

template <class Store>
tssvDiagnosticImpl* CastPlan::applyFloating(fxpScalarOversized const& aIn, Store const& aStore) const
{
    tssvDiagnosticImpl* const diagnostic = scaleInput(
        *fFloating, [&]<class Calc>(Calc) { return fatStoredTo<Calc>(aIn, fInType); },
        [&](auto aValue) { return aStore(*fFloating->pFxpDtpYNet(), aValue); });
    if (diagnostic != nullptr || fLostSlope.empty() || holdsError(fBlock)) return diagnostic;

    VarnexClientInterface& client = *fBlock->getFxpClientProp();
    return client.reportDiagnosticEvent(FxpNetScalingDiagnosticUnderflowNoQuantError(client, fLostSlope));
}

tssvDiagnosticImpl* CastPlan::apply(fxpScalarOversized& aOut, fxpScalarOversized const& aIn) const
{
    switch (fRoad) {
    case Road::copy: aOut = aIn; return nullptr;
    case Road::toBoolean: storeBits(aOut, fOutType, !fxp_FAT_IsZero(&aIn, &fInType)); return nullptr;
    case Road::floating:
        return applyFloating(aIn, [&](fxpDataTypeProp const& aType, auto aValue) {
            return storeRealWorldValue(fBlock, aOut, aType, aValue, fRounding, fOverflow);
        });
    case Road::fixedPoint: break;
    }
    if (holdsError(fBlock)) return nullptr;
    if (!fFirst) return fLast->apply(fBlock, aOut, aIn);
    fxpScalarOversized between;
    tssvDiagnosticImpl* const diagnostic = fFirst->apply(fBlock, between, aIn);
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fLast->apply(fBlock, aOut, between);
}

tssvDiagnosticImpl* CastPlan::applyUnlimited(Integer& aValue) const
{
    if (fRoad == Road::toBoolean) aValue = mpr::scale(aValue, fInType).value != 0;
    if (fRoad != Road::fixedPoint || holdsError(fBlock)) return nullptr;
    tssvDiagnosticImpl* const diagnostic = fFirst ? fFirst->applyUnlimited(fBlock, aValue) : nullptr;
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fLast->applyUnlimited(fBlock, aValue);
}

tssvDiagnosticImpl* CastPlan::applyUnlimited(Integer& aOut, fxpScalarOversized const& aIn) const
{
    if (fRoad != Road::floating) {
        aOut = storedInteger(aIn, fInType);
        return applyUnlimited(aOut);
    }
    return applyFloating(aIn, [&](fxpDataTypeProp const& aType, auto aValue) -> tssvDiagnosticImpl* {
        aOut = quantizeUnlimited(aType, aValue, fRounding);
        return nullptr;
    });
}
