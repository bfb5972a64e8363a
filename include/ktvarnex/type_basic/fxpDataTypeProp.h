#pragma once

#include <cstddef>
#include <cstdint>

/// The record that describes a data type. Every layer of the library passes it beside the values.

/// The kind of number that a type describes. Records come from callers, so any 32-bit value can occur; 6 and above are
/// invalid.
enum fxpModeDataType : std::uint32_t {
    FXP_MODE_FIXPT = 0,
    FXP_MODE_SCALED_DOUBLE = 1, ///< a double that carries a fixed-point scaling, but is not rounded to it
    FXP_MODE_DOUBLE = 2,
    FXP_MODE_SINGLE = 3,
    FXP_MODE_BOOLEAN = 4,
    FXP_MODE_HALF = 5,
};

/// Whether a data-type override acts on the type.
enum fxpDataTypeDTOMode : std::uint32_t { FXP_DTO_ALLOWED = 0, FXP_DTO_EXEMPT = 1 };

/// The largest word length of a registered type and of a fat value.
inline constexpr int FXP_MAX_BITS = 128;

/// A data type. The stored integer Q stands for the real-world value
///     slopeAdjustmentFactor * 2^fixedExponent * Q + bias
/// The slope adjustment factor must lie in [1, 2): outside, conversions and arithmetic give wrong values.
/// `FXP::DataType::fixptT` takes any slope and splits it accordingly.
///
/// The environment's type table keeps such records and hands them out by address, so the layout is fixed.
/// `dataType.h` has functions that build and classify records.
struct fxpDataTypeProp {
    fxpModeDataType mode;
    std::uint32_t isSigned; ///< only 1 means signed
    std::int32_t wordLength;
    std::uint32_t exponentBits; ///< 11 for double, 8 for single, 5 for half, otherwise 0
    std::int32_t fixedExponent;
    double slopeAdjustmentFactor; ///< in [1, 2)
    double bias;
    fxpDataTypeDTOMode dtoMode;

    /// Compares all fields except `mode` and `dtoMode`. `sameType` compares the mode as well.
    bool isEqualIgnoreMode(fxpDataTypeProp const& aOther) const
    {
        return isSigned == aOther.isSigned && wordLength == aOther.wordLength && exponentBits == aOther.exponentBits &&
               fixedExponent == aOther.fixedExponent && slopeAdjustmentFactor == aOther.slopeAdjustmentFactor &&
               bias == aOther.bias;
    }
};

static_assert(sizeof(fxpDataTypeProp) == 48 && offsetof(fxpDataTypeProp, slopeAdjustmentFactor) == 24 &&
              offsetof(fxpDataTypeProp, dtoMode) == 40);
