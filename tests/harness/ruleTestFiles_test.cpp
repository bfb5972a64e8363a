/*
 * Writes JSON texts to a temporary file, loads them with the readers for hardware, block cases and
 * fi cases, and checks the records that result. Some of these cases are then run through sum and
 * product rules. Hardware has to be loaded before the block cases, because a block case looks up
 * its client by name and keeps a pointer to it; fi cases need none. Repeated loads add to the
 * containers of the fixture, and failureOf() turns an exception into text for the tests of bad
 * input.
 */
#include <ktvarnex/harness/ruleTestFiles.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/legacyProductRules.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleFullPrecisionFactory.h>
#include <ktvarnex/harness/ruleInputText.h>

#include <boost/property_tree/exceptions.hpp>
#include <boost/property_tree/json_parser/error.hpp>
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <unistd.h>

namespace RuleTest {
namespace {

using Members = std::map<std::string, std::string>;

/// A JSON object with the given members. An empty value leaves its member out.
std::string objectOf(Members aMembers, Members aDefaults)
{
    // merge() skips keys that are already present, so a change wins over its default. This holds
    // for an empty value too, which is how a test removes a required member.
    aMembers.merge(aDefaults);
    std::string text;
    // The values are raw JSON, so a string must bring its own quotes.
    for (auto const& [key, value] : aMembers)
        if (!value.empty()) text += (text.empty() ? "\"" : ", \"") + key + "\": " + value;
    return "{" + text + "}";
}

std::string inQuotes(std::string const& aText) { return '"' + aText + '"'; }
// Takes the ports as they are, with commas between them; an empty text gives an empty list.
std::string onePort(std::string const& aPort) { return R"({"port_inputs": [)" + aPort + "]}"; }

// These make a minimal valid case, with some members added or replaced.

std::string blockCase(Members aChanges = {})
{
    return objectOf(std::move(aChanges), {{"rule_inputs", onePort("")},
                                          {"rule_outputs", "{}"},
                                          {"hw", R"("asic")"},
                                          {"rnd", R"("floor")"},
                                          {"ov", R"("wrap")"}});
}

std::string fiCase(Members aChanges = {})
{
    // An fi case needs neither hardware nor rule outputs, and its rounding words are capitalised
    // where those of a block case are not.
    return objectOf(std::move(aChanges), {{"rule_inputs", onePort("")}, {"rnd", R"("Floor")"}, {"ov", R"("wrap")"}});
}

/// The kind of exception that a function throws, with the text where it is the reader's own.
template <class Function> std::string failureOf(Function aFunction)
{
    // Derived exceptions must be caught before their bases. The three kinds from the property tree
    // are runtime errors and out_of_range is a logic error, so in another order the general
    // handlers would take them.
    try {
        aFunction();
        return "none";
    } catch (boost::property_tree::json_parser::json_parser_error const&) {
        return "not JSON";
    } catch (boost::property_tree::ptree_bad_path const&) {
        return "bad path";
    } catch (boost::property_tree::ptree_bad_data const&) {
        return "bad data";
    } catch (std::out_of_range const&) {
        return "out of range";
    } catch (std::logic_error const& error) {
        return error.what();
    } catch (std::runtime_error const& error) {
        return std::string("runtime: ") + error.what();
    }
}

struct RuleTestFiles : testing::Test {
    // The default block case names "asic", so this record has to exist before such a case is
    // loaded.
    RuleTestFiles() { loadHardware(R"([{"name": "asic", "type": "asic"}])"); }
    ~RuleTestFiles() override { std::remove(fPath.c_str()); }

    // Replaces the earlier contents of the file. The stream is a temporary and closes at the end
    // of its statement, so the text is on disk before a reader opens the path.
    std::string const& fileWith(std::string const& aText) const
    {
        std::ofstream(fPath) << aText;
        return fPath;
    }
    void loadHardware(std::string const& aText) { DatatypeRulesTest::load_test_hardware(fileWith(aText), &fClients); }
    void loadBlockCases(std::string const& aText)
    {
        DatatypeRulesTest::load_test_data(fileWith(aText), &fClients, &fBlockCases);
    }
    void loadFiCases(std::string const& aText) { FiDatatypeRulesTest::load_test_data(fileWith(aText), &fFiCases); }

    // Loads one case after those already there and returns the last. A list does not move its
    // elements, so the reference survives later loads but not a clear().
    DatatypeRulesTest::testcase_t const& readBlockCase(Members aChanges)
    {
        loadBlockCases("[" + blockCase(std::move(aChanges)) + "]");
        return fBlockCases.back();
    }
    FiDatatypeRulesTest::testcase_t const& readFiCase(Members aChanges)
    {
        loadFiCases("[" + fiCase(std::move(aChanges)) + "]");
        return fFiCases.back();
    }

    // The process id keeps test processes that run at the same time from overwriting each other's
    // file.
    const std::string fPath = testing::TempDir() + "ruleCases" + std::to_string(getpid()) + ".json";
    // Block cases point into this map. Its elements stay in place when others are added, so later
    // hardware does not invalidate the pointers.
    std::map<std::string, FxpClientInternalTest> fClients;
    std::list<DatatypeRulesTest::testcase_t> fBlockCases;
    std::list<FiDatatypeRulesTest::testcase_t> fFiCases;
};

TEST_F(RuleTestFiles, CasesRunAgainstASumRule)
{
    loadHardware(R"([{"name": "arm", "type": "micro", "char": 8, "short": 16, "int": 32, "long": 64}])");
    // The delimiter "json" is needed because the text contains a closing parenthesis followed by a
    // quote, which would end a plain raw string.
    const std::string ports = R"json({"port_inputs": [{"dt": "fixdt(1, 16, 8)", "op": "+"},
                                                      {"dt": "fixdt('sfix16_En8')", "op": "-"}]})json";
    const auto sumCase = [&](char const* aHardware, char const* aOverride, char const* aExpected) {
        return blockCase({{"rule_inputs", ports},
                          {"hw", inQuotes(aHardware)},
                          {"dto_mode", inQuotes(aOverride)},
                          {"rule_outputs", R"({"dt_out": )" + inQuotes(aExpected) + "}"}});
    };
    // Two 16-bit inputs need 17 bits for their sum. The asic record allows exactly that, while the
    // arm record has no such width and takes 32. The last case replaces the type by double.
    loadBlockCases("[" + sumCase("asic", "local", "sfix17_En8") + "," + sumCase("arm", "unknown", "sfix32_En8") + "," +
                   sumCase("arm", "true_doubles", "double") + "]");

    // Stops here on a wrong count, since a loop over too few cases would pass unnoticed.
    ASSERT_EQ(fBlockCases.size(), 3U);
    for (auto const& test : fBlockCases) {
        std::vector<Signal> inputs;
        for (auto const& [dt, size, op] : test.port_inputs) inputs.push_back(in(dt, op == '+' ? kPlus : kMinus, size));
        SumRuleInterface sum = sumOf(inputs, SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
        // The rule is limited by hardware, so it needs the client of the case before the output
        // type is asked for.
        sum.setClient(test.client);
        sum.getCommonAttributes()->setDTOSettings(test.dto_mode, test.dto_applies_to);
        EXPECT_EQ(outputOf(sum), textOf(test.dt_out));
    }
}

TEST_F(RuleTestFiles, CasesRunAgainstAProductRule)
{
    loadFiCases(R"json({"products": [
        {"rule_inputs": {"port_inputs": [{"dt": "fixdt(1, 16, 8)"}, {"dt": "ufix8_En2"}]},
         "dt_out": "fixdt(1, 24, 10)", "op": "*", "rnd": "Floor", "ov": "wrap"},
        {"rule_inputs": {"port_inputs": [{"dt": "fixdt(1, 16, 8)"}, {"dt": "ufix8_En2"}]},
         "arch_prod": "fixdt(1, 20)", "dt_out": "sfix20_En6", "op": "*", "rnd": "Floor", "ov": "wrap"}]})json");

    // 16 by 8 bits gives 24 bits with 8 + 2 = 10 fraction bits. The second case allows 20 bits and
    // keeps the upper ones, so four fraction bits go and 6 remain.
    ASSERT_EQ(fFiCases.size(), 2U);
    for (auto const& test : fFiCases) {
        std::vector<Signal> inputs;
        for (auto const& input : test.port_inputs) inputs.push_back(in(input.dt, test.op, input.size));
        ProductBlock product(inputs);
        product.archetype = test.arch_prod;
        EXPECT_EQ(describe(product.typeBy(ProductRuleLegacyKeepMSBFiElementwiseReal::getInstance())),
                  textOf(test.dt_out));
    }
}

TEST_F(RuleTestFiles, ReadsHardwareAndKeepsTheFirstOfAName)
{
    // Widths that do not read as whole positive numbers become 0: "16x", -8, 1.5 and a number
    // beyond 32 bits, which would pass for 8 if it were cut. " 16 " does count. "longlong" is not
    // taken for "long", and a type other than "micro", even "Micro", gives an asic.
    loadHardware(R"({"one": {"name": "dsp", "type": "micro", "char": " 16 ", "short": "16x", "int": 32, "longlong": 64},
                     "more": [{"name": "dsp", "type": "asic"}, {"name": "asic", "type": "micro"},
                              {"name": "odd", "type": "micro", "char": -8, "short": 1.5, "int": 4294967304, "long": 40},
                              {"name": "fpga", "type": "Micro", "char": 8}],
                     "none": []})");
    // The members of the outermost object are searched for records, and here they are plain texts,
    // so nothing is added and nothing fails.
    loadHardware(R"({"name": "bare", "type": "micro"})");

    const std::map<std::string, fxpProdHardware> expected = {{"asic", asic()},
                                                             {"dsp", {HW_MICROPROCESSOR, 16, 0, 32, 0, HW_ROUND_ZERO}},
                                                             {"odd", {HW_MICROPROCESSOR, 0, 0, 0, 40, HW_ROUND_ZERO}},
                                                             {"fpga", asic()}};
    // The first record of a name stays: dsp keeps its widths, and asic is still the one from the
    // fixture.
    EXPECT_EQ(fClients.size(), expected.size());
    for (auto const& [name, hardware] : expected)
        EXPECT_EQ(getStringFromProdHardware(*fClients.at(name).getProductionHardware()),
                  getStringFromProdHardware(hardware));

    EXPECT_EQ(failureOf([&] { loadHardware(R"([{"type": "asic"}])"); }), "bad path");
    // The second record lacks its type and throws, although its name is already known. The record
    // before it has been stored by then and remains.
    EXPECT_EQ(failureOf([&] { loadHardware(R"([{"name": "new", "type": ""}, {"name": "dsp"}])"); }), "bad path");
    EXPECT_TRUE(fClients.contains("new"));
}

TEST_F(RuleTestFiles, AProcessorWithoutWidthsLoadsButThrowsWhenAskedForAContainer)
{
    loadHardware(R"([{"name": "empty", "type": "micro"}])");
    HWIntegerWordLengths& widths = *fClients.at("empty").getProductionHardware()->getHWIntegerWordlengths();
    // With every width at 0 there is no container for 8 bits. Loading accepts such a record, so
    // the error appears at the first question about a width.
    EXPECT_THROW(widths.getContainerWordLength(8, HW_CONTAINER_ANY), std::logic_error);
    EXPECT_THROW(widths.isWordLengthEmulated(8), std::logic_error);
}

TEST_F(RuleTestFiles, CasesStandAloneOrInArraysAndLoadInOrder)
{
    // Uses the dimension as a serial number, to show the order in which the cases arrive.
    const auto numbered = [](int aNumber) { return blockCase({{"apply_to_dim", std::to_string(aNumber)}}); };
    // Inner arrays are searched as well, while the empty object and the bare number are passed
    // over.
    loadBlockCases("[" + numbered(1) + ", [" + numbered(2) + "," + numbered(3) + "], {}, 7]");
    // The members of an object are read in the order of the file, so "z" comes before "a".
    loadBlockCases(R"({"z": )" + numbered(4) + R"(, "a": [)" + numbered(5) + "]}");

    std::vector<int> numbers;
    for (auto const& test : fBlockCases) numbers.push_back(test.apply_to_dim);
    EXPECT_EQ(numbers, (std::vector{1, 2, 3, 4, 5}));
    // The reader looks for cases among the members, takes the object under "rule_inputs" for one
    // and finds its required members missing.
    EXPECT_EQ(failureOf([&] { loadFiCases(fiCase()); }), "bad path") << "the members of a bare case are no cases";
}

TEST_F(RuleTestFiles, FillsInWhatACaseLeavesOut)
{
    // "3rd" is not wholly a number, so the dimension falls back to 1. The fi reader below falls
    // back to 2.
    auto const& block = readBlockCase({{"apply_to_dim", R"("3rd")"}});
    EXPECT_TRUE(block.port_inputs.empty() && block.rule_inputs.empty() && block.rule_outputs.empty() && !block.dt_acc);
    EXPECT_EQ(textOf(block.dt_out), "s16 e0");
    EXPECT_EQ(block.apply_to_dim, 1);
    EXPECT_EQ(block.hw, "asic");
    // Compares addresses: the case refers to the client in the map and does not copy it.
    EXPECT_EQ(block.client, &fClients.at("asic"));
    EXPECT_EQ(block.dto_mode, FixPtDataTypeOverride::Local);
    EXPECT_EQ(block.dto_applies_to, FixPtDataTypeOverrideAppliesTo::NumericTypes);

    auto const& fi = readFiCase({});
    EXPECT_TRUE(fi.port_inputs.empty() && !fi.arch_sum && !fi.arch_prod);
    EXPECT_EQ(textOf(fi.dt_out), "s16 e0");
    EXPECT_EQ(fi.apply_to_dim, 2);
    EXPECT_EQ(fi.op, kPlus);

    // Spaces around a number are accepted, and so is a negative dimension.
    auto const& filled = readFiCase({{"arch_sum", R"("int8")"}, {"apply_to_dim", R"(" -3 ")"}});
    EXPECT_EQ(describe(filled.arch_sum), "s8 e0");
    EXPECT_EQ(filled.apply_to_dim, -3);
}

TEST_F(RuleTestFiles, ReadsPorts)
{
    // The first port leaves its type unset and gets the size 1x1, which differs from the empty
    // size of the second. Of several quoted names the first that forms a type name counts, so 'a
    // b' is passed over and int8 is taken. The largest size is the top of the 64-bit range.
    const std::string ports = onePort(R"json(
        {"dt": "default", "op": " "},
        {"dt": "fixdt('a b') fixdt('int8') fixdt('single')", "size": [], "op": "*", "complex": true},
        {"dt": "boolean", "size": [0, " 3 ", 18446744073709551615], "op": 1, "complex": "True"})json");
    // Generic because the two readers have port types of their own, for which the same rules hold.
    const auto expectTypesAndSizes = [](auto const& aInputs) {
        ASSERT_EQ(aInputs.size(), 3U);
        EXPECT_TRUE(!aInputs[0].dt && isEqual(aInputs[1].dt, s(8)) && isEqual(aInputs[2].dt, kBooleanType));
        EXPECT_TRUE(isEqual(aInputs[0].size, {1, 1}) && aInputs[1].size.empty());
        EXPECT_TRUE(isEqual(aInputs[2].size, {0UL, 3UL, ~0UL}));
    };

    auto const& block = readBlockCase({{"rule_inputs", ports}}).port_inputs;
    expectTypesAndSizes(block);
    EXPECT_EQ((std::string{block.at(0).op, block.at(1).op, block.at(2).op}), " *1");

    auto const& fi = readFiCase({{"rule_inputs", ports}}).port_inputs;
    expectTypesAndSizes(fi);
    // A missing flag is indeterminate, true is true, and the text "True" is false.
    EXPECT_TRUE(bool(indeterminate(fi.at(0).complex) && fi.at(1).complex && !fi.at(2).complex));
}

TEST_F(RuleTestFiles, CollectsNamedTypes)
{
    // Repeated members show which one wins. The dot in "a.b" has to be read as part of the name,
    // though it separates the steps of a path in a property tree.
    auto const& test = readBlockCase(
        {{"rule_inputs", R"({"a.b": "default", "a.b": "int8", "a.b": "int16", "note": "no type", "port_inputs": []})"},
         {"rule_outputs", R"({"dt_out": "default", "dt_out": "uint8", "dt_out": "default",
                              "dt_acc": "int16", "dt_acc": "int32", "dt_acc": "default", "other": "uint16"})"}});
    const auto listed = [](std::map<std::string, SignalType> const& aTypes) {
        std::string text;
        for (auto const& [name, type] : aTypes) text += name + " " + describe(type) + "; ";
        return text;
    };
    // For inputs, "default" is skipped and the first real type stays, so int8 wins over int16. A
    // text that is no type is ignored here, unlike in the outputs.
    EXPECT_EQ(listed(test.rule_inputs), "a.b s8 e0; ");
    // For outputs the first entry stays even if it is "default", which is listed as unknown. The
    // separate fields below take the last real type instead: uint8 and int32.
    EXPECT_EQ(listed(test.rule_outputs), "dt_acc s16 e0; dt_out unknown; other u16 e0; ");
    EXPECT_EQ(textOf(test.dt_out), "u8 e0");
    EXPECT_EQ(describe(test.dt_acc), "s32 e0");
}

TEST_F(RuleTestFiles, EachReaderHasItsOwnWords)
{
    // The words stand in the order of their codes.
    const auto expectCodes = [](std::vector<std::string> const& aWords, auto aRead) {
        // The position of a word is the expected code, so the lists must follow the order of the
        // enumerations.
        for (std::size_t code = 0; code < aWords.size(); ++code)
            EXPECT_EQ(std::size_t(aRead(inQuotes(aWords[code]))), code) << aWords[code];
    };
    expectCodes({"zero", "near", "ceil", "floor", "simplest", "nearcv", "convergent"}, [&](std::string const& aWord) {
        return readBlockCase({{"rnd", aWord}}).rnd;
    });
    expectCodes({"Zero", "Nearest", "Ceiling", "Floor", "Simplest", "Round", "Convergent"},
                [&](std::string const& aWord) {
                    return readFiCase({{"rnd", aWord}}).rnd;
                });
    expectCodes({"wrap", "sat"}, [&](std::string const& aWord) { return readBlockCase({{"ov", aWord}}).ov; });
    expectCodes({"wrap", "saturate"}, [&](std::string const& aWord) { return readFiCase({{"ov", aWord}}).ov; });
    expectCodes({"local", "scaled_doubles", "true_doubles", "true_singles", "off", "ignore", "unknown"},
                [&](std::string const& aWord) {
                    return readBlockCase({{"dto_mode", aWord}}).dto_mode;
                });
    expectCodes({"numeric_types", "float", "fixed"}, [&](std::string const& aWord) {
        return readBlockCase({{"dto_applies_to", aWord}}).dto_applies_to;
    });

    // An empty operator still reads as a division, whereas a case without the member gets a plus.
    for (auto const& [word, expected] :
         {std::pair{"+", kPlus}, {"-", kMinus}, {"*", kTimes}, {"/", kOver}, {"", kOver}})
        EXPECT_EQ(readFiCase({{"op", inQuotes(word)}}).op, expected) << word;
}

TEST_F(RuleTestFiles, AMalformedCaseThrowsAndTheCasesBeforeItStay)
{
    // One valid port with members changed or removed, so that a row fails for a single reason.
    const auto port = [](Members aChanges) {
        return onePort(objectOf(std::move(aChanges), {{"dt", R"("int8")"}, {"op", R"("+")"}}));
    };
    // Marks rows where both readers fail alike. It is null, so it has to be compared before it is
    // used as a text.
    constexpr char const* kSame = nullptr;
    // Each row changes one member of a valid case. "none" stands where a reader does not use that
    // member or accepts its value. An empty value removes the member, while a quoted empty text
    // keeps it: for "op" the first gives a bad path, the second bad data.
    const struct {
        std::string key, value;
        char const *blockFailure, *fiFailure;
    } cases[] = {
        {"rule_inputs", "", "bad path", kSame},
        {"rule_inputs", "{}", "bad path", kSame},
        {"rule_inputs", R"({"port_inputs": {"dt": "int8"}})", "Port inputs must be an array.", kSame},
        {"rule_inputs", port({{"size", R"({"rows": 1})"}}), "Input sizes must be an array.", kSame},
        {"rule_inputs", port({{"size", "[2, -8]"}}), "bad data", kSame},
        {"rule_inputs", port({{"size", "[1.5]"}}), "bad data", kSame},
        {"rule_inputs", port({{"dt", ""}}), "Could not convert '' into a data type.", kSame},
        {"rule_inputs", port({{"dt", "\"a fixdt('b_1')\""}}), "Could not convert 'b_1' into a data type.", kSame},
        {"rule_inputs", port({{"dt", "\"fixdt('int8\""}}), "Could not convert 'fixdt('int8' into a data type.", kSame},
        {"rule_inputs", port({{"op", ""}}), "bad path", "none"},
        {"rule_inputs", port({{"op", R"("")"}}), "bad data", "none"},
        {"rule_inputs", port({{"op", R"("+ ")"}}), "bad data", "none"},
        {"rule_outputs", "", "bad path", "none"},
        {"rule_outputs", R"({"note": "x"})", "Could not convert 'x' into a data type.", "none"},
        {"arch_sum", R"("x")", "none", "Could not convert 'x' into a data type."},
        {"hw", "", "bad path", "none"},
        {"hw", R"("vax")", "out of range", "none"},
        {"rnd", "", "Unknown rounding mode.", kSame},
        {"rnd", R"("floor")", "none", "Unknown rounding mode."},
        {"ov", "", "Unknown overflow mode.", kSame},
        {"ov", R"("saturate")", "Unknown overflow mode.", "none"},
        {"dto_mode", R"("")", "Unknown DTO mode.", "none"},
        {"dto_applies_to", R"("all")", "Unknown DTO applies-to.", "none"},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.key + ": " + row.value);
        // The counts at the end of a round hold only if both lists start empty.
        fBlockCases.clear();
        fFiCases.clear();
        const Members change = {{row.key, row.value}};
        // A valid case comes first, so the count can show that it survives the failure of the
        // second.
        const std::string block = failureOf([&] { loadBlockCases("[" + blockCase() + "," + blockCase(change) + "]"); });
        const std::string fi = failureOf([&] { loadFiCases("[" + fiCase() + "," + fiCase(change) + "]"); });

        EXPECT_EQ(block, row.blockFailure);
        EXPECT_EQ(fi, row.fiFailure == kSame ? row.blockFailure : row.fiFailure);
        // A case that throws is not left behind half filled: one case remains after a failure, two
        // after a success.
        EXPECT_EQ(fBlockCases.size(), block == "none" ? 2U : 1U);
        EXPECT_EQ(fFiCases.size(), fi == "none" ? 2U : 1U);
    }
}

TEST_F(RuleTestFiles, AnEmptyPathIsNoFailureButAMissingOrBrokenFileIs)
{
    const auto loading = [&](std::string const& aPath) {
        return failureOf([&] { DatatypeRulesTest::load_test_data(aPath, &fClients, &fBlockCases); });
    };
    EXPECT_EQ(loading(""), "none");
    EXPECT_EQ(loading(fPath + ".absent"), "runtime: JSON file missing");
    // The array breaks off after a complete case. That case is not loaded either, because the text
    // is parsed as a whole before the cases are read, unlike a malformed case in valid JSON.
    EXPECT_EQ(loading(fileWith("[" + blockCase() + ",")), "not JSON");
    EXPECT_TRUE(fBlockCases.empty());
}

TEST_F(RuleTestFiles, NestingIsLimitedSoThatNoFileOverrunsTheStack)
{
    const auto repeated = [](int aCount, std::string const& aText) {
        std::string text;
        while (aCount-- > 0) text += aText;
        return text;
    };
    // The note of a record stands two levels deep.
    const std::pair<std::string, char const*> notes[] = {
        {repeated(98, "[") + repeated(98, "]"), "none"},
        {repeated(99, "[") + repeated(99, "]"), "not JSON"},
        {repeated(98, R"({"\"[": )") + "1" + repeated(98, "}"), "none"},
        {repeated(99, R"({"\"]": )") + "1" + repeated(99, "}"), "not JSON"},
        {"[" + repeated(200, "[{}], ") + "1]", "none"},
        {R"("\")" + repeated(200, "[{") + R"(\\")", "none"},
    };
    // With the two levels around the note, 98 more make 100 and pass, while 99 make 101 and fail.
    // Brackets within strings do not count, even behind an escaped quote, and neighbours that
    // close again do not add up.
    for (auto const& [note, failure] : notes) {
        const std::string json = R"([{"name": "a", "type": "", "note": )" + note + "}]";
        EXPECT_EQ(failureOf([&] { loadHardware(json); }), failure) << json;
    }

    // This text is no JSON at any limit. What matters is that each of the three readers reports
    // it, although it is nested deeply enough to strain a recursive parser.
    const std::string brackets = repeated(50'000, "[");
    EXPECT_EQ(failureOf([&] { loadHardware(brackets); }), "not JSON");
    EXPECT_EQ(failureOf([&] { loadBlockCases(brackets); }), "not JSON");
    EXPECT_EQ(failureOf([&] { loadFiCases(brackets); }), "not JSON");
}

} // namespace
} // namespace RuleTest
