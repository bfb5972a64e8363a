#pragma once

#include "mpr/exact/element.h"

#include <ktvarnex/number/NumberBody.h>

/// The body of half, single, double and scaled double. It is always real, and has no arithmetic.
class FloatingPointNumber final : public NumberBody {
public:
    using NumberBody::NumberBody;

    double getRWDoubleValue() const override;
    void plusEquals(NumberBody const* aOther) override;
    void minusEquals(NumberBody const* aOther) override;
    void setMaxRWValue() override;
    void setMinRWValue() override;
    void setMinPositiveRWValue() override;
    void bitAndEqual(NumberBody const* aOther) override;
    void bitOrEqual(NumberBody const* aOther) override;
    void bitXorEqual(NumberBody const* aOther) override;
    void bitCmp() override;
    void bitShiftRightArith(unsigned int aCount) override;
    void bitShiftRightLogical(unsigned int aCount) override;
    void bitShiftLeftLogical(unsigned int aCount) override;

private:
    /// Rounds the number to the format of the storage; it is not scaled.
    void store(double aNumber);
    /// Multiplies by 2^aExponent.
    void scale(std::int64_t aExponent);
    void announceMissing(char const* aOperation) const;

    /// The fixed-point type of this word length and signedness, on which bit operations work.
    fxpDataTypeProp wordType() const;
    /// An operand of a bit operation in that type. A floating one is rounded down, and reported if it wraps.
    Integer wordOf(mpr::Element const& aElement) const;
    /// Wraps an integer into that type without an event, and stores it.
    void storeWord(Integer const& aWord);
    template <class Combine> void combineBits(NumberBody const& aOther, Combine const& aCombine);
};
