#include <ktvarnex/type_basic/fxpArrayProp.h>

#include "type_basic/subscripts.h"

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <numeric>

bool fxpArrayPropIsClean(fxpArrayProp_tag const* aArray) { return aArray->state < 2; }
unsigned int fxpArrayProp_GetDtSize(fxpArrayProp_tag const* aArray) { return aArray->elementSize; }

unsigned int fxpArrayProp_Set_Scalar(fxpArrayProp_tag* aArray, int aIsComplex, fxpDataTypeProp const* aLoggingDataType,
                                     fxpDataTypeProp const* aDataType)
{
    aArray->isDiscontiguous = 0;
    aArray->isComplex = aIsComplex;
    aArray->numElements = 1;
    aArray->numDimensions = 1;
    aArray->numRows = 1;
    aArray->numColumns = 1;
    aArray->state = 1;
    aArray->loggingDataType = aLoggingDataType;
    aArray->dataType = aDataType;
    return aArray->elementSize = fxpDataTypeProp_GetSize(aLoggingDataType);
}

unsigned int fxpArrayProp_Set_CxArray(fxpArrayProp_tag* aArray, fxpBlockProperties*, cxArray_tag const* aHostArray,
                                      fxpDataTypeProp const* aLoggingDataType, fxpDataTypeProp const* aDataType,
                                      int aState)
{
    fxpArrayProp_Set_Scalar(aArray, aHostArray->isComplex, aLoggingDataType, aDataType);
    aArray->numDimensions = std::int32_t(aHostArray->dimensions.size());
    aArray->numRows = aHostArray->dimensions.front();
    aArray->numColumns = cxGetN(*aHostArray);
    aArray->numElements = aArray->numRows * aArray->numColumns;
    aArray->state = aState;
    return aArray->elementSize;
}

std::uint64_t getElementCountFromDims(std::vector<std::uint64_t> const& aDims)
{
    return std::accumulate(aDims.begin(), aDims.end(), std::uint64_t{1}, std::multiplies{});
}

std::vector<std::uint64_t> getStridesFromDims(std::vector<std::uint64_t> const& aDims)
{
    std::vector<std::uint64_t> strides(aDims.size());
    std::exclusive_scan(aDims.begin(), aDims.end(), strides.begin(), std::uint64_t{1}, std::multiplies{});
    return strides;
}

std::vector<std::uint64_t> getSubscriptsFromLinearIndex(std::vector<std::uint64_t> const& aDims, std::uint64_t aIndex)
{
    std::vector<std::uint64_t> const strides = getStridesFromDims(aDims);
    std::vector<std::uint64_t> subscripts(aDims.size(), 1);
    for (std::size_t k = aDims.size(); k-- > 0;) {
        if (strides[k] == 0) continue;
        subscripts[k] += aIndex / strides[k];
        aIndex %= strides[k];
    }
    return subscripts;
}

std::uint64_t getLinearIndexFromSubscripts(std::vector<std::uint64_t> const& aDims,
                                           std::vector<std::uint64_t> const& aSubscripts)
{
    std::vector<std::uint64_t> const strides = getStridesFromDims(aDims);
    return std::inner_product(strides.begin(), strides.end(), aSubscripts.begin(), std::uint64_t{0});
}
