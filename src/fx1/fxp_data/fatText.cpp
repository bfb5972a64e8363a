#include <ktvarnex/fx1/fxp_data/fatText.h>

#include "client/clientQueries.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/shortestText.h"

#include <ktplatform/text.h>
#include <ktplatform/typeTable.h>
#include <ktplatform/unicode.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>
#include <cstdio>
#include <limits>
#include <stdexcept>

static constexpr char kHexDigits[] = "0123456789ABCDEF";

tssvDiagnosticImpl* fhpConvertFat2DecTxt(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                         fxpScalarOversized const& aValue, std::string& aText)
{
    constexpr int kShort = 31;
    const bool isNegative = isStoredNegative(aValue, aType), isStopped = holdsError(aBlock);
    // Of a long value the sign stands before the first error can stop it.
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
    // The sign goes on to the end of the first digit.
    const int digits = (aType.wordLength + 3) / 4;
    Uint128 bits = loadBits(aValue);
    if (isStoredNegative(aValue, aType)) bits = Uint128(signExtend(bits, storedLength(aType)));
    aText.assign(std::size_t(digits), '0');
    for (auto digit = aText.rbegin(); digit != aText.rend(); ++digit, bits >>= 4) *digit = kHexDigits[int(bits & 15)];
}

namespace {

/// The width of long, or that of int if the target ends there.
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

    // Its digits alone are too large for a signed integer.
    if (width > intWidth && aDigits == "-9223372036854775808") return "(MIN_int64_T)";
    return "(" + aDigits + sign + (width == intWidth ? ")" : width > longWidth(aTarget) ? "LL)" : "L)");
}

std::string multiWordLiteral(HWIntegerWordLengths const& aTarget, fxpDataTypeProp const& aType,
                             fxpScalarOversized const& aValue)
{
    std::string digits;
    fhpConvertFat2HexTxt(aType, aValue, digits);
    const unsigned int largest = aTarget.getBitsPerLargestInteger();
    const std::size_t perWord = largest / 4, words = (digits.size() + perWord - 1) / perWord;
    digits.insert(0, words * perWord - digits.size(), isStoredNegative(aValue, aType) ? 'F' : '0');

    std::string text = "{ {";
    for (std::size_t word = words; word-- > 0;) {
        const std::string wordDigits = digits.substr(word * perWord, perWord);
        const std::size_t first = wordDigits.find_first_not_of('0');
        text += first == std::string::npos ? " 0" : " 0x" + wordDigits.substr(first);
        text += largest > longWidth(aTarget) ? "ULL" : "UL";
        text += word != 0 ? "," : " } }";
    }
    return text;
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
    constexpr std::size_t kMostChunks = 4, kNone = std::string::npos;
    *aValue = {};
    std::string digits; // the last word first: it is the highest
    for (std::size_t suffix = aText->rfind("UL"); suffix != kNone;) {
        const std::size_t before = suffix == 0 ? kNone : aText->find_last_not_of(kHexDigits, suffix - 1);
        const std::size_t start = before == kNone ? 0 : before + 1, length = suffix - start;
        if (length > aWordBits / 4) throw std::length_error("a word has more digits than bits for them");
        digits.append(aWordBits / 4 - length, '0').append(*aText, start, length);
        suffix = start == 0 ? kNone : aText->rfind("UL", start - 1);
    }
    const std::size_t first = digits.find_first_not_of('0');
    if (first == kNone) return 0;
    // Words of an odd length, such as 16 bits, may leave the top chunk without its eight digits.
    const std::size_t chunks = (digits.size() - 1 - first) / 8 + 1;
    if (chunks > kMostChunks || 8 * chunks > digits.size())
        throw std::out_of_range("the words don't make up one to four 32-bit chunks");

    for (std::size_t chunk = 0; chunk < chunks; ++chunk)
        aValue->FixPt[chunk] =
            std::uint32_t(std::stoul(digits.substr(digits.size() - 8 * (chunk + 1), 8), nullptr, 16));
    return int(chunks);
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
