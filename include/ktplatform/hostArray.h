#pragma once

#include <ktplatform/export.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <new>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

/// The values that the library exchanges with the host language: numbers, texts, structs, cells and objects.

enum cxClassID : std::int32_t {
    cxCELL_CLASS = 1,
    cxSTRUCT_CLASS = 2,
    cxLOGICAL_CLASS = 3,
    cxCHAR_CLASS = 4,
    cxDOUBLE_CLASS = 6,
    cxINT32_CLASS = 12,
    cxOBJECT_CLASS = 15,
};

enum cxComplexity : std::int32_t { cxREAL = 0, cxCOMPLEX = 1 };

/// An array of the host language, in column-major order. The class decides which member holds the elements.
struct KTPLATFORM_API cxArray_tag {
    std::vector<std::uint64_t> dimensions; ///< at least two
    bool isComplex = false;
    std::vector<double> doubles; ///< real and imaginary parts alternate in a complex array
    cxClassID classId = cxDOUBLE_CLASS;
    std::vector<std::int32_t> integers = {}; ///< of the classes int32 and logical
    std::u16string text = {};
    std::vector<std::pair<std::string, std::shared_ptr<cxArray_tag const>>> fields = {}; ///< of a 1×1 struct
    void const* bytes = nullptr; ///< the elements of any other numeric type; not owned
    std::vector<std::shared_ptr<cxArray_tag const>> cells = {};
    std::string className = {};        ///< of an object, such as "FXP.AlgoClassifier"
    std::shared_ptr<void> object = {}; ///< copies of the array are handles to the same object

    /// Returns a field's value, or null when there is no field of this name.
    cxArray_tag const* field(std::string const& aName) const;
};

/// Returns the column count as the host defines it: the product of all dimensions but the first.
inline std::uint64_t cxGetN(cxArray_tag const& aArray)
{
    return std::reduce(aArray.dimensions.begin() + 1, aArray.dimensions.end(), std::uint64_t{1}, std::multiplies{});
}

inline std::uint64_t cxGetNumberOfElements(cxArray_tag const& aArray) { return aArray.dimensions[0] * cxGetN(aArray); }
inline bool cxIsEmpty(cxArray_tag const& aArray) { return cxGetNumberOfElements(aArray) == 0; }
inline bool cxIsScalar(cxArray_tag const& aArray) { return cxGetNumberOfElements(aArray) == 1; }

/// Logical values and characters don't count as numbers.
inline bool cxIsNumeric(cxArray_tag const& aArray)
{
    return aArray.classId == cxDOUBLE_CLASS || aArray.classId == cxINT32_CLASS;
}

/// Returns the real part of the first element of a numeric or logical array, or 0 for an empty one.
KTPLATFORM_API double cxGetScalar(cxArray_tag const& aArray);

/// Returns the raw elements of a numeric array.
inline char const* cxGetData(cxArray_tag const& aArray)
{
    if (aArray.bytes != nullptr) return static_cast<char const*>(aArray.bytes);
    if (aArray.classId == cxINT32_CLASS) return reinterpret_cast<char const*>(aArray.integers.data());
    return reinterpret_cast<char const*>(aArray.doubles.data());
}

// The caller owns a new array. These functions return null when the host is out of memory.

KTPLATFORM_API cxArray_tag* cxCreateStructMatrix(std::size_t aRows, std::size_t aColumns, int aFieldCount,
                                                 char const** aNames);
KTPLATFORM_API cxArray_tag* cxCreateString(char const* aText);
KTPLATFORM_API cxArray_tag* cxCreateString_UTF16(char16_t const* aText);
KTPLATFORM_API cxArray_tag* cxCreateDoubleScalar(double aValue);
KTPLATFORM_API cxArray_tag* cxCreateLogicalScalar(bool aValue);
/// Creates a scalar of the class int32.
KTPLATFORM_API cxArray_tag* cxCreateNumericScalar(std::int32_t aValue);
/// Creates zeros of the class double or int32. Here and for cells, a single dimension gives a column vector.
KTPLATFORM_API cxArray_tag* cxCreateNumericArray(std::size_t aDimensionCount, std::size_t const* aDimensions,
                                                 cxClassID aClass);
/// The cells of the new array are null until they are set.
KTPLATFORM_API cxArray_tag* cxCreateCellArray(std::size_t aDimensionCount, std::size_t const* aDimensions);
/// Creates a scalar that shares the ownership of an object of the host class `aClassName`.
KTPLATFORM_API cxArray_tag* omCreateKOBJScalar(std::string aClassName, std::shared_ptr<void> aObject);
KTPLATFORM_API void cxDestroyArray(cxArray_tag* aArray);

/// Returns the index of the new field, or -1 when the host is out of memory.
KTPLATFORM_API int cxAddField(cxArray_tag* aStruct, char const* aName);
/// The struct takes ownership of the value.
KTPLATFORM_API void cxSetFieldByNumber(cxArray_tag* aStruct, std::size_t aIndex, int aField, cxArray_tag* aValue);
/// The cell array takes ownership of the value.
KTPLATFORM_API void cxSetCell(cxArray_tag* aCells, std::size_t aIndex, cxArray_tag* aValue);

namespace matrix::detail {

/// Creates a matrix of zeros of the class double or int32. Returns null when the host is out of memory.
KTPLATFORM_API cxArray_tag* create_numeric(std::size_t aRows, std::size_t aColumns, cxClassID aClass,
                                           cxComplexity aComplexity, int /*always 0*/, void* /*always null*/);

struct cxDestroy_deleter {
    void operator()(cxArray_tag* aArray) const { cxDestroyArray(aArray); }
};

} // namespace matrix::detail

namespace ktvarnex {

using cxArrayPtr = std::unique_ptr<cxArray_tag, matrix::detail::cxDestroy_deleter>;

/// Takes ownership of a new array. Throws `bad_alloc` for null, which means that the host could not create it.
inline cxArrayPtr ownCreated(cxArray_tag* aArray)
{
    if (aArray == nullptr) throw std::bad_alloc();
    return cxArrayPtr(aArray);
}

/// For tests: lets the next `aCreations` creations of arrays or fields succeed and the one after them fail.
KTPLATFORM_API void cxFailAfter(int aCreations);

} // namespace ktvarnex
