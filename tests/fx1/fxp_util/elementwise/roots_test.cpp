/*
 * Checks four square-root operations, which RootCall runs in one common form. For fixed point,
 * searchRoot and iterateRoot repeat the algorithms in wide integers with the same casts in the
 * same order, because a cast may count an overflow and expectSteps compares the log as well as the
 * bytes. Other tests give expected numbers for floating-point roots, saturation, special values,
 * diagnostics and scalar calls, or compare the packed run with the one through pointers. RootCall
 * first fills its output with 7, so that an element which was not written can be recognised.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/roots.h>

#include "client/blockClient.h"
#include "fx1/fxp_util/elementwise/plainSteps.h"
#include "fx1/fxp_util/plainArithmetic.h"

#include <gtest/gtest.h>

#include <cmath>

namespace StepTest {
namespace {

// The order counts: values from `reciprocal` on go to fxpRcpSqrt, and a test uses the number as an
// index into its expected results.
enum class Root { plain, withSign, reciprocal, iterated };
constexpr Root kRoots[] = {Root::plain, Root::withSign, Root::reciprocal, Root::iterated};

struct RootCall {
    // The size of the output is asked of the member `in`, since aIn has already been moved from;
    // this needs `in` to be declared before `out`.
    RootCall(Root aRoot, Array aIn, fxpDataTypeProp const& aIntermediate, fxpDataTypeProp const& aOutType,
             fxpOperationChoices const& aChoices = kFloor, unsigned aIterations = 3)
        : root(aRoot), in(std::move(aIn)), out(holding(aOutType, Values(in.count(), 7.0))), intermediate(aIntermediate),
          choices(aChoices), iterations(aIterations)
    {
    }
    Outcome run(Temper aTemper = Temper::strict, Layout aLayout = Layout::packed) const
    {
        // In place, the output begins with the bytes of the input and the packed call reads from
        // there, so both must have parts of equal size. Behind pointers the input keeps its own
        // storage, which lets the two layouts check each other.
        Placed input(in, aLayout), output(isInPlace ? Array{out.type, false, in.bytes} : out, Layout::packed);
        char const* const data = isInPlace && aLayout == Layout::packed ? output.data() : input.data();
        Outcome outcome = observe(aTemper, [&](fxpBlockProperties* aBlock) {
            if (root >= Root::reciprocal)
                return fxpRcpSqrt(aBlock, output.data(), &output.array, data, &input.array, &intermediate, &choices,
                                  root == Root::iterated, iterations);
            return (root == Root::plain ? fxpSqrt : fxpSignedSqrt)(aBlock, output.data(), &output.array, data,
                                                                   &input.array, &intermediate, &choices);
        });
        outcome.out = {out.type, out.isComplex, output.bytes};
        return outcome;
    }
    friend std::ostream& operator<<(std::ostream& aStream, RootCall const& aCall)
    {
        return aStream << "root " << int(aCall.root) << " of " << ::textOf(aCall.in.type) << " through "
                       << ::textOf(aCall.intermediate) << " into " << ::textOf(aCall.out.type) << ", rounding "
                       << aCall.choices.rounding << ", overflow " << aCall.choices.overflow;
    }

    Root root;
    Array in, out;
    fxpDataTypeProp intermediate;
    fxpOperationChoices choices;
    unsigned iterations;
    bool isInPlace = false;
};

struct Types {
    fxpDataTypeProp in, intermediate, out;
};

/// The root of aValue * 2^aExponent, rounded like that of the search, in a type without end.
Wide unlimitedRoot(Wide const& aValue, int aExponent, fxpModeRounding aRounding)
{
    // The number of bits below the point, which `value` keeps so that nothing is lost. For 37 *
    // 2^-4 = 2.3125 there are 4: the root of 37 >> 4 = 2 is 1, down is 37 - 16 = 21 and up is 64 -
    // 37 = 27, so the nearest square is below and the root stays 1.
    const int fraction = std::max(-aExponent, 0);
    const Wide value = aValue * powerOfTwo(aExponent + fraction), root = sqrt(Wide(value >> fraction));
    const Wide down = value - root * root * powerOfTwo(fraction),
               up = (root + 1) * (root + 1) * powerOfTwo(fraction) - value;
    if (aRounding == FXP_ROUND_CEIL) return root + int(down != 0);
    return root + int(canRoundUp(aRounding) && up < down);
}

Wide searchRoot(PlainSteps& aSteps, Types const& aTypes, Wide const& aInput)
{
    auto const& [in, type, out] = aTypes;
    if (aInput == 0) return 0;
    const Wide x = aSteps.cast(aInput, in.fixedExponent, type);
    const auto square = [&](Wide const& aRoot) {
        // A square has twice the exponent of the root. The cast may overflow and count, so the
        // number of calls to this function is part of the expected log.
        return aSteps.cast(aRoot * aRoot, 2 * aTypes.out.fixedExponent, aTypes.intermediate);
    };
    Wide root = 0;
    // Tries the bits from the top and keeps those whose square does not pass x. Into 4 unsigned
    // bits with x = 200: 8 is kept (64), then 12 (144) and 14 (196), but not 15 (225). A signed
    // 1-bit output has no positive bit, so the loop does not run and the root is 0.
    for (Wide bit = (largestOf(out) + 1) / 2; bit != 0; bit /= 2)
        if (square(root + bit) <= x) root += bit;
    const fxpModeRounding rounding = aSteps.choices.rounding;
    // The largest root is not in itself a saturation. It counts only if the rounded root of x lies
    // beyond it: into 8 signed bits, 16130 gives 127.004, which counts when rounded up but not
    // when floored.
    if (root == largestOf(out) && unlimitedRoot(x, type.fixedExponent - 2 * out.fixedExponent, rounding) > root)
        FixPt_CountSaturation(&aSteps.block);
    if (root == largestOf(out) || rounding == FXP_ROUND_ZERO || rounding == FXP_ROUND_FLOOR ||
        rounding == FXP_ROUND_SIMPLEST)
        return aSteps.log(root, out);
    // This cast counts an overflow anew, even if the search has already met the same square.
    const Wide below = square(root);
    // x can be 0 though the input was not, if the cast rounded it away; such a root is not raised.
    if (rounding == FXP_ROUND_CEIL) return aSteps.log(root + int(below < x && x != 0), out);
    // Measures distances between squares, not between roots, and each difference may overflow in
    // turn. For x = 200 they are 225 - 200 = 25 and 200 - 196 = 4, so 14 stays. Equal distances
    // keep the lower root.
    const Wide up = aSteps.fit(square(root + 1) - x, type), down = aSteps.fit(x - below, type);
    return aSteps.log(root + int(up < down), out);
}

TEST(Sqrt, FindsTheBitsOfThePlainSearch)
{
    constexpr Types kTypes[] = {{u(8), u(8), u(4)}, // the squares just fit
                                {s(8), s(8), s(4)},
                                {u(8), s(8), u(4)},              // they just don't
                                {s(8, -4), s(9, -4), s(4, -1)},  // negative inputs; squares shifted up
                                {u(8, -4), u(16, -4), u(8, -2)}, // the lowest bit just fits
                                {u(8, -4), u(16, -3), u(8, -2)}, // squares and inputs are rounded
                                {s(8, 1), s(6), s(3)},           // inputs overflow; the root is often the largest
                                {u(6), u(8), s(1)},              // no bit to search
                                {u(32), u(32), u(16)},
                                {s(33), s(33), u(16)},
                                {u(54, -2), u(54, -2), u(27, -1)},
                                {u(64), u(64), u(32)},
                                {s(64), s(64, -2), s(31)},
                                {u(65), u(65), u(32)},
                                {u(66), u(66), u(33)},
                                {u(128), u(128), u(64)},
                                {s(128, -3), s(128, -2), s(64, -1)}};
    for (Types const& types : kTypes) {
        // Inputs of up to 8 bits are all tried. Wider ones get samples and the neighbours of
        // squares: for the root 100 these are 9999, 10000, 10001, 10100 and 10101, the last two on
        // either side of 10100.5, halfway to 10201. The greatest root sampled is one below that of
        // the greatest input, so no neighbour leaves the type.
        Wides inputs = samples(smallestOf(types.in), largestOf(types.in), 12);
        // Roots change at squares and, to the nearest, between them.
        if (types.in.wordLength > 8)
            for (Wide const& root : samples(1, sqrt(largestOf(types.in)) - 1, 7))
                for (Wide const& offset : {Wide(-1), Wide(0), Wide(1), root, root + 1})
                    inputs.push_back(abs(root * root + offset));
        for (fxpOperationChoices const& choices : allChoices()) {
            PlainSteps steps(choices);
            Wides roots;
            for (Wide const& input : inputs) roots.push_back(searchRoot(steps, types, input));
            expectSteps(RootCall(Root::plain, storing(types.in, inputs), types.intermediate, types.out, choices), roots,
                        steps);

            // A call with one element takes a separate code path.
            for (Wide const& input : {inputs[0], inputs[1], inputs[2], inputs.back()}) {
                PlainSteps alone(choices);
                const Wide root = searchRoot(alone, types, input);
                expectSteps(RootCall(Root::plain, storing(types.in, {input}), types.intermediate, types.out, choices),
                            {root}, alone);
            }
        }
    }
}

TEST(Sqrt, RoundsToTheNearestSquareAndTiesDownward)
{
    // 2.5 lies midway between 1 and 4 and goes to 1; 2.5625 is nearer to 4 and gives 2. The root
    // of 300 is above 17 and is cut to 15, the largest of 4 bits.
    const RootCall call(Root::plain, holding(u(16, -4), {2.3125, 2.5, 2.5625, 4, 300}), u(16, -4), u(4), kNearest);
    EXPECT_EQ(call.run().values(), (Values{1, 1, 2, 2, 15}));
}

TEST(Sqrt, ReportsARootThatTheOutputCutsOff)
{
    // An 8-bit output is what a signed 16-bit input gets by default. Its roots are 126.996, 127, 127.004, 127.49,
    // 127.51, 127.998, 128 and 141.4.
    const Values inputs = {16128, 16129, 16130, 16256, 16257, 16383, 16384, 20000};
    // Each number says how many of the eight rounded roots exceed 127. Floor passes it for 16384
    // and 20000 alone, nearest from 16257 on, as 16256.5 lies halfway between 127^2 and 128^2, and
    // ceiling from 16130 on.
    const std::pair<fxpModeRounding, unsigned> cases[] = {
        {FXP_ROUND_FLOOR, 2}, {FXP_ROUND_ZERO, 2}, {FXP_ROUND_NEAR, 4}, {FXP_ROUND_CONVERGENT, 4}, {FXP_ROUND_CEIL, 6}};
    for (auto const& [rounding, reports] : cases)
        for (const fxpModeOverflow overflow : {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE})
            for (fxpDataTypeProp const& intermediate : {s(16), s(100), kDoubleType}) {
                // In floating point the quantisation of the root wraps.
                if (isFloating(intermediate) && overflow == FXP_OVERFLOW_WRAP) continue;
                const fxpOperationChoices choices = {rounding, overflow, 2};
                const RootCall call(Root::plain, holding(s(16), inputs), intermediate, s(8), choices);
                Values expected(inputs.size(), 127.0);
                // Only the first root, 126.996, can end below 127; the others are 127 or are cut
                // to it.
                expected[0] = canRoundUp(rounding) ? 127 : 126;
                for (const Layout layout : {Layout::packed, Layout::pointers}) {
                    const Outcome outcome = call.run(Temper::lenient, layout);
                    EXPECT_EQ(outcome.values(), expected) << call;
                    EXPECT_EQ(outcome.saturations, reports) << call;
                }
                unsigned alone = 0;
                for (const double input : inputs)
                    alone += RootCall(Root::plain, holding(s(16), {input}), intermediate, s(8), choices)
                                 .run(Temper::lenient)
                                 .saturations;
                EXPECT_EQ(alone, reports) << call;
            }
    // The third saturation stops the operation before its element is written.
    const RootCall call(Root::plain, holding(s(16), {4, 20000, 9, 20000, 16, 20000, 25}), s(16), s(8));
    for (const Layout layout : {Layout::packed, Layout::pointers})
        EXPECT_EQ(call.run(Temper::stopping, layout).values(), (Values{2, 127, 3, 127, 4, 7, 7}));
}

TEST(Sqrt, ReportsEachNegativeInputBeforeItWrites)
{
    const std::string message = "fxpSqrt_negativeinputnotsupported(model/Gain)";
    for (fxpDataTypeProp const& type : {s(12), s(100), kDoubleType}) {
        RootCall call(Root::plain, holding(type, {4, -1, 9, -4}), s(32), u(8));
        EXPECT_EQ(call.run().stop, "fxpSqrt_negativeinputnotsupported");
        // Not even the root of the leading 4 is there, so the inputs are checked before the first
        // write.
        EXPECT_EQ(call.run().values(), Values(4, 7.0));
        EXPECT_EQ(call.run(Temper::lenient).messages, std::vector(2, message));
        EXPECT_EQ(call.run(Temper::lenient).values(), (Values{2, 0, 3, 0}));

        call.in = holding(type, {-1});
        // The input decides the number of messages: its one negative value is reported once,
        // whether there is no output element or there are five.
        for (const std::size_t count : {0U, 5U}) {
            call.out = holding(u(8), Values(count));
            EXPECT_EQ(call.run(Temper::lenient).messages, std::vector(1, message));
        }
    }
}

TEST(Sqrt, TakesAFloatingRootForAFloatingOutput)
{
    // Through u(32) with kFloor, 9.75 becomes 9 and its root 3; unquantised it would be about
    // 3.12.
    for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, kHalfType}) {
        // The input is still quantised into the intermediate type, and still must not be negative.
        EXPECT_EQ(RootCall(Root::plain, holding(s(16, -2), {4, 9.75}), u(32), type).run().values(), (Values{2, 3}));
        // Saturation would turn -4 into 0 in an unsigned type, so the stop shows that the sign is
        // judged on the input and not on the cast value.
        EXPECT_EQ(RootCall(Root::plain, holding(s(16), {-4}), u(32), type).run().stop,
                  "fxpSqrt_negativeinputnotsupported");
    }
}

TEST(SqrtScalar, ChoosesItsWayByInputAndOutput)
{
    // aIn is not const: the call may replace it by its quantised value, which the checks of FixPt
    // below look at. A new block each time makes the logged maximum that of this one root.
    const auto rootOf = [](fxpScalarOversized& aIn, Types const& aTypes) {
        fxpArrayProp_tag in, out;
        fxpArrayProp_Set_Scalar(&in, false, &aTypes.in, &aTypes.in);
        fxpArrayProp_Set_Scalar(&out, false, &aTypes.out, &aTypes.out);
        TestBlock block;
        block.log().logMode = 1;
        fxpScalarOversized root;
        EXPECT_EQ(fxpSqrtScalar(&block, &root, &out, &aIn, &in, &aTypes.intermediate, &kNearest), nullptr);
        EXPECT_EQ(block.log().maximum, fhpConvertFat2RwvDbl(&root, &aTypes.out));
        return block.log().maximum;
    };
    // The root of 37/16 is 1.52, but the nearest square is 1.
    fxpScalarOversized value = fat(u(8, -4), 37);
    // Fixed-point input with fixed-point output goes by the nearest square, even with a floating
    // intermediate type, and the input stays as it was.
    EXPECT_EQ(rootOf(value, {u(8, -4), kDoubleType, u(4)}), 1);
    EXPECT_EQ(value.FixPt[0], 37U);
    value = fatDouble(2.3125);
    // As a double the same 2.3125 is quantised in place to 74 * 2^-5, and then its root of 1.52 is
    // itself rounded, to 2.
    EXPECT_EQ(rootOf(value, {kDoubleType, u(16, -5), u(4)}), 2);
    EXPECT_EQ(value.FixPt[0], 74U);
    value = fat(u(8), 2);
    EXPECT_EQ(rootOf(value, {u(8), kSingleType, kDoubleType}), double(std::sqrt(2.0F)));
}

TEST(FloatingRoots, TreatSpecialValues)
{
    const Values inputs = {0.0, -0.0, -4, kInfinity, -kInfinity, kNaN};
    const Values expected[] = {{0.0, 0.0, kNaN, kInfinity, kNaN, kNaN},
                               {0.0, -0.0, -2, kInfinity, -kInfinity, kNaN},
                               {kInfinity, kInfinity, kNaN, 0, kNaN, kNaN},
                               {kInfinity, kInfinity, kNaN, 0, kNaN, kNaN}};
    for (const Root root : kRoots)
        for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, kHalfType}) {
            const Outcome outcome = RootCall(root, holding(kDoubleType, inputs), type, kSingleType).run();
            EXPECT_TRUE(outcome.out.bytes == holding(kSingleType, expected[int(root)]).bytes)
                << int(root) << ": " << testing::PrintToString(outcome.values());
            // The reciprocals divide by zero for 0.0 and -0.0, and complain of -4 and -infinity.
            // Even the strict client does not stop, so these messages are not of the level Error.
            const std::size_t reports = root >= Root::reciprocal ? 2 : 0;
            EXPECT_EQ(outcome.divisionsByZero, reports);
            EXPECT_EQ(std::size_t(std::ranges::count(outcome.messages, "fxpSqrt_negativeinput")), reports);
            EXPECT_EQ(outcome.stop, "");
        }
}

TEST(FloatingRoots, HaveThePrecisionOfTheIntermediateType)
{
    const auto rootOf = [](Root aRoot, double aValue, fxpDataTypeProp const& aType, unsigned aIterations = 0) {
        return RootCall(aRoot, holding(kDoubleType, {aValue}), aType, kDoubleType, kFloor, aIterations)
            .run()
            .values()[0];
    };
    EXPECT_EQ(rootOf(Root::plain, 0.1, kSingleType), double(std::sqrt(0.1F)));
    // Half precision has 11 significant bits, so 2049 becomes 2048, but the root of that is not
    // rounded to half again.
    EXPECT_EQ(rootOf(Root::plain, 2049, kHalfType), std::sqrt(2048.0));
    // Floor takes -2.1 to -9 * 2^-2 = -2.25, whose signed root is -1.5.
    EXPECT_EQ(rootOf(Root::withSign, -2.1, s(8, -2)), -1.5);
    EXPECT_EQ(rootOf(Root::reciprocal, 0.1, kSingleType), double(1 / std::sqrt(0.1F)));
    // Through this type 0.1 is not quantised to steps of 2^-2, and the result is that of plain
    // double arithmetic.
    EXPECT_EQ(rootOf(Root::reciprocal, 0.1, scaledDouble(s(8, -2))), 1 / std::sqrt(0.1));

    // Each of these mantissas comes with an exponent of either parity, and once from a subnormal value.
    const auto expectIterations = [&]<class Calc>(Calc aMantissa, fxpDataTypeProp const& aType, int aSubnormal) {
        // The first guess is a parabola for 1 / sqrt(m), with m from 1/4 up to 1. A later step is
        // y * (3 - m * y * y) / 2: for m = 0.25 the guess is about 1.930, one step gives 1.996,
        // and the limit is 2. The arithmetic must be in Calc and in this order, since the results
        // are compared without tolerance.
        Calc y = (aMantissa * Calc(1.59320045511401) - Calc(3.18258902474452)) * aMantissa + Calc(2.62566612941744);
        // The check comes before the update, so y has had exactly `step` refinements. An input of
        // m * 2^(2 * half) must give y * 2^-half. The mantissas have at most five bits, so they
        // stay exact even when subnormal.
        for (unsigned step = 0; step < 4; ++step, y = y * ((Calc(3) - (aMantissa * y) * y) * Calc(0.5)))
            for (const int half : {3, -4, aSubnormal})
                EXPECT_EQ(rootOf(Root::iterated, std::ldexp(double(aMantissa), 2 * half), aType, step),
                          std::ldexp(double(y), -half));
    };
    for (const double mantissa : {0.25, 0.4375, 0.5, 0.96875}) {
        expectIterations(mantissa, kDoubleType, -530);
        expectIterations(float(mantissa), kSingleType, -70);
    }
}

TEST(FloatingRoots, GoOnAfterADiagnosticOfTheOutputButNotOfTheInput)
{
    const Array in = holding(kDoubleType, {1e6, 1e6, 1e6, 4});
    const Outcome late = RootCall(Root::withSign, in, kDoubleType, s(8)).run(Temper::stopping);
    EXPECT_EQ(late.stop, "");
    EXPECT_EQ(late.values(), (Values{127, 127, 127, 2}));
    // With an 8-bit intermediate type the inputs themselves saturate, to 127 with the root 11, and
    // the third one stops the call before its write. Above, the root of 1000 saturates only in the
    // output, three times, and the call runs to its end.
    const Outcome early = RootCall(Root::withSign, in, s(8), s(8)).run(Temper::stopping);
    EXPECT_NE(early.stop, "");
    EXPECT_EQ(early.values(), (Values{11, 11, 7, 7}));
}

TEST(SignedSqrt, GivesAComplexOutputZeroImaginaryParts)
{
    RootCall call(Root::withSign, holding(s(8), {-4, 9}), kDoubleType, s(8));
    call.out = holding(s(8), Values(4, 7.0), true);
    EXPECT_EQ(call.run().values(), (Values{-2, 0, 3, 0}));
}

Wide iterateRoot(PlainSteps& aSteps, Types const& aTypes, Wide aX, unsigned aIterations)
{
    auto const& [in, type, out] = aTypes;
    if (aX < 0) return 0;
    // 2^200 is beyond the types tested, so this counts an overflow and gives the largest number,
    // or 0 if it wraps. Neither this result nor that of a negative input is logged.
    if (aX == 0) return aSteps.fit(powerOfTwo(200), out);

    // The input is seen as m * 2^integerBits with m = aX / 2^length. The exponent must be even, so
    // that its root is a whole shift. An odd one gains a bit of length if there is room; at 128
    // bits a signed aX is doubled into its free sign bit, and an unsigned one is halved, rounding
    // up. Without integer bits the length is set so that the exponent is 0, unless the fixed
    // exponent is below -128.
    int length = in.wordLength, integerBits = length + in.fixedExponent;
    if (integerBits < 1 && in.fixedExponent >= -128)
        length -= std::exchange(integerBits, 0);
    else if (integerBits % 2 != 0 && length < 128)
        ++length, ++integerBits;
    else if (integerBits % 2 != 0)
        isSigned(in) ? (aX *= 2, --integerBits) : (aX = (aX + 1) / 2, ++integerBits);
    int shift = integerBits / 2;
    // Brings m to at least 1/4, where the first guess holds; each factor of 4 takes one from the
    // shift. An unsigned 8-bit 5 starts with shift 4 and goes through 20 to 80 with shift 2: 80 /
    // 256 * 2^4 = 5.
    for (; 4 * aX < powerOfTwo(length); aX *= 4) --shift;

    const int exponent = type.fixedExponent;
    fxpDataTypeProp first = type, others = type;
    // In a signed word these two exponents reach just below 2 and 4, the finest steps that still
    // hold 1.59, 3.18 and 2.63. `wrapping` rounds the constants to the nearest whatever the
    // choices of the test are.
    first.fixedExponent = 2 - type.wordLength;
    others.fixedExponent = 3 - type.wordLength;
    const fxpOperationChoices wrapping = {FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, 2};
    // From here products are cast into the intermediate type and sums are fitted to it, and both
    // may overflow and count. Merging or reordering the steps could change the expected log even
    // where the result stays the same.
    Wide y = aSteps.cast(aSteps.constant(1.59320045511401, first, wrapping) * aX, first.fixedExponent - length, type);
    y = aSteps.fit(y - aSteps.cast(aSteps.constant(3.18258902474452, others, wrapping), others.fixedExponent, type),
                   type);
    y = aSteps.cast(y * aX, exponent - length, type);
    y = aSteps.fit(y + aSteps.cast(aSteps.constant(2.62566612941744, others, wrapping), others.fixedExponent, type),
                   type);
    for (unsigned step = 0; step < aIterations; ++step) {
        const Wide product = aSteps.cast(aSteps.cast(aX * y, exponent - length, type) * y, 2 * exponent, type);
        // The 3 is cast anew in each pass, so a type that cannot hold it counts an overflow each
        // time. Halving is a shift and rounds down, whatever the rounding mode.
        y = aSteps.cast(y * shiftedDown(aSteps.fit(aSteps.constant(3.0, type, aSteps.choices) - product, type), 1),
                        2 * exponent, type);
    }
    // Brings back the factor taken out by the normalization: for the 5 above, y is near 1.789 and
    // 1.789 * 2^-2 = 0.447.
    return aSteps.log(aSteps.cast(y, exponent - shift, out), out);
}

TEST(RcpSqrt, TakesThePlainStepsInFixedPoint)
{
    constexpr Types kTypes[] = {{u(8), s(16, -11), u(8, -7)},
                                {s(7, -4), s(12, -7), s(8, -6)}, // an odd number of integer bits; results overflow
                                {u(5, -8), s(8, -5), s(10, -4)}, // a fraction from the start
                                {u(1, -1), s(8, -3), u(8, -4)},
                                {u(6), u(12, -8), u(8, -7)}, // the first guess overflows on its way
                                {u(6), s(8, -6), u(8, -7)},  // so do the constants
                                {s(16, -8), s(32, -27), s(16, -10)},
                                {u(31, -4), s(32, -27), u(32, -30)},
                                {u(32), s(33, -28), u(33, -32)},
                                {s(61, -20), s(62, -57), s(62, -50)},
                                {u(62, -1), s(62, -57), s(62, -60)},
                                {s(64, -30), s(65, -60), u(64, -50)},
                                {s(128, -63), s(128, -123), s(128, -90)},
                                {u(128, -63), s(128, -123), s(128, -90)},
                                {s(16, -131), s(32, -27), u(32, 40)}};
    for (Types const& types : kTypes) {
        const Wides inputs = samples(std::max(smallestOf(types.in), Wide(-2)), largestOf(types.in), 40);
        for (fxpOperationChoices const& choices : allChoices())
            for (const unsigned iterations : {0U, 3U}) {
                PlainSteps steps(choices);
                Wides roots;
                for (Wide const& input : inputs) roots.push_back(iterateRoot(steps, types, input, iterations));
                expectSteps(RootCall(Root::reciprocal, storing(types.in, inputs), types.intermediate, types.out,
                                     choices, iterations),
                            roots, steps);
            }
    }
}

TEST(RcpSqrt, ComesCloseInEveryNormalization)
{
    for (fxpDataTypeProp const& type :
         {u(8), u(8, -1), u(8, -12), s(128, -63), u(128, -63), s(16, -130), u(128, -129), kDoubleType}) {
        const Array in = isFloating(type) ? holding(type, {5}) : storing(type, {4});
        const RootCall call(Root::iterated, in, s(64, -59), kDoubleType, kFloor, 5);
        // Multiplying by the root of the input gives a relative error, the same measure for 4 and
        // for 4 * 2^-130.
        EXPECT_NEAR(call.run().values()[0] * std::sqrt(valuesOf(in)[0]), 1.0, 1e-12) << call;
    }
}

TEST(RcpSqrt, StoresZeroUnloggedWhereThereIsNoRoot)
{
    const std::pair<Array, char const*> cases[] = {
        {holding(s(8), {-1}), "fxpSqrt_negativeinputnotsupported"},
        {holding(u(128, -1), {4}), "fxpSqrt_outoffxprepresentationrange"},
        {holding(u(8, 0, 1.0, 4.0), {4}), "fxpSqrt_slopebiasscaledinputoutputnotsupported"}};
    for (auto const& [in, message] : cases) {
        const RootCall call(Root::reciprocal, in, s(32, -27), s(16, -8));
        EXPECT_EQ(call.run().stop, message);
        EXPECT_EQ(call.run(Temper::logging).values(), Values{0}) << message;
        // The lenient run has logging off, so equal texts mean that the zero was not logged.
        EXPECT_EQ(call.run(Temper::logging).log, call.run(Temper::lenient).log) << message;
    }
}

TEST(RcpSqrt, WritesTheElementOfADivisionByZeroBeforeItStops)
{
    fxpBlockProperties block;
    auto* const client = new BlockClient;
    client->level = 2;
    block.setFxpClientProp(client);
    Placed in(holding(u(8), {0, 1}), Layout::packed), out(holding(u(8), {7, 7}), Layout::packed);
    const fxpDataTypeProp type = s(16, -11);
    const std::unique_ptr<tssvDiagnosticImpl> stop(
        fxpRcpSqrt(&block, out.data(), &out.array, in.data(), &in.array, &type, &kFloor, 0, 2));
    ASSERT_NE(stop, nullptr);
    EXPECT_EQ(stop->fMessage.fId, "fxpDivisionByZero");
    // Unlike the third saturation under Temper::stopping, the division by zero stops the call only
    // after its element is stored; the second element is not reached.
    EXPECT_EQ(out.bytes[1], 7);
    EXPECT_NE(out.bytes[0], 7);
}

TEST(NormalizationAssignment, ChoosesByTheIntegerBits)
{
    // The rules are those at the start of iterateRoot: s(127) is widened to 128 bits with shift
    // 64, s(128, -1) drops from 127 integer bits to 126, shift 63, and u(128, -3) rises from 125
    // to 126, also shift 63. Only u(128, -1) is refused, with branch -1.
    const struct {
        fxpDataTypeProp in;
        int branch, length, shift;
    } cases[] = {{s(8, -8), 4, 8, 0},     {u(8, -128), 4, 128, 0},   {u(8), 0, 8, 4},
                 {s(127), 3, 128, 64},    {s(128, -1), 1, 128, 63},  {u(128, -3), 2, 128, 63},
                 {u(128, -1), -1, 32, 0}, {s(16, -130), 0, 16, -57}, {s(16, -129), 3, 17, -56}};
    for (auto const& [in, branch, length, shift] : cases) {
        fxpDataTypeProp type = u(32, -32);
        int chosenShift = 99;
        FXP_FLAGS::NormBranch chosen = {};
        TestBlock block;
        const std::unique_ptr<tssvDiagnosticImpl> stop(
            fxpNormalizationAssignment(&block, &in, type, chosenShift, chosen));
        EXPECT_EQ(std::tuple(int(chosen), ::textOf(type), chosenShift, stop != nullptr),
                  std::tuple(branch, ::textOf(u(length, -length)), shift, branch == -1));
    }
}

TEST(Roots, AgreeOnAllRoads)
{
    std::mt19937 random(1);
    Values values(600);
    for (double& value : values)
        value = random() % 50 == 0 ? -int(random() % 3) : std::ldexp(double(random() % 4096 + 1), -int(random() % 9));
    values[40] = kNaN;
    values[90] = kInfinity;
    constexpr Types kTypes[] = {{kDoubleType, kDoubleType, kDoubleType}, {kSingleType, kSingleType, kSingleType},
                                {kDoubleType, kSingleType, s(12, -5)},   {s(16, -4), kDoubleType, u(16, -10)},
                                {s(32, -8), s(32, -20), kSingleType},    {s(16, -2), s(24, -12), s(12, -6)},
                                {kDoubleType, u(32, -20), u(16, -10)},   {u(32, -8), s(32, -27), u(32, -29)},
                                {kDoubleType, kDoubleType, kBooleanType}};
    for (const Root root : kRoots)
        for (auto const& [in, intermediate, out] : kTypes) {
            RootCall call(root, holding(in, values), intermediate, out, random() % 2 != 0 ? kFloor : kNearest);
            call.isInPlace = call.in.partSize() == call.out.partSize();
            expectRoadsToAgree(call);
            call.isInPlace = false;
            // Twenty outputs now share one input, so a single root has to be repeated.
            call.out.bytes.resize(20 * call.out.partSize());
            for (const double value : {0.0, 2.0, 5000.0}) {
                call.in = holding(in, {value});
                expectRoadsToAgree(call);
            }
        }
    // The plain loop serves fixed exponents of up to 400, either way.
    for (const int exponent : {-401, -400, 400, 401}) {
        Values scaled = values;
        // Scales the roots by 2^(exponent + 4), so they stay in range of the output: the root of
        // 4096 is stored as 64 * 16 = 1024 whatever the exponent, below the limit of 2047.
        for (double& value : scaled) value = std::ldexp(value, 2 * exponent + 8);
        expectRoadsToAgree(RootCall(Root::plain, holding(kDoubleType, scaled), kDoubleType, s(12, exponent), kNearest));
    }
}

TEST(Roots, CheckInTheirOrderAndStayInsideTheArrays)
{
    using Messages = std::vector<std::string>;
    const std::string size = "fxpSqrt_inputoutputmismatchsize",
                      complexIn = "fxpSqrt_complexinputnotsupported(model/Gain)",
                      complexOut = "fxpSqrt_complexoutputnotsupported(model/Gain)",
                      scaled = "fxpSqrt_slopebiasscaledinputoutputnotsupported(model/Gain)";
    const Array real = holding(u(16, -8), {7, 7, 7}), complex = holding(u(16, -8), Values(6, 7.0), true);
    const Array sloped = holding(u(8, 0, 1.5), {3, 6}), slopedComplex = holding(u(8, 0, 1.5), {3, 6, 9, 12}, true);
    // A lenient client hears all complaints, in the order size, complexity, scaling. The signed
    // root allows a complex output, and after a complex input it does not go on to the scaling. An
    // empty input passes without a message, but an empty output for three inputs does not.
    const struct {
        Array in, out;
        Messages messages, ofSignedRoot;
    } cases[] = {{sloped, complex, {size, complexOut, scaled}, {size, scaled}},
                 {slopedComplex, complex, {size, complexIn, scaled}, {size, complexIn}},
                 {real, holding(u(8, 0, 1.0, 2.0), {7, 7, 7}), {scaled}, {scaled}},
                 {real, holding(u(8), {}), {size}, {size}},
                 {holding(u(8), {}), real, {}, {}}};
    for (const Root root : kRoots)
        for (fxpDataTypeProp const& intermediate : {kDoubleType, s(32, -20)})
            for (auto const& [in, out, messages, ofSignedRoot] : cases) {
                RootCall call(root, in, intermediate, u(8));
                call.out = out;
                Messages const& expected = root == Root::withSign ? ofSignedRoot : messages;
                for (const Layout layout : {Layout::packed, Layout::pointers})
                    EXPECT_EQ(call.run(Temper::lenient, layout).messages, expected) << call;
                if (expected.empty()) continue;
                EXPECT_EQ(call.run().messages, Messages{expected[0]}) << call;
                EXPECT_EQ(call.run().values(), valuesOf(out)) << call;
            }

    // The checks of the parameters alone.
    Placed in(slopedComplex, Layout::packed), out(real, Layout::packed);
    // Each check looks at its own matter alone: the arrays also differ in size, two elements
    // against three, and neither reports it.
    for (const auto& [check, message] :
         {std::pair{&fxpSqrtCheckParams, complexIn}, std::pair{&fxpSqrtSlopeBiasError, scaled}}) {
        TestBlock block;
        const std::unique_ptr<tssvDiagnosticImpl> stop(check(&block, &out.array, &in.array));
        ASSERT_NE(stop, nullptr) << message;
        EXPECT_EQ(message.find(stop->fMessage.fId), 0u) << message;
        EXPECT_EQ(check(&block, &out.array, &out.array), nullptr);
    }

    RootCall call(Root::plain, holding(u(8), {4, 9}), u(16), u(8));
    call.out = holding(u(8), Values(4));
    // The output is longer than the input, and its remaining elements repeat the last root.
    EXPECT_EQ(call.run(Temper::lenient).values(), (Values{2, 3, 3, 3}));
}

} // namespace
} // namespace StepTest
