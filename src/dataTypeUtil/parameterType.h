#pragma once

#include "client/VarnexClientInterface.h"
#include "export.h"
#include "platform/hostArray.h"
#include "type_basic/fxpDataTypeProp.h"

namespace DatatypeRules {

/// A parameter with its range; the range may be missing.
struct DblValMinMaxCxArray {
    cxArrayPtr values, minimum, maximum;
};

} // namespace DatatypeRules

namespace VARNEX {

/// The type in which a parameter is quantized. Floating types stay; any other becomes a binary-point type that suits
/// the values best in the same word length.
KTVARNEX_API fxpDataTypeProp getParameterQuantizationDataType(VarnexClientInterface const& aClient,
                                                              fxpDataTypeProp const& aType,
                                                              DatatypeRules::DblValMinMaxCxArray const& aParameter);

} // namespace VARNEX
