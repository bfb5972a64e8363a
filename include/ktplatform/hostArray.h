#pragma once

#include <ktplatform/export.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

enum cxClassID : std::int32_t { cxSTRUCT_CLASS = 1, cxCHAR_CLASS = 2, cxDOUBLE_CLASS = 3, cxINT32_CLASS = 12 };

/// An array of the host language, column by column. Which member holds the elements depends on the class.
struct KTPLATFORM_API cxArray_tag {
    std::vector<std::uint64_t> dimensions; ///< two or more
    bool isComplex = false;
    std::vector<double> doubles; ///< complex: a real part, then its imaginary part
    cxClassID classId = cxDOUBLE_CLASS;
    std::vector<std::int32_t> integers = {};
    std::u16string text = {};
    std::vector<std::pair<std::string, std::shared_ptr<cxArray_tag const>>> fields = {}; ///< of a 1×1 struct
    void const* bytes = nullptr; ///< elements of any other size, which belong to somebody else

    /// A field's value; null when there is none of this name.
    cxArray_tag const* field(std::string const& aName) const;
};

/// The host's column count: the product of all dimensions but the first.
inline std::uint64_t cxGetN(cxArray_tag const& aArray)
{
    return std::reduce(aArray.dimensions.begin() + 1, aArray.dimensions.end(), std::uint64_t{1}, std::multiplies{});
}

/// The bytes of its elements, whatever they are.
inline char const* cxGetData(cxArray_tag const& aArray)
{
    return reinterpret_cast<char const*>(aArray.bytes != nullptr ? aArray.bytes : aArray.doubles.data());
}

// New arrays belong to the caller; null when the host has no memory left.

KTPLATFORM_API cxArray_tag* cxCreateStructMatrix(std::size_t aRows, std::size_t aColumns, int aFieldCount,
                                                 char const** aNames);
KTPLATFORM_API cxArray_tag* cxCreateString(char const* aText);
KTPLATFORM_API cxArray_tag* cxCreateString_UTF16(char16_t const* aText);
KTPLATFORM_API cxArray_tag* cxCreateDoubleScalar(double aValue);
/// Signed 32-bit integers, all 0.
KTPLATFORM_API cxArray_tag* cxCreateNumericArray(std::size_t aDimensionCount, std::size_t const* aDimensions,
                                                 cxClassID aClass);
KTPLATFORM_API void cxDestroyArray(cxArray_tag* aArray);

/// The number of the new field, or -1.
KTPLATFORM_API int cxAddField(cxArray_tag* aStruct, char const* aName);
/// The struct takes the value over.
KTPLATFORM_API void cxSetFieldByNumber(cxArray_tag* aStruct, std::size_t aIndex, int aField, cxArray_tag* aValue);

namespace matrix::detail {
struct cxDestroy_deleter {
    void operator()(cxArray_tag* aArray) const { cxDestroyArray(aArray); }
};
} // namespace matrix::detail
namespace ktvarnex {

using cxArrayPtr = std::unique_ptr<cxArray_tag, matrix::detail::cxDestroy_deleter>;

/// For tests: the creation, or new field, that comes after so many others fails, once.
KTPLATFORM_API void cxFailAfter(int aCreations);

} // namespace ktvarnex
