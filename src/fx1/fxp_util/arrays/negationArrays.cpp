#include <ktvarnex/fx1/fxp_util/arrays/negationArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/scalar/CastPlan.h"

#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

tssvDiagnosticImpl* fxpUnaryMinus(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const& type = *aOutArray->dataType;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(aBlock, "fxpUnaryMinus",
                           {{aOutArray->isComplex == 0 && aInArray->isComplex != 0, "_outputbecomplexifinputcomplex"},
                            {differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputbethesamesizeasoutput"},
                            {type.bias != 0.0 || aInArray->dataType->bias != 0.0, "_inputandoutputhavenonzerobias"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    fxpScalarOversizedComplex_tag value = {};
    if (aOutArray->isComplex != 0 && aInArray->isComplex == 0 && !step.quantizeZero(value.fImag, type, *aChoices))
        return step.diagnostic();
    CastPlan cast;
    if (!step(cast.prepare(aBlock, type, *aInArray->dataType, int(aChoices->rounding), int(aChoices->overflow))))
        return step.diagnostic();

    ElementReader reader(aIn, *aInArray);
    const auto negate = [&](fxpScalarOversized& aNegated, fxpScalarOversized const& aValue) {
        return step(cast.apply(aNegated, aValue)) &&
               step(fhpFsoUnaryMinus(aBlock, &aNegated, &type, int(aChoices->overflow), true), aNegated);
    };
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        if (reader.next() &&
            !(negate(value.fReal, reader.real) && (aInArray->isComplex == 0 || negate(value.fImag, reader.imaginary))))
            return step.diagnostic();
        writeElement(outputAddress(aOut, *aOutArray, index), *aOutArray, value);
    }
    return nullptr;
}
