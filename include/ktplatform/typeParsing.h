#pragma once

#include <ktplatform/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <optional>
#include <string_view>

/// Data types from their texts. The result is empty for any text that is not of the form described, and for a word
/// length below 1, a slope that is not positive, or a slope or bias that is not finite.

/// The inverse of `fxpDataTypeToIdentifierString`. Each type has one name: "int16" is known, "sfix16" is not.
KTPLATFORM_API std::optional<fxpDataTypeProp> identifierStringToFxpDataType(std::string_view aText);

/// A fixed-point type from a call of `fixdt` with plain decimal numbers. Its slope adjustment is brought into [1, 2).
///     fixdt(1, 16)                signedness (0 or 1), word length
///     fixdt(1, 16, 4)             ..., fraction length
///     fixdt(1, 16, 0.1, 10)       ..., slope, bias
///     fixdt(1, 16, 1.5, -4, 10)   ..., slope adjustment, fixed exponent, bias
KTPLATFORM_API std::optional<fxpDataTypeProp> constructorStringToFxpDataType(std::string_view aText);
