/*
 * Compares converted values with their references and says for each element whether the error is
 * tolerated or is an overflow, an underflow or a loss of precision. The factory holds the
 * tolerances and copies them into each diagnostic object it makes. That object reads the caller's
 * two buffers through ScalarBuffer, picks the scalar for an index or for subscripts, and passes
 * both sides to diagnoseConversionElement(). The buffers aren't copied, so they must outlive the
 * object.
 */
#include <ktvarnex/mpr/conversionDiagnostic/ConversionDiagnosticFactory.h>

#include "mpr/numericError/NumericErrorToleranceCheck.h"
#include "mpr/numericError/measuredType.h"
#include "ownNames.h"
#include "type_basic/subscripts.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <stdexcept>
#include <utility>

namespace {

using Status = ConversionDiagnosticStatus;

/// Whether a value that misses its tolerances counts as an overflow.
bool hasOverflowed(mpr::Element const& aValue, mpr::Element const& aReference,
                   mpr::NumericErrorCalculator const& aCalculator)
{
    // For fixed point, an error of one bit or more in the positive direction counts as an
    // overflow. In the negative direction it must go beyond one bit: a comparison that comes out
    // equal isn't enough.
    if (isFixedPoint(aValue.type))
        return aCalculator.getErrorSign() > 0 ? aCalculator.compareErrorWithBitTolerance(1.0) >= 0
                                              : aCalculator.compareErrorWithBitTolerance(-1.0) == -1;
    if (isDoubleOrScaledDouble(aValue.type)) return !mpr::isFinite(aValue);
    // Only an infinite value counts here, not a NaN, and only if the reference was finite.
    // Fixed-point and boolean references need no such test.
    return isSingleMode(aValue.type) && std::isinf(aCalculator.getValue()) &&
           (isFixedPointOrBoolean(aReference.type) || mpr::isFinite(aReference));
}

ConversionDiagnosticResult diagnoseConversionElement(NumericErrorToleranceCheck const& aTolerances,
                                                     mpr::Element const& aValue, mpr::Element const& aReference)
{
    const mpr::NumericErrorCalculator calculator(aValue, aReference);
    const double error = calculator.getError();
    // Two NaNs agree, whatever the tolerances say about their error.
    if (aTolerances.checkTolerances(calculator, ToleranceSide::Within) ||
        (mpr::isNaN(aValue) && mpr::isNaN(aReference)))
        return {error, Status::WithinTolerance};
    // The overflow test must come before the test for zero: a fixed-point value that wrapped
    // around to zero would otherwise be reported as an underflow.
    if (hasOverflowed(aValue, aReference, calculator)) return {error, Status::Overflow};
    // A zero that gets this far has missed its tolerances, so the reference was lost altogether;
    // any other value is merely inexact.
    return {error, mpr::compareAsMeant(aValue, 0.0) == 0 ? Status::Underflow : Status::PrecisionLoss};
}

/// A caller's buffer as a row of scalars; a complex element is two of them.
class ScalarBuffer {
public:
    ScalarBuffer(void const* aData, fxpDataTypeProp const& aType)
        : fData(static_cast<std::byte const*>(aData)), fType(mpr::measuredType(aType)),
          fSize(fxpDataTypeProp_GetSize(&fType))
    {
    }
    mpr::Element operator[](std::size_t aIndex) const
    {
        // A null buffer gives elements with a null pointer instead of an offset from null, which
        // would be undefined.
        return {fData == nullptr ? nullptr : fData + aIndex * fSize, fType};
    }

private:
    std::byte const* fData;
    // Must stay declared before fSize, which is computed from it in the constructor.
    fxpDataTypeProp fType;
    std::size_t fSize;
};

class ConversionDiagnostic final : public ConversionDiagnosticInterface {
public:
    ConversionDiagnostic(ScalarBuffer const& aValues, ScalarBuffer const& aReferences, std::vector<unsigned long> aDims,
                         bool aIsComplex, NumericErrorToleranceCheck const& aTolerances)
        : fValues(aValues), fReferences(aReferences), fDims(std::move(aDims)), fCount(getElementCountFromDims(fDims)),
          fIsComplex(aIsComplex), fTolerances(aTolerances)
    {
    }

    ConversionDiagnosticResult diagnoseElementAtIndex(unsigned long aIndex, bool aRealPart) const override
    {
        // A real array has no imaginary part and so no error there. This comes before the range
        // check, so even an index outside the array gets this answer.
        if (!aRealPart && !fIsComplex) return kNoError;
        if (aIndex >= fCount) throw std::out_of_range("the index lies outside the diagnosed array");
        // Real and imaginary parts alternate: element 3 of a complex array has its real part at
        // scalar 6 and its imaginary part at 7. The same position is used in both buffers, so they
        // must have the same layout.
        const std::size_t scalar = fIsComplex ? 2 * aIndex + (aRealPart ? 0 : 1) : aIndex;
        return diagnoseConversionElement(fTolerances, fValues[scalar], fReferences[scalar]);
    }

    ConversionDiagnosticResult diagnoseElementAtSubscripts(std::vector<unsigned long> const& aSubscripts,
                                                           bool aRealPart) const override
    {
        if (!aRealPart && !fIsComplex) return kNoError;
        // Each dimension must be greater than its subscript: with dimensions 2 and 3, subscripts 1
        // and 2 pass, while 2 and 0 throw. The sizes are compared first because std::equal() reads
        // as many subscripts as there are dimensions.
        if (aSubscripts.size() < fDims.size() ||
            !std::equal(fDims.begin(), fDims.end(), aSubscripts.begin(), std::greater()))
            throw std::out_of_range("the subscripts name no element of the diagnosed array");
        return diagnoseElementAtIndex(getLinearIndexFromSubscripts(fDims, aSubscripts), aRealPart);
    }

private:
    static constexpr ConversionDiagnosticResult kNoError = {0.0, Status::WithinTolerance};

    ScalarBuffer fValues, fReferences;
    // Must stay declared before fCount: the constructor moves the argument into this member and
    // then counts the elements from it.
    std::vector<unsigned long> fDims;
    unsigned long fCount;
    bool fIsComplex;
    NumericErrorToleranceCheck fTolerances;
};

} // namespace

ConversionDiagnosticFactory::ConversionDiagnosticFactory(ktboost::optional<double> aAbsoluteTolerance,
                                                         ktboost::optional<double> aRelativeTolerance,
                                                         ktboost::optional<double> aErrorInBitTolerance)
    : fAbsoluteTolerance(aAbsoluteTolerance), fRelativeTolerance(aRelativeTolerance),
      fErrorInBitTolerance(aErrorInBitTolerance)
{
}

// The dimensions and the complex flag apply to both buffers; only the data types may differ. The
// object keeps its own copy of the dimensions and tolerances, so it doesn't depend on the factory
// afterwards.
std::unique_ptr<ConversionDiagnosticInterface>
ConversionDiagnosticFactory::getConversionDiagnosticObj(void const* aValues, fxpDataTypeProp const& aValueType,
                                                        void const* aReferences, fxpDataTypeProp const& aReferenceType,
                                                        std::vector<unsigned long> const& aDims, bool aIsComplex) const
{
    return std::make_unique<ConversionDiagnostic>(
        ScalarBuffer(aValues, aValueType), ScalarBuffer(aReferences, aReferenceType), aDims, aIsComplex,
        NumericErrorToleranceCheck{fAbsoluteTolerance, fRelativeTolerance, fErrorInBitTolerance});
}

std::unique_ptr<ConversionDiagnosticInterface>
ConversionDiagnosticFactory::getConversionDiagnosticObj(void const* aValues, fxpDataTypeProp const& aValueType,
                                                        void const* aReferences, fxpDataTypeProp const& aReferenceType,
                                                        unsigned long aCount, bool aIsComplex) const
{
    // The braces make a vector of one element that holds the count; parentheses would make a
    // vector of that length. The array is thus diagnosed as having a single dimension.
    return getConversionDiagnosticObj(aValues, aValueType, aReferences, aReferenceType, std::vector{aCount},
                                      aIsComplex);
}
