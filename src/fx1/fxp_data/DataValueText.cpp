/*
 * Turns stored numbers into text and text back into stored numbers. Parsing sends text with a
 * decimal point through a double and other text through a 128-bit integer gathered digit by digit.
 * Both routes usually end in one cast, whose resulting storage is relabelled with the requested
 * type. Integers below the signed 128-bit range take a separate path, because no fixed-point type
 * here can carry them into that cast.
 */
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/text.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_data/fatText.h>

#include <cstring>
#include <stdexcept>
#include <string>

namespace FXP {

using namespace TessarilFixedPoint::data;

int DataValue::toString(char* aBuffer, std::size_t aSize, bool aIsVerbose) const
{
    if (!aIsVerbose) {
        if (isBoolean(record())) return utSNprintf(aBuffer, aSize, "%d", toDouble() != 0.0);
        if (!fType.isTrueFixpt()) return utSNprintf(aBuffer, aSize, "%.22g", toDouble());
        std::string text;
        fhpConvertFat2DecTxt(nullptr, record(), fStorage, text);
        return int(utStrncpy(aBuffer, text.c_str(), aSize));
    }
    std::size_t length = std::size_t(utSNprintf(aBuffer, aSize, "%s", "DataValue{ type="));
    // Appends nothing once the buffer is full.
    const auto append = [&](char const* aFormat, auto... aArguments) {
        if (length < aSize) length += std::size_t(utSNprintf(aBuffer + length, aSize - length, aFormat, aArguments...));
    };
    if (length < aSize) length += std::size_t(fType.toString(aBuffer + length, aSize - length));
    append("%s", " storage=");
    if (fType.isFloat())
        append("%.16g", fStorage.FltPt);
    else
        for (int chunk = 0; chunk < 4; ++chunk) append(chunk == 0 ? "%x" : ",%x", fStorage.FixPt[chunk]);
    append("%s", "}");
    return int(length);
}

// Gives 36 for a character that is neither digit nor letter, the terminator included. That is
// above each radix used here, so it also ends the parsing loop.
static int digitOf(char aCharacter)
{
    if (aCharacter >= '0' && aCharacter <= '9') return aCharacter - '0';
    if (aCharacter >= 'a' && aCharacter <= 'z') return aCharacter - 'a' + 10;
    if (aCharacter >= 'A' && aCharacter <= 'Z') return aCharacter - 'A' + 10;
    return 36;
}

DataValue DataValue::fromString(DataType const& aType, char const* aText, MathMode const& aMode)
{
    if (aText == nullptr) throw std::logic_error("a number needs a text");
    const bool isNegative = *aText == '-';
    if (isNegative) ++aText;
    // Only the storage of the converted number is kept and labelled `aType`, so for a fixed-point
    // type the text states the stored integer, not the scaled value.
    const DataType type = aType.isTrueFixpt() ? aType.nominallyScaledType() : aType;
    const auto give = [&](DataValue const& aNumber) { return DataValue(aType, aNumber.convert(type, aMode).fStorage); };
    // The sign is already stripped, so it is applied again after the conversion. Without a point,
    // "1e3" takes the integer path and stops at the "e", giving 1.
    if (std::strchr(aText, '.') != nullptr) {
        const double number = ut_strtod(aText, nullptr, utGetFpcContext());
        return give(fromDouble(DataType::doubleT(), isNegative ? -number : number, aMode));
    }
    int radix = 10;
    if (*aText == '0' && isRadixFlag(aText[1])) {
        const int flag = digitOf(aText[1]);
        radix = flag == digitOf('x') ? 16 : flag == digitOf('b') ? 2 : 8;
        aText += 2;
    }
    // "0x1F" gives 1, then 1 * 16 + 15 = 31. Text without a leading digit gives 0.
    Uint128 magnitude = 0;
    for (int digit; (digit = digitOf(*aText)) < radix; ++aText)
        magnitude = magnitude * unsigned(radix) + unsigned(digit);

    DataStorage storage;
    if (isNegative && magnitude > Uint128{1} << (FXP_MAX_BITS - 1)) { // below the range of a signed 128-bit integer
        const Integer number = -Integer::ofStored(Int128(magnitude), false);
        if (!aType.isTrueFixpt()) return give(fromDouble(DataType::doubleT(), mpr::toDouble(number, 0), aMode));
        // Fitted straight to the word of `aType` under the caller's overflow mode, so `give` isn't
        // needed.
        const Integer fitted = mpr::fit(number, checkedRecord(aType), fxpModeOverflow(aMode.overflow)).value;
        storeBits(storage, checkedRecord(aType), Uint128(fitted.lowBits128()));
        return {aType, storage};
    }
    // Without a minus all 128 bits serve the magnitude. With one, the unsigned negation yields the
    // two's complement pattern: 5 becomes 2^128 - 5, which reads as -5.
    const DataType number = DataType::intT(isNegative, FXP_MAX_BITS);
    storeBits(storage, number.getFxpDataTypeProp(), isNegative ? -magnitude : magnitude);
    return give({number, storage});
}

bool DataValue::isRadixFlag(char aCharacter)
{
    // `std::strchr` also finds the terminator, so without the first test the text "0" would pass
    // as a prefix and parsing would skip past its end.
    return aCharacter != '\0' && std::strchr("bBoOxX", aCharacter) != nullptr;
}

// Counts the characters after a radix prefix, or else the decimal digits before the point:
// "-0b101" gives 3, "0x1F" gives 2 and "12.5" gives 2. Leading zeros count too.
int DataValue::bitLen(char const* aText)
{
    if (aText == nullptr) raise<NeedProperInput>();
    if (*aText == '-') ++aText;
    if (*aText == '0' && isRadixFlag(aText[1])) return int(std::strlen(aText + 2));
    const std::size_t length = std::strspn(aText, "0123456789");
    if (aText[length] != '\0' && aText[length] != '.') raise<NeedProperInput>();
    return int(length);
}

} // namespace FXP
