#include <ktvarnex/fx1/fxp_util/elementwise/roots.h>

#include "fx1/fxp_util/elementwise/blockIdentifier.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/elementwise/rootCall.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "fx1/fxp_util/scalar/LazyProduct.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "type_basic/container.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>

#include <algorithm>
#include <cmath>

namespace {

Stop stopAtError(fxpBlockProperties* aBlock, resource_core::BaseMsgID const& aMessage)
{
    return stopAfterReport(aBlock, FixPt_ReportDiagnosticError(aBlock, aMessage));
}

Stop stopAtSize(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return stopAtChecks(aBlock, "fxpSqrt", {{differsInSize(aIn, aOut.numElements), "_inputoutputmismatchsize"}});
}

Stop stopAtComplexInput(fxpBlockProperties* aBlock)
{
    using TessarilFixedPoint::util::fxpSqrt_complexinputnotsupported;
    return stopAtError(aBlock, fxpSqrt_complexinputnotsupported(getBlockUStrIdentifier(aBlock).c_str()));
}

Stop stopAtErrorOfBlock(fxpBlockProperties* aBlock, char const* aMessageId)
{
    return stopAtError(aBlock, {kUtilComponent, aMessageId, getBlockUStrIdentifier(aBlock)});
}

bool areBinaryPoint(fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return isBinaryPoint(*aIn.dataType) && isBinaryPoint(*aOut.dataType);
}

Stop stopAtScaling(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    if (areBinaryPoint(aOut, aIn)) return {};
    return stopAtErrorOfBlock(aBlock, "fxpSqrt_slopebiasscaledinputoutputnotsupported");
}

Stop stopAtParameters(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    if (aIn.isComplex != 0 || aOut.isComplex != 0)
        if (const Stop stop = aIn.isComplex != 0 ? stopAtComplexInput(aBlock)
                                                 : stopAtErrorOfBlock(aBlock, "fxpSqrt_complexoutputnotsupported"))
            return stop;
    return stopAtScaling(aBlock, aOut, aIn);
}

/// Reports every negative element of the input.
Stop stopAtNegativeInputs(RootCall const& aCall)
{
    fxpDataTypeProp const& type = aCall.inType;
    Operand in(aCall.in, aCall.inArray);
    LoggedSteps step(aCall.block, type);
    const auto testElement = [&](std::uint64_t aIndex) {
        in.readReal(aIndex);
        return !fxp_FAT_IsNegative(&in.real, &type) || step(reportNegativeInput(aCall.block));
    };
    const auto testRun = [&](std::uint64_t, std::size_t aCount) {
        const auto countLeading = [=, run = in.run()](auto aPlain) {
            return computeLeading(
                aCount, [=](std::size_t aIndex) { return aPlain.read(run, aIndex) < 0; }, [](std::size_t) {});
        };
        return isPlainInteger(type) ? withPlainInteger<true>(type, countLeading)
                                    : withPlainFloating(type, countLeading);
    };
    const bool suitsPlainLoop = isBinaryPoint(type) && isPlain(type) && isSigned(type) && in.prepareRuns();
    if (walkElements(aCall.block, in.count(), {&in}, suitsPlainLoop, testRun, testElement)) return {};
    return step.diagnostic();
}

/// Returns twice the input from which on the rounded root exceeds `aLargest`. The root of exactly that input exceeds it
/// only if the mode never rounds up.
template <class Int> Int twiceTheLimit(Int const& aLargest, fxpModeRounding aRounding)
{
    const Int square = aLargest * aLargest, next = square + aLargest + aLargest + 1;
    return (canRoundUp(aRounding) ? square : next) + (aRounding == FXP_ROUND_CEIL ? square : next);
}

/// An integer square root. It gives the result of the bit search if the intermediate type has at most 64 bits and holds
/// every square exactly.
struct IntegerRoot {
    int up;                ///< the square of a stored root is shifted left by this count into the intermediate type
    std::uint64_t largest; ///< the largest stored integer of the output
    fxpModeRounding rounding;

    static std::optional<IntegerRoot> of(RootCall const& aCall)
    {
        fxpDataTypeProp const &type = aCall.intermediateType, &outType = aCall.outType;
        const std::int64_t up = 2 * std::int64_t{outType.fixedExponent} - type.fixedExponent;
        const bool holdsSquares = isFixedPoint(type) && type.wordLength <= 64 && isBinaryPoint(type) &&
                                  fitsBinaryPointLanes(outType) && up >= 0 &&
                                  2 * magnitudeBits(outType) + up <= magnitudeBits(type);
        if (!holdsSquares || magnitudeBits(outType) == 0) return {};
        return IntegerRoot{int(up), mpr::maxStored<std::uint64_t>(outType), aCall.choices.rounding};
    }
    /// The greatest input whose root the output doesn't cut off.
    std::uint64_t greatestInput() const
    {
        return std::uint64_t((twiceTheLimit(Uint128(largest), rounding) << up) / 2 - !canRoundUp(rounding));
    }

    template <class Unsigned> Lane operator()(Unsigned aInput) const
    {
        const std::uint64_t input = std::uint64_t(aInput);
        std::uint64_t root = std::min(std::uint64_t(std::int64_t(std::sqrt(double(Unsigned(aInput >> up))))), largest);
        // Conversion to double can round a long input up to a perfect square, so the root may be 1 too large. It is
        // never too small.
        if constexpr (sizeof(Unsigned) == sizeof(double)) root -= root * root > input >> up;
        if (!canRoundUp(rounding) || root == largest) return Lane(root);

        const std::uint64_t distanceDown = input - (root * root << up), gap = (2 * root + 1) << up;
        return Lane(root + (rounding == FXP_ROUND_CEIL ? distanceDown != 0 : gap - distanceDown < distanceDown));
    }
};

/// Finds a root bit by bit, from the highest down: a bit stays if the square doesn't exceed the input. Squares and the
/// input are compared in the intermediate type. Where an integer root gives the same result, it replaces the search,
/// which takes many times as long.
class BitSearch {
public:
    BitSearch(RootCall const& aCall, std::optional<IntegerRoot> aIntegerRoot)
        : fCall(aCall), fType(aCall.intermediateType), fIntegerRoot(aIntegerRoot), fStep(aCall.block, aCall.outType),
          fCast(aCall.block, fType, aCall.inType, aCall.choices)
    {
    }

    /// Logs the root, unless the input is zero. Returns false when the operation has to stop.
    bool find(fxpScalarOversized& aRoot, fxpScalarOversized aInput)
    {
        fxpDataTypeProp const& outType = fCall.outType;
        aRoot = {};
        if (fxp_FAT_IsZero(&aInput, &fCall.inType)) return fStep(nullptr);
        if (!fStep(castValue(fCast, aInput, aInput))) return false;

        if (fIntegerRoot && !isStoredNegative(aInput, fType))
            storeBits(aRoot, outType, Uint128((*fIntegerRoot)(std::uint64_t(loadBits(aInput)))));
        else if (!search(aRoot, aInput))
            return false;
        if (isLargest(aRoot) && isCutOff(aInput) && !fStep(FixPt_ReportSaturation(fCall.block))) return false;
        return fStep(nullptr, aRoot);
    }
    tssvDiagnosticImpl* diagnostic() const { return fStep.diagnostic(); }

private:
    bool search(fxpScalarOversized& aRoot, fxpScalarOversized const& aInput)
    {
        fxpDataTypeProp const& outType = fCall.outType;
        for (int bit = magnitudeBits(outType) - 1; bit >= 0; --bit) {
            fxpScalarOversized candidate = aRoot, square = {};
            chunkSetBitOfWeight(&candidate, &outType, bit + outType.fixedExponent);
            if (!multiply(square, candidate)) return false;
            if (compare(square, aInput) <= 0) aRoot = candidate;
        }
        return isLargest(aRoot) || !canRoundUp(fCall.choices.rounding) || round(aRoot, aInput);
    }
    bool isLargest(fxpScalarOversized const& aRoot) const
    {
        return loadBits(aRoot) == mpr::maxStored<Uint128>(fCall.outType);
    }
    /// Whether the rounded root lies above the output's range. This compares exactly, because the intermediate type may
    /// not hold the next square.
    bool isCutOff(fxpScalarOversized const& aInput) const
    {
        fxpDataTypeProp const& outType = fCall.outType;
        if (isBoolean(outType)) return false;
        const fxpModeRounding rounding = fCall.choices.rounding;
        const mpr::ExactValue input = exactValue(aInput, fType);
        const int order = mpr::compare(input.value, std::int64_t{input.type.fixedExponent} + 1,
                                       twiceTheLimit(mpr::maxStored<Integer>(outType), rounding),
                                       2 * std::int64_t{outType.fixedExponent});
        return canRoundUp(rounding) ? order > 0 : order >= 0;
    }
    /// Steps to the next larger root where the rounding mode asks for it.
    bool round(fxpScalarOversized& aRoot, fxpScalarOversized const& aInput)
    {
        fxpScalarOversized square = {}, next = aRoot;
        chunkIncrement(&next, &fCall.outType);
        if (!multiply(square, aRoot)) return false;
        if (fCall.choices.rounding == FXP_ROUND_CEIL) {
            if (compare(square, aInput) < 0 && !fxp_FAT_IsZero(&aInput, &fType)) aRoot = next;
            return true;
        }
        fxpScalarOversized distanceUp = {}, distanceDown = aInput;
        if (!multiply(distanceUp, next) || !subtract(distanceUp, aInput) || !subtract(distanceDown, square))
            return false;
        if (compare(distanceUp, distanceDown) < 0) aRoot = next;
        return true;
    }
    bool multiply(fxpScalarOversized& aSquare, fxpScalarOversized const& aRoot)
    {
        return fStep(fSquare.apply(fCall.block, aSquare, fType, aRoot, fCall.outType, aRoot, fCall.outType,
                                   fCall.rounding(), fCall.overflow()));
    }
    bool subtract(fxpScalarOversized& aTotal, fxpScalarOversized const& aTerm)
    {
        return fStep(fhpFsoAccumNeg(fCall.block, &aTotal, &fType, aTerm, &fType, fCall.rounding(), fCall.overflow()));
    }
    int compare(fxpScalarOversized const& aFirst, fxpScalarOversized const& aSecond) const
    {
        return fxp_FAT_ValueCompareSameDT(&aFirst, &aSecond, &fType);
    }

    RootCall const& fCall;
    fxpDataTypeProp const& fType; ///< the intermediate one
    const std::optional<IntegerRoot> fIntegerRoot;
    LoggedSteps fStep;
    CastRoads fCast;
    LazyProduct fSquare;
};

tssvDiagnosticImpl* writeFixedRoots(RootCall const& aCall)
{
    fxpDataTypeProp const& type = aCall.intermediateType;
    const std::optional<IntegerRoot> root = IntegerRoot::of(aCall);

    if (root && isSingleStep(aCall.block, aCall.outArray, type, aCall.inArray))
        if (const Int128 input = readStored(aCall.in, type); input >= 0) {
            const std::uint64_t found = std::uint64_t((*root)(std::uint64_t(input)));
            if (found == root->largest && std::uint64_t(input) > root->greatestInput())
                if (const Stop stop = stopAfterReport(aCall.block, FixPt_ReportSaturation(aCall.block))) return *stop;
            writeContainer(aCall.out, aCall.outType.wordLength, found);
            return nullptr;
        }

    BitSearch search(aCall, root);
    Operand in(aCall.in, aCall.inArray);
    const auto rootElement = [&](std::uint64_t aIndex) {
        if (in.has(aIndex)) in.readReal(aIndex);
        fxpScalarOversized found;
        if (!search.find(found, in.real)) return false;
        fhpReformatFat2Thin(aCall.outAt(aIndex), &found, &aCall.outType);
        return true;
    };

    Operand cast(aCall.block, aCall.in, aCall.inArray, type, aCall.choices);
    const auto rootRun = [&](std::uint64_t aStart, std::size_t aCount) {
        // Negative inputs and those whose root is cut off take the element road. So do zeros while values are logged,
        // because a true zero is not logged but an input that the cast rounded to zero is.
        const std::uint64_t least = logsValues(aCall.block),
                            greatest = std::min(mpr::maxStored<std::uint64_t>(type), root->greatestInput());
        alignas(64) Lanes lanes;
        aCount = withPlainInteger(type, [&, roots = &lanes[0], run = cast.run(), rootOf = *root](auto aPlain) {
            return computeLeading(
                std::min(aCount, kLanes),
                [=](std::size_t aIndex) { return aPlain.read(run, aIndex) - least > greatest - least; },
                [=](std::size_t aIndex) { roots[aIndex] = rootOf(aPlain.read(run, aIndex)); });
        });
        storeLanes(realParts(aCall.out, aCall.outArray), aStart, aCount, lanes);
        return logRun(aCall.block, aCall.outAt(aStart), aCall.outArray, aCount);
    };
    // A repeated input is cast anew for every output element, and may be reported each time.
    const bool suitsPlainLoop =
        root && isBinaryPoint(aCall.inType) && cast.prepareRuns({aCall.out, aCall.outArray}) && !cast.isRepeated();
    walkElements(aCall.block, aCall.outArray.numElements, {&cast}, suitsPlainLoop, rootRun, rootElement);
    return search.diagnostic();
}

} // namespace

Stop stopAtRootChecks(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    if (const Stop stop = stopAtSize(aBlock, aOut, aIn)) return stop;
    return stopAtParameters(aBlock, aOut, aIn);
}

tssvDiagnosticImpl* reportNegativeInput(fxpBlockProperties* aBlock)
{
    using TessarilFixedPoint::util::fxpSqrt_negativeinputnotsupported;
    return FixPt_ReportDiagnosticError(aBlock,
                                       fxpSqrt_negativeinputnotsupported(getBlockUStrIdentifier(aBlock).c_str()));
}

tssvDiagnosticImpl* fxpSqrtCheckParams(fxpBlockProperties* aBlock, fxpArrayProp_tag const* aOutArray,
                                       fxpArrayProp_tag const* aInArray)
{
    return stopAtParameters(aBlock, *aOutArray, *aInArray).value_or(nullptr);
}

tssvDiagnosticImpl* fxpSqrtSlopeBiasError(fxpBlockProperties* aBlock, fxpArrayProp_tag const* aOutArray,
                                          fxpArrayProp_tag const* aInArray)
{
    return stopAtScaling(aBlock, *aOutArray, *aInArray).value_or(nullptr);
}

tssvDiagnosticImpl* fxpSqrt(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, void const* aIn,
                            fxpArrayProp_tag const* aInArray, fxpDataTypeProp const* aIntermediateType,
                            fxpOperationChoices const* aChoices)
{
    // This one test stands in front of the checks, which would take a quarter of the time of a call with one element.
    if (differsInSize(*aInArray, aOutArray->numElements) || aInArray->isComplex != 0 || aOutArray->isComplex != 0 ||
        !areBinaryPoint(*aOutArray, *aInArray))
        if (const Stop stop = stopAtRootChecks(aBlock, *aOutArray, *aInArray)) return *stop;
    const RootCall call(aBlock, aOut, *aOutArray, aIn, *aInArray, *aIntermediateType, *aChoices);
    if (!isFloating(*aIntermediateType)) {
        const bool isNeverNegative = isFixedPoint(call.inType) && !isSigned(call.inType) && isBinaryPoint(call.inType);
        if (!isNeverNegative && clientOf(aBlock) != nullptr)
            if (const Stop stop = stopAtNegativeInputs(call)) return *stop;
        if (!isFloating(call.outType)) return writeFixedRoots(call);
    }
    return writeFloatingRoots(call, {FloatingRoot::plain});
}

tssvDiagnosticImpl* fxpSqrtScalar(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                  fxpArrayProp_tag const* aOutArray, fxpScalarOversized* aIn,
                                  fxpArrayProp_tag const* aInArray, fxpDataTypeProp const* aIntermediateType,
                                  fxpOperationChoices const* aChoices)
{
    const RootCall call(aBlock, nullptr, *aOutArray, nullptr, *aInArray, *aIntermediateType, *aChoices);
    if (!isFloating(call.inType) && !isFloating(call.outType)) {
        BitSearch search(call, {});
        search.find(*aOut, *aIn);
        return search.diagnostic();
    }
    CastRoads cast(aBlock, *aIntermediateType, call.inType, *aChoices);
    tssvDiagnosticImpl* const diagnostic = castValue(cast, *aIn, *aIn);
    if (diagnostic == nullptr && !holdsError(aBlock)) *aOut = floatingRootOf(call, {FloatingRoot::plain}, *aIn);
    return diagnostic;
}

tssvDiagnosticImpl* fxpSignedSqrt(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpDataTypeProp const* aIntermediateType, fxpOperationChoices const* aChoices)
{
    if (const Stop stop = stopAtSize(aBlock, *aOutArray, *aInArray)) return *stop;
    if (const Stop stop =
            aInArray->isComplex != 0 ? stopAtComplexInput(aBlock) : stopAtScaling(aBlock, *aOutArray, *aInArray))
        return *stop;
    RootCall call(aBlock, aOut, *aOutArray, aIn, *aInArray, *aIntermediateType, *aChoices);
    call.outArray.isComplex = aOutArray->isComplex;
    return writeFloatingRoots(call, {FloatingRoot::withSign});
}
