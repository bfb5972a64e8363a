#include <ktvarnex/fx1/fxp_data/fatText.h>

#include "client/clientQueries.h"
#include "mpr/exact/Integer.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"
#include "util/shortestText.h"

#include <ktplatform/text.h>
#include <ktplatform/typeTable.h>
#include <ktplatform/unicode.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <stdexcept>
#include <string_view>

static constexpr std::string_view kHexDigits = "0123456789ABCDEF";

tssvDiagnosticImpl* fhpConvertFat2DecTxt(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                         fxpScalarOversized const& aValue, std::string& aText)
{
    constexpr int kShort = 31;
    const bool isNegative = isStoredNegative(aValue, aType), isStopped = holdsError(aBlock);
    // A held error stops the text before its digits. For a word of 32 bits or more the sign has been written by then.
    if (isNegative && (!isStopped || aType.wordLength > kShort)) aText = "-";
    if (isStopped) return nullptr;

    const Uint128 bits = loadBits(aValue);
    Uint128 rest = isNegative ? -bits & lowBits(storedLength(aType)) : bits;
    std::string digits;
    do digits += char('0' + int(rest % 10));
    while ((rest /= 10) != 0);
    aText.append(digits.rbegin(), digits.rend());
    return nullptr;
}

void fhpConvertFat2HexTxt(fxpDataTypeProp const& aType, fxpScalarOversized const& aValue, std::string& aText)
{
    // The sign is extended through the first digit.
    const int digits = (aType.wordLength + 3) / 4;
    Uint128 bits = loadBits(aValue);
    if (isStoredNegative(aValue, aType)) bits = Uint128(signExtend(bits, storedLength(aType)));
    aText.assign(std::size_t(digits), '0');
    for (auto digit = aText.rbegin(); digit != aText.rend(); ++digit, bits >>= 4) *digit = kHexDigits[int(bits & 15)];
}

namespace {

/// Returns the width of long, or that of int if the target has no wider integer.
unsigned int longWidth(HWIntegerWordLengths const& aTarget)
{
    auto width = aTarget.beginIntegerElementIterator();
    return ++width == aTarget.endElementIterator() ? aTarget.getBitsPerNominalInteger() : *width;
}

std::string singleWordLiteral(HWIntegerWordLengths& aTarget, fxpDataTypeProp const& aType, std::string const& aDigits)
{
    const unsigned int width = aTarget.getContainerWordLength(unsigned(aType.wordLength), HW_CONTAINER_ANY);
    const unsigned int intWidth = aTarget.getBitsPerNominalInteger();
    const std::string sign = isSigned(aType) ? "" : "U";
    if (width < intWidth) return "((" + sign + "INT" + std::to_string(width) + "_T)(" + aDigits + sign + "))";

    // In C this would negate a literal that is too large for a signed 64-bit integer.
    if (width > intWidth && aDigits == "-9223372036854775808") return "(MIN_int64_T)";
    return "(" + aDigits + sign + (width == intWidth ? ")" : width > longWidth(aTarget) ? "LL)" : "L)");
}

std::string multiWordLiteral(HWIntegerWordLengths const& aTarget, fxpDataTypeProp const& aType,
                             fxpScalarOversized const& aValue)
{
    // The words are cut by bits, not by hexadecimal digits: their width need not be a multiple of 4.
    const unsigned int width = aTarget.getBitsPerLargestInteger();
    const fxpDataTypeProp wordType = makeFixedPoint(false, int(width));
    const fxpDataTypeProp restType = makeFixedPoint(isSigned(aType), FXP_MAX_BITS);
    fxpScalarOversized rest, word;
    storeBits(rest, restType, Uint128(extendWord(loadBits(aValue), storedLength(aType), isSigned(aType))));

    std::string text = "{ {", digits;
    for (int done = 0; done < aType.wordLength; done += int(width)) {
        storeBits(word, wordType, loadBits(rest));
        chunkShiftRightArith(&rest, &restType, int(width));
        fhpConvertFat2HexTxt(wordType, word, digits);
        const std::size_t first = digits.find_first_not_of('0');
        text += done == 0 ? " " : ", ";
        text += first == std::string::npos ? "0" : "0x" + digits.substr(first);
        text += width > longWidth(aTarget) ? "ULL" : "UL";
    }
    return text + " } }";
}

} // namespace

tssvDiagnosticImpl* fhpConvertFat2Text(fxpBlockProperties* aBlock, fxpProdHardware const* aHardware,
                                       fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                       std::string& aText)
{
    HWIntegerWordLengths* const target = aHardware != nullptr && aHardware->isHWDeviceTypeMicropcessor()
                                             ? aHardware->getHWIntegerWordlengths().get()
                                             : nullptr;
    if (target != nullptr && target->isMultiWord(unsigned(aType.wordLength))) {
        aText = multiWordLiteral(*target, aType, aValue);
        return nullptr;
    }
    fhpConvertFat2DecTxt(aBlock, aType, aValue, aText);
    if (target != nullptr && !holdsError(aBlock)) aText = singleWordLiteral(*target, aType, aText);
    return nullptr;
}

int fhpConvertMultiWordHexStr2Fat(std::string const* aText, unsigned int aWordBits, fxpScalarOversized* aValue)
{
    constexpr std::size_t kNone = std::string::npos;
    *aValue = {};
    Integer number;
    std::int64_t totalBits = 0;
    // The last word is the most significant one.
    for (std::size_t suffix = aText->rfind("UL"); suffix != kNone; totalBits += aWordBits) {
        const std::size_t before = suffix == 0 ? kNone : aText->find_last_not_of(kHexDigits, suffix - 1);
        const std::size_t start = before == kNone ? 0 : before + 1;
        if (suffix - start > (aWordBits + 3UL) / 4) throw std::length_error("a word has too many digits");
        Integer word;
        for (std::size_t at = start; at < suffix; ++at) word = (word << 4) + Integer(kHexDigits.find((*aText)[at]));
        if (word.length() > aWordBits) throw std::length_error("a word has too many bits");
        number = (number << aWordBits) + word;
        suffix = start == 0 ? kNone : aText->rfind("UL", start - 1);
    }
    // Words whose width is no multiple of 32 may end inside the top chunk.
    const std::int64_t chunks = (number.length() + 31) / 32;
    if (32 * chunks > std::min<std::int64_t>(totalBits, FXP_MAX_BITS))
        throw std::out_of_range("the words don't make up one to four 32-bit chunks");

    storeBits(*aValue, makeFixedPoint(false, FXP_MAX_BITS), Uint128(number.lowBits128()));
    return int(chunks);
}

static double resolutionOf(fxpDataTypeProp const& aType)
{
    return isDoubleMode(aType) ? 0x1p-52 : isSingleMode(aType) ? 0x1p-23 : totalSlope(aType);
}

/// Returns the number of decimal places of the resolution, or -1 when its shortest text has an exponent.
static int fractionDigits(double aResolution)
{
    const std::string text = fhpDoubleToShortestText(aResolution);
    if (findExponentMarker(text) != std::string::npos) return -1;
    const std::size_t point = text.find('.');
    return point == std::string::npos ? 0 : int(text.size() - point - 1);
}

static std::string decimalText(double aValue, fxpDataTypeProp const& aType)
{
    constexpr int kMostDigits = 8;
    const double resolution = resolutionOf(aType);
    const int digits = fractionDigits(resolution);
    if (digits >= 0 && digits <= kMostDigits) {
        char buffer[64];
        utSNprintf(buffer, sizeof buffer, "%.*f", digits, aValue);
        const double error = std::fabs(aValue - ut_strtod(buffer, nullptr, utGetFpcContext()));
        const double magnitude = std::fabs(aValue);
        const double spacing = std::nextafter(magnitude, std::numeric_limits<double>::infinity()) - magnitude;
        if (error / resolution < 0.5 && error < std::sqrt(spacing)) {
            std::string text = buffer;
            trimFractionZeros(text);
            return text;
        }
    }
    return fhpDoubleToShortestText(aValue);
}

std::u16string fhpBuildDecStringFromValue(double aValue, fxpDataTypeProp const& aType)
{
    return scl::string::cvt_string_ustring(decimalText(aValue, aType), false);
}

std::u16string fhpGetDTLimitString(double aValue, fxpDataTypeProp const& aType)
{
    constexpr int kMostDigits = 11;
    std::string text = fhpDoubleToSpecialText(aValue);
    if (text == "notSpecialDbl") {
        const int digits = fractionDigits(resolutionOf(aType));
        if (digits >= 0 && digits <= kMostDigits) return fhpBuildDecStringFromValue(aValue, aType);
        text = TszgkFltToAscii().writeDoubleFltDefaultCompact(aValue);
        trimFractionZeros(text);
        trimExponentZeros(text);
    }
    return scl::string::cvt_string_ustring(text, false);
}

void fhpPrintFat(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType)
{
    std::puts("Value of fxpScalarOversized");
    if (isFloating(*aType))
        std::printf("\n   pFatVal->FltPt = %g\n", aValue->FltPt);
    else
        for (int chunk = 0; chunk <= (storedLength(*aType) - 1) / 32; ++chunk)
            std::printf("   pFatVal->FixPt[%d] = %u\n", chunk, aValue->getU32BitRegion(aType, unsigned(chunk)));
    std::printf("\n   RWV = %g\n\n", fhpConvertFat2RwvDbl(aValue, aType));
}

bool fxpAssertion(bool aCondition, fxpInterfaceHolder const* aHolder, fxpScalarOversized const* aFirst,
                  fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                  fxpDataTypeProp const* aSecondType)
{
    if (aCondition) return true;
    std::puts("Fixed Point Assertion");
    VarnexClientInterface const* const client = aHolder == nullptr ? nullptr : aHolder->getVarnexClientInterface();
    if (client != nullptr) std::printf("VarnexClientInterface Child Class is: %s\n", client->getClassName());
    const auto print = [](fxpScalarOversized const* aValue, fxpDataTypeProp const* aType) {
        if (aType == nullptr) return;
        displayFxpDTP(aType);
        if (aValue != nullptr) fhpPrintFat(aValue, aType);
    };
    print(aFirst, aFirstType);
    print(aSecond, aSecondType);
    return false;
}
