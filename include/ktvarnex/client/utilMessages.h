#pragma once

#include <ktplatform/message.h>

#include <string>

/// Messages about arithmetic and data types that both the library and its callers build.

namespace ktvarnex {

/// The component of these messages in the host's catalogue.
inline constexpr char kUtilComponent[] = "TessarilFixedPoint:util";

} // namespace ktvarnex

namespace TessarilFixedPoint::util {

/// Names the element of the model that a problem comes from.
struct fxpThisOriginatedFrom : resource_core::BaseMsgID {
    explicit fxpThisOriginatedFrom(std::u16string const& aIdentifier)
        : BaseMsgID(ktvarnex::kUtilComponent, "fxpThisOriginatedFrom", aIdentifier)
    {
    }
};

/// A type has more than 128 bits. The argument is the text of `fxpThisOriginatedFrom`, or empty.
struct IllegalFixedPointDataType_too_many_bits : resource_core::BaseMsgID {
    explicit IllegalFixedPointDataType_too_many_bits(std::u16string const& aOrigin)
        : BaseMsgID(ktvarnex::kUtilComponent, "IllegalFixedPointDataType_too_many_bits", aOrigin)
    {
    }
};

/// A type has a mode that isn't known, or half precision while that is switched off. The argument is the client's
/// identifier or the text of `fxpThisOriginatedFrom`.
struct IllegalFixedPointDataType_unknown_data_type_mode : resource_core::BaseMsgID {
    explicit IllegalFixedPointDataType_unknown_data_type_mode(std::u16string const& aOrigin)
        : BaseMsgID(ktvarnex::kUtilComponent, "IllegalFixedPointDataType_unknown_data_type_mode", aOrigin)
    {
    }
};

/// A parameter is NaN, and its type, whose identifier is the second argument, has no NaN.
struct AttemptconvertNaN2Fix : resource_core::BaseMsgID {
    AttemptconvertNaN2Fix(std::string const& aParameter, std::string const& aType)
        : BaseMsgID(ktvarnex::kUtilComponent, "AttemptconvertNaN2Fix", aParameter, aType)
    {
    }
};

} // namespace TessarilFixedPoint::util

namespace TessarilBlock::Foundation {

/// The library has no record of a block's data type. The argument is the client's identifier.
struct FXP_UnsupportedType : resource_core::BaseMsgID {
    explicit FXP_UnsupportedType(std::u16string const& aIdentifier)
        : BaseMsgID("TessarilBlock:Foundation", "FXP_UnsupportedType", aIdentifier)
    {
    }
};

} // namespace TessarilBlock::Foundation
