#include "dataTypeUtil/castViaNetSlope.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>

#include <algorithm>
#include <type_traits>
#include <vector>

FixedPointCastStep::FixedPointCastStep(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                       fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                                       fxpModeOverflow aOverflow)
    : fClient(&aClient), fOutType(toBinaryPoint(aOutType)), fProductType(toBinaryPoint(aInType)), fRounding(aRounding),
      fOverflow(aOverflow)
{
    if (aInType.slopeAdjustmentFactor != aOutType.slopeAdjustmentFactor) {
        if (const auto fraction = findRationalNetSlope(aClient, aOutType, aInType, aRounding)) {
            fFactor = Int128(fraction->numerator);
            fDenominator = Int128(fraction->denominator);
            fRounding = fraction->rounding;
        } else {
            const VARNEX::NetSlopeAdjustQuantizer quantizer(aClient, aInType, aOutType, aRounding);
            fSlope = quantize(quantizer.Value(), quantizer.Type(), FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP);
            fFactor = fSlope->stored.value;
            fProductType = mpr::getFullPrecisionProductType(quantizer.Type(), fProductType);
        }
    }
    if (aInType.bias != aOutType.bias) {
        const double bias = (aInType.bias - aOutType.bias) / aOutType.slopeAdjustmentFactor;
        // An unsigned type holds no negative constant: its magnitude is subtracted instead.
        const bool isSubtracted = bias < 0.0 && !isSigned(aOutType);
        fBias = quantize(isSubtracted ? -bias : bias, fOutType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        fAddend = isSubtracted ? -fBias->stored.value : fBias->stored.value;
    }
}

FixedPointCastStep::Constant FixedPointCastStep::quantize(double aIdeal, fxpDataTypeProp const& aType,
                                                          fxpModeRounding aRounding, fxpModeOverflow aOverflow) const
{
    // The client gets the output type with every constant, even with a slope, which has a type of its own. It may read
    // the words of either type.
    return {aIdeal, mpr::quantize(aIdeal, aType, aRounding, aOverflow),
            std::max(chunkCount(aType), chunkCount(fOutType))};
}

bool FixedPointCastStep::fitsMachineIntegers() const
{
    // Two bits are spare: one for the sign of an unsigned value, one for the carry when the bias is added.
    constexpr int kLongestWord = 126;
    return !fDenominator && std::max(fProductType.wordLength, fOutType.wordLength) <= kLongestWord;
}

void FixedPointCastStep::report(Constant const& aConstant, bool aIsSlope) const
{
    if (aConstant.stored.event != mpr::Event::none) raiseEvent(*fClient, aConstant.stored.event);
    if (aConstant.chunks <= 2) { // without allocating
        const Int128 bits = aConstant.stored.value.lowBits128();
        const std::uint64_t chunks[] = {std::uint64_t(bits), std::uint64_t(bits >> 64)};
        return fClient->reportNetScalingDiagnostic(chunks, fOutType, aConstant.ideal, aIsSlope);
    }
    std::vector<std::uint64_t> chunks(aConstant.chunks);
    aConstant.stored.value.toChunks(chunks);
    fClient->reportNetScalingDiagnostic(chunks.data(), fOutType, aConstant.ideal, aIsSlope);
}

mpr::Fitted<Int128> FixedPointCastStep::timesNetSlope(Int128 aStored) const
{
    return mpr::cast(aStored * fFactor.asShort(), fProductType, fOutType, fRounding, fOverflow);
}

mpr::Fitted<Integer> FixedPointCastStep::timesNetSlope(Integer const& aStored) const
{
    const Integer product = aStored * fFactor;
    if (!fDenominator) return mpr::cast({product, fProductType}, fOutType, fRounding, fOverflow);

    // The fraction stands for the whole net slope, powers of two included, so the division takes plain integers.
    // `kUint8Type` only supplies their exponent of 0; it does not limit them.
    const mpr::Quotient quotient = mpr::divide({product, kUint8Type}, {*fDenominator, kUint8Type},
                                               withoutScaling(fOutType), fRounding, fOverflow, false);
    return {quotient.value, quotient.event};
}

template <class Int, class Store> Int FixedPointCastStep::apply(Int const& aStored, Store const& aStore) const
{
    const auto finish = [&](mpr::Fitted<Int> const& aResult) {
        aStore(aResult.value);
        if (aResult.event != mpr::Event::none) raiseEvent(*fClient, aResult.event);
        return aResult.value;
    };
    if (fSlope) report(*fSlope, true);
    Int scaled = finish(timesNetSlope(aStored));
    if (!fBias) return scaled;

    report(*fBias, false);
    if constexpr (std::is_same_v<Int, Integer>)
        return finish(mpr::fit(scaled + fAddend, fOutType, fOverflow));
    else
        return finish(mpr::fit(scaled + fAddend.asShort(), fOutType, fOverflow));
}

FixedPointCast::FixedPointCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                               fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    : fOutType(aOutType), fInType(aInType),
      fUsesMachineIntegers(isFixedPoint(aInType) && isFixedPoint(aOutType) && !hasLongWord(aInType))
{
    if (sameType(aOutType, aInType)) return;

    fxpDataTypeProp between;
    fxpOperationChoices first, last;
    const fxpOperationChoices choices = {aRounding, aOverflow, 2};
    VARNEX::selectCastIntermediateDataType(aClient, &between, &first, &last, &aOutType, &aInType, &choices);
    if (!sameType(between, aInType)) fFirst.emplace(aClient, between, aInType, first.rounding, first.overflow);
    fLast.emplace(aClient, aOutType, between, last.rounding, last.overflow);
    fUsesMachineIntegers &= fLast->fitsMachineIntegers() && (!fFirst || fFirst->fitsMachineIntegers());
}

template <class Int, class Store> void FixedPointCast::run(Int const& aStored, Store const& aStore) const
{
    if (!fLast) return aStore(aStored);
    fLast->apply(fFirst ? fFirst->apply(aStored, [](Int const&) {}) : aStored, aStore);
}

void FixedPointCast::apply(void* aOut, void const* aIn) const
{
    if (fUsesMachineIntegers)
        run(readStored(aIn, fInType), [&](Int128 aValue) { writeContainer(aOut, fOutType.wordLength, aValue); });
    else
        run(mpr::storedInteger({aIn, fInType}),
            [&](Integer const& aValue) { mpr::writeStoredInteger(aOut, fOutType, aValue); });
}

void castStoredViaNetSlope(VarnexClientInterface& aClient, Integer& aOut, fxpDataTypeProp const& aOutType,
                           Integer const& aStored, fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow)
{
    FixedPointCastStep(aClient, aOutType, aInType, aRounding, aOverflow).apply(aStored, [&](Integer const& aValue) {
        aOut = aValue;
    });
}
