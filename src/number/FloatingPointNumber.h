#pragma once

#include "mpr/exact/element.h"
#include "number/bodyTypes.h"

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
    /// Stores the number in the current element, rounded to its floating-point format. Slope and bias are not applied.
    void store(double aNumber);
    /// Multiplies the current element by 2^aExponent.
    void scale(std::int64_t aExponent);
    void announceMissing(char const* aOperation) const;

    /// Returns the integer type of this word length and signedness, in which the bit operations compute.
    fxpDataTypeProp wordType() const;
    /// Returns an operand of a bit operation as an integer. A floating one is rounded down and wrapped into `wordType`,
    /// with an event if it overflows.
    Integer wordOf(mpr::Element const& aElement) const;
    /// Wraps an integer into `wordType` without an event, and stores it.
    void storeWord(Integer const& aWord);
    template <class Combine> void combineBits(NumberBody const& aOther, Combine const& aCombine);
};
