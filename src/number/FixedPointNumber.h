#pragma once

#include "mpr/exact/element.h"
#include "number/bodyTypes.h"

#include <ktvarnex/number/NumberBody.h>

/// The body of all fixed-point numbers. An operation loads the stored integers, computes the exact result, wraps or
/// saturates it, and reports any overflow to the client.
class FixedPointNumber final : public NumberBody {
public:
    using NumberBody::NumberBody;

    std::string getSIArrayInHex() const override;
    void imag(NumberBody const* aOther) override;
    void conj() override;
    void plusEquals(NumberBody const* aOther) override;
    void minusEquals(NumberBody const* aOther) override;
    void timesEquals(NumberBody const* aOther) override;
    void imagPlusEquals(NumberBody const* aOther) override;
    void isProductOf(NumberBody const* aLeft, NumberBody const* aRight) override;
    void isQuotientOf(NumberBody const* aLeft, NumberBody const* aRight) override;
    void setMaxRWValue() override;
    void setMinRWValue() override;
    void setMinPositiveRWValue() override;
    void bitAndEqual(NumberBody const* aOther) override;
    void bitOrEqual(NumberBody const* aOther) override;
    void bitXorEqual(NumberBody const* aOther) override;
    void bitCmp() override;
    bool bitGet(unsigned int aPosition) const override;
    void bitSet(unsigned int aPosition, bool aValue) override;
    void bitShiftRightArith(unsigned int aCount) override;
    void bitShiftRightLogical(unsigned int aCount) override;
    void bitShiftLeftLogical(unsigned int aCount) override;
    void bitShiftArith(int aCount) override;

private:
    Integer load(int aPart) const { return mpr::storedInteger(currentOf(*this, aPart)); }
    /// Stores the value wrapped to the word length, without an event.
    void store(int aPart, Integer const& aValue) { mpr::writeStoredInteger(currentData(aPart), fElementType, aValue); }
    /// Stores the value wrapped or saturated as the overflow mode says, and then raises the event of an overflow.
    void storeFitted(int aPart, Integer const& aValue);
    /// Sets the element of a real body, and does nothing in a complex one.
    void setReal(Integer const& aValue);
    /// Replaces each part of the current element with `aChange(stored integer, part)`, wrapped.
    template <class Change> void changeParts(Change const& aChange);
    template <class Combine> void combineBits(NumberBody const& aOther, Combine const& aCombine);

    void accumulate(int aPart, mpr::Element const& aOperand, fxpSign aSign);
    void accumulate(NumberBody const& aOther, fxpSign aSign);

    // These return a stored integer of this type. They raise its event, and store nothing.
    Integer raised(mpr::Fitted<Integer> const& aResult) const;
    Integer cast(mpr::Element const& aOperand) const;
    Integer quantize(double aValue) const;
    /// Real-world zero, which is the imaginary part of a real result.
    Integer zero() const { return fElementType.bias == 0.0 ? Integer(0) : quantize(0.0); }
    Integer product(mpr::Element const& aLeft, mpr::Element const& aRight) const;
    Integer quotient(mpr::Element const& aLeft, mpr::Element const& aRight) const;
};
