#include "mpr/designRange/valueText.h"

#include "ownNames.h"
#include "type_basic/container.h"

#include <ktplatform/text.h>
#include <ktplatform/typeTable.h>

#include <algorithm>

/// Returns the host's name for the container of a type. A half lies in an unsigned integer, a word of more than 64 bits
/// in several "uint64"; an unknown mode counts as boolean.
static std::string containerTypeName(fxpDataTypeProp const& aType)
{
    if (isDoubleOrScaledDouble(aType)) return "double";
    if (isSingleMode(aType)) return "single";
    if (!isFixedPoint(aType) && aType.mode != FXP_MODE_HALF) return "logical";
    const int bits = aType.wordLength;
    const bool hasSign = isFixedPoint(aType) && isSigned(aType) && bits <= 64;
    return (hasSign ? "int" : "uint") + std::to_string(8 * containerSize(std::min(bits, 64)));
}

static std::string containerTypeExpr(std::string const& aText, fxpDataTypeProp const& aType)
{
    return containerTypeName(aType) + "(" + aText + ")";
}

/// A stored integer of at most 64 bits as a value of its container: "int16(-5)".
static std::string integerExpr(mpr::Element const& aElement)
{
    const Int128 stored = mpr::storedInteger(aElement).asShort();
    return containerTypeExpr(stored < 0 ? std::to_string(std::int64_t(stored)) : std::to_string(std::uint64_t(stored)),
                             aElement.type);
}

/// Returns the two arguments of `fi` that give a stored integer. The hexadecimal form, and the integer of a half-mode
/// type, have no minus sign: a negative value is written as its two's complement in the word length.
static std::string storedIntegerArguments(mpr::Element const& aElement)
{
    fxpDataTypeProp unsignedType = aElement.type;
    unsignedType.isSigned = 0;
    const mpr::Element bits = {aElement.data, unsignedType};
    if (aElement.type.wordLength > 64) return "'hex','" + hexDigits(mpr::storedInteger(bits)) + "'";
    return "'int'," + integerExpr(isFixedPoint(aElement.type) ? aElement : bits);
}

std::string formatValueAsFiText(mpr::Element const& aElement)
{
    fxpDataTypeProp const& type = aElement.type;
    if (isDoubleMode(type)) return tssv_dtoa_fitools(mpr::toDouble(aElement));
    if (isSingleMode(type)) return containerTypeExpr(tssv_stoa_fitools(float(mpr::toDouble(aElement))), type);
    if (isBoolean(type) || isBuiltinInteger(type)) return integerExpr(aElement);

    const std::optional<double> decimal = isScaledDouble(type) ? mpr::toDouble(aElement) : mpr::exactDouble(aElement);
    const std::string value = decimal ? tssv_dtoa_fitools(*decimal) : storedIntegerArguments(aElement);
    if (type.mode == FXP_MODE_HALF) return "fi(" + value + ",'DataType','Half')";

    std::string typeArguments;
    FxpDT::fxpDataTypeToConstructorString_FixptGuts(typeArguments, type, FxpDT::preferFractionLength);
    return decimal ? "fi(" + value + "," + typeArguments + ")" : "fi([]," + typeArguments + "," + value + ")";
}
