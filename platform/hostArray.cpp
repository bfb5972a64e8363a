/*
 * Builds, fills and frees host arrays on the heap. Each creating function prepares a local array
 * and hands it to one common step, which moves it to the heap or returns null when a simulated
 * failure is due. Doubles, other numbers, text, cells and fields lie in separate members, chosen
 * by class. The caller owns a new array until it is stored in a struct or a cell array, which then
 * owns it.
 */
#include <ktplatform/hostArray.h>

#include <ktplatform/unicode.h>

#include <atomic>

using namespace ktvarnex;

static std::atomic<int> gUntilFailure = -1;

// A negative counter means no failure is planned. After a setting of 2, two calls succeed, the
// third fails, and the counter reaches -1, which switches failures off again.
static bool fails() { return gUntilFailure >= 0 && gUntilFailure-- == 0; }

static cxArray_tag* create(cxArray_tag aArray) { return fails() ? nullptr : new cxArray_tag(std::move(aArray)); }

static std::vector<std::uint64_t> dimensionsOf(std::size_t aCount, std::size_t const* aDimensions)
{
    std::vector<std::uint64_t> dimensions(aDimensions, aDimensions + aCount);
    // An array has at least two dimensions: {5} becomes {5, 1}, and an empty list becomes {1, 1}.
    if (aCount < 2) dimensions.resize(2, 1);
    return dimensions;
}

static cxArray_tag* createZeros(std::vector<std::uint64_t> aDimensions, cxClassID aClass, bool aIsComplex)
{
    cxArray_tag array = {std::move(aDimensions), aIsComplex, {}, aClass};
    // A complex element takes two numbers, so 6 complex elements need 12. The resize below sets
    // them all to zero.
    const std::size_t parts = cxGetNumberOfElements(array) * (aIsComplex ? 2 : 1);
    if (aClass == cxDOUBLE_CLASS)
        array.doubles.resize(parts);
    else
        array.integers.resize(parts);
    return create(std::move(array));
}

void ktvarnex::cxFailAfter(int aCreations) { gUntilFailure = aCreations; }

cxArray_tag const* cxArray_tag::field(std::string const& aName) const
{
    for (auto const& [name, value] : fields)
        if (name == aName) return value.get();
    // Null also results for a field that exists but has no value yet.
    return nullptr;
}

double cxGetScalar(cxArray_tag const& aArray)
{
    if (!aArray.doubles.empty()) return aArray.doubles.front();
    // An array without numbers, such as a string, gives 0.
    return aArray.integers.empty() ? 0 : aArray.integers.front();
}

cxArray_tag* cxCreateStructMatrix(std::size_t aRows, std::size_t aColumns, int aFieldCount, char const** aNames)
{
    cxArray_tag array = {{aRows, aColumns}, false, {}, cxSTRUCT_CLASS};
    for (int field = 0; field < aFieldCount; ++field) array.fields.emplace_back(aNames[field], nullptr);
    return create(std::move(array));
}

cxArray_tag* cxCreateString(char const* aText)
{
    // The converted text is a temporary that lives until the call returns, which is enough because
    // the callee copies it.
    return cxCreateString_UTF16(scl::string::cvt_string_ustring(aText, false).c_str());
}

cxArray_tag* cxCreateString_UTF16(char16_t const* aText)
{
    const std::u16string text = aText;
    return create({{1, text.size()}, false, {}, cxCHAR_CLASS, {}, text});
}

cxArray_tag* cxCreateDoubleScalar(double aValue) { return create({{1, 1}, false, {aValue}}); }

cxArray_tag* cxCreateLogicalScalar(bool aValue) { return create({{1, 1}, false, {}, cxLOGICAL_CLASS, {aValue}}); }

cxArray_tag* cxCreateNumericScalar(std::int32_t aValue) { return create({{1, 1}, false, {}, cxINT32_CLASS, {aValue}}); }

cxArray_tag* cxCreateNumericArray(std::size_t aDimensionCount, std::size_t const* aDimensions, cxClassID aClass)
{
    return createZeros(dimensionsOf(aDimensionCount, aDimensions), aClass, false);
}

cxArray_tag* matrix::detail::create_numeric(std::size_t aRows, std::size_t aColumns, cxClassID aClass,
                                            cxComplexity aComplexity, int, void*)
{
    return createZeros({aRows, aColumns}, aClass, aComplexity == cxCOMPLEX);
}

cxArray_tag* cxCreateCellArray(std::size_t aDimensionCount, std::size_t const* aDimensions)
{
    cxArray_tag array = {dimensionsOf(aDimensionCount, aDimensions), false, {}, cxCELL_CLASS};
    array.cells.resize(cxGetNumberOfElements(array));
    return create(std::move(array));
}

cxArray_tag* omCreateKOBJScalar(std::string aClassName, std::shared_ptr<void> aObject)
{
    cxArray_tag array = {{1, 1}, false, {}, cxOBJECT_CLASS};
    array.className = std::move(aClassName);
    // The array holds a share of the object, which is released with the array, or at once if the
    // creation fails.
    array.object = std::move(aObject);
    return create(std::move(array));
}

// Values stored in fields and cells are freed too, so they must not be destroyed separately. Null
// is allowed.
void cxDestroyArray(cxArray_tag* aArray) { delete aArray; }

int cxAddField(cxArray_tag* aStruct, char const* aName)
{
    // Adding a field counts as a creation for the planned failure, and a failure leaves the struct
    // unchanged. Otherwise the result is the index that cxSetFieldByNumber takes.
    if (fails()) return -1;
    aStruct->fields.emplace_back(aName, nullptr);
    return int(aStruct->fields.size()) - 1;
}

void cxSetFieldByNumber(cxArray_tag* aStruct, std::size_t, int aField, cxArray_tag* aValue)
{
    // Takes ownership of the value and releases the previous one. The element index is ignored, so
    // a struct holds one value for each field. The field number is not checked.
    aStruct->fields[aField].second.reset(aValue);
}

// Takes ownership in the same way; the index must be below the number of cells.
void cxSetCell(cxArray_tag* aCells, std::size_t aIndex, cxArray_tag* aValue) { aCells->cells[aIndex].reset(aValue); }
