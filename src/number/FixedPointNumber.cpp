/*
 * Does arithmetic and bit operations on the stored integers of a fixed-point number. An operand is
 * read as a typed element, the result is formed as an `Integer` and brought into the element type
 * under the number's overflow mode, and events go to the client. Bitwise changes are stored
 * without that fitting, except for a left shift by `bitShiftArith` that doesn't wrap. Apart from
 * `conj`, an operation that writes first asks `clearIfWordless` and stops if it returns true.
 */
#include "number/FixedPointNumber.h"

#include "client/raiseEvent.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/elementCasts.h"
#include "mpr/exact/divide.h"
#include "number/storedElement.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpProdHardware.h>

#include <cmath>
#include <functional>

// An `ExactValue` stands for its integer times 2^fixedExponent, so the slope adjustment and the
// bias don't enter: stored 6 with the fixed exponent -1 counts as 3 under any bias.
static mpr::ExactValue binaryPointValueOf(mpr::Element const& aElement)
{
    return {mpr::storedInteger(aElement), aElement.type};
}

void FixedPointNumber::storeFitted(int aPart, Integer const& aValue)
{
    const auto [value, event] = mpr::fit(aValue, fElementType, fOverflowMode);
    store(aPart, value);
    raiseEvent(*fClient, event);
}

void FixedPointNumber::setReal(Integer const& aValue)
{
    if (!isComplex() && !clearIfWordless()) store(kReal, aValue);
}

// `store` receives the result without `fit`, so the overflow mode isn't applied here, and the
// result may lie outside the type's range: `~5` is -6 even for an unsigned type.
template <class Change> void FixedPointNumber::changeParts(Change const& aChange)
{
    if (clearIfWordless()) return;
    for (int part = 0; part < partCount(); ++part) store(part, aChange(load(part), part));
}

void FixedPointNumber::setMaxRWValue() { setReal(mpr::maxStored<Integer>(fElementType)); }
void FixedPointNumber::setMinRWValue() { setReal(mpr::minStored<Integer>(fElementType)); }
void FixedPointNumber::setMinPositiveRWValue() { setReal(1); }

void FixedPointNumber::imag(NumberBody const* aOther)
{
    const mpr::Element imaginary = currentOf(*aOther, kImag);
    if (aOther->isComplex())
        setReal(mpr::storedInteger(imaginary));
    else if (!isComplex() && !clearIfWordless())
        storeZero(currentData());
}

void FixedPointNumber::conj()
{
    if (!isComplex()) return;
    for (unsigned long index = 0; index < getNumberOfElements(); ++index) {
        const mpr::Element imaginary = element(index, kImag);
        // Negating the stored integer negates the value only without a bias. With slope 1 and bias
        // 10, stored 5 means 15, and -15 is stored as -25, not -5.
        const Integer negated = fElementType.bias == 0.0
                                    ? -mpr::storedInteger(imaginary)
                                    : mpr::nearestStored(mpr::negate(mpr::exactValue(imaginary)), fElementType);
        mpr::writeStoredInteger(address(index, kImag), fElementType, negated);
    }
}

std::string FixedPointNumber::getSIArrayInHex() const
{
    if (isComplex()) return NumberBody::getSIArrayInHex();
    const std::size_t fewestDigits = std::size_t(fElementType.wordLength - 1) / 4 + 1;
    std::string text;
    for (unsigned long index = 0; index < getNumberOfElements(); ++index) {
        Integer stored = mpr::storedInteger(element(index, kReal));
        // A negative integer becomes the two's complement of the whole container, not of the word:
        // -3 in a part of one byte gives 253, or fd, even if the word has 6 bits.
        if (stored < 0) stored = stored + (Integer(1) << 8 * std::int64_t(fPartSize));
        text += (index == 0 ? "" : "   ") + hexDigits(stored, fewestDigits);
    }
    return text;
}

// Sums

Integer FixedPointNumber::cast(mpr::Element const& aOperand) const
{
    TemporaryElement result(fElementType);
    CastFrom(aOperand.type, *this).apply(result.data(), aOperand.data);
    return result.storedInteger();
}

// An operand of another type is first cast into this one, so it can be rounded or overflow before
// the sum is fitted as well.
void FixedPointNumber::accumulate(int aPart, mpr::Element const& aOperand, fxpSign aSign)
{
    if (clearIfWordless()) return;
    const Integer operand = sameType(aOperand.type, fElementType) ? mpr::storedInteger(aOperand) : cast(aOperand);
    storeFitted(aPart, aSign == FXP_SIGN_PLUS ? load(aPart) + operand : load(aPart) - operand);
}

// A real operand leaves the imaginary part alone, and a real number ignores that of a complex
// operand. Adding a number to itself needs no copy, because each part reads only its own
// counterpart.
void FixedPointNumber::accumulate(NumberBody const& aOther, fxpSign aSign)
{
    accumulate(kReal, currentOf(aOther), aSign);
    if (isComplex() && aOther.isComplex()) accumulate(kImag, currentOf(aOther, kImag), aSign);
}

void FixedPointNumber::plusEquals(NumberBody const* aOther) { accumulate(*aOther, FXP_SIGN_PLUS); }
void FixedPointNumber::minusEquals(NumberBody const* aOther) { accumulate(*aOther, FXP_SIGN_MINUS); }

void FixedPointNumber::imagPlusEquals(NumberBody const* aOther)
{
    if (isComplex()) accumulate(kImag, currentOf(*aOther), FXP_SIGN_PLUS);
}

// Products and quotients

Integer FixedPointNumber::raised(mpr::Fitted<Integer> const& aResult) const
{
    raiseEvent(*fClient, aResult.event);
    return aResult.value;
}

Integer FixedPointNumber::quantize(double aValue) const
{
    TemporaryElement result(fElementType);
    storeCalcValue(*fClient, result.data(), fElementType, fRoundMode, fOverflowMode, aValue);
    return result.storedInteger();
}

Integer FixedPointNumber::product(mpr::Element const& aLeft, mpr::Element const& aRight) const
{
    // A floating operand makes the product a double, which may be rounded before `quantize` rounds
    // it again. Otherwise the product is exact, as in 3 * 2^-1 times 5 * 2^-2 = 15 * 2^-3, and
    // `cast` rounds it once.
    if (isFloating(aLeft.type) || isFloating(aRight.type)) return quantize(toDouble(aLeft) * toDouble(aRight));
    const mpr::ExactValue exact = multiply(binaryPointValueOf(aLeft), binaryPointValueOf(aRight));
    return raised(mpr::cast(exact, fElementType, fRoundMode, fOverflowMode));
}

Integer FixedPointNumber::quotient(mpr::Element const& aLeft, mpr::Element const& aRight) const
{
    if (isFloating(aLeft.type) || isFloating(aRight.type)) {
        const double divisor = toDouble(aRight), value = toDouble(aLeft) / divisor;
        if (divisor != 0.0) return quantize(value);
        raiseEvent(*fClient, mpr::Event::divisionByZero);
        // Here `value` is infinite, or NaN as for 0 / 0. An infinity reaches `quantize` unless
        // overflow wraps; wrapping and NaN give 0.
        return quantize(fOverflowMode == FXP_OVERFLOW_WRAP || std::isnan(value) ? 0.0 : value);
    }
    const bool roundsToFloor = hardwareOf(*fClient).getHWIntDivRndMode() == HW_ROUND_FLOOR;
    const mpr::Quotient result = mpr::divide(binaryPointValueOf(aLeft), binaryPointValueOf(aRight), fElementType,
                                             fRoundMode, fOverflowMode, roundsToFloor);
    return raised({result.value, result.event});
}

void FixedPointNumber::isProductOf(NumberBody const* aLeft, NumberBody const* aRight)
{
    const mpr::Element left = currentOf(*aLeft), right = currentOf(*aRight);
    if (clearIfWordless()) return;
    // The real result is held back until the imaginary one is computed, because `right` may be a
    // view of this number's own real part.
    const Integer real = product(left, right);
    if (isComplex()) store(kImag, aLeft->isComplex() ? product(currentOf(*aLeft, kImag), right) : zero());
    store(kReal, real);
}

void FixedPointNumber::isQuotientOf(NumberBody const* aLeft, NumberBody const* aRight)
{
    const mpr::Element left = currentOf(*aLeft), right = currentOf(*aRight);
    if (clearIfWordless()) return;
    const Integer real = quotient(left, right);
    if (isComplex()) store(kImag, aLeft->isComplex() ? quotient(currentOf(*aLeft, kImag), right) : zero());
    store(kReal, real);
}

void FixedPointNumber::timesEquals(NumberBody const* aOther)
{
    if (!isComplex() || !aOther->isComplex()) return isProductOf(this, aOther);

    // (a + bi)(c + di): each product and each sum is quantized into this type separately. Clients see the events in
    // this order.
    const mpr::Element a = currentOf(*this), b = currentOf(*this, kImag);
    const mpr::Element c = currentOf(*aOther), d = currentOf(*aOther, kImag);
    if (clearIfWordless()) return;
    // In a signed 8-bit integer type that saturates, ac = 100 * 2 becomes 127; with bd = 100, the
    // real part is 27 instead of 100. All four products are taken before the first `store`, since
    // their operands may be views of this number.
    const Integer ac = product(a, c), bd = product(b, d);
    const Integer real = raised(mpr::fit(ac - bd, fElementType, fOverflowMode));
    const Integer bc = product(b, c), ad = product(a, d);
    store(kImag, raised(mpr::fit(bc + ad, fElementType, fOverflowMode)));
    store(kReal, real);
}

// Bits

template <class Combine> void FixedPointNumber::combineBits(NumberBody const& aOther, Combine const& aCombine)
{
    // A floating operand is cut to an integer and wrapped to this word length, without the
    // scaling: 260.9 gives the bits of 4 in an unsigned 8-bit type. A fixed-point operand gives
    // its stored integer, whatever its scaling.
    const auto bitsOfOther = [&](int aPart) {
        const mpr::Element part = currentOf(aOther, aPart);
        const std::optional<double> number = mpr::floatingNumber(part);
        if (!number) return mpr::storedInteger(part);
        return mpr::quantize(*number, withoutScaling(fElementType), FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP).value;
    };
    const Integer other[] = {bitsOfOther(kReal), bitsOfOther(kImag)};
    changeParts([&](Integer const& aStored, int aPart) { return aCombine(aStored, other[aPart]); });
}

void FixedPointNumber::bitAndEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_and<Integer>()); }
void FixedPointNumber::bitOrEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_or<Integer>()); }
void FixedPointNumber::bitXorEqual(NumberBody const* aOther) { combineBits(*aOther, std::bit_xor<Integer>()); }

void FixedPointNumber::bitCmp()
{
    changeParts([](Integer const& aStored, int) { return ~aStored; });
}

bool FixedPointNumber::bitGet(unsigned int aPosition) const
{
    // Positions count from 1. Position 0 wraps around to the largest unsigned number, which
    // converts to -1 and is refused.
    if (isComplex() || int(aPosition - 1) < 0) return false;
    return (load(kReal) >> clampedShift(aPosition - 1, fElementType) & 1) != 0;
}

void FixedPointNumber::bitSet(unsigned int aPosition, bool aValue)
{
    if (isComplex() || aPosition == 0) return;
    const Integer bit = Integer(1) << clampedShift(aPosition - 1, fElementType);
    setReal(aValue ? load(kReal) | bit : load(kReal) & ~bit);
}

void FixedPointNumber::bitShiftRightArith(unsigned int aCount)
{
    changeParts([&](Integer const& aStored, int) { return aStored >> clampedShift(aCount, fElementType); });
}

void FixedPointNumber::bitShiftRightLogical(unsigned int aCount)
{
    changeParts([&](Integer const& aStored, int) { return shiftRightLogical(aStored, fElementType, aCount); });
}

void FixedPointNumber::bitShiftLeftLogical(unsigned int aCount)
{
    changeParts([&](Integer const& aStored, int) { return aStored << clampedShift(aCount, fElementType); });
}

void FixedPointNumber::bitShiftArith(int aCount)
{
    if (aCount >= 0) return bitShiftRightArith(aCount);
    // Widened first, because negating the smallest int would overflow.
    const std::int64_t left = clampedShift(-std::int64_t{aCount}, fElementType);
    if (fOverflowMode == FXP_OVERFLOW_WRAP) return bitShiftLeftLogical(left);
    if (clearIfWordless()) return;
    // Other overflow modes must see the bits that leave the word: 100 shifted left by 1 in a
    // signed 8-bit type is 200, which becomes 127 if the mode saturates.
    for (int part = 0; part < partCount(); ++part) storeFitted(part, load(part) << left);
}
