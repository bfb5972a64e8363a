#pragma once

#include <cstdint>

/// How bits that don't fit below the last place are dropped.
typedef enum fxpModeRounding_tag : std::uint32_t {
    FXP_ROUND_ZERO = 0,
    FXP_ROUND_NEAR = 1, ///< nearest, ties towards plus infinity
    FXP_ROUND_CEIL = 2,
    FXP_ROUND_FLOOR = 3,
    FXP_ROUND_SIMPLEST = 4,   ///< whatever is cheapest where it is asked: the caller of the arithmetic decides
    FXP_ROUND_NEAR_CV = 5,    ///< nearest, ties away from zero
    FXP_ROUND_CONVERGENT = 6, ///< nearest, ties to even
} fxpModeRounding;

namespace ktvarnex {

/// Whether a mode can make a positive value larger.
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

/// The options that an array operation takes last. Casts read the first two words only; the third one
/// travels along to the choice of intermediate types.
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
