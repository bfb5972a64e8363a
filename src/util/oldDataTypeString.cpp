/*
 * Rewrites old data type texts, with an optional scaling text, as `fixdt` calls. It works on the
 * characters alone and evaluates nothing. `rewrite` tries its patterns in a fixed order, and the
 * first match picks the helper that splits the arguments and builds the new call. A text that is
 * current already, or whose arguments can't be split, comes back unchanged. A type and a scaling
 * that can't be merged are kept as two quoted texts in a `tsDataTypeAndScale` call.
 */
#include <ktvarnex/util/oldDataTypeString.h>

#include <boost/algorithm/string.hpp>
#include <boost/regex.hpp>

#include <algorithm>
#include <optional>
#include <vector>

namespace {

using Tokens = std::vector<std::string>;

/// The anchors of a pattern match at the ends of the whole text, not of its lines. No pattern of this file has two
/// adjacent repeats that accept the same character, so matching takes linear time even on hostile input.
bool matchesPattern(const std::string& aText, const boost::regex& aPattern)
{
    return boost::regex_search(aText, aPattern, boost::match_single_line);
}

std::string trimmed(const std::string& aText) { return boost::trim_copy_if(aText, boost::is_any_of(" ")); }

/// Returns the argument text of a call without nested brackets, with trailing blanks removed.
std::optional<std::string> splitCallText(const std::string& aCall)
{
    // `last` is the end of the final argument: "ufrac(8,2 )" yields "8,2". In "ufrac()" it falls
    // before the bracket, and with text after the closing bracket it falls behind that, so both
    // are refused.
    const std::size_t open = aCall.find('('), close = aCall.find(')'), last = aCall.find_last_not_of("() \t");
    const bool isPlain = aCall.find_first_of(";[]{}\n") == std::string::npos && open != std::string::npos &&
                         open == aCall.rfind('(') && close == aCall.rfind(')');
    if (!isPlain || last == std::string::npos || last < open || close == std::string::npos || close < last) return {};
    return aCall.substr(open + 1, last - open);
}

Tokens splitAtCommas(const std::string& aText)
{
    Tokens tokens;
    // Keeps empty tokens. Even an empty text gives one, so callers can rely on a first token.
    return boost::split(tokens, aText, boost::is_any_of(","));
}

/// Returns the signedness, "0" or "1", followed by the arguments of a call such as "ufrac(8,2)".
std::optional<Tokens> tokenizeOldTypeArgs(const std::string& aDataType, std::size_t aMaximum)
{
    const std::optional<std::string> arguments = splitCallText(aDataType);
    if (!arguments) return {};

    Tokens tokens = splitAtCommas(*arguments);
    const auto isNumber = [](const std::string& aToken) {
        // Checks the characters, not the form of a number: "8-1" passes and is copied as it
        // stands.
        return !aToken.empty() && aToken.find_first_not_of(" \t0123456789.+-") == std::string::npos;
    };
    // `aMaximum` counts the arguments only, as the signedness is not in the list yet.
    if (tokens.size() > aMaximum || !std::all_of(tokens.begin(), tokens.end(), isNumber)) return {};

    const bool isUnsigned = aDataType[aDataType.find_first_not_of(" \t")] == 'u';
    tokens.insert(tokens.begin(), isUnsigned ? "0" : "1");
    return tokens;
}

std::string buildFixdtString(const Tokens& aTokens)
{
    std::string text = "fixdt(";
    for (const std::string& token : aTokens) text += trimmed(token) + ",";
    // Turns the last comma into the closing bracket. With no tokens it would overwrite the opening
    // one.
    text.back() = ')';
    return text;
}

std::string buildDataTypeAndScaleString(const std::string& aDataType, const std::string& aScaling)
{
    // Doubles the quotes so that each text stays a single literal: 'int8' becomes ''int8'' inside
    // it.
    return "tsDataTypeAndScale(('" + boost::replace_all_copy(aDataType, "'", "''") + "'),('" +
           boost::replace_all_copy(aScaling, "'", "''") + "'))";
}

/// `aTokens` are the signedness and the word length of `aDataType`.
std::string applyOldScaling(Tokens aTokens, const std::string& aDataType, const std::string& aScaling)
{
    // Matches 2^-4, (2^-4), 2^(-4) and (2^(-4)). The conditional groups require balanced parentheses.
    static const boost::regex powerOfTwo(R"re(^[ \t]*(\([ \t]*)?2[ \t]*\^[ \t]*(\([ \t]*)?([+-][ \t]*)?[0-9]+[ \t]*)re"
                                         R"re((?(2)\)[ \t]*)(?(1)\)[ \t]*)$)re");
    static const boost::regex slopeAndBias(
        R"re(^[ \t]*\[[ \t]*([0-9.+-]+)([ \t]+|[ \t]*[,;][ \t]*)([0-9.+-]+)[ \t]*\][ \t]*$)re");

    if (matchesPattern(aScaling, powerOfTwo)) {
        // Finds the character just before the digits, whichever of the accepted forms was used.
        const std::size_t before = aScaling.find_last_of("^(+-");
        // With no closing bracket, `find` returns `npos`, and the huge count takes the rest of the
        // text.
        const std::string digits = trimmed(aScaling.substr(before + 1, aScaling.find(')') - before - 1));
        // `fixdt` expects a fraction length, which is the negated exponent: 2^-4 gives 4 and 2^3
        // gives -3. Thus sfix(16) becomes fixdt(1,16,4). A zero gets no sign.
        aTokens.push_back(aScaling[before] == '-' || digits == "0" ? digits : '-' + digits);
        return buildFixdtString(aTokens);
    }
    if (boost::smatch parts; boost::regex_search(aScaling, parts, slopeAndBias, boost::match_single_line)) {
        // Group 2 is the separator. With "[0.5 2]", sfix(16) becomes fixdt(1,16,0.5,2).
        aTokens.insert(aTokens.end(), {parts[1], parts[3]});
        return buildFixdtString(aTokens);
    }
    return buildDataTypeAndScaleString(aDataType, aScaling);
}

/// In sfrac and ufrac, all bits except the sign and the guard bits are fraction bits.
std::string rewriteFrac(const std::string& aDataType)
{
    const std::optional<Tokens> tokens = tokenizeOldTypeArgs(aDataType, 2);
    if (!tokens) return aDataType;

    const std::string& sign = tokens->front();
    // Present whenever the split succeeded, because an empty argument is refused there.
    const std::string wordLength = trimmed((*tokens)[1]);
    // Two tokens mean one argument and no guard bits: ufrac(8) becomes fixdt(0,8,8).
    if (sign == "0" && tokens->size() == 2) return buildFixdtString({sign, wordLength, wordLength});

    // The subtraction is written out, not calculated: sfrac(8,2) becomes fixdt(1,8,(8-1-2)).
    std::string fraction = "(" + wordLength;
    if (sign == "1") fraction += "-1";
    if (tokens->size() == 3) fraction += '-' + trimmed((*tokens)[2]);
    return buildFixdtString({sign, wordLength, fraction + ")"});
}

std::string rewriteInt(const std::string& aDataType)
{
    std::optional<Tokens> tokens = tokenizeOldTypeArgs(aDataType, 1);
    if (!tokens) return aDataType;
    // Integers have no fraction bits: sint(8) becomes fixdt(1,8,0).
    tokens->push_back("0");
    return buildFixdtString(*tokens);
}

/// The scaling text applies only to a fixdt or numerictype call that has no scaling of its own.
std::string rewriteFixdt(const std::string& aDataType, const std::string& aScaling)
{
    static const boost::regex typeName(R"re(^[ \t]*'((double|single|float|boolean|bool|u?int32|u?int16|u?int8))re"
                                       R"re(|([su]fix|flt[su])[0-9][_0-9npeEFSB]*)'[ \t]*$)re");

    // A call that can't be split gives one empty token, which makes `isComplete` false and leads
    // to the last return.
    const Tokens tokens = splitAtCommas(splitCallText(aDataType).value_or(""));
    const bool isComplete = std::find(tokens.begin(), tokens.end(), "") == tokens.end() && tokens.size() <= 5;
    if (isComplete && tokens.size() == 2) return applyOldScaling(tokens, aDataType, aScaling);
    // Three to five arguments include a scaling, and a known type name in quotes implies one, so
    // the scaling text is dropped.
    if (isComplete && (tokens.size() > 2 || matchesPattern(tokens[0], typeName))) return aDataType;
    return buildDataTypeAndScaleString(aDataType, aScaling);
}

std::string rewrite(const std::string& aDataType, const std::string& aScaling)
{
    static const boost::regex current(
        R"re(^[ \t]*('(double|single|u?int32|u?int16|u?int8|boolean)'[ \t]*$|float[ \t]*\())re");
    static const boost::regex frac(R"re(^[ \t]*[su]frac[ \t]*\()re");
    static const boost::regex integer(R"re(^[ \t]*[us]int[ \t]*\()re");
    static const boost::regex fix(R"re(^[ \t]*[us]fix[ \t]*\([ \t]*[0-9]+[ \t]*\)[ \t]*$)re");
    static const boost::regex fixdt(
        R"re(^[ \t]*(fixdt|numerictype)[ \t]*\(([ \t]*'[a-zA-Z_0-9]*'[ \t]*|[- \t0-9.+,]+)\)[ \t]*$)re");
    static const boost::regex noScaling(R"re(^[ \t]*(\[[ \t]*\][ \t]*)?$)re");

    // These three kinds settle their scaling themselves, so they are handled before `aScaling` is
    // looked at.
    if (matchesPattern(aDataType, current)) return aDataType;
    if (matchesPattern(aDataType, frac)) return rewriteFrac(aDataType);
    if (matchesPattern(aDataType, integer)) return rewriteInt(aDataType);

    // An empty or blank text and "[]" all mean that there is no scaling.
    const bool isScaled = !matchesPattern(aScaling, noScaling);
    if (matchesPattern(aDataType, fix)) {
        // Can be dereferenced unchecked: the pattern admits just one argument, made of digits, in
        // plain brackets. Loosening the pattern would require a check here.
        const Tokens tokens = *tokenizeOldTypeArgs(aDataType, 1);
        return isScaled ? applyOldScaling(tokens, aDataType, aScaling) : buildFixdtString(tokens);
    }
    if (!isScaled) return aDataType;
    if (matchesPattern(aDataType, fixdt)) return rewriteFixdt(aDataType, aScaling);
    return buildDataTypeAndScaleString(aDataType, aScaling);
}

} // namespace

int fxpParseOldDataTypeStrs(const std::string& aDataType, const std::string& aScaling, std::string& aResult)
{
    // The result is complete before it is assigned, so `aResult` may be the same string as an
    // input. The function returns 0 for a text left unchanged too.
    aResult = rewrite(aDataType, aScaling);
    return 0;
}
