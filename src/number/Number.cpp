// Construction, shape, type and values of a number, and the numbers that derive from it.

#include <ktvarnex/number/Number.h>

#include "number/bodyTypes.h"
#include "number/numberSteps.h"
#include "ownNames.h"
#include "util/exactMath.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/number/NumberBodyFactory.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <iostream>
#include <stdexcept>
#include <utility>

namespace VARNEX {

using namespace numberSteps;
using NumberUtils::CopyIndexOnly;

template <class... Arguments> static std::unique_ptr<NumberBody> makeBody(Arguments&&... aArguments)
{
    std::unique_ptr<NumberBody> body(NumberBodyFactory::createNumberBody(aArguments...));
    if (!body) throw std::invalid_argument("a number is fixed point, or a real half, single, double or scaled double");
    return body;
}

Number::Number(double aValue, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
               fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow)
    : Number(&aValue, aType, aClient, 1, aRounding, aOverflow, false)
{
}

Number::Number(double aReal, double aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
               fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow)
    : Number(&aReal, &aImag, aType, aClient, 1, aRounding, aOverflow)
{
}

Number::Number(double const* aValues, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
               unsigned long aCount, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
               bool aIsComplex)
    : fBody(makeBody(aValues, aType, aClient, aCount, aRounding, aOverflow, aIsComplex))
{
}

Number::Number(double const* aReal, double const* aImag, fxpDataTypeProp const& aType, VarnexClientInterface& aClient,
               unsigned long aCount, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow)
    : fBody(makeBody(aReal, aImag, aType, aClient, aCount, aRounding, aOverflow))
{
}

Number::Number(void* aData, fxpDataTypeProp const& aType, VarnexClientInterface& aClient, unsigned long aCount,
               fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow, bool aIsComplex)
    : fBody(makeBody(aData, aType, aClient, aCount, aRounding, aOverflow, aIsComplex))
{
}

Number::Number(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
               VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
               bool aIsComplex)
{
    set(aCount, aNDims, aDims, aType, aClient, aRounding, aOverflow, aIsComplex);
}

Number::Number(Number const& aOther) : fBody(aOther.fBody ? makeBody(aOther.getBody()) : nullptr) {}

Number::Number(Number const& aOther, CopyIndexOnly aView)
    : fBody(makeBody(aOther.getBody(), aView)), fOutput(aOther.fOutput), fPlus(aOther.fPlus), fTimes(aOther.fTimes)
{
}

Number::Number(Number const& aOther, fxpDataTypeProp const& aType, fxpModeRounding const& aRounding,
               fxpModeOverflow const& aOverflow)
    : Number(aOther.getNumberOfElements(), aOther.getNDims(), aOther.getDims(), aType, aOther.getFxpClient(), aRounding,
             aOverflow, aOther.isComplex())
{
    arrayEquals(*this, aOther);
}

NumberBody* Number::createAllZeroNumberBodyWithSpecifiedType(unsigned long aCount, unsigned long aNDims,
                                                             unsigned long const* aDims, fxpDataTypeProp const& aType,
                                                             VarnexClientInterface& aClient,
                                                             fxpModeRounding const& aRounding,
                                                             fxpModeOverflow const& aOverflow, bool aIsComplex) const
{
    void* const noStorage = nullptr;
    std::unique_ptr<NumberBody> body = makeBody(noStorage, aType, aClient, aCount, aRounding, aOverflow, aIsComplex);
    body->setNumberOfElements(aCount);
    body->fillWithRealWorldZero();
    body->fShape->fExtents.assign(aDims, aDims + aNDims);
    return body.release();
}

void Number::set(unsigned long aCount, unsigned long aNDims, unsigned long const* aDims, fxpDataTypeProp const& aType,
                 VarnexClientInterface& aClient, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow,
                 bool aIsComplex)
{
    fBody.reset(createAllZeroNumberBodyWithSpecifiedType(aCount, aNDims, aDims, aType, aClient, aRounding, aOverflow,
                                                         aIsComplex));
}

// Shape

unsigned long Number::getNDims() const { return fBody->fShape->fExtents.size(); }
unsigned long const* Number::getDims() const { return fBody->fShape->fExtents.data(); }
unsigned long Number::getNumberOfRows() const { return getNDims() > 0 ? getDims()[0] : 1; }
unsigned long Number::getNumberOfColumns() const { return getNDims() > 1 ? getDims()[1] : 1; }

bool Number::isSameSize(Number const& aOther) const
{
    return getNumberOfElements() == aOther.getNumberOfElements() &&
           fBody->fShape->fExtents == aOther.fBody->fShape->fExtents;
}

void Number::setNumberOfElements(unsigned long aCount)
{
    if (aCount != getNumberOfElements()) fBody->setNumberOfElements(aCount);
}

void Number::setNDims(unsigned long aNDims)
{
    if (aNDims != getNDims()) fBody->fShape->fExtents.assign(aNDims, 1ul);
}

void Number::setDims(unsigned long const* aDims)
{
    for (unsigned long& extent : fBody->fShape->fExtents) extent = *aDims++;
}

// Values

using Getter = double (NumberBody::*)() const;

template <class Value> static Value* allValues(Number const& aNumber, Value* aOut, Getter aReal, Getter aImag)
{
    const KeptIndex kept(aNumber);
    const unsigned long count = aNumber.getNumberOfElements();
    return filled(aOut, aNumber.isComplex() ? 2 * count : count, [&](Value* aNext) {
        walk(count, {&aNumber}, [&](unsigned long) {
            *aNext++ = Value((aNumber.getBody()->*aReal)());
            if (aNumber.isComplex()) *aNext++ = Value((aNumber.getBody()->*aImag)());
        });
    });
}

double* Number::castIntoDoubles(fxpDataTypeProp const& aType, double* aOut) const
{
    const unsigned long count = getNumberOfElements() * fBody->partCount();
    const auto partsAt = [&](void* aData, fxpDataTypeProp const& aPartType) {
        return makeBody(aData, aPartType, getNullClient(), count, getRoundMode(), getOverflowMode(), false);
    };
    return filled(aOut, count, [&](double* aValues) {
        partsAt(aValues, kDoubleType)->assignElements(*partsAt(getSIArray(), aType), count, true);
    });
}

/// Returns whether casting the whole array into doubles is faster than the getters and gives the same values. The
/// values agree if the stored integer is rounded only once, and scaling it neither overflows nor underflows.
static bool suitsCastIntoDoubles(Number const& aNumber, fxpDataTypeProp const& aType)
{
    constexpr int kFarExponent = 900;
    return aNumber.getNumberOfElements() >= 64 && isFixedPoint(aType) && isBinaryPoint(aType) &&
           aType.wordLength <= 64 && aType.fixedExponent > -kFarExponent && aType.fixedExponent < kFarExponent;
}

double* Number::getAllRWDoubleValues(double* aOut) const
{
    if (suitsCastIntoDoubles(*this, getDataType())) return castIntoDoubles(getDataType(), aOut);
    return allValues(*this, aOut, &NumberBody::getRWDoubleValue, &NumberBody::getImagRWDoubleValue);
}

float* Number::getAllRWSingleValues(float* aOut) const
{
    return allValues(*this, aOut, &NumberBody::getRWDoubleValue, &NumberBody::getImagRWDoubleValue);
}

double* Number::getAllSIDoubleValues(double* aOut) const
{
    const fxpDataTypeProp integers = withoutScaling(getDataType());
    if (suitsCastIntoDoubles(*this, integers)) return castIntoDoubles(integers, aOut);
    return allValues(*this, aOut, &NumberBody::getSIDoubleValue, &NumberBody::getImagSIDoubleValue);
}

/// Returns the body for an assignment, which needs an element to read or to write.
static NumberBody& bodyOf(Number const& aNumber)
{
    if (aNumber.getBody() == nullptr) throw std::out_of_range("a number without a body has no elements");
    return *aNumber.getBody();
}

Number& Number::operator=(Number const& aOther) // NOLINT(bugprone-unhandled-self-assignment): copies one element
{
    if (!fBody) return *this = Number(aOther);
    fBody->assignElement(&bodyOf(aOther));
    return *this;
}

Number& Number::operator=(Number&& aOther) noexcept(false)
{
    if (fBody) return *this = aOther;
    fBody = std::move(aOther.fBody);
    fOutput = aOther.fOutput;
    fPlus = aOther.fPlus;
    fTimes = aOther.fTimes;
    return *this;
}

Number& Number::operator=(double const& aValue)
{
    bodyOf(*this).assignReal(&aValue);
    return *this;
}

Number& Number::operator=(double const* aParts)
{
    // `assignReal` would first set the imaginary part to zero, which raises an event if a biased type can't hold that.
    NumberBody& body = bodyOf(*this);
    if (body.clearIfWordless()) return *this;
    for (int part = 0; part < body.partCount(); ++part)
        body.storeRealWorldValue(*body.fClient, body.currentData(part), aParts[part]);
    return *this;
}

void Number::disp() const
{
    const KeptIndex kept(*this);
    std::cout << '\n';
    walk(getNumberOfElements(), {this}, [&](unsigned long) {
        if (isComplex())
            std::cout << "[ " << getRWDoubleValue() << " + " << getImagRWDoubleValue() << "i ] ";
        else
            std::cout << getRWDoubleValue() << (isScalar() ? "" : " ");
    });
    char const* const kind = isFixed() ? "Fixed" : isScaledDouble() ? "ScaledDouble" : isDouble() ? "Double" : "Single";
    std::cout << "\n      DataType: " << kind << std::endl;
    if (isFloat()) return;
    std::cout << "        Signed: " << (isSigned() ? "True" : "False") << '\n'
              << "    WordLength: " << getWordLength() << '\n'
              << "FractionLength: " << getFractionLength() << '\n'
              << std::endl;
}

// The type

template <class Field> void Number::setTypeField(Field fxpDataTypeProp::*aField, Field aValue)
{
    fxpDataTypeProp type = getDataType();
    type.*aField = aValue;
    fBody->setDataType(type);
}

void Number::setIsSigned(bool aIsSigned) { setTypeField(&fxpDataTypeProp::isSigned, std::uint32_t{aIsSigned}); }
void Number::setFixedExponent(int aExponent) { setTypeField(&fxpDataTypeProp::fixedExponent, aExponent); }
void Number::setBias(double aBias) { setTypeField(&fxpDataTypeProp::bias, aBias); }

void Number::setSlopeAdjustmentFactor(double aFactor)
{
    setTypeField(&fxpDataTypeProp::slopeAdjustmentFactor, aFactor);
}

void Number::setSlope(double aSlope)
{
    int exponent;
    setSlopeAdjustmentFactor(2.0 * fxpFrexp(aSlope, &exponent));
    setFixedExponent(exponent - 1);
}

bool Number::newWordLengthIsInSameBucket(int aWordLength) const
{
    const auto sizeOf = [](int aLength) {
        const fxpDataTypeProp type = makeFixedPoint(false, aLength);
        return fxpDataTypeProp_GetSize(&type);
    };
    // A floating element always takes one chunk, so word lengths above 64 never share its bucket.
    return sizeOf(aWordLength) == sizeOf(getWordLength()) && (isFixed() || aWordLength <= 64);
}

void Number::setWordLength(int aWordLength)
{
    if (newWordLengthIsInSameBucket(aWordLength))
        setTypeField(&fxpDataTypeProp::wordLength, aWordLength);
    else
        setDataTypeComplexityAndReAllocateData(makeFixedPoint(isSigned(), aWordLength, getFixedExponent()),
                                               isComplex());
}

void Number::setDataTypeComplexityAndReAllocateData(fxpDataTypeProp const& aType, bool aIsComplex)
{
    if (!dataIsExternal()) fBody = zeroArray(*this, *this, aType, aIsComplex).fBody;
}

void Number::setDataTypeComplexityReAllocateAndCopyData(fxpDataTypeProp const& aType, bool aIsComplex)
{
    if (dataIsExternal()) return;
    const unsigned long index = getIndex();
    fBody = castInOrder(aType, aIsComplex).fBody;
    setIndex(index);
}

// Derived numbers

Number Number::castInOrder(fxpDataTypeProp const& aType, bool aIsComplex) const
{
    Number result = zeroArray(*this, *this, aType, aIsComplex);
    result.fBody->assignElements(*fBody, getNumberOfElements(), true);
    return result;
}

Number Number::real() const
{
    Number result = zeroScalar(*this, getDataType(), false);
    result = *this;
    return result;
}

Number Number::imag() const
{
    Number result = zeroScalar(*this, getDataType(), false);
    result.fBody->imag(getBody());
    return result;
}

Number Number::realArray() const
{
    moveToLast(*this);
    return castInOrder(getDataType(), false);
}

Number* Number::imagArray() const
{
    const KeptIndex kept(*this);
    Number result = zeroArray(*this, *this, getDataType(), false);
    walk(getNumberOfElements(), {&result, this}, [&](unsigned long) { result.fBody->imag(getBody()); });
    result.setIndex(0);
    return new Number(std::move(result));
}

Number Number::transpose() const
{
    const unsigned long rows = getNumberOfRows(), columns = getNumberOfColumns(), count = getNumberOfElements();
    if (Uint128{rows} * columns != count) throwMessage();
    const unsigned long extents[] = {columns, rows};
    Number result(count, 2, extents, getDataType(), getFxpClient(), getRoundMode(), getOverflowMode(), isComplex());
    walk(count, {this}, [&](unsigned long aIndex) { result[aIndex / rows + aIndex % rows * columns] = *this; });
    return result;
}

Number Number::ctranspose() const
{
    Number result = transpose();
    result.fBody->conj();
    return result;
}

Number Number::withStoredIntegers(fxpDataTypeProp const& aType, VarnexClientInterface& aListener) const
{
    // The scaling is stripped from a view, so that this number keeps its type if the listener throws.
    Number source(*this, CopyIndexOnly());
    source.fBody->setDataType(withoutScaling(getDataType()));
    source.fBody->fClient = &aListener;
    source.setRoundMode(FXP_ROUND_FLOOR);
    source.setOverflowMode(FXP_OVERFLOW_WRAP);

    Number result = source.castInOrder(withoutScaling(aType), isComplex());
    result.fBody->setDataType(aType);
    result.fBody->fClient = &getFxpClient();
    return result;
}

Number Number::stripScaling() const { return withStoredIntegers(withoutScaling(getDataType()), getNullClient()); }

Number Number::rescale(fxpDataTypeProp const& aType) const
{
    Number result = withStoredIntegers(aType, getNullClient());
    result.setRoundMode(getRoundMode());
    result.setOverflowMode(getOverflowMode());
    return result;
}

Number Number::reinterpretCast(fxpDataTypeProp const& aType) const
{
    if (isScaledType() && aType.mode == getDataType().mode && ktvarnex::isSigned(aType) == isSigned())
        return withStoredIntegers(aType, getNullClient());
    Number result = withStoredIntegers(aType, getFxpClient());
    moveToLast(*this);
    moveToLast(result);
    return result;
}

Number Number::getMaxSIValue()
{
    Number result = zeroScalar(*this, withoutScaling(getDataType()), false);
    result.setMaxRWValue();
    return result;
}

Number Number::getMinSIValue()
{
    Number result = zeroScalar(*this, withoutScaling(getDataType()), false);
    result.setMinRWValue();
    return result;
}

} // namespace VARNEX
