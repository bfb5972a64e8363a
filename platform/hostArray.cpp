#include <ktplatform/hostArray.h>

#include <ktplatform/unicode.h>

#include <atomic>

using namespace ktvarnex;

static std::atomic<int> gUntilFailure = -1;

static bool fails() { return gUntilFailure >= 0 && gUntilFailure-- == 0; }

static cxArray_tag* create(cxArray_tag aArray) { return fails() ? nullptr : new cxArray_tag(std::move(aArray)); }

void ktvarnex::cxFailAfter(int aCreations) { gUntilFailure = aCreations; }

cxArray_tag const* cxArray_tag::field(std::string const& aName) const
{
    for (auto const& [name, value] : fields)
        if (name == aName) return value.get();
    return nullptr;
}

cxArray_tag* cxCreateStructMatrix(std::size_t aRows, std::size_t aColumns, int aFieldCount, char const** aNames)
{
    cxArray_tag array = {{aRows, aColumns}, false, {}, cxSTRUCT_CLASS};
    for (int field = 0; field < aFieldCount; ++field) array.fields.emplace_back(aNames[field], nullptr);
    return create(std::move(array));
}

cxArray_tag* cxCreateString(char const* aText)
{
    return cxCreateString_UTF16(scl::string::cvt_string_ustring(aText, false).c_str());
}

cxArray_tag* cxCreateString_UTF16(char16_t const* aText)
{
    const std::u16string text = aText;
    return create({{1, text.size()}, false, {}, cxCHAR_CLASS, {}, text});
}

cxArray_tag* cxCreateDoubleScalar(double aValue) { return create({{1, 1}, false, {aValue}}); }

cxArray_tag* cxCreateNumericArray(std::size_t aDimensionCount, std::size_t const* aDimensions, cxClassID aClass)
{
    cxArray_tag array = {{aDimensions, aDimensions + aDimensionCount}, false, {}, aClass};
    array.integers.resize(array.dimensions[0] * cxGetN(array));
    return create(std::move(array));
}

void cxDestroyArray(cxArray_tag* aArray) { delete aArray; }

int cxAddField(cxArray_tag* aStruct, char const* aName)
{
    if (fails()) return -1;
    aStruct->fields.emplace_back(aName, nullptr);
    return int(aStruct->fields.size()) - 1;
}

void cxSetFieldByNumber(cxArray_tag* aStruct, std::size_t, int aField, cxArray_tag* aValue)
{
    aStruct->fields[aField].second.reset(aValue);
}
