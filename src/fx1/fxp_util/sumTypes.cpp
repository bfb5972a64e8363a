#include "fx1/fxp_util/sumTypes.h"

#include "dataTypeUtil/commonType.h"
#include "dataTypeUtil/quantize.h"
#include "dataTypeUtil/radixType.h"
#include "dataTypeUtil/typeOperations.h"
#include "dataTypeUtil/typeRelations.h"
#include "mpr/ExactValue.h"

#include <algorithm>
#include <cmath>
#include <limits>

using VARNEX::FxpVector;

tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aOutType,
                                                 FxpVector<fxpDataTypeProp> const& aInputs)
{
    OvercoatOptions options;
    options.setSumSpecialMode(true);
    options.setCustomFloatOutputRule(aClient.getCustomFloatOutputTypeRule());
    return fxpDataTypeOvercoatProps(&aClient, aInputs, options).getOvercoatDataType(&aOutType, nullptr);
}

tssvDiagnosticImpl* fxpSelectSumBlockOutDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aOutType,
                                                 fxpDataTypeProp const* aInputs, int aCount)
{
    return fxpSelectSumBlockOutDataType(aClient, *aOutType, FxpVector<fxpDataTypeProp>(std::size_t(aCount), aInputs));
}

namespace {

/// One end of what the accumulator can reach, in units of the output, and the type that holds it.
struct Bound {
    mpr::ExactValue value;
    fxpDataTypeProp type;
};

/// The range of an input in the same units.
struct InputRange {
    fxpDataTypeProp type = makeFixedPoint(true, 16);
    Integer minimum, maximum;
};

/// Follows the interval of partial sums, input by input.
class SumRange {
public:
    SumRange(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpModeDataType aMode)
        : fClient(aClient), fOutType(aOutType), fMode(aMode)
    {
    }
    void follow(FxpVector<fxpDataTypeProp> const& aInputs, FxpVector<fxpSign> const& aSigns);
    fxpDataTypeProp accumulatorType(fxpModeOverflow aOverflow);
    bool areBitsDiscarded() const { return fAreBitsDiscarded; }

private:
    double netBias(FxpVector<fxpDataTypeProp> const& aInputs, FxpVector<fxpSign> const& aSigns) const;
    void readRange(fxpDataTypeProp const& aInput);
    void add(Bound& aBound, Integer const& aValue, bool aIsSubtracted);
    void shrink(Bound& aBound) const;
    bool cut(fxpDataTypeProp& aType, fxpDataTypeProp const& aReference, unsigned int aLimit) const;

    VarnexClientInterface& fClient;
    fxpDataTypeProp const& fOutType;
    fxpModeDataType fMode;
    InputRange fInput;
    Bound fLow, fHigh;
    bool fAreBitsDiscarded = false;
};

double SumRange::netBias(FxpVector<fxpDataTypeProp> const& aInputs, FxpVector<fxpSign> const& aSigns) const
{
    double bias = -fOutType.bias;
    for (std::size_t index = 0; index < aInputs.size(); ++index)
        bias += aSigns[index] == FXP_SIGN_MINUS ? -aInputs[index].bias : aInputs[index].bias;
    return bias / totalSlope(fOutType);
}

/// A type that can't be had leaves the last range; the client holds the error then.
void SumRange::readRange(fxpDataTypeProp const& aInput)
{
    fxpDataTypeProp relative =
        makeFixedPoint(isSigned(aInput), aInput.wordLength, aInput.fixedExponent - fOutType.fixedExponent,
                       aInput.slopeAdjustmentFactor / fOutType.slopeAdjustmentFactor);
    tssvDiagnosticImpl* diagnostic = reportExceptions(fClient, [&] { VARNEX::slopeNormalize(fClient, &relative); });
    tssvDiscardDiagnostic(diagnostic);
    fxpDataTypeProp radix;
    diagnostic = fxpSelectRadixDataTypeMax(fClient, &radix, &relative);
    if (diagnostic == nullptr && !fClient.getHoldErrorFlag())
        fInput = {radix, mpr::minStored<Integer>(radix), mpr::maxStored<Integer>(radix)};
    tssvDiscardDiagnostic(diagnostic);
}

/// Cuts a type down to a limit, or to the reference if that is longer, and tells whether that changed it.
bool SumRange::cut(fxpDataTypeProp& aType, fxpDataTypeProp const& aReference, unsigned int aLimit) const
{
    const fxpDataTypeProp before = aType;
    VARNEX::discardBitsForMaxSize(int(aLimit), &aType, &aReference, nullptr, nullptr, nullptr);
    return !sameType(before, aType);
}

void SumRange::add(Bound& aBound, Integer const& aValue, bool aIsSubtracted)
{
    fxpDataTypeProp const &bound = aBound.type, &input = fInput.type;
    const bool hasSign = isSigned(bound) || isSigned(input) || aIsSubtracted;
    const std::int64_t boundTop =
        std::int64_t{bound.fixedExponent} + bound.wordLength + (hasSign && !isSigned(bound) && isSigned(input));
    const std::int64_t inputTop = std::int64_t{input.fixedExponent} + input.wordLength + (hasSign && !isSigned(input));
    const int exponent = std::min(bound.fixedExponent, input.fixedExponent);
    fxpDataTypeProp type = makeFixedPoint(hasSign, int(std::max(boundTop, inputTop) + 1 - exponent), exponent);
    if (type.wordLength > FXP_MAX_BITS) {
        fAreBitsDiscarded = true;
        cut(type, toStoredIntegerType(fOutType), FXP_MAX_BITS);
    }
    const auto castTo = [&](mpr::ExactValue const& aExact) {
        return mpr::cast(aExact, type, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE).value;
    };
    const Integer first = castTo(aBound.value), second = castTo({aValue, input});
    const Integer sum = aIsSubtracted ? first - second : first + second;
    aBound = {{mpr::fit(sum, type, FXP_OVERFLOW_SATURATE).value, type}, type};
}

void SumRange::shrink(Bound& aBound) const
{
    Integer const& value = aBound.value.value;
    const std::int64_t needed = (value < 0 ? ~value : value).length() + isSigned(aBound.type);
    const int least = value.sign() == 0 ? 2 : 1 + isSigned(aBound.type);
    aBound.type.wordLength = value.sign() == 0 ? least : std::max(int(needed), least);
    aBound.value.type = aBound.type;
}

void SumRange::follow(FxpVector<fxpDataTypeProp> const& aInputs, FxpVector<fxpSign> const& aSigns)
{
    const std::size_t count = aInputs.size();
    std::size_t start = count; // the input whose range the bounds begin with
    const bool areAllSame = aInputs.areAllElementsSame();
    if (areAllSame) readRange(aInputs[0]);
    if (const double bias = netBias(aInputs, aSigns); bias != 0.0) {
        constexpr double kMost = std::numeric_limits<double>::max();
        const double finite = std::isnan(bias) ? 0.0 : std::clamp(bias, -kMost, kMost);
        fxpDataTypeProp type = makeType(fMode, true, 16);
        fxpGetSmallestDTFromRwvDbl(finite, &type);
        fLow = {mpr::exactFloat(finite), type};
        fHigh = fLow;
    } else {
        for (start = 0; start < count && aSigns[start] == FXP_SIGN_MINUS;) ++start;
        if (start < count) {
            if (!areAllSame) readRange(aInputs[start]);
            fLow = {{fInput.minimum, fInput.type}, fInput.type};
            fHigh = {{fInput.maximum, fInput.type}, fInput.type};
        } else {
            const fxpDataTypeProp type = makeFixedPoint(false, 1);
            fLow = fHigh = {{0, type}, type};
        }
    }
    bool isShrunk = false;
    for (std::size_t index = 0; index < count && !fClient.getHoldErrorFlag(); ++index) {
        if (index == start) continue;
        if (!areAllSame) readRange(aInputs[index]);
        const bool isSubtracted = aSigns[index] == FXP_SIGN_MINUS;
        add(fLow, isSubtracted ? fInput.maximum : fInput.minimum, isSubtracted);
        add(fHigh, isSubtracted ? fInput.minimum : fInput.maximum, isSubtracted);
        isShrunk = index % 4 == 3;
        if (isShrunk) {
            shrink(fLow);
            shrink(fHigh);
        }
    }
    if (!isShrunk) {
        shrink(fLow);
        shrink(fHigh);
    }
}

fxpDataTypeProp SumRange::accumulatorType(fxpModeOverflow aOverflow)
{
    const auto topOf = [](fxpDataTypeProp const& aType) {
        return aType.fixedExponent + aType.wordLength - 1 - isSigned(aType);
    };
    const bool hasSign = isSigned(fLow.type) || isSigned(fHigh.type);
    const int exponent = std::min(fLow.type.fixedExponent, fHigh.type.fixedExponent);
    fxpDataTypeProp type =
        makeType(fMode, hasSign, std::max(topOf(fLow.type), topOf(fHigh.type)) - exponent + hasSign + 1,
                 exponent + fOutType.fixedExponent, fOutType.slopeAdjustmentFactor, fOutType.bias);
    if (type.wordLength > FXP_MAX_BITS) {
        fAreBitsDiscarded = true;
        cut(type, fOutType, FXP_MAX_BITS);
    }
    fxpProdHardware const& hardware = hardwareOf(fClient);
    HWIntegerWordLengths& model = *hardware.getHWIntegerWordlengths();
    unsigned int longest = fClient.getMaxSupportedWordLength();
    if (!fClient.isNullClient()) {
        if (aOverflow != FXP_OVERFLOW_SATURATE && hardware.isHWDeviceTypeMicropcessor())
            cut(type, fOutType, model.getBitsPerNominalInteger());
        if (!hardware.isHWDeviceTypeASIC())
            type.wordLength = int(std::max(model.getContainerWordLength(unsigned(type.wordLength), HW_CONTAINER_ANY),
                                           model.getBitsPerNominalInteger()));
        if (hardware.isHWDeviceTypeMicropcessor()) longest = model.getBitsPerLargestInteger();
    }
    if (cut(type, fOutType, longest)) fAreBitsDiscarded = true;
    return type;
}

} // namespace

tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp& aAccumulator,
                                                          fxpDataTypeProp const& aOutType,
                                                          FxpVector<fxpDataTypeProp> const& aInputs,
                                                          FxpVector<fxpSign> const& aSigns,
                                                          fxpOperationChoices const& aChoices, bool& aAreBitsDiscarded)
{
    using namespace DatatypeRules;
    aAreBitsDiscarded = false;
    const fxpDataTypeProp outType = aOutType;
    const CommonScaling common = findCommonScaling(aClient, aInputs);
    FloatPromotion promotion = common.promotion;
    if (isFloating(outType) && !isScaledDouble(outType))
        promotion = combineForOperation(&aClient, promotion, operationPromotionOf(&aClient, outType));
    if (promotion.isFloating()) {
        aAccumulator = floatingType(combineForOperation(&aClient, promotion, promotion).priority);
        return nullptr;
    }
    SumRange range(aClient, outType, common.mode);
    range.follow(aInputs, aSigns);
    if (aClient.getHoldErrorFlag()) return nullptr;
    aAccumulator = range.accumulatorType(aChoices.overflow);
    aAreBitsDiscarded = range.areBitsDiscarded();
    return nullptr;
}

tssvDiagnosticImpl* fxpSelectSumBlockIntermediateDataType(VarnexClientInterface& aClient, fxpDataTypeProp* aAccumulator,
                                                          fxpDataTypeProp const* aOutType,
                                                          fxpDataTypeProp const* aInputs, fxpSign const* aSigns,
                                                          long aCount, fxpOperationChoices const* aChoices,
                                                          bool* aAreBitsDiscarded)
{
    const std::size_t count = std::size_t(aCount);
    return fxpSelectSumBlockIntermediateDataType(aClient, *aAccumulator, *aOutType,
                                                 FxpVector<fxpDataTypeProp>(count, aInputs),
                                                 FxpVector<fxpSign>(count, aSigns), *aChoices, *aAreBitsDiscarded);
}

tssvDiagnosticImpl* fxpSelectPrelookupBlockSubtractionDataType(fxpBlockProperties* aBlock,
                                                               fxpDataTypeProp const* aBreakpointType,
                                                               fxpDataTypeProp const* aInputType,
                                                               fxpDataTypeProp* aOutType, fxpOperationChoices aChoices)
{
    fxpDataTypeProp reference = *aBreakpointType;
    reference.wordLength = FXP_MAX_BITS;
    aChoices.overflow = FXP_OVERFLOW_SATURATE;
    bool unused;
    return fxpSelectSumBlockIntermediateDataType(clientOrNull(aBlock), *aOutType, reference,
                                                 FxpVector<fxpDataTypeProp>{*aInputType, *aBreakpointType},
                                                 FxpVector<fxpSign>{FXP_SIGN_PLUS, FXP_SIGN_MINUS}, aChoices, unused);
}
