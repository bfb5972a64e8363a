/*
 * Negates an array element by element, first casting each value into the output's type and then
 * negating it there. A fast road is tried first and gets the per-element function as a fallback;
 * if it declines, the same function runs over the whole output. The cast plan and the running
 * diagnostic are shared by both ways.
 */
#include <ktvarnex/fx1/fxp_util/arrays/negationArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/loops/laneArithmetic.h"
#include "fx1/fxp_util/scalar/CastPlan.h"

#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

#include <optional>

tssvDiagnosticImpl* fxpUnaryMinus(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const& type = *aOutArray->dataType;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, "fxpUnaryMinus",
                           {checkRoomForImaginary(*aOutArray, *aInArray),
                            checkSameSize(*aOutArray, *aInArray),
                            {type.bias != 0.0 || aInArray->dataType->bias != 0.0, "_inputandoutputhavenonzerobias"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    fxpScalarOversizedComplex_tag value = {};
    // The quantized zero is set once and stays in value.fImag for all elements, since a real input
    // never writes that part.
    if (aOutArray->isComplex != 0 && aInArray->isComplex == 0 && !step.quantizeZero(value.fImag, type, *aChoices))
        return step.diagnostic();
    std::optional<CastPlan> cast; // the fast road seldom needs it
    const auto prepare = [&] {
        return cast || step(cast.emplace().prepare(aBlock, type, *aInArray->dataType, int(aChoices->rounding),
                                                   int(aChoices->overflow)));
    };
    // Because the cast comes first, the negation overflows by the output's limits: -128 in a
    // signed 8-bit output becomes 128, which saturates to 127.
    const auto negate = [&](fxpScalarOversized& aNegated, fxpScalarOversized const& aValue) {
        return prepare() && step(cast->apply(aNegated, aValue)) &&
               step(fhpFsoUnaryMinus(aBlock, &aNegated, &type, int(aChoices->overflow), true), aNegated);
    };
    ElementReader reader(aIn, *aInArray);
    const auto negateElement = [&](std::uint64_t aIndex) {
        // When moveTo returns false, the value still held from the previous element is written
        // again without a new negation. A failed step skips the write.
        if (!reader.moveTo(aIndex) ||
            (negate(value.fReal, reader.real) && (aInArray->isComplex == 0 || negate(value.fImag, reader.imaginary))))
            writeElement(outputAddress(aOut, *aOutArray, aIndex), *aOutArray, value);
        return step.diagnostic();
    };
    if (const FastOutcome outcome = negateFast({aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices}, negateElement))
        return *outcome;
    return prepare() ? forEachElement(aBlock, aOutArray->numElements, negateElement) : step.diagnostic();
}
