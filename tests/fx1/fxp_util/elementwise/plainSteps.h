/*
 * Recomputes what an element-wise call should store, one integer at a time, and captures what the
 * real call did, so that the two can be compared. A test sends its inputs through PlainSteps,
 * whose rounding and range checks also count in a log of its own, and passes the results with that
 * object to expectSteps. There a call object runs through observe under a chosen client, and its
 * bytes and log text must match. Without a reference, expectRoadsToAgree compares the packed run
 * with the one through pointers. A PlainSteps accumulates its counts, so each compared set of
 * inputs needs a new one.
 */
#pragma once

#include "client/testClient.h"
#include "fx1/fxp_util/blockClients.h"
#include "fx1/fxp_util/elementwise/calls.h"
#include "mpr/exact/plainValue.h"

#include <ktplatform/exception.h>
#include <ktvarnex/client/reporting.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

/// The reference arithmetic of the element-wise tests, in unlimited integers, and a record of all effects of a call.
namespace StepTest {

using ElementwiseTest::Array;
using ElementwiseTest::Layout;
using ElementwiseTest::Placed;
using Values = std::vector<double>;
using Wides = std::vector<Wide>;

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr fxpOperationChoices kFloor = {FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 2};

inline std::vector<fxpOperationChoices> allChoices()
{
    std::vector<fxpOperationChoices> all;
    for (unsigned pair = 0; pair < 14; ++pair) all.push_back({fxpModeRounding(pair / 2), fxpModeOverflow(pair % 2), 2});
    return all;
}

inline Wide powerOfTwo(int aExponent) { return Wide(1) << aExponent; }
// A sign takes one bit, so 8 bits hold up to 2^7 - 1 = 127 if signed and up to 255 if not.
inline Wide largestOf(fxpDataTypeProp const& aType) { return powerOfTwo(aType.wordLength - isSigned(aType)) - 1; }
inline Wide smallestOf(fxpDataTypeProp const& aType) { return isSigned(aType) ? -largestOf(aType) - 1 : Wide(0); }

inline Wide shiftedDown(Wide const& aValue, int aCount)
{
    // Floor division for either sign, made with shifts of non-negative numbers only: -5 by one
    // place gives -((5 - 1) >> 1) - 1 = -3, and -4 gives -2.
    return aValue >= 0 ? aValue >> aCount : -((-aValue - 1) >> aCount) - 1;
}

/// Multiplies by 2^aUp and rounds. The simplest rounding is floor.
inline Wide rescaled(Wide const& aValue, int aUp, fxpModeRounding aRounding)
{
    if (aUp >= 0) return aValue * powerOfTwo(aUp);
    // The rest lies from 0 to 2^-aUp - 1 for negative values too, so the cases below only decide
    // whether to add one to the floor. With -5 and aUp = -1 the floor is -3 and the rest 1, which
    // is exactly half: FXP_ROUND_NEAR gives -2, FXP_ROUND_NEAR_CV gives -3, away from zero, and
    // FXP_ROUND_CONVERGENT gives the even -2.
    const Wide floor = shiftedDown(aValue, -aUp), rest = aValue - floor * powerOfTwo(-aUp), half = powerOfTwo(-aUp - 1);
    switch (aRounding) {
    case FXP_ROUND_ZERO: return floor + int(rest != 0 && aValue < 0);
    case FXP_ROUND_NEAR: return floor + int(rest >= half);
    case FXP_ROUND_CEIL: return floor + int(rest != 0);
    case FXP_ROUND_NEAR_CV: return floor + int(rest > half || (rest == half && aValue > 0));
    case FXP_ROUND_CONVERGENT: return floor + int(rest > half || (rest == half && floor % 2 != 0));
    default: return floor;
    }
}

inline Wide lowBitsOf(Wide const& aValue, int aCount)
{
    return aValue - shiftedDown(aValue, aCount) * powerOfTwo(aCount);
}
inline Wide wrapped(Wide const& aValue, fxpDataTypeProp const& aType)
{
    // Moves the range to begin at 0, keeps the low bits and moves it back: 200 in signed 8 bits
    // becomes 328, then 72, then -56.
    return lowBitsOf(aValue - smallestOf(aType), aType.wordLength) + smallestOf(aType);
}

/// Computes with stored integers, and counts overflows and logs as a block would.
struct PlainSteps {
    // The same mode as observe sets from Temper::logging on, as the two logs are compared.
    explicit PlainSteps(fxpOperationChoices const& aChoices) : choices(aChoices) { block.log().logMode = 1; }

    Wide fit(Wide const& aValue, fxpDataTypeProp const& aType) { return fit(aValue, aType, choices.overflow); }
    Wide fit(Wide const& aValue, fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
    {
        const Wide least = smallestOf(aType), greatest = largestOf(aType);
        if (aValue >= least && aValue <= greatest) return aValue;
        // The range contains 0, so the sign alone tells which end was passed.
        if (aOverflow == FXP_OVERFLOW_SATURATE) return FixPt_CountSaturation(&block), aValue < 0 ? least : greatest;
        FixPt_CountOverflow(&block);
        return wrapped(aValue, aType);
    }
    /// Rounds aValue * 2^aExponent into a type, and wraps or saturates it.
    Wide cast(Wide const& aValue, int aExponent, fxpDataTypeProp const& aType)
    {
        return cast(aValue, aExponent, aType, choices);
    }
    Wide cast(Wide const& aValue, int aExponent, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices)
    {
        // Rounding comes before the range check and can itself cause the overflow: 511 * 2^-1 to
        // the nearest in unsigned 8 bits is 256, which counts and then becomes 255 or 0.
        return fit(rescaled(aValue, aExponent - aType.fixedExponent, aChoices.rounding), aType, aChoices.overflow);
    }
    /// Quantises a double whose magnitude lies between 1/2 and 8.
    Wide constant(double aValue, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices = kNearest)
    {
        // From 1/2 up a double has no bit below 2^-53, so the scaled number is an exact integer,
        // and below 8 it stays under 2^56 and fits 64 bits.
        return cast(std::int64_t(std::ldexp(aValue, 53)), -53, aType, aChoices);
    }
    Wide log(Wide const& aValue, fxpDataTypeProp const& aType);

    const fxpOperationChoices choices;
    TestBlock block;
};

inline Array storing(fxpDataTypeProp const& aType, Wides const& aStored, bool aIsComplex = false)
{
    Array array = {aType, aIsComplex};
    for (Wide const& stored : aStored) {
        // Gives the two's complement in 128 bits. Its lowest partSize() bytes are stored, least
        // significant first, so a word narrower than its storage is sign-extended.
        const Wide bits = stored < 0 ? stored + powerOfTwo(128) : stored;
        for (std::size_t byte = 0; byte < array.partSize(); ++byte)
            array.bytes.push_back(char(unsigned(bits >> 8 * byte & 255)));
    }
    return array;
}

inline Wide PlainSteps::log(Wide const& aValue, fxpDataTypeProp const& aType)
{
    fxpLogUpdateMinMaxSc(&block, storing(aType, {aValue}).bytes.data(), &aType);
    return aValue;
}

/// Real-world values, each as near as the type holds it.
inline Array holding(fxpDataTypeProp const& aType, Values const& aValues, bool aIsComplex = false)
{
    Array array = {aType, aIsComplex};
    // The values are parts, not elements: a complex array of two elements takes four of them, real
    // and imaginary in turn.
    array.bytes.resize(aValues.size() * array.partSize());
    for (std::size_t part = 0; part < aValues.size(); ++part) {
        fxpScalarOversized value;
        fhpConvertRwvDbl2Fat(nullptr, &value, &aType, aValues[part], FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
        fhpReformatFat2Thin(&array.bytes[part * array.partSize()], &value, &aType);
    }
    return array;
}

inline Values valuesOf(Array const& aArray)
{
    Values values;
    for (std::size_t part = 0; part < aArray.parts(); ++part)
        values.push_back(fxpScGetRealWorldValue(nullptr, &aArray.bytes[part * aArray.partSize()], &aArray.type));
    return values;
}

/// Returns all integers of a short range. Of a long range it returns `aCount` values: the ends, and random ones of all
/// magnitudes.
inline Wides samples(Wide const& aLeast, Wide const& aGreatest, int aCount)
{
    Wides values;
    if (aGreatest - aLeast < 256) {
        for (Wide value = aLeast; value <= aGreatest; ++value) values.push_back(value);
        return values;
    }
    std::mt19937_64 random(static_cast<unsigned>(aCount));
    // These five come first whatever aCount and aLeast are, so a long range from 1 also yields 0.
    // Tests that pick single inputs by index rely on the order.
    values = {aGreatest, 0, aLeast, 1, aGreatest - 1};
    while (std::ssize(values) < aCount) {
        const Wide bits = Wide(random()) << 128 | Wide(random()) << 64 | random();
        const Wide value = aLeast + bits % (aGreatest - aLeast + 1);
        // About one value in three is divided by a random power of two; without this nearly all
        // would be close to the full width. aGreatest must be at least 2, as msb(1) = 0 cannot be
        // a divisor.
        values.push_back(random() % 3 != 0 ? value : value / powerOfTwo(int(random() % msb(aGreatest))));
    }
    return values;
}

/// How the client of a call behaves. The last two stop at the third saturation.
enum class Temper { absent, strict, lenient, logging, holding, stopping };

/// Everything that a test can observe of a call.
struct Outcome {
    Array out;
    std::string log = {};
    std::string stop = {};                  ///< the ID of the diagnostic that was returned or thrown
    std::vector<std::string> messages = {}; ///< all that the client heard, each with its arguments
    unsigned divisionsByZero = 0, saturations = 0;

    Values values() const { return valuesOf(out); }
};

/// Runs `aCall(block)`, which returns or throws its diagnostic, and collects all but the output.
inline Outcome observe(Temper aTemper, std::function<tssvDiagnosticImpl*(fxpBlockProperties*)> const& aCall)
{
    struct Client final : TestClient {
        Client(Temper aClientTemper, Outcome& aOutcome) : temper(aClientTemper), outcome(aOutcome) {}
        void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
        {
            if (aLevel == BDErrorValue::None) return tssvDiscardDiagnostic(aDiagnostic);
            const std::string text = aDiagnostic->fMessage.text();
            // Keeps what follows the last colon, or the whole text if there is none, since npos +
            // 1 is 0.
            outcome.messages.push_back(text.substr(text.rfind(':') + 1));
            // A diagnostic that is discarded lets the call go on, and one left in place makes it
            // stop. Only those of level Error are ever left, so even a strict client passes over
            // the others.
            const bool stops = temper == Temper::strict || (temper == Temper::stopping && saturations == 3);
            if (aLevel != BDErrorValue::Error || !stops) tssvDiscardDiagnostic(aDiagnostic);
        }
        int getDiagnosticSetting_Saturation() const override
        {
            return temper == Temper::stopping && saturations == 3 ? 2 : 0;
        }
        void handleSaturationToMin() override ///< hears of both ends
        {
            if (++saturations == 3 && temper == Temper::holding) setHoldErrorFlag();
        }
        const Temper temper;
        Outcome& outcome;
        int saturations = 0;
    };
    // Declared before the block, whose client refers to it, and so destroyed after it.
    Outcome outcome;
    fxpBlockProperties block;
    block.setFxpClientProp(new Client(aTemper, outcome));
    fxpLogStruct_tag& log = *block.getFxpClientProp()->getFxpLogs();
    log.logMode = aTemper >= Temper::logging;
    try {
        // Takes ownership of a returned diagnostic. Returned and thrown ones both end in `stop`,
        // so tests need not tell them apart.
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(aCall(aTemper == Temper::absent ? nullptr : &block));
        if (diagnostic) outcome.stop = diagnostic->fMessage.fId;
    } catch (foundation::core::except::IException const& thrown) {
        outcome.stop = thrown.getMsgID().fId;
    }
    outcome.log = ElementwiseTest::textOf(log);
    outcome.divisionsByZero = log.divisionsByZero;
    outcome.saturations = log.saturations;
    return outcome;
}

/// `Call::run(temper, layout)` must give the stored integers and the log of the plain steps, on every road.
template <class Call> void expectSteps(Call const& aCall, Wides const& aStored, PlainSteps& aSteps)
{
    const Array expected = storing(aCall.out.type, aStored);
    for (const Layout layout : {Layout::packed, Layout::pointers}) {
        const Outcome outcome = aCall.run(Temper::logging, layout);
        // Only the first differing part is named: byte 5 of two-byte parts lies in part 2.
        EXPECT_TRUE(outcome.out.bytes == expected.bytes)
            << aCall << ", layout " << int(layout) << ", part "
            << std::size_t(std::ranges::mismatch(outcome.out.bytes, expected.bytes).in2 - expected.bytes.begin()) /
                   expected.partSize();
        EXPECT_EQ(outcome.log, ElementwiseTest::textOf(aSteps.block.log())) << aCall << ", layout " << int(layout);
    }
    EXPECT_TRUE(aCall.run(Temper::lenient).out.bytes == expected.bytes) << aCall << ", without a log";
}

/// Packed inputs may take a fast road; those behind pointers never do.
template <class Call> void expectRoadsToAgree(Call const& aCall)
{
    for (const Temper temper : {Temper::absent, Temper::lenient, Temper::logging, Temper::holding, Temper::stopping}) {
        const Outcome fast = aCall.run(temper), general = aCall.run(temper, Layout::pointers);
        // Compares bytes, as a NaN does not equal itself and -0.0 equals 0.0.
        EXPECT_TRUE(fast.out.bytes == general.out.bytes) << aCall << ", temper " << int(temper);
        EXPECT_EQ(std::tie(fast.log, fast.stop, fast.messages, fast.divisionsByZero),
                  std::tie(general.log, general.stop, general.messages, general.divisionsByZero))
            << aCall << ", temper " << int(temper);
    }
}

} // namespace StepTest
