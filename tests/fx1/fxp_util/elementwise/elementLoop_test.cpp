/*
 * Checks that a call has the same outcome whichever way its first input is laid out. RandomTrials
 * draws each Trial from a generator seeded by the operation's name, and outcomeOf runs it once per
 * layout with fresh output memory and a fresh Witness as client. The Witness writes down reports
 * with snapshots and can ask the call to stop midway, so interrupted calls are compared too. Both
 * runs share one const Trial, and nothing is drawn between them.
 */
#include "fx1/fxp_util/elementwise/calls.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <random>
#include <string_view>

// Calls are drawn at random and made twice: as they are, and with the first input laid out so that only the general
// road can take it. Memory, reports, log and diagnostic must be the same, and so must what the client finds in memory
// and in its log when it hears of something. The client lets every check pass, and some arrays are empty, short or
// complex.

namespace {
using namespace ElementwiseTest;

// The first four are drawn evenly by between(0, 3), so their order and count must match that
// range. The last comes up only through its own draw of 1 in 30. With absent, the call gets a null
// block.
enum class Temper { absent, listens, holdsError, returnsError, holdsFromTheStart };

struct Trial {
    Call call;
    fxpDataTypeProp loggingType = {};
    Layout generalLayout = {};
    Temper temper = {};
    int patience = 0; ///< the number of the report at which the client stops
    bool logs = false;
};

class RandomTrials {
public:
    explicit RandomTrials(Operation aOperation) : fOperation(aOperation) {}

    // Types come before arrays and bounds, because buffers are sized by type and bounds are drawn
    // from word lengths. All draws advance one generator, so an added draw changes the later
    // trials of the operation.
    Trial next()
    {
        Trial trial = {{fOperation}};
        Call& call = trial.call;
        call.choices = {fxpModeRounding(between(0, 6)), fxpModeOverflow(between(0, 1)), 2};
        call.comparison = fxpComparisonType(between(0, 7));
        drawTypes(call);
        drawArrays(call);
        // low may equal the word length, one past the last bit, and a drawn 128 becomes 0. high
        // never falls below low: 120 with a draw of 20 is cut to 127.
        call.low = unsigned(between(0, call.in[0].type.wordLength)) % 128;
        call.high = std::min(call.low + unsigned(between(0, call.out.type.wordLength)), 127U);

        trial.loggingType = call.out.type;
        if (isFixedPoint(call.out.type) && oneIn(5))
            trial.loggingType.bias += 1.5, trial.loggingType.isSigned = oneIn(2);
        if (isFixedPoint(call.out.type) && call.out.type.wordLength % 8 == 0 && oneIn(9))
            --trial.loggingType.wordLength;
        // A complex array that counts as real is read differently through pointers. The slice doesn't follow them.
        const bool needsGaps = call.in[0].isComplex || fOperation.family == Family::slice;
        trial.generalLayout = needsGaps || (call.in[0].count() > 1 && oneIn(2)) ? Layout::gaps : Layout::pointers;
        trial.temper = oneIn(30) ? Temper::holdsFromTheStart : Temper(between(0, 3));
        trial.patience = anyOf({1, 2, 5, 40});
        trial.logs = oneIn(2);
        return trial;
    }

private:
    // Both ends are included: between(-6, 2) takes a remainder by 9, which is 0 to 8, and adds -6.
    // Equal ends are allowed, reversed ones are not.
    int between(int aLeast, int aGreatest) { return aLeast + int(fRandom() % unsigned(aGreatest - aLeast + 1)); }
    bool oneIn(int aCount) { return between(1, aCount) == 1; }
    template <class Value> Value anyOf(std::initializer_list<Value> aValues)
    {
        return aValues.begin()[fRandom() % aValues.size()];
    }

    fxpDataTypeProp drawType()
    {
        if (oneIn(4))
            return anyOf({kDoubleType, kDoubleType, kSingleType, kSingleType, kBooleanType, kBooleanType, kHalfType});
        const int length = oneIn(2) ? between(1, 64) : anyOf({8, 12, 16, 24, 31, 32, 33, 62, 63, 64, 65, 100, 128});
        return makeFixedPoint(!oneIn(3), length, oneIn(12) ? between(-70, 70) : between(-6, 2), oneIn(8) ? 1.25 : 1.0,
                              oneIn(12) ? -3.0 : 0.0);
    }

    void drawTypes(Call& aCall)
    {
        const fxpDataTypeProp common = drawType();
        // This sets how mixed the types of a call are. With 50, all five keep the common type in
        // about 90 % of calls, with 2 in only about 3 %.
        const int otherOneIn = anyOf({2, 4, 50});
        for (fxpDataTypeProp* const type :
             {&aCall.out.type, &aCall.in[0].type, &aCall.in[1].type, &aCall.in[2].type, &aCall.compareType})
            *type = oneIn(otherOneIn) ? drawType() : common;
        if (fOperation.family == Family::compare && !oneIn(3)) aCall.out.type = oneIn(2) ? kBooleanType : drawType();
        if (fOperation.family == Family::gain) aCall.in[1].type = anyOf({s(8), s(32), s(16, -2), kDoubleType});
    }

    void drawArrays(Call& aCall)
    {
        const int border = anyOf({2, 2, 2, 8, 8, 32, 64, 256, 512, 1024});
        const int count = border + between(-1, 1);
        const bool isSlice = fOperation.family == Family::slice;
        const int complexOneIn = fOperation.family == Family::conj ? 2 : fOperation.family == Family::gain ? 4 : 20;
        const bool isComplex = !isSlice && oneIn(complexOneIn);
        const int outlierOneIn = anyOf({1, 6, 200, 10'000}), largestExponent = anyOf({3, 3, 70, 1100});
        for (std::size_t index = 0; index <= fOperation.inputs(); ++index) {
            Array& array = index == 0 ? aCall.out : aCall.in[index - 1];
            int length = index == 0 && fOperation.collapses() ? 1 : count;
            // Inputs after the first are often a single value for the whole call. The next line
            // gives one array in 25 a length that may be zero or differ from the others. A slice
            // keeps equal lengths throughout.
            if (!isSlice && index != 0 && oneIn(index == 1 ? 6 : 2)) length = 1;
            if (!isSlice && oneIn(25)) length = anyOf({0, 2, count - 1, count + 1});
            array.isComplex = isComplex && !oneIn(5);
            array.bytes = std::vector<char>(std::size_t(length) * (array.isComplex ? 2 : 1) * array.partSize());
            // The second input of a gain holds exponents, so it gets a range of its own, and its
            // outliers are four times rarer.
            const bool areExponents = fOperation.family == Family::gain && index == 2;
            for (std::size_t part = 0; part < array.parts(); ++part)
                drawValue(&array.bytes[part * array.partSize()], array.type,
                          oneIn(outlierOneIn) && (!areExponents || oneIn(4)), areExponents ? largestExponent : 5);
        }
        Array& first = aCall.in[0];
        // Equal byte counts alone aren't enough: four real parts and two complex elements can have
        // the same size. The types may still differ, for example in sign. The input then takes
        // over the output's bytes, because both stand for the same memory.
        aCall.isInPlace = first.bytes.size() == aCall.out.bytes.size() && first.partSize() == aCall.out.partSize() &&
                          first.isComplex == aCall.out.isComplex && oneIn(3);
        if (aCall.isInPlace) first.bytes = aCall.out.bytes;
    }

    /// An outlier is an end of the range, or any bits at all, also above the word.
    void drawValue(char* aThin, fxpDataTypeProp const& aType, bool aIsOutlier, int aLargest)
    {
        using Limits = std::numeric_limits<double>;
        const int small = between(isSigned(aType) ? -aLargest : 0, aLargest);
        fxpScalarOversized value = {};
        if (aIsOutlier && oneIn(2)) {
            std::generate_n(aThin, fxpDataTypeProp_GetSize(&aType), [&] { return char(oneIn(4) ? 0xFF : fRandom()); });
            return;
        }
        // The factor 0.75 makes fractions, for example 2.25 from 3, so that a cast to a type
        // without fraction bits has something to round.
        if (isFloating(aType))
            value.FltPt =
                aIsOutlier ? anyOf({-0.0, Limits::quiet_NaN(), Limits::infinity(), -Limits::infinity(), 1e-40, -1e30})
                           : small * 0.75;
        else if (aIsOutlier)
            (oneIn(2) ? fxp_FATPT_SetMin : fxp_FATPT_SetMax)(&value, &aType);
        else
            storeBits(value, aType, Uint128(Int128(small)));
        fhpReformatFat2Thin(aThin, &value, &aType);
    }

    const Operation fOperation;
    std::mt19937_64 fRandom{std::hash<std::string_view>()(fOperation.name)};
};

/// Writes down what it hears, and stops as the trial says.
struct Witness final : TestClient {
    // Both are kept as references: the trial and the output memory must outlive the client, and a
    // snapshot shows the memory as it is at that moment.
    Witness(Trial const& aTrial, std::vector<char> const& aMemory) : trial(aTrial), memory(aMemory) {}

    // The answer can change during a call: it is 0 until hear() has counted as many reports as the
    // trial's patience. Diagnostics don't count.
    int level() const { return trial.temper == Temper::returnsError && heard >= trial.patience ? 2 : 0; }
    int getDiagnosticSetting_Overflow() const override { return level(); }
    int getDiagnosticSetting_Saturation() const override { return level(); }
    void handleOverflowWrap() override { hear('w'); }
    void handleSaturationToMin() override { hear('s'); }
    void handleSaturationToMax() override { hear('S'); }
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        reports += 'd';
        if (level() == 0) tssvDiscardDiagnostic(aDiagnostic);
    }
    void hear(char aEvent)
    {
        reports += aEvent;
        // Only reports 1 to 3 and the multiples of 97 carry a hash of the memory and the text of
        // the log, which bounds the cost for arrays of a thousand elements.
        if (++heard < 4 || heard % 97 == 0)
            reports += std::to_string(std::hash<std::string_view>()({memory.data(), memory.size()})) + ' ' +
                       textOf(*getFxpLogs()) + '\n';
        if (trial.temper == Temper::holdsError && heard >= trial.patience) setHoldErrorFlag();
    }

    Trial const& trial;
    std::vector<char> const& memory;
    std::string reports;
    int heard = 0;
};

/// The output, and all else that can be seen of a call.
std::pair<std::vector<char>, std::string> outcomeOf(Trial const& aTrial, Layout aLayout)
{
    Placed out(aTrial.call.out, Layout::packed);
    out.array.loggingDataType = &aTrial.loggingType;
    fxpBlockProperties block;
    Witness* const client = new Witness(aTrial, out.bytes);
    block.setFxpClientProp(client);
    fxpLogStruct_Init(&block, aTrial.logs ? 1 : 2, false);
    if (aTrial.temper == Temper::holdsFromTheStart) client->setHoldErrorFlag();
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
        aTrial.call.run(aTrial.temper == Temper::absent ? nullptr : &block, out, aLayout));
    // The log is read through the client, so it is compared even when the call was given no block.
    return {out.bytes, client->reports + (diagnostic ? diagnostic->fText : "") + '\n' + textOf(*client->getFxpLogs())};
}

class ElementwiseRoads : public testing::TestWithParam<Operation> {};

TEST_P(ElementwiseRoads, LeaveTheSameMemoryReportsAndLog)
{
    RandomTrials trials(GetParam());
    for (int number = 0; number < (GetParam().inputs() > 1 ? 4000 : 1200); ++number) {
        const Trial trial = trials.next();
        const auto [memory, seen] = outcomeOf(trial, Layout::packed);
        const auto [generalMemory, generalSeen] = outcomeOf(trial, trial.generalLayout);
        ASSERT_EQ(seen, generalSeen) << "trial " << number << trial.call;
        // The comparison yields a position, so a failure shows the index of the first differing
        // byte instead of two whole buffers.
        ASSERT_EQ(std::size_t(std::ranges::mismatch(memory, generalMemory).in1 - memory.begin()), memory.size())
            << "trial " << number << trial.call;
    }
}

INSTANTIATE_TEST_SUITE_P(, ElementwiseRoads, testing::ValuesIn(kOperations), testing::PrintToStringParamName());

} // namespace
