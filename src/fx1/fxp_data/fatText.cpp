#include "fx1/fxp_data/fatText.h"

#include "dataTypeUtil/typeOperations.h"
#include "platform/text.h"
#include "platform/typeTable.h"
#include "platform/unicode.h"
#include "type_basic/thinValue.h"
#include "util/shortestText.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>
#include <stdexcept>
#include <vector>

static Uint128 magnitudeOf(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    const Uint128 bits = loadBits(aValue);
    return isStoredNegative(aValue, aType) ? -bits & lowBits(storedLength(aType)) : bits;
}

tssvDiagnosticImpl* fhpConvertFat2DecTxt(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                         fxpScalarOversized const& aValue, std::string& aText)
{
    if (isStoredNegative(aValue, aType)) aText = "-";
    if (holdsError(aBlock)) return nullptr;
    std::string digits;
    for (Uint128 rest = magnitudeOf(aValue, aType); rest != 0 || digits.empty(); rest /= 10)
        digits += char('0' + int(rest % 10));
    aText.append(digits.rbegin(), digits.rend());
    return nullptr;
}

void fhpConvertFat2HexTxt(fxpDataTypeProp const& aType, fxpScalarOversized const& aValue, std::string& aText)
{
    // The sign goes on to the end of the first digit.
    const int digits = (aType.wordLength + 3) / 4;
    Uint128 bits = loadBits(aValue);
    if (isStoredNegative(aValue, aType)) bits = Uint128(signExtend(bits, storedLength(aType)));
    aText.assign(std::size_t(digits), '0');
    for (int digit = 0; digit < digits; ++digit)
        aText[std::size_t(digits - 1 - digit)] = "0123456789ABCDEF"[int(bits >> (4 * digit) & 15)];
}

namespace {

/// The widths from int on, as the target lists them.
std::vector<int> integerWidths(fxpProdHardware const& aHardware)
{
    HWIntegerWordLengths const& model = *aHardware.getHWIntegerWordlengths();
    std::vector<int> widths;
    for (auto width = model.beginIntegerElementIterator(); !(width == model.endElementIterator()); ++width)
        widths.push_back(int(*width));
    return widths;
}

/// A target has a "long long" when that is wider than its long.
bool hasWiderThanLong(std::vector<int> const& aWidths)
{
    return aWidths.size() > 2 && *std::max_element(aWidths.begin(), aWidths.end()) > aWidths[1];
}

int literalWidth(fxpProdHardware const& aHardware, int aWordLength)
{
    HWIntegerWordLengths const& model = *aHardware.getHWIntegerWordlengths();
    for (auto width = model.beginElementIterator(); !(width == model.endElementIterator()); ++width)
        if (int(*width) >= aWordLength) return int(*width);
    return int(model.getBitsPerLargestInteger());
}

void wrapSingleWord(std::string& aText, fxpProdHardware const& aHardware, fxpDataTypeProp const& aType)
{
    const std::vector<int> widths = integerWidths(aHardware);
    const int width = literalWidth(aHardware, aType.wordLength), intWidth = widths.front();
    const std::string sign = isSigned(aType) ? "" : "U";
    if (width < intWidth) {
        aText = "((" + sign + "INT" + std::to_string(width) + "_T)(" + aText + sign + "))";
        return;
    }
    const bool isLongLong = widths.size() > 1 && width > widths[1] && hasWiderThanLong(widths);
    aText = "(" + aText + sign + (width == intWidth ? ")" : isLongLong ? "LL)" : "L)");
    // This one can't be written as a negated number.
    if (aText == "(-9223372036854775808L)" || aText == "(-9223372036854775808LL)") aText = "(MIN_int64_T)";
}

std::string multiWordLiteral(fxpProdHardware const* aHardware, int aWordBits, fxpDataTypeProp const& aType,
                             fxpScalarOversized const& aValue)
{
    std::string digits;
    fhpConvertFat2HexTxt(aType, aValue, digits);
    const std::size_t perWord = std::size_t(aWordBits / 4), words = (digits.size() + perWord - 1) / perWord;
    digits.insert(0, words * perWord - digits.size(), isStoredNegative(aValue, aType) ? 'F' : '0');

    const std::string suffix = aHardware != nullptr && hasWiderThanLong(integerWidths(*aHardware)) ? "ULL" : "UL";
    std::string text = "{ {";
    for (std::size_t word = words; word-- > 0;) {
        const std::string word16 = digits.substr(word * perWord, perWord);
        const std::size_t first = word16.find_first_not_of('0');
        text += first == std::string::npos ? " 0" : " 0x" + word16.substr(first);
        text += suffix + (word != 0 ? "," : " } }");
    }
    return text;
}

} // namespace

tssvDiagnosticImpl* fhpConvertFat2Text(fxpBlockProperties* aBlock, fxpProdHardware const* aHardware,
                                       fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                       std::string& aText)
{
    int widest;
    getMaxHardwareWordLength(aHardware, &widest);
    if (aType.wordLength > widest) {
        aText = multiWordLiteral(aHardware, widest, aType, aValue);
        return nullptr;
    }
    tssvDiagnosticImpl* const diagnostic = fhpConvertFat2DecTxt(aBlock, aType, aValue, aText);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    if (aHardware != nullptr && aHardware->isHWDeviceTypeMicropcessor()) wrapSingleWord(aText, *aHardware, aType);
    return nullptr;
}

int fhpConvertMultiWordHexStr2Fat(std::string const* aText, unsigned int aWordBits, fxpScalarOversized* aValue)
{
    constexpr char kDigits[] = "0123456789ABCDEF";
    constexpr std::size_t kMostDigits = FXP_MAX_BITS / 4, kNone = std::string::npos;
    *aValue = {};
    std::string digits; // the last word first: it is the highest
    for (std::size_t suffix = aText->rfind("UL"); suffix != kNone;) {
        const std::size_t before = suffix == 0 ? kNone : aText->find_last_not_of(kDigits, suffix - 1);
        const std::size_t start = before == kNone ? 0 : before + 1, length = suffix - start;
        if (length > aWordBits / 4) throw std::length_error("a word has more digits than bits for them");
        digits.append(aWordBits / 4 - length, '0').append(*aText, start, length);
        suffix = start == 0 ? kNone : aText->rfind("UL", start - 1);
    }
    const std::size_t first = digits.find_first_not_of('0');
    if (first == kNone) return 0;
    if (digits.size() - first > kMostDigits) throw std::out_of_range("a value has 128 bits at most");

    Uint128 bits = 0;
    for (const char digit : digits.substr(first)) bits = bits << 4 | Uint128(std::strchr(kDigits, digit) - kDigits);
    std::memcpy(aValue, &bits, sizeof bits);
    return int((digits.size() - 1 - first) / 8) + 1;
}

static double resolutionOf(fxpDataTypeProp const& aType)
{
    return isDoubleMode(aType) ? 0x1p-52 : isSingleMode(aType) ? 0x1p-23 : totalSlope(aType);
}

/// How many digits behind the point the resolution has; -1 for one that is written with an exponent.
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
            trimExponentZeros(text);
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
