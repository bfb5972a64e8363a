/*
 * Casts arrays element by element into another type, as numbers or as true and false, and also
 * hands out the cast of a single value as a kernel. The two array functions check sizes and
 * complexity first, then prepare what is the same for all elements, and then read, log and write
 * in one loop. A `CastPlan` has to be prepared for its pair of types before it is applied. A null
 * result alone doesn't prove that the output was written, because a function also returns early
 * when the block holds an error.
 */
#include "fx1/fxp_util/fxpConvert.h"

#include "fx1/fxp_util/CastPlan.h"
#include "fx1/fxp_util/arrayFrame.h"
#include "fx1/fxp_util/fatTests.h"
#include "fx1/fxp_util/realWorldValues.h"

tssvDiagnosticImpl* fxpConvert(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                               void const* aIn, fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices)
{
    const bool isOutComplex = aOutArray->isComplex != 0, isInComplex = aInArray->isComplex != 0;
    const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
    tssvDiagnosticImpl* diagnostic = reportFailedChecks(
        aBlock, {{isInComplex && !isOutComplex, "fxpConvert_outputbecomplexifinputcomplex"},
                 {differsInSize(*aInArray, aOutArray->numElements), "fxpConvert_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementWriter writer(aBlock, aOut, *aOutArray);
    fxpScalarOversized zero;
    const bool addsZero = isOutComplex && !isInComplex;
    // A real input gives every complex output element the same imaginary part, so zero is
    // converted and logged once, ahead of the loop. It goes through a real conversion because a
    // type with a bias may hold 0 under another stored integer, or not at all.
    if (addsZero) {
        diagnostic = fhpConvertRwvDbl2Fat(aBlock, &zero, aOutArray->dataType, 0.0, rounding, overflow);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        writer.log(zero);
    }
    CastPlan plan;
    diagnostic = plan.prepare(aBlock, *aOutArray->dataType, *aInArray->dataType, rounding, overflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementReader reader(aIn, *aInArray);
    // Handles one real or imaginary part. `aOffset` leads from the start of the input element to
    // that part: 0 for the real one, `elementSize` for the imaginary one, which lies right behind
    // it. False ends the loop, and the caller then returns `diagnostic`, which may be null if the
    // block holds the error.
    const auto convert = [&](fxpScalarOversized const& aValue, std::uint32_t aOffset) {
        fxpScalarOversized value;
        diagnostic = plan.apply(value, aValue);
        if (diagnostic != nullptr || holdsError(aBlock)) return false;
        writer.log(value);
        // A plan that only copies lets the element's own bytes be taken over. Without an input
        // element there are no bytes to copy, and the value is written instead.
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
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, {{aInArray->isComplex != 0 || aOutArray->isComplex != 0,
                                     "fxpConvert_thin2bool_inputandoutputbenoncomplexifinputconvertedBooleanoutput"},
                                    {differsInSize(*aInArray, aOutArray->numElements),
                                     "fxpConvert_thin2bool_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    ElementReader reader(aIn, *aInArray);
    ElementWriter writer(aBlock, aOut, *aOutArray);
    const fxpScalarOversized no = quantizeTruth(0, *aOutArray->dataType), yes = quantizeTruth(1, *aOutArray->dataType);
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        // An element is false only if it is present and its real-world value is 0; a missing one
        // gives true. The test needs the input's type, since with a bias a stored 0 stands for
        // another value.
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
    // The plan is captured by value because the local one ends with this function. If the
    // preparation fails, `aKernel` keeps what it held before.
    aKernel = [plan](fxpScalarOversized const& aIn, fxpScalarOversized* aOut) { return plan.apply(*aOut, aIn); };
    return nullptr;
}
