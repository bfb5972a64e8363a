#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <functional>

/// Conversions of whole arrays, from any data type into any other. Null when all is done or when the block's client
/// holds an error; a diagnostic ends the conversion before its element is written.
///
///     fxpArrayProp_tag in, out;
///     fxpArrayProp_Set_Scalar(&in, false, &kDoubleType, &kDoubleType);
///     fxpArrayProp_Set_Scalar(&out, false, &type, &type);
///     in.numElements = out.numElements = count;
///     const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
///     fxpConvert(&block, stored, &out, values, &in, &choices);

/// A single input element is converted into every output element. A real input makes complex outputs with a zero
/// imaginary part. The block may be null: then nobody hears of wraps and saturations.
KTVARNEX_API tssvDiagnosticImpl* fxpConvert(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                            void const* aIn, fxpArrayProp_tag const* aInArray,
                                            fxpOperationChoices const* aChoices);

/// Writes true where the real-world value isn't zero, and everywhere for an empty input.
KTVARNEX_API tssvDiagnosticImpl* fxpConvert_Thin2Bool(fxpBlockProperties* aBlock, void* aOut,
                                                      fxpArrayProp_tag const* aOutArray, void const* aIn,
                                                      fxpArrayProp_tag const* aInArray);

namespace ktvarnex {

using FxpConvertKernel = std::function<tssvDiagnosticImpl*(fxpScalarOversized const&, fxpScalarOversized*)>;

} // namespace ktvarnex

/// The conversion of one element, decided once for many. It stays empty when that fails.
KTVARNEX_API tssvDiagnosticImpl* fxpSelectConvertKernel(ktvarnex::FxpConvertKernel& aKernel, fxpBlockProperties* aBlock,
                                                        fxpDataTypeProp const* aInType, fxpDataTypeProp const* aOutType,
                                                        int aRounding, int aOverflow);
