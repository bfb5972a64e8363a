/*
 * Computes magnitudes of real arrays and conjugates of real or complex ones. Both functions run
 * their checks first and then give walkElements two ways to work: a loop over runs of plain
 * values, and a function for one element that can wrap, saturate and report. A run returns how
 * many elements it finished, and stops before a value whose negation overflows its type. The order
 * of steps differs: fxpAbs negates in the input's type and casts afterwards, while fxpConj casts
 * into the output's type and then negates.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/absAndConj.h>

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/scalar/fatQueries.h"

#include <ktvarnex/dataTypeUtil/deploymentSize.h>
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

namespace {

// Negating a stored integer negates the value only without a bias. With a slope of 1 and a bias of
// 3, the integer 2 stands for 5, but -2 stands for 1.
ArrayCheck checkNoBias(fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return {aOut.dataType->bias != 0.0 || aIn.dataType->bias != 0.0, "_inputandoutputhavenonzerobias"};
}

/// The negation wraps: the most negative value of a container is returned unchanged.
template <class Value> Value negated(Value aValue)
{
    if constexpr (Plain<Value>::kIsFloating)
        return -aValue;
    else
        return Value(-typename Plain<Value>::Bits(aValue));
}

template <class Value> bool overflowsNegated(Plain<Value> aPlain, Value aValue)
{
    // A signed 8-bit type fails only at -128, as it has no 128. An unsigned type fails at
    // everything but 0.
    return std::is_signed_v<Value> ? aValue == aPlain.wrap(aPlain.mostNegative()) : aValue != 0;
}

/// Writes magnitudes into containers of the input's size. If they are to be read as signed again, the loop stops before
/// the most negative value.
std::size_t absPlain(void* aOut, void const* aIn, std::size_t aCount, fxpDataTypeProp const& aType, bool aStaysSigned)
{
    if (!isSigned(aType)) return copyPlain(aOut, aIn, aCount, aType);
    const auto compute = [=]<class Value>(Plain<Value> aPlain) {
        const auto magnitude = [=](std::size_t aIndex) {
            const Value value = aPlain.read(aIn, aIndex);
            aPlain.write(aOut, aIndex, value < 0 ? negated(value) : value);
        };
        // Floating types have a negative for each value, so they need no test and run to the end.
        if constexpr (!Plain<Value>::kIsFloating)
            if (aStaysSigned)
                return computeLeading(
                    aCount, [=](std::size_t aIndex) { return overflowsNegated(aPlain, aPlain.read(aIn, aIndex)); },
                    magnitude);
        return computeAll(aCount, magnitude);
    };
    return isPlainInteger(aType) ? withPlainInteger<true>(aType, compute) : withPlainFloating(aType, compute);
}

/// Stops before an element whose imaginary part overflows.
std::size_t conjPlain(void* aOut, void const* aIn, std::size_t aCount, fxpDataTypeProp const& aType)
{
    return withPlainType(aType, [=]<class Value>(Plain<Value> aPlain) {
        const auto conjugate = [=](std::size_t aIndex) {
            // Complex elements lie as pairs, so element 3 has its real part at index 6 and its
            // imaginary part at 7.
            const Value real = aPlain.read(aIn, 2 * aIndex), imaginary = aPlain.read(aIn, 2 * aIndex + 1);
            aPlain.write(aOut, 2 * aIndex, real);
            aPlain.write(aOut, 2 * aIndex + 1, negated(imaginary));
        };
        if constexpr (Plain<Value>::kIsFloating)
            return computeAll(aCount, conjugate);
        else
            return computeLeading(
                aCount, [=](std::size_t aIndex) { return overflowsNegated(aPlain, aPlain.read(aIn, 2 * aIndex + 1)); },
                conjugate);
    });
}

} // namespace

tssvDiagnosticImpl* fxpAbs(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, void const* aIn,
                           fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    if (const ArrayCheck check = checkBothReal(*aOutArray, *aInArray); check.hasFailed)
        return reportFailedChecks(aBlock, "fxpAbs", {check});
    if (const auto stop =
            stopAtChecks(aBlock, "fxpAbs", {checkSameSize(*aOutArray, *aInArray), checkNoBias(*aOutArray, *aInArray)}))
        return *stop;

    fxpDataTypeProp const &outType = *aOutArray->dataType, &inType = *aInArray->dataType;
    const bool hasPlainLoop = isPlain(inType) && inType.bias == 0.0;
    // A count of 0 means that the value is the most negative one. The call then goes on below,
    // where the overflow choice is applied.
    if (hasPlainLoop && isSingleStep(aBlock, *aOutArray, outType, *aInArray) &&
        absPlain(aOut, aIn, 1, inType, true) == 1)
        return nullptr;

    fxpDataTypeProp magnitudeType = inType;
    // The magnitude of a signed 8-bit input can be 128, which fits into 8 bits only without a
    // sign.
    fxpChangeFixptSigned2Unsigned(&magnitudeType);
    // Kept in its own type because the sign must be seen before the cast. If -5 were first cast
    // into an unsigned output, its magnitude would be lost.
    Operand in(aIn, *aInArray);
    CastRoads cast(aBlock, outType, magnitudeType, *aChoices);
    LoggedSteps step(aBlock, *aOutArray->loggingDataType);

    // Outlives the calls, so that outputs past the last input element get the same result again.
    fxpScalarOversized result = {};
    const auto absElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex)) {
            // The returned diagnostic can be ignored: this operand has no cast, so it is null.
            in.readReal(aIndex);
            // A copy, because the runs of a repeated element are filled from `in.real` and take
            // the magnitude themselves.
            fxpScalarOversized magnitude = in.real;
            if (fxp_FAT_IsNegative(&magnitude, &inType) &&
                !step(fhpFsoUnaryMinus(aBlock, &magnitude, &inType, int(aChoices->overflow), false)))
                return false;
            if (!step(castValue(cast, result, magnitude), result)) return false;
        }
        fhpReformatFat2Thin(outputAddress(aOut, *aOutArray, aIndex), &result, &outType);
        return true;
    };

    const bool needsCast = !sameType(outType, inType);
    RunCast runCast;
    const auto absRun = [&](std::uint64_t aStart, std::size_t aCount) {
        char* const out = outputAddress(aOut, *aOutArray, aStart);
        if (needsCast) {
            RunBuffer magnitudes;
            // These magnitudes are read next as unsigned, so the loop need not stop at the most
            // negative value: -128 leaves the bits of 128.
            aCount = absPlain(magnitudes, in.run(), std::min(aCount, kRunLength), inType, false);
            aCount = runCast.castLeading(out, magnitudes, aCount);
        } else {
            aCount = absPlain(out, in.run(), aCount, inType, true);
        }
        // A repeated element was logged when the element function read it, and its copies are not
        // logged again.
        return in.isRepeated() ? aCount : logRun(aBlock, out, *aOutArray, aCount);
    };
    // prepareRuns also settles whether the input is repeated, which absRun asks for, so it has to
    // come before the walk.
    const bool suitsPlainLoop = hasPlainLoop && canLogWritten(aBlock, *aOutArray) &&
                                in.prepareRuns({aOut, *aOutArray}) &&
                                (!needsCast || runCast.prepare(cast, outType, magnitudeType, aOutArray->numElements));
    walkElements(aBlock, aOutArray->numElements, {&in}, suitsPlainLoop, absRun, absElement);
    return step.diagnostic();
}

tssvDiagnosticImpl* fxpConj(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, void const* aIn,
                            fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    if (const auto stop = stopAtChecks(aBlock, "fxpConj",
                                       {checkRoomForImaginary(*aOutArray, *aInArray),
                                        checkSameSize(*aOutArray, *aInArray), checkNoBias(*aOutArray, *aInArray)}))
        return *stop;

    fxpDataTypeProp const& type = *aOutArray->dataType;
    const bool isOutComplex = aOutArray->isComplex != 0;
    Operand in(aBlock, aIn, *aInArray, type, *aChoices);
    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    // A real input never sets `in.imaginary`, so one quantised zero serves all elements.
    if (isOutComplex && !in.isComplex() && !step.quantizeZero(in.imaginary, type, *aChoices)) return step.diagnostic();

    const auto negateImaginary = [&](std::uint64_t aIndex) {
        // The sign changes in place, so each negation needs a fresh read before it. Elements past
        // the input's end skip both and reuse the negated part.
        return step(in.readImaginary(aIndex)) &&
               step(fhpFsoUnaryMinus(aBlock, &in.imaginary, &type, int(aChoices->overflow), true), in.imaginary);
    };
    const auto conjElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex) && !(step(in.readReal(aIndex), in.real) && (!in.isComplex() || negateImaginary(aIndex))))
            return false;
        writeElement(outputAddress(aOut, *aOutArray, aIndex), *aOutArray, {in.real, in.imaginary});
        return true;
    };
    const auto conjRun = [&](std::uint64_t aStart, std::size_t aCount) {
        char* const out = outputAddress(aOut, *aOutArray, aStart);
        aCount = (isOutComplex ? conjPlain : copyPlain)(out, in.run(), aCount, type);
        return in.isRepeated() ? aCount : logRun(aBlock, out, *aOutArray, aCount);
    };
    // Runs are copied part by part, so input and output must both be real or both be complex.
    const bool suitsPlainLoop = isOutComplex == in.isComplex() && isPlain(type) && type.bias == 0.0 &&
                                canLogWritten(aBlock, *aOutArray) && in.prepareRuns({aOut, *aOutArray});
    walkElements(aBlock, aOutArray->numElements, {&in}, suitsPlainLoop, conjRun, conjElement);
    return step.diagnostic();
}
