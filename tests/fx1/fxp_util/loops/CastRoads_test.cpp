#include "client/blockClient.h"
#include "client/testClient.h"
#include "fx1/fxp_util/byteArrays.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "mpr/exact/arithmetic.h"
#include "mpr/exact/plainValue.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/arrays/fxpConvert.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <random>
#include <tuple>
#include <utility>
#include <vector>

// An input that is a table of pointers is converted element by element. The same elements side by side must give the
// same memory, reports and log, whatever the types.

namespace {

class Random {
public:
    explicit Random(unsigned aSeed) : fEngine(aSeed) {}
    bool oneIn(int aCount) { return below(aCount) == 0; }
    int below(int aEnd) { return int(fEngine() % unsigned(aEnd)); }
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
    const int length = aRandom.oneIn(3) ? aRandom.among({8, 16, 24, 25, 31, 32, 33, 51, 52, 53, 54, 62, 63, 64})
                                        : 1 + aRandom.below(aRandom.among({8, 16, 32, 64, 128}));
    const double slope = aRandom.oneIn(3) ? aRandom.among({1.5, 1.25, 1.1}) : 1.0;
    const double bias = aRandom.oneIn(4) ? aRandom.among({1.0, -3.5, 0.1, 1000.0, -1e9}) : 0.0;
    return makeFixedPoint(!aRandom.oneIn(3), length, 3 - aRandom.below(length + 4), slope, bias);
}

/// The values of a type in ascending order, from one infinity to the other if it has them.
class Values {
public:
    explicit Values(fxpDataTypeProp const& aType) : fType(aType)
    {
        constexpr Int128 kDoubles = 0x7FF0'0000'0000'0000, kSingles = 0x7F80'0000, kHalves = 0x7C00;
        last = isHalf(aType) ? kHalves : isSingleMode(aType) ? kSingles : kDoubles;
        first = -last;
        if (!holdsStoredInteger(aType)) return;
        first = mpr::minStored<Int128>(aType);
        last = mpr::maxStored<Int128>(aType);
        if (last < 0) last = ~(Int128{1} << 127); // an unsigned word of 128 bits is tested up to 2^127
    }
    /// Writes the value of a rank between `first` and `last` into a container.
    void write(Int128 aValue, char* aThin) const
    {
        Uint128 bits = Uint128(aValue);
        if (!holdsStoredInteger(fType) && aValue < 0)
            bits = Uint128(-aValue) | Uint128{1} << (8 * fxpDataTypeProp_GetSize(&fType) - 1);
        std::memcpy(aThin, &bits, fxpDataTypeProp_GetSize(&fType));
    }
    Int128 first, last;

private:
    fxpDataTypeProp const& fType;
};

/// What a cast depends on besides its types: the choices, the client and the switches.
struct Circumstances {
    static constexpr int kAspects = 12, kHost = 5, kNoHardware = 6;

    void change(Random& aRandom, int aAspect)
    {
        switch (aAspect) {
        case 0: choices.rounding = fxpModeRounding(aRandom.below(8)); break;
        case 1: choices.overflow = fxpModeOverflow(aRandom.below(2)); break;
        case 2: hasClient = !aRandom.oneIn(4); break;
        case 3: hardware = aRandom.below(kNoHardware + 1); break;
        case 4: longestWord = aRandom.among({128U, 128U, 32U, 16U}); break;
        case 5: method = aRandom.among({0, 0, 1, 2, 2}); break;
        case 6: multiplies = aRandom.oneIn(2); break;
        case 7: hearsOfConstants = aRandom.oneIn(4); break;
        case 8: slopeSearch = aRandom.among({0, 1, 2, 18}), scannedBits = 8; break;
        case 9: slopeSearch = aRandom.among({2, 18}), scannedBits = aRandom.among({0, 8}); break;
        case 10: strictSingle = aRandom.below(2); break;
        default: strictHalf = aRandom.below(2);
        }
    }

    fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    bool hasClient = true, multiplies = false, hearsOfConstants = false;
    unsigned int longestWord = 128;
    int hardware = 0, method = 0, slopeSearch = 0, scannedBits = 8, strictSingle = 0, strictHalf = 0;
};

using Note = std::tuple<char, std::uint32_t, double, double>;

/// Notes what it hears, and how much had been logged then. It can stop the operation at one of the reports, and lets
/// failed checks pass.
struct NotingClient final : TestClient {
    enum class Stop { never, byHolding, byDiagnostic, byThrowing };
    struct Thrown {};

    explicit NotingClient(Circumstances const& aCircumstances = {}) : circumstances(aCircumstances)
    {
        static const fxpProdHardware targets[] = {{},
                                                  {HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO},
                                                  {HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_FLOOR},
                                                  {HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO},
                                                  {HW_MICROPROCESSOR, 8, 16, 16, 32, HW_ROUND_ZERO},
                                                  fxpProdHardware::getCalvaneHost()};
        if (circumstances.hardware != Circumstances::kNoHardware)
            setProductionHardware(targets[circumstances.hardware]);
        setMaxSupportedWordLength(circumstances.longestWord);
        table.overflow = table.precisionLoss = circumstances.hearsOfConstants;
    }
    fxpProdHardware const* getProductionHardware() const override
    {
        return circumstances.hardware == Circumstances::kNoHardware ? nullptr : TestClient::getProductionHardware();
    }
    bool getUseFloatMulNetSlope() const override { return circumstances.multiplies; }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override
    {
        return FxpUseDivisionForNetSlopeComputation(circumstances.method);
    }
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return &access; }

    void note(char aKind) const
    {
        auto& self = const_cast<NotingClient&>(*this);
        fxpLogStruct_tag const& log = *self.getFxpLogs();
        std::uint32_t logged = log.zeros;
        for (FxpHistogramBin const& bin : log.histogram) logged += bin.positive + bin.other;
        self.reports.push_back({aKind, logged, log.minimum, log.maximum});
        if (stop == Stop::byHolding && reports.size() == stopsAt) self.setHoldErrorFlag();
        if (stop == Stop::byThrowing && reports.size() == stopsAt) throw Thrown();
    }
    int hear(char aKind) const
    {
        note(aKind);
        return stop == Stop::byDiagnostic && reports.size() >= stopsAt ? 2 : 0;
    }
    int getDiagnosticSetting_Overflow() const override { return hear('w'); }
    int getDiagnosticSetting_Saturation() const override { return hear('s'); }
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const&) override
    {
        if (stop != Stop::byDiagnostic || reports.size() < stopsAt) tssvDiscardDiagnostic(aDiagnostic);
        ++messages;
    }

    const Circumstances circumstances;
    ConstantLevels table;
    mutable _tsDataTypeAccess_tag access{&table};
    Stop stop = Stop::never;
    std::size_t stopsAt = 0;
    std::vector<Note> reports;
    int messages = 0;
};

struct Case {
    explicit Case(Random& aRandom)
        : inType(randomType(aRandom)), outType(randomType(aRandom)), loggingType(randomType(aRandom))
    {
        for (int aspect = 0; aspect < Circumstances::kAspects; ++aspect) circumstances.change(aRandom, aspect);
        if (aRandom.oneIn(10)) outType = inType;
        if (!aRandom.oneIn(3) || fxpDataTypeProp_GetSize(&loggingType) != fxpDataTypeProp_GetSize(&outType))
            loggingType = outType;
        if (isFixedPoint(outType) && aRandom.oneIn(8))
            loggingType = makeFixedPoint(aRandom.oneIn(2), outType.wordLength, aRandom.among({-950, -3, 0, 899}));

        fxpArrayProp_Set_Scalar(&inArray, aRandom.oneIn(4), &inType, &inType);
        fxpArrayProp_Set_Scalar(&outArray, (inArray.isComplex != 0) != aRandom.oneIn(8), &loggingType, &outType);
        outArray.numElements = aRandom.oneIn(3) ? aRandom.among({255, 257, 512, 513, 1023, 1025, 2500})
                                                : aRandom.among({0, 1, 4, 5, 8, 9, 12, 23, 24, 64, 65, 128, 129});
        inArray.numElements = aRandom.oneIn(6) ? 1 : outArray.numElements;
        if (aRandom.oneIn(20)) inArray.numElements = aRandom.among({0, 15, 300});
        if (aRandom.oneIn(20)) (aRandom.oneIn(2) ? inArray : outArray).elementSize += 2;
        const std::size_t inBytes = inArray.numElements * bytesPerElement(inArray);
        const std::size_t outBytes = outArray.numElements * bytesPerElement(outArray);

        // One after the other, at any address, or within each other.
        const bool isOutFirst = aRandom.oneIn(2);
        const std::size_t distance = aRandom.oneIn(4)   ? 0
                                     : aRandom.oneIn(6) ? std::size_t(aRandom.below(40))
                                     : isOutFirst       ? outBytes
                                                        : inBytes;
        inStart = outStart = std::size_t(aRandom.below(3));
        (isOutFirst ? inStart : outStart) += distance;
        memory.resize(std::max(inStart + inBytes, outStart + outBytes));
        for (char& byte : memory) byte = char(aRandom.below(256));
        fill(aRandom, inBytes / inArray.elementSize);

        log = aRandom.among({1, 3});
        logsAtDataManager = aRandom.oneIn(5);
        stop = NotingClient::Stop(aRandom.below(4));
        stopsAt = std::size_t(1 + aRandom.below(aRandom.among({3, 300})));
    }

    /// The first value from which on the output saturates at its top, or from which on it no longer does at its bottom.
    Int128 border(Values const& aValues, bool aIsTop) const
    {
        fxpBlockProperties block;
        NotingClient* const client = new NotingClient;
        block.setFxpClientProp(client);
        FxpConvertKernel kernel;
        fxpSelectConvertKernel(kernel, &block, &inType, &outType, int(circumstances.choices.rounding),
                               FXP_OVERFLOW_SATURATE);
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
            const Int128 middle = low + Int128((Uint128(end) - Uint128(low)) / 2);
            isAbove(middle) ? end = middle : low = middle + 1;
        }
        return low;
    }

    void fill(Random& aRandom, std::size_t aParts)
    {
        const Values values(inType);
        Int128 first = values.first, last = values.last;
        if (holdsStoredInteger(outType) && !isBoolean(outType)) {
            first = border(values, false);
            last = std::max(border(values, true) - 1, first);
        }
        const int outside = aRandom.among({3, 100, 3000, 1'000'000});
        const std::size_t size = fxpDataTypeProp_GetSize(&inType);
        for (std::size_t index = 0; index < aParts; ++index) {
            Int128 value = aRandom.between(first, last);
            if (aRandom.oneIn(4)) { // ties, on which the nearest modes differ
                const int zeros = 1 + aRandom.below(60);
                value = std::clamp((value >> zeros << zeros) + (Int128{1} << (zeros - 1)), first, last);
            }
            if (aRandom.oneIn(10)) value = aRandom.among({first, last});
            if (aRandom.oneIn(outside))
                value = aRandom.among({aRandom.between(values.first, values.last), values.first, values.last,
                                       first - (first > values.first), last + (last < values.last)});
            char* const thin = memory.data() + inStart + index * inArray.elementSize;
            values.write(value, thin);
            if (!holdsStoredInteger(inType) && holdsStoredInteger(outType) && aRandom.oneIn(3)) {
                const double halves = double(aRandom.between(-40, 40)) / 2;
                writeFloat(halves * totalSlope(outType) + outType.bias, thin);
            }
            if (aRandom.oneIn(50)) { // -0, or the smallest integer
                std::memset(thin, 0, size);
                thin[size - 1] = char(0x80);
            }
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
        int messages;
        bool hasDiagnostic = false, hasThrown = false;
        std::vector<double> managed; ///< what the data manager got
        std::tuple<double, double, int, std::uint32_t, std::uint32_t, std::uint32_t> log;
        std::vector<std::tuple<int, std::uint32_t, std::uint32_t>> histogram;
        bool operator==(Outcome const&) const = default;
    };

    Outcome run(bool aIsScattered) const
    {
        const TsScopedValue search(*TSFEAT_BetterSlopeQuantization, circumstances.slopeSearch),
            scanned(*TSFEAT_SlopeQuantization_NumBitsPerfect, circumstances.scannedBits),
            strictSingle(*TSFEAT_StrictSingleMath, circumstances.strictSingle),
            strictHalf(*TSFEAT_FxpUseStrictHalf, circumstances.strictHalf),
            managed(*TSFEAT_DataManagerInstrumentation, logsAtDataManager);
        fxpBlockProperties block;
        NotingClient* const client = new NotingClient(circumstances);
        client->fLogSetting = log;
        client->stop = stop;
        client->stopsAt = stopsAt;
        block.setFxpClientProp(client);
        fxpLogStruct_Init(&block, 0, true);

        Outcome outcome;
        outcome.memory = memory;
        char const* const in = outcome.memory.data() + inStart;
        std::vector<char const*> table;
        fxpArrayProp_tag array = inArray;
        array.isDiscontiguous = aIsScattered;
        for (std::size_t index = 0; index < inArray.numElements; ++index)
            table.push_back(in + index * bytesPerElement(inArray));
        try {
            const std::unique_ptr<tssvDiagnosticImpl> diagnostic(
                fxpConvert(circumstances.hasClient ? &block : nullptr, outcome.memory.data() + outStart, &outArray,
                           aIsScattered ? static_cast<void const*>(table.data()) : in, &array, &circumstances.choices));
            outcome.hasDiagnostic = diagnostic != nullptr;
        } catch (NotingClient::Thrown) {
            outcome.hasThrown = true;
        }

        fxpLogStruct_tag const& logged = *client->getFxpLogs();
        outcome.reports = client->reports;
        outcome.messages = client->messages;
        auto& manager = IRInstrumentation::DataManager::getInstance();
        if (logsAtDataManager)
            outcome.managed = manager.entry(manager.getLoggingIDGivenKey(logged.dataManagerId)).values;
        for (double& value : outcome.managed) value = std::isnan(value) ? 0.125 : value; // so that it equals itself
        manager.reset();
        outcome.log = {logged.minimum, logged.maximum,     logged.alwaysInteger,
                       logged.zeros,   logged.saturations, logged.overflows};
        for (FxpHistogramBin const& bin : logged.histogram)
            outcome.histogram.emplace_back(bin.exponent, bin.positive, bin.other);
        return outcome;
    }

    fxpDataTypeProp inType, outType, loggingType;
    Circumstances circumstances;
    fxpArrayProp_tag inArray, outArray;
    std::size_t inStart, outStart;
    std::vector<char> memory;
    int log;
    bool logsAtDataManager;
    NotingClient::Stop stop;
    std::size_t stopsAt;
};

testing::AssertionResult roadsAgree(Case const& aRow)
{
    const Case::Outcome fast = aRow.run(false), elements = aRow.run(true);
    if (fast == elements) return testing::AssertionSuccess();
    const auto byte = std::mismatch(fast.memory.begin(), fast.memory.end(), elements.memory.begin()).first;
    const auto describe = [](fxpArrayProp_tag const& aArray) {
        return std::to_string(aArray.numElements) + (aArray.isComplex != 0 ? " complex " : " ") +
               textOf(*aArray.dataType);
    };
    return testing::AssertionFailure() << describe(aRow.inArray) << " at " << aRow.inStart << " into "
                                       << describe(aRow.outArray) << " at " << aRow.outStart << ", rounding "
                                       << aRow.circumstances.choices.rounding << ", overflow "
                                       << aRow.circumstances.choices.overflow << ", stop " << int(aRow.stop)
                                       << ", first other byte at " << byte - fast.memory.begin() << ", same reports "
                                       << (fast.reports == elements.reports) << ", log " << (fast.log == elements.log)
                                       << ", histogram " << (fast.histogram == elements.histogram);
}

// `--gtest_random_seed=1` and so on try other ones.
unsigned firstSeed() { return unsigned(GTEST_FLAG_GET(random_seed)) * 10'000; }

TEST(CastRoads, DoWhatTheirElementsWouldDoOneByOne)
{
    for (unsigned seed = firstSeed(); seed < firstSeed() + 4000; ++seed) {
        Random random(seed);
        EXPECT_TRUE(roadsAgree(Case(random))) << "seed " << seed;
    }
}

// A thread remembers its roads. The same call again must not find those of other circumstances.
TEST(CastRoads, FollowEachChangeOfChoicesClientAndSwitches)
{
    for (unsigned seed = firstSeed(), rows = 0; rows < 700; ++seed) {
        Random random(seed);
        Case row(random);
        const bool isPlanned = !sameSlopeAndBias(row.inType, row.outType) || isFloating(row.inType);
        if (!isPlanned || row.outArray.numElements < 8 || row.outArray.numElements > 129) continue;
        ++rows;
        for (int change = 0; change < 3 * Circumstances::kAspects; ++change) {
            row.circumstances.change(random, change / 3);
            ASSERT_TRUE(roadsAgree(row)) << "seed " << seed << ", change " << change;
        }
    }
}

// Random types seldom show whether a cast divides.
TEST(CastRoads, DivideOnceTheClientAllowsIt)
{
    const fxpDataTypeProp inType = makeFixedPoint(true, 8), outType = makeFixedPoint(true, 8, 0, 1.5);
    const fxpOperationChoices choices = {FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, 2};
    const TsScopedValue noSearch(*TSFEAT_BetterSlopeQuantization, 0);
    const ByteInput in(inType, {2}, {3, 120});
    constexpr int kHost = Circumstances::kHost, kNoHardware = Circumstances::kNoHardware;
    for (const auto& [hardware, method] : {std::pair(kHost, 0), {kNoHardware, 2}, {kHost, 2}, {kHost, 0}}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new NotingClient({.hardware = hardware, .method = method}));
        ByteOutput out(outType, {0, 0});
        fxpConvert(&block, out.data(), &out.array, in.data(), &in.array, &choices);
        // The factor 85/128 is a little less than 2/3.
        const bool divides = hardware == kHost && method == 2;
        EXPECT_EQ(out.parts(), (divides ? Bytes{2, 80} : Bytes{1, 79})) << hardware << ", method " << method;
    }
}

} // namespace
