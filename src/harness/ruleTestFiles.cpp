/*
 * Reads JSON files into lists of test cases, in one format for DatatypeRulesTest and another for
 * FiDatatypeRulesTest. Both go through forEachRecord(), which loads the file, checks its nesting
 * before the parser sees it, and hands each record to a reader that builds one case. The formats
 * share the helpers in the unnamed namespace but have their own word tables and port readers. In
 * DatatypeRulesTest, load_test_hardware() must fill the map of clients before load_test_data()
 * looks names up in it. That map must outlive the cases, which keep pointers into it.
 */
#include <ktvarnex/harness/ruleTestFiles.h>

#include "ownNames.h"
#include "util/FunctionRef.h"

#include <ktplatform/typeParsing.h>

#include <boost/property_tree/json_parser.hpp>
#include <boost/property_tree/ptree.hpp>

#include <fstream>
#include <iterator>
#include <locale>
#include <memory>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <string_view>
#include <type_traits>

using boost::property_tree::json_parser_error;
using boost::property_tree::ptree;
using DatatypeRules::PortOperator;
using DatatypeRules::SignalType;

namespace {

// The tree holds every scalar as its text, and an array as a node whose members have no names.

bool isObject(ptree const& aNode) { return !aNode.empty() && !aNode.front().first.empty(); }

// The default stands in only for a missing member. One that is present but empty gives its empty
// text.
std::string textAt(ptree const& aNode, char const* aKey, char const* aDefault = "")
{
    const auto member = aNode.get_child_optional(aKey);
    return member ? member->data() : aDefault;
}

/// Throws if a text nests arrays and objects too deeply for the parser. The parser calls itself for each level, and so
/// does the destructor of its tree: without a limit, a file could overrun the stack.
void checkNesting(std::string_view aJson, std::string const& aPath)
{
    // A hundred open levels pass; the bracket that opens level 101 throws.
    constexpr long kMaxDepth = 100;
    long depth = 0;
    bool isInString = false;
    for (std::size_t at = 0; at < aJson.size(); ++at) {
        const char character = aJson[at];
        // Brackets inside a string are plain text and mustn't change the depth, so the scan has to
        // know where strings begin and end.
        if (character == '"')
            isInString = !isInString;
        else if (isInString)
            at += character == '\\'; // skips the escaped character, which may be a quotation mark
        else if (character == ']' || character == '}')
            --depth;
        else if ((character == '[' || character == '{') && ++depth > kMaxDepth)
            throw json_parser_error("arrays and objects are nested too deeply", aPath, 0);
    }
}

// Calls aRead for each record in file order. A member of the top level is either a record itself
// or an array of records: with one object and one array of two objects, aRead runs three times.
// What aRead throws passes through, after the earlier records have been handled.
void forEachRecord(std::string const& aPath, FunctionRef<void(ptree const&)> aRead)
{
    // An empty path stands for no file and gives no records, while a path that can't be opened
    // throws.
    if (aPath.empty()) return;
    std::ifstream file(aPath);
    if (!file) throw std::runtime_error("JSON file missing");
    // The whole text is loaded first because checkNesting() has to see it before read_json() does.
    // The check works on a view and so leaves the read position at the start.
    std::istringstream json(std::string(std::istreambuf_iterator<char>(file), {}));
    checkNesting(json.view(), aPath);
    ptree tree;
    read_json(json, tree);

    for (auto const& [name, member] : tree) {
        // A scalar, an empty array and an empty object have no children, so the loop below does
        // nothing for them.
        if (isObject(member))
            aRead(member);
        else
            for (auto const& element : member) aRead(element.second);
    }
}

// Keeps the order of the file, so an element's place in the array becomes its index in the vector.
// Only an object with members is turned away; a node without children gives an empty vector.
template <class Element>
std::vector<Element> readArray(ptree const& aArray, Element (*aRead)(ptree const&), char const* aComplaint)
{
    if (isObject(aArray)) throw std::logic_error(aComplaint);
    std::vector<Element> elements;
    for (auto const& element : aArray) elements.push_back(aRead(element.second));
    return elements;
}

template <class Input> std::vector<Input> readPortInputs(ptree const& aCase, Input (*aRead)(ptree const&))
{
    // get_child() throws if either level is missing, so a case can't leave out its port inputs.
    return readArray(aCase.get_child("rule_inputs").get_child("port_inputs"), aRead, "Port inputs must be an array.");
}

/// The one decimal integer that a text holds, with white space around it allowed. Unlike the tree's own conversion, it
/// doesn't read "-8" as a huge unsigned number.
template <class Int> std::optional<Int> integerIn(std::string const& aText)
{
    if (std::is_unsigned_v<Int> && aText.find('-') != std::string::npos) return {};
    std::istringstream stream(aText);
    // A new stream takes the global locale, which might accept digit grouping; the classic one
    // doesn't.
    stream.imbue(std::locale::classic());
    Int value = 0;
    // Once trailing white space is skipped, only the end of the text may follow: "12 " gives 12,
    // but "12x" and "1.5" give nothing. A number too large for Int fails in the first extraction.
    if (stream >> value && (stream >> std::ws).eof()) return value;
    return {};
}

// Never returning is part of the contract: readLength() relies on it to end without a return
// statement.
[[noreturn]] void throwBadData(ptree const& aNode, char const* aExpected)
{
    throw boost::property_tree::ptree_bad_data("'" + aNode.data() + "' is not " + aExpected, aNode.data());
}

SignalDimensions::value_type readLength(ptree const& aLength)
{
    if (const auto length = integerIn<unsigned long>(aLength.data())) return *length;
    throwBadData(aLength, "an unsigned integer");
}

SignalDimensions readSize(ptree const& aInput)
{
    // An input without a size counts as 1 by 1.
    const auto size = aInput.get_child_optional("size");
    return size ? readArray(*size, readLength, "Input sizes must be an array.") : SignalDimensions{1UL, 1UL};
}

/// The NAME of the first fixdt('NAME') anywhere in a text, or else the whole text.
std::string_view quotedName(std::string_view aText)
{
    constexpr std::string_view kOpening = "fixdt('";
    constexpr std::string_view kNameCharacters = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_";
    // In "x = fixdt('sfix16_En4') + 1" the opening is found at 4, the name characters run for 10,
    // and "')" follows, so the result is "sfix16_En4". If something else follows the name, as in
    // "fixdt('a b')", the search goes on behind this opening. The result is a view into the
    // argument and lives no longer than its text.
    for (std::size_t at = aText.find(kOpening); at != aText.npos; at = aText.find(kOpening, at + 1)) {
        const std::string_view rest = aText.substr(at + kOpening.size());
        const std::size_t length = rest.find_first_not_of(kNameCharacters);
        if (length != rest.npos && rest.substr(length).starts_with("')")) return rest.substr(0, length);
    }
    return aText;
}

/// Empty for a text that names no type.
SignalType typeNamedBy(std::string_view aText)
{
    // The whole text is tried first as a constructor expression; only if that fails is it, or the
    // name quoted in it, looked up as an identifier.
    std::optional<fxpDataTypeProp> type = constructorStringToFxpDataType(aText);
    if (!type) type = identifierStringToFxpDataType(quotedName(aText));
    return type ? SignalType(*type) : SignalType();
}

/// Empty for "default". Any other text must name a type.
SignalType parseDataTypeString(std::string_view aText)
{
    if (aText == "default") return {};
    if (SignalType type = typeNamedBy(aText)) return type;
    throw std::logic_error("Could not convert '" + std::string(quotedName(aText)) + "' into a data type.");
}

/// How a file spells one value of a mode.
template <class Mode> struct Word {
    std::string_view text;
    Mode mode;
};

// Compares exactly, with case, and takes the first row that matches. A text found in no row throws
// the complaint, so a misspelt mode can't pass as some default.
template <class Mode, std::size_t kCount>
Mode modeOf(std::string_view aText, const Word<Mode> (&aWords)[kCount], char const* aComplaint)
{
    for (auto const& [text, mode] : aWords)
        if (text == aText) return mode;
    throw std::logic_error(aComplaint);
}

constexpr char kUnknownRounding[] = "Unknown rounding mode.", kUnknownOverflow[] = "Unknown overflow mode.";

} // namespace

namespace DatatypeRulesTest {

using Clients = std::map<std::string, FxpClientInternalTest>;

constexpr Word<fxpModeRounding> kRoundings[] = {
    {"floor", FXP_ROUND_FLOOR},       {"ceil", FXP_ROUND_CEIL},      {"zero", FXP_ROUND_ZERO},
    {"near", FXP_ROUND_NEAR},         {"nearcv", FXP_ROUND_NEAR_CV}, {"convergent", FXP_ROUND_CONVERGENT},
    {"simplest", FXP_ROUND_SIMPLEST},
};
constexpr Word<fxpModeOverflow> kOverflows[] = {{"wrap", FXP_OVERFLOW_WRAP}, {"sat", FXP_OVERFLOW_SATURATE}};
// The last row builds its mode from a number, the one that Mock_TsBlock::toString() prints as
// "Unknown".
constexpr Word<FixPtDataTypeOverride> kOverrides[] = {
    {"local", FixPtDataTypeOverride::Local},
    {"scaled_doubles", FixPtDataTypeOverride::ScaledDoubles},
    {"true_doubles", FixPtDataTypeOverride::TrueDoubles},
    {"true_singles", FixPtDataTypeOverride::TrueSingles},
    {"off", FixPtDataTypeOverride::Off},
    {"ignore", FixPtDataTypeOverride::Ignore},
    {"unknown", FixPtDataTypeOverride{6}},
};
constexpr Word<FixPtDataTypeOverrideAppliesTo> kOverrideScopes[] = {
    {"numeric_types", FixPtDataTypeOverrideAppliesTo::NumericTypes},
    {"float", FixPtDataTypeOverrideAppliesTo::FloatingPoint},
    {"fixed", FixPtDataTypeOverrideAppliesTo::FixedPoint},
};

static fxpProdHardware readHardware(ptree const& aRecord)
{
    // Any type but "micro" is read as an ASIC, and its widths are ignored. A record without a type
    // throws.
    if (aRecord.get_child("type").data() != "micro") return fxpProdHardware::getASICTypeHardware();

    // A width that isn't an unsigned integer, such as "-8", becomes 0 instead of stopping the
    // load.
    const auto width = [&](char const* aKey) { return integerIn<unsigned int>(textAt(aRecord, aKey)).value_or(0); };
    return {HW_MICROPROCESSOR, width("char"), width("short"), width("int"), width("long"), HW_ROUND_ZERO};
}

static input_t parsePortInput(ptree const& aInput)
{
    input_t input;
    input.dt = parseDataTypeString(textAt(aInput, "dt"));
    input.size = readSize(aInput);
    ptree const& op = aInput.get_child("op");
    // The operator is stored as a single character, so "+" passes while "++" throws.
    if (op.data().size() != 1) throwBadData(op, "one character");
    input.op = op.data().front();
    return input;
}

static testcase_t make_one_testcase(ptree const& aCase, Clients* aClients)
{
    testcase_t result;
    result.port_inputs = readPortInputs(aCase, parsePortInput);
    // Members whose text names no type are passed over here, whereas the outputs below throw for
    // them, unless they say "default".
    for (auto const& [name, member] : aCase.get_child("rule_inputs"))
        if (const SignalType type = typeNamedBy(member.data())) result.rule_inputs.try_emplace(name, type);

    for (auto const& [name, member] : aCase.get_child("rule_outputs")) {
        const SignalType type = parseDataTypeString(member.data());
        // An output of "default" is still entered, with an empty type, but leaves dt_out and
        // dt_acc as testcase_t made them.
        result.rule_outputs.try_emplace(name, type);
        if (type && name == "dt_out") result.dt_out = *type;
        if (type && name == "dt_acc") result.dt_acc = type;
    }

    result.apply_to_dim = integerIn<int>(textAt(aCase, "apply_to_dim")).value_or(result.apply_to_dim);
    result.hw = aCase.get_child("hw").data();
    // at() throws for hardware that hasn't been loaded. Elements of a std::map stay where they are
    // when others are added, so the pointer survives later loads into the same map.
    result.client = &aClients->at(result.hw);
    result.rnd = modeOf(textAt(aCase, "rnd"), kRoundings, kUnknownRounding);
    result.ov = modeOf(textAt(aCase, "ov"), kOverflows, kUnknownOverflow);
    // A case that doesn't mention the override gets "local" and "numeric_types".
    result.dto_mode = modeOf(textAt(aCase, "dto_mode", "local"), kOverrides, "Unknown DTO mode.");
    result.dto_applies_to =
        modeOf(textAt(aCase, "dto_applies_to", "numeric_types"), kOverrideScopes, "Unknown DTO applies-to.");
    return result;
}

void load_test_hardware(std::string const& aPath, Clients* aClients)
{
    forEachRecord(aPath, [&](ptree const& aRecord) {
        const std::string name = aRecord.get_child("name").data();
        // try_emplace() keeps the first client of a name; a later record with the same name has no
        // effect, so pointers already held by cases still see the same hardware.
        aClients->try_emplace(name, std::make_shared<fxpProdHardware>(readHardware(aRecord)));
    });
}

// Appends to the list, so several files can be loaded one after another. If a record throws, the
// cases before it stay in the list.
void load_test_data(std::string const& aPath, Clients* aClients, std::list<testcase_t>* aCases)
{
    forEachRecord(aPath, [&](ptree const& aCase) { aCases->push_back(make_one_testcase(aCase, aClients)); });
}

} // namespace DatatypeRulesTest

namespace FiDatatypeRulesTest {

// The spellings differ from those of DatatypeRulesTest, and case counts: "Nearest" is
// FXP_ROUND_NEAR, while "Round" is FXP_ROUND_NEAR_CV.
constexpr Word<fxpModeRounding> kRoundings[] = {
    {"Floor", FXP_ROUND_FLOOR},       {"Ceiling", FXP_ROUND_CEIL},  {"Zero", FXP_ROUND_ZERO},
    {"Nearest", FXP_ROUND_NEAR},      {"Round", FXP_ROUND_NEAR_CV}, {"Convergent", FXP_ROUND_CONVERGENT},
    {"Simplest", FXP_ROUND_SIMPLEST},
};
constexpr Word<fxpModeOverflow> kOverflows[] = {{"wrap", FXP_OVERFLOW_WRAP}, {"saturate", FXP_OVERFLOW_SATURATE}};

// Doesn't complain about unknown text: whatever isn't "+", "-" or "*" is taken as a division.
static PortOperator operatorOf(std::string_view aText)
{
    if (aText == "+") return FXP_SIGN_PLUS;
    if (aText == "-") return FXP_SIGN_MINUS;
    return aText == "*" ? MulDivOperator::MULTIPLY : MulDivOperator::DIVIDE;
}

static input_t parsePortInput(ptree const& aInput)
{
    input_t input;
    input.dt = parseDataTypeString(textAt(aInput, "dt"));
    input.size = readSize(aInput);
    // Any text but "true" sets the flag to false; an empty one leaves it as input_t made it.
    if (const std::string complex = textAt(aInput, "complex"); !complex.empty()) input.complex = complex == "true";
    return input;
}

static testcase_t make_one_testcase(ptree const& aCase)
{
    // A missing type reads as "default" and so gives an empty SignalType, while a text that names
    // no type throws.
    const auto typeAt = [&](char const* aKey) { return parseDataTypeString(textAt(aCase, aKey, "default")); };

    testcase_t result;
    result.port_inputs = readPortInputs(aCase, parsePortInput);
    result.arch_sum = typeAt("arch_sum");
    result.arch_prod = typeAt("arch_prod");
    // The output type must hold a value, so an empty one falls back to the initial type; arch_sum
    // and arch_prod may stay empty.
    result.dt_out = typeAt("dt_out").value_or(result.dt_out);
    result.apply_to_dim = integerIn<int>(textAt(aCase, "apply_to_dim")).value_or(result.apply_to_dim);
    result.rnd = modeOf(textAt(aCase, "rnd"), kRoundings, kUnknownRounding);
    result.ov = modeOf(textAt(aCase, "ov"), kOverflows, kUnknownOverflow);
    result.op = operatorOf(textAt(aCase, "op", "+"));
    return result;
}

void load_test_data(std::string const& aPath, std::list<testcase_t>* aCases)
{
    forEachRecord(aPath, [&](ptree const& aCase) { aCases->push_back(make_one_testcase(aCase)); });
}

} // namespace FiDatatypeRulesTest
