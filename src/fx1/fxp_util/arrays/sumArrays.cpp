/*
 * Adds the elements of one array to another or subtracts them, either element by element or over
 * the runs of a collapsed dimension. The exported functions pick an Operation and pass it to
 * accumulate, accumulateOne or accumulateCollapse. Each of these pairs a fast loop with an
 * Accumulation, which casts an input element into the output's type before adding it, both under
 * the caller's rounding and overflow choices. The Accumulation is made at most once per call, when
 * it is first needed, and serves all elements and runs from then on. The general road writes a
 * total back only after all its steps have succeeded.
 */
#include <ktvarnex/fx1/fxp_util/arrays/sumArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/arrays/collapse.h"
#include "fx1/fxp_util/loops/laneArithmetic.h"
#include "fx1/fxp_util/scalar/SumPlan.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>

#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

// Settings that turn one algorithm into its variants. A flag left out is false, so an entry with
// nothing but a name adds to the output's former value.
struct Operation {
    char const* name; ///< the prefix of its message IDs
    bool isSubtracted = false;
    bool startsAnew = false; ///< the sum starts with the first element, not with the output's value
};
constexpr Operation kAccumPos = {"fxpAccumPos"}, kAccumNeg = {"fxpAccumNeg", true},
                    kSumPosCollapse = {"fxpSumPosCollapse", false, true}, kAccumPosCollapse = {"fxpAccumPosCollapse"},
                    kAccumNegCollapse = {"fxpAccumNegCollapse", true};

/// Casts input elements into the output's type and adds them. Each function returns whether the operation may continue.
class Accumulation {
public:
    // The object keeps a reference to aIn, so that descriptor must outlive it.
    Accumulation(fxpBlockProperties* aBlock, Operation const& aOperation, fxpArrayProp_tag const& aOut,
                 fxpArrayProp_tag const& aIn, fxpOperationChoices const& aChoices)
        : step(aBlock, *aOut.loggingDataType), fIn(aIn), fIsSubtracted(aOperation.isSubtracted)
    {
        const int rounding = int(aChoices.rounding), overflow = int(aChoices.overflow);
        // The first plan leads from the input's type to the output's, the second adds two values
        // of the output's type. Rounding therefore acts on each element before the sum: two inputs
        // of 0.5, rounded down to an output step of 1, add 0 and not 1. If the first plan fails,
        // the second is not made.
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
        // Works in place. With a total of 10 and a value of 3 this leaves 13, or 7 if the
        // operation subtracts.
        return step(fSum.apply(aTotal, aValue, fIsSubtracted), aTotal);
    }

    LoggedSteps step;
    // Must be true before cast or add is called, because they use the plans.
    bool isReady;

private:
    fxpArrayProp_tag const& fIn;
    const bool fIsSubtracted;
    CastPlan fCast;
    SumPlan fSum;
};

tssvDiagnosticImpl* accumulate(Operation const& aOperation, fxpBlockProperties* aBlock, void* aOut,
                               fxpArrayProp_tag const& aOutArray, void const* aIn, fxpArrayProp_tag const& aInArray,
                               fxpOperationChoices const& aChoices)
{
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, aOperation.name,
                           {{aOutArray.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            checkRoomForImaginary(aOutArray, aInArray),
                            checkSameSize(aOutArray, aInArray)});
    // An error that the block already held ends the call too, with a null diagnostic and the
    // output untouched.
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    std::optional<Accumulation> accumulation; // the fast road seldom needs it
    const auto prepare = [&] {
        if (!accumulation) accumulation.emplace(aBlock, aOperation, aOutArray, aInArray, aChoices);
        return accumulation->isReady;
    };
    // If only the output is complex, its imaginary part is read and written back unchanged.
    const bool addsImaginary = aOutArray.isComplex != 0 && aInArray.isComplex != 0;
    // Lives outside the lambda so that a single input element can serve a longer output. With one
    // input and three outputs, index 0 casts it, and indices 1 and 2 add the same value again.
    Complex value = {};
    const auto accumulateElement = [&](std::uint64_t aIndex) {
        char* const out = outputAddress(aOut, aOutArray, aIndex);
        Complex total = readElement(out, aOutArray);
        // The chain stops at the first step that fails, which leaves this output element as it
        // was.
        if (prepare() &&
            (aIndex >= aInArray.numElements || accumulation->cast(value, elementAddress(aIn, aInArray, aIndex))) &&
            accumulation->add(total.fReal, value.fReal) &&
            (!addsImaginary || accumulation->add(total.fImag, value.fImag)))
            writeElement(out, aOutArray, total);
        // The optional is filled by now, since prepare() comes first in the condition above.
        return accumulation->step.diagnostic();
    };
    // An empty outcome means that the fast road did not take the job. The element function goes
    // along for elements which that road leaves to it.
    if (const FastOutcome outcome = accumulateFast({aBlock, aOut, aOutArray, aIn, aInArray, aChoices},
                                                   aOperation.isSubtracted, accumulateElement))
        return *outcome;
    // prepare() has to be evaluated before either branch, as both rely on the accumulation being
    // there.
    return prepare() ? forEachElement(aBlock, aOutArray.numElements, accumulateElement)
                     : accumulation->step.diagnostic();
}

/// Accumulates one element, whatever sizes the descriptors give.
tssvDiagnosticImpl* accumulateOne(Operation const& aOperation, fxpBlockProperties* aBlock, void* aOut,
                                  fxpArrayProp_tag aOutArray, void const* aIn, fxpArrayProp_tag aInArray,
                                  fxpOperationChoices const& aChoices)
{
    // Both descriptors are copies, so the caller's stay unchanged. With equal counts of 1 the
    // input's element is cast and no other one is looked for.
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
    // Handles one run. The checks stand in here, so they are made only when a run gets this far,
    // and again for each such run.
    const auto sum = [&](char* aElement, CollapseRun const& aRun) {
        tssvDiagnosticImpl* const diagnostic =
            reportFailedChecks(aBlock, aOperation.name,
                               {{aOutArray.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                                {aInArray.dataType->bias != 0.0, "_notyetconfiguredhandleinputsnonzerobias"},
                                checkRoomForImaginary(aOutArray, aInArray)});
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        // Shared by all runs, so the plans are made for the first one only.
        if (!accumulation) accumulation.emplace(aBlock, aOperation, aOutArray, aInArray, aChoices);
        LoggedSteps& step = accumulation->step;
        if (!accumulation->isReady) return step.diagnostic();

        Complex total = {};
        // An accumulation goes on from the output's value. A new sum takes its real part from the
        // first element, but a real input brings no imaginary part, so a complex output needs a
        // zero quantised in its own type.
        if (!aOperation.startsAnew)
            total = readElement(aElement, aOutArray);
        else if (aOutArray.isComplex != 0 && aInArray.isComplex == 0 &&
                 !step.quantizeZero(total.fImag, *aOutArray.dataType, aChoices))
            return step.diagnostic();
        const auto addElement = [&](std::uint64_t aIndex) {
            // Starting from the total matters for real inputs: cast leaves the imaginary part
            // alone, so the assignment of value to total below keeps the zero quantised above.
            Complex value = total;
            if (!accumulation->cast(value, elementAddress(aIn, aInArray, aRun[aIndex]))) return false;
            // The first element of a new sum replaces the total instead of being added. Inputs 3
            // and 5 give 3, then 8, with a single addition.
            if (!aOperation.startsAnew || aIndex != 0)
                return accumulation->add(total.fReal, value.fReal) &&
                       (aInArray.isComplex == 0 || accumulation->add(total.fImag, value.fImag));
            total = value;
            return true;
        };
        for (std::uint64_t index = 0; index < aRun.size(); ++index)
            if (!addElement(index)) return step.diagnostic();
        writeElement(aElement, aOutArray, total);
        // Null at this point. Returning the variable instead of nullptr keeps the lambda's deduced
        // return type the same in all its returns.
        return diagnostic;
    };
    const auto sumFast = [&](CollapseShape const& aShape, ElementFunction aElement) {
        return sumRunsFast({aBlock, aOut, aOutArray, aIn, aInArray, aChoices}, aShape,
                           {aOperation.isSubtracted, aOperation.startsAnew}, aElement);
    };
    const bool heedsRows = aOperation.startsAnew;
    return collapse(aBlock, aOut, aOutArray, aInArray, aDimension, sum, heedsRows, sumFast);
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
    // No addition is needed here, so the input is merely converted. This road ignores aDimension,
    // and its reports come from fxpConvert.
    if (aInArray->width == 1) return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    return accumulateCollapse(kSumPosCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
tssvDiagnosticImpl* fxpAccumPosCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    // There is no shortcut through fxpConvert as in the plain sum, because a conversion would
    // overwrite the value to which the input is to be added.
    return accumulateCollapse(kAccumPosCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
tssvDiagnosticImpl* fxpAccumNegCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    return accumulateCollapse(kAccumNegCollapse, aBlock, aOut, *aOutArray, aIn, *aInArray, aDimension, *aChoices);
}
