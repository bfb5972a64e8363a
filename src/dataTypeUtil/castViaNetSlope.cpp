#include "dataTypeUtil/castViaNetSlope.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/netSlopeFraction.h"
#include "dataTypeUtil/selectionSteps.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/NetSlopeAdjustQuantizer.h>
#include <ktvarnex/dataTypeUtil/castIntermediateType.h>

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <vector>

FixedPointCastStep::FixedPointCastStep(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                                       fxpDataTypeProp const& aInType, fxpModeRounding aRounding,
                                       fxpModeOverflow aOverflow)
    : fClient(&aClient), fOutType(toBinaryPoint(aOutType)), fProductType(toBinaryPoint(aInType)), fSumType(fOutType),
      fRounding(aRounding), fOverflow(aOverflow)
{
    if (aInType.slopeAdjustmentFactor != aOutType.slopeAdjustmentFactor) {
        if (const auto fraction = findRationalNetSlope(aClient, aOutType, aInType, aRounding)) {
            fFactor = Int128(fraction->numerator);
            fDenominator = Int128(fraction->denominator);
            fRounding = fraction->rounding;
            // The fraction is the whole net slope, powers of two included, so the product counts the output's units.
            fProductType = mpr::getFullPrecisionProductType(fProductType, fraction->numeratorType);
            fProductType.fixedExponent = fOutType.fixedExponent;
        } else {
            const VARNEX::NetSlopeAdjustQuantizer quantizer(aClient, aInType, aOutType, aRounding);
            fxpDataTypeProp const& type = quantizer.Type();
            // The client may read as many words as the output type has, although the slope has a type of its own.
            fSlope =
                Constant{quantizer.Value(), mpr::quantize(quantizer.Value(), type, FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP),
                         std::max(chunkCount(type), chunkCount(fOutType))};
            fFactor = fSlope->stored.value;
            fProductType = mpr::getFullPrecisionProductType(type, fProductType);
        }
    }
    if (aInType.bias != aOutType.bias) setBias((aInType.bias - aOutType.bias) / aOutType.slopeAdjustmentFactor);
}

void FixedPointCastStep::setBias(double aBias)
{
    // An unsigned output subtracts the magnitude of a negative bias, so the magnitude is what is rounded.
    const bool isSubtracted = aBias < 0.0 && !isSigned(fOutType);
    const double ideal = isSubtracted ? -aBias : aBias;
    mpr::ExactValue exact = mpr::exactFloat(std::isnan(ideal) ? 0.0 : ideal);

    // The sum needs a type that holds both terms.
    constexpr int kSpareBits = 10; // for the sign, for carries, and for a boolean, which is read as a whole byte
    mpr::lowerFarTerms(fProductType, exact.type, fOutType);
    const std::int64_t unit = fOutType.fixedExponent;
    const std::int64_t top = std::max({unit, magnitudeTop(fProductType), magnitudeTop(exact.type)});
    fSumType = makeFixedPoint(true, int(top - unit) + kSpareBits, fOutType.fixedExponent);

    fBias = Constant{ideal, mpr::cast(exact, fSumType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE),
                     std::max(chunkCount(fSumType), chunkCount(fOutType))};
    fAddend = isSubtracted ? -fBias->stored.value : fBias->stored.value;
}

bool FixedPointCastStep::fitsMachineIntegers() const
{
    constexpr int kLongestWord = FXP_MAX_BITS - 1; // one bit is spare, for the sign of an unsigned value
    return !fDenominator &&
           std::max({fProductType.wordLength, fSumType.wordLength, fOutType.wordLength}) <= kLongestWord;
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
    return mpr::cast(aStored * fFactor.asShort(), fProductType, fSumType, fRounding, fOverflow);
}

mpr::Fitted<Integer> FixedPointCastStep::timesNetSlope(Integer const& aStored) const
{
    const mpr::ExactValue product = {aStored * fFactor, fProductType};
    if (!fDenominator) return mpr::cast(product, fSumType, fRounding, fOverflow);

    // `kUint8Type` only supplies the denominator's exponent of 0; it does not limit it.
    const mpr::Quotient quotient =
        mpr::divide(product, {*fDenominator, kUint8Type}, fSumType, fRounding, fOverflow, false);
    return {quotient.value, quotient.event};
}

template <class Int> Int FixedPointCastStep::apply(Int const& aStored, mpr::Event& aEvent, bool aIsLimited) const
{
    if (fSlope) report(*fSlope, true);
    mpr::Fitted<Int> result = timesNetSlope(aStored);
    if (fBias) {
        report(*fBias, false);
        if constexpr (std::is_same_v<Int, Integer>)
            result = {result.value + fAddend};
        else
            result = {result.value + fAddend.asShort()};
        if (aIsLimited) result = mpr::fit(result.value, fOutType, fOverflow);
    }
    if (result.event != mpr::Event::none) aEvent = result.event;
    return result.value;
}

FixedPointCast::FixedPointCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType,
                               fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow)
    : fClient(&aClient), fOutType(aOutType), fInType(aInType),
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
    // A value that overflows both types raises one event.
    mpr::Event event = mpr::Event::none;
    // A word above 128 bits gets an intermediate type without room for the net slope and the net bias, so that type
    // must not limit the value.
    const Int between = fFirst ? fFirst->apply(aStored, event, !hasLongWord(fInType)) : aStored;
    aStore(fLast->apply(between, event));
    if (event != mpr::Event::none) raiseEvent(*fClient, event);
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
    const FixedPointCastStep step(aClient, aOutType, aInType, aRounding, aOverflow);
    mpr::Event event = mpr::Event::none;
    aOut = step.apply(aStored, event);
    raiseEvent(aClient, event);
}
