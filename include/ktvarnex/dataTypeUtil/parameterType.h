#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace DatatypeRules {

/// A parameter with its range; the range may be missing.
struct DblValMinMaxCxArray {
    ktvarnex::cxArrayPtr values, minimum, maximum;
};

} // namespace DatatypeRules

namespace VARNEX {

/// The type in which a parameter is quantized. Floating types stay; any other becomes a binary-point type that suits
/// the values best in the same word length.
KTVARNEX_API fxpDataTypeProp getParameterQuantizationDataType(VarnexClientInterface const& aClient,
                                                              fxpDataTypeProp const& aType,
                                                              DatatypeRules::DblValMinMaxCxArray const& aParameter);

} // namespace VARNEX
