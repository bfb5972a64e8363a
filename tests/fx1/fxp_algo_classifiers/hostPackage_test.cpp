/*
 * Exercises a classifier package purely by name: host objects are constructed from class names,
 * and methods are called with arrays as arguments. A builder object collects input and output
 * steps through calls that return nothing, and each create call turns what has been recorded so
 * far into a separate classifier that is then questioned. Small helpers at the top build the
 * argument arrays and turn answers or exceptions into text that can be compared. Beside the
 * regular answers, the tests pin down the order in which faults are reported and what happens when
 * array creation fails. The last two tests skip the host and call the conversions between struct
 * arrays and data types directly.
 */
#include "fx1/fxp_algo_classifiers/classifierStruct.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktplatform/exception.h>
#include <ktplatform/hostClasses.h>
#include <ktplatform/unicode.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/hostPackage.h>

#include <gtest/gtest.h>

#include <climits>

namespace {

using Array = cxArray_tag;
using Fields = std::vector<std::pair<char const*, Array>>;

// Like the three helpers below, this copies the array out of its owner, so tests can hold arrays
// by value and nest them in others.
Array number(double aValue) { return *ownCreated(cxCreateDoubleScalar(aValue)); }
Array integer(int aValue) { return *ownCreated(cxCreateNumericScalar(aValue)); }
Array flag(bool aValue) { return *ownCreated(cxCreateLogicalScalar(aValue)); }
Array word(char const* aText) { return *ownCreated(cxCreateString(aText)); }
// Serves below as a missing type, a missing field value and an invalid instance.
const Array kEmpty = {{0, 0}, false, {}};

// Keeps the fields in the order given and does not merge repeated names, which lets a test build
// structs with duplicate, misplaced or surplus fields.
Array structOf(Fields const& aFields)
{
    Array array = {{1, 1}, false, {}, cxSTRUCT_CLASS};
    for (auto const& [name, value] : aFields) array.fields.emplace_back(name, std::make_shared<Array>(value));
    return array;
}

// Binary-point form with three fields. A fraction length of n becomes the exponent -n, so
// fixdt(false, 8, 2) reads back as "u8 e-2". The field order differs from the overload below, so a
// reader has to find fields by name and not by position.
Array fixdt(bool aIsSigned, double aWordLength, double aFractionLength)
{
    return structOf({{"FractionLength", number(aFractionLength)},
                     {"IsSigned", flag(aIsSigned)},
                     {"WordLength", number(aWordLength)}});
}

// Slope and bias form with four fields, chosen by the number of arguments. The word length is an
// integer scalar here and a double above; both have to be accepted.
Array fixdt(bool aIsSigned, int aWordLength, double aSlope, double aBias)
{
    return structOf({{"IsSigned", flag(aIsSigned)},
                     {"WordLength", integer(aWordLength)},
                     {"Slope", number(aSlope)},
                     {"Bias", number(aBias)}});
}

/// An enumerator's name, or those of a cell array, each followed by a blank.
std::string namesIn(Array const& aArray)
{
    // A cell array contributes only the names of its cells, each with a trailing blank, while a
    // single enumerator yields its bare name. The blank therefore shows in an expected string
    // whether a getter returned a cell array, even one with a single cell.
    std::string names = scl::string::cvt_ustring_string(aArray.text);
    for (auto const& cell : aArray.cells) names += namesIn(*cell) + " ";
    return names;
}

/// The message that a call throws.
std::string refusalOf(Array const& aInstance, char const* aMethod, std::vector<Array> const& aArguments)
{
    // Only the platform's exceptions are turned into text; anything else, such as std::bad_alloc,
    // leaves this function and fails the test.
    try {
        callHostMethod(aInstance, aMethod, aArguments);
    } catch (foundation::core::except::IException const& aException) {
        return aException.getMsgID().text();
    }
    // No expected identifier occurs in this word, so a call that is accepted by mistake fails its
    // row.
    return "none";
}

// GoogleTest constructs a new fixture object for each test, so each one starts with a builder that
// has nothing recorded.
class HostPackageTest : public testing::Test {
protected:
    // Runs once, before the first fixture object exists and thus before fBuilder's initializer
    // asks for a host object.
    static void SetUpTestSuite() { CVInitialize_libktvarnex(); }

    void record(char const* aMethod, std::vector<Array> const& aArguments)
    {
        EXPECT_EQ(callHostMethod(*fBuilder, aMethod, aArguments), nullptr);
    }
    // The two modes that follow the accumulator type are the same for all classifiers here, so
    // differences between classifiers come from the recorded steps and the accumulator type.
    cxArrayPtr create(char const* aMethod, Array const& aAccumulator)
    {
        return callHostMethod(*fBuilder, aMethod, {aAccumulator, fFloor, fWrap});
    }
    static bool isEquivalent(cxArrayPtr const& aClassifier)
    {
        const cxArrayPtr answer = callHostMethod(*aClassifier, "isEquivalentToBestPrecision");
        EXPECT_EQ(answer->classId, cxLOGICAL_CLASS);
        return cxGetScalar(*answer) != 0;
    }
    // The returned array is a temporary that lives until the end of the full expression, long
    // enough for the conversion to read it through the raw pointer.
    static std::string typeFrom(cxArrayPtr const& aClassifier, char const* aMethod,
                                std::vector<Array> const& aArguments = {})
    {
        return textOf(FXP::classifierStructToDataType(callHostMethod(*aClassifier, aMethod, aArguments).get()));
    }

    cxArrayPtr fBuilder = constructHostObject("FXP.AlgoClassifierBuilder");
    const Array fFloor = word("FXP_ROUND_FLOOR"), fWrap = word("FXP_OVERFLOW_WRAP");
};

} // namespace

TEST_F(HostPackageTest, BuildsAndQuestionsClassifiersByMethodNames)
{
    // Input 0 counts quarters up to 63.75. Input 1 is recorded as whole numbers and then
    // reinterpreted with one fraction bit, so it reaches 127.5. Their largest sum, 191.25, is 765
    // quarters and fits in the ten bits of the accumulator, which end at 1023.
    record("setInputType", {number(0), fixdt(false, 8, 2)});
    record("setInputType", {integer(1), fixdt(false, 8, 1, 0)});
    record("addInputReinterp", {number(1), fixdt(false, 8, 1)});
    const cxArrayPtr exact = create("createAddAlgoClassifier", fixdt(false, 10, 2));
    // Later steps must not reach back into a classifier that already exists: exact still has to
    // answer as an addition without an output cast.
    record("addOutputCast", {fixdt(false, 6, 0), word("FXP_ROUND_CONVERGENT"), word("FXP_OVERFLOW_SATURATE")});
    record("addOutputReinterp", {fixdt(false, 6, 3)});
    const cxArrayPtr sum = create("createAddAlgoClassifier", fixdt(false, 10, 2));
    const cxArrayPtr difference = create("createMinusAlgoClassifier", fixdt(false, 10, 2));
    // Moves input 0 from quarters to halves, so that a value of 0.25 is floored to 0 before the
    // addition.
    record("addInputCast", {number(0), fixdt(false, 8, 1), fFloor, fWrap});
    const cxArrayPtr lossy = create("createAddAlgoClassifier", fixdt(false, 10, 2));
    // The classifiers have to answer without their builder. From here on record and create cannot
    // be used, as both dereference it.
    fBuilder.reset();

    EXPECT_TRUE(isEquivalent(exact));
    // The exact sum needs no rounding, so all seven rounding modes describe it equally well.
    EXPECT_EQ(namesIn(*callHostMethod(*exact, "getAlgoOutputRndMode")),
              "FXP_ROUND_SIMPLEST FXP_ROUND_FLOOR FXP_ROUND_CEIL FXP_ROUND_NEAR FXP_ROUND_ZERO FXP_ROUND_NEAR_CV "
              "FXP_ROUND_CONVERGENT ");
    EXPECT_TRUE(isEquivalent(sum));
    EXPECT_EQ(typeFrom(sum, "getAlgoInputType", {number(0)}), "u8 e-2");
    EXPECT_EQ(typeFrom(sum, "getAlgoInputType", {number(1)}), "u8 e-1");
    // This is the type of the cast, not the reinterpretation to "u6 e-3" recorded after it.
    EXPECT_EQ(typeFrom(sum, "getAlgoOutputType"), "u6 e0");
    EXPECT_EQ(namesIn(*callHostMethod(*sum, "getAlgoOutputOvMode")), "FXP_OVERFLOW_SATURATE");
    EXPECT_EQ(namesIn(*callHostMethod(*sum, "getAlgoOutputRndMode")), "FXP_ROUND_CONVERGENT ");
    // For example, 0 - 0.5 wraps to 255.5 in the accumulator and then saturates to 63, while
    // saturating the true difference at once would give 0.
    EXPECT_FALSE(isEquivalent(difference)) << "it wraps in the unsigned accumulator, and then saturates";
    EXPECT_FALSE(isEquivalent(lossy));
}

TEST_F(HostPackageTest, ClassifierWithoutAnAlgorithmOrModesHasNoResults)
{
    // An instance made without a builder answers false or returns no array, and does not throw.
    const cxArrayPtr bare = constructHostObject("FXP.AlgoClassifier");
    EXPECT_FALSE(isEquivalent(bare));
    EXPECT_EQ(callHostMethod(*bare, "getAlgoInputType", {number(0)}), nullptr);
    for (char const* const getter : {"getAlgoOutputType", "getAlgoOutputOvMode", "getAlgoOutputRndMode"})
        EXPECT_EQ(callHostMethod(*bare, getter), nullptr) << getter;

    // A word length of 1e10 does not make creation fail; that the type is unsupported shows only
    // in the answers.
    const cxArrayPtr unsupported = create("createAddAlgoClassifier", fixdt(true, 1e10, 0));
    EXPECT_FALSE(isEquivalent(unsupported));
    EXPECT_EQ(callHostMethod(*unsupported, "getAlgoOutputRndMode"), nullptr);
}

// Faults are looked for in a fixed order: an empty or non-struct type, the sign, the word length,
// the number of fields, and then the scaling fields. Several rows hold more than one fault to pin
// this order, such as the first "Signedness" row, which also has five fields.
TEST_F(HostPackageTest, MalformedTypeThrowsItsFirstFaultAndRecordsNothing)
{
    const Fields::value_type sign = {"IsSigned", flag(true)}, length = {"WordLength", number(8)},
                             slope = {"Slope", number(1)}, bias = {"Bias", number(0)}, other = {"Other", number(0)};
    const Array twoFlags = {{1, 2}, false, {}, cxLOGICAL_CLASS, {1, 1}};
    // The sign must be a logical scalar, so the double 1 is refused, and so is an integer slope.
    // With three fields the last has to be the fraction length; with four, slope is checked before
    // bias.
    const std::pair<Array, char const*> rows[] = {
        {kEmpty, "EmptyDataType"},
        {number(8), "EmptyDataType"},
        {{{0, 1}, false, {}, cxSTRUCT_CLASS}, "EmptyDataType"},
        {structOf({length, slope, bias, other, other}), "Signedness"},
        {structOf({{"IsSigned", number(1)}, length, slope, bias}), "Signedness"},
        {structOf({{"IsSigned", twoFlags}, length, slope, bias}), "Signedness"},
        {structOf({sign, {"WordLength", flag(true)}, slope, bias}), "WordLength"},
        {structOf({sign, {"WordLength", kEmpty}, slope, bias}), "WordLength"},
        {structOf({sign, length}), "WrongNumFields"},
        {structOf({sign, length, slope, bias, other}), "WrongNumFields"},
        {structOf({sign, length, slope}), "FractionLength"},
        {structOf({sign, length, {"FractionLength", word("4")}}), "FractionLength"},
        {structOf({sign, length, {"Slope", integer(1)}, other}), "Slope"},
        {structOf({sign, length, slope, other}), "Bias"},
    };
    for (auto const& [type, fault] : rows)
        EXPECT_EQ(refusalOf(*fBuilder, "addOutputCast", {type, fFloor, fWrap}),
                  std::string("TessarilFixedPoint:util:fxpClassifier") + fault);
    // The output type is still that of the accumulator, so none of the refused calls left an
    // output cast behind.
    EXPECT_EQ(typeFrom(create("createAddAlgoClassifier", fixdt(true, 32, 0)), "getAlgoOutputType"), "s32 e0");
}

TEST_F(HostPackageTest, RefusesCallsThatDoNotMatchTheSignature)
{
    const Array type = fixdt(true, 32, 0), builder = *fBuilder, classifier = *create("createAddAlgoClassifier", type);
    const Array pair = {{1, 2}, false, {0, 0}}, complex = {{1, 1}, true, {0, 1}};
    // The calls run while this table is being initialized; the loop only compares the messages.
    // The builder rejects -1 as a port but 0x1p31 as an argument, so its port is read as a signed
    // 32-bit number. The getter does the opposite with -1 and 0x1p32: its port is unsigned and
    // wider, and cutting 0x1p32 to 32 bits would turn it into the valid port 0.
    const std::pair<std::string, char const*> rows[] = {
        {refusalOf(builder, "setInputType", {number(2), type}), "fxpClassifierPort"},
        {refusalOf(builder, "addInputReinterp", {number(-1), type}), "fxpClassifierPort"},
        {refusalOf(builder, "addInputCast", {number(2), type, fFloor, fWrap}), "fxpClassifierPort"},
        {refusalOf(classifier, "getAlgoInputType", {number(0x1p32)}), "fxpClassifierPort"},
        {refusalOf(classifier, "getAlgoInputType", {number(-1)}), "WrongArgumentType"},
        {refusalOf(builder, "setInputType", {number(0.5), type}), "WrongArgumentType"},
        {refusalOf(builder, "setInputType", {number(0x1p31), type}), "WrongArgumentType"},
        {refusalOf(builder, "setInputType", {pair, type}), "WrongArgumentType"},
        {refusalOf(builder, "setInputType", {complex, type}), "WrongArgumentType"},
        {refusalOf(builder, "setInputType", {word("0"), type}), "WrongArgumentType"},
        {refusalOf(builder, "addOutputCast", {type, fWrap, fWrap}), "WrongArgumentType"},
        {refusalOf(builder, "addOutputCast", {type, fFloor}), "WrongArgumentCount"},
        {refusalOf(classifier, "addOutputReinterp", {type}), "UndefinedMethod"},
        {refusalOf(kEmpty, "addOutputReinterp", {type}), "InvalidInstance"},
    };
    for (auto const& [refusal, id] : rows) EXPECT_NE(refusal.find(id), std::string::npos) << refusal << ", not " << id;
    EXPECT_THROW(constructHostObject("FXP.Other"), foundation::core::except::IException);
}

TEST_F(HostPackageTest, HostWithoutMemoryMeansBadAlloc)
{
    const cxArrayPtr classifier = create("createAddAlgoClassifier", fixdt(true, 32, 0));
    // The count of eight below relies on this, because only an exact algorithm offers all seven
    // rounding modes.
    ASSERT_TRUE(isEquivalent(classifier));
    // The first getter creates a struct, four values and four fields; the second a cell array and seven names.
    for (auto const& [getter, creations] : {std::pair{"getAlgoOutputType", 9}, {"getAlgoOutputRndMode", 8}})
        for (int count = 0; count < creations; ++count) {
            // Lets count creations succeed and the next one fail, so the loop visits each point at
            // which a getter can run out of memory.
            cxFailAfter(count);
            EXPECT_THROW(callHostMethod(*classifier, getter), std::bad_alloc) << getter << " " << count;
        }
    // Built before the failure is armed, since fixdt creates arrays itself and would otherwise
    // throw outside the expectation.
    const Array type = fixdt(true, 32, 0);
    cxFailAfter(0);
    EXPECT_THROW(create("createAddAlgoClassifier", type), std::bad_alloc);
}

TEST(ClassifierStruct, ReadsAnyValue)
{
    // The class ID gets an additional bit beside the struct class, and the array must still be
    // read as a struct.
    Array flagged = fixdt(true, 8, 1);
    flagged.classId = cxClassID(cxSTRUCT_CLASS | 16);
    // Fractions are cut off, so 16.9 bits become 16, and values beyond an int are clamped to
    // INT_MAX. NaN reads as 0. A slope is split into an adjustment and a power of two: 0.75 is 1.5
    // * 2^-1, and -3 keeps its sign as -1.5 * 2^1.
    const std::pair<Array, fxpDataTypeProp> rows[] = {
        {fixdt(true, 16.9, 2.7), s(16, -2)},
        {fixdt(false, 0, -3), u(0, 3)},
        {fixdt(false, 1e10, -1e10), u(INT_MAX, INT_MAX)},
        {fixdt(false, NAN, INFINITY), u(0, -INT_MAX)},
        {fixdt(false, 8, 0.75, -2), u(8, -1, 1.5, -2)},
        {fixdt(true, 200, -3, 0), s(200, 1, -1.5)},
        {flagged, s(8, -1)},
    };
    for (auto const& [array, type] : rows) EXPECT_EQ(textOf(FXP::classifierStructToDataType(&array)), textOf(type));
}

TEST(ClassifierStruct, WritesSlopeAndBias)
{
    // Adjustment and exponent are merged into one slope field: 1.5 * 2^-2 = 0.375.
    const cxArrayPtr written = FXP::dataTypeToClassifierStruct(s(12, -2, 1.5, 7));
    std::vector<std::tuple<std::string, cxClassID, double>> fields;
    for (auto const& [name, value] : written->fields) fields.emplace_back(name, value->classId, cxGetScalar(*value));
    // The parentheses keep the commas inside the braces from splitting the macro's arguments.
    EXPECT_EQ(fields, (decltype(fields){{"IsSigned", cxLOGICAL_CLASS, 1},
                                        {"WordLength", cxINT32_CLASS, 12},
                                        {"Slope", cxDOUBLE_CLASS, 0.375},
                                        {"Bias", cxDOUBLE_CLASS, 7}}));
}
