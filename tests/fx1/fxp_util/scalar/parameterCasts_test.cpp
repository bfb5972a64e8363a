/*
 * Checks the casts that turn a block's parameters and bit masks into the types of the run. The
 * helpers run a cast on a zeroed output and gather three things into one Outcome: the values, the
 * messages, and whether a diagnostic came back to stop the operation. ParameterBlock supplies the
 * levels at which overflow, precision loss and underflow are reported, and a test can change them
 * between calls. Because the output starts at zero, the values also show how far a stopped cast
 * got.
 */
#include <ktvarnex/fx1/fxp_util/scalar/parameterCasts.h>

#include "client/blockClient.h"
#include "fx1/fxp_util/valueArray.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>
#include <memory>

namespace {

using Values = std::vector<double>;

constexpr double kInfinity = std::numeric_limits<double>::infinity(), kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr fxpDataTypeProp kInt8 = makeFixedPoint(true, 8), kUint8 = makeFixedPoint(false, 8);

// Levels that the tests can set: 1 leads to a warning and the cast goes on, 2 leads to an error
// and the cast stops.
struct ParameterLevels final : TSTypeSys::DataTypeTable {
    int getParameterOverflowDiagnostic() const override { return overflow; }
    int getParameterPrecisionLossDiagnostic() const override { return precisionLoss; }
    int getParameterUnderflowDiagnostic() const override { return underflow; }
    int overflow = 1, precisionLoss = 1, underflow = 1;
};

struct ParameterBlock final : fxpBlockProperties {
    ParameterBlock()
    {
        // The client reads the levels through this pointer to the block's own member, so changing
        // the table later takes effect in the next cast.
        client->access.fTable = &table;
        client->level = 2; // a reported wrap or saturation would stop the operation
        setFxpClientProp(client);
    }
    ParameterLevels table;
    BlockClient* const client = new BlockClient; ///< the context owns it
};

/// The result of a cast: its output, its messages, and whether the last message was returned as a diagnostic.
struct Outcome {
    Values values;
    std::vector<std::string> messages;
    bool isStopped = false;
    bool operator==(Outcome const&) const = default;
};
// Lets a failed comparison of outcomes print its values and messages; GoogleTest finds the
// function by the type of its argument.
void PrintTo(Outcome const& aOutcome, std::ostream* aStream)
{
    *aStream << testing::PrintToString(aOutcome.values) << testing::PrintToString(aOutcome.messages)
             << (aOutcome.isStopped ? " stopped" : "");
}

/// Calls `aCast(output)` on a zeroed output, and collects the messages without their common prefix.
template <class Cast> Outcome run(fxpDataTypeProp const& aType, std::size_t aCount, Cast const& aCast)
{
    // Elements that a stopped cast doesn't reach keep this zero, which the expected values rely
    // on.
    ValueArray out(aType, Values(aCount));
    const DiagnosticRecorder recorder;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(aCast(static_cast<char*>(out.data())));
    Outcome outcome = {out.values(), {}, diagnostic != nullptr};
    // Cuts off as many characters as the prefix has, without comparing them, so a message of
    // another origin would show up garbled in the outcome.
    for (resource_core::BaseMsgID const& message : recorder.messages())
        outcome.messages.push_back(message.text().substr(std::strlen("TessarilFixedPoint:util:")));
    return outcome;
}

// Casts a host array of doubles with one row. Complex values lie in pairs of real and imaginary
// part, so there are half as many columns as numbers, while the output still counts each number.
Outcome castArray(ParameterBlock& aBlock, fxpDataTypeProp const& aType, Values const& aValues, bool aIsComplex = false)
{
    const cxArray_tag array = {{1, aValues.size() / (aIsComplex ? 2 : 1)}, aIsComplex, aValues};
    return run(aType, aValues.size(), [&](char* aOut) {
        return fxpNamedParameterCastCxArray(&aBlock, aOut, &aType, nullptr, &array, "Gain");
    });
}

const std::string kOverflow = "fxpParameterOverflow(Gain, model/gain)",
                  kPrecisionLoss = "fxpParameterPrecisionLoss(Gain, model/gain)",
                  kUnderflow = "fxpParameterUnderflow(Gain, model/gain)";

TEST(ParameterCasts, EachKindOfChangeIsReportedOnceInACall)
{
    // Messages come in the order in which their kinds first occur, and 1000 and 2000 share one
    // overflow. Rounding 0.3 to 0 is both a loss of precision and an underflow. With 8 fraction
    // bits 0.3 is 76.8, stored as 77, which is 0.30078125.
    struct {
        fxpDataTypeProp type;
        Values values, expected;
        std::vector<std::string> messages;
    } const cases[] = {
        {kInt8, {1000, 2000, 0.3}, {127, 127, 0}, {kOverflow, kPrecisionLoss, kUnderflow}},
        {kInt8, {0.3, 0.4, 1.5, -1000}, {0, 0, 2, -128}, {kPrecisionLoss, kUnderflow, kOverflow}},
        {kInt8, {1.5, 0.3}, {2, 0}, {kPrecisionLoss, kUnderflow}},
        {makeFixedPoint(false, 8, -8), {0.3, 0.5}, {0.30078125, 0.5}, {kPrecisionLoss}},
        {makeFixedPoint(true, 8, -1), {0.5, -64}, {0.5, -64}, {}},
        {kSingleType, {1e300}, {kInfinity}, {kOverflow}},
    };
    for (auto const& [type, values, expected, messages] : cases) {
        ParameterBlock block;
        const Outcome outcome = {expected, messages};
        EXPECT_EQ(castArray(block, type, values), outcome);
        EXPECT_EQ(castArray(block, type, values), outcome); // the next call begins anew
        // Parameters saturate without being counted as saturations of the run, and the client's
        // switch for wraps and saturations must be off again after the call.
        EXPECT_EQ(block.client->saturations, 0);
        EXPECT_FALSE(block.client->getWrapSaturationDisableStatus());
    }
}

TEST(ParameterCasts, TheTableSaysHowLoudly)
{
    ParameterBlock block;
    // Sets the three levels, clears the counters and casts to int8. The cast must have stopped
    // exactly when the client counted an error.
    const auto heard = [&](int aOverflow, int aPrecisionLoss, int aUnderflow, Values const& aValues) {
        block.table.overflow = aOverflow;
        block.table.precisionLoss = aPrecisionLoss;
        block.table.underflow = aUnderflow;
        block.client->warnings = block.client->errors = 0;
        const Outcome outcome = castArray(block, kInt8, aValues);
        EXPECT_EQ(outcome.isStopped, block.client->errors != 0);
        return outcome.values;
    };
    // The element that stops the cast is still written: 1000 leaves 127, and the 5 after it is not
    // reached. In the next two calls the earlier kinds merely warn, and the cast goes on to the
    // first element whose kind has level 2.
    EXPECT_EQ(heard(2, 1, 1, {1, 1000, 5}), Values({1, 127, 0})); // the values so far stay
    EXPECT_EQ(heard(1, 2, 1, {1000, 0.3, 5}), Values({127, 0, 0}));
    EXPECT_EQ(heard(1, 1, 2, {1000, 1.5, 0.3, 5}), Values({127, 2, 0, 0}));
    EXPECT_EQ(heard(1, 1, 1, {1000, 0.3, 5}), Values({127, 0, 5}));
    // Counts the last call alone, with one warning each for overflow, precision loss and
    // underflow.
    EXPECT_EQ(block.client->warnings, 3);
}

TEST(ParameterCasts, SingleValuesHaveANameOrNone)
{
    ParameterBlock block;
    // Without a name the message keeps an empty place for it. Without a block, as in castAlone,
    // the value still saturates but there is nobody to tell.
    const auto castUnnamed = [&](char* aOut) { return fxpScParameterCast(&block, aOut, &kInt8, 1000.0); };
    const auto castNamed = [&](char* aOut) { return fxpScNamedParameterCast(&block, aOut, &kInt8, 0.3, "Gain"); };
    const auto castAlone = [&](char* aOut) { return fxpScNamedParameterCast(nullptr, aOut, &kInt8, -1000.0, "Gain"); };
    EXPECT_EQ(run(kInt8, 1, castUnnamed), (Outcome{{127}, {"fxpParameterOverflow(, model/gain)"}}));
    EXPECT_EQ(run(kInt8, 1, castNamed), (Outcome{{0}, {kPrecisionLoss, kUnderflow}}));
    EXPECT_EQ(run(kInt8, 1, castAlone), (Outcome{{-128}, {}}));
}

TEST(ParameterCasts, NoIntegerHoldsANaN)
{
    ParameterBlock block;
    // A NaN stops the cast although all three levels just ask for warnings. It leaves 0 in an int8
    // and 1 in a boolean; a double can hold it, so that cast says nothing.
    EXPECT_EQ(castArray(block, kInt8, {5, kNaN, 5}), (Outcome{{5, 0, 0}, {"AttemptconvertNaN2Fix(Gain, int8)"}, true}));
    EXPECT_EQ(castArray(block, kBooleanType, {kNaN}), (Outcome{{1}, {"AttemptconvertNaN2Fix(Gain, boolean)"}, true}));
    EXPECT_TRUE(castArray(block, kDoubleType, {kNaN}).messages.empty());
}

TEST(ParameterCasts, HostArraysHoldElementsOfAnyType)
{
    ParameterBlock block;
    EXPECT_EQ(castArray(block, kInt8, {1, -2, 3, -4}, true), (Outcome{{1, -2, 3, -4}, {}}));

    // Six rows of 64-bit words hold three 128-bit integers.
    constexpr fxpDataTypeProp kLong = makeFixedPoint(true, 128, -100);
    // An element wider than 64 bits takes two rows, even at 65 bits. Three rows of complex 128-bit
    // words therefore hold one complete element, whose real and imaginary parts are the two
    // expected values.
    struct {
        fxpDataTypeProp type;
        std::uint64_t rows;
        bool isComplex;
        Values values;
    } const cases[] = {
        {kLong, 6, false, {1.5, -2.0, 100.0}},
        {kLong, 3, true, {1.5, -2.0}}, // the incomplete element is ignored
        {makeFixedPoint(false, 65), 2, false, {7.0}},
        {makeFixedPoint(true, 64), 2, false, {7.0, -7.0}},
        {kHalfType, 2, false, {0.5, -7.0}},
        {kInt8, 3, false, {5.0, -7.0, 1.0}},
    };
    for (auto const& [type, rows, isComplex, values] : cases) {
        ValueArray in(type, values);
        cxArray_tag array = {{rows, 1}, isComplex, {}};
        // The host array borrows the buffer of `in`, which has to live until the cast is done.
        array.bytes = in.data();
        const auto cast = [&, &source = type](char* aOut) {
            return fxpNamedParameterCastCxArray(&block, aOut, &kDoubleType, &source, &array, "Gain");
        };
        EXPECT_EQ(run(kDoubleType, values.size(), cast), (Outcome{values, {}})) << textOf(type);
    }
}

TEST(ParameterCasts, BitMasksLoseFractionsAndWrapInSilence)
{
    ParameterBlock block;
    const auto cast = [&](fxpDataTypeProp const& aType, Values const& aMasks, bool aIsComplex = false) {
        const cxArray_tag array = {{aMasks.size() / (aIsComplex ? 2 : 1), 1}, aIsComplex, aMasks};
        return run(aType, aMasks.size(), [&](char* aOut) {
            fxpArrayProp_tag out;
            fxpArrayProp_Set_Scalar(&out, 0, &aType, &kDoubleType); // the logging type is the target
            return fxpNamedBitMaskCastCxArray(&block, aOut, &out, &array, "Mask");
        });
    };
    // The fraction is cut off, not rounded, and the integer then keeps its low bits: 257 becomes 1
    // and -1 becomes 255. For a boolean that leaves the lowest bit, so 4.2 gives 0 and -1 gives 1.
    EXPECT_EQ(cast(kUint8, {5.7, 4.2, 257.0, -1.0}, true), (Outcome{{5, 4, 1, 255}, {}}));
    EXPECT_EQ(cast(kBooleanType, {5.7, 4.2, -1.0, 0.5}), (Outcome{{1, 0, 1, 0}, {}}));
    for (const double mask : {kInfinity, -kInfinity, kNaN}) {
        const Outcome outcome = cast(kUint8, {5.0, mask, 5.0});
        EXPECT_EQ(outcome.messages, std::vector<std::string>{"AttemptToUseNonFiniteBitMask"});
        // The element before the mask is stored and the one after it is not reached. The mask's
        // own element is left unchecked.
        EXPECT_TRUE(outcome.isStopped && outcome.values[0] == 5.0 && outcome.values[2] == 0.0) << mask;
    }
}

} // namespace
