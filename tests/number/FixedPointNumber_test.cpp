/*
 * Compares fixed-point numbers with a small model that works on unbounded integers. The model
 * describes a result as a stored integer plus the events raised on the way, written as one
 * character each: w for a wrap, - and + for saturation at the minimum or maximum, and / for a
 * division by zero. The fixture writes operands straight into the storage, runs the operation,
 * reads the container back and compares both parts. Exhaustive tests on tiny types and random
 * tests on lengths around the container sizes use this model, while the later tests state their
 * results by hand for slopes, floating operands, complex elements, exceptions and text.
 */
#include "mpr/exact/plainValue.h"
#include "number/numbers.h"

#include <climits>
#include <cmath>
#include <functional>
#include <random>

namespace numberTests {
namespace {

// The reference for the operations: it computes in unbounded integers, and reads and writes the storage byte by byte.

Wide powerOfTwo(int aExponent) { return Wide(1) << aExponent; }
Wide minOf(fxpDataTypeProp const& aType) { return isSigned(aType) ? -powerOfTwo(aType.wordLength - 1) : 0; }
Wide maxOf(fxpDataTypeProp const& aType) { return minOf(aType) + powerOfTwo(aType.wordLength) - 1; }

Wide floorOf(Wide const& aTop, Wide const& aBottom)
{
    // The remainder is nonzero and the signs differ only where truncation went up: -7 / 2 gives -3
    // and must become -4.
    return aTop / aBottom - int(aTop % aBottom != 0 && (aTop < 0) != (aBottom < 0));
}

// Brings a value into the range by whole multiples of the span. In s(8), 130 lies 258 above the
// minimum, which is one span of 256 and a rest, so the result is -126.
Wide wrapped(Wide const& aValue, fxpDataTypeProp const& aType)
{
    const Wide span = powerOfTwo(aType.wordLength);
    return aValue - floorOf(aValue - minOf(aType), span) * span;
}

/// A stored integer, and the events that computing it raises.
struct Outcome {
    Wide stored;
    // The order of the characters is the order in which the events were raised, so a test also
    // notices two events that are swapped.
    std::string events;
    bool operator==(Outcome const&) const = default;
    friend void PrintTo(Outcome const& aOutcome, std::ostream* aOut)
    {
        *aOut << aOutcome.stored << " after '" << aOutcome.events << "'";
    }
};

struct Target {
    fxpDataTypeProp type;
    fxpModeRounding rounding;
    fxpModeOverflow overflow;

    // Bit operations and logical shifts drop high bits without raising an event, unlike fit.
    Outcome wrap(Wide const& aValue) const { return {wrapped(aValue, type), ""}; }

    Outcome fit(Wide const& aValue) const
    {
        if (aValue >= minOf(type) && aValue <= maxOf(type)) return {aValue, ""};
        if (overflow == kWrap) return {wrapped(aValue, type), "w"};
        return aValue < 0 ? Outcome{minOf(type), "-"} : Outcome{maxOf(type), "+"};
    }

    /// Rounds aTop / aBottom to an integer; aBottom must be positive.
    Wide round(Wide const& aTop, Wide const& aBottom, fxpModeRounding aSimplest) const
    {
        // The remainder is never negative, so twice the remainder against the divisor tells
        // whether the fraction is below, at or above one half. For -7 / 2 the floor is -4 and the
        // fraction exactly one half: the nearest mode gives -3, the convergent one stays at the
        // even -4, and the one that breaks ties away from zero gives -4 too.
        const Wide floor = floorOf(aTop, aBottom), twice = 2 * (aTop - floor * aBottom);
        // What the simplest mode means depends on the operation, so the caller passes it: floor
        // for casts, towards zero for quotients and doubles.
        switch (rounding == FXP_ROUND_SIMPLEST ? aSimplest : rounding) {
        case FXP_ROUND_ZERO: return aTop / aBottom;
        case FXP_ROUND_NEAR: return floor + int(twice >= aBottom);
        case FXP_ROUND_CEIL: return floor + int(twice != 0);
        case FXP_ROUND_NEAR_CV: return floor + int(twice > aBottom || (twice == aBottom && aTop > 0));
        case FXP_ROUND_CONVERGENT: return floor + int(twice > aBottom || (twice == aBottom && floor % 2 != 0));
        default: return floor;
        }
    }

    Outcome cast(Wide const& aValue, int aExponent, fxpModeRounding aSimplest = FXP_ROUND_FLOOR) const
    {
        // One of the two powers is always 1, so nothing is lost before the rounding. Stored 5 at
        // exponent -3 going to exponent -2 becomes 5 / 2, which is 2 by floor and 3 by ceiling.
        const int up = aExponent - type.fixedExponent;
        return fit(round(aValue * powerOfTwo(std::max(up, 0)), powerOfTwo(std::max(-up, 0)), aSimplest));
    }

    Outcome divide(Wide aTop, Wide aBottom, int aExponent) const
    {
        // A fixed-point zero as divisor gives a limit of the range in either overflow mode and
        // raises nothing but the division event. A dividend of zero counts as positive.
        if (aBottom == 0) return {aTop < 0 ? minOf(type) : maxOf(type), "/"};
        const int up = aExponent - type.fixedExponent;
        // Moving the divisor's sign to the dividend keeps the divisor positive, as the rounding
        // requires.
        aTop *= powerOfTwo(std::max(up, 0)) * aBottom.sign();
        aBottom = abs(aBottom) * powerOfTwo(std::max(-up, 0));
        // A quotient below the range overflows even if it is rounded into it.
        const Outcome result = fit(round(aTop, aBottom, FXP_ROUND_ZERO));
        // The stored integer comes from the rounded quotient, the event from its floor. For -1 / 2
        // into an unsigned type, rounding towards zero stores 0, but the floor is -1 and still
        // raises the event for leaving the range.
        return result.events.empty() ? Outcome{result.stored, fit(floorOf(aTop, aBottom)).events} : result;
    }
};

int bytesOf(fxpDataTypeProp const& aType)
{
    const int bits = aType.wordLength;
    // Beyond 32 bits the storage grows in words of 64 bits: 33 bits take 8 bytes and 65 take 16.
    return bits <= 8 ? 1 : bits <= 16 ? 2 : bits <= 32 ? 4 : (bits + 63) / 64 * 8;
}

struct FixedPointNumber : NumberTest {
    Number withStored(Wide const& aStored, fxpDataTypeProp const& aType)
    {
        Number number = zeros({1, 1}, aType);
        // Wrapping to the container's full width as an unsigned number extends the sign: -1 in
        // s(4) fills its byte with 255, not with 15. The bytes then go in from the lowest to the
        // highest.
        Wide bits = wrapped(aStored, u(8 * bytesOf(aType)));
        for (int byte = 0; byte < bytesOf(aType); ++byte, bits >>= 8)
            static_cast<unsigned char*>(number.getSIArray())[byte] = static_cast<unsigned char>(bits & 255);
        return number;
    }

    /// Reads the whole container, so that a missing sign extension shows.
    Outcome outcomeOf(Number const& aNumber)
    {
        const int bytes = bytesOf(aNumber.getDataType());
        Wide bits = 0;
        for (int byte = bytes; byte-- > 0;) bits = bits * 256 + static_cast<unsigned char*>(aNumber.getSIArray())[byte];
        // The bytes are read as a number of the container's width, not of the word's. If -1 in
        // s(4) were left as the byte 15, it would show as 15. Taking the client's events here,
        // after each operation, keeps them from being counted towards the next one.
        return {wrapped(bits, makeFixedPoint(aNumber.isSigned(), 8 * bytes)), client.heard()};
    }

    /// Checks all operations on two operands, with results in `aType`.
    void checkPair(Wide const& aLeft, fxpDataTypeProp const& aLeftType, Wide const& aRight,
                   fxpDataTypeProp const& aRightType, fxpDataTypeProp const& aType)
    {
        // As a lambda, the description is built only if an assertion fails, which matters with so
        // many pairs.
        const auto where = [&] {
            return aLeft.str() + " in " + textOf(aLeftType) + ", " + aRight.str() + " in " + textOf(aRightType) +
                   " into " + textOf(aType) + ", modes " + std::to_string(rounding) + " " + std::to_string(overflow);
        };
        const Number left = withStored(aLeft, aLeftType), right = withStored(aRight, aRightType);
        // Compound assignments keep the type of the left operand, so their results are judged by a
        // target of that type and not by aType.
        const Target target = {aType, rounding, overflow}, own = {aLeftType, rounding, overflow};
        const int leftExponent = aLeftType.fixedExponent, rightExponent = aRightType.fixedExponent;

        Number result = zeros({1, 1}, aType);
        ASSERT_EQ(outcomeOf(result = left), target.cast(aLeft, leftExponent)) << where();
        result.isProductOf(left, right);
        // The expected product is exact and is rounded once, at the sum of both exponents. An
        // intermediate rounding would show as a difference here.
        ASSERT_EQ(outcomeOf(result), target.cast(aLeft * aRight, leftExponent + rightExponent)) << where();
        result.isQuotientOf(left, right);
        ASSERT_EQ(outcomeOf(result), target.divide(aLeft, aRight, leftExponent - rightExponent)) << where();
        ASSERT_EQ(outcomeOf(Number(left) *= right), own.cast(aLeft * aRight, leftExponent + rightExponent)) << where();

        // A sum casts the right operand to the left type first and then adds, and both steps can
        // raise an event. With 7 in s(4, -2) plus 3 in s(3, -3), floor casts the operand to 1; the
        // sum 8 exceeds 7 and saturates there with a +.
        const Outcome operand = own.cast(aRight, rightExponent);
        for (const int sign : {1, -1}) {
            Outcome sum = own.fit(aLeft + sign * operand.stored);
            sum.events = operand.events + sum.events;
            ASSERT_EQ(outcomeOf(sign > 0 ? Number(left) += right : Number(left) -= right), sum) << where();
        }

        const int up = leftExponent - rightExponent;
        // Comparisons must be exact, so the operand with the larger exponent is scaled up to the
        // smaller one and neither is rounded. Stored 3 at exponent -2 against 5 at -3 becomes 6
        // against 5.
        const int order = (aLeft * powerOfTwo(std::max(up, 0)) - aRight * powerOfTwo(std::max(-up, 0))).sign();
        ASSERT_EQ(left < right, order < 0) << where();
        ASSERT_EQ(left <= right, order <= 0) << where();
        ASSERT_EQ(left == right, order == 0) << where();
        ASSERT_EQ(left >= right, order >= 0) << where();
        ASSERT_EQ(left > right, order > 0) << where();

        // Bit operations take the stored integers and ignore the exponents. At 400 bits, longer
        // than the types tested here, a negative operand has its sign extended past the other
        // operand's top bit.
        const Wide first = wrapped(aLeft, u(400)), second = wrapped(aRight, u(400));
        ASSERT_EQ(outcomeOf(Number::bitAnd(left, right)), own.wrap(first & second)) << where();
        ASSERT_EQ(outcomeOf(Number::bitOr(left, right)), own.wrap(first | second)) << where();
        ASSERT_EQ(outcomeOf(Number::bitXor(left, right)), own.wrap(first ^ second)) << where();
    }

    void checkShifts(Wide const& aStored, fxpDataTypeProp const& aType, int aCount)
    {
        SCOPED_TRACE(aStored.str() + " in " + textOf(aType) + " by " + std::to_string(aCount));
        const int length = aType.wordLength;
        // Counts go up to INT_MAX, which can't be computed as a power. The words here are so short
        // that 2^500 already shifts everything out and leaves 0, or -1 for a negative number
        // shifted right arithmetically.
        const Wide factor = powerOfTwo(std::min(aCount, 500)), pattern = wrapped(aStored, u(length));
        // Each shift starts from a new number, since it changes the number in place.
        const auto after = [&](auto aShift, auto aBy) {
            Number number = withStored(aStored, aType);
            (number.*aShift)(aBy);
            return outcomeOf(number);
        };
        const auto quietly = [&](Wide const& aValue) { return Outcome{wrapped(aValue, aType), ""}; };
        // The bits pushed above the word are dropped by the wrap in quietly, so turning by 0 or by
        // the full length both give the original pattern.
        const auto rotated = [&](int aLeft) { return quietly(pattern << aLeft | pattern >> (length - aLeft)); };

        EXPECT_EQ(after(&Number::bitShiftRightArith, aCount), quietly(floorOf(aStored, factor)));
        EXPECT_EQ(after(&Number::bitShiftArith, -aCount), quietly(floorOf(aStored, factor)));
        EXPECT_EQ(after(&Number::bitShiftRightLogical, aCount), quietly(pattern / factor));
        EXPECT_EQ(after(&Number::bitShiftLeftLogical, aCount), quietly(aStored * factor));
        // Of the shifts here, only the arithmetic one to the left can saturate and raise an event,
        // and only if the overflow mode isn't wrap.
        EXPECT_EQ(after(&Number::bitShiftArith, aCount),
                  overflow == kWrap ? quietly(aStored * factor)
                                    : (Target{aType, rounding, overflow}.fit(aStored * factor)));
        EXPECT_EQ(after(&Number::bitRotateLeft, aCount), rotated(aCount % length));
        // Turning right by n equals turning left by length - n, and counts beyond the length start
        // over.
        EXPECT_EQ(after(&Number::bitRotateRight, aCount), rotated(length - aCount % length));
        EXPECT_EQ(after(&Number::bitRotateRight, -aCount), rotated(aCount % length));
    }

    void chooseModes(unsigned aPair)
    {
        // Fourteen consecutive numbers go through all seven rounding modes with both overflow
        // modes. Number 9, for example, selects rounding 2 and overflow 1.
        rounding = fxpModeRounding(aPair % 7);
        overflow = fxpModeOverflow(aPair / 7 % 2);
    }

    fxpDataTypeProp randomType()
    {
        constexpr int kLengths[] = {1, 7, 8, 9, 15, 16, 17, 31, 32, 33, 62, 63, 64, 65, 127, 128, 129, 192, 193};
        const bool hasSign = random() % 2 != 0;
        // Half of the types get exponents from -3 to 2, so that two operands often overlap, and
        // the others from -70 to 69, which forces long shifts across words.
        const int length = kLengths[random() % std::size(kLengths)], reach = random() % 2 != 0 ? 3 : 70;
        return makeFixedPoint(hasSign, length, int(random() % (2 * reach)) - reach);
    }

    /// Returns a random stored integer of any magnitude, often the minimum or maximum of the type.
    Wide randomStored(fxpDataTypeProp const& aType)
    {
        Wide bits = 0;
        for (int word = 0; word < 4; ++word) bits = bits << 64 | random();
        switch (random() % 4) {
        // Adding -1 to 2 to the maximum and wrapping gives the two largest and, across the edge,
        // the two smallest values.
        case 0: return wrapped(maxOf(aType) + bits % 4 - 1, aType);
        case 1: return wrapped(bits % 7 - 3, aType);
        // Dividing by a random power of two spreads the magnitudes, whereas plain random bits
        // would nearly always fill the whole word.
        case 2: return floorOf(wrapped(bits, aType), powerOfTwo(int(random() % aType.wordLength)));
        default: return wrapped(bits, aType);
        }
    }

    // The seed is fixed and each test gets its own fixture, so a failing round fails again in the
    // next run, whichever tests run before it. An extra draw in a helper changes all the cases
    // that follow.
    std::mt19937_64 random{15};
};

TEST_F(FixedPointNumber, SmallTypesAgreeWithWideIntegersUnderAllModes)
{
    // The types are tiny so that all pairs can be tried: the first row has 16 * 8 = 128 of them in
    // each of the 14 mode combinations.
    const fxpDataTypeProp rows[][3] = {
        {s(4, -2), s(3, -3), s(3)}, {u(4, -1), s(3, 1), u(3, 1)}, {s(3), u(3, -2), s(4, -1)}, {u(3), u(3), u(2, -1)}};
    for (unsigned pair = 0; pair < 14; ++pair) {
        chooseModes(pair);
        for (auto const& [leftType, rightType, type] : rows)
            for (Wide left = minOf(leftType); left <= maxOf(leftType); ++left)
                for (Wide right = minOf(rightType); right <= maxOf(rightType); ++right)
                    ASSERT_NO_FATAL_FAILURE(checkPair(left, leftType, right, rightType, type));
    }
}

TEST_F(FixedPointNumber, WordsAroundEveryContainerAgreeWithWideIntegers)
{
    for (unsigned round = 0; round < 10'000; ++round) {
        chooseModes(round);
        // Two unrelated random types seldom match, so every fifth round uses one type for both
        // operands.
        const fxpDataTypeProp left = randomType(), right = round % 5 == 0 ? left : randomType(), type = randomType();
        const Wide stored = randomStored(left);
        ASSERT_NO_FATAL_FAILURE(checkPair(stored, left, randomStored(right), right, type));
    }
}

TEST_F(FixedPointNumber, DoublesAreRoundedOnceAtEveryWordLength)
{
    for (unsigned round = 0; round < 5'000; ++round) {
        chooseModes(round);
        const fxpDataTypeProp type = randomType();
        // A shift by at least 11 leaves no more than 53 significant bits, so the conversion to
        // double is exact. Otherwise the model would start from a different number than the code
        // under test.
        const std::int64_t mantissa = std::int64_t(random()) >> (11 + random() % 53);
        // The last bit of the mantissa lies between 60 places below one step and the top bit of
        // the word, so some values vanish in the rounding and others overflow.
        const int exponent = type.fixedExponent - 60 + int(random() % (type.wordLength + 60));
        const double value = std::ldexp(double(mantissa), exponent);
        const Outcome expected = Target{type, rounding, overflow}.cast(mantissa, exponent, FXP_ROUND_ZERO);
        Number number = scalar(value, type);
        ASSERT_EQ(outcomeOf(number), expected) << value << " into " << textOf(type);
        // Creating a number from a double and assigning a number of double type must agree in both
        // value and events.
        ASSERT_EQ(outcomeOf(number = scalar(value, kDoubleType)), expected) << value << " into " << textOf(type);
    }
}

TEST_F(FixedPointNumber, ShiftsAndSingleBitsAgreeWithWideIntegers)
{
    for (unsigned round = 0; round < 1'000 && !HasFailure(); ++round) {
        chooseModes(round);
        const fxpDataTypeProp type = randomType();
        const Wide stored = randomStored(type);
        const int length = type.wordLength, inside = int(random() % length);
        for (const int count : {inside, length - 1, length, length + 1, INT_MAX}) checkShifts(stored, type, count);

        Number number = withStored(stored, type);
        // The complement of a stored integer is -1 minus it: 5 in u(8) gives -6, which wraps to
        // 250.
        EXPECT_EQ(outcomeOf(Number::bitCmp(number)).stored, wrapped(-1 - stored, type));
        for (const int bit : {inside, length - 1}) {
            const bool isSet = bit_test(wrapped(stored, u(length)), bit);
            EXPECT_EQ(number.bitGet(bit + 1).getRWDoubleValue(), isSet);
            // Bits are numbered from 1 in the interface and from 0 in the model. Setting the top
            // bit of a signed word adds 2^(length - 1), which wraps to a negative value.
            number.bitSet(bit + 1, !isSet);
            EXPECT_EQ(outcomeOf(number).stored, wrapped(stored + (isSet ? -1 : 1) * powerOfTwo(bit), type));
            // The next bit is checked against the original integer, so the change has to be undone
            // first.
            number.bitSet(bit + 1, isSet);
        }
        number.setMaxRWValue();
        EXPECT_EQ(outcomeOf(number).stored, maxOf(type));
        number.setMinRWValue();
        EXPECT_EQ(outcomeOf(number).stored, minOf(type));
    }
}

TEST_F(FixedPointNumber, ItsSmallestPositiveValueIsOneStep)
{
    Number number = row({3, 4}, s(70, -2));
    number[1].setMinPositiveRWValue();
    EXPECT_EQ(valuesOf(number), (Values{3, 0.25}));
}

TEST_F(FixedPointNumber, ShiftsByTheMostNegativeCount)
{
    Number number = row({-5, -5, -5}, s(8));
    // INT_MIN has no positive counterpart in an int, so the count can't simply be negated. As a
    // right shift it leaves -1 of -5. The same count given to the body shifts left and saturates,
    // which is the only event heard.
    number[0].bitShiftArith(INT_MIN);
    number[1].getBody()->bitShiftArith(INT_MIN);
    number[2].bitShiftRightLogical(0x8000'0000);
    EXPECT_EQ(valuesOf(number), Values({-1, -128, 0}));
    EXPECT_EQ(client.heard(), "-");
}

TEST_F(FixedPointNumber, SimplestDivisionFollowsTheHardware)
{
    Listener floors(HW_ROUND_FLOOR);
    // The quotient is -3.5, so the result shows which way the simplest mode went: -4 for the
    // client that asks for floor, -3 for the other two. The client is the one given to the
    // dividend.
    const auto quotientFor = [&](VarnexClientInterface& aClient) {
        const Number dividend(-7.0, s(8), aClient, FXP_ROUND_SIMPLEST, kWrap);
        return Number::divide(dividend, scalar(2, s(8)), s(8)).getRWDoubleValue();
    };
    EXPECT_EQ(quotientFor(floors), -4);
    EXPECT_EQ(quotientFor(client), -3);
    EXPECT_EQ(quotientFor(getNullClient()), -3);
}

TEST_F(FixedPointNumber, CastsSlopesAndBiasesButMultipliesWithoutThem)
{
    // A cast keeps the real-world value and so takes slope and bias into account: 45 into s(70, 0,
    // 1.25, 5) is stored as (45 - 5) / 1.25 = 32.
    const struct {
        double value;
        fxpDataTypeProp from, to;
        double stored;
        char const* events;
    } rows[] = {
        {15, s(8, 0, 1, 10), s(8), 15, ""},         {1500, s(140, 0, 1.5), s(150), 1500, ""},
        {-30, s(16, 0, 1.5), s(8, 1), -15, ""},     {25, s(8), u(8, 0, 1, 20), 5, ""},
        {10, s(8), u(8, 0, 1, 20), 0, "-"},         {300, s(8, 0, 1, 200), s(8), 127, "+"},
        {45, s(70, -2), s(70, 0, 1.25, 5), 32, ""}, {0x1.4p191, s(192, 0, 1, 0x1p190), s(200), 0x1.4p191, ""},
    };
    for (auto const& [value, from, to, stored, events] : rows) {
        EXPECT_EQ(Number(scalar(value, from), to, rounding, overflow).getSIDoubleValue(), stored) << textOf(from);
        EXPECT_EQ(client.heard(), events) << textOf(from);
    }
    const Number six = scalar(6, s(8, 0, 1.5)); // stored 4
    // The product multiplies the stored integers, 4 * 4 = 16, and leaves out the slope, which
    // would have given 36. The comparisons below do use the real-world value 6.
    EXPECT_EQ((six * six).getRWDoubleValue(), 16);
    EXPECT_TRUE(six == scalar(6, s(80)));
    EXPECT_TRUE(six > scalar(4, s(8)));
}

TEST_F(FixedPointNumber, FloatingOperandsKeepTheirFraction)
{
    // The scaled double has a step of 2 and a bias of 4, yet holds 3.75 as the stored number
    // -0.125. Rounding that to a whole step would lose the fraction.
    for (fxpDataTypeProp const& type : {kDoubleType, kSingleType, kHalfType, scaledDouble(s(16, 1, 1, 4))})
        for (fxpDataTypeProp const& own : {s(16, -2), u(80, -2)}) {
            SCOPED_TRACE(textOf(type) + " into " + textOf(own));
            const Number operand = scalar(3.75, type);
            Number number = zeros({1, 1}, own);
            EXPECT_EQ((number = operand).getRWDoubleValue(), 3.75);
            EXPECT_TRUE(number == operand && operand == number && operand == operand);
            EXPECT_EQ((number += operand).getRWDoubleValue(), 7.5);
            EXPECT_EQ((number *= operand).getRWDoubleValue(), 28.25); // 28.125
            EXPECT_EQ((number -= operand).getRWDoubleValue(), 24.5);
            // 24.5 / 3.75 is about 6.53, which is nearest to 6.5 in steps of a quarter.
            EXPECT_EQ(Number::divide(number, operand, own).getRWDoubleValue(), 6.5);
            EXPECT_EQ(Number::divide(operand, scalar(0.5, own), own).getRWDoubleValue(), 7.5);
        }
    // All bits of -1 are set, so the result is the second operand after its conversion to an
    // integer. It is -2 and not -3, which shows that the fraction was cut off towards zero.
    EXPECT_EQ(Number::bitAnd(scalar(-1, s(100)), scalar(-2.75, kDoubleType)).getRWDoubleValue(), -2);
    EXPECT_EQ(client.heard(), "");
}

TEST_F(FixedPointNumber, DividesByAFloatingZero)
{
    const struct {
        double dividend, divisor;
        fxpModeOverflow mode;
        double quotient;
        char const* events;
    } rows[] = {{1, 0.0, kSaturate, 127, "/+"},
                {1, -0.0, kSaturate, -128, "/-"},
                {0, 0.0, kSaturate, 0, "/"},
                {1, 0.0, kWrap, 0, "/"},
                {1, kNaN, kSaturate, 0, ""}};
    for (auto const& [dividend, divisor, mode, quotient, events] : rows) {
        overflow = mode;
        EXPECT_EQ(Number::divide(scalar(dividend, s(8)), scalar(divisor, kSingleType), s(8)).getRWDoubleValue(),
                  quotient);
        EXPECT_EQ(client.heard(), events);
    }
}

TEST_F(FixedPointNumber, ComplexElementsWorkInEveryKindOfStorage)
{
    for (fxpDataTypeProp const& type : {s(8), u(8), u(64), s(100), u(200)}) {
        SCOPED_TRACE(textOf(type));
        Number number = row({9, 9, 2, 1}, type, true);
        // The argument is unused. Passing the operation as an argument makes it run before both
        // parts are read.
        const auto now = [&](Number const&) {
            return Values{number.getRWDoubleValue(), number.getImagRWDoubleValue()};
        };
        // The first element, 9 + 9i, is never selected and must still be intact at the end, which
        // would reveal a write to the wrong place.
        number.setIndex(1);
        EXPECT_EQ(now(number *= scalar(4, u(8))), Values({8, 4}));
        EXPECT_EQ(now(number -= complex(5, 2, s(70))), Values({3, 2}));
        // The number is both operand and result: (3 + 2i)^2 = 5 + 12i. If the real part were
        // stored before the imaginary one is computed, the latter would come out wrong.
        EXPECT_EQ(now(number *= number), Values({5, 12}));
        EXPECT_EQ(now(number += scalar(1, s(8))), Values({6, 12}));
        // Both parts are divided by the real part 3 alone, 6 / 3 = 2 and 12 / 3 = 4; the 7 doesn't
        // count.
        number.isQuotientOf(number, complex(3, 7, s(8)));
        EXPECT_EQ(now(number), Values({2, 4}));
        // Only the real part of the operand is added to the imaginary part, 4 + 1 = 5, and the
        // shift then doubles both parts.
        number.imagPlusEquals(complex(1, 50, s(8)));
        number.bitShiftArith(1);
        EXPECT_EQ(now(number), Values({4, 10}));
        number.bitXorEqual(complex(1, 3, u(8)));
        EXPECT_EQ(now(number), Values({5, 9}));

        // Neither call changes a complex number: the comparisons below still find 5 + 9i.
        number.setMaxRWValue();
        number.bitSet(2, true);
        EXPECT_EQ(number.getLSB().getRWDoubleValue(), 0);
        // The ordering looks at the real parts only, so 5 + 9i <= 5 holds, while equality includes
        // the imaginary part.
        EXPECT_TRUE(number <= scalar(5, s(8)) && number != scalar(5, s(8)) && scalar(5, s(8)) != number);
        EXPECT_TRUE(number == complex(5, 9, s(16, -3)) && number != complex(5, 8, s(16, -3)));
        number.bitAndEqual(scalar(4, s(8)));
        EXPECT_TRUE(number == scalar(4, s(8)) && scalar(4, kDoubleType) == number);
        EXPECT_EQ(valuesOf(number), Values({9, 9, 4, 0}));
        EXPECT_EQ(client.heard(), "");
    }
}

TEST_F(FixedPointNumber, TheImaginaryPartOfARealNumberIsRealWorldZero)
{
    const struct {
        fxpDataTypeProp type;
        fxpModeRounding rounding;
        fxpModeOverflow overflow;
        // The imaginary part must mean zero in the real world, which is a stored (0 - bias) /
        // slope: 40 / 0.1 = 400 for a slope of 0.1 and a bias of -40. A plain stored 0 would mean
        // -40.
        double storedZero;
        char const* events; ///< of the zero
    } rows[] = {
        {s(8), FXP_ROUND_NEAR, kSaturate, 0, ""},
        {s(8, 0, 1, 3), FXP_ROUND_NEAR, kSaturate, -3, ""},
        {sensorType(true, 16, 0.1, -40), FXP_ROUND_NEAR, kSaturate, 400, ""},
        {sensorType(false, 16, 0.01, -273.15), FXP_ROUND_NEAR, kSaturate, 27315, ""},
        {sensorType(false, 64, 0.1, -40), FXP_ROUND_NEAR, kSaturate, 400, ""},
        {sensorType(true, 200, 0.1, -40), FXP_ROUND_NEAR, kSaturate, 400, ""},
        {s(8, 1, 1, -5), FXP_ROUND_FLOOR, kSaturate, 2, ""}, // -1 or 1
        {s(8, 1, 1, -5), FXP_ROUND_CEIL, kSaturate, 3, ""},
        {u(8, 0, 1, 3), FXP_ROUND_NEAR, kSaturate, 0, "-"}, // 3 is the smallest value
        {u(8, 0, 1, 3), FXP_ROUND_NEAR, kWrap, 253, "w"},
        {s(8, 0, 1, -200), FXP_ROUND_NEAR, kSaturate, 127, "+"},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(textOf(row.type) + ", modes " + std::to_string(row.rounding) + " " + std::to_string(row.overflow));
        rounding = row.rounding;
        overflow = row.overflow;
        // The source equals the bias and so is stored as 0 without overflow. Any event heard later
        // can then come only from the imaginary zero.
        const Number source = scalar(row.type.bias, s(16)), one = scalar(1, s(8)); // stored 0 is in range for all
        const auto expectZero = [&](char const* aWay, Number const& aNumber) {
            EXPECT_EQ(aNumber.getImagSIDoubleValue(), row.storedZero) << aWay;
            EXPECT_EQ(client.heard(), row.events) << aWay;
        };
        Number number = complex(row.type.bias, row.type.bias, row.type);
        EXPECT_EQ(client.heard(), ""); // both parts were given
        const double parts[] = {row.type.bias, row.type.bias};
        number = parts;
        EXPECT_EQ(storedOf(number), Values({0, 0}));
        EXPECT_EQ(client.heard(), "");

        expectZero("assigned", number = source);
        expectZero("assigned from a double", number = row.type.bias);
        number.isQuotientOf(one, one);
        expectZero("quotient", number);
        number.isProductOf(one, one);
        expectZero("product", number);
        const Number real = scalar(row.type.bias, row.type);
        Number retyped = real;
        retyped.setDataTypeComplexityReAllocateAndCopyData(row.type, true);
        expectZero("re-typed", retyped);
        EXPECT_EQ(real.imag().getSIDoubleValue(), row.storedZero);
        EXPECT_EQ(client.heard(), row.events);

        // A zero that the type can't hold became another value, and a real number doesn't equal that.
        const bool isHeld = row.type.fixedExponent != 1 && *row.events == '\0';
        EXPECT_EQ(retyped == real, isHeld);
        EXPECT_EQ(real == retyped, isHeld);
        // The product is stored as 1 whatever the bias, so it equals the real number 1 only in a
        // type without one.
        EXPECT_EQ(number == one, isHeld && row.type.bias == 0.0);
        client.heard();
    }
}

TEST_F(FixedPointNumber, AConjugateNegatesTheRealWorldValue)
{
    for (fxpDataTypeProp const& type : {s(16), s(16, 0, 1, 3), sensorType(true, 16, 0.1, -40),
                                        sensorType(false, 64, 0.1, -40), sensorType(true, 200, 0.1, -40)}) {
        // Negating the stored integer would be wrong with a bias: in s(16, 0, 1, 3) the value 5 is
        // stored as 2, and -5 needs -8, not -2.
        const Values conjugates = valuesOf(row({20, 5, 20, -7, 20, 0}, type, true).ctranspose());
        const Values expected = {20, -5, 20, 7, 20, 0};
        for (int part = 0; part < 6; ++part)
            EXPECT_NEAR(conjugates[part], expected[part], 1e-9) << textOf(type) << ", part " << part;
    }
    EXPECT_EQ(client.heard(), "");
}

TEST_F(FixedPointNumber, AThrowingClientFindsSumsStoredAndProductsNot)
{
    const Number hundred = scalar(100, s(8)), both = complex(1, 100, s(8)), zero = scalar(0, s(8));
    const Number large = scalar(1000, s(16));
    // Assignments, sums and shifts store the saturated real part before the client hears of it, so
    // a throw finds 127 there, with the imaginary part still 2. Products and quotients store
    // nothing until both parts are done: in (1 + 100i) * 100 the real part 100 would fit, but the
    // overflow of the imaginary part leaves 40 + 2i in place.
    const std::pair<std::function<void(Number&)>, Values> rows[] = {
        {[&](Number& aNumber) { aNumber = large; }, {127, 2}},
        {[&](Number& aNumber) { aNumber += hundred; }, {127, 2}},
        {[&](Number& aNumber) { aNumber += large; }, {40, 2}}, // stopped while the operand is cast
        {[&](Number& aNumber) { aNumber.bitShiftArith(2); }, {127, 2}},
        {[&](Number& aNumber) { aNumber.isProductOf(both, hundred); }, {40, 2}},
        {[&](Number& aNumber) { aNumber.isQuotientOf(both, zero); }, {40, 2}},
        {[&](Number& aNumber) { aNumber *= complex(0, 4, s(8)); }, {40, 2}},
        {[&](Number& aNumber) { aNumber.isComplexProductOf(both, complex(2, 0, s(8)), s(16)); }, {40, 2}},
    };
    client.stopsAt = 1;
    int line = 0;
    for (auto const& [operation, expected] : rows) {
        Number number = complex(40, 2, s(8));
        EXPECT_THROW(operation(number), Stop);
        EXPECT_EQ(valuesOf(number), expected) << "row " << line++;
        client.heard();
    }
}

TEST_F(FixedPointNumber, AWordWithoutBitsHoldsOnlyZero)
{
    // With no bits, zero is the only value, so each operation has to leave 0 and raise no event,
    // not even for the division by the number itself, which is zero at that point.
    for (fxpDataTypeProp const& type : {u(0), s(0), s(-3), scaledDouble(s(0))}) {
        Number number = row({5, -5}, type);
        const Number three = scalar(3, s(8));
        Number::arrayEquals(number, three);
        number = three;
        number = 7.0;
        if (number.isFixed()) number += three;
        number.isQuotientOf(three, number);
        number.setMaxRWValue();
        number.bitOrEqual(three);
        number.bitCmp();
        number.bitShiftArith(3);
        number.bitRotateLeft(1);
        EXPECT_EQ(valuesOf(number), Values({0, 0}));
        EXPECT_EQ(valuesOf(Number(number, s(8), rounding, overflow)), Values({0, 0}));
        EXPECT_TRUE(number < three);
        EXPECT_EQ(client.heard(), "");
    }
}

TEST_F(FixedPointNumber, WritesHexadecimalText)
{
    // Each number gets at least one digit per four bits of the word, rounded up, so 5 in s(12) has
    // three digits. A negative number shows its whole container with the extended sign: four
    // digits for s(12), and 32 for s(100), which is stored in 128 bits.
    EXPECT_EQ(row({5, -1, 255}, s(12)).getSIArrayInHex(), "005   ffff   0ff");
    EXPECT_EQ(row({-16, 3}, s(5)).getSIArrayInHex(), "f0   03");
    EXPECT_EQ(scalar(-1, s(33)).getSIArrayInHex(), std::string(16, 'f'));
    EXPECT_EQ(scalar(1, u(128)).getSIArrayInHex(), std::string(31, '0') + "1");
    EXPECT_EQ(row({5, -2}, s(100)).getSIArrayInHex(), std::string(24, '0') + "5   " + std::string(31, 'f') + "e");
    EXPECT_EQ(scalar(0x1p128, u(129)).getSIArrayInHex(), "1" + std::string(32, '0'));
    EXPECT_EQ(row({}, s(8)).getSIArrayInHex(), "");
    EXPECT_EQ(complex(1, 2, s(8)).getSIArrayInHex(), "Need to implement");
}

} // namespace
} // namespace numberTests
