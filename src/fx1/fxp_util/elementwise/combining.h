#pragma once

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "type_basic/container.h"

/// The two loops of the operations that combine two values of one type into a third, which can't overflow: extremes and
/// bitwise operators. A `Step` is associative and has
///
///     static void combine(fxpScalarOversized& aValue, fxpScalarOversized const& aOther, fxpDataTypeProp const& aType);
///     template <class Value> static Value combine(Value aValue, Value aOther);   // the same in a plain loop
///     static constexpr bool kIsBitwise;   // the plain form is for integers only, and doesn't depend on their sign

template <class Step> bool hasPlainLoop(fxpDataTypeProp const& aType)
{
    return Step::kIsBitwise ? isPlainInteger(aType) : isPlain(aType);
}

template <class Step, class Call> auto withPlainTypeOf(fxpDataTypeProp const& aType, Call const& aCall)
{
    if constexpr (Step::kIsBitwise)
        return withPlainInteger(aType, aCall);
    else
        return withPlainType(aType, aCall);
}

template <class Step>
std::size_t combinePlain(void* aValues, void const* aOthers, std::size_t aCount, fxpDataTypeProp const& aType)
{
    return withPlainTypeOf<Step>(aType, [&](auto aPlain) {
        return computeAll(aCount, [=](std::size_t aIndex) {
            aPlain.write(aValues, aIndex, Step::combine(aPlain.read(aValues, aIndex), aPlain.read(aOthers, aIndex)));
        });
    });
}

/// A whole operation: casts each input element into the output's type, logs it, and combines the output element with
/// it.
template <class Step>
tssvDiagnosticImpl* combineInto(char const* aOperation, fxpBlockProperties* aBlock, void* aOut,
                                fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                                fxpOperationChoices const& aChoices)
{
    if (const auto stop =
            stopAtChecks(aBlock, aOperation, {checkBothReal(aOutArray, aInArray), checkSameSize(aOutArray, aInArray)}))
        return *stop;

    fxpDataTypeProp const& type = *aOutArray.dataType;
    if (hasPlainLoop<Step>(type) && isSingleStep(aBlock, aOutArray, type, aInArray)) {
        combinePlain<Step>(aOut, aIn, 1, type);
        return nullptr;
    }

    const fxpArrayProp_tag outArray = asReal(aOutArray), inArray = asReal(aInArray);
    Operand in(aBlock, aIn, inArray, type, aChoices);
    LoggedSteps step(aBlock, *outArray.loggingDataType);

    const auto combineElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex) && !step(in.readReal(aIndex), in.real)) return false;
        char* const element = outputAddress(aOut, outArray, aIndex);
        fxpScalarOversized value = readFat(element, type);
        Step::combine(value, in.real, type);
        fhpReformatFat2Thin(element, &value, &type);
        return true;
    };
    const auto combineRun = [&](std::uint64_t aStart, std::size_t aCount) {
        if (!in.isRepeated()) logRun(aBlock, in.run(), outArray, aCount);
        return combinePlain<Step>(outputAddress(aOut, outArray, aStart), in.run(), aCount, type);
    };
    const bool suitsPlainLoop =
        hasPlainLoop<Step>(type) && canLogWritten(aBlock, outArray) && in.prepareRuns({aOut, outArray});
    walkElements(aBlock, outArray.numElements, {&in}, suitsPlainLoop, combineRun, combineElement);
    return step.diagnostic();
}

/// Combines all elements of a real input into `aTotal`, which an empty input leaves alone. `aGoesOn` is given the
/// diagnostic of each cast on the element road. The loop stops and returns false as soon as `aGoesOn` returns false.
template <class Step, class GoesOn>
bool combineAll(fxpBlockProperties const* aBlock, fxpScalarOversized& aTotal, Operand& aIn, GoesOn&& aGoesOn)
{
    fxpDataTypeProp const& type = aIn.type();
    const auto take = [&](std::uint64_t aIndex, fxpScalarOversized const& aValue) {
        if (aIndex == 0)
            aTotal = aValue;
        else
            Step::combine(aTotal, aValue, type);
    };
    const auto takeElement = [&](std::uint64_t aIndex) {
        if (!aGoesOn(aIn.readReal(aIndex))) return false;
        take(aIndex, aIn.real);
        return true;
    };
    const auto takeRun = [&](std::uint64_t aStart, std::size_t aCount) {
        withPlainTypeOf<Step>(type, [&, run = aIn.run()]<class Value>(Plain<Value> aPlain) {
            const Value total = computeTotal(aCount - 1, aPlain.read(run, 0), [=](Value aSoFar, std::size_t aIndex) {
                return Step::combine(aSoFar, aPlain.read(run, aIndex + 1));
            });
            fxpScalarOversized value = readFat(&total, type);
            take(aStart, value);
        });
        return aCount;
    };
    return walkElements(aBlock, aIn.count(), {&aIn}, hasPlainLoop<Step>(type) && aIn.prepareRuns(), takeRun,
                        takeElement);
}
