#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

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
