/*
 * Converts each randomly drawn case twice with fxpConvert, once from contiguous input and once
 * through a table of pointers into the same bytes. Random feeds Case, whose constructor settles
 * the types, sizes, positions, input values and the report at which the client interrupts.
 * Case::run works on its own copy of the memory, with a new block and a NotingClient that records
 * each report beside the state of the log. The test then compares the two Outcome objects. A case
 * follows from its seed, so a printed seed is enough to draw it again.
 */
#include "client/testClient.h"
#include "mpr/exact/arithmetic.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <random>
#include <tuple>
#include <vector>

// An input that is a table of pointers is converted element by element. The same elements side by side must give the
// same memory, reports and log, whatever the types.

namespace {

class Random {
public:
    explicit Random(unsigned aSeed) : fEngine(aSeed) {}
    bool oneIn(int aCount) { return below(aCount) == 0; }
    int below(int aEnd) { return int(fEngine() % unsigned(aEnd)); }
    // Both ends are included. The count wraps to 0 when the range covers all 2^128 values; the
    // bits are then used as they are, since a remainder by 0 is undefined. From -2 to 5 the count
    // is 8, and bits of 19 give -2 + 3 = 1.
    Int128 between(Int128 aLow, Int128 aHigh)
    {
        const Uint128 bits = Uint128(fEngine()) << 64 | fEngine(), count = Uint128(aHigh) - Uint128(aLow) + 1;
        return Int128(Uint128(aLow) + (count == 0 ? bits : bits % count));
    }
    template <class Value> Value among(std::initializer_list<Value> aValues)
    {
        return aValues.begin()[below(int(aValues.size()))];
    }

private:
    std::mt19937_64 fEngine;
};

fxpDataTypeProp randomType(Random& aRandom)
{
    if (aRandom.oneIn(3))
        return aRandom.among({kBooleanType, kDoubleType, kDoubleType, kSingleType, kSingleType, kHalfType,
                              makeType(FXP_MODE_SCALED_DOUBLE, true, 16, -3, 1.5, 2.0)});
    const int length = 1 + aRandom.below(aRandom.among({8, 16, 32, 64, 128}));
    const double slope = aRandom.oneIn(4) ? aRandom.among({1.5, 1.25, 1.1}) : 1.0;
    const double bias = aRandom.oneIn(4) ? aRandom.among({1.0, -3.5, 0.1, 1000.0, -1e9}) : 0.0;
    return makeFixedPoint(!aRandom.oneIn(3), length, 3 - aRandom.below(length + 4), slope, bias);
}

/// The values of a type in ascending order, from one infinity to the other if it has them.
class Values {
public:
    // Floating types are counted through by bit pattern, since the patterns of non-negative IEEE
    // numbers ascend with their values. The type is kept by reference and has to outlive this
    // object.
    explicit Values(fxpDataTypeProp const& aType) : fType(aType)
    {
        constexpr Int128 kDoubles = 0x7FF0'0000'0000'0000, kSingles = 0x7F80'0000, kHalves = 0x7C00;
        last = isHalf(aType) ? kHalves : isSingleMode(aType) ? kSingles : kDoubles;
        first = -last;
        if (!holdsStoredInteger(aType)) return;
        first = mpr::minStored<Int128>(aType);
        last = mpr::maxStored<Int128>(aType);
        // The largest unsigned 128-bit integer turns negative as Int128, which would put last
        // below first.
        if (last < 0) last = ~(Int128{1} << 127); // that much is enough
    }
    /// A container is as long as the bits of all these.
    void write(Int128 aValue, char* aThin) const
    {
        Uint128 bits = Uint128(aValue);
        // Floating types store sign and magnitude, not two's complement. For a single, -1 becomes
        // 1 with bit 31 set, 0x80000001, the negative number closest to zero.
        if (!holdsStoredInteger(fType) && aValue < 0)
            bits = Uint128(-aValue) | Uint128{1} << (8 * fxpDataTypeProp_GetSize(&fType) - 1);
        std::memcpy(aThin, &bits, fxpDataTypeProp_GetSize(&fType));
    }
    Int128 first, last;

private:
    fxpDataTypeProp const& fType;
};

using Note = std::tuple<char, std::uint32_t, double, double>;

/// Notes what it hears, and how much had been logged then. It can stop the operation at one of the reports.
struct NotingClient final : TestClient {
    enum class Stop { never, byHolding, byDiagnostic };

    // Zeros and histogram counts add up to the number of values logged so far. A road that reports
    // a whole run before logging it would note other numbers here, even if its final log were the
    // same.
    void note(char aKind)
    {
        fxpLogStruct_tag const& log = *getFxpLogs();
        std::uint32_t logged = log.zeros;
        for (FxpHistogramBin const& bin : log.histogram) logged += bin.positive + bin.other;
        reports.push_back({aKind, logged, log.minimum, log.maximum});
        if (stop == Stop::byHolding && reports.size() == stopsAt) setHoldErrorFlag();
    }
    int level() const { return stop == Stop::byDiagnostic && reports.size() == stopsAt ? 2 : 0; }
    void handleOverflowWrap() override { note('w'); }
    void handleSaturationToMin() override { note('s'); }
    int getDiagnosticSetting_Overflow() const override { return level(); }
    int getDiagnosticSetting_Saturation() const override { return level(); }

    Stop stop = Stop::never;
    std::size_t stopsAt = 0;
    std::vector<Note> reports;
};

struct Case {
    // Members are initialised in the order of their declaration, so a seed yields the input,
    // output and logging type in that order. A draw added or moved anywhere changes the cases that
    // belong to the existing seeds.
    explicit Case(Random& aRandom)
        : inType(randomType(aRandom)), outType(randomType(aRandom)), loggingType(randomType(aRandom))
    {
        choices = {fxpModeRounding(aRandom.below(8)), fxpModeOverflow(aRandom.below(2)), 2};
        // This comes before the next condition because that one compares the container of the
        // final output type: a logging type of its own survives only if it is as large.
        if (aRandom.oneIn(10)) outType = inType;
        if (!aRandom.oneIn(3) || fxpDataTypeProp_GetSize(&loggingType) != fxpDataTypeProp_GetSize(&outType))
            loggingType = outType;
        count = std::size_t(aRandom.among({0, 1, 31, 1023, 1025, 5000}));
        isComplex = aRandom.oneIn(4);
        fxpArrayProp_Set_Scalar(&inArray, isComplex, &inType, &inType);
        fxpArrayProp_Set_Scalar(&outArray, isComplex, &loggingType, &outType);
        inArray.numElements = outArray.numElements = count;
        const std::size_t parts = count * (isComplex ? 2 : 1);
        const std::size_t inBytes = parts * inArray.elementSize, outBytes = parts * outArray.elementSize;

        // One after the other, at any address, or within each other.
        inStart = std::size_t(aRandom.below(3));
        // A third of the cases start both arrays together, a sixth lie 0 to 39 bytes apart and the
        // rest inBytes. After the swap that last distance still gives an overlap if the output is
        // longer: 31 one-byte inputs then start 31 bytes above an output of 62 bytes.
        outStart = inStart + (aRandom.oneIn(3) ? 0 : aRandom.oneIn(4) ? std::size_t(aRandom.below(40)) : inBytes);
        if (aRandom.oneIn(2)) std::swap(inStart, outStart);
        memory.resize(std::max(inStart + inBytes, outStart + outBytes));
        for (char& byte : memory) byte = char(aRandom.below(256));
        fill(aRandom, parts);

        hasClient = !aRandom.oneIn(4);
        log = aRandom.among({1, 1, 3});
        stop =
            aRandom.among({NotingClient::Stop::never, NotingClient::Stop::byHolding, NotingClient::Stop::byDiagnostic});
        stopsAt = std::size_t(1 + aRandom.below(aRandom.among({3, 300})));
    }

    /// The first value from which on the output saturates at its top, or from which on it no longer does at its bottom.
    Int128 border(Values const& aValues, bool aIsTop) const
    {
        // The client tells a saturated result from an exact one, as the highest output value can
        // also be reached without a report. Overflow saturates here whatever the case uses,
        // because wrapped results would not ascend with the input, and the search relies on that
        // order.
        fxpBlockProperties block;
        NotingClient* const client = new NotingClient;
        block.setFxpClientProp(client);
        FxpConvertKernel kernel;
        fxpSelectConvertKernel(kernel, &block, &inType, &outType, int(choices.rounding), FXP_OVERFLOW_SATURATE);
        fxpScalarOversized top;
        fxp_FATPT_SetMax(&top, &outType);
        const auto isAbove = [&](Int128 aValue) {
            char thin[16];
            aValues.write(aValue, thin);
            fxpScalarOversized value;
            fhpReformatThin2Fat(&value, &inType, thin);
            client->reports.clear();
            kernel(value, &value);
            const bool isAtTop = loadBits(value) == loadBits(top);
            return aIsTop ? isAtTop && !client->reports.empty() : isAtTop || client->reports.empty();
        };
        Int128 low = aValues.first, end = aValues.last;
        while (low < end) {
            // The distance is unsigned since it can exceed the greatest Int128, as from -2^127 to
            // 2^127 - 1. If no value meets the condition, the search ends at the last one.
            const Int128 middle = low + Int128((Uint128(end) - Uint128(low)) / 2);
            isAbove(middle) ? end = middle : low = middle + 1;
        }
        return low;
    }

    void fill(Random& aRandom, std::size_t aParts)
    {
        // Draws mostly input values that the output can hold, and others once in 3 to once in
        // 1000000 elements, so that both dense and rare overflows occur. Where the two borders
        // meet, max keeps one value in the range.
        const Values values(inType);
        Int128 first = values.first, last = values.last;
        if (holdsStoredInteger(outType) && !isBoolean(outType)) {
            first = border(values, false);
            last = std::max(border(values, true) - 1, first);
        }
        const int outside = aRandom.among({3, 100, 3000, 1'000'000});
        const std::size_t size = inArray.elementSize;
        for (std::size_t index = 0; index < aParts; ++index) {
            Int128 value = aRandom.between(first, last);
            if (aRandom.oneIn(4)) { // many rounding modes care for the middle only
                const int zeros = 1 + aRandom.below(60);
                // Replaces the low bits with a one followed by zeros: 45 with zeros = 3 becomes 40
                // + 4 = 44, which is 5.5 in units of 8 and so a tie when three bits are dropped.
                value = std::clamp((value >> zeros << zeros) + (Int128{1} << (zeros - 1)), first, last);
            }
            if (aRandom.oneIn(10)) value = aRandom.among({first, last});
            if (aRandom.oneIn(outside))
                value = aRandom.among({aRandom.between(values.first, values.last), values.first, values.last,
                                       first - (first > values.first), last + (last < values.last)});
            char* const thin = memory.data() + inStart + index * size;
            values.write(value, thin);
            if (!holdsStoredInteger(inType) && holdsStoredInteger(outType) && aRandom.oneIn(3)) {
                // Puts the input on a multiple of half an output step, up to 20 steps from the
                // bias. At 3.5 it lies midway between two output values.
                const double halves = double(aRandom.between(-40, 40)) / 2;
                writeFloat(halves * totalSlope(outType) + outType.bias, thin);
            }
            if (aRandom.oneIn(50)) { // a zero below zero, or the smallest integer
                std::memset(thin, 0, size);
                thin[size - 1] = char(0x80);
            }
            // Two bytes are needed because the exponent of a single or double reaches into the
            // second one. For one-byte elements both indices are the same.
            if (aRandom.oneIn(outside)) // a NaN, or bits above the word
                thin[size - 1] = thin[size - 1 - (size > 1)] = char(0xFF);
        }
    }
    void writeFloat(double aValue, char* aThin) const
    {
        fxpScalarOversized value = {};
        value.FltPt = aValue;
        fhpReformatFat2Thin(aThin, &value, &inType);
    }

    struct Outcome {
        std::vector<char> memory;
        std::vector<Note> reports;
        bool hasDiagnostic;
        std::tuple<double, double, int, std::uint32_t, std::uint32_t, std::uint32_t> log;
        std::vector<std::tuple<int, std::uint32_t, std::uint32_t>> histogram;
        bool operator==(Outcome const&) const = default;
    };

    Outcome run(bool aIsScattered) const
    {
        fxpBlockProperties block;
        NotingClient* const client = new NotingClient;
        client->fLogSetting = log;
        client->stop = stop;
        client->stopsAt = stopsAt;
        block.setFxpClientProp(client);
        fxpLogStruct_Init(&block, 0, false);

        Outcome outcome;
        outcome.memory = memory;
        char const* const in = outcome.memory.data() + inStart;
        std::vector<char const*> table;
        fxpArrayProp_tag array = inArray;
        array.isDiscontiguous = aIsScattered;
        // The table points into the buffer that the output is written to, so an overlap acts on
        // both roads alike. A complex number has one pointer for its two parts.
        for (std::size_t index = 0; index < count; ++index)
            table.push_back(in + index * inArray.elementSize * (isComplex ? 2 : 1));
        const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
            fxpConvert(hasClient ? &block : nullptr, outcome.memory.data() + outStart, &outArray,
                       aIsScattered ? static_cast<void const*>(table.data()) : in, &array, &choices));

        fxpLogStruct_tag const& logged = *client->getFxpLogs();
        outcome.reports = client->reports;
        outcome.hasDiagnostic = diagnostic != nullptr;
        outcome.log = {logged.minimum, logged.maximum,     logged.alwaysInteger,
                       logged.zeros,   logged.saturations, logged.overflows};
        for (FxpHistogramBin const& bin : logged.histogram)
            outcome.histogram.emplace_back(bin.exponent, bin.positive, bin.other);
        return outcome;
    }

    fxpDataTypeProp inType, outType, loggingType;
    fxpOperationChoices choices;
    std::size_t count;
    bool isComplex;
    fxpArrayProp_tag inArray, outArray;
    std::size_t inStart, outStart;
    std::vector<char> memory;
    bool hasClient; ///< without one some casts take another way
    int log;
    NotingClient::Stop stop;
    std::size_t stopsAt;
};

// `--gtest_random_seed=1` and so on try other ones.
TEST(PlainRuns, DoWhatTheirElementsWouldDoOneByOne)
{
    // Each value of the flag gets a thousand seeds of its own: 1 covers 1000 to 1999. A failure
    // does not end the loop.
    const unsigned first = unsigned(GTEST_FLAG_GET(random_seed)) * 1000;
    for (unsigned seed = first; seed < first + 1000; ++seed) {
        Random random(seed);
        const Case row(random);
        const Case::Outcome runs = row.run(false), elements = row.run(true);
        if (runs == elements) continue;
        const auto byte = std::mismatch(runs.memory.begin(), runs.memory.end(), elements.memory.begin()).first;
        ADD_FAILURE() << "seed " << seed << ": " << row.count << (row.isComplex ? " complex " : " ")
                      << textOf(row.inType) << " into " << textOf(row.outType) << ", rounding " << row.choices.rounding
                      << ", overflow " << row.choices.overflow << ", stop " << int(row.stop) << ", in at "
                      << row.inStart << ", out at " << row.outStart << ", first other byte at "
                      << byte - runs.memory.begin() << ", same reports " << (runs.reports == elements.reports)
                      << ", log " << (runs.log == elements.log) << ", histogram "
                      << (runs.histogram == elements.histogram);
    }
}

} // namespace
