#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// Whether an operation on mixed types is computed in floating point, and in which format.

/// Whether the result is floating: yes, no (then it is fixed point), or not decided.
enum fxpDtRuleFloatPtStatus : std::int32_t {
    FXP_DTRULE_FLOATPT_YES = 0,
    FXP_DTRULE_FLOATPT_NO = 1,
    FXP_DTRULE_FLOATPT_UNDECIDED = 2,
};

namespace ktvarnex {

/// The larger one wins.
enum class FloatPriority : std::int32_t { Half = 0, Single = 1, Double = 2 };

} // namespace ktvarnex

namespace DatatypeRules {

/// Whether half precision doesn't hold all values of a type.
KTVARNEX_API bool typeExceedsHalf(fxpDataTypeProp const& aType);

/// The floating type in which a product or quotient is computed that involves these three types, in any order.
KTVARNEX_API fxpDataTypeProp getMixedFloatMulDivOperationType(VarnexClientInterface const* aClient,
                                                              fxpDataTypeProp const& aFirst,
                                                              fxpDataTypeProp const& aSecond,
                                                              fxpDataTypeProp const& aThird);

} // namespace DatatypeRules
