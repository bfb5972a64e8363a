#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/loops/PlainRuns.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <algorithm>
#include <cstring>

/// Whether the elements lie as loops over whole blocks need them: side by side, and no output on a later input. What is
/// logged is read from the output, so the logging type must find the same bits there.
static bool suitsRuns(PlainRuns const& aRuns, char const* aOut, fxpArrayProp_tag const& aOutArray, char const* aIn,
                      fxpArrayProp_tag const& aInArray)
{
    fxpDataTypeProp const &type = *aOutArray.dataType, &loggingType = *aOutArray.loggingDataType;
    return aRuns && aInArray.isDiscontiguous == 0 && (aInArray.isComplex != 0) == (aOutArray.isComplex != 0) &&
           aInArray.numElements == aOutArray.numElements && aInArray.elementSize == aRuns.inSize() &&
           aOutArray.elementSize == aRuns.outSize() && type.mode == loggingType.mode &&
           type.wordLength == loggingType.wordLength && canWriteBlocks(aOut, aOutArray, aIn, aInArray);
}

/// The same as element by element, only faster: clients hear of an element when all before it are written and logged.
static tssvDiagnosticImpl* convertRuns(fxpBlockProperties* aBlock, CastPlan const& aPlan, PlainRuns const& aRuns,
                                       char* aOut, fxpArrayProp_tag const& aOutArray, char const* aIn,
                                       fxpArrayProp_tag const& aInArray)
{
    const std::size_t inSize = aRuns.inSize(), outSize = aRuns.outSize();
    const std::uint64_t end = aOutArray.numElements * (aOutArray.isComplex != 0 ? 2 : 1);
    std::uint64_t start = 0, logged = logsValues(aBlock) ? 0 : end;
    const auto logUpTo = [&](std::uint64_t aEnd) {
        while (logged < aEnd) {
            const int count = int(std::min<std::uint64_t>(aEnd - logged, 1 << 16));
            fxpLogUpdateMinMaxVec(aBlock, aOut + logged * outSize, aOutArray.loggingDataType, count);
            logged += count;
        }
    };
    alignas(16) char copy[16 * PlainRuns::kBlock]; // of a block that lies where its output goes
    tssvDiagnosticImpl* diagnostic = nullptr;
    for (; start < end && !holdsError(aBlock); start += PlainRuns::kBlock) {
        const std::size_t count = std::min<std::uint64_t>(end - start, PlainRuns::kBlock);
        char const* in = aIn + start * inSize;
        char* const out = aOut + start * outSize;
        if (aIn == aOut) in = static_cast<char const*>(std::memcpy(copy, in, count * inSize));
        const bool goesOn = aRuns.convert(in, out, count, [&](std::size_t aIndex) {
            logUpTo(start + aIndex);
            fxpScalarOversized value;
            fhpReformatThin2Fat(&value, aInArray.dataType, in + aIndex * inSize);
            diagnostic = aPlan.apply(value, value);
            if (diagnostic != nullptr || holdsError(aBlock)) return false;
            fhpReformatFat2Thin(out + aIndex * outSize, &value, aOutArray.dataType);
            return true;
        });
        if (!goesOn) return diagnostic;
    }
    logUpTo(std::min(start, end));
    return nullptr;
}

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
    CastPlan plan;
    diagnostic = plan.prepare(aBlock, *aOutArray->dataType, *aInArray->dataType, rounding, overflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    constexpr std::uint64_t kWorthPlanning = 16;
    if (aOutArray->numElements >= kWorthPlanning) {
        const PlainRuns runs(plan);
        char* const out = static_cast<char*>(aOut);
        char const* const in = static_cast<char const*>(aIn);
        if (suitsRuns(runs, out, *aOutArray, in, *aInArray))
            return convertRuns(aBlock, plan, runs, out, *aOutArray, in, *aInArray);
    }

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
