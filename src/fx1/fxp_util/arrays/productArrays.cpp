#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/arrays/collapse.h"
#include "fx1/fxp_util/loops/PlainRuns.h"
#include "fx1/fxp_util/loops/blockArithmetic.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "ownNames.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include <algorithm>
#include <cstring>
#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

/// Products in an output's type, and sums of them. The first of each is where the client hears what the types cost:
/// without elements it hears nothing.
class Multiplier {
public:
    Multiplier(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aFirstType,
               fxpDataTypeProp const& aSecondType, fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOutType(aOutType), fFirstType(aFirstType), fSecondType(aSecondType),
          fRounding(int(aChoices.rounding)), fOverflow(int(aChoices.overflow))
    {
    }
    tssvDiagnosticImpl* multiply(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                                 fxpScalarOversized const& aSecond)
    {
        if (!fProduct) {
            tssvDiagnosticImpl* const diagnostic =
                fProduct.emplace(ProductPlan::Operation::multiply)
                    .prepare(fBlock, fOutType, fFirstType, fSecondType, fRounding, fOverflow);
            if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        }
        return fProduct->apply(aOut, aFirst, aSecond);
    }
    tssvDiagnosticImpl* add(fxpScalarOversized& aTotal, fxpScalarOversized const& aPart, bool aIsSubtracted = false)
    {
        if (!fSum) {
            tssvDiagnosticImpl* const diagnostic =
                fSum.emplace().prepare(fBlock, fOutType, fOutType, fRounding, fOverflow);
            if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        }
        return fSum->apply(aTotal, aPart, aIsSubtracted);
    }
    tssvDiagnosticImpl* subtract(fxpScalarOversized& aTotal, fxpScalarOversized const& aPart)
    {
        return add(aTotal, aPart, true);
    }
    tssvDiagnosticImpl* multiplyComplex(LoggedSteps& aStep, Complex& aOut, Complex const& aFirst,
                                        Complex const& aSecond)
    {
        fxpScalarOversized part = {};
        const bool isDone =
            aStep(multiply(aOut.fReal, aFirst.fReal, aSecond.fReal), aOut.fReal) &&
            aStep(multiply(part, aFirst.fImag, aSecond.fImag), part) && aStep(subtract(aOut.fReal, part), aOut.fReal) &&
            aStep(multiply(aOut.fImag, aFirst.fReal, aSecond.fImag), aOut.fImag) &&
            aStep(multiply(part, aFirst.fImag, aSecond.fReal), part) && aStep(add(aOut.fImag, part), aOut.fImag);
        return isDone ? nullptr : aStep.diagnostic();
    }

private:
    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const &fOutType, &fFirstType, &fSecondType;
    const int fRounding, fOverflow;
    std::optional<ProductPlan> fProduct;
    std::optional<SumPlan> fSum;
};

/// What all operations on two arrays get.
struct Operands {
    fxpBlockProperties* block;
    void* out;
    fxpArrayProp_tag const& outArray;
    void const* first;
    fxpArrayProp_tag const& firstArray;
    void const* second;
    fxpArrayProp_tag const& secondArray;
    fxpOperationChoices const& choices;

    bool isAnyInputComplex() const { return firstArray.isComplex != 0 || secondArray.isComplex != 0; }
    ArrayCheck complexity() const
    {
        return {outArray.isComplex == 0 && isAnyInputComplex(), "_outputbecomplexifeitherinputcomplex"};
    }
    /// The imaginary part of a complex output that real inputs don't reach.
    bool quantizeZero(LoggedSteps& aStep, fxpScalarOversized& aZero) const
    {
        return outArray.isComplex == 0 || isAnyInputComplex() || aStep.quantizeZero(aZero, *outArray.dataType, choices);
    }
    Multiplier multiplier() const
    {
        return {block, *outArray.dataType, *firstArray.dataType, *secondArray.dataType, choices};
    }
};

/// Multiplies elements, real or complex. Products of two complex ones are logged in the output's own type.
class ElementMultiplier : public Multiplier {
public:
    explicit ElementMultiplier(Operands const& aOperands, std::vector<double>* aValues = nullptr)
        : Multiplier(aOperands.multiplier()), fIsFirstComplex(aOperands.firstArray.isComplex != 0),
          fIsSecondComplex(aOperands.secondArray.isComplex != 0),
          fStep(aOperands.block,
                fIsFirstComplex && fIsSecondComplex ? *aOperands.outArray.dataType
                                                    : *aOperands.outArray.loggingDataType,
                aValues)
    {
    }
    tssvDiagnosticImpl* operator()(Complex& aOut, Complex const& aFirst, Complex const& aSecond)
    {
        if (fIsFirstComplex && fIsSecondComplex) return multiplyComplex(fStep, aOut, aFirst, aSecond);
        const bool isDone =
            fStep(multiply(aOut.fReal, aFirst.fReal, aSecond.fReal), aOut.fReal) &&
            (!fIsFirstComplex || fStep(multiply(aOut.fImag, aFirst.fImag, aSecond.fReal), aOut.fImag)) &&
            (!fIsSecondComplex || fStep(multiply(aOut.fImag, aFirst.fReal, aSecond.fImag), aOut.fImag));
        return isDone ? nullptr : fStep.diagnostic();
    }

private:
    const bool fIsFirstComplex, fIsSecondComplex;
    LoggedSteps fStep;
};

/// A factor that is read in blocks; a single element is repeated.
class BlockReader {
public:
    BlockReader(void const* aData, fxpArrayProp_tag const& aArray)
        : fData(static_cast<char const*>(aData)), fSize(aArray.elementSize), fIsRepeated(aArray.numElements == 1)
    {
        if (fIsRepeated)
            for (std::size_t index = 0; index < kArithmeticBlock; ++index)
                std::memcpy(fElement + index * fSize, aData, fSize);
    }
    char const* at(std::uint64_t aIndex) const { return fIsRepeated ? fElement : fData + aIndex * fSize; }

private:
    char const* const fData;
    const std::size_t fSize;
    const bool fIsRepeated;
    alignas(std::int32_t) char fElement[kArithmeticBlock * sizeof(std::int32_t)];
};

bool multipliesMachineIntegers(Operands const& aOperands)
{
    fxpArrayProp_tag const& out = aOperands.outArray;
    // The client may have let a failed size check pass.
    const auto suits = [&](void const* aData, fxpArrayProp_tag const& aArray) {
        return holdsMachineIntegers(aData, aArray) &&
               (aArray.numElements == 1 || aArray.numElements == out.numElements) &&
               canWriteBlocks(aOperands.out, out, aData, aArray);
    };
    constexpr std::uint64_t kWorthPlanning = 16;
    return out.numElements >= kWorthPlanning && !logsValues(aOperands.block) && out.isComplex == 0 &&
           isFixedPoint(*out.dataType) && isBinaryPoint(*out.dataType) &&
           out.elementSize == fxpDataTypeProp_GetSize(out.dataType) && suits(aOperands.first, aOperands.firstArray) &&
           suits(aOperands.second, aOperands.secondArray);
}

/// Block by block the products go into a type that holds them all, and from there as values of that type do.
tssvDiagnosticImpl* multiplyBlocks(Operands const& aOperands)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const int rounding = int(aOperands.choices.rounding), overflow = int(aOperands.choices.overflow);
    const fxpDataTypeProp productType = blockProductType(*firstArray.dataType, *secondArray.dataType);
    CastPlan plan;
    tssvDiagnosticImpl* diagnostic = plan.prepare(block, *outArray.dataType, productType, rounding, overflow);
    if (diagnostic != nullptr || holdsError(block)) return diagnostic;

    const PlainRuns runs(plan);
    const BlockReader firstReader(aOperands.first, firstArray), secondReader(aOperands.second, secondArray);
    alignas(std::int64_t) char products[kArithmeticBlock * sizeof(std::int64_t)];
    for (std::uint64_t start = 0; start < outArray.numElements; start += kArithmeticBlock) {
        const std::uint64_t count = std::min(outArray.numElements - start, std::uint64_t{kArithmeticBlock});
        multiplyBlock(products, firstReader.at(start), *firstArray.dataType, secondReader.at(start),
                      *secondArray.dataType, count);
        const auto convert = [&](std::uint64_t aIndex) {
            fxpScalarOversized value;
            fhpReformatThin2Fat(&value, &productType, products + aIndex * fxpDataTypeProp_GetSize(&productType));
            diagnostic = plan.apply(value, value);
            if (diagnostic != nullptr || holdsError(block)) return false;
            fhpReformatFat2Thin(outputAddress(aOperands.out, outArray, start + aIndex), &value, outArray.dataType);
            return true;
        };
        if (runs) {
            if (!runs.convert(products, outputAddress(aOperands.out, outArray, start), count, convert))
                return diagnostic;
        } else {
            for (std::uint64_t index = 0; index < count; ++index)
                if (!convert(index)) return diagnostic;
        }
    }
    return nullptr;
}

tssvDiagnosticImpl* multiplyElements(char const* aName, bool aAccumulates, Operands const& aOperands)
{
    auto const& [block, out, outArray, first, firstArray, second, secondArray, choices] = aOperands;
    fxpDataTypeProp const& type = *outArray.dataType;
    const std::uint64_t count = outArray.numElements;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(block, aName,
                           {{aAccumulates && type.bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            {differsInSize(firstArray, count) || differsInSize(secondArray, count),
                             "_nonscalarinputsbethesamesizeastheoutput"},
                            aOperands.complexity()});
    if (diagnostic != nullptr || holdsError(block)) return diagnostic;
    if (!aAccumulates && multipliesMachineIntegers(aOperands)) return multiplyBlocks(aOperands);

    LoggedSteps step(block, *outArray.loggingDataType);
    ElementMultiplier multiply(aOperands);
    Complex product = {};
    if (!aAccumulates && !aOperands.quantizeZero(step, product.fImag)) return step.diagnostic();

    const auto accumulate = [&](char* aPart, fxpScalarOversized const& aProduct) {
        fxpScalarOversized total;
        fhpReformatThin2Fat(&total, &type, aPart);
        if (!step(multiply.add(total, aProduct), total)) return false;
        fhpReformatFat2Thin(aPart, &total, &type);
        return true;
    };
    const bool accumulatesImaginary = outArray.isComplex != 0 && aOperands.isAnyInputComplex();
    ElementReader firstReader(first, firstArray), secondReader(second, secondArray);
    for (std::uint64_t index = 0; index < count; ++index) {
        firstReader.next();
        secondReader.next();
        if (!step(multiply(product, firstReader.value(), secondReader.value()))) return step.diagnostic();
        char* const element = outputAddress(out, outArray, index);
        if (!aAccumulates)
            writeElement(element, outArray, product);
        else if (!accumulate(element, product.fReal) ||
                 (accumulatesImaginary && !accumulate(element + outArray.elementSize, product.fImag)))
            return step.diagnostic();
    }
    return nullptr;
}

/// conj(first) * second, a term of a dot product. Each step logs the part that it works for, as that stands then.
bool multiplyConjugated(Operands const& aOperands, LoggedSteps& aStep, Multiplier& aMultiplier, Complex& aOut,
                        Complex const& aFirst, Complex const& aSecond)
{
    const bool isFirstComplex = aOperands.firstArray.isComplex != 0;
    const bool isSecondComplex = aOperands.secondArray.isComplex != 0;
    auto& [real, imaginary] = aOut;
    fxpScalarOversized part = {};
    return aStep(aMultiplier.multiply(real, aFirst.fReal, aSecond.fReal), real) &&
           (!isFirstComplex || !isSecondComplex ||
            (aStep(aMultiplier.multiply(part, aFirst.fImag, aSecond.fImag), real) &&
             aStep(aMultiplier.add(real, part), real))) &&
           (isSecondComplex
                ? aStep(aMultiplier.multiply(imaginary, aFirst.fReal, aSecond.fImag), imaginary)
                : !isFirstComplex || aStep.quantizeZero(imaginary, *aOperands.outArray.dataType, aOperands.choices)) &&
           (!isFirstComplex || (aStep(aMultiplier.multiply(part, aFirst.fImag, aSecond.fReal), imaginary) &&
                                aStep(aMultiplier.subtract(imaginary, part), imaginary)));
}

/// Either replaces the output, in the logging type unless `aStoresDirectly`, or adds to it.
tssvDiagnosticImpl* multiplyMatrices(char const* aName, bool aAccumulates, bool aStoresDirectly,
                                     Operands const& aOperands)
{
    fxpBlockProperties* const block = aOperands.block;
    void* const out = aOperands.out;
    void const *const first = aOperands.first, *const second = aOperands.second;
    fxpArrayProp_tag const &y = aOperands.outArray, &u1 = aOperands.firstArray, &u2 = aOperands.secondArray;
    fxpOperationChoices const& choices = aOperands.choices;
    fxpDataTypeProp const &type = *y.dataType, &loggingType = *y.loggingDataType;
    const bool disagrees = u1.numRows != y.numRows || u2.numColumns != y.numColumns || u1.numColumns != u2.numRows;
    const bool isDiscontiguous = u1.isDiscontiguous != 0 || u2.isDiscontiguous != 0;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(block, aName,
                           {{aAccumulates && type.bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            {disagrees, "_dimensionsdonotagree"},
                            aOperands.complexity(),
                            {isDiscontiguous, "_inputsarenotallowedbediscontiguous"}});
    if (diagnostic != nullptr || holdsError(block) || disagrees || isDiscontiguous) return diagnostic;

    const auto isApart = [&](void const* aData, fxpArrayProp_tag const& aArray) {
        return aData != out && canWriteBlocks(out, y, aData, aArray);
    };
    if (!aAccumulates && !logsValues(block) && sameType(type, loggingType) && isApart(first, u1) &&
        isApart(second, u2) && multiplyMatrixBlock(out, y, first, u1, second, u2))
        return nullptr;

    std::vector<double> products;
    ElementMultiplier multiply(aOperands, aAccumulates ? nullptr : &products);
    LoggedSteps step(block, loggingType);
    Complex zero = {}, product = {};
    if (!aAccumulates && !step.quantizeZero(zero.fReal, type, {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2}))
        return step.diagnostic();
    zero.fImag = zero.fReal;

    const auto castForLog = [&](fxpScalarOversized& aPart) {
        return step(fhpFsoConvertFat2Fat(block, &aPart, &loggingType, aPart, &type, int(choices.rounding),
                                         int(choices.overflow)));
    };
    fxpArrayProp_tag stored = y;
    if (!aStoresDirectly) stored.dataType = &loggingType;
    for (std::uint64_t row = 0; row < y.numRows; ++row)
        for (std::uint64_t column = 0; column < y.numColumns; ++column) {
            char* const element = outputAddress(out, y, row + column * y.numRows);
            Complex total = aAccumulates ? readElement(element, y) : zero;
            for (std::uint64_t k = 0; k < u2.numRows; ++k) {
                const Complex left = readElement(elementAddress(first, u1, row + k * u1.numRows), u1);
                const Complex right = readElement(elementAddress(second, u2, k + column * u2.numRows), u2);
                if (!step(multiply(product, left, right)) ||
                    !step(multiply.add(total.fReal, product.fReal), total.fReal) ||
                    (aOperands.isAnyInputComplex() && !step(multiply.add(total.fImag, product.fImag), total.fImag)))
                    return step.diagnostic();
            }
            if (!aStoresDirectly && (!castForLog(total.fReal) || (y.isComplex != 0 && !castForLog(total.fImag))))
                return step.diagnostic();
            writeElement(element, stored, total);
        }
    if (!aAccumulates) instrumentationDispatcher(block, products, &loggingType, logsValues(block));
    return nullptr;
}

/// Multiplies runs of elements, each from its first to its last. Every product is rounded into the output's type before
/// the next factor comes.
class Chain {
public:
    Chain(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, void const* aIn, fxpArrayProp_tag const& aInArray,
          fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOut(aOut), fIn(aIn), fInArray(aInArray), fChoices(aChoices),
          fFirstProduct(aBlock, *aOut.dataType, *aInArray.dataType, *aInArray.dataType, aChoices),
          fNextProduct(aBlock, *aOut.dataType, *aOut.dataType, *aInArray.dataType, aChoices)
    {
    }
    tssvDiagnosticImpl* operator()(char* aElement, CollapseRun const& aRun)
    {
        const bool isComplex = fInArray.isComplex != 0;
        tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
            fBlock, "fxpMultiplyCollapse", {{isComplex && fOut.isComplex == 0, "_outputbecomplexifinputcomplex"}});
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;

        LoggedSteps step(fBlock, *fOut.loggingDataType), complexStep(fBlock, *fOut.dataType);
        Complex total = {};
        if (fOut.isComplex != 0 && !isComplex && !step.quantizeZero(total.fImag, *fOut.dataType, fChoices))
            return step.diagnostic();
        for (std::uint64_t index = 0; index < aRun.size(); ++index) {
            const Complex factor = readElement(elementAddress(fIn, fInArray, aRun[index]), fInArray), former = total;
            Multiplier& product = index == 1 ? fFirstProduct : fNextProduct;
            if (index == 0) {
                total.fReal = factor.fReal;
                if (isComplex) total.fImag = factor.fImag;
            } else if (!step(isComplex ? product.multiplyComplex(complexStep, total, former, factor)
                                       : product.multiply(total.fReal, former.fReal, factor.fReal))) {
                return step.diagnostic();
            }
        }
        if (aRun.size() == 1 && (!step(castFactor(total.fReal)) || (isComplex && !step(castFactor(total.fImag)))))
            return step.diagnostic();
        if (fOut.numElements != 0) writeElement(aElement, fOut, total);
        return nullptr;
    }

private:
    /// Of a chain without products.
    tssvDiagnosticImpl* castFactor(fxpScalarOversized& aPart) const
    {
        return fhpFsoConvertFat2Fat(fBlock, &aPart, fOut.dataType, aPart, fInArray.dataType, int(fChoices.rounding),
                                    int(fChoices.overflow));
    }

    fxpBlockProperties* const fBlock;
    fxpArrayProp_tag const& fOut;
    void const* const fIn;
    fxpArrayProp_tag const& fInArray;
    fxpOperationChoices const& fChoices;
    Multiplier fFirstProduct, fNextProduct; ///< of two elements; of a product and an element
};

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
         operands.complexity()});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    Multiplier multiplier = operands.multiplier();
    Complex total = {}, term = {};
    if (!operands.quantizeZero(step, total.fImag)) return step.diagnostic();

    ElementReader first(aFirst, *aFirstArray), second(aSecond, *aSecondArray);
    for (std::uint64_t index = 0; index < std::max(firstCount, secondCount); ++index) {
        first.next();
        second.next();
        if (!multiplyConjugated(operands, step, multiplier, term, first.value(), second.value()))
            return step.diagnostic();
        if (index == 0) {
            total.fReal = term.fReal;
            if (operands.isAnyInputComplex()) total.fImag = term.fImag;
        } else if (!step(multiplier.add(total.fReal, term.fReal), total.fReal) ||
                   (operands.isAnyInputComplex() && !step(multiplier.add(total.fImag, term.fImag), total.fImag))) {
            return step.diagnostic();
        }
    }
    if (aOutArray->numElements != 0) writeElement(static_cast<char*>(aOut), *aOutArray, total);
    return nullptr;
}

tssvDiagnosticImpl* fxpMagSquared(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray,
                                  fxpOperationChoices const* aChoices)
{
    fxpDataTypeProp const &type = *aOutArray->dataType, &inType = *aInArray->dataType;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpMagSquared",
        {{differsInSize(*aInArray, aOutArray->numElements), "_nonscalarinputsbethesamesizeastheoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, type), zeroStep(aBlock, *aOutArray->loggingDataType);
    Multiplier multiplier(aBlock, type, inType, inType, *aChoices);
    Complex square = {};
    if (aOutArray->isComplex != 0 && !zeroStep.quantizeZero(square.fImag, type, *aChoices))
        return zeroStep.diagnostic();
    ElementReader reader(aIn, *aInArray);
    for (std::uint64_t index = 0; index < aOutArray->numElements; ++index) {
        reader.next();
        fxpScalarOversized part;
        if (!step(multiplier.multiply(square.fReal, reader.real, reader.real), square.fReal) ||
            (aInArray->isComplex != 0 && !(step(multiplier.multiply(part, reader.imaginary, reader.imaginary), part) &&
                                           step(multiplier.add(square.fReal, part), square.fReal))))
            return step.diagnostic();
        writeElement(outputAddress(aOut, *aOutArray, index), *aOutArray, square);
    }
    return nullptr;
}

tssvDiagnosticImpl* fxpMultiplyCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    // A dimension that the array doesn't have is 1.
    if (aInArray->width == 1 ||
        (aDimension >= 0 && (aDimension >= aInArray->numDimensions || aInArray->dimensions[aDimension] == 1)))
        return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    Chain chain(aBlock, *aOutArray, aIn, *aInArray, *aChoices);
    return collapse(aBlock, aOut, *aOutArray, *aInArray, aDimension,
                    [&](char* aElement, CollapseRun const& aRun) { return chain(aElement, aRun); });
}

tssvDiagnosticImpl* fxpMultiplyCollapseHelper(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                              void const* aIn, fxpArrayProp_tag const* aInArray, unsigned long aSpacing,
                                              unsigned long aCount, fxpOperationChoices const* aChoices)
{
    const bool isWhole = aSpacing == 1 && aCount == aInArray->numElements;
    const CollapseRun run(*aInArray, 0, aSpacing, aCount,
                          isWhole && aOutArray->isRowMajor != 0 && aInArray->isDiscontiguous == 0);
    return Chain(aBlock, *aOutArray, aIn, *aInArray, *aChoices)(static_cast<char*>(aOut), run);
}

tssvDiagnosticImpl* fxpMultiplyMatrix(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                      void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                      fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices,
                                      bool aStoresDirectly)
{
    return multiplyMatrices("fxpMultiplyMatrix", false, aStoresDirectly,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}
tssvDiagnosticImpl* fxpMultiplyMatrixAccum(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                           void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                           fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    return multiplyMatrices("fxpMultiplyMatrixAccum", true, true,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}

tssvDiagnosticImpl* fhpFsoMultiplyComplex_LogMinMax(
    fxpBlockProperties* aBlock, fxpScalarOversizedComplex_tag* aOut, fxpDataTypeProp const* aOutType,
    fxpScalarOversizedComplex_tag aFirst, fxpDataTypeProp const* aFirstType, fxpScalarOversizedComplex_tag aSecond,
    fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow, std::vector<double>* aValues)
{
    LoggedSteps step(aBlock, *aOutType, aValues);
    const fxpOperationChoices choices = {fxpModeRounding(aRounding), fxpModeOverflow(aOverflow), 0};
    return Multiplier(aBlock, *aOutType, *aFirstType, *aSecondType, choices)
        .multiplyComplex(step, *aOut, aFirst, aSecond);
}
