#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstddef>
#include <cstdint>

struct cxArray_tag;
class fxpBlockProperties;

/// Describes the elements behind a data pointer; it owns nothing. Callers fill it, so the layout is fixed.
/// Element i lies `elementSize` * i bytes from the start, twice that when complex: real part, imaginary part.
struct fxpArrayProp_tag {
    std::uint32_t isDiscontiguous = 0; ///< 1: the data pointer is a table with one pointer an element
    std::uint32_t isComplex = 0;
    std::uint64_t numElements = 0;
    std::int32_t numDimensions = 0;
    std::uint64_t numRows = 0;
    std::uint64_t numColumns = 0; ///< the product of all dimensions but the first
    std::uint64_t const* dimensions = nullptr;
    std::uint64_t width = 0; ///< the elements it stands for: a single element of another width is one value repeated
    std::int32_t state = 0;  ///< clean below 2
    std::uint32_t elementSize = 0;
    fxpDataTypeProp const* loggingDataType = nullptr; ///< how the same bits are read for instrumentation
    fxpDataTypeProp const* dataType = nullptr;
    std::uint8_t isRowMajor = 0; ///< of an output: a collapsing operation walks its input row by row
};
static_assert(sizeof(fxpArrayProp_tag) == 88 && offsetof(fxpArrayProp_tag, width) == 48 &&
              offsetof(fxpArrayProp_tag, isRowMajor) == 80);

KTVARNEX_API bool fxpArrayPropIsClean(fxpArrayProp_tag const* aArray);
KTVARNEX_API unsigned int fxpArrayProp_GetDtSize(fxpArrayProp_tag const* aArray);

/// Describe one element, or all elements of a host array, and return the element size. `dimensions`, `width`
/// and `isRowMajor` stay as they are: who needs them sets them. The block context isn't used and may be null.
KTVARNEX_API unsigned int fxpArrayProp_Set_Scalar(fxpArrayProp_tag* aArray, int aIsComplex,
                                                  fxpDataTypeProp const* aLoggingDataType,
                                                  fxpDataTypeProp const* aDataType);
KTVARNEX_API unsigned int fxpArrayProp_Set_CxArray(fxpArrayProp_tag* aArray, fxpBlockProperties* aBlock,
                                                   cxArray_tag const* aHostArray,
                                                   fxpDataTypeProp const* aLoggingDataType,
                                                   fxpDataTypeProp const* aDataType, int aState);
