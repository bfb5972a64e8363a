#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The type in which a block parameter, such as a gain, is quantized.

namespace DatatypeRules {

/// A parameter's values and its design range, as host arrays of doubles. `minimum` and `maximum` may be null.
struct DblValMinMaxCxArray {
    ktvarnex::cxArrayPtr values, minimum, maximum;
};

} // namespace DatatypeRules

namespace VARNEX {

/// Returns double, single and half unchanged. Any other type becomes a binary-point type of the same sign and word
/// length, with the best precision that holds the values and the range. If none of them gives an exponent (no values,
/// zeros, negative values in an unsigned type), it is -1000. The switch `BetterParameterQuantization` widens the word
/// to at least half the target's int.
KTVARNEX_API fxpDataTypeProp getParameterQuantizationDataType(VarnexClientInterface const& aClient,
                                                              fxpDataTypeProp const& aType,
                                                              DatatypeRules::DblValMinMaxCxArray const& aParameter);

} // namespace VARNEX
