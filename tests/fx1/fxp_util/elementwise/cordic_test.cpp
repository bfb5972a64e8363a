/*
 * Checks the CORDIC sine, cosine, polar conversion and arctangent against slow reference steps,
 * against the standard math functions and against themselves on different code paths. A CordicCall
 * holds inputs, tables and choices, and its run() maps a Job to the library function and returns
 * an Outcome with output, messages and log. PlainCordic redoes the fixed-point arithmetic in wide
 * integers, one rotation at a time, so results can be compared bit by bit. Further tests cover
 * floating-point types, bad elements, the order of the checks and the tables of constants.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/cordic.h>

#include "fx1/fxp_util/elementwise/plainSteps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace StepTest {
namespace {

// Serves as the source of the constants that are rounded into each fixed-point type, and as the
// limit of the accepted angles.
constexpr double kPi = std::numbers::pi;

/// The first four are the modes of `fxpCordicSinCos`.
enum class Job { sine, cosine, both, exponential, noMode, arctangent, polar, correctedPolar };

// Holds everything one call needs, so that the same call can be repeated under other clients and
// memory layouts.
struct CordicCall {
    /// The inputs are angles and magnitudes, or y and x. Of `Job::both` the output holds the sines, then the cosines.
    /// The gain has the output's scaling, or the table's type where the operation casts it.
    CordicCall(Job aJob, Array aFirst, Array aSecond, fxpDataTypeProp const& aTableType,
               fxpDataTypeProp const& aOutType, unsigned aIterations, fxpOperationChoices const& aChoices = kFloor)
        : job(aJob), first(std::move(aFirst)), second(std::move(aSecond)),
          table(holding(aTableType, Values(aIterations))),
          gain(holding(isFloating(aTableType) == isFloating(aOutType) &&
                               isScaledDouble(aTableType) == isScaledDouble(aOutType)
                           ? aOutType
                           : aTableType,
                       {fxp_cordic_getDblKFactor(int(aIterations))})),
          choices(aChoices)
    {
        // Relies on the order of Job: both polar jobs come after the arctangent, whose output is
        // real.
        const bool isComplex = job == Job::exponential || job >= Job::polar;
        // The 0.25 marks elements that the operation didn't write. For two angles, Job::both and
        // the complex jobs need four parts, the others two.
        out = holding(aOutType, Values(first.count() * (isComplex || job == Job::both ? 2 : 1), 0.25), isComplex);
        // The table was created with zeros only to get its size, and is filled here. Its length
        // later tells run() the number of iterations.
        fxp_cordic_getLutData(nullptr, int(aIterations), table.bytes.data(), &aTableType);
    }
    Outcome run(Temper aTemper = Temper::strict, Layout aLayout = Layout::packed) const
    {
        Placed a(first, aLayout), b(second, aLayout), output(out, Layout::packed);
        // The first input must fit into the output. It is copied for the pointer layout too, so
        // that both layouts start from the same output bytes.
        if (isInPlace) std::ranges::copy(first.bytes, output.data());
        char const* const in = isInPlace && aLayout == Layout::packed ? output.data() : a.data();
        const unsigned iterations = unsigned(table.count());
        Outcome outcome = observe(aTemper, [&](fxpBlockProperties* aBlock) {
            if (job == Job::arctangent) {
                // Here the first input is y and the second is x.
                fxpCordicATan2(aBlock, output.data(), &output.array, in, b.data(), &a.array, &b.array,
                               table.bytes.data(), &table.type, &choices, iterations);
            } else if (job >= Job::polar) {
                // The library takes the lengths before the angles, the reverse of the order in
                // this struct.
                fxpCordicPol2Cart(aBlock, nullptr, output.data(), &output.array, b.data(), &b.array, in, &a.array,
                                  gain.bytes.data(), &gain.type, table.bytes.data(), &table.type, &choices, iterations,
                                  job == Job::correctedPolar);
            } else {
                // The output holds two results one after the other, so its element count is halved
                // to describe one of them. With four elements, the sines take the first two and
                // the cosines start at half the bytes.
                if (job == Job::both) output.array.numElements /= 2;
                // The exponential gets no separate cosines: its complex output is passed in place
                // of the sines and takes both.
                char* const cosines = job == Job::both     ? output.data() + out.bytes.size() / 2
                                      : job == Job::cosine ? output.data()
                                                           : nullptr;
                // The job's number is the mode, so the first jobs must keep their values. Without
                // a block of its own, the cosine shares that of the sine.
                fxpCordicSinCos(aBlock, cosineBlock != nullptr ? cosineBlock : aBlock,
                                job == Job::cosine ? nullptr : output.data(), cosines, &output.array, in, &a.array,
                                &table.type, gain.bytes.data(), table.bytes.data(), &choices, int(job), iterations);
            }
            return nullptr;
        });
        outcome.out = {out.type, out.isComplex, output.bytes};
        return outcome;
    }
    friend std::ostream& operator<<(std::ostream& aStream, CordicCall const& aCall)
    {
        return aStream << "job " << int(aCall.job) << " of " << ::textOf(aCall.first.type) << " and "
                       << ::textOf(aCall.second.type) << ", table " << ::textOf(aCall.table.type) << ", into "
                       << ::textOf(aCall.out.type) << ", rounding " << aCall.choices.rounding << ", overflow "
                       << aCall.choices.overflow;
    }

    Job job;
    Array first, second, table, gain, out;
    fxpOperationChoices choices;
    bool isInPlace = false;
    fxpBlockProperties* cosineBlock = nullptr;
};

// Reads the raw integers back from memory, whatever the word length.
Wides storedIn(Array const& aArray)
{
    Wides values;
    for (std::size_t part = 0; part < aArray.parts(); ++part) {
        Wide value = 0;
        // Goes from the last byte to the first, as the lowest byte comes first in memory.
        for (std::size_t byte = aArray.partSize(); byte-- > 0;)
            value = value * 256 + std::uint8_t(aArray.bytes[part * aArray.partSize() + byte]);
        // A value above the type's largest is a negative one. For s(6) in one byte, -1 is read as
        // 255, which is above 31, and 255 - 256 gives -1.
        values.push_back(value > largestOf(aArray.type) ? value - powerOfTwo(8 * int(aArray.partSize())) : value);
    }
    return values;
}

/// Returns the signed type with `aBits` more integer bits.
fxpDataTypeProp grown(fxpDataTypeProp const& aType, int aBits)
{
    // Above 128 bits the lowest bits are given up instead. One more bit turns s(8, -4) into s(9,
    // -4), but s(128, -126) into s(128, -125).
    const int length = std::min(aType.wordLength + aBits, 128);
    return s(length, aType.fixedExponent + aType.wordLength + aBits - length);
}

// The reference for one call. It keeps the vector in x and y and the remaining or collected angle
// in z, all as stored integers that each turn changes.
struct PlainCordic : PlainSteps {
    explicit PlainCordic(CordicCall const& aCall)
        : PlainSteps(aCall.choices), tableType(aCall.table.type), outType(aCall.out.type), table(storedIn(aCall.table))
    {
    }
    void turn(int aStep, int aDirection, fxpDataTypeProp const& aType)
    {
        // Both shifted values are taken before x or y changes, because each new coordinate needs
        // the old value of the other.
        const Wide xShifted = shiftedDown(x, aStep), yShifted = shiftedDown(y, aStep);
        z = fit(z - aDirection * table[std::size_t(aStep)], tableType);
        x = fit(x - aDirection * yShifted, aType);
        y = fit(y + aDirection * xShifted, aType);
    }
    // Turns a vector of the given length by the angle and leaves the result in x and y. Angles
    // beyond a quarter turn are reduced first, as the steps converge only up to about 1.74.
    void rotate(Wide const& aLength, Wide aAngle, fxpDataTypeProp const& aType)
    {
        // An unsigned angle type gets one more bit for the sign, since the reduction can give
        // negative angles.
        const fxpDataTypeProp withSign = grown(aType, !isSigned(aType));
        aAngle = cast(aAngle, aType.fixedExponent, withSign, kFloor);
        // This count includes the sign bit: s(8, -4) has 4 and reaches almost 8. With fewer than
        // 2, as in s(6, -5), the angle stays within 1 and needs no reduction.
        const int integerBits = withSign.wordLength + withSign.fixedExponent;
        int sign = 1;
        if (integerBits >= 2) {
            // With exactly 2 such bits the range ends just below 2, which holds pi/2 but not pi,
            // so one more bit is needed for the subtraction.
            const fxpDataTypeProp type = grown(withSign, integerBits == 2);
            const Wide whole = aAngle = cast(aAngle, withSign.fixedExponent, type, kFloor);
            const int side = whole > constant(kPi / 2, type) ? 1 : whole < constant(-kPi / 2, type) ? -1 : 0;
            // Half a turn changes the sign of both sine and cosine. An angle of 2 becomes about
            // -1.14 and the result is negated at the end.
            if (side != 0) aAngle = fit(whole - side * constant(kPi, type), type), sign = -1;
            // If half a turn isn't enough, a full one is taken and the sign stays. 5.5 less pi is
            // 2.36, still above pi/2, so the angle becomes -0.78. It starts again from the whole
            // angle because 2 pi is rounded on its own: to the nearest in steps of 1/16, pi is 50
            // but 2 pi is 101.
            if (side != 0 && side * aAngle > side * constant(side * kPi / 2, type))
                aAngle = fit(whole - side * constant(2 * kPi, type), type), sign = 1;
            aAngle = cast(aAngle, type.fixedExponent, withSign);
        }
        // The steps take the angle in the table's type, so bits finer than that type are lost
        // here, under the call's choices.
        x = aLength, y = 0, z = cast(aAngle, withSign.fixedExponent, tableType);
        // Each step turns against the sign of the remaining angle and brings it closer to 0. An
        // angle of exactly 0 still turns forwards, so each step is always done.
        for (int step = 0; step < std::ssize(table); ++step) turn(step, z < 0 ? -1 : 1, outType);
        y = fit(sign * y, outType), x = fit(sign * x, outType);
    }
    // Turns the vector onto the x axis and adds up the angles used. The work is done with absolute
    // values, and the quadrant is put right afterwards.
    Wide angleOf(Wide const& aY, fxpDataTypeProp const& aYType, Wide const& aX, fxpDataTypeProp const& aXType)
    {
        // The steps lengthen a vector by about 1.65, and its diagonal is up to 1.41 times a
        // coordinate, together 2.33. This needs two more bits, and an unsigned type a third one
        // for the sign.
        const fxpDataTypeProp type = grown(aYType, 3 - isSigned(aYType));
        const Wide y0 = cast(aY, aYType.fixedExponent, type, kFloor);
        // An x of the same type as y is converted like y, with floor. One of another type follows
        // the choices of the call.
        const Wide x0 = cast(aX, aXType.fixedExponent, type, sameType(aXType, aYType) ? kFloor : choices);
        x = fit(abs(x0), type), y = abs(y0), z = 0;
        // The direction is the opposite of that in rotate(): while y isn't negative, the vector
        // turns back and z grows.
        for (int step = 0; step < std::ssize(table); ++step) turn(step, y < 0 ? 1 : -1, type);
        const Wide pi = PlainSteps(choices).constant(kPi, tableType);
        // A y of 0 gets an exact answer, pi or 0, instead of the small rest that the steps leave
        // in z.
        if (y0 == 0) z = x0 < 0 ? pi : 0;
        // Mirrors the angle for a negative x, and the next line sets the sign. For y = 1 and x =
        // -1, z is 0.785, becomes -2.356 and is negated to 2.356. For y = -1 it stays -2.356.
        if (y0 != 0 && x0 < 0) z = fit(z - pi, tableType);
        if (y0 != 0 && (x0 < 0) != (y0 < 0)) z = fit(-z, tableType);
        return log(cast(z, tableType.fixedExponent, outType), outType);
    }

    const fxpDataTypeProp tableType, outType;
    const Wides table;
    Wide x, y, z;
};

struct Types {
    fxpDataTypeProp in, table, out;
    unsigned iterations;
};

TEST(Cordic, RotatesInThePlainSteps)
{
    // The columns are the types of angle, table and output, then the number of steps. In the row
    // with 0 steps the vector isn't turned at all, so it checks the reduction of the angle and the
    // sign alone.
    constexpr Types kTypes[] = {
        {s(8, -4), s(8, -6), s(8, -6), 7},
        {u(7, -4), s(6, -4), s(8, -7), 10}, // results saturate; shifts exceed the word
        {s(7, -5), s(8, -7), u(8, -6), 5},  // the comparison type grows; the table's type and the output are too narrow
        {s(6, -5), u(8, -6), s(6, -4), 3},  // never reduced
        {s(3, 1), s(8, -5), s(8, -5), 0},   // the constants are coarse
        {s(2, 1), s(8, -5), s(8, -5), 2},   // pi doesn't fit
        {s(32, -28), s(33, -30), s(33, -31), 20},
        {s(51, -47), s(52, -50), s(52, -50), 12}, // pi/2 is a tie
        {s(62, -59), s(62, -60), s(62, -61), 66},
        {u(62, -59), s(62, -60), s(62, -60), 9},
        {s(64, -60), s(63, -61), s(64, -62), 9},
        {s(65, -61), s(65, -63), s(65, -63), 9},
        {u(128, -125), s(128, -126), s(128, -126), 9},
        {s(128, -126), s(128, -126), s(128, -126), 9}};
    for (auto const& [in, table, out, iterations] : kTypes) {
        PlainSteps plain(kFloor);
        // Slightly below 2 pi, so that the sampled angles stay in the range that the operations
        // accept.
        const Wide end = plain.constant(6.28, in, kFloor);
        Wides angles = samples(std::max(smallestOf(in), -end), end, 36);
        // In long words, evenly spread samples would hardly hit the borders, so their neighbours
        // are added. At 3 pi/2 the reduction changes from half a turn to a full one.
        if (in.wordLength > 8)
            for (const int offset : {-1, 0, 1})
                for (const double border : {kPi / 2, -kPi / 2, 3 * kPi / 2})
                    angles.push_back(plain.fit(plain.constant(border, in) + offset, in));
        // There is one length per angle. At least five are requested from samples(), and any
        // surplus is cut off.
        Wides lengths = samples(-32768, 32767, int(std::max<std::size_t>(angles.size(), 5)));
        lengths.resize(angles.size());
        for (fxpOperationChoices const& choices : allChoices()) {
            // Each set of choices runs one operation, picked by its rounding mode, and not all
            // three.
            const Job job = choices.rounding % 3 == 0   ? Job::exponential
                            : choices.rounding % 3 == 1 ? Job::polar
                                                        : Job::correctedPolar;
            const CordicCall call(job, storing(in, angles), storing(s(16, -15), lengths), table, out, iterations,
                                  choices);
            // Table and output are both fixed-point here, so the gain has the scaling of the
            // output.
            const Wide gain = storedIn(call.gain)[0];
            PlainCordic steps(call);
            Wides results;
            for (std::size_t index = 0; index < angles.size(); ++index) {
                // Sine and cosine read the gain within the word of the table's type.
                steps.rotate(job == Job::exponential ? gain % powerOfTwo(table.wordLength)
                                                     : steps.cast(lengths[index], -15, out, kNearest),
                             angles[index], in);
                // Gain and part both have the output's exponent, so their product has twice that
                // exponent before it is cast back. The cosine comes first, as the real part.
                for (Wide const& part : {steps.x, steps.y})
                    results.push_back(steps.log(
                        job == Job::correctedPolar ? steps.cast(part * gain, 2 * out.fixedExponent, out) : part, out));
            }
            // Sine and cosine aren't told the type of the gain. Where gain and table take
            // different memory per part, only the polar jobs can be compared.
            if (job != Job::exponential || call.gain.partSize() == call.table.partSize())
                expectSteps(call, results, steps);
        }
    }
}

TEST(Cordic, FindsAnglesInThePlainSteps)
{
    // The columns are the types of y, table and output, then the number of steps.
    constexpr Types kTypes[] = {
        {s(4), s(8, -5), s(6, -3), 6},           {u(3, -1), u(8, -5), s(8, -6), 9}, // the table's type can't go below 0
        {s(3), s(8, -6), s(8, -6), 0},                                              // nor hold pi
        {s(32, -8), s(32, -29), s(16, -13), 20}, {s(60), s(62, -59), s(62, -60), 66},
        {u(60), s(62, -59), s(33, -30), 9},      {s(64), s(64, -61), s(65, -61), 9},
        {s(127), s(128, -125), s(128, -125), 9}, {u(128), s(128, -125), s(64, -61), 9}};
    // Each row runs twice, with x in the type of y and in a signed type of equal length but
    // another exponent. This covers both ways of converting x. From s(4) comes s(4, -1), and from
    // s(3) comes s(3, 3).
    for (auto const& [in, table, out, iterations] : kTypes)
        for (fxpDataTypeProp const& xType :
             {in, s(in.wordLength, in.fixedExponent + (in.wordLength % 2 == 0 ? -1 : 3))}) {
            Wides ys, xs;
            // Pairs each y with each x, so all signs and the zero cases of the quadrants can meet.
            for (Wide const& y : samples(smallestOf(in), largestOf(in), 6))
                for (Wide const& x : samples(smallestOf(xType), largestOf(xType), 7)) ys.push_back(y), xs.push_back(x);
            for (fxpOperationChoices const& choices : allChoices()) {
                const CordicCall call(Job::arctangent, storing(in, ys), storing(xType, xs), table, out, iterations,
                                      choices);
                PlainCordic steps(call);
                Wides angles;
                for (std::size_t index = 0; index < ys.size(); ++index)
                    angles.push_back(steps.angleOf(ys[index], in, xs[index], xType));
                expectSteps(call, angles, steps);
            }
        }
}

TEST(Cordic, ComesCloseInEveryKindOfType)
{
    const struct {
        fxpDataTypeProp type, out; ///< of angles, lengths and table; of the results
        double tolerance;
    } cases[] = {{s(32, -27), s(32, -27), 1e-6},
                 {s(128, -123), s(128, -123), 1e-11},
                 {kDoubleType, kDoubleType, 1e-11},
                 {kSingleType, kSingleType, 1e-5},
                 {kHalfType, kHalfType, 0.03},
                 {scaledDouble(s(16, -12)), scaledDouble(s(16, -12)), 1e-11},
                 {kDoubleType, s(32, -27), 1e-6},
                 {s(32, -27), kSingleType, 1e-5},
                 {kHalfType, s(16, -11), 0.03},
                 {s(32, -27), scaledDouble(s(16, -12)), 1e-6},
                 {kDoubleType, scaledDouble(s(16, -12)), 1e-11},
                 {scaledDouble(s(16, -12)), kSingleType, 1e-5}};
    for (auto const& [type, out, tolerance] : cases) {
        const Array angles = holding(type, {0.75, -0.75, 2, -2, 4, -4, 5.5, -5.5, 0}), lengths = holding(type, {3});
        // Reads the angles back after rounding, so the expected values belong to the angles that
        // the operation really gets.
        const Values values = valuesOf(angles);
        const Values unit = CordicCall(Job::exponential, angles, {}, type, out, 40).run().values();
        const Values points = CordicCall(Job::correctedPolar, angles, lengths, type, out, 40).run().values();
        Values xs, ys;
        for (const double angle : values) xs.push_back(std::cos(angle)), ys.push_back(std::sin(angle));
        // The points that are put in come from the math library, so an error in the sine or cosine
        // under test can't hide one in the arctangent.
        const Values found =
            CordicCall(Job::arctangent, holding(type, ys), holding(type, xs), type, out, 40).run().values();
        for (std::size_t index = 0; index < values.size(); ++index) {
            SCOPED_TRACE(::textOf(type) + " into " + ::textOf(out) + ", angle " + std::to_string(values[index]));
            // The distance between the two points is compared, which covers sine and cosine
            // together.
            EXPECT_NEAR(std::hypot(unit[2 * index] - xs[index], unit[2 * index + 1] - ys[index]), 0, tolerance);
            EXPECT_NEAR(std::hypot(points[2 * index] / 3 - xs[index], points[2 * index + 1] / 3 - ys[index]), 0,
                        tolerance);
            // Compares with atan2 and not with the angle, as the result lies between -pi and pi:
            // for 4 it is about -2.28.
            EXPECT_NEAR(found[index], std::atan2(ys[index], xs[index]), tolerance);
        }
    }
    // A boolean input counts as the angle 1.
    EXPECT_NEAR(CordicCall(Job::sine, holding(kBooleanType, {1}), {}, s(32, -27), s(32, -27), 30).run().values()[0],
                std::sin(1.0), 1e-6);
}

TEST(CordicSinCos, WritesAndLogsWhatItsModeSays)
{
    const auto call = [](Job aJob) {
        return CordicCall(aJob, holding(s(16, -12), {0.5, 2}), {}, s(16, -14), s(16, -14), 14);
    };
    // For the two angles these are cosine, sine, cosine, sine, so the sines have the odd indices.
    const Values parts = call(Job::exponential).run().values();
    EXPECT_EQ(call(Job::sine).run().values(), (Values{parts[1], parts[3]}));
    EXPECT_EQ(call(Job::cosine).run().values(), (Values{parts[0], parts[2]}));
    // A mode that asks for nothing leaves the 0.25 in place.
    EXPECT_EQ(call(Job::noMode).run().values(), Values(2, 0.25));
    for (const Layout layout : {Layout::packed, Layout::pointers}) {
        // A new block for each layout, because its log would otherwise add up both runs.
        TestBlock cosineBlock;
        cosineBlock.log().logMode = 1;
        CordicCall both = call(Job::both);
        both.cosineBlock = &cosineBlock;
        const Outcome outcome = both.run(Temper::logging, layout);
        EXPECT_EQ(outcome.values(), (Values{parts[1], parts[3], parts[0], parts[2]}));
        // The sines must be logged in the main block and the cosines in the other, each exactly as
        // in a call that computes only them.
        EXPECT_EQ(outcome.log, call(Job::sine).run(Temper::logging).log);
        EXPECT_EQ(ElementwiseTest::textOf(cosineBlock.log()), call(Job::cosine).run(Temper::logging).log);
    }
}

TEST(Cordic, AgreesOnAllRoads)
{
    // The fixed seed gives the same inputs at each run, so a failure can be repeated.
    std::mt19937 random(1);
    Values angles(300), lengths(300);
    for (Values* const values : {&angles, &lengths})
        for (double& value : *values)
            value = random() % 20 == 0 ? 0.0 : std::uniform_real_distribution(-6.3, 6.3)(random);
    // Adds values that a fast path could treat differently: not-a-number, infinity, negative
    // zeros, and 1e-42, which is below the smallest normal single.
    angles[50] = kNaN, lengths[70] = kInfinity, angles[80] = lengths[81] = -0.0, lengths[90] = 1e-42;
    constexpr Types kTypes[] = {{s(16, -12), s(16, -13), s(16, -12), 9},
                                {s(16, -12), s(16, -13), s(16, -15), 9},
                                {kDoubleType, kDoubleType, kDoubleType, 12},
                                {kSingleType, kSingleType, kSingleType, 12}};
    for (const Job job : {Job::sine, Job::both, Job::exponential, Job::arctangent, Job::correctedPolar})
        for (auto const& [in, table, out, iterations] : kTypes) {
            CordicCall call(job, holding(in, angles), holding(in, lengths), table, out, iterations);
            // Only real outputs can share memory with the input. A complex result takes two parts,
            // so writing the first would overwrite the second angle before it is read.
            call.isInPlace = !call.out.isComplex;
            expectRoadsToAgree(call);
            // Repeats the call with a scalar second input. The jobs before the arctangent don't
            // use that input, so they have nothing new to show.
            call.second = holding(in, {5});
            if (job >= Job::arctangent) expectRoadsToAgree(call);
        }
    // A call with one element takes a separate code path.
    for (auto const& [in, table, out, iterations] : kTypes) {
        // The lenient client is needed because the angles contain values that are out of range,
        // and a strict one would stop there.
        const Array together = CordicCall(Job::exponential, holding(in, angles), {}, table, out, iterations)
                                   .run(Temper::lenient, Layout::pointers)
                                   .out;
        // Collects the results of single calls, which must equal the one long call byte for byte.
        Array alone = {out};
        for (const double angle : angles) {
            const Outcome outcome =
                CordicCall(Job::exponential, holding(in, {angle}), {}, table, out, iterations).run(Temper::lenient);
            alone.bytes.insert(alone.bytes.end(), outcome.out.bytes.begin(), outcome.out.bytes.end());
        }
        EXPECT_TRUE(alone.bytes == together.bytes) << ::textOf(out);
    }
    // With 128 steps, the last shifts by 127 places. That factor is below the smallest normal
    // single, 2 to the power -126.
    for (const unsigned iterations : {127U, 128U})
        expectRoadsToAgree(CordicCall(Job::arctangent, holding(kSingleType, {1e-37, 1}), holding(kSingleType, {1, 2}),
                                      kSingleType, kSingleType, iterations));
}

TEST(Cordic, ThrowsAtABadElementAndKeepsThoseBefore)
{
    // The lower limit belongs to the range and the upper doesn't: -2 pi is accepted as the first
    // element, while 2 pi and the next double below -2 pi are refused.
    for (const double angle : {2 * kPi, std::nextafter(-2 * kPi, -7.0), kNaN, kInfinity})
        for (const Job job : {Job::exponential, Job::polar}) {
            const Outcome outcome = CordicCall(job, holding(kDoubleType, {-2 * kPi, angle}), holding(kDoubleType, {1}),
                                               kDoubleType, kDoubleType, 0)
                                        .run();
            EXPECT_EQ(outcome.stop, "CordicAngleOutOfRange");
            EXPECT_EQ(outcome.messages, std::vector<std::string>{"CordicAngleOutOfRange(model/Gain)"});
            // Without any step the gain is 1, and -2 pi is reduced to 0, which gives 1 and 0. The
            // bad second element keeps its 0.25.
            EXPECT_EQ(outcome.values(), (Values{1, 0, 0.25, 0.25}));
        }
    // This angle lies just below 2 pi, but as a double it is 2 pi.
    const Array longAngles = storing(s(62, -58), Wides(2, std::int64_t(std::ldexp(kPi, 59)) - 1));
    EXPECT_EQ(CordicCall(Job::sine, longAngles, {}, s(62, -58), s(62, -58), 4).run().stop, "CordicAngleOutOfRange");

    // 7 is above 2 pi. The single angle serves three output elements, and each of them reports it.
    CordicCall repeated(Job::sine, holding(s(8), {7}), {}, s(8, -5), s(8, -5), 4);
    repeated.out = holding(s(8, -5), Values(3));
    EXPECT_EQ(repeated.run(Temper::lenient).messages.size(), 3U);

    const Array finite = holding(kSingleType, {1}), infinite = holding(kSingleType, {-kInfinity});
    EXPECT_EQ(CordicCall(Job::arctangent, finite, infinite, kSingleType, kSingleType, 4).run().stop,
              "fxpCordic_inputisInforNaN");
    EXPECT_EQ(CordicCall(Job::arctangent, infinite, finite, kSingleType, kSingleType, 4).run().stop,
              "fxpCordic_inputisInforNaN");
}

TEST(Cordic, ChecksInItsOrderAndStaysInsideTheArrays)
{
    const std::string size = "fxpSqrt_inputoutputmismatchsize", complex = "fxpCordic_complexinputnotsupported",
                      scaled = "fxpCordic_slopebiasscaledinputnotsupported";
    // A complex output is an error for a real result but not for the exponential or the polar
    // jobs, so these have one complex message less than their number of arrays.
    const std::pair<Job, std::vector<std::string>> cases[] = {
        {Job::cosine, {size, complex, complex, scaled, scaled}},
        {Job::noMode, {size, complex, complex, scaled, scaled}},
        {Job::exponential, {size, complex, scaled, scaled}},
        {Job::arctangent, {size, size, complex, complex, complex, scaled, scaled, scaled}},
        {Job::correctedPolar, {size, size, complex, complex, scaled, scaled, scaled}}};
    // Two complex elements with a slope of 1.5, which break the rules on size, on complex inputs
    // and on scaling at once.
    const Array bad = holding(s(8, -5, 1.5), {1, 1, 1, 1}, true);
    for (auto const& [job, messages] : cases)
        for (const std::size_t parts : {0U, 6U}) {
            // The outputs of 0 and 6 parts hold no or three complex elements, fewer and more than
            // the input has. After the lenient client lets the checks pass, accesses must still
            // stay within the buffers.
            CordicCall call(job, bad, bad, s(8, -5), s(8, -5), 4);
            call.out = holding(s(8, -5, 1.0, 0.5), Values(parts), true);
            EXPECT_EQ(call.run().stop, size);
            for (const Layout layout : {Layout::packed, Layout::pointers})
                EXPECT_EQ(call.run(Temper::lenient, layout).messages, messages) << call;
            // Empty inputs must end without an error, whatever the size of the output.
            call.first = call.second = holding(s(8, -5), {});
            EXPECT_EQ(call.run(Temper::lenient).stop, "");
        }
}

TEST(CordicTables, HoldTheProductsAndTheArctangents)
{
    long double product = 1;
    // The factor for n steps is the product over the steps before n: 1 for none, 0.7071 for one,
    // 0.6325 for two. The division comes after the comparison and also advances the step.
    for (int step = 0; step < 40; product /= std::sqrt(1 + std::ldexp(1.0L, -2 * step++)))
        EXPECT_NEAR(fxp_cordic_getDblKFactor(step), double(product), 0x1p-53) << step;
    // Negative counts give 1, and large ones the limit of the product.
    EXPECT_EQ(fxp_cordic_getDblKFactor(-5), 1.0);
    EXPECT_EQ(fxp_cordic_getDblKFactor(1000), 0.6072529350088813);

    Values angles(130);
    fxp_cordic_getDblLutData(130, angles.data());
    for (int step = 0; step < 130; ++step) {
        // The entries for steps 126 and 127 are these decimals, which differ in the last bits from
        // the nearest doubles to the arctangents. They are compared exactly, so they can't be
        // computed like the others.
        const double expected = step == 126   ? 1.175494350822288e-38
                                : step == 127 ? 5.87747175411144e-39
                                              : double(std::atan(std::ldexp(1.0L, -step)));
        EXPECT_EQ(angles[std::size_t(step)], expected) << step;
    }
}

TEST(CordicTables, AreRoundedToTheNearestAndEndWhereTheClientStops)
{
    const auto tableIn = [](fxpDataTypeProp const& aType, Temper aTemper) {
        // Five entries start as 9: four for the arctangents and the last, at byte 8, for the gain.
        // A 9 that remains shows where the filling ended.
        Array table = storing(aType, Wides(5, 9));
        const Outcome outcome = observe(aTemper, [&](fxpBlockProperties* aBlock) {
            EXPECT_EQ(fxp_cordic_getKFactor(aBlock, 4, &table.bytes[8], &aType), nullptr);
            return fxp_cordic_getLutData(aBlock, 4, table.bytes.data(), &aType);
        });
        return std::pair(storedIn(table), !outcome.stop.empty());
    };
    // With 256 steps per unit, the arctangents of 1 and 1/2 are 201.06 and 118.69, which become
    // 201 and 119, and the gain 0.6088 becomes 156.
    EXPECT_EQ(tableIn(s(16, -8), Temper::strict), std::pair(Wides{201, 119, 63, 32, 156}, false));
    // Here 0.785 would need 3217, but the largest value is 255. The saturated first entry is still
    // written before the filling ends. A held error ends it at the same place, only without a
    // diagnostic.
    EXPECT_EQ(tableIn(s(9, -12), Temper::stopping), std::pair(Wides{255, 9, 9, 9, 255}, true));
    EXPECT_EQ(tableIn(s(9, -12), Temper::holding), std::pair(Wides{255, 9, 9, 9, 255}, false));
}

} // namespace
} // namespace StepTest
