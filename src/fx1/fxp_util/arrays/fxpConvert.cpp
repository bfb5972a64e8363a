#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/loops/BlockLog.h"
#include "fx1/fxp_util/loops/CastRoads.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <algorithm>
#include <cstring>

namespace {

/// A conversion on the fast roads. Both parts of a complex element are converted alike, so it counts in parts.
///
/// Long arrays take the plain runs. A value that wraps or saturates ends a run, and the lanes take over for one batch,
/// since more such values may follow. Short arrays take the lanes alone. Where there are no lanes, the value is
/// converted by itself.
class FastConversion {
public:
    /// `aZero` is the imaginary part that real inputs get in a complex output; null if they need none.
    FastConversion(fxpBlockProperties* aBlock, CastRoads& aRoads, fxpArrayProp_tag const& aOutArray,
                   fxpArrayProp_tag const& aInArray, fxpScalarOversized const* aZero)
        : fBlock(aBlock), fRoads(aRoads), fOutArray(aOutArray), fInArray(aInArray), fZero(aZero),
          fParts(aOutArray.numElements * (aInArray.isComplex != 0 ? 2 : 1)), fInSize(aInArray.elementSize),
          fOutSize(aOutArray.elementSize * (aZero != nullptr ? 2 : 1)), fReadType(*aInArray.dataType),
          fLanes(aRoads.lanes())
    {
        if (fLanes && sameType(*aOutArray.dataType, fReadType)) {
            // A copy keeps the bits above the word, so the lanes have to hold whole containers.
            fReadType = makeFixedPoint(false, 8 * int(fInSize));
            fLanes = LaneCast::between(fReadType, fReadType, {});
        }
        constexpr std::uint64_t kShort = 32;
        if (aZero == nullptr && (!fLanes || fParts > kShort)) fRuns.emplace(aRoads.runs());
        if (fRuns && !*fRuns) fRuns.reset();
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
            tssvDiagnosticImpl* const diagnostic = convertBlock(aOut + start * fOutSize, in, count);
            if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        }
        return nullptr;
    }

private:
    /// Fills a block with the only element of the input.
    void repeat(char* aBlock, char const* aElement) const
    {
        const std::size_t size = std::min<std::uint64_t>(fParts, PlainRuns::kBlock) * fInSize;
        std::memcpy(aBlock, aElement, bytesPerElement(fInArray));
        for (std::size_t filled = bytesPerElement(fInArray); filled < size; filled *= 2)
            std::memcpy(aBlock + filled, aBlock, std::min(filled, size - filled));
    }

    tssvDiagnosticImpl* convertBlock(char* aOut, char const* aIn, std::size_t aCount)
    {
        if (!fRuns) return convertInLanes(aOut, aIn, aCount);
        for (std::size_t done = 0; done < aCount;) {
            const std::size_t run = fRuns->convertLeading(aIn + done * fInSize, aOut + done * fOutSize, aCount - done);
            BlockLog(fBlock, aOut + done * fOutSize, fOutArray).upTo(run);
            done += run;
            if (done == aCount) break;

            const std::size_t count = fLanes ? std::min(aCount - done, kLanes) : 1;
            char* const out = aOut + done * fOutSize;
            char const* const in = aIn + done * fInSize;
            tssvDiagnosticImpl* const diagnostic = fLanes ? convertInLanes(out, in, count) : convertPart(out, in);
            if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
            done += count;
        }
        return nullptr;
    }

    tssvDiagnosticImpl* convertInLanes(char* aOut, char const* aIn, std::size_t aCount)
    {
        const Strided in = {aIn, &fReadType, fInSize};
        const auto compute = [&](LaneBatch& aBatch) {
            aBatch.load(aBatch.real, in);
            aBatch.cast(aBatch.real, *fLanes);
            aBatch.log(aBatch.real, *fOutArray.loggingDataType);
            if (fZero != nullptr)
                std::fill_n(aBatch.imaginary, aBatch.count, Lane(loadStored(*fZero, *fOutArray.dataType)));
        };
        return runLanes(
            fBlock, {aOut, fOutArray.dataType, fOutSize}, fZero != nullptr, aCount, compute,
            [&](std::uint64_t aIndex) { return convertPart(aOut + aIndex * fOutSize, aIn + aIndex * fInSize); });
    }

    tssvDiagnosticImpl* convertPart(char* aOut, char const* aIn)
    {
        CastPlan const* const plan = fRoads.plan();
        if (plan == nullptr) return fRoads.diagnostic();
        fxpScalarOversized value;
        fhpReformatThin2Fat(&value, fInArray.dataType, aIn);
        tssvDiagnosticImpl* const diagnostic = plan->apply(value, value);
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        ElementWriter writer(fBlock, aOut, fOutArray);
        writer.log(value);
        writer.write(value);
        if (fZero != nullptr) writer.write(*fZero);
        return nullptr;
    }

    fxpBlockProperties* const fBlock;
    CastRoads& fRoads;
    fxpArrayProp_tag const &fOutArray, &fInArray;
    fxpScalarOversized const* const fZero;
    const std::uint64_t fParts;
    const std::size_t fInSize, fOutSize; ///< of one part, with the zero that follows it
    fxpDataTypeProp fReadType;           ///< as which the lanes read the input
    std::optional<LaneCast> fLanes;
    std::optional<PlainRuns> fRuns;
};

} // namespace

tssvDiagnosticImpl* fxpConvert(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                               void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    const bool isOutComplex = aOutArray->isComplex != 0, isInComplex = aInArray->isComplex != 0;
    const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
    tssvDiagnosticImpl* diagnostic = reportFailedChecks(
        aBlock, "fxpConvert",
        {{isInComplex && !isOutComplex, "_outputbecomplexifinputcomplex"},
         {differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementWriter writer(aBlock, aOut, *aOutArray);
    fxpScalarOversized zero;
    const bool addsZero = isOutComplex && !isInComplex;
    if (addsZero) {
        diagnostic = fhpConvertRwvDbl2Fat(aBlock, &zero, aOutArray->dataType, 0.0, rounding, overflow);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        writer.log(zero);
    }
    CastRoads roads(aBlock, *aOutArray->dataType, *aInArray->dataType, *aChoices);
    if ((isOutComplex || !isInComplex) && suitsFastRoad({aOut, *aOutArray}, {{aIn, *aInArray}}) &&
        BlockLog::suits(aBlock, *aOutArray)) {
        FastConversion fast(aBlock, roads, *aOutArray, *aInArray, addsZero ? &zero : nullptr);
        if (fast) return fast.run(static_cast<char*>(aOut), static_cast<char const*>(aIn));
    }
    if (roads.plan() == nullptr) return roads.diagnostic();

    CastPlan const& plan = *roads.plan();
    ElementReader reader(aIn, *aInArray);
    const auto convert = [&](fxpScalarOversized const& aValue, std::uint32_t aOffset) {
        fxpScalarOversized value;
        diagnostic = plan.apply(value, aValue);
        if (diagnostic != nullptr || holdsError(aBlock)) return false;
        writer.log(value);
        if (plan.isCopy() && reader.element() != nullptr)
            writer.copy(reader.element() + aOffset);
        else
            writer.write(value);
        return true;
    };
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        if (!convert(reader.real, 0)) return diagnostic;
        if (addsZero)
            writer.write(zero);
        else if (isOutComplex && !convert(reader.imaginary, aInArray->elementSize))
            return diagnostic;
    }
    return nullptr;
}

tssvDiagnosticImpl* fxpConvert_Thin2Bool(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                         void const* aIn, fxpArrayProp_tag const* aInArray)
{
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpConvert_thin2bool",
        {{aInArray->isComplex != 0 || aOutArray->isComplex != 0,
          "_inputandoutputbenoncomplexifinputconvertedBooleanoutput"},
         {differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementReader reader(aIn, *aInArray);
    ElementWriter writer(aBlock, aOut, *aOutArray);
    const fxpScalarOversized no = quantizeTruth(0, *aOutArray->dataType), yes = quantizeTruth(1, *aOutArray->dataType);
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        const bool isFalse = reader.element() != nullptr && fxp_FAT_IsZero(&reader.real, aInArray->dataType);
        writer.log(isFalse ? no : yes);
        writer.write(isFalse ? no : yes);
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
