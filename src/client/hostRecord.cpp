/*
 * Turns named values into a host struct: build picks an arrayOf overload by each value's type and
 * moves the resulting array into a new field. The first failure ends the loop and is reported
 * through aIsComplete, which buildOrThrow turns into an exception.
 */
#include "client/hostRecord.h"

#include "ownNames.h"

#include <ktplatform/exception.h>

static cxArray_tag* arrayOf(double aValue) { return cxCreateDoubleScalar(aValue); }
static cxArray_tag* arrayOf(std::string const& aText) { return cxCreateString(aText.c_str()); }
static cxArray_tag* arrayOf(std::u16string const& aText) { return cxCreateString_UTF16(aText.c_str()); }
// Gives the array away, so a second build of the same record finds null here and stops at this
// field.
static cxArray_tag* arrayOf(cxArrayPtr& aArray) { return aArray.release(); }
static cxArray_tag* arrayOf(std::vector<std::int32_t> const& aNumbers)
{
    // Twelve numbers make a 4×3 matrix; the count must be a multiple of 3.
    const std::size_t dimensions[] = {aNumbers.size() / 3, 3};
    cxArray_tag* const array = cxCreateNumericArray(2, dimensions, cxINT32_CLASS);
    if (array != nullptr) array->integers = aNumbers;
    return array;
}

cxArrayPtr HostRecord::build(bool& aIsComplete)
{
    cxArrayPtr record(cxCreateStructMatrix(1, 1, 0, nullptr));
    aIsComplete = record != nullptr;
    for (auto field = fFields.begin(); aIsComplete && field != fFields.end(); ++field) {
        cxArrayPtr value(std::visit([](auto& aValue) { return arrayOf(aValue); }, field->second));
        // A value that couldn't be created takes the same path as a field that couldn't be added.
        const int number = value == nullptr ? -1 : cxAddField(record.get(), field->first);
        aIsComplete = number >= 0;
        // Released only once the field exists; until then a failure still frees the array.
        if (aIsComplete) cxSetFieldByNumber(record.get(), 0, number, value.release());
    }
    return record;
}

cxArrayPtr HostRecord::buildOrThrow()
{
    bool isComplete = false;
    cxArrayPtr record = build(isComplete);
    if (!isComplete) throw foundation::core::except::bad_alloc();
    return record;
}
