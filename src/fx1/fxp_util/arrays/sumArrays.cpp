#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/arrays/collapse.h"
#include "fx1/fxp_util/loops/blockArithmetic.h"
#include "fx1/fxp_util/scalar/SumPlan.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include <algorithm>
#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

struct Operation {
    char const* name; ///< begins the IDs of its messages
    bool isSubtracted = false;
    bool startsAnew = false; ///< instead of with what the output holds
};
constexpr Operation kAccumPos = {"fxpAccumPos"}, kAccumNeg = {"fxpAccumNeg", true},
                    kSumPosCollapse = {"fxpSumPosCollapse", false, true}, kAccumPosCollapse = {"fxpAccumPosCollapse"},
                    kAccumNegCollapse = {"fxpAccumNegCollapse", true};

/// Input elements on their way into a sum.
class Accumulation {
public:
    Accumulation(fxpBlockProperties* aBlock, Operation const& aOperation, fxpArrayProp_tag const& aOut,
                 fxpArrayProp_tag const& aIn, fxpOperationChoices const& aChoices)
        : step(aBlock, *aOut.loggingDataType), fIn(aIn), fIsSubtracted(aOperation.isSubtracted)
    {
        const int rounding = int(aChoices.rounding), overflow = int(aChoices.overflow);
        isReady = step(fCast.prepare(aBlock, *aOut.dataType, *aIn.dataType, rounding, overflow)) &&
                  step(fSum.prepare(aBlock, *aOut.dataType, *aOut.dataType, rounding, overflow));
    }
    /// A real element leaves the imaginary part alone.
    bool cast(Complex& aValue, char const* aElement)
    {
        const Complex element = readElement(aElement, fIn);
        return step(fCast.apply(aValue.fReal, element.fReal), aValue.fReal) &&
               (fIn.isComplex == 0 || step(fCast.apply(aValue.fImag, element.fImag), aValue.fImag));
    }
    bool add(fxpScalarOversized& aTotal, fxpScalarOversized const& aValue)
    {
        return step(fSum.apply(aTotal, aValue, fIsSubtracted), aTotal);
    }

    LoggedSteps step;
    bool isReady;

private:
    fxpArrayProp_tag const& fIn;
    const bool fIsSubtracted;
    CastPlan fCast;
    SumPlan fSum;
};

/// Whether blocks of elements can be added before anybody looks at them.
bool addsMachineIntegers(fxpBlockProperties* aBlock, void const* aOut, fxpArrayProp_tag const& aOutArray,
                         void const* aIn, fxpArrayProp_tag const& aInArray)
{
    return !logsValues(aBlock) && holdsMachineIntegers(aOut, aOutArray) && holdsMachineIntegers(aIn, aInArray) &&
           extends(*aOutArray.dataType, *aInArray.dataType);
}

tssvDiagnosticImpl* accumulate(Operation const& aOperation, fxpBlockProperties* aBlock, void* aOut,
                               fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                               fxpOperationChoices const& aChoices)
{
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, aOperation.name,
                           {{aOutArray.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            {aOutArray.isComplex == 0 && aInArray.isComplex != 0, "_outputbecomplexifinputcomplex"},
                            {differsInSize(aInArray, aOutArray.numElements), "_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    Accumulation accumulation(aBlock, aOperation, aOutArray, aInArray, aChoices);
    if (!accumulation.isReady) return accumulation.step.diagnostic();
    const bool addsImaginary = aOutArray.isComplex != 0 && aInArray.isComplex != 0;
    Complex value = {};
    const auto accumulateElement = [&](std::uint64_t aIndex) {
        char* const out = outputAddress(aOut, aOutArray, aIndex);
        Complex total = readElement(out, aOutArray);
        if ((aIndex < aInArray.numElements && !accumulation.cast(value, elementAddress(aIn, aInArray, aIndex))) ||
            !accumulation.add(total.fReal, value.fReal) ||
            (addsImaginary && !accumulation.add(total.fImag, value.fImag)))
            return false;
        writeElement(out, aOutArray, total);
        return true;
    };
    const bool usesBlocks = addsMachineIntegers(aBlock, aOut, aOutArray, aIn, aInArray) &&
                            aInArray.numElements == aOutArray.numElements &&
                            canWriteBlocks(aOut, aOutArray, aIn, aInArray);
    for (std::uint64_t start = 0; start < aOutArray.numElements; start += kArithmeticBlock) {
        const std::uint64_t count = std::min(aOutArray.numElements - start, std::uint64_t{kArithmeticBlock});
        if (usesBlocks &&
            accumulateBlock(outputAddress(aOut, aOutArray, start), *aOutArray.dataType,
                            elementAddress(aIn, aInArray, start), *aInArray.dataType, count, aOperation.isSubtracted))
            continue;
        for (std::uint64_t index = start; index < start + count; ++index)
            if (!accumulateElement(index)) return accumulation.step.diagnostic();
    }
    return nullptr;
}

/// One element of each, whatever the arrays say.
tssvDiagnosticImpl* accumulateOne(Operation const& aOperation, fxpBlockProperties* aBlock, void* aOut,
                                  fxpArrayProp_tag aOutArray, void const* aIn, fxpArrayProp_tag aInArray,
                                  fxpOperationChoices const& aChoices)
{
    aOutArray.numElements = aInArray.numElements = 1;
    aInArray.isDiscontiguous = 0;
    return accumulate(aOperation, aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
}

tssvDiagnosticImpl* accumulateCollapse(Operation const& aOperation, fxpBlockProperties* aBlock, void* aOut,
                                       fxpArrayProp_tag const& aOutArray, void const* aIn,
                                       fxpArrayProp_tag const& aInArray, int aDimension,
                                       fxpOperationChoices const& aChoices)
{
    std::optional<Accumulation> accumulation;
    const bool addsBlocks = !aOperation.isSubtracted && addsMachineIntegers(aBlock, aOut, aOutArray, aIn, aInArray);
    const auto sum = [&](char* aElement, CollapseRun const& aRun) {
        tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
            aBlock, aOperation.name,
            {{aOutArray.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
             {aInArray.dataType->bias != 0.0, "_notyetconfiguredhandleinputsnonzerobias"},
             {aOutArray.isComplex == 0 && aInArray.isComplex != 0, "_outputbecomplexifinputcomplex"}});
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        if (!accumulation) accumulation.emplace(aBlock, aOperation, aOutArray, aInArray, aChoices);
        LoggedSteps& step = accumulation->step;
        if (!accumulation->isReady) return step.diagnostic();

        Complex total = {};
        if (!aOperation.startsAnew)
            total = readElement(aElement, aOutArray);
        else if (aOutArray.isComplex != 0 && aInArray.isComplex == 0 &&
                 !step.quantizeZero(total.fImag, *aOutArray.dataType, aChoices))
            return step.diagnostic();
        const auto addElement = [&](std::uint64_t aIndex) {
            Complex value = total;
            if (!accumulation->cast(value, elementAddress(aIn, aInArray, aRun[aIndex]))) return false;
            if (!aOperation.startsAnew || aIndex != 0)
                return accumulation->add(total.fReal, value.fReal) &&
                       (aInArray.isComplex == 0 || accumulation->add(total.fImag, value.fImag));
            total = value;
            return true;
        };
        for (std::uint64_t start = 0; start < aRun.size(); start += kArithmeticBlock) {
            const std::uint64_t count = std::min(aRun.size() - start, std::uint64_t{kArithmeticBlock});
            if (addsBlocks && aRun.isContiguous() &&
                sumBlock(total.fReal, *aOutArray.dataType, elementAddress(aIn, aInArray, aRun[start]),
                         *aInArray.dataType, count))
                continue;
            for (std::uint64_t index = start; index < start + count; ++index)
                if (!addElement(index)) return step.diagnostic();
        }
        writeElement(aElement, aOutArray, total);
        return diagnostic;
    };
    const bool heedsRows = aOperation.startsAnew;
    return collapse(aBlock, aOut, aOutArray, aInArray, aDimension, sum, heedsRows);
}

} // namespace

tssvDiagnosticImpl* fxpAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return accumulate(kAccumPos, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    return accumulate(kAccumNeg, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpScAccumPos(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    return accumulateOne(kAccumPos, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}
tssvDiagnosticImpl* fxpScAccumNeg(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    return accumulateOne(kAccumNeg, aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices);
}

tssvDiagnosticImpl* fxpSumPosCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                      fxpOperationChoices const* aChoices)
{
    if (aInArray->width == 1) return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    return accumulateCollapse(kSumPosCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
tssvDiagnosticImpl* fxpAccumPosCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    return accumulateCollapse(kAccumPosCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
tssvDiagnosticImpl* fxpAccumNegCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    return accumulateCollapse(kAccumNegCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
