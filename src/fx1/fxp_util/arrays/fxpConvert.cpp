#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/loops/CastRoads.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cstring>
#include <optional>

namespace {

/// A conversion on the fast roads. It counts in parts, because the real and the imaginary part of a complex element are
/// converted alike.
///
/// It alternates between two steps. A plain run converts parts up to the first one that wraps or saturates. Since more
/// overflows are likely to follow, the lanes then convert one batch.
class FastConversion {
public:
    /// `aZero` is the imaginary part that real inputs get in a complex output; null if they need none.
    FastConversion(fxpBlockProperties* aBlock, CastRoads& aRoads, fxpArrayProp_tag const& aOutArray,
                   fxpArrayProp_tag const& aInArray, fxpOperationChoices const& aChoices,
                   fxpScalarOversized const* aZero)
        : fBlock(aBlock), fRoads(aRoads), fOutArray(aOutArray), fInArray(aInArray), fChoices(aChoices), fZero(aZero),
          fParts(aOutArray.numElements * partsPerElement(aInArray)), fInSize(aInArray.elementSize),
          fOutSize(aOutArray.elementSize * (aZero != nullptr ? 2 : 1)), fReadType(*aInArray.dataType),
          fLanes(aRoads.lanes())
    {
        if (fLanes && sameType(*aOutArray.dataType, fReadType)) {
            // A copy keeps the bits above the word, so the lanes have to hold whole containers.
            fReadType = makeFixedPoint(false, 8 * int(fInSize));
            fLanes = LaneCast::between(fReadType, fReadType, {});
        }
        if (aZero == nullptr && (!fLanes || fParts > kShort)) fRuns = aRoads.runs();
    }

    /// False when the cast has no fast road.
    explicit operator bool() const { return fLanes || fRuns; }

    tssvDiagnosticImpl* run(char* aOut, char const* aIn)
    {
        alignas(16) char copy[16 * PlainRuns::kBlock];
        const bool isRepeated = fInArray.numElements != fOutArray.numElements;
        if (isRepeated) repeat(copy, aIn);
        for (std::uint64_t start = 0; start < fParts; start += PlainRuns::kBlock) {
            const std::size_t count = std::min<std::uint64_t>(fParts - start, PlainRuns::kBlock);
            char const* in = isRepeated ? copy : aIn + start * fInSize;
            if (aIn == aOut && fRuns) in = static_cast<char const*>(std::memcpy(copy, in, count * fInSize));
            if (!convertBlock(aOut + start * fOutSize, in, count)) break;
        }
        return fDiagnostic;
    }

private:
    static constexpr std::size_t kFew = 8;     ///< up to this many parts, a scalar loop beats a batch
    static constexpr std::size_t kShort = 128; ///< up to this many, a batch beats looking up the plain runs

    /// Fills a block with the only element of the input.
    void repeat(char* aBlock, char const* aElement) const
    {
        const std::size_t size = std::min<std::uint64_t>(fParts, PlainRuns::kBlock) * fInSize;
        std::memcpy(aBlock, aElement, bytesPerElement(fInArray));
        for (std::size_t filled = bytesPerElement(fInArray); filled < size; filled *= 2)
            std::memcpy(aBlock + filled, aBlock, std::min(filled, size - filled));
    }

    /// Returns false if the client stops the operation.
    bool convertBlock(char* aOut, char const* aIn, std::size_t aCount)
    {
        for (std::size_t done = 0; done < aCount;) {
            const std::size_t run = convertRun(aOut + done * fOutSize, aIn + done * fInSize, aCount - done);
            if (run != 0) logWritten(fBlock, aOut + done * fOutSize, fOutArray, run);
            done += run;
            if (done == aCount) break;
            done += convertBatch(aOut + done * fOutSize, aIn + done * fInSize, std::min(aCount - done, kLanes));
            if (fDiagnostic != nullptr || holdsError(fBlock)) return false;
        }
        return true;
    }

    /// Converts leading parts that need no report, and returns how many.
    std::size_t convertRun(char* aOut, char const* aIn, std::size_t aCount) const
    {
        if (fRuns) return fRuns.convertLeading(aIn, aOut, aCount);
        if (fParts > kFew || fZero != nullptr) return 0;
        return fLanes->castLeading(aOut, *fOutArray.dataType, aIn, fReadType, aCount);
    }

    /// Converts at least one part, even if it overflows, and returns how many.
    std::size_t convertBatch(char* aOut, char const* aIn, std::size_t aCount)
    {
        if (fLanes) return convertInLanes(aOut, aIn, aCount, {aIn, &fReadType, fInSize}, *fLanes);

        // If the lanes can't compute the cast, they can still wrap or saturate its results, unless those are huge or
        // not finite.
        if (!fUnfitted && fitsLanes(*fOutArray.dataType)) fUnfitted = fRoads.unfittedRuns();
        alignas(Lane) char unfitted[sizeof(Lanes)];
        if (const std::size_t count = fUnfitted ? fUnfitted.convertLeading(aIn, unfitted, aCount) : 0)
            return convertInLanes(aOut, aIn, count, {unfitted, &PlainRuns::kUnfitted, sizeof(Lane)},
                                  {{}, {*fOutArray.dataType, fChoices.overflow}});
        fDiagnostic = convertPart(aOut, aIn);
        return 1;
    }

    /// Applies `aCast` to `aValues`: the inputs, or results that are rounded but not yet fitted.
    std::size_t convertInLanes(char* aOut, char const* aIn, std::size_t aCount, Strided const& aValues,
                               LaneCast const& aCast)
    {
        const auto compute = [&](LaneBatch& aBatch) {
            aBatch.load(aBatch.real, aValues);
            aBatch.cast(aBatch.real, aCast);
            aBatch.log(aBatch.real, *fOutArray.loggingDataType);
            if (fZero != nullptr)
                std::fill_n(aBatch.imaginary, aBatch.count, Lane(loadStored(*fZero, *fOutArray.dataType)));
        };
        const auto element = [&](std::uint64_t aIndex) {
            return convertPart(aOut + aIndex * fOutSize, aIn + aIndex * fInSize);
        };
        fDiagnostic =
            runLanes(fBlock, {aOut, fOutArray.dataType, fOutSize}, fZero != nullptr, aCount, compute, element);
        return aCount;
    }

    tssvDiagnosticImpl* convertPart(char* aOut, char const* aIn)
    {
        CastPlan const* const plan = fRoads.plan();
        if (plan == nullptr) return fRoads.diagnostic();
        fxpScalarOversized value = readFat(aIn, *fInArray.dataType);
        LoggedSteps step(fBlock, *fOutArray.loggingDataType);
        if (!step(plan->apply(value, value), value)) return step.diagnostic();
        fhpReformatFat2Thin(aOut, &value, fOutArray.dataType);
        if (fZero != nullptr) fhpReformatFat2Thin(aOut + fOutArray.elementSize, fZero, fOutArray.dataType);
        return nullptr;
    }

    fxpBlockProperties* const fBlock;
    CastRoads& fRoads;
    fxpArrayProp_tag const &fOutArray, &fInArray;
    fxpOperationChoices const& fChoices;
    fxpScalarOversized const* const fZero;
    const std::uint64_t fParts;
    const std::size_t fInSize, fOutSize; ///< of one part, with the zero that follows it
    fxpDataTypeProp fReadType;           ///< the type in which the lanes read the input
    std::optional<LaneCast> fLanes;
    PlainRuns fRuns, fUnfitted;
    tssvDiagnosticImpl* fDiagnostic = nullptr;
};

} // namespace

tssvDiagnosticImpl* fxpConvert(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                               void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const& outType = *aOutArray->dataType;
    const bool isOutComplex = aOutArray->isComplex != 0, isInComplex = aInArray->isComplex != 0;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpConvert", {checkRoomForImaginary(*aOutArray, *aInArray), checkSameSize(*aOutArray, *aInArray)});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    fxpScalarOversized zero;
    const bool addsZero = isOutComplex && !isInComplex;
    if (addsZero && !step.quantizeZero(zero, outType, *aChoices)) return step.diagnostic();

    CastRoads roads(aBlock, outType, *aInArray->dataType, *aChoices);
    if ((isOutComplex || !isInComplex) && suitsFastRoad({aOut, *aOutArray}, {{aIn, *aInArray}}) &&
        canLogWritten(aBlock, *aOutArray)) {
        FastConversion fast(aBlock, roads, *aOutArray, *aInArray, *aChoices, addsZero ? &zero : nullptr);
        if (fast) return fast.run(static_cast<char*>(aOut), static_cast<char const*>(aIn));
    }
    if (roads.plan() == nullptr) return roads.diagnostic();

    CastPlan const& plan = *roads.plan();
    ElementReader reader(aIn, *aInArray);
    const auto convert = [&](char* aPart, fxpScalarOversized const& aValue, std::uint32_t aOffset) {
        fxpScalarOversized value;
        if (!step(plan.apply(value, aValue), value)) return false;
        if (plan.isCopy() && reader.element() != nullptr) // the whole container, with the bits above the word length
            std::memmove(aPart, reader.element() + aOffset, fxpDataTypeProp_GetSize(&outType));
        else
            fhpReformatFat2Thin(aPart, &value, &outType);
        return true;
    };
    return forEachElement(aBlock, aOutArray->numElements, [&](std::uint64_t aIndex) {
        char* const element = outputAddress(aOut, *aOutArray, aIndex);
        char* const imaginary = element + aOutArray->elementSize;
        reader.next();
        if (!convert(element, reader.real, 0)) return step.diagnostic();
        if (addsZero)
            fhpReformatFat2Thin(imaginary, &zero, &outType);
        else if (isOutComplex)
            convert(imaginary, reader.imaginary, aInArray->elementSize);
        return step.diagnostic();
    });
}

tssvDiagnosticImpl* fxpConvert_Thin2Bool(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray)
{
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, "fxpConvert_thin2bool",
                           {{aInArray->isComplex != 0 || aOutArray->isComplex != 0,
                             "_inputandoutputbenoncomplexifinputconvertedBooleanoutput"},
                            checkSameSize(*aOutArray, *aInArray)});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementReader reader(aIn, *aInArray);
    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    fxpScalarOversized no = quantizeTruth(0, *aOutArray->dataType), yes = quantizeTruth(1, *aOutArray->dataType);
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        const bool isFalse = reader.element() != nullptr && fxp_FAT_IsZero(&reader.real, aInArray->dataType);
        fxpScalarOversized& answer = isFalse ? no : yes;
        step(nullptr, answer);
        fhpReformatFat2Thin(outputAddress(aOut, *aOutArray, index), &answer, aOutArray->dataType);
    }
    return nullptr;
}

tssvDiagnosticImpl* fxpSelectConvertKernel(FxpConvertKernel& aKernel, fxpBlockProperties* aBlock,
                                           fxpDataTypeProp const* aInType, fxpDataTypeProp const* aOutType,
                                           int aRounding, int aOverflow)
{
    CastPlan plan;
    tssvDiagnosticImpl* const diagnostic = plan.prepare(aBlock, *aOutType, *aInType, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    aKernel = [plan](fxpScalarOversized const& aIn, fxpScalarOversized* aOut) { return plan.apply(*aOut, aIn); };
    return nullptr;
}
