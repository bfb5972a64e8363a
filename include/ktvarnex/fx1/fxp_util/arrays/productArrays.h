#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <vector>

/// Products of arrays. Every product and every partial sum is rounded into the output's type; nothing is kept wider.

/// Element by element; a single element of either input serves all.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiply(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aFirst, fxpArrayProp_tag const* aFirstArray,
                                             void const* aSecond, fxpArrayProp_tag const* aSecondArray,
                                             fxpOperationChoices const* aChoices);
/// Added to what the output holds.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyAccum(fxpBlockProperties* aBlock, void* aOut,
                                                  fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                  fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                  fxpArrayProp_tag const* aSecondArray,
                                                  fxpOperationChoices const* aChoices);
/// The first input is conjugated.
KTVARNEX_API tssvDiagnosticImpl* fxpDotProduct(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                               fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                               fxpArrayProp_tag const* aSecondArray,
                                               fxpOperationChoices const* aChoices);
KTVARNEX_API tssvDiagnosticImpl* fxpMagSquared(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

/// All elements along a dimension, or all there are with -1.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
/// So many elements, the given number apart.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyCollapseHelper(fxpBlockProperties* aBlock, void* aOut,
                                                           fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                           fxpArrayProp_tag const* aInArray, unsigned long aSpacing,
                                                           unsigned long aCount, fxpOperationChoices const* aChoices);

/// The matrix product. Without `aStoresDirectly` the results are cast into the logging type, and written in it.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyMatrix(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                   fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                   fxpArrayProp_tag const* aSecondArray,
                                                   fxpOperationChoices const* aChoices, bool aStoresDirectly);
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyMatrixAccum(fxpBlockProperties* aBlock, void* aOut,
                                                        fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                        fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                        fxpArrayProp_tag const* aSecondArray,
                                                        fxpOperationChoices const* aChoices);

/// One complex product. All its parts are logged, or collected in the vector.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoMultiplyComplex_LogMinMax(
    fxpBlockProperties* aBlock, fxpScalarOversizedComplex_tag* aOut, fxpDataTypeProp const* aOutType,
    fxpScalarOversizedComplex_tag aFirst, fxpDataTypeProp const* aFirstType, fxpScalarOversizedComplex_tag aSecond,
    fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow, std::vector<double>* aValues);
