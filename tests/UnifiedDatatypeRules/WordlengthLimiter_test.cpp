/*
 * Checks how a limiter fits a wanted type to the hardware or to the input, and what it gives up
 * when the type is too long. Keeping precision holds the exponent and drops high bits; keeping the
 * range raises the exponent and drops low bits. A limiter gets the attributes of the block, the
 * wanted type and an optional range, and the range can save low bits if it is finite and fits the
 * type. Reaching the hardware goes through the client, so tests also take that away.
 */
#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

#include <limits>

using namespace RuleTest;

static std::string limited(std::shared_ptr<WordlengthLimiter> const& aLimiter, SignalType const& aInput,
                           fxpDataTypeProp const& aType, SignalRange const& aRange = {},
                           fxpProdHardware const& aHardware = micro32())
{
    return describe(aLimiter->getLimitedType(attributesOf({in(aInput, kPlus)}, aHardware), aType, aRange));
}

TEST(WordlengthLimiter, WidensToAContainerOrCutsAtTheLimit)
{
    const auto hardware = getWordlengthLimiter_KeepPrecision_HWLimited();
    const auto inputs = getWordlengthLimiter_KeepPrecision_InputLimited();
    EXPECT_EQ(limited(hardware, s(12), s(10, -1)), "s16 e-1");
    EXPECT_EQ(limited(hardware, s(12), s(10, -1), {}, asic()), "s10 e-1");
    EXPECT_EQ(limited(hardware, s(32), s(40, -10)), "s32 e-10");
    // The multiword input raises the limit from 32 to 64 bits, and the next case shows that 128
    // bits stay the upper end.
    EXPECT_EQ(limited(hardware, s(33), s(40, -10)), "s64 e-10") << "a multiword input lifts the limit";
    EXPECT_EQ(limited(hardware, s(33), s(200)), "s128 e0");
    EXPECT_EQ(limited(inputs, s(12), s(10)), "s12 e0");
    // A boolean input counts as 8 bits here. With u1 the limit would be one bit, but a signed
    // result needs two.
    EXPECT_EQ(limited(inputs, kBooleanType, s(40)), "s8 e0");
    EXPECT_EQ(limited(inputs, u(1), s(40)), "s2 e0");

    EXPECT_EQ(limited(inputs, s(8), kDoubleType), textOf(kDoubleType));
    EXPECT_EQ(limited(inputs, s(8), kBooleanType), textOf(kBooleanType));
    // An unknown input outweighs even a floating type that would otherwise pass unchanged.
    EXPECT_EQ(limited(inputs, kUnknown, kDoubleType), "unknown");
}

TEST(WordlengthLimiter, KeepsTheRangeWithAsManyLowBitsAsItAllows)
{
    const auto range = [](double aMin, double aMax) { return FixptRange(aMin, aMax, kDoubleType); };
    // Without a usable range the limits of the type are kept. The maximum of s40 e-10 lies just
    // under 2^29 and rounds up to it at e-2, so the answer is e-1. An infinite end, or one below
    // the bias of an unsigned type, counts as no usable range. A small range never yields an
    // exponent finer than that of the wanted type, hence e-10 for -1..1. The minimum -2^200 needs
    // 200 - 31 = 169.
    const struct {
        fxpDataTypeProp type;
        SignalRange range;
        char const* expected;
    } kCases[] = {
        {s(32, -10), {}, "s32 e-10"},
        {s(40, -10), {}, "s32 e-1"},
        {s(40, -10), range(0, std::numeric_limits<double>::infinity()), "s32 e-1"},
        {s(40, -10), range(-0x1p29, 0x1p29 - 0.25), "s32 e-2"},
        {s(40, -10), range(0, 0x1p29 - 0.125), "s32 e-1"}, // the maximum rounds up to 2^29
        {s(40, -10), range(-0x1p25, 0), "s32 e-6"},
        {s(40, -10), range(-1, 1), "s32 e-10"},
        {s(40, -10), range(-0x1p200, 0), "s32 e169"},
        {s(40, -10), range(0, std::numeric_limits<double>::max()), "s32 e994"},
        {u(40, 0, 1.0, 6), range(6, 0x1p36 - 250), "u32 e4 *1 +6"},
        {u(40, 0, 1.0, 6), range(5, 0x1p36), "u32 e9 *1 +6"},
    };
    for (const auto& [type, given, expected] : kCases)
        EXPECT_EQ(limited(getWordlengthLimiter_KeepRange_HWLimited(), s(8), type, given), expected);
}

TEST(WordlengthLimiter, GivesUpARangeThatIsBelowTheBiasByLessThanADoubleShows)
{
    // The lower end is 6 - 128 * 2^-100, which a double rounds to 6. The comparison with the bias
    // must therefore use the exact value, and the result is the same as without a range.
    const fxpDataTypeProp fine = s(8, -100, 1.0, 6);
    const FixptRange range(FXP::DataValue::finiteMin(fine), FXP::DataValue::finiteMax(fine));
    EXPECT_EQ(limited(getWordlengthLimiter_KeepRange_HWLimited(), s(8), u(40, 0, 1.0, 6), range), "u32 e9 *1 +6");
}

TEST(WordlengthLimiter, NeedsAClientOnlyForTheHardware)
{
    const auto attributes = attributesOf({in(s(12), kPlus)}, micro32());
    const auto outcome = [&](std::shared_ptr<WordlengthLimiter> const& aLimiter, int aWordLength) {
        return outcomeOf([&] { return aLimiter->getLimitedType(attributes, s(aWordLength), {}); });
    };
    attributes->setClient(std::shared_ptr<VarnexClientInterface>());
    // Cutting to the input needs no hardware. The maximum 4095 of s13 rounds up to 4096 at e1,
    // which 12 bits cannot hold, so the exponent becomes 2. With 12 wanted bits nothing is cut, a
    // container has to be looked up, and that fails without a client.
    EXPECT_EQ(outcome(getWordlengthLimiter_KeepRange_InputLimited(), 13), "s12 e2");
    EXPECT_EQ(outcome(getWordlengthLimiter_KeepRange_InputLimited(), 12), "refused");
    EXPECT_EQ(outcome(getWordlengthLimiter_KeepRange_HWLimited(), 200), "refused");

    attributes->setClient(&FxpClientNull::getInstance());
    // The null client stands for the host, so the expected width depends on the machine that runs
    // the test.
    EXPECT_EQ(outcome(getWordlengthLimiter_KeepRange_HWLimited(), 33), "s64 e0") << "the host's hardware";
}

TEST(WordlengthLimiter, PrintsItsTwoChoices)
{
    // The two limiters differ in both choices, so the two texts together cover each value of each
    // choice.
    EXPECT_EQ(getWordlengthLimiter_KeepRange_HWLimited()->print(),
              "Wordlength Limit: Hardware\nWordlength Limit Type: Keep Range\n");
    EXPECT_EQ(getWordlengthLimiter_KeepPrecision_InputLimited()->print(),
              "Wordlength Limit: Input\nWordlength Limit Type: Keep Precision\n");
}
