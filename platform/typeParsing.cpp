/*
 * Turns two spellings of a numeric type, an identifier such as "sfix16_En4" and a call such as
 * "fixdt(1,16,4)", into a type record. Both parsers read with the Scanner, start from the same
 * unscaled record and return nothing for text they reject. The identifier parser guesses loosely
 * and then compares the guess's own name with the text; the constructor parser checks its numbers
 * directly and normalises the slope.
 */
#include <ktplatform/typeParsing.h>

#include <ktplatform/typeTable.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>
#include <vector>

namespace {

/// Reads a text from the left. A step that fails leaves the rest as it was.
struct Scanner {
    bool skip(std::string_view aWord)
    {
        if (!rest.starts_with(aWord)) return false;
        rest.remove_prefix(aWord.size());
        return true;
    }
    /// Also skips white space, before the word and after it.
    bool skipToken(std::string_view aWord)
    {
        skipBlanks();
        const bool isThere = skip(aWord);
        skipBlanks();
        return isThere;
    }
    template <class Number> bool read(Number& aNumber)
    {
        // On failure, including a number out of range, std::from_chars leaves aNumber unchanged,
        // so fieldsOf keeps its defaults for absent fields.
        const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), aNumber);
        if (error != std::errc{}) return false;
        rest.remove_prefix(end - rest.data());
        return true;
    }
    // If nothing but blanks is left, the search returns npos, and the minimum turns this into the
    // whole remaining length.
    void skipBlanks() { rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r\n"), rest.size())); }

    // A view only: the scanned text must outlive the scanner.
    std::string_view rest;
};

// The word length of 0 makes describesNumbers refuse a name that supplies no length.
constexpr fxpDataTypeProp kUnscaled = {FXP_MODE_FIXPT, 0, 0, 0, 0, 1.0, 0.0, FXP_DTO_ALLOWED};
constexpr fxpDataTypeProp kHalf = {FXP_MODE_HALF, 1, 16, 5, 0, 1.0, 0.0, FXP_DTO_ALLOWED};

bool describesNumbers(fxpDataTypeProp const& aType)
{
    return aType.wordLength >= 1 && aType.slopeAdjustmentFactor > 0.0 && std::isfinite(aType.slopeAdjustmentFactor) &&
           std::isfinite(aType.bias);
}

/// Takes from a name such as "sfix16_En4" whatever fields it finds; the caller checks the result against the name.
fxpDataTypeProp fieldsOf(std::string aName)
{
    // Undoes the spelling used in identifiers, so "sfix16_En4" is scanned as "sfix16_E-4" and gets
    // the exponent -4.
    std::ranges::replace(aName, 'n', '-');
    std::ranges::replace(aName, 'p', '.');

    Scanner text{aName};
    fxpDataTypeProp type = kUnscaled;
    std::uint32_t mode = text.skip("flt") ? FXP_MODE_SCALED_DOUBLE : FXP_MODE_FIXPT;
    type.isSigned = text.skip("s");
    text.skip("u");
    text.skip("fix");
    text.read(type.wordLength);
    if (text.skip("_e") && text.read(mode) && text.skip("e")) text.read(type.exponentBits);
    if (text.skip("_F")) text.read(type.slopeAdjustmentFactor);
    if (text.skip("_E")) text.read(type.fixedExponent);
    if (text.skip("_B")) text.read(type.bias);
    type.mode = fxpModeDataType(mode);
    return type;
}

/// The numbers in "fixdt(...)"; none for any other text.
std::vector<double> argumentsOfFixdt(std::string_view aText)
{
    Scanner text{aText};
    if (!text.skipToken("fixdt") || !text.skipToken("(")) return {};

    std::vector<double> numbers;
    do {
        // std::from_chars accepts no plus sign, so it is skipped here. Before a minus it stays,
        // which makes "+-3" fail instead of reading as -3.
        if (!text.rest.starts_with("+-")) text.skip("+");
        if (!text.read(numbers.emplace_back())) return {};
    } while (text.skipToken(","));
    return text.skipToken(")") && text.rest.empty() ? numbers : std::vector<double>{};
}

bool isInt(double aValue)
{
    // NaN fails the equality and an infinity the limit, so whatever passes can be cast to int.
    return aValue == std::trunc(aValue) && std::abs(aValue) <= std::numeric_limits<int>::max();
}

} // namespace

std::optional<fxpDataTypeProp> identifierStringToFxpDataType(std::string_view aText)
{
    std::vector<fxpDataTypeProp> candidates = {fieldsOf(std::string(aText)), kHalf};
    for (int id = 0; id < ktvarnex::kBuiltinDataTypes; ++id)
        candidates.push_back(*TSTypeSys::DataTypeTable::getBuiltinDataTypeProperties(id));

    // The round trip rejects other spellings: "sfix012_En4" yields 12 bits, whose name has no
    // leading zero.
    for (fxpDataTypeProp const& type : candidates)
        if (describesNumbers(type) && fxpDataTypeToIdentifierString(&type) == aText) return type;
    return {};
}

std::optional<fxpDataTypeProp> constructorStringToFxpDataType(std::string_view aText)
{
    const std::vector<double> numbers = argumentsOfFixdt(aText);
    const std::size_t count = numbers.size();
    if (count < 2 || count > 5 || (numbers[0] != 0.0 && numbers[0] != 1.0) || !isInt(numbers[1])) return {};

    fxpDataTypeProp type = kUnscaled;
    type.isSigned = numbers[0] == 1.0;
    type.wordLength = int(numbers[1]);
    // Four numbers are sign, length, slope and bias; five have an exponent between slope and bias.
    if (count >= 4) {
        type.slopeAdjustmentFactor = numbers[2];
        type.bias = numbers.back();
    }
    // Three numbers end in a fraction length, the negated exponent: "fixdt(1,16,4)" has the
    // exponent -4.
    const double givenExponent = count == 3 ? -numbers[2] : count == 5 ? numbers[3] : 0.0;
    if (!describesNumbers(type) || !isInt(givenExponent)) return {};

    // Moves the slope into [1, 2) without changing its product with the power of two: slope 6 with
    // exponent 0 becomes 1.5 with exponent 2. The check above has already ruled out zero and
    // infinity, which have no usable logarithm.
    const int shift = std::ilogb(type.slopeAdjustmentFactor);
    if (!isInt(givenExponent + shift)) return {};
    type.slopeAdjustmentFactor = std::ldexp(type.slopeAdjustmentFactor, -shift);
    type.fixedExponent = int(givenExponent + shift);
    return type;
}
