// Sums, products, quotients and comparisons of numbers, for the current elements and for whole arrays.

#include <ktvarnex/number/Number.h>

#include "mpr/exact/ExactValue.h"
#include "number/numberSteps.h"
#include "number/pairsOnLanes.h"
#include "ownNames.h"

#include <algorithm>
#include <functional>
#include <stdexcept>
#include <utility>

namespace VARNEX {

using namespace numberSteps;

namespace {

/// Unlike `mpr::getFullPrecisionSumType`, this doesn't widen an unsigned operand that meets a signed one.
fxpDataTypeProp plusTypeOf(fxpDataTypeProp const& aLeft, fxpDataTypeProp const& aRight)
{
    const auto topOf = [](fxpDataTypeProp const& aType) {
        return std::int64_t{aType.wordLength} + aType.fixedExponent;
    };
    const int exponent = std::min(aLeft.fixedExponent, aRight.fixedExponent);
    const std::int64_t length = std::max(topOf(aLeft), topOf(aRight)) - exponent + 1;
    if (!std::in_range<int>(length)) throw std::length_error("no data type is long enough for the sum");
    return makeFixedPoint(isSigned(aLeft) || isSigned(aRight), int(length), exponent);
}

fxpDataTypeProp timesTypeOf(Number const& aLeft, Number const& aRight)
{
    return mpr::getFullPrecisionProductType(aLeft.getDataType(), aRight.getDataType());
}

bool anyComplex(Number const& aLeft, Number const& aRight) { return aLeft.isComplex() || aRight.isComplex(); }
bool bothComplex(Number const& aLeft, Number const& aRight) { return aLeft.isComplex() && aRight.isComplex(); }

/// Forms complex products from four real ones. Its temporaries are reused for all elements of an array.
class ComplexProduct {
public:
    ComplexProduct(Number const& aResult, Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType)
        : fLeft(aLeft), fRight(aRight), fProduct(zeroScalar(aLeft, aType, false)),
          fSum(zeroScalar(aResult, aResult.getDataType(), aResult.isComplex())),
          fSumReal(fSum.getSIArray(), fSum.getDataType(), fSum.getFxpClient(), 1, fSum.getRoundMode(),
                   fSum.getOverflowMode(), false)
    {
    }

    /// Multiplies the current elements of the operands. `aResult` stays unchanged if the client throws.
    void storeIn(Number& aResult)
    {
        fLeft.load();
        fRight.load();
        fSumReal = product(fLeft.fReal, fRight.fReal);
        fSumReal -= product(fLeft.fImag, fRight.fImag);
        fSum.imagEquals(product(fLeft.fReal, fRight.fImag));
        fSum.imagPlusEquals(product(fLeft.fImag, fRight.fReal));
        aResult = fSum;
    }

private:
    struct Parts {
        explicit Parts(Number const& aWhole)
            : fWhole(aWhole), fReal(zeroScalar(aWhole, aWhole.getDataType(), false)), fImag(fReal)
        {
            // Products ignore biases, so the imaginary 0 of a real number must be stored integer 0.
            if (aWhole.isReal() && aWhole.isFixed()) fImag.setBias(0.0);
        }
        void load()
        {
            fReal = fWhole;
            fImag.getBody()->imag(fWhole.getBody());
        }

        Number const& fWhole;
        Number fReal, fImag;
    };

    Number const& product(Number const& aLeft, Number const& aRight)
    {
        fProduct.isProductOf(aLeft, aRight);
        return fProduct;
    }

    Parts fLeft, fRight;
    Number fProduct, fSum;
    Number fSumReal; ///< the real part of `fSum`; a real number assigned to that would also set its imaginary part
};

/// Multiplies operands of which at most one is complex. That one is passed first, because `isProductOf` ignores the
/// imaginary part of its second operand.
void storeProductWithReal(Number& aResult, Number const& aLeft, Number const& aRight)
{
    aRight.isComplex() ? aResult.isProductOf(aRight, aLeft) : aResult.isProductOf(aLeft, aRight);
}

void storeSum(Number& aResult, Number const& aLeft, Number const& aRight, fxpSign aSign)
{
    // Under a bias, the imaginary 0 of a real operand isn't stored integer 0, so adding to it would move the sum.
    if (aSign == FXP_SIGN_PLUS && aLeft.isReal() && aRight.isComplex() && aResult.getBias() != 0.0)
        return storeSum(aResult, aRight, aLeft, aSign);
    aResult = aLeft;
    aSign == FXP_SIGN_PLUS ? aResult += aRight : aResult -= aRight;
}

/// Casts the result of an operator into the output type of its left operand, if that has one.
Number inOutputType(Number aResult, Number const& aLeft)
{
    fxpDataTypeProp const* const type = aLeft.getDataTypeForBinaryOpOutput();
    if (type == nullptr || sameType(*type, aResult.getDataType())) return aResult;
    return {aResult, *type, aLeft.getRoundMode(), aLeft.getOverflowMode()};
}

Number scalarSum(Number const& aLeft, Number const& aRight, fxpSign aSign)
{
    Number sum = zeroScalar(aLeft, *aLeft.getDataTypeForNonAssignmentOpPlus(aRight), anyComplex(aLeft, aRight));
    storeSum(sum, aLeft, aRight, aSign);
    return inOutputType(std::move(sum), aLeft);
}

/// Computes all elements of `aResult`. `aStep()` computes one from the current elements. `aOnLanes` is tried first: it
/// computes batches of elements and calls back for those that overflow, or returns false for unsuitable types.
/// Afterwards the current element is the last one in the operands, and the first one in the result.
template <class OnLanes, class Step>
void computePairs(Number& aResult, Number const& aLeft, Number const& aRight, OnLanes const& aOnLanes,
                  Step const& aStep)
{
    const unsigned long count = aResult.getNumberOfElements();
    const auto element = [&](unsigned long aIndex) {
        moveTo(aIndex, {&aResult, &aLeft, &aRight});
        aStep();
    };
    if (aOnLanes(IndexFunction(element)))
        moveTo(count - 1, {&aLeft, &aRight});
    else
        for (unsigned long index = 0; index < count; ++index) element(index);
    aResult.setIndex(0);
}

Number arraySum(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType, fxpSign aSign)
{
    Number sums = zeroArray(aLeft, pairedShape(aLeft, aRight), aType, anyComplex(aLeft, aRight));
    const auto onLanes = [&](IndexFunction aElement) { return sumOnLanes(sums, aLeft, aRight, aSign, aElement); };
    computePairs(sums, aLeft, aRight, onLanes, [&] { storeSum(sums, aLeft, aRight, aSign); });
    return sums;
}

Number atLastElement(Number aNumber)
{
    moveToLast(aNumber);
    return aNumber;
}

unsigned long comparedCount(Number const& aLeft, Number const& aRight)
{
    const unsigned long count = pairedShape(aLeft, aRight).getNumberOfElements();
    if (count == 0) throwMessage();
    return count;
}

/// `aHolds` is a comparison such as `std::less<>`.
template <class Holds> bool* comparePairs(Number const& aLeft, Number const& aRight, bool* aOut, Holds aHolds)
{
    const unsigned long count = comparedCount(aLeft, aRight);
    const Relation relation = {aHolds(0, 1), aHolds(0, 0), aHolds(1, 0)};
    const KeptIndex keptLeft(aLeft), keptRight(aRight);
    return filled(aOut, count, [&](bool* aFlags) {
        if (compareOnLanes(*aLeft.getBody(), *aRight.getBody(), relation, aFlags, count)) return;
        walk(count, {&aLeft, &aRight}, [&](unsigned long aIndex) { aFlags[aIndex] = aHolds(aLeft, aRight); });
    });
}

} // namespace

// Operation types

void Number::setFullPrecisionTypeForNonAssignmentOpPlus(Number const& aOther) const
{
    fPlus = {plusTypeOf(getDataType(), aOther.getDataType()), false};
}

void Number::setFullPrecisionTypeForNonAssignmentOpTimes(Number const& aOther) const
{
    fTimes = {timesTypeOf(*this, aOther), false};
}

fxpDataTypeProp const* Number::getDataTypeForNonAssignmentOpPlus(Number const& aOther) const
{
    if (!fPlus.fIsUserSpecified) setFullPrecisionTypeForNonAssignmentOpPlus(aOther);
    return fPlus.get();
}

fxpDataTypeProp const* Number::getDataTypeForNonAssignmentOpTimes(Number const& aOther) const
{
    if (!fTimes.fIsUserSpecified) setFullPrecisionTypeForNonAssignmentOpTimes(aOther);
    return fTimes.get();
}

// Current elements

Number Number::operator+(Number const& aOther) const { return scalarSum(*this, aOther, FXP_SIGN_PLUS); }
Number Number::operator-(Number const& aOther) const { return scalarSum(*this, aOther, FXP_SIGN_MINUS); }

Number Number::operator*(Number const& aOther) const
{
    const fxpDataTypeProp productType = *getDataTypeForNonAssignmentOpTimes(aOther);
    if (!bothComplex(*this, aOther)) {
        Number product = zeroScalar(*this, productType, anyComplex(*this, aOther));
        storeProductWithReal(product, *this, aOther);
        return inOutputType(std::move(product), *this);
    }
    Number sum = zeroScalar(*this, fPlus.fIsUserSpecified ? *fPlus.get() : plusTypeOf(productType, productType), true);
    sum.isComplexProductOf(*this, aOther, productType);
    return inOutputType(std::move(sum), *this);
}

Number& Number::operator+=(Number const& aOther)
{
    fBody->plusEquals(aOther.getBody());
    return *this;
}

Number& Number::operator-=(Number const& aOther)
{
    fBody->minusEquals(aOther.getBody());
    return *this;
}

Number& Number::operator*=(Number const& aOther)
{
    fBody->timesEquals(aOther.getBody());
    return *this;
}

void Number::isProductOf(Number const& aLeft, Number const& aRight)
{
    fBody->isProductOf(aLeft.getBody(), aRight.getBody());
}

void Number::isQuotientOf(Number const& aLeft, Number const& aRight)
{
    fBody->isQuotientOf(aLeft.getBody(), aRight.getBody());
}

void Number::isComplexProductOf(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType)
{
    ComplexProduct(*this, aLeft, aRight, aProductType).storeIn(*this);
}

Number Number::divide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType)
{
    Number quotient = zeroScalar(aLeft, aType, anyComplex(aLeft, aRight), 1);
    quotient.isQuotientOf(aLeft, aRight);
    return quotient;
}

// Whole arrays: assignment and comparisons

void Number::arrayEquals(Number& aDestination, Number const& aSource)
{
    if (aDestination.isEmpty() || (!aSource.isScalar() && !aDestination.isSameSize(aSource)))
        throwMessage("IndexAssignElementCountMismatch");
    aDestination.fBody->arrayAssign(aSource.getBody(), aDestination.getNumberOfElements());
}

bool* Number::arrayIsEqual(Number const& aOther, bool* aOut) const
{
    const unsigned long count = comparedCount(*this, aOther);
    return filled(aOut, count, [&](bool* aFlags) { fBody->arrayIsEqual(aOther.getBody(), aFlags, count); });
}

bool* Number::arrayIsNotEqual(Number const& aOther, bool* aOut) const
{
    bool* const flags = arrayIsEqual(aOther, aOut);
    std::transform(flags, flags + comparedCount(*this, aOther), flags, std::logical_not());
    return flags;
}

bool* Number::arrayIsLessThan(Number const& aOther, bool* aOut) const
{
    return comparePairs(*this, aOther, aOut, std::less());
}

bool* Number::arrayIsGreaterThan(Number const& aOther, bool* aOut) const
{
    return comparePairs(*this, aOther, aOut, std::greater());
}

bool* Number::arrayIsLessThanOrEqualTo(Number const& aOther, bool* aOut) const
{
    return comparePairs(*this, aOther, aOut, std::less_equal());
}

bool* Number::arrayIsGreaterThanOrEqualTo(Number const& aOther, bool* aOut) const
{
    return comparePairs(*this, aOther, aOut, std::greater_equal());
}

// Whole arrays: arithmetic

Number Number::arrayPlus(Number const& aLeft, Number const& aRight)
{
    return arrayPlus(aLeft, aRight, plusTypeOf(aLeft.getDataType(), aRight.getDataType()));
}

Number Number::arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType)
{
    return arraySum(aLeft, aRight, aType, FXP_SIGN_PLUS);
}

Number Number::arrayPlus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                         fxpDataTypeProp const& aOutType)
{
    return atLastElement(arrayPlus(aLeft, aRight, aType).castInOrder(aOutType, anyComplex(aLeft, aRight)));
}

Number Number::arrayMinus(Number const& aLeft, Number const& aRight)
{
    return arrayMinus(aLeft, aRight, *aLeft.getDataTypeForNonAssignmentOpPlus(aRight));
}

Number Number::arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType)
{
    return arraySum(aLeft, aRight, aType, FXP_SIGN_MINUS);
}

Number Number::arrayMinus(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType,
                          fxpDataTypeProp const& aOutType)
{
    return atLastElement(arrayMinus(aLeft, aRight, aType).castInOrder(aOutType, anyComplex(aLeft, aRight)));
}

void Number::arrayPlusEquals(Number const& aOther)
{
    pairedShape(*this, aOther);
    const KeptIndex kept(*this), keptOther(aOther);
    const auto onLanes = [&](IndexFunction aElement) {
        return sumOnLanes(*this, *this, aOther, FXP_SIGN_PLUS, aElement);
    };
    computePairs(*this, *this, aOther, onLanes, [&] { *this += aOther; });
}

Number Number::arrayTimes(Number const& aLeft, Number const& aRight)
{
    return arrayTimes(aLeft, aRight, timesTypeOf(aLeft, aRight));
}

Number Number::arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType)
{
    return arrayTimes(aLeft, aRight, aProductType,
                      bothComplex(aLeft, aRight) ? plusTypeOf(aProductType, aProductType) : aProductType);
}

Number Number::arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                          fxpDataTypeProp const& aSumType)
{
    Number result = zeroArray(aLeft, pairedShape(aLeft, aRight), aSumType, anyComplex(aLeft, aRight));
    const auto onLanes = [&](IndexFunction aElement) {
        return multiplyOnLanes(result, aLeft, aRight, aProductType, aElement);
    };
    if (bothComplex(aLeft, aRight)) {
        ComplexProduct product(result, aLeft, aRight, aProductType);
        computePairs(result, aLeft, aRight, onLanes, [&] { product.storeIn(result); });
    } else if (sameType(aSumType, aProductType)) {
        computePairs(result, aLeft, aRight, onLanes, [&] { storeProductWithReal(result, aLeft, aRight); });
    } else {
        Number product = zeroScalar(aLeft, aProductType, result.isComplex());
        computePairs(result, aLeft, aRight, onLanes, [&] {
            storeProductWithReal(product, aLeft, aRight);
            result = product;
        });
    }
    return result;
}

Number Number::arrayTimes(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                          fxpDataTypeProp const& aSumType, fxpDataTypeProp const& aOutType)
{
    return arrayTimes(aLeft, aRight, aProductType, bothComplex(aLeft, aRight) ? aSumType : aProductType)
        .castInOrder(aOutType, anyComplex(aLeft, aRight));
}

Number Number::arrayDivide(Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aType)
{
    Number quotients = zeroArray(aLeft, pairedShape(aLeft, aRight), aType, aLeft.isComplex());
    walk(quotients.getNumberOfElements(), {&quotients, &aLeft, &aRight},
         [&](unsigned long) { quotients.isQuotientOf(aLeft, aRight); });
    quotients.setIndex(0);
    return quotients;
}

} // namespace VARNEX
