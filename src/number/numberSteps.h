#pragma once

#include "ownNames.h"

#include <ktplatform/message.h>
#include <ktvarnex/number/Number.h>

#include <initializer_list>

/// Helpers that the source files of `VARNEX::Number` share.
namespace VARNEX::numberSteps {

[[noreturn]] void throwMessage(resource_core::BaseMsgID const& aMessage = Varnex::number::ArrayDimMustAgree());
/// Throws the message of the component "Varnex:number" with this ID.
[[noreturn]] void throwMessage(char const* aId);

/// These return zeros with the client and modes of `aModel`: one element, or the count and shape of `aShape`.
Number zeroScalar(Number const& aModel, fxpDataTypeProp const& aType, bool aIsComplex, unsigned long aNDims = 2);
Number zeroArray(Number const& aModel, Number const& aShape, fxpDataTypeProp const& aType, bool aIsComplex);

/// Returns the operand that gives the result of an element-wise operation its shape. Throws if the shapes don't agree.
Number const& pairedShape(Number const& aLeft, Number const& aRight);

/// Makes element `aIndex` the current one of each number, or element 0 of a scalar.
inline void moveTo(unsigned long aIndex, std::initializer_list<Number const*> aNumbers)
{
    for (Number const* const number : aNumbers) number->setIndex(number->isScalar() ? 0 : aIndex);
}

/// Calls `aStep(index)` for each index below `aCount`, after moving all numbers to that element.
template <class Step> void walk(unsigned long aCount, std::initializer_list<Number const*> aNumbers, Step const& aStep)
{
    for (unsigned long index = 0; index < aCount; ++index) {
        moveTo(index, aNumbers);
        aStep(index);
    }
}

inline void moveToLast(Number const& aNumber)
{
    if (!aNumber.isEmpty()) aNumber.setIndex(aNumber.getNumberOfElements() - 1);
}

/// Restores the index of a number's current element at the end of the scope.
class KeptIndex {
public:
    explicit KeptIndex(Number const& aNumber) : fNumber(aNumber), fIndex(aNumber.getIndex()) {}
    ~KeptIndex() { fNumber.setIndex(fIndex); }
    KeptIndex(KeptIndex const&) = delete;
    KeptIndex& operator=(KeptIndex const&) = delete;

private:
    Number const& fNumber;
    const unsigned long fIndex;
};

/// Calls `aFill` on `aOut`, or on a new array of `aCount` values if that is null, and returns the array.
template <class Value, class Fill> Value* filled(Value* aOut, unsigned long aCount, Fill const& aFill)
{
    std::unique_ptr<Value[]> own(aOut == nullptr ? new Value[aCount] : nullptr);
    aFill(own ? own.get() : aOut);
    return own ? own.release() : aOut;
}

} // namespace VARNEX::numberSteps
