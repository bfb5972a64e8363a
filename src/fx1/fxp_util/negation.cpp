#include "fx1/fxp_util/negation.h"

#include "fx1/fxp_util/CastPlan.h"
#include "fx1/fxp_util/arrayFrame.h"
#include "fx1/fxp_util/fixedCast.h"
#include "fx1/fxp_util/realWorldValues.h"

tssvDiagnosticImpl* fhpFsoUnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                     fxpDataTypeProp const* aType, int aOverflow, bool aChecksSmallest)
{
    if (isBoolean(*aType)) return nullptr;
    if (!isFixedPoint(*aType) || aType->bias != 0.0)
        return fhpConvertRwvDbl2Fat(aBlock, aValue, aType, -fhpConvertFat2RwvDbl(aValue, aType), FXP_ROUND_FLOOR,
                                    aOverflow);

    const Uint128 bits = loadBits(*aValue);
    fxpScalarOversized negated;
    storeBits(negated, *aType, -bits);
    const bool overflows = !isSigned(*aType) || (aChecksSmallest && loadBits(negated) == bits);
    if (bits != 0 && overflows) {
        const bool wraps = aOverflow == FXP_OVERFLOW_WRAP;
        tssvDiagnosticImpl* const diagnostic = wraps ? FixPt_ReportOverflow(aBlock) : FixPt_ReportSaturation(aBlock);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        if (!wraps) isSigned(*aType) ? fxp_FATPT_SetMax(&negated, aType) : fxp_FATPT_SetMin(&negated, aType);
    }
    *aValue = negated;
    return nullptr;
}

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
