/*
 * Checks which type is chosen to hold the values of several input types, for different options,
 * targets and clients. The large table drives the general choice through commonOf, which builds a
 * new property object for each question, so an answer that is reused must come from state outside
 * that object. Other tests therefore repeat questions, alternate clients and ask from several
 * threads, to show that reuse never mixes up answers or hides an error. The rest covers the entry
 * points for pairs, saturation, relational operators, minima and maxima, and the packing of the
 * options.
 */
#include <ktvarnex/dataTypeUtil/commonType.h>

#include "client/testClient.h"
#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"
#include "tools/hiddenSwitches.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

#include <array>
#include <thread>

using DatatypeRules::CustomFloatOutputTypeRule;

namespace {

/// No integer is longer than 16 bits.
fxpProdHardware micro16() { return {HW_MICROPROCESSOR, 8, 16, 16, 16, HW_ROUND_ZERO}; }

struct Answer {
    fxpDataTypeProp type;
    // In the tables below, 1 goes with results that lose low bits, 6 with results that can't hold
    // the negative values of an input, and 7 with both.
    int flags = 0;
};

std::string textOf(Answer const& aAnswer) { return textOf(aAnswer.type) + ", flags " + std::to_string(aAnswer.flags); }

Answer commonOf(VarnexClientInterface& aClient, std::vector<fxpDataTypeProp> const& aInputs, OvercoatOptions aOptions)
{
    // Flags start at -1, which no expected answer of this helper contains, so a call that leaves
    // them unwritten fails the comparison.
    Answer answer = {{}, -1};
    fxpDataTypeOvercoatProps props(&aClient, aInputs, aOptions);
    EXPECT_EQ(props.getOvercoatDataType(&answer.type, &answer.flags), nullptr);
    return answer;
}

// Each named set adds to the one before it, except kSum, which is used alone: it has neither the
// limit nor the minimum size of the standard options.
constexpr int kLimited = OvercoatOptions::LimitToMaxBits, kInt = OvercoatOptions::MinSizeIsInt,
              kStandard = kLimited | kInt | OvercoatOptions::ShrinkSizeToHW,
              kKeepSign = kStandard | OvercoatOptions::PreserveRange, kSum = OvercoatOptions::SumSpecialMode;

struct CommonCase {
    int options;
    std::vector<fxpDataTypeProp> inputs;
    // The ASIC column shows the exact length needed, since no word size rounds it up there; the
    // other two show what the words of the target make of it.
    Answer on64, on16, onAsic;
};

// u16 with s16 needs 17 bits, which become 32 on the 64-bit target. The 16-bit target has no such
// integer, so it gives up the sign, or with PreserveRange the lowest bit: s(16, 1) counts in steps
// of 2. For slopes 1.125 and 1.5 the step is 0.375, and the maximum 255 * 1.5 = 382.5 is 1020
// steps, hence 10 bits. For u(64) with u(64, -80), 64 bits above the point and 80 below make 144;
// the limit of 128 leaves 64 below.
const CommonCase kCommonCases[] = {
    {kStandard, {s(16, -4), u(8)}, {s(32, -4)}, {s(16, -4)}, {s(16, -4)}},
    {kStandard, {u(16), s(16)}, {s(32)}, {u(16), 6}, {s(17)}},
    {kKeepSign, {u(16), s(16)}, {s(32)}, {s(16, 1), 1}, {s(17)}},
    {kStandard, {u(16), u(16, -8)}, {u(32, -8)}, {u(16), 1}, {u(24, -8)}},
    {kStandard, {u(16), s(16, -8)}, {s(32, -8)}, {u(16), 7}, {s(25, -8)}},
    // A signed input at the top keeps its sign.
    {kStandard, {s(16), u(16, -8)}, {s(32, -8)}, {s(16), 1}, {s(24, -8)}},
    // If an input takes several words, so may the result, up to 128 bits.
    {kStandard, {s(32), u(32)}, {s(64)}, {s(48)}, {s(33)}},
    {kStandard, {u(64), u(64, -80)}, {u(64), 1}, {u(128, -64), 1}, {u(128, -64), 1}},
    {kLimited, {u(64), u(64, -80)}, {u(128, -64), 1}, {u(128, -64), 1}, {u(128, -64), 1}},
    {kInt, {u(64), u(64, -80)}, {u(144, -80)}, {u(144, -80)}, {u(144, -80)}},

    {kStandard, {}, {kBooleanType}, {kBooleanType}, {kBooleanType}},
    {kStandard, {kBooleanType, kBooleanType}, {kBooleanType}, {kBooleanType}, {kBooleanType}},
    {kStandard, {kBooleanType, s(8)}, {s(32)}, {s(16)}, {s(8)}},
    {kStandard, {u(16), kSingleType, kHalfType}, {kSingleType}, {kSingleType}, {kSingleType}},
    {kStandard, {kDoubleType, u(8, 0, 1.5)}, {kDoubleType}, {kDoubleType}, {kDoubleType}},
    {kStandard, {scaledDouble(s(16)), u(16)}, {scaledDouble(s(32))}, {scaledDouble(u(16)), 6}, {scaledDouble(s(17))}},

    // The result has the slope and bias of the input with the largest maximum, and holds the others. In units of
    // 1.5, multiples of 1.125 are multiples of 3/4.
    {kStandard, {u(8, 0, 1.125), u(8, 0, 1.5)}, {u(32, -2, 1.5)}, {u(16, -2, 1.5)}, {u(10, -2, 1.5)}},
    {kStandard, {u(8), u(8, 0, 1, 10)}, {s(32, 0, 1, 10)}, {s(16, 0, 1, 10)}, {s(9, 0, 1, 10)}},
    {kStandard, {s(8), s(9), u(8, 0, 1, -10)}, {s(32)}, {s(16)}, {s(9)}},                            // 255 against 245
    {kStandard, {s(8, 0, 1, 128), u(8)}, {s(32, 0, 1, 128)}, {s(16, 0, 1, 128)}, {s(8, 0, 1, 128)}}, // the same range
    // After rescaling an input, the sign is never dropped.
    {kStandard, {u(16), s(8, 0, 1, 4)}, {s(32)}, {s(16, 1), 1}, {s(17)}},
    {kInt, {u(128, 1), u(128, 0, 1.5)}, {u(128, 1), 1}, {u(128, 1), 1}, {u(128, 1), 1}},

    // A sum is as long as its longest input, and sets no flag for the bits that it drops.
    {kSum, {s(16, -4), u(8)}, {s(16, -4)}, {s(16, -4)}, {s(16, -4)}},
    {kSum, {u(16), s(16)}, {s(16, 1)}, {s(16, 1)}, {s(16, 1)}},
    {kSum, {s(8), s(16, -20)}, {s(16, -8)}, {s(16, -8)}, {s(16, -8)}},
    {kSum, {kBooleanType, kBooleanType}, {u(8)}, {u(8)}, {u(1)}},
    {kSum, {u(16, 0, 1.5), u(16, 0, 1.125)}, {u(32, -2, 1.5)}, {u(16, 0, 1.5)}, {u(18, -2, 1.5)}},
};

TEST(CommonType, FollowsInputsOptionsAndTarget)
{
    // The clients live through all rows, so the same client is asked with changing options and
    // inputs, and an answer kept from an earlier row would show up as a wrong type.
    TargetClient on64(micro64()), on16(micro16()), onAsic(fxpProdHardware::getASICTypeHardware());
    for (CommonCase const& row : kCommonCases) {
        std::string name = "options " + std::to_string(row.options);
        for (fxpDataTypeProp const& input : row.inputs) name += "; " + textOf(input);
        SCOPED_TRACE(name);
        const OvercoatOptions options = makeOvercoatOptions(unsigned(row.options));
        // The host, which also stands in for a target that isn't there, has integers of 8 to 64 bits.
        const std::pair<VarnexClientInterface*, Answer const*> targets[] = {
            {&on64, &row.on64},
            {&on16, &row.on16},
            {&onAsic, &row.onAsic},
            {&FxpClientCalvaneHost::getInstance(), &row.on64},
            {&getNullClient(), &row.on64}};
        for (auto const& [client, expected] : targets)
            for (int time = 0; time < 2; ++time) // the second answer may come from the cache
                EXPECT_EQ(textOf(commonOf(*client, row.inputs, options)), textOf(*expected));
    }
}

struct RuleClient final : FxpIdleClient {
    RuleClient(int aRule, unsigned int aLongest)
        : FxpIdleClient(fxpProdHardware::getASICTypeHardware()), fRule(CustomFloatOutputTypeRule(aRule))
    {
        // The limit belongs to the client, not to the hardware, which is the same ASIC for each
        // RuleClient.
        setMaxSupportedWordLength(aLongest);
    }
    CustomFloatOutputTypeRule getCustomFloatOutputTypeRule() const override { return fRule; }
    RuleClient* clone() const override { return new RuleClient(*this); }

    const CustomFloatOutputTypeRule fRule;
};

TEST(CommonType, AnswersEachClientByItsOwnRules)
{
    RuleClient single(0, 128), half(2, 9);
    const OvercoatOptions options = getStandardOvercoatOptions();
    // The two clients take turns with equal inputs and options. If an answer were reused without
    // regard to the client, one of them would get the other's type from the second question on.
    for (int time = 0; time < 3; ++time) {
        EXPECT_EQ(textOf(commonOf(single, {kHalfType, s(8, 0, 1.5)}, options)), textOf(Answer{kSingleType}));
        EXPECT_EQ(textOf(commonOf(half, {kHalfType, s(8, 0, 1.5)}, options)), textOf(Answer{kHalfType}));
        const std::vector<fxpDataTypeProp> fixed = {u(8, 0, 1.5), u(8, 0, 1.125)};
        EXPECT_EQ(textOf(commonOf(single, fixed, options)), textOf(Answer{u(10, -2, 1.5)}));
        // The exact answer needs 10 bits, as in the table. With at most 9, the lowest bit goes:
        // the exponent rises from -2 to -1 and flag 1 reports the loss.
        EXPECT_EQ(textOf(commonOf(half, fixed, options)), textOf(Answer{u(9, -1, 1.5), 1}));
    }
}

/// Counts errors, and holds them if it is told to.
struct HearingClient final : FxpIdleClient {
    explicit HearingClient(bool aHolds) : FxpIdleClient(micro64()), holds(aHolds) {}
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        // Counts before discarding, because the diagnostic can't be used afterwards. The client
        // consumes it here, and commonOf still expects a null result.
        ++errors;
        if (holds) setHoldErrorFlag();
        tssvDiscardDiagnostic(aDiagnostic);
    }
    // A clone starts with a copy of the count and then counts for itself, so errors told to a
    // clone don't appear in the original.
    HearingClient* clone() const override { return new HearingClient(*this); }

    const bool holds;
    int errors = 0;
};

TEST(CommonType, TellsTheClientOfABadSlope)
{
    // A slope of 0.0 has no usable multiples, which makes the second input invalid whatever the
    // first one is.
    const std::vector<fxpDataTypeProp> inputs = {s(8), s(8, 0, 0.0)};
    const OvercoatOptions options = getStandardOvercoatOptions();
    HearingClient lenient(false), strict(true);
    commonOf(lenient, inputs, options);
    commonOf(lenient, inputs, options);
    EXPECT_EQ(lenient.errors, 2); // the cache must not hide the second report

    // Once the client holds an error, the answer is s(16) with no flags, whatever the inputs are.
    EXPECT_EQ(textOf(commonOf(strict, inputs, options)), textOf(Answer{s(16)}));
    EXPECT_TRUE(strict.getHoldErrorFlag());
    // With the flag set, even a double gives s(16), where the table expects a double for such a
    // mix. The count stays at 1, so these questions report nothing new.
    for (fxpDataTypeProp const& other : {u(32), u(32, 0, 1.5), kDoubleType})
        EXPECT_EQ(textOf(commonOf(strict, {s(8), other}, options)), textOf(Answer{s(16)}));
    EXPECT_EQ(strict.errors, 1);
}

TEST(CommonType, IsTheSameOnEightThreads)
{
    TargetClient on64(micro64()), on32(micro32());
    const OvercoatOptions options = getStandardOvercoatOptions();
    std::vector<std::array<fxpDataTypeProp, 2>> pairs;
    // Sixteen lengths with four slopes make 64 pairs, each asked of two targets, so one pass gives
    // 128 answers.
    for (int length = 4; length < 20; ++length)
        for (double slope : {1.0, 1.25, 1.5, 1.75}) pairs.push_back({s(16, -length, 1.125), u(length, 0, slope)});

    const auto ask = [&] {
        std::string answers;
        for (auto const& [first, second] : pairs) // each change of target empties the cache
            for (TargetClient* client : {&on64, &on32})
                answers += textOf(commonOf(*client, {first, second}, options)) + '\n';
        return answers;
    };
    // Worked out on one thread before the others start, so it can't be touched by a race.
    const std::string expected = ask();
    std::array<std::string, 8> answers;
    std::vector<std::thread> threads;
    // Capturing by reference is sound although the loop variable ends with each turn: it is itself
    // a reference, so the lambda refers to the array element, which outlives the threads. Each
    // thread writes its own element.
    for (std::string& answer : answers) threads.emplace_back([&] { answer = ask(); });
    // The strings may be read only after every thread has been joined.
    for (std::thread& thread : threads) thread.join();
    for (std::string const& answer : answers) EXPECT_EQ(answer, expected);
}

TEST(CommonType, OfEqualTypesIsThatType)
{
    TestBlock block;
    block.fTestClient->setProductionHardware(micro16());
    const OvercoatOptions options = getStandardOvercoatOptions();
    const auto pairOf = [&](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond) {
        // Here -1 also has a meaning in the expected answers: it shows that the function returned
        // early and didn't write the flags.
        Answer answer = {{}, -1};
        EXPECT_EQ(fxpGetOvercoatForBinPtPair(&block, &answer.type, &aFirst, &aSecond, &options, &answer.flags),
                  nullptr);
        return textOf(answer);
    };
    const auto saturateOf = [&](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond) {
        Answer answer = {{}, -1};
        EXPECT_EQ(fxpSelectSaturateCompareType(block.fTestClient, &answer.type, &aFirst, &aSecond, &answer.flags),
                  nullptr);
        return textOf(answer);
    };
    // The flags stay as they were.
    EXPECT_EQ(pairOf(s(12), s(12)), textOf(Answer{s(12), -1}));
    EXPECT_EQ(saturateOf(s(12), s(12)), textOf(Answer{s(12), -1}));
    EXPECT_EQ(pairOf(u(16), s(16)), textOf(Answer{u(16), 6}));
    // For the same pair, the type for saturation keeps the sign and gives up the lowest bit, while
    // the common type above does the opposite.
    EXPECT_EQ(saturateOf(u(16), s(16)), textOf(Answer{s(16, 1), 1}));

    const TsScopedValue singles(*TSFEAT_FxpHalfPromotionRule, 0);
    // Equal types are returned untouched only as long as halves may be used as they are. Under the
    // loose setting further down, two equal halves become a single, and the flags are then written
    // as 0.
    const TsScopedValue strict(*TSFEAT_FxpUseStrictHalf, 1);
    EXPECT_EQ(pairOf(kHalfType, kHalfType), textOf(Answer{kHalfType, -1}));
    const TsScopedValue loose(*TSFEAT_FxpUseStrictHalf, 0);
    EXPECT_EQ(pairOf(kHalfType, kHalfType), textOf(Answer{kSingleType}));

    // Relational operators always write the flags unless the pointer is null. The result may overwrite an input.
    fxpDataTypeProp type = u(16), other = s(16);
    int flags = -1;
    // The output is also the first input here, so the inputs must be read before the result is
    // stored. After this call, type is still u(16), which the next call uses for both sides.
    EXPECT_EQ(fxpSelectRelopDataType(&block, &type, &other, &type, &options, nullptr), nullptr);
    EXPECT_EQ(textOf(type), textOf(u(16)));
    EXPECT_EQ(fxpSelectRelopDataType(&block, &type, &type, &type, &options, &flags), nullptr);
    EXPECT_EQ(flags, 0);
}

struct MinMaxCase {
    char const* name;
    fxpProdHardware target;
    std::vector<fxpDataTypeProp> inputs;
    fxpDataTypeProp output, expected;
    // If false, the result may take several words of the target, as in the rows that reach 128
    // bits.
    bool isStandard = true;
};

// In the first row the exact common type has exponent -4, for which both s(32) inputs would have
// to be shifted; at the output's exponent 0 only the third input is. With u(64), u(64, -64) and
// s(8), a sign and 64 bits above the point leave 63 of the 128, hence exponent -63. With words of
// 40 bits, three words would hold 120 bits and four 160; the result is cut at 128, not at 120, and
// keeps exponent -48.
const MinMaxCase kMinMaxCases[] = {
    {"the output's exponent saves two shifts", micro64(), {s(32), s(32), s(32, -4)}, s(32), s(32)},
    {"the output is too short", micro64(), {u(32), u(32), s(32, -4)}, s(32), s(64)},
    {"no shift is saved", micro64(), {s(16, -4), s(16, -4)}, s(16), s(16, -4)},
    {"an input has another scale", micro64(), {s(16), s(16), s(16, -4, 1, 1)}, s(16), s(32, -4)},
    {"the output has another scale", micro64(), {s(32), s(32), s(32, -4)}, s(32, 0, 1.5), s(64, -4)},
    {"the output is floating", micro64(), {s(32), s(32), s(32, -4)}, kDoubleType, s(64, -4)},
    {"the comparison is a scaled double",
     micro64(),
     {scaledDouble(s(32)), s(32), s(32, -4)},
     s(32),
     scaledDouble(s(64, -4))},
    {"the comparison has lost its sign", micro16(), {u(16), s(8, 1), s(8, 1)}, s(16, 1), u(16)},
    {"several words may hold all", micro16(), {u(16), s(8, 1), s(8, 1)}, u(16), s(32), false},
    {"never more than 128 bits", micro64(), {u(64), u(64, -64), s(8)}, kDoubleType, s(128, -63), false},
    {"four words of 40 bits cost no precision",
     fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, 40, HW_ROUND_ZERO),
     {u(80), u(80, -79)},
     kDoubleType,
     u(128, -48),
     false},
    {"never more than 128 bits at the output's exponent either",
     fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 32, 40, HW_ROUND_ZERO),
     {s(122), s(16, -4)},
     s(122),
     s(128),
     false},
};

TEST(CommonType, OfMinimaAndMaximaMayTakeTheOutputsExponent)
{
    for (MinMaxCase const& row : kMinMaxCases) {
        TestBlock block;
        block.fTestClient->setProductionHardware(row.target);
        std::vector<fxpArrayProp_tag> inputs(row.inputs.size());
        // The array only points to the types of the row, which must therefore outlive the call.
        for (std::size_t index = 0; index < inputs.size(); ++index) inputs[index].dataType = &row.inputs[index];
        fxpDataTypeProp type = {};
        EXPECT_EQ(fxpSelectMinMaxCompareDataType(&block, &type, &row.output, inputs.data(), row.isStandard,
                                                 int(inputs.size()), FXP_ROUND_FLOOR),
                  nullptr);
        EXPECT_EQ(textOf(type), textOf(row.expected)) << row.name;
    }
}

TEST(CommonType, OfNoInputsIsBooleanAlsoForASum)
{
    TargetClient client(micro64());
    fxpDataTypeProp type;
    // Two booleans summed give an integer in the table, but an empty list stays boolean. The null
    // pointer for the flags is accepted too.
    const fxpDataTypeOvercoatProps none(&client, std::vector<fxpDataTypeProp>(), makeOvercoatOptions(kSum));
    EXPECT_EQ(none.getOvercoatDataType(&type, nullptr), nullptr);
    EXPECT_TRUE(isBoolean(type));
}

TEST(OvercoatOptions, AreOneWord)
{
    // The values 7 and 15 differ by one bit, the one that keeps the range, and 5 is the standard
    // set without one of its three bits.
    EXPECT_EQ(getStandardOvercoatOptions().getOptions(), 7u);
    EXPECT_EQ(getMaxPrecisionDataTypeOptions().getOptions(), 5u);
    EXPECT_EQ(getShrinkSizeWithPreserveRangeOptions().getOptions(), 15u);

    OvercoatOptions options;
    // Goes from 1 to 2 and back, because a setter that only added bits would give 96 in the second
    // step instead of 32. Rule 0 must clear both bits, so that the options equal new ones again.
    for (const auto& [rule, word] : {std::pair(1, 64u), std::pair(2, 32u), std::pair(1, 64u), std::pair(0, 0u)}) {
        options.setCustomFloatOutputRule(CustomFloatOutputTypeRule(rule));
        EXPECT_EQ(options.getOptions(), word);
        EXPECT_EQ(int(options.getCustomFloatOutputRule()), rule);
    }
    EXPECT_EQ(options, OvercoatOptions());
}

} // namespace
