#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstddef>
#include <cstdint>

/// The array descriptor, which every array operation takes beside each data pointer.

struct cxArray_tag;
class fxpBlockProperties;

/// Describes the elements behind a data pointer and owns nothing. Callers fill it in, so its layout is fixed. Element i
/// starts i * `elementSize` bytes into the data. A complex element takes twice that size: its real part, then its
/// imaginary part.
struct fxpArrayProp_tag {
    std::uint32_t isDiscontiguous = 0; ///< 1: the data is a table with one pointer for each element
    std::uint32_t isComplex = 0;
    std::uint64_t numElements = 0;
    std::int32_t numDimensions = 0;
    std::uint64_t numRows = 0;
    std::uint64_t numColumns = 0; ///< the product of all dimensions but the first
    std::uint64_t const* dimensions = nullptr;
    /// The number of elements that the array stands for. An array of one element and a larger width is that value
    /// repeated.
    std::uint64_t width = 0;
    std::int32_t state = 0; ///< below 2 means clean, see `fxpArrayPropIsClean`
    std::uint32_t elementSize = 0;
    fxpDataTypeProp const* loggingDataType = nullptr; ///< the type under which the same bits are logged
    fxpDataTypeProp const* dataType = nullptr;
    std::uint8_t isRowMajor = 0; ///< set on an output: a collapsing operation reads its input in row-major order
};
static_assert(sizeof(fxpArrayProp_tag) == 88 && offsetof(fxpArrayProp_tag, width) == 48 &&
              offsetof(fxpArrayProp_tag, isRowMajor) == 80);

/// Whether `state` is below 2.
KTVARNEX_API bool fxpArrayPropIsClean(fxpArrayProp_tag const* aArray);
/// Returns `elementSize`.
KTVARNEX_API unsigned int fxpArrayProp_GetDtSize(fxpArrayProp_tag const* aArray);

/// These fill in a descriptor for one element, or for a host array, and return the element size. They leave
/// `dimensions`, `width` and `isRowMajor` unchanged: set those yourself where an operation reads them. The descriptor
/// keeps the two type pointers. The block is not used and may be null.
KTVARNEX_API unsigned int fxpArrayProp_Set_Scalar(fxpArrayProp_tag* aArray, int aIsComplex,
                                                  fxpDataTypeProp const* aLoggingDataType,
                                                  fxpDataTypeProp const* aDataType);
KTVARNEX_API unsigned int fxpArrayProp_Set_CxArray(fxpArrayProp_tag* aArray, fxpBlockProperties* aBlock,
                                                   cxArray_tag const* aHostArray,
                                                   fxpDataTypeProp const* aLoggingDataType,
                                                   fxpDataTypeProp const* aDataType, int aState);
