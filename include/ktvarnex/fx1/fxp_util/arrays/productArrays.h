#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <vector>

/// Products of arrays. Every product and every partial sum is rounded and fitted into the output's type; there is no
/// wider accumulator. So a negative term of a complex, dot or matrix product can saturate in an unsigned output, even
/// if the whole sum fits, and even if the output's bias would hold the term. Checks, reports and returned diagnostics
/// work as fxpConvert.h describes.

/// Multiplies element by element. An input of one element is used for every output element.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiply(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                             void const* aFirst, fxpArrayProp_tag const* aFirstArray,
                                             void const* aSecond, fxpArrayProp_tag const* aSecondArray,
                                             fxpOperationChoices const* aChoices);
/// Adds the element-wise products to the output, whose type must have no bias.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyAccum(fxpBlockProperties* aBlock, void* aOut,
                                                  fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                  fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                  fxpArrayProp_tag const* aSecondArray,
                                                  fxpOperationChoices const* aChoices);
/// Writes the sum of conj(first[i]) * second[i] to the only element of the output.
KTVARNEX_API tssvDiagnosticImpl* fxpDotProduct(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                               fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                               fxpArrayProp_tag const* aSecondArray,
                                               fxpOperationChoices const* aChoices);
/// Writes re^2 + im^2 of each element.
KTVARNEX_API tssvDiagnosticImpl* fxpMagSquared(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);

/// Multiplies the elements along the zero-based `aDimension`, or all elements if it is -1. The input's descriptor needs
/// its `numDimensions`, `dimensions` and `width`, the output's its `width`.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyCollapse(fxpBlockProperties* aBlock, void* aOut,
                                                     fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                     fxpArrayProp_tag const* aInArray, int aDimension,
                                                     fxpOperationChoices const* aChoices);
/// Multiplies `aCount` input elements that lie `aSpacing` elements apart into one output element.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyCollapseHelper(fxpBlockProperties* aBlock, void* aOut,
                                                           fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                           fxpArrayProp_tag const* aInArray, unsigned long aSpacing,
                                                           unsigned long aCount, fxpOperationChoices const* aChoices);

/// Multiplies column-major matrices whose sizes are given by `numRows` and `numColumns`. If the sizes disagree or an
/// input is discontiguous, that is reported and nothing is computed. Unless `aStoresDirectly` is set, each result is
/// cast into the output's `loggingDataType` and written in that type, which must fit `elementSize`. The output must not
/// overlap an input.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyMatrix(fxpBlockProperties* aBlock, void* aOut,
                                                   fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                   fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                   fxpArrayProp_tag const* aSecondArray,
                                                   fxpOperationChoices const* aChoices, bool aStoresDirectly);
/// Adds the matrix product to the output, whose type must have no bias. The output must not overlap an input.
KTVARNEX_API tssvDiagnosticImpl* fxpMultiplyMatrixAccum(fxpBlockProperties* aBlock, void* aOut,
                                                        fxpArrayProp_tag const* aOutArray, void const* aFirst,
                                                        fxpArrayProp_tag const* aFirstArray, void const* aSecond,
                                                        fxpArrayProp_tag const* aSecondArray,
                                                        fxpOperationChoices const* aChoices);

/// Multiplies two complex fat values. While the block logs, the four partial products and the two sums are logged, or
/// appended to `aValues` if that is not null.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoMultiplyComplex_LogMinMax(
    fxpBlockProperties* aBlock, fxpScalarOversizedComplex_tag* aOut, fxpDataTypeProp const* aOutType,
    fxpScalarOversizedComplex_tag aFirst, fxpDataTypeProp const* aFirstType, fxpScalarOversizedComplex_tag aSecond,
    fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow, std::vector<double>* aValues);
