#include "mpr/designRange/valueText.h"

#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/containerTypeNames.h"

#include <ktplatform/text.h>
#include <ktplatform/typeTable.h>

#include <algorithm>
#include <cinttypes>

static std::string containerTypeExpr(std::string const& aText, fxpDataTypeProp const& aType)
{
    return getContainerTypeName(aType) + ("(" + aText + ")");
}

/// A stored integer of at most 64 bits as a value of its container: "int16(-5)".
static std::string integerExpr(mpr::Element const& aElement)
{
    const Int128 stored = mpr::storedInteger(aElement).asShort();
    return containerTypeExpr(stored < 0 ? std::to_string(std::int64_t(stored)) : std::to_string(std::uint64_t(stored)),
                             aElement.type);
}

/// Lower-case digits without leading zeros.
static std::string hexDigits(Integer const& aMagnitude)
{
    const std::int64_t top = std::max<std::int64_t>(aMagnitude.length() - 1, 0) / 64;
    std::string digits;
    for (std::int64_t index = top; index >= 0; --index) {
        char chunk[17];
        utSNprintf(chunk, sizeof chunk, "%0*" PRIx64, index == top ? 1 : 16, aMagnitude.magnitudeWord(index));
        digits += chunk;
    }
    return digits;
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
