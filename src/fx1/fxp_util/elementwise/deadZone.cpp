#include <ktvarnex/fx1/fxp_util/elementwise/deadZone.h>

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/lengthInContainer.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <cstring>
#include <memory>

/// For types without a bias. Stops before a difference that overflows.
static std::size_t deadZonePlain(void* aOut, void const* aIn, void const* aLower, void const* aUpper,
                                 std::size_t aCount, fxpDataTypeProp const& aType)
{
    return withPlainType(aType, [=]<class Value>(Plain<Value> aPlain) {
        using Bits = typename Plain<Value>::Bits;
        const auto subtract = [=](std::size_t aIndex) {
            const Value in = aPlain.read(aIn, aIndex), lower = aPlain.read(aLower, aIndex),
                        upper = aPlain.read(aUpper, aIndex);
            if constexpr (Plain<Value>::kIsFloating)
                aPlain.write(aOut, aIndex, in > upper ? in - upper : in < lower ? in - lower : 0);
            else
                aPlain.write(aOut, aIndex, Value(in - (in > upper ? upper : std::max(in, lower))));
        };
        if constexpr (Plain<Value>::kIsFloating) {
            return computeAll(aCount, subtract);
        } else {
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

/// Subtracts limits from inputs in a fixed-point type with a bias. The two biases cancel out, so the limit gives up its
/// own. It may lie outside the type's range then, because only the difference has to fit.
class BiasedSubtraction {
public:
    BiasedSubtraction(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fType(aType), fChoices(aChoices)
    {
    }
    /// Must be called once, before `subtract`.
    tssvDiagnosticImpl* prepare()
    {
        return fCast.prepare(fBlock, withoutBias(fType), fType, int(fChoices.rounding), int(fChoices.overflow));
    }
    tssvDiagnosticImpl* subtract(fxpScalarOversized& aValue, fxpScalarOversized const& aLimit)
    {
        const fxpModeOverflow overflow = fChoices.overflow;
        Integer limit;
        tssvDiagnosticImpl* const diagnostic = fCast.applyUnlimited(limit, aLimit);
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        // Generated code rounds a limit as the mode says, but saturates one outside the range. There it gives no result
        // to match, so the nearest value is taken.
        if (overflow != FXP_OVERFLOW_WRAP && mpr::fit(limit, fType, overflow).event != mpr::Event::none) {
            if (!fCastToNearest)
                fCastToNearest.emplace().prepare(nullptr, withoutBias(fType), fType, FXP_ROUND_NEAR, int(overflow));
            fCastToNearest->applyUnlimited(limit, aLimit);
        }
        const auto [difference, event] = mpr::fit(storedInteger(aValue, fType) - limit, fType, overflow);
        storeBits(aValue, fType, Uint128(difference.lowBits128()));
        return reportEvent(fBlock, event);
    }

private:
    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const& fType;
    fxpOperationChoices const& fChoices;
    CastPlan fCast;
    std::optional<CastPlan> fCastToNearest;
};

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
    const bool hasPlainLoop = isPlain(type) && type.bias == 0.0 && loggingType.bias == 0.0;
    if (hasPlainLoop && isSingleStep(aBlock, *aOutArray, type, *aInArray, *aLowerArray, *aUpperArray) &&
        deadZonePlain(aOut, aIn, aLower, aUpper, 1, type) == 1)
        return nullptr;

    const fxpArrayProp_tag outArray = asReal(*aOutArray), inArray = asReal(*aInArray),
                           lowerArray = asReal(*aLowerArray), upperArray = asReal(*aUpperArray);
    Operand in(aBlock, aIn, inArray, type, *aChoices);
    Operand lower(aBlock, aLower, lowerArray, type, *aChoices);
    Operand upper(aBlock, aUpper, upperArray, type, *aChoices);
    const std::initializer_list<Operand*> inputs = {&in, &lower, &upper};
    LoggedSteps step(aBlock, loggingType);

    // The element road computes the plans and the zero when it first needs them.
    std::optional<SumPlan> sum;
    std::unique_ptr<BiasedSubtraction> biased; // few calls need it, and a large optional takes time to initialise
    std::optional<fxpScalarUnionAll> zero;
    const auto subtract = [&](fxpScalarOversized& aValue, fxpScalarOversized const& aLimit) {
        const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
        if (!isFixedPoint(type) || type.bias == 0.0)
            return (sum || step(sum.emplace().prepare(aBlock, type, type, rounding, overflow))) &&
                   step(sum->subtract(aValue, aLimit));
        if (!biased) {
            biased = std::make_unique<BiasedSubtraction>(aBlock, type, *aChoices);
            if (!step(biased->prepare())) return false;
        }
        return step(biased->subtract(aValue, aLimit));
    };
    const auto computeElement = [&](std::uint64_t aIndex) {
        for (Operand* const input : inputs)
            if (input->has(aIndex) && !step(input->readReal(aIndex))) return false;
        char* const element = outputAddress(aOut, outArray, aIndex);
        const bool isAbove = fxp_FAT_ValueCompareSameDT(&in.real, &upper.real, &type) == 1;
        if (!isAbove && fxp_FAT_ValueCompareSameDT(&in.real, &lower.real, &type) != -1) {
            if (!zero) fhpDtpZeroRwv2UnionAll(&loggingType, &zero.emplace());
            std::memcpy(element, &*zero, usedContainerSize(type));
            return true;
        }
        fxpScalarOversized difference = in.real;
        if (!subtract(difference, isAbove ? upper.real : lower.real)) return false;
        fhpReformatFat2Thin(element, &difference, &type);
        return true;
    };
    const auto computeRun = [&](std::uint64_t aStart, std::size_t aCount) {
        return deadZonePlain(outputAddress(aOut, outArray, aStart), in.run(), lower.run(), upper.run(), aCount, type);
    };
    const bool suitsPlainLoop = hasPlainLoop && std::ranges::all_of(inputs, [&](Operand* aInput) {
                                    return aInput->prepareRuns({aOut, outArray});
                                });
    walkElements(aBlock, count, inputs, suitsPlainLoop, computeRun, computeElement);
    return step.diagnostic();
}
