#include "number/FloatingPointNumber.h"

#include "client/raiseEvent.h"
#include "fx1/fxp_util/scalar/elementCasts.h"
#include "number/storedElement.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "util/exactMath.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <functional>
#include <iostream>
#include <limits>

void FloatingPointNumber::store(double aNumber)
{
    if (clearIfWordless()) return;
    fxpScalarOversized fat = {};
    fat.FltPt = aNumber;
    fhpReformatFat2Thin(currentData(), &fat, &fElementType);
}

double FloatingPointNumber::getRWDoubleValue() const
{
    if (!isScaledDouble(fElementType)) return getFloatingValue();
    double value;
    castFloatElement(*fClient, &value, kDoubleType, currentOf(*this).data, fElementType, fRoundMode, fOverflowMode);
    return value;
}

void FloatingPointNumber::announceMissing(char const* aOperation) const
{
    char const* const kind = isScaledDouble(fElementType) ? "scaled-double " : "floating-point ";
    std::cout << "Need to do " << kind << aOperation << '!' << std::endl;
}

void FloatingPointNumber::plusEquals(NumberBody const*) { announceMissing("plusEquals"); }
void FloatingPointNumber::minusEquals(NumberBody const*) { announceMissing("minusEquals"); }

void FloatingPointNumber::setMaxRWValue()
{
    store(isScaledDouble(fElementType) ? mpr::toDouble(mpr::maxStored<Integer>(fElementType), 0)
                                       : floatingFormat(fElementType).largestFinite);
}

void FloatingPointNumber::setMinRWValue()
{
    store(isScaledDouble(fElementType) ? mpr::toDouble(mpr::minStored<Integer>(fElementType), 0)
                                       : -floatingFormat(fElementType).largestFinite);
}

void FloatingPointNumber::setMinPositiveRWValue()
{
    store(isScaledDouble(fElementType) ? 1.0 : floatingFormat(fElementType).smallestNormal);
}

// Bits

fxpDataTypeProp FloatingPointNumber::wordType() const
{
    return makeFixedPoint(isSigned(fDataType), std::max(fDataType.wordLength, 1));
}

Integer FloatingPointNumber::wordOf(mpr::Element const& aElement) const
{
    const std::optional<double> number = mpr::floatingNumber(aElement);
    if (!number) return mpr::storedInteger(aElement);
    const auto [word, event] = mpr::quantize(*number, wordType(), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
    raiseEvent(*fClient, event);
    return word;
}

void FloatingPointNumber::storeWord(Integer const& aWord)
{
    store(mpr::toDouble(mpr::fit(aWord, wordType(), FXP_OVERFLOW_WRAP).value, 0));
}

template <class Combine> void FloatingPointNumber::combineBits(NumberBody const& aOther, Combine const& aCombine)
{
    if (!isScaledDouble(fElementType)) return;
    const mpr::Element other = currentOf(aOther);
    if (clearIfWordless()) return;
    const Integer otherWord = wordOf(other);
    storeWord(aCombine(wordOf(currentOf(*this)), otherWord));
}

void FloatingPointNumber::bitAndEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_and<Integer>()); }
void FloatingPointNumber::bitOrEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_or<Integer>()); }
void FloatingPointNumber::bitXorEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_xor<Integer>()); }

void FloatingPointNumber::bitCmp()
{
    if (isScaledDouble(fElementType)) storeWord(~wordOf(currentOf(*this)));
}

void FloatingPointNumber::scale(std::int64_t aExponent)
{
    store(fxpScalbn(int(std::min<std::int64_t>(aExponent, std::numeric_limits<int>::max())), getFloatingValue()));
}

void FloatingPointNumber::bitShiftRightArith(unsigned int aCount)
{
    if (!isHalf(fElementType)) return scale(-std::int64_t{int(aCount)});
    // A half is truncated to an integer and then shifted. One with a magnitude below 1 stays unchanged.
    if (aCount != 0 && std::isfinite(getFloatingValue()) && getSIArrayValueSigned() != 0)
        store(double(getSIArrayValueSigned() >> clampedShift(aCount, fElementType)));
}

void FloatingPointNumber::bitShiftLeftLogical(unsigned int aCount)
{
    if (!isHalf(fElementType)) return scale(int(aCount));
    if (aCount != 0 && std::isfinite(getFloatingValue()))
        storeWord(Integer(getSIArrayValueSigned()) << clampedShift(aCount, fElementType));
}

void FloatingPointNumber::bitShiftRightLogical(unsigned int aCount)
{
    if (!isScaledDouble(fElementType) || clearIfWordless()) return;
    // The value is cast into fixed point of the same scaling, shifted, and cast back. Both casts round to nearest and
    // saturate, whatever the modes of this body are.
    fxpDataTypeProp fixed = fElementType;
    fixed.mode = FXP_MODE_FIXPT;
    TemporaryElement word(fixed);
    castFloatElement(*fClient, word.data(), fixed, currentData(), fElementType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    mpr::writeStoredInteger(word.data(), fixed, shiftRightLogical(word.storedInteger(), fixed, aCount));
    castFloatElement(*fClient, currentData(), fElementType, word.data(), fixed, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
}
