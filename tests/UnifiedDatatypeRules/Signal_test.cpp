/*
 * Checks the value semantics of a signal and of the operator on its port. The main subject is the
 * range: a signal holds on to the range it was given, fits it to the current type when it is read,
 * and falls back on the limits of that type when no range was given. Further tests cover
 * conversions between kinds of operators and which fields take part in equality. Ranges are
 * compared as text that also names the type of their ends.
 */
#include <ktvarnex/UnifiedDatatypeRules/Signal.h>

#include "UnifiedDatatypeRules/ruleInputs.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace RuleTest {
namespace {

using boost::indeterminate;

std::string rangeOf(Signal const& aSignal)
{
    SignalRange const& range = aSignal.Range();
    if (!range) return "none";
    std::ostringstream text;
    // The stream prints six significant digits, so the ranges chosen for these tests have ends
    // that this precision shows in full.
    text << range->getMin().toDouble() << ".." << range->getMax().toDouble() << " "
         << textOf(range->getType().getFxpDataTypeProp());
    return text.str();
}

TEST(PortOperator, KeepsTheOperatorsOfSumsAndProductsApart)
{
    // The expectations are computed from the index: 0 and 1 are factors, 2 and 3 are signs, 4 is
    // neither. Keep that order when changing the array.
    const PortOperator all[] = {kTimes, kOver, kPlus, kMinus, kNoOperator};
    for (int index = 0; index < 5; ++index) {
        PortOperator const& port = all[index];
        EXPECT_EQ(port == MulDivOperator::MULTIPLY, index == 0);
        EXPECT_EQ(port == MulDivOperator::DIVIDE, index == 1);
        EXPECT_EQ(port == FXP_SIGN_PLUS, index == 2);
        EXPECT_EQ(port == FXP_SIGN_MINUS, index == 3);
        EXPECT_EQ(port.isKnown(), index != 4);
        // Asking for the wrong kind of operator gives an empty optional, and a port built from
        // that has no operator.
        EXPECT_EQ(PortOperator(port.toOptionalMulDivOperator()), index < 2 ? port : kNoOperator);
        EXPECT_EQ(PortOperator(port.toOptionalFxpSign()), index >= 2 ? port : kNoOperator);
        for (int other = 0; other < 5; ++other) EXPECT_EQ(port == all[other], index == other);
    }
    // A number outside the enumerators still has to land somewhere: 7 is read as a divisor here
    // and as a minus sign below.
    EXPECT_EQ(PortOperator(MulDivOperator(7)), kOver);
    EXPECT_EQ(PortOperator(fxpSign(7)), kMinus);
}

TEST(Signal, KeepsItsRangeAsGivenUntilItHasAType)
{
    Signal signal;
    EXPECT_TRUE(isEqual(signal.Dimensions(), SignalDimensions{boost::none}));
    EXPECT_EQ(rangeOf(signal), "none");
    signal.setRange(-0.3, 2.1);
    EXPECT_EQ(rangeOf(signal), "-0.3..2.1 " + textOf(kDoubleType));
    signal.setType(s(8, -2));
    // With a step of 0.25 the ends lie at -1.2 and 8.4 steps. Casting moves them outwards to -2
    // and 9, so that no value of the old range is lost, while the direct setting below rounds to
    // -1 and 8.
    EXPECT_EQ(rangeOf(signal), "-0.5..2.25 s8 e-2") << "the cast rounds outwards";
    signal.setRange(-0.3, 2.1);
    EXPECT_EQ(rangeOf(signal), "-0.25..2 s8 e-2") << "ends given in a known type round to nearest";
    signal.setRange(SignalRange());
    EXPECT_EQ(rangeOf(signal), "-32..31.75 s8 e-2");
}

TEST(Signal, AScaledDoubleHasTheRangeOfItsFixedPointType)
{
    const fxpDataTypeProp type = scaledDouble(s(8, -4));
    Signal signal = in(type, kPlus);
    EXPECT_EQ(describe(signal.DataType()), "s8 e-4 mode 1");
    EXPECT_EQ(rangeOf(signal), "-8..7.9375 s8 e-4");

    Signal untyped;
    // One step is 1/16, so 1.01 is 16.16 steps and rounds to 16, which is 1. The range reports the
    // plain fixed-point type even though a scaled double was given.
    untyped.setRange(FixptRange(1.01, 2.0, type));
    EXPECT_EQ(rangeOf(untyped), "1..2 s8 e-4");
}

TEST(Signal, ReadingTheRangeChangesNothing)
{
    Signal signal = in(s(8), kPlus);
    EXPECT_EQ(rangeOf(signal), "-128..127 s8 e0");
    // A range worked out from the type must not be stored by the read. Otherwise this comparison
    // would fail, and the wider type set next would still show the limits of s8.
    EXPECT_TRUE(signal == in(s(8), kPlus));
    signal.setType(s(16));
    EXPECT_EQ(rangeOf(signal), "-32768..32767 s16 e0");

    signal.setRange(FixptRange(0L, 1000L));
    signal.setType(s(8));
    // The range 0..1000 does not fit into s8, so the limits of the type are reported instead. The
    // given range is kept, and comes back once the type is wide enough.
    EXPECT_EQ(rangeOf(signal), "-128..127 s8 e0");
    signal.setType(s(16));
    EXPECT_EQ(rangeOf(signal), "0..1000 s16 e0");
}

TEST(Signal, TheConstructorCastsTheRangeAtOnce)
{
    // The ends 0.5 and 1.5 are cast outwards to 0 and 2 in s8 right here, so the finer type set
    // afterwards cannot bring the halves back.
    Signal signal(s(8), kPlus, {1}, false, false, FixptRange(0.5, 1.5, kDoubleType));
    signal.setType(s(16, -4));
    EXPECT_EQ(rangeOf(signal), "0..2 s16 e-4");
}

TEST(Signal, ATypeWithoutValuesFailsOnlyWhenItsRangeIsRead)
{
    // Building the signal stands outside the expectation, so a 200-bit type must be accepted here
    // and may fail only in the call of Range.
    const Signal signal = in(s(200), kPlus);
    EXPECT_THROW(signal.Range(), foundation::core::except::IException);
}

TEST(Signal, DiffersInEveryFieldButTheOverrideField)
{
    // Unknown size and unknown complexity are part of the starting value, because an indeterminate
    // field must differ from a definite one and not match it loosely.
    const Signal signal(s(16), kPlus, {2, boost::none}, indeterminate, false, FixptRange(1.0, 5.0, s(16)));
    const std::function<void(Signal&)> changes[] = {
        [](Signal& aOther) { aOther.setType(s(16, 1)); },
        [](Signal& aOther) { aOther.setType(kUnknown); },
        [](Signal& aOther) { aOther.setOperator(kMinus); },
        [](Signal& aOther) {
            aOther.setDimensions({2, 1});
        },
        [](Signal& aOther) { aOther.setDimensions({2}); },
        [](Signal& aOther) { aOther.setIsComplex(false); },
        [](Signal& aOther) { aOther.setIsVariableSize(indeterminate); },
        [](Signal& aOther) { aOther.setRange(0.0, 5.0); },
        [](Signal& aOther) { aOther.setRange(1.0, 6.0); },
        [](Signal& aOther) { aOther.setRange(FixptRange(1L, 5L)); },
        [](Signal& aOther) { aOther.setRange(SignalRange()); },
    };
    for (auto const& change : changes) {
        Signal other = signal;
        change(other);
        // Both operators are tried with the operands in both orders, so a lopsided comparison
        // would be noticed.
        EXPECT_TRUE(other != signal && signal != other) << "change " << &change - changes;
    }

    fxpDataTypeProp exempt = s(16);
    exempt.dtoMode = FXP_DTO_EXEMPT;
    Signal other = signal;
    other.setType(exempt);
    EXPECT_TRUE(other == signal);
    // A NaN is not equal to itself, so a type with a NaN bias makes a signal differ even from its
    // own copy.
    other.setType(s(16, 0, 1.0, std::nan("")));
    EXPECT_FALSE(other == Signal(other));
}

} // namespace
} // namespace RuleTest
