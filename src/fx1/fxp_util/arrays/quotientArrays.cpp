#include <ktvarnex/fx1/fxp_util/arrays/quotientArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/arrays/collapse.h"
#include "fx1/fxp_util/loops/laneArithmetic.h"
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>

#include <utility>

using Complex = fxpScalarOversizedComplex_tag;

/// Divides a complex value by a real one in floating point. An imaginary part of 0 stays 0 whatever the divisor, and so
/// does a real part of 0 if the imaginary part is not 0.
template <class Calc>
static std::pair<Calc, Calc> divideParts(Complex const& aFirst, fxpDataTypeProp const& aFirstType, Calc aDivisor)
{
    const Calc real = fatToRealWorld<Calc>(aFirst.fReal, aFirstType);
    const Calc imaginary = fatToRealWorld<Calc>(aFirst.fImag, aFirstType), zero = toCalc<Calc>(0.0);
    if (asDouble(imaginary) == 0.0) return {real / aDivisor, zero};
    return {asDouble(real) == 0.0 ? zero : real / aDivisor, imaginary / aDivisor};
}

tssvDiagnosticImpl* fxpDivide(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                              void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                              fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const &type = *aOutArray->dataType, &firstType = *aFirstArray->dataType,
                          &secondType = *aSecondArray->dataType;
    const bool isComplex = aFirstArray->isComplex != 0, isOutComplex = aOutArray->isComplex != 0;
    const std::uint64_t count = aOutArray->numElements;
    const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpDivide",
        {{differsInSize(*aFirstArray, count) || differsInSize(*aSecondArray, count),
          "_nonscalarinputsbethesamesizeastheoutput"},
         {aSecondArray->isComplex != 0, "_secondinputdenominatorcannotcomplex"},
         {!isOutComplex && (isComplex || aSecondArray->isComplex != 0), "_outputbecomplexifeitherinputcomplex"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    Complex quotient = {};
    ProductPlan plan(ProductPlan::Operation::divide);
    if ((isOutComplex && !isComplex && !step.quantizeZero(quotient.fImag, type, *aChoices)) ||
        !step(plan.prepare(aBlock, type, firstType, secondType, rounding, overflow)))
        return step.diagnostic();

    const bool isFloatingComplex = isComplex && (isFloating(type) || isFloating(firstType) || isFloating(secondType));
    const fxpDataTypeProp calcType =
        isFloatingComplex
            ? DatatypeRules::getMixedFloatMulDivOperationType(clientOf(aBlock), type, firstType, secondType)
            : type;
    const auto divide = [&](Complex const& aDividend, fxpScalarOversized const& aDivisor) {
        if (!isFloatingComplex)
            return step(plan.apply(quotient.fReal, aDividend.fReal, aDivisor), quotient.fReal) &&
                   (!isComplex || step(plan.apply(quotient.fImag, aDividend.fImag, aDivisor), quotient.fImag));
        const double number = realDivisor(aDivisor, secondType);
        if (number == 0.0 && !step(FixPt_ReportDivisionByZero(aBlock))) return false;
        const auto divideIn = [&]<class Calc>(Calc) {
            const Calc divisor = number == 0.0 ? toCalc<Calc>(number) : fatToRealWorld<Calc>(aDivisor, secondType);
            const auto [real, imaginary] = divideParts(aDividend, firstType, divisor);
            // Neither part is logged until both are stored.
            return step(storeRealWorldValue(aBlock, quotient.fReal, type, real, rounding, overflow)) &&
                   step(storeRealWorldValue(aBlock, quotient.fImag, type, imaginary, rounding, overflow),
                        quotient.fReal) &&
                   step(nullptr, quotient.fImag);
        };
        return withCalcType(calcType, divideIn);
    };
    ElementReader first(aFirst, *aFirstArray), second(aSecond, *aSecondArray);
    const auto divideElement = [&](std::uint64_t aIndex) {
        first.moveTo(aIndex);
        second.moveTo(aIndex);
        if (divide(first.value(), second.real))
            writeElement(outputAddress(aOut, *aOutArray, aIndex), *aOutArray, quotient);
        return step.diagnostic();
    };
    if (const FastOutcome outcome = divideFast(
            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices}, divideElement))
        return *outcome;
    return forEachElement(aBlock, count, divideElement);
}

tssvDiagnosticImpl* fxpDivideCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                      fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const &type = *aOutArray->dataType, &inType = *aInArray->dataType;
    const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
    ReciprocalPlan reciprocal;
    ProductPlan quotient(ProductPlan::Operation::divide);
    bool isPrepared = false;
    const auto divide = [&](char* aElement, CollapseRun const& aRun) {
        tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
            aBlock, "fxpDivideCollapse", {{aInArray->isComplex != 0, "_inputdenominatorcannotcomplex"}});
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

        LoggedSteps step(aBlock, *aOutArray->loggingDataType);
        Complex total = {};
        if (aOutArray->isComplex != 0 && !step.quantizeZero(total.fImag, type, *aChoices)) return step.diagnostic();
        if (!isPrepared &&
            (!step(reciprocal.prepare(aBlock, type, inType, rounding, overflow)) ||
             (aRun.size() > 1 && !step(quotient.prepare(aBlock, type, type, inType, rounding, overflow)))))
            return step.diagnostic();
        isPrepared = true;
        for (std::uint64_t index = 0; index < aRun.size(); ++index) {
            const Complex divisor = readElement(elementAddress(aIn, *aInArray, aRun[index]), *aInArray);
            tssvDiagnosticImpl* const result = index == 0 ? reciprocal.apply(total.fReal, divisor.fReal)
                                                          : quotient.apply(total.fReal, total.fReal, divisor.fReal);
            if (!step(result, total.fReal)) return step.diagnostic();
        }
        writeElement(aElement, *aOutArray, total);
        return diagnostic;
    };
    const bool heedsRows = false;
    return collapse(aBlock, aOut, *aOutArray, *aInArray, aDimension, divide, heedsRows);
}

tssvDiagnosticImpl* fxpReciprocal(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const& type = *aOutArray->dataType;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpReciprocal",
        {{differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputsbethesamesizeastheoutput"},
         {aInArray->isComplex != 0, "_inputdenominatorcannotcomplex"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    Complex value = {};
    ReciprocalPlan plan;
    if ((aOutArray->isComplex != 0 && !step.quantizeZero(value.fImag, type, *aChoices)) ||
        !step(plan.prepare(aBlock, type, *aInArray->dataType, int(aChoices->rounding), int(aChoices->overflow))))
        return step.diagnostic();
    ElementReader reader(aIn, *aInArray);
    const auto invertElement = [&](std::uint64_t aIndex) {
        reader.moveTo(aIndex);
        if (step(plan.apply(value.fReal, reader.real), value.fReal))
            writeElement(outputAddress(aOut, *aOutArray, aIndex), *aOutArray, value);
        return step.diagnostic();
    };
    if (const FastOutcome outcome =
            reciprocalsFast({aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices}, plan, invertElement))
        return *outcome;
    return forEachElement(aBlock, aOutArray->numElements, invertElement);
}
