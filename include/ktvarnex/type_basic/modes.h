#pragma once

#include <cstdint>

/// The rounding and overflow modes, and the other small enumerations that operations take.

/// How a value between two stored integers is rounded.
typedef enum fxpModeRounding_tag : std::uint32_t {
    FXP_ROUND_ZERO = 0,
    FXP_ROUND_NEAR = 1, ///< nearest, ties towards plus infinity
    FXP_ROUND_CEIL = 2,
    FXP_ROUND_FLOOR = 3,
    FXP_ROUND_SIMPLEST = 4,   ///< the cheapest mode for the operation: floor or towards zero
    FXP_ROUND_NEAR_CV = 5,    ///< nearest, ties away from zero
    FXP_ROUND_CONVERGENT = 6, ///< nearest, ties to even
} fxpModeRounding;

namespace ktvarnex {

/// Whether a mode can round a positive value up.
constexpr bool canRoundUp(fxpModeRounding aRounding)
{
    return aRounding == FXP_ROUND_NEAR || aRounding == FXP_ROUND_CEIL || aRounding == FXP_ROUND_NEAR_CV ||
           aRounding == FXP_ROUND_CONVERGENT;
}

} // namespace ktvarnex

/// What happens to a value outside its type's range.
typedef enum fxpModeOverflow_tag : std::uint32_t {
    FXP_OVERFLOW_WRAP = 0,
    FXP_OVERFLOW_SATURATE = 1,
} fxpModeOverflow;

/// The modes of an array operation. Casts read only `rounding` and `overflow`; `typeChoice` is copied along when a cast
/// is split into two steps. The library's own calls pass 2.
struct fxpOperationChoices {
    fxpModeRounding rounding;
    fxpModeOverflow overflow;
    std::uint32_t typeChoice;
};
static_assert(sizeof(fxpOperationChoices) == 12);

/// The sign of an input of a sum.
enum fxpSign : std::uint32_t { FXP_SIGN_PLUS = 0, FXP_SIGN_MINUS = 1 };

/// Whether an input of a product multiplies or divides.
enum class MulDivOperator : std::uint32_t { MULTIPLY = 0, DIVIDE = 1 };
