/*
 * Computes the dead zone: an input above the upper limit gives its distance from that limit, one
 * below the lower limit its negative distance from that one, and anything else 0. After the
 * argument checks, `fxpDeadZone` tries a shortcut for a single plain element, hands fixed-point
 * types with a bias to `deadZoneBiased`, and walks the rest in plain runs where the types and
 * arrays allow it, or element by element. The element code goes through `LoggedSteps`, which keeps
 * the diagnostic and tells when to stop.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/deadZone.h>

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/lengthInContainer.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <cstring>
#include <utility>

/// For types without a bias. Stops before a difference that overflows.
static std::size_t deadZonePlain(void* aOut, void const* aIn, void const* aLower, void const* aUpper,
                                 std::size_t aCount, fxpDataTypeProp const& aType)
{
    return withPlainType(aType, [=]<class Value>(Plain<Value> aPlain) {
        using Bits = typename Plain<Value>::Bits;
        const auto subtract = [=](std::size_t aIndex) {
            const Value in = aPlain.read(aIn, aIndex), lower = aPlain.read(aLower, aIndex),
                        upper = aPlain.read(aUpper, aIndex);
            // The upper limit is tested first, so it wins if the limits are in the wrong order.
            // With a NaN both comparisons are false and the result is 0.
            if constexpr (Plain<Value>::kIsFloating)
                aPlain.write(aOut, aIndex, in > upper ? in - upper : in < lower ? in - lower : 0);
            else
                aPlain.write(aOut, aIndex, Value(in - (in > upper ? upper : std::max(in, lower))));
        };
        if constexpr (Plain<Value>::kIsFloating) {
            return computeAll(aCount, subtract);
        } else {
            // Distances are taken in unsigned bits, where they can't overflow themselves. In 8
            // signed bits, 100 above a limit of -50 gives 150, which exceeds 127. Downward the
            // bound is the magnitude of the least value.
            const auto overflows = [=](std::size_t aIndex) {
                const Value in = aPlain.read(aIn, aIndex), lower = aPlain.read(aLower, aIndex),
                            upper = aPlain.read(aUpper, aIndex);
                const Bits above = Bits(Bits(in) - Bits(upper)), below = Bits(Bits(std::max(in, lower)) - Bits(in));
                return (in > upper ? above : below) > (in > upper ? aPlain.mostPositive() : aPlain.mostNegative());
            };
            return computeLeading(aCount, overflows, subtract);
        }
    });
}

/// For fixed-point types with a bias, one element after the other. The two biases cancel out in a difference, so it can
/// fit where its operands don't. These are held in the type's units, and only the difference is limited to its range.
static tssvDiagnosticImpl* deadZoneBiased(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray,
                                          Operand& aIn, Operand& aLower, Operand& aUpper,
                                          fxpOperationChoices const& aChoices)
{
    fxpDataTypeProp const& type = *aOutArray.dataType;
    const fxpDataTypeProp unbiased = withoutBias(type);
    const fxpModeOverflow overflow = aChoices.overflow;
    const auto fits = [&](Integer const& aStored) {
        return mpr::fit(aStored, type, overflow).event == mpr::Event::none;
    };
    // With a bias, real zero isn't stored as 0: for slope 1 and bias 3 it is stored as -3. The
    // pattern is the same for all elements, so it is made once.
    fxpScalarUnionAll zero = {};
    fhpDtpZeroRwv2UnionAll(aOutArray.loggingDataType, &zero);
    CastRoads toUnbiased(aBlock, unbiased, type, aChoices);
    LoggedSteps step(aBlock, type);
    // These live outside the lambda because an operand without a new value at an index keeps the
    // one read before.
    Integer in, lower, upper;
    const auto computeElement = [&](std::uint64_t aIndex) {
        for (auto const& [input, stored] :
             {std::pair(&aIn, &in), std::pair(&aLower, &lower), std::pair(&aUpper, &upper)})
            if (input->has(aIndex) && !step(input->readUnlimited(*stored, aIndex))) return false;
        char* const element = outputAddress(aOut, aOutArray, aIndex);
        // Inside the zone, limits included, this is the input itself, which the next test
        // recognises.
        Integer const& crossed = in > upper ? upper : std::max(in, lower);
        if (crossed == in) {
            std::memcpy(element, &zero, usedContainerSize(type));
            return true;
        }
        // Generated code rounds the limit without its bias as the mode says, but saturates one outside the range. There
        // it gives no result to match, so the nearest value is taken.
        Integer limit = crossed;
        CastPlan const* const plan = toUnbiased.plan();
        if (!step(plan != nullptr ? plan->applyUnlimited(limit) : toUnbiased.diagnostic())) return false;
        // Under wrapping, surplus high bits drop out in the final fit anyway. Otherwise a limit
        // outside the range is shifted by the stored value of real zero: with slope 1 and bias 3,
        // a stored 1 becomes 1 - (-3) = 4, its real value.
        if (overflow != FXP_OVERFLOW_WRAP && !(fits(crossed) && fits(limit)))
            limit = crossed - quantizeUnlimited(type, 0.0, FXP_ROUND_NEAR);
        // The input keeps its bias and the limit has lost it, so the difference is already a
        // stored value of the type. With slope 1 and bias 3, a stored 7 (real 10) less a limit of
        // 4 gives 3, which is real 6.
        const auto [difference, event] = mpr::fit(in - limit, type, overflow);
        fxpScalarOversized value;
        storeBits(value, type, Uint128(difference.lowBits128()));
        // The overflow is reported before the element is written, so a report that stops the call
        // leaves this element untouched.
        if (!step(reportEvent(aBlock, event))) return false;
        fhpReformatFat2Thin(element, &value, &type);
        return true;
    };
    for (std::uint64_t index = 0; index < aOutArray.numElements && computeElement(index); ++index) {}
    return step.diagnostic();
}

tssvDiagnosticImpl* fxpDeadZone(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, void const* aLower,
                                fxpArrayProp_tag const* aLowerArray, void const* aUpper,
                                fxpArrayProp_tag const* aUpperArray, fxpOperationChoices const* aChoices)
{
    const std::uint64_t count = aOutArray->numElements;
    if (const auto stop = stopAtChecks(
            aBlock, "fxpDeadZone",
            {{differsInSize(*aInArray, count) || differsInSize(*aLowerArray, count) ||
                  differsInSize(*aUpperArray, count),
              "_nonscalarinputsbethesamesizeastheoutput"},
             {(aInArray->isComplex | aLowerArray->isComplex | aUpperArray->isComplex | aOutArray->isComplex) != 0,
              "_complexcasenotsupported"},
             {(aLowerArray->isDiscontiguous | aUpperArray->isDiscontiguous) != 0,
              "_neitherLoLimnorHiLimallowedbediscontiguous"}}))
        return *stop;

    fxpDataTypeProp const &type = *aOutArray->dataType, &loggingType = *aOutArray->loggingDataType;
    // The logging type must be without a bias too, because the element code takes its zero from
    // that type while the plain loop writes 0.
    const bool hasPlainLoop = isPlain(type) && type.bias == 0.0 && loggingType.bias == 0.0;
    // Avoids setting up operands for one element. If the difference overflows, the plain loop
    // returns 0 instead of 1 and the general code below handles the element.
    if (hasPlainLoop && isSingleStep(aBlock, *aOutArray, type, *aInArray, *aLowerArray, *aUpperArray) &&
        deadZonePlain(aOut, aIn, aLower, aUpper, 1, type) == 1)
        return nullptr;

    const fxpArrayProp_tag outArray = asReal(*aOutArray), inArray = asReal(*aInArray),
                           lowerArray = asReal(*aLowerArray), upperArray = asReal(*aUpperArray);
    Operand in(aBlock, aIn, inArray, type, *aChoices);
    Operand lower(aBlock, aLower, lowerArray, type, *aChoices);
    Operand upper(aBlock, aUpper, upperArray, type, *aChoices);
    if (isFixedPoint(type) && type.bias != 0.0)
        return deadZoneBiased(aBlock, aOut, outArray, in, lower, upper, *aChoices);

    const std::initializer_list<Operand*> inputs = {&in, &lower, &upper};
    LoggedSteps step(aBlock, loggingType);

    // The element road computes the plan and the zero when it first needs them.
    std::optional<SumPlan> sum;
    // Both are made on first use and then kept for the remaining elements.
    std::optional<fxpScalarUnionAll> zero;
    const auto computeElement = [&](std::uint64_t aIndex) {
        for (Operand* const input : inputs)
            if (input->has(aIndex) && !step(input->readReal(aIndex))) return false;
        char* const element = outputAddress(aOut, outArray, aIndex);
        const bool isAbove = fxp_FAT_ValueCompareSameDT(&in.real, &upper.real, &type) == 1;
        // Any outcome other than above or below, such as equality with a limit, gives zero.
        if (!isAbove && fxp_FAT_ValueCompareSameDT(&in.real, &lower.real, &type) != -1) {
            if (!zero) fhpDtpZeroRwv2UnionAll(&loggingType, &zero.emplace());
            std::memcpy(element, &*zero, usedContainerSize(type));
            return true;
        }
        if (!sum && !step(sum.emplace().prepare(aBlock, type, type, int(aChoices->rounding), int(aChoices->overflow))))
            return false;
        // Works on a copy, since `subtract` changes its argument and `in.real` may serve later
        // elements as well.
        fxpScalarOversized difference = in.real;
        if (!step(sum->subtract(difference, isAbove ? upper.real : lower.real))) return false;
        fhpReformatFat2Thin(element, &difference, &type);
        return true;
    };
    const auto computeRun = [&](std::uint64_t aStart, std::size_t aCount) {
        return deadZonePlain(outputAddress(aOut, outArray, aStart), in.run(), lower.run(), upper.run(), aCount, type);
    };
    // `prepareRuns` is asked only if the type has a plain loop, and the first operand that refuses
    // sends the whole call to single elements.
    const bool suitsPlainLoop = hasPlainLoop && std::ranges::all_of(inputs, [&](Operand* aInput) {
                                    return aInput->prepareRuns({aOut, outArray});
                                });
    walkElements(aBlock, count, inputs, suitsPlainLoop, computeRun, computeElement);
    return step.diagnostic();
}
