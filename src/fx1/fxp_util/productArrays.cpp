#include "fx1/fxp_util/productArrays.h"

#include "fx1/fxp_util/ProductPlan.h"
#include "fx1/fxp_util/SumPlan.h"
#include "fx1/fxp_util/arrayFrame.h"
#include "fx1/fxp_util/collapse.h"
#include "fx1/fxp_util/fxpConvert.h"

#include <algorithm>
#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

/// Products of two complex or real values in an output's type, and sums of them.
class Multiplier {
public:
    /// Complex products are logged in the output's own type.
    Multiplier(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aLoggingType,
               fxpDataTypeProp const& aFirstType, bool aIsFirstComplex, fxpDataTypeProp const& aSecondType,
               bool aIsSecondComplex, int aRounding, int aOverflow, std::vector<double>* aValues = nullptr)
        : sumStep(aBlock, aLoggingType), fRealStep(aBlock, aLoggingType, aValues),
          fComplexStep(aBlock, aOutType, aValues), fIsFirstComplex(aIsFirstComplex), fIsSecondComplex(aIsSecondComplex)
    {
        isReady = sumStep(fProduct.prepare(aBlock, aOutType, aFirstType, aSecondType, aRounding, aOverflow)) &&
                  sumStep(fSum.prepare(aBlock, aOutType, aOutType, aRounding, aOverflow));
    }
    bool isComplex() const { return fIsFirstComplex || fIsSecondComplex; }

    bool multiply(Complex& aOut, Complex const& aFirst, Complex const& aSecond)
    {
        Complex product = aOut;
        const bool goesOn = fIsFirstComplex && fIsSecondComplex ? multiplyComplex(product, aFirst, aSecond)
                                                                : multiplyReal(product, aFirst, aSecond);
        aOut = product;
        return goesOn || sumStep(lastStep().diagnostic());
    }
    /// conj(first) * second
    bool multiplyConjugated(Complex& aOut, Complex const& aFirst, Complex const& aSecond,
                            fxpDataTypeProp const& aOutType, fxpOperationChoices const& aChoices)
    {
        fxpScalarOversized part;
        if (!times(aOut.fReal, aFirst.fReal, aSecond.fReal, aOut.fReal)) return false;
        if (!fIsFirstComplex) return !fIsSecondComplex || times(aOut.fImag, aFirst.fReal, aSecond.fImag, aOut.fImag);
        if (fIsSecondComplex) {
            if (!times(part, aFirst.fImag, aSecond.fImag, aOut.fReal) || !plus(aOut.fReal, part) ||
                !times(aOut.fImag, aFirst.fReal, aSecond.fImag, aOut.fImag))
                return false;
        } else if (!sumStep.quantizeZero(aOut.fImag, aOutType, aChoices)) {
            return false;
        }
        return times(part, aFirst.fImag, aSecond.fReal, aOut.fImag) &&
               sumStep(fSum.subtract(aOut.fImag, part), aOut.fImag);
    }
    bool add(Complex& aTotal, Complex const& aValue)
    {
        return plus(aTotal.fReal, aValue.fReal) && (!isComplex() || plus(aTotal.fImag, aValue.fImag));
    }
    bool plus(fxpScalarOversized& aTotal, fxpScalarOversized const& aPart)
    {
        return sumStep(fSum.add(aTotal, aPart), aTotal);
    }

    LoggedSteps sumStep;
    bool isReady;

private:
    LoggedSteps& lastStep() { return fIsFirstComplex && fIsSecondComplex ? fComplexStep : fRealStep; }
    /// Logs another value than the product itself.
    bool times(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst, fxpScalarOversized const& aSecond,
               fxpScalarOversized& aLogged)
    {
        return sumStep(fProduct.apply(aOut, aFirst, aSecond), aLogged);
    }
    bool multiplyReal(Complex& aOut, Complex const& aFirst, Complex const& aSecond)
    {
        LoggedSteps& step = fRealStep;
        return step(fProduct.apply(aOut.fReal, aFirst.fReal, aSecond.fReal), aOut.fReal) &&
               (!fIsFirstComplex || step(fProduct.apply(aOut.fImag, aFirst.fImag, aSecond.fReal), aOut.fImag)) &&
               (!fIsSecondComplex || step(fProduct.apply(aOut.fImag, aFirst.fReal, aSecond.fImag), aOut.fImag));
    }
    bool multiplyComplex(Complex& aOut, Complex const& aFirst, Complex const& aSecond)
    {
        LoggedSteps& step = fComplexStep;
        fxpScalarOversized part;
        return step(fProduct.apply(aOut.fReal, aFirst.fReal, aSecond.fReal), aOut.fReal) &&
               step(fProduct.apply(part, aFirst.fImag, aSecond.fImag), part) &&
               step(fSum.subtract(aOut.fReal, part), aOut.fReal) &&
               step(fProduct.apply(aOut.fImag, aFirst.fReal, aSecond.fImag), aOut.fImag) &&
               step(fProduct.apply(part, aFirst.fImag, aSecond.fReal), part) &&
               step(fSum.add(aOut.fImag, part), aOut.fImag);
    }

    LoggedSteps fRealStep, fComplexStep;
    const bool fIsFirstComplex, fIsSecondComplex;
    ProductPlan fProduct{ProductPlan::Operation::multiply};
    SumPlan fSum;
};

/// Where the operands of an operation lie, and what it makes of them.
struct Operands {
    fxpBlockProperties* block;
    void* out;
    fxpArrayProp_tag const& outArray;
    void const* first;
    fxpArrayProp_tag const& firstArray;
    void const* second;
    fxpArrayProp_tag const& secondArray;
    fxpOperationChoices const& choices;

    bool isOutComplex() const { return outArray.isComplex != 0; }
    bool isAnyInputComplex() const { return firstArray.isComplex != 0 || secondArray.isComplex != 0; }
    Multiplier multiplier(std::vector<double>* aValues = nullptr) const
    {
        return {block,
                *outArray.dataType,
                *outArray.loggingDataType,
                *firstArray.dataType,
                firstArray.isComplex != 0,
                *secondArray.dataType,
                secondArray.isComplex != 0,
                int(choices.rounding),
                int(choices.overflow),
                aValues};
    }
};

tssvDiagnosticImpl* multiplyElements(char const* aName, bool aAccumulates, Operands const& aOperands)
{
    auto const& [block, out, outArray, first, firstArray, second, secondArray, choices] = aOperands;
    const std::uint64_t count = outArray.numElements;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        block, aName,
        {{aAccumulates && outArray.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
         {differsInSize(firstArray, count) || differsInSize(secondArray, count),
          "_nonscalarinputsbethesamesizeastheoutput"},
         {!aOperands.isOutComplex() && aOperands.isAnyInputComplex(), "_outputbecomplexifeitherinputcomplex"}});
    if (diagnostic != nullptr || holdsError(block)) return diagnostic;

    Multiplier multiplier = aOperands.multiplier();
    Complex product = {};
    if (!multiplier.isReady || (!aAccumulates && aOperands.isOutComplex() && !aOperands.isAnyInputComplex() &&
                                !multiplier.sumStep.quantizeZero(product.fImag, *outArray.dataType, choices)))
        return multiplier.sumStep.diagnostic();

    ElementReader firstReader(first, firstArray), secondReader(second, secondArray);
    for (std::uint64_t index = 0; index < count; ++index) {
        firstReader.next();
        secondReader.next();
        if (!multiplier.multiply(product, firstReader.value(), secondReader.value()))
            return multiplier.sumStep.diagnostic();
        char* const element = outputAddress(out, outArray, index);
        if (!aAccumulates) {
            writeElement(element, outArray, product);
            continue;
        }
        Complex total = readElement(element, outArray);
        if (!multiplier.add(total, product)) return multiplier.sumStep.diagnostic();
        writeElement(element, outArray, total);
    }
    return nullptr;
}

/// The checks that leave nothing to compute when they fail, and then the others.
tssvDiagnosticImpl* checkMatrices(char const* aName, bool aAccumulates, Operands const& aOperands, bool& aIsComputable)
{
    auto const& [block, out, y, first, u1, second, u2, choices] = aOperands;
    const bool disagrees = u1.numRows != y.numRows || u2.numColumns != y.numColumns || u1.numColumns != u2.numRows;
    const bool isDiscontiguous = u1.isDiscontiguous != 0 || u2.isDiscontiguous != 0;
    aIsComputable = !disagrees && !isDiscontiguous;
    return reportFailedChecks(
        block, aName,
        {{aAccumulates && y.dataType->bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
         {disagrees, "_dimensionsdonotagree"},
         {y.isComplex == 0 && aOperands.isAnyInputComplex(), "_outputbecomplexifeitherinputcomplex"},
         {isDiscontiguous, "_inputsarenotallowedbediscontiguous"}});
}

/// Calls `aFinish(element, total)` for each output element with the sum that `aStart(element)` began.
template <class Start, class Finish>
bool multiplyMatrices(Operands const& aOperands, Multiplier& aMultiplier, Start const& aStart, Finish const& aFinish)
{
    auto const& [block, out, y, first, u1, second, u2, choices] = aOperands;
    for (std::uint64_t row = 0; row < y.numRows; ++row)
        for (std::uint64_t column = 0; column < y.numColumns; ++column) {
            char* const element = outputAddress(out, y, row + column * y.numRows);
            Complex total = aStart(element), product = {};
            for (std::uint64_t k = 0; k < u2.numRows; ++k) {
                const Complex left = readElement(elementAddress(first, u1, row + k * u1.numRows), u1);
                const Complex right = readElement(elementAddress(second, u2, k + column * u2.numRows), u2);
                if (!aMultiplier.multiply(product, left, right) || !aMultiplier.add(total, product)) return false;
            }
            if (!aFinish(element, total)) return false;
        }
    return true;
}

} // namespace

tssvDiagnosticImpl* fxpMultiply(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    return multiplyElements("fxpMultiply", false,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}
tssvDiagnosticImpl* fxpMultiplyAccum(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                     fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    return multiplyElements("fxpMultiplyAccum", true,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}

tssvDiagnosticImpl* fxpDotProduct(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                  fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    const Operands operands = {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices};
    const std::uint64_t firstCount = aFirstArray->numElements, secondCount = aSecondArray->numElements;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpDotProduct",
        {{aOutArray->numElements != 1, "_outputbescalar"},
         {firstCount != 1 && secondCount != 1 && firstCount != secondCount, "_nonscalarinputsbethesamesize"},
         {!operands.isOutComplex() && operands.isAnyInputComplex(), "_outputbecomplexifeitherinputcomplex"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    Multiplier multiplier = operands.multiplier();
    Complex total = {}, term = {};
    if (!multiplier.isReady || (operands.isOutComplex() && !operands.isAnyInputComplex() &&
                                !multiplier.sumStep.quantizeZero(total.fImag, *aOutArray->dataType, *aChoices)))
        return multiplier.sumStep.diagnostic();
    ElementReader first(aFirst, *aFirstArray), second(aSecond, *aSecondArray);
    for (std::uint64_t index = 0; index < std::max(firstCount, secondCount); ++index) {
        first.next();
        second.next();
        if (!multiplier.multiplyConjugated(term, first.value(), second.value(), *aOutArray->dataType, *aChoices))
            return multiplier.sumStep.diagnostic();
        if (index == 0) {
            total.fReal = term.fReal;
            if (multiplier.isComplex()) total.fImag = term.fImag;
        } else if (!multiplier.add(total, term)) {
            return multiplier.sumStep.diagnostic();
        }
    }
    if (aOutArray->numElements != 0) writeElement(static_cast<char*>(aOut), *aOutArray, total);
    return nullptr;
}

tssvDiagnosticImpl* fxpMagSquared(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const& type = *aOutArray->dataType;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpMagSquared",
        {{differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputsbethesamesizeastheoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, type), zeroStep(aBlock, *aOutArray->loggingDataType);
    const int rounding = int(aChoices->rounding), overflow = int(aChoices->overflow);
    ProductPlan product(ProductPlan::Operation::multiply);
    SumPlan sum;
    Complex square = {};
    if (aOutArray->isComplex != 0 && !zeroStep.quantizeZero(square.fImag, type, *aChoices))
        return zeroStep.diagnostic();
    if (!step(product.prepare(aBlock, type, *aInArray->dataType, *aInArray->dataType, rounding, overflow)) ||
        !step(sum.prepare(aBlock, type, type, rounding, overflow)))
        return step.diagnostic();
    ElementReader reader(aIn, *aInArray);
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        fxpScalarOversized part;
        if (!step(product.apply(square.fReal, reader.real, reader.real), square.fReal) ||
            (aInArray->isComplex != 0 && !(step(product.apply(part, reader.imaginary, reader.imaginary), part) &&
                                           step(sum.add(square.fReal, part), square.fReal))))
            return step.diagnostic();
        writeElement(outputAddress(aOut, *aOutArray, index), *aOutArray, square);
    }
    return nullptr;
}

/// One output element: a chain of products, each rounded into the output's type.
static tssvDiagnosticImpl* multiplyRun(fxpBlockProperties* aBlock, char* aOut, fxpArrayProp_tag const& aOutArray,
                                       void const* aIn, fxpArrayProp_tag const& aInArray, CollapseRun const& aRun,
                                       fxpOperationChoices const& aChoices)
{
    fxpDataTypeProp const &outType = *aOutArray.dataType, &inType = *aInArray.dataType;
    const bool isComplex = aInArray.isComplex != 0;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpMultiplyCollapse", {{isComplex && aOutArray.isComplex == 0, "_outputbecomplexifinputcomplex"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray.loggingDataType), silentStep(nullptr, outType);
    Complex total = {};
    if (aOutArray.isComplex != 0 && !isComplex && !step.quantizeZero(total.fImag, outType, aChoices))
        return step.diagnostic();
    const int rounding = int(aChoices.rounding), overflow = int(aChoices.overflow);
    std::optional<ProductPlan> plan;
    for (std::uint64_t index = 0; index < aRun.size(); ++index) {
        const Complex factor = readElement(elementAddress(aIn, aInArray, aRun[index]), aInArray);
        // The first factor is still in the input's type.
        fxpDataTypeProp const& totalType = index == 1 ? inType : outType;
        if (index == 0) {
            total.fReal = factor.fReal;
            if (isComplex) total.fImag = factor.fImag;
        } else if (isComplex) {
            if (!step(fhpFsoMultiplyComplex_LogMinMax(aBlock, &total, &outType, total, &totalType, factor, &inType,
                                                      rounding, overflow, nullptr)))
                return step.diagnostic();
        } else {
            if (index <= 2 && !step(plan.emplace(ProductPlan::Operation::multiply)
                                        .prepare(aBlock, outType, totalType, inType, rounding, overflow)))
                return step.diagnostic();
            if (!step(plan->apply(total.fReal, total.fReal, factor.fReal))) return step.diagnostic();
        }
    }
    if (aRun.size() == 1)
        for (fxpScalarOversized* const part : {&total.fReal, &total.fImag})
            if ((part == &total.fReal || isComplex) &&
                !step(fhpFsoConvertFat2Fat(aBlock, part, &outType, *part, &inType, rounding, overflow)))
                return step.diagnostic();
    writeElement(aOut, aOutArray, total);
    return nullptr;
}

tssvDiagnosticImpl* fxpMultiplyCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    if (aInArray->width == 1 || (aDimension >= 0 && aInArray->dimensions[aDimension] == 1))
        return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    return collapse(aBlock, aOut, *aOutArray, *aInArray, aDimension, [&](char* aElement, CollapseRun const& aRun) {
        return multiplyRun(aBlock, aElement, *aOutArray, aIn, *aInArray, aRun, *aChoices);
    });
}

tssvDiagnosticImpl* fxpMultiplyCollapseHelper(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                              void const* aIn, fxpArrayProp_tag const* aInArray, unsigned long aSpacing,
                                              unsigned long aCount, fxpOperationChoices const* aChoices)
{
    const bool isWhole = aSpacing == 1 && aCount == aInArray->numElements;
    const CollapseRun run(*aInArray, 0, aSpacing, aCount,
                          isWhole && aOutArray->isRowMajor != 0 && aInArray->isDiscontiguous == 0);
    return multiplyRun(aBlock, static_cast<char*>(aOut), *aOutArray, aIn, *aInArray, run, *aChoices);
}

tssvDiagnosticImpl* fxpMultiplyMatrix(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                      fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices,
                                      bool aStoresDirectly)
{
    const Operands operands = {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices};
    fxpDataTypeProp const &type = *aOutArray->dataType, &loggingType = *aOutArray->loggingDataType;
    bool isComputable;
    tssvDiagnosticImpl* const diagnostic = checkMatrices("fxpMultiplyMatrix", false, operands, isComputable);
    if (diagnostic != nullptr || holdsError(aBlock) || !isComputable) return diagnostic;

    std::vector<double> products;
    const bool logs = logsValues(aBlock);
    Multiplier multiplier = operands.multiplier(&products);
    LoggedSteps& step = multiplier.sumStep;
    constexpr fxpOperationChoices kNearest = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    Complex zero = {};
    CastPlan cast;
    if (!multiplier.isReady || !step.quantizeZero(zero.fReal, type, kNearest) ||
        !step(cast.prepare(aBlock, loggingType, type, int(aChoices->rounding), int(aChoices->overflow))))
        return step.diagnostic();
    zero.fImag = zero.fReal;
    const auto store = [&](char* aElement, Complex& aTotal) {
        if (aStoresDirectly) {
            writeElement(aElement, *aOutArray, aTotal);
            return true;
        }
        fxpArrayProp_tag array = *aOutArray;
        array.dataType = &loggingType;
        if (!step(cast.apply(aTotal.fReal, aTotal.fReal)) ||
            (operands.isOutComplex() && !step(cast.apply(aTotal.fImag, aTotal.fImag))))
            return false;
        writeElement(aElement, array, aTotal);
        return true;
    };
    if (!multiplyMatrices(
            operands, multiplier, [&](char*) { return zero; }, store))
        return step.diagnostic();
    instrumentationDispatcher(aBlock, products, &loggingType, logs);
    return nullptr;
}

tssvDiagnosticImpl* fxpMultiplyMatrixAccum(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                           void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                           fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    const Operands operands = {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices};
    bool isComputable;
    tssvDiagnosticImpl* const diagnostic = checkMatrices("fxpMultiplyMatrixAccum", true, operands, isComputable);
    if (diagnostic != nullptr || holdsError(aBlock) || !isComputable) return diagnostic;

    Multiplier multiplier = operands.multiplier();
    const auto start = [&](char* aElement) { return readElement(aElement, *aOutArray); };
    const auto store = [&](char* aElement, Complex const& aTotal) {
        writeElement(aElement, *aOutArray, aTotal);
        return true;
    };
    if (!multiplier.isReady || !multiplyMatrices(operands, multiplier, start, store))
        return multiplier.sumStep.diagnostic();
    return nullptr;
}

tssvDiagnosticImpl* fhpFsoMultiplyComplex_LogMinMax(
    fxpBlockProperties* aBlock, fxpScalarOversizedComplex_tag* aOut, fxpDataTypeProp const* aOutType,
    fxpScalarOversizedComplex_tag aFirst, fxpDataTypeProp const* aFirstType, fxpScalarOversizedComplex_tag aSecond,
    fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow, std::vector<double>* aValues)
{
    Multiplier multiplier(aBlock, *aOutType, *aOutType, *aFirstType, true, *aSecondType, true, aRounding, aOverflow,
                          aValues);
    if (!multiplier.isReady || !multiplier.multiply(*aOut, aFirst, aSecond)) return multiplier.sumStep.diagnostic();
    return nullptr;
}
