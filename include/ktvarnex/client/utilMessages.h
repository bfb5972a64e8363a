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

} // namespace TessarilFixedPoint::util
