/*
 * Multiplies arrays in several shapes: element by element, as matrices, as a dot product, as
 * squared magnitudes, and as running products along a dimension. The same scalar core serves them,
 * rounding every partial product and sum into the output's type before the next step uses it, so
 * the order of operations affects the result. Each step passes through a LoggedSteps object, which
 * ends the chain at the first failure and supplies the diagnostic to return. Where a fast road
 * exists it is tried first, with the slow per-element function as its fallback.
 */
#include <ktvarnex/fx1/fxp_util/arrays/productArrays.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/arrays/collapse.h"
#include "fx1/fxp_util/loops/laneArithmetic.h"
#include "fx1/fxp_util/scalar/LazyProduct.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include <algorithm>
#include <optional>

namespace {

using Complex = fxpScalarOversizedComplex_tag;

/// Forms products and their sums in the output's type. Each plan is prepared at its first use, so an empty array
/// reports nothing about its types.
class Multiplier {
public:
    // Keeps references to the three types, so they must outlive the object; rounding and overflow
    // are copied.
    Multiplier(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aFirstType,
               fxpDataTypeProp const& aSecondType, fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOutType(aOutType), fFirstType(aFirstType), fSecondType(aSecondType),
          fRounding(int(aChoices.rounding)), fOverflow(int(aChoices.overflow))
    {
    }
    explicit Multiplier(BinaryOperands const& aOperands)
        : Multiplier(aOperands.block, *aOperands.outArray.dataType, *aOperands.firstArray.dataType,
                     *aOperands.secondArray.dataType, aOperands.choices)
    {
    }
    tssvDiagnosticImpl* multiply(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                                 fxpScalarOversized const& aSecond)
    {
        return fProduct.apply(fBlock, aOut, fOutType, aFirst, fFirstType, aSecond, fSecondType, fRounding, fOverflow);
    }
    // Both values must already be in the output's type, as the plan is prepared for that type on
    // either side. The total is updated in place.
    tssvDiagnosticImpl* add(fxpScalarOversized& aTotal, fxpScalarOversized const& aPart, bool aIsSubtracted = false)
    {
        // The plan counts as present even after a failed preparation, so callers must stop at the
        // first diagnostic, as the step chains here do.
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
    // Computes (a + bi)(c + di) as (ac - bd) + (ad + bc)i; (1 + 2i)(3 + 4i) gives -5 + 10i. Each
    // product is fitted to the output before it is combined: with a saturating signed 8-bit
    // output, ac = 200 and bd = 100 give 127 - 100 = 27, not 100. aOut must not be one of the
    // factors, because its real part is written before the factors' real parts are read for the
    // last time.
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
    LazyProduct fProduct;
    std::optional<SumPlan> fSum;
};

// Fails only for a real output with a complex input. The reverse, a complex output of real inputs,
// is allowed and gets a quantized zero as its imaginary part where the output is overwritten.
ArrayCheck complexityCheck(BinaryOperands const& aOperands)
{
    return {aOperands.outArray.isComplex == 0 && aOperands.isAnyInputComplex(), "_outputbecomplexifeitherinputcomplex"};
}

/// Quantizes the imaginary part 0 if the output is complex and both inputs are real. Returns false if the client stops
/// the operation.
bool quantizeImaginaryZero(BinaryOperands const& aOperands, LoggedSteps& aStep, fxpScalarOversized& aZero)
{
    return aOperands.outArray.isComplex == 0 || aOperands.isAnyInputComplex() ||
           aStep.quantizeZero(aZero, *aOperands.outArray.dataType, aOperands.choices);
}

/// Multiplies elements, real or complex. Products of two complex ones are logged in the output's own type.
class ElementMultiplier : public Multiplier {
public:
    // aValues is passed on to the LoggedSteps object; null means that the caller wants no list of
    // values.
    explicit ElementMultiplier(BinaryOperands const& aOperands, std::vector<double>* aValues = nullptr)
        : Multiplier(aOperands), fIsFirstComplex(aOperands.firstArray.isComplex != 0),
          fIsSecondComplex(aOperands.secondArray.isComplex != 0),
          fStep(aOperands.block,
                fIsFirstComplex && fIsSecondComplex ? *aOperands.outArray.dataType
                                                    : *aOperands.outArray.loggingDataType,
                aValues)
    {
    }
    tssvDiagnosticImpl* operator()(Complex& aOut, Complex const& aFirst, Complex const& aSecond)
    {
        // With one complex factor, a single product per part is enough, so just one of the two
        // imaginary lines below runs. With two real factors aOut.fImag is left alone, which lets a
        // zero preset by the caller survive.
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

// Serves both plain and accumulating multiplication. Accumulating reads each output element, adds
// the product and stores the sum; it is refused for an output with a nonzero bias.
tssvDiagnosticImpl* multiplyElements(char const* aName, bool aAccumulates, BinaryOperands const& aOperands)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    fxpDataTypeProp const& type = *outArray.dataType;
    const std::uint64_t count = outArray.numElements;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(block, aName,
                           {{aAccumulates && type.bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            {differsInSize(firstArray, count) || differsInSize(secondArray, count),
                             "_nonscalarinputsbethesamesizeastheoutput"},
                            complexityCheck(aOperands)});
    if (diagnostic != nullptr || holdsError(block)) return diagnostic;

    LoggedSteps step(block, *outArray.loggingDataType);
    ElementMultiplier multiply(aOperands);
    Complex product = {};
    // The zero stays in product.fImag for the whole array, because real factors never write it.
    // Accumulation doesn't need it, as it then leaves the output's imaginary parts untouched.
    if (!aAccumulates && !quantizeImaginaryZero(aOperands, step, product.fImag)) return step.diagnostic();

    // Returns false without storing anything when the addition fails, so the part keeps its former
    // value.
    const auto accumulate = [&](char* aPart, fxpScalarOversized const& aProduct) {
        fxpScalarOversized total = readFat(aPart, type);
        if (!step(multiply.add(total, aProduct), total)) return false;
        fhpReformatFat2Thin(aPart, &total, &type);
        return true;
    };
    const bool accumulatesImaginary = outArray.isComplex != 0 && aOperands.isAnyInputComplex();
    ElementReader first(aOperands.first, firstArray), second(aOperands.second, secondArray);
    const auto multiplyElement = [&](std::uint64_t aIndex) {
        first.moveTo(aIndex);
        second.moveTo(aIndex);
        // The multiplier has already logged its partial results through its own step object, so
        // this one receives just the diagnostic.
        if (!step(multiply(product, first.value(), second.value()))) return step.diagnostic();
        char* const element = outputAddress(aOperands.out, outArray, aIndex);
        if (!aAccumulates)
            writeElement(element, outArray, product);
        else if (accumulate(element, product.fReal) && accumulatesImaginary)
            accumulate(element + outArray.elementSize, product.fImag);
        return step.diagnostic();
    };
    if (const FastOutcome outcome = multiplyFast(aOperands, aAccumulates, multiplyElement)) return *outcome;
    return forEachElement(block, count, multiplyElement);
}

/// Computes conj(first) * second, one term of a dot product. After each step it logs the term's current real or
/// imaginary part, not the partial product.
bool multiplyConjugated(BinaryOperands const& aOperands, LoggedSteps& aStep, Multiplier& aMultiplier, Complex& aOut,
                        Complex const& aFirst, Complex const& aSecond)
{
    const bool isFirstComplex = aOperands.firstArray.isComplex != 0;
    const bool isSecondComplex = aOperands.secondArray.isComplex != 0;
    auto& [real, imaginary] = aOut;
    fxpScalarOversized part = {};
    // With first = a + bi and second = c + di, this gives (ac + bd) + (ad - bc)i: for 1 + 2i and 3
    // + 4i, 11 - 2i. If only the first factor is complex, there is no ad, so the imaginary part
    // starts from a quantized zero before bc is subtracted. If both are real, it is not written at
    // all.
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

/// Adds the matrix product to the output if `aAccumulates` is set. Otherwise it overwrites the output, in the logging
/// type unless `aStoresDirectly` is set.
tssvDiagnosticImpl* multiplyMatrices(char const* aName, bool aAccumulates, bool aStoresDirectly,
                                     BinaryOperands const& aOperands)
{
    fxpBlockProperties* const block = aOperands.block;
    void* const out = aOperands.out;
    void const *const first = aOperands.first, *const second = aOperands.second;
    fxpArrayProp_tag const &y = aOperands.outArray, &u1 = aOperands.firstArray, &u2 = aOperands.secondArray;
    fxpOperationChoices const& choices = aOperands.choices;
    fxpDataTypeProp const &type = *y.dataType, &loggingType = *y.loggingDataType;
    // A 2x3 matrix times a 3x4 matrix needs a 2x4 output.
    const bool disagrees = u1.numRows != y.numRows || u2.numColumns != y.numColumns || u1.numColumns != u2.numRows;
    const bool isDiscontiguous = u1.isDiscontiguous != 0 || u2.isDiscontiguous != 0;
    tssvDiagnosticImpl* const diagnostic =
        reportFailedChecks(block, aName,
                           {{aAccumulates && type.bias != 0.0, "_notyetconfiguredhandleoutputsnonzerobias"},
                            {disagrees, "_dimensionsdonotagree"},
                            complexityCheck(aOperands),
                            {isDiscontiguous, "_inputsarenotallowedbediscontiguous"}});
    // These two conditions are tested again because the checks may have produced neither a
    // diagnostic nor a block error. The index arithmetic below relies on matching dimensions and
    // on inputs that lie in one piece.
    if (diagnostic != nullptr || holdsError(block) || disagrees || isDiscontiguous) return diagnostic;

    std::vector<double> products;
    ElementMultiplier multiply(aOperands, aAccumulates ? nullptr : &products);
    LoggedSteps step(block, loggingType);
    Complex zero = {}, product = {};
    // The starting zero is quantized to nearest with saturation, whatever the caller's choices
    // are. It is done once and then copied to the imaginary part.
    if (!aAccumulates && !step.quantizeZero(zero.fReal, type, {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2}))
        return step.diagnostic();
    zero.fImag = zero.fReal;

    // The sums are formed in the output's data type; this turns a finished one into the logging
    // type just before it is stored.
    const auto castForLog = [&](fxpScalarOversized& aPart) {
        return step(fhpFsoConvertFat2Fat(block, &aPart, &loggingType, aPart, &type, int(choices.rounding),
                                         int(choices.overflow)));
    };
    // A copy of the output's description whose data type may be swapped, so that writeElement
    // stores in the logging type. Element addresses still come from y.
    fxpArrayProp_tag stored = y;
    if (!aStoresDirectly) stored.dataType = &loggingType;
    const auto multiplyElement = [&](std::uint64_t aIndex) {
        // Outputs are visited row by row but stored column by column. In a 2x3 output, index 4 is
        // row 1, column 1, and lies at 1 + 1 * 2 = 3.
        const std::uint64_t row = aIndex / y.numColumns, column = aIndex % y.numColumns;
        char* const element = outputAddress(out, y, row + column * y.numRows);
        Complex total = aAccumulates ? readElement(element, y) : zero;
        // Runs along a row of the first matrix and down a column of the second. With an inner
        // dimension of 0 the loop is skipped and the starting total is stored.
        for (std::uint64_t k = 0; k < u2.numRows; ++k) {
            const Complex left = readElement(elementAddress(first, u1, row + k * u1.numRows), u1);
            const Complex right = readElement(elementAddress(second, u2, k + column * u2.numRows), u2);
            if (!step(multiply(product, left, right)) || !step(multiply.add(total.fReal, product.fReal), total.fReal) ||
                (aOperands.isAnyInputComplex() && !step(multiply.add(total.fImag, product.fImag), total.fImag)))
                return step.diagnostic();
        }
        // A failed cast skips the write, so the element never receives a half-converted total.
        if (aStoresDirectly || (castForLog(total.fReal) && (y.isComplex == 0 || castForLog(total.fImag))))
            writeElement(element, stored, total);
        return step.diagnostic();
    };
    FastOutcome outcome;
    // The fast road is tried only when the sums are stored in the type in which they are computed,
    // so that no final cast is due.
    if (sameType(type, *stored.dataType))
        outcome = multiplyMatricesFast(aOperands, aAccumulates ? nullptr : &products, multiplyElement);
    if (!outcome) outcome = forEachElement(block, y.numRows * y.numColumns, multiplyElement);
    // The collected products are dispatched once, after the whole matrix has succeeded.
    // Accumulation collects none.
    if (!aAccumulates && *outcome == nullptr && !holdsError(block))
        instrumentationDispatcher(block, products, &loggingType, logsValues(block));
    return *outcome;
}

/// Multiplies runs of elements, each from its first to its last. Every product is rounded into the output's type before
/// the next factor comes.
class Chain {
public:
    // Two multipliers are needed because the left factor changes its type: it is an input element
    // in the first product and a result in the output's type afterwards. The arrays and choices
    // are held by reference and must outlive the chain.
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
        tssvDiagnosticImpl* const diagnostic =
            reportFailedChecks(fBlock, "fxpMultiplyCollapse", {checkRoomForImaginary(fOut, fInArray)});
        // The check is made for each run, so if there are no runs nothing is reported.
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;

        LoggedSteps step(fBlock, *fOut.loggingDataType), complexStep(fBlock, *fOut.dataType);
        Complex total = {};
        if (fOut.isComplex != 0 && !isComplex && !step.quantizeZero(total.fImag, *fOut.dataType, fChoices))
            return step.diagnostic();
        for (std::uint64_t index = 0; index < aRun.size(); ++index) {
            // The total is copied because multiplyComplex writes its result while it still reads
            // the factors.
            const Complex factor = readElement(elementAddress(fIn, fInArray, aRun[index]), fInArray), former = total;
            // In a run a, b, c, index 0 just takes over a, still in the input's type; index 1
            // forms a * b with fFirstProduct, and index 2 multiplies that by c with fNextProduct.
            // The order counts: in saturating signed 8 bits, 50 * 4 * -1 gives 127 and then -127,
            // but 50 * -1 * 4 gives -128.
            Multiplier& product = index == 1 ? fFirstProduct : fNextProduct;
            if (index == 0) {
                total.fReal = factor.fReal;
                if (isComplex) total.fImag = factor.fImag;
            } else if (!step(isComplex ? product.multiplyComplex(complexStep, total, former, factor)
                                       : product.multiply(total.fReal, former.fReal, factor.fReal))) {
                return step.diagnostic();
            }
        }
        // A lone factor has passed through no product and is still in the input's type, so it
        // needs a cast. Longer runs already end in the output's type.
        if (aRun.size() == 1 && (!step(castFactor(total.fReal)) || (isComplex && !step(castFactor(total.fImag)))))
            return step.diagnostic();
        // An output without elements offers no storage to write to.
        if (fOut.numElements != 0) writeElement(aElement, fOut, total);
        return nullptr;
    }

private:
    /// Casts the only factor of a run into the output's type.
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
    Multiplier fFirstProduct, fNextProduct; ///< element * element, and product * element
};

} // namespace

tssvDiagnosticImpl* fxpMultiply(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    return multiplyElements("fxpMultiply", false,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}
// The output is read as well as written, so it must hold valid values beforehand.
tssvDiagnosticImpl* fxpMultiplyAccum(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                     fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    return multiplyElements("fxpMultiplyAccum", true,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}

// Sums conj(first) * second over all pairs into a single output element. Inputs must have equal
// sizes unless one is a scalar, which is then paired with each element of the other.
tssvDiagnosticImpl* fxpDotProduct(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aFirst, fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                  fxpArrayProp_tag const* aSecondArray, fxpOperationChoices const* aChoices)
{
    const BinaryOperands operands = {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices};
    const std::uint64_t firstCount = aFirstArray->numElements, secondCount = aSecondArray->numElements;
    tssvDiagnosticImpl* const diagnostic = reportFailedChecks(
        aBlock, "fxpDotProduct",
        {{aOutArray->numElements != 1, "_outputbescalar"},
         {firstCount != 1 && secondCount != 1 && firstCount != secondCount, "_nonscalarinputsbethesamesize"},
         complexityCheck(operands)});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    LoggedSteps step(aBlock, *aOutArray->loggingDataType);
    Multiplier multiplier(operands);
    Complex total = {}, term = {};
    // Real inputs never write the imaginary total, so this zero is what a complex output finally
    // gets.
    if (!quantizeImaginaryZero(operands, step, total.fImag)) return step.diagnostic();

    const auto addTerms = [&](std::uint64_t /*the index of the only output*/) {
        // The readers are created inside the function so that each call starts again at the first
        // pair, also when the fast road makes the call.
        ElementReader first(aFirst, *aFirstArray), second(aSecond, *aSecondArray);
        for (std::uint64_t index = 0; index < std::max(firstCount, secondCount); ++index) {
            first.next();
            second.next();
            if (!multiplyConjugated(operands, step, multiplier, term, first.value(), second.value()))
                return step.diagnostic();
            // The first term is taken over rather than added to zero, so it goes through no extra
            // sum and n terms need n - 1 additions.
            if (index == 0) {
                total.fReal = term.fReal;
                if (operands.isAnyInputComplex()) total.fImag = term.fImag;
            } else if (!step(multiplier.add(total.fReal, term.fReal), total.fReal) ||
                       (operands.isAnyInputComplex() && !step(multiplier.add(total.fImag, term.fImag), total.fImag))) {
                return step.diagnostic();
            }
        }
        if (aOutArray->numElements != 0) writeElement(static_cast<char*>(aOut), *aOutArray, total);
        return step.diagnostic();
    };
    if (const FastOutcome outcome = dotProductFast(operands, addTerms)) return *outcome;
    return addTerms(0);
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

    // The squares and their sum are logged in the output's own type, while the zero is logged in
    // the logging type.
    LoggedSteps step(aBlock, type), zeroStep(aBlock, *aOutArray->loggingDataType);
    Multiplier multiplier(aBlock, type, inType, inType, *aChoices);
    Complex square = {};
    if (aOutArray->isComplex != 0 && !zeroStep.quantizeZero(square.fImag, type, *aChoices))
        return zeroStep.diagnostic();
    ElementReader reader(aIn, *aInArray);
    const auto squareElement = [&](std::uint64_t aIndex) {
        reader.moveTo(aIndex);
        fxpScalarOversized part;
        if (step(multiplier.multiply(square.fReal, reader.real, reader.real), square.fReal) &&
            (aInArray->isComplex == 0 || (step(multiplier.multiply(part, reader.imaginary, reader.imaginary), part) &&
                                          step(multiplier.add(square.fReal, part), square.fReal))))
            writeElement(outputAddress(aOut, *aOutArray, aIndex), *aOutArray, square);
        return step.diagnostic();
    };
    if (const FastOutcome outcome =
            squareMagnitudesFast({aBlock, aOut, *aOutArray, aIn, *aInArray, *aChoices}, squareElement))
        return *outcome;
    return forEachElement(aBlock, aOutArray->numElements, squareElement);
}

// Runs of a single element need no product, so they are handed to fxpConvert. The test against
// numDimensions must stay before the lookup in dimensions, which it guards.
tssvDiagnosticImpl* fxpMultiplyCollapse(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                        void const* aIn, fxpArrayProp_tag const* aInArray, int aDimension,
                                        fxpOperationChoices const* aChoices)
{
    // A dimension beyond the array's last one has length 1.
    if (aInArray->width == 1 ||
        (aDimension >= 0 && (aDimension >= aInArray->numDimensions || aInArray->dimensions[aDimension] == 1)))
        return fxpConvert(aBlock, aOut, aOutArray, aIn, aInArray, aChoices);
    Chain chain(aBlock, *aOutArray, aIn, *aInArray, *aChoices);
    // For a 2x3x4 input and dimension 1, collapse forms 2 * 4 = 8 runs of 3 factors spaced 2
    // apart; output 3 multiplies the elements 7, 9 and 11.
    return collapse(aBlock, aOut, *aOutArray, *aInArray, aDimension,
                    [&](char* aElement, CollapseRun const& aRun) { return chain(aElement, aRun); });
}

// Multiplies one run that begins at the input's first element: spacing 2 and count 3 take the
// elements 0, 2 and 4. One output element is written, at aOut.
tssvDiagnosticImpl* fxpMultiplyCollapseHelper(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                              void const* aIn, fxpArrayProp_tag const* aInArray, unsigned long aSpacing,
                                              unsigned long aCount, fxpOperationChoices const* aChoices)
{
    // Row-major order makes sense only if the run covers the whole array. It matters because the
    // intermediate rounding makes the product depend on the order of its factors.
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
    // Stores directly, since the total was read from the output in its data type and has to go
    // back in that same type.
    return multiplyMatrices("fxpMultiplyMatrixAccum", true, true,
                            {aBlock, aOut, *aOutArray, aFirst, *aFirstArray, aSecond, *aSecondArray, *aChoices});
}

// Multiplies two complex scalars and logs each step in the output's type. The factors come in by
// value, so aOut may point to the caller's own factor without disturbing the reads in
// multiplyComplex.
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
