#pragma once

#include <cstddef>
#include <cstdint>

/// What kind of number a type describes. Records come from outside: any 32-bit value can stand here, and
/// one of 6 or more is no proper type.
enum fxpModeDataType : std::uint32_t {
    FXP_MODE_FIXPT = 0,
    FXP_MODE_SCALED_DOUBLE = 1,
    FXP_MODE_DOUBLE = 2,
    FXP_MODE_SINGLE = 3,
    FXP_MODE_BOOLEAN = 4,
    FXP_MODE_HALF = 5,
};

/// Whether a data-type override acts on the type.
enum fxpDataTypeDTOMode : std::uint32_t { FXP_DTO_ALLOWED = 0, FXP_DTO_EXEMPT = 1 };

/// The largest word length of a type.
inline constexpr int FXP_MAX_BITS = 128;

/// A data type. The stored integer Q stands for the real-world value
///     slopeAdjustmentFactor * 2^fixedExponent * Q + bias
/// The environment's type table keeps such records and hands them out by address, so the layout is fixed.
/// Ask `dataType.h` about a record instead of testing its fields.
struct fxpDataTypeProp {
    fxpModeDataType mode;
    std::uint32_t isSigned;
    std::int32_t wordLength;
    std::uint32_t exponentBits;
    std::int32_t fixedExponent;
    double slopeAdjustmentFactor;
    double bias;
    fxpDataTypeDTOMode dtoMode;

    /// Equal in everything that describes values, except the kind of number.
    /// "The same type" asks for the mode as well: `sameType`.
    bool isEqualIgnoreMode(fxpDataTypeProp const& aOther) const
    {
        return isSigned == aOther.isSigned && wordLength == aOther.wordLength && exponentBits == aOther.exponentBits &&
               fixedExponent == aOther.fixedExponent && slopeAdjustmentFactor == aOther.slopeAdjustmentFactor &&
               bias == aOther.bias;
    }
};

static_assert(sizeof(fxpDataTypeProp) == 48 && offsetof(fxpDataTypeProp, slopeAdjustmentFactor) == 24 &&
              offsetof(fxpDataTypeProp, dtoMode) == 40);
