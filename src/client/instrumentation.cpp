/*
 * Records the values that a block computes: their bounds, a histogram by powers of two, the number
 * of zeros and whether they were integers. Values go either to the data manager or to the block's
 * own log. For the log, logLocally takes them one at a time, a tally handles longer runs of
 * binary-point integers, and very long vectors are split among threads whose partial logs are
 * merged. fxpLogStruct_Init resets the log and sets the mode, which the functions that take raw
 * values check before they convert anything.
 */
#include <ktvarnex/client/instrumentation.h>

#include "client/clientQueries.h"
#include "client/logIntegers.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"
#include "util/forEachCpu.h"
#include "util/parallelFor.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/BlockClientProperties.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <mutex>
#include <thread>

using IRInstrumentation::DataManager;

namespace {

/// How a value's histogram bin is found. The parallel pass uses the exponent of `frexp`, which is one higher; readers
/// of saved logs may rely on that.
enum class BinRule { floorLog2, frexpExponent };

bool isIntegerScaled(fxpDataTypeProp const* aType)
{
    return aType != nullptr && isFixedPoint(*aType) && hasNoScaling(*aType);
}

void addCapped(std::uint32_t& aCount, std::uint32_t aMore)
{
    // The sum is formed in 64 bits, because a 32-bit sum could wrap to a small number before the
    // cap is applied.
    aCount = std::uint32_t(std::min<std::uint64_t>(std::uint64_t{aCount} + aMore, kMostCount));
}

// Finds the bin of an exponent or inserts an empty one in its place, which keeps the bins sorted
// and free of duplicates. The next insertion may invalidate the returned reference.
FxpHistogramBin& binOf(fxpLogStruct_tag& aLog, int aExponent)
{
    // The upper bins are usually contiguous, so first try to index backwards from the last bin.
    if (std::vector<FxpHistogramBin>& bins = aLog.histogram; !bins.empty()) {
        // With bins 3, 4, 5, exponent 4 gives 3 - 1 - 1 = 1. Exponent 6 gives 3, past the end, and
        // exponent 0 wraps round to a huge number, so the one comparison below rejects both.
        const std::size_t guess = bins.size() - 1 - std::size_t(std::int64_t{bins.back().exponent} - aExponent);
        if (guess < bins.size() && bins[guess].exponent == aExponent) return bins[guess];
    }
    // Reached when the bins have a gap or the exponent is new. The search also yields the place
    // where a new bin belongs.
    const auto bin = std::lower_bound(aLog.histogram.begin(), aLog.histogram.end(), aExponent,
                                      [](FxpHistogramBin const& aBin, int aWanted) { return aBin.exponent < aWanted; });
    if (bin != aLog.histogram.end() && bin->exponent == aExponent) return *bin;
    return *aLog.histogram.insert(bin, {aExponent});
}

void logMagnitude(fxpLogStruct_tag& aLog, double aValue, BinRule aRule)
{
    // Negative zero compares equal and is counted here too.
    if (aValue == 0.0) return addCapped(aLog.zeros, 1);
    // Under frexpExponent a NaN goes on instead and is counted in bin 0.
    if (std::isnan(aValue) && aRule == BinRule::floorLog2) return;

    // The value 8 goes into bin 3 under floorLog2 and into bin 4 under frexpExponent. Infinities
    // go into bin 0 under both rules, as they have no usable exponent.
    const int exponent = std::isfinite(aValue) ? std::ilogb(aValue) + (aRule == BinRule::frexpExponent) : 0;
    FxpHistogramBin& bin = binOf(aLog, exponent);
    addCapped(bin.positive, aValue > 0.0); // without a branch: signs are hard to predict
    // Written as a negation so that a NaN that gets here is counted; a test for less than zero
    // would miss it.
    addCapped(bin.other, !(aValue > 0.0));
}

// A type without scaling sets the state to 1 whatever was logged before. For other types, the
// first value with a fraction, or a NaN, sets it to 0, and later values can't raise it again.
void logIntegrality(fxpLogStruct_tag& aLog, fxpDataTypeProp const* aType, double aValue)
{
    if (isIntegerScaled(aType))
        aLog.alwaysInteger = 1;
    else if (aLog.alwaysInteger != 0)
        aLog.alwaysInteger = aValue == std::floor(aValue);
}

void logLocally(fxpLogStruct_tag& aLog, fxpDataTypeProp const* aType, double const* aValues, std::size_t aCount,
                BinRule aRule = BinRule::floorLog2)
{
    for (std::size_t index = 0; index < aCount; ++index) {
        const double value = aValues[index];
        // Both comparisons are false for NaN, so a NaN leaves the bounds alone.
        if (aLog.minimum > value) aLog.minimum = value;
        if (aLog.maximum < value) aLog.maximum = value;
        logIntegrality(aLog, aType, value);
        logMagnitude(aLog, value, aRule);
    }
}

void merge(fxpLogStruct_tag& aLog, fxpLogStruct_tag const& aOther)
{
    aLog.minimum = std::fmin(aLog.minimum, aOther.minimum);
    aLog.maximum = std::fmax(aLog.maximum, aOther.maximum);
    for (FxpHistogramBin const& other : aOther.histogram) {
        FxpHistogramBin& bin = binOf(aLog, other.exponent);
        addCapped(bin.positive, other.positive);
        addCapped(bin.other, other.other);
    }
    addCapped(aLog.zeros, aOther.zeros);
    // A 0 on either side wins, since one value with a fraction is enough.
    aLog.alwaysInteger = std::min(aLog.alwaysInteger, aOther.alwaysInteger);
    aLog.overflows += aOther.overflows;
    aLog.saturations += aOther.saturations;
    aLog.divisionsByZero += aOther.divisionsByZero;
}

/// Hands the values to the data manager. Returns false if the log must take them instead.
bool logAtDataManager(fxpLogStruct_tag const& aLog, double const* aValues, std::size_t aCount)
{
    if (!belongsToDataManager(aLog)) return false;

    DataManager& manager = DataManager::getInstance();
    const int loggingId = manager.getLoggingIDGivenKey(aLog.dataManagerId);
    // Without a valid ID the values are dropped: true tells the caller not to put them into the
    // local log.
    if (loggingId < 0) return true;
    // The count is handed over as an int, so a long run goes out in pieces of at most kMostCount.
    for (std::size_t done = 0; done < aCount; done += kMostCount)
        manager.observerLog(loggingId, aValues + done, int(std::min<std::size_t>(aCount - done, kMostCount)));
    manager.setLoggingEntry(static_cast<unsigned long>(loggingId));
    return true;
}

/// Converts and logs values in batches. `aValueAt(index)` returns a real-world value.
template <class ValueAt>
void logEach(fxpLogStruct_tag& aLog, fxpDataTypeProp const& aType, std::size_t aCount, ValueAt const& aValueAt)
{
    constexpr std::size_t kBatch = 256;
    double values[kBatch];
    std::size_t start = 0;
    do { // runs once for no values too: an empty batch marks the data manager's entry as logged
        // For example, 600 values go out as batches of 256, 256 and 88.
        const std::size_t count = std::min(aCount - start, kBatch);
        for (std::size_t index = 0; index < count; ++index) values[index] = aValueAt(start + index);
        if (!logAtDataManager(aLog, values, count)) logLocally(aLog, &aType, values, count);
        start += count;
    } while (start < aCount);
}

/// A summary of many stored integers. For a binary-point type they need no conversion to double, because the bit length
/// of an integer's magnitude determines its histogram bin.
struct IntegerTally {
    /// Neighbouring values often fall into the same bin. Several tables keep each increment from waiting for the
    /// previous one.
    static constexpr std::size_t kTables = 4;
    // The value -5 has bit length 3 and is counted at 2 * 3 + 1 = 7; zero is counted at 0.
    std::uint32_t counts[kTables][128] = {}; ///< indexed by twice the bit length, plus 1 if negative
    std::int64_t minimum = 0, maximum = 0;
    // Its lowest set bit shows the largest power of two that divides all the integers.
    std::uint64_t bits = 0; ///< the OR of all integers

    std::uint32_t countOf(int aLength, bool aIsNegative) const
    {
        std::uint32_t count = 0;
        for (auto const& table : counts) count += table[2 * aLength + aIsNegative];
        return count;
    }
};

/// An integer of up to 24 bits converts exactly to single, and reading the single's exponent vectorises.
int magnitudeLength(std::int32_t aValue)
{
    // For 5, which is 1.25 * 2^2, the exponent field is 129, and 129 - 126 = 3 bits. The mask
    // drops the sign, so -5 gives 3 as well. Zero has field 0, and the maximum lifts the resulting
    // -126 to 0.
    return std::max(int(std::bit_cast<std::uint32_t>(float(aValue)) >> 23 & 0xFF) - 126, 0);
}
// suitsTally limits the word length to a double's mantissa, so the most negative 64-bit integer,
// which has no absolute value, can't occur.
int magnitudeLength(std::int64_t aValue) { return int(std::bit_width(std::uint64_t(std::abs(aValue)))); }

/// Reads integers of the type from containers of `Word`, and computes with them as `Value`.
template <class Word, class Value>
KTVARNEX_FOR_EACH_CPU void tallyIntegers(IntegerTally& aTally, fxpDataTypeProp const& aType, char const* aWords,
                                         std::size_t aCount)
{
    // For a signed 8-bit type the mask is 255 and the sign bit 128. An unsigned type gets sign 0,
    // which turns the sign extension below into a no-op.
    const Value mask = Value(lowBits(storedLength(aType))), sign = isSigned(aType) ? mask / 2 + 1 : 0;
    // Each bound starts at or beyond the far end of the type's range, so that the values
    // themselves determine it.
    Value minimum = mask, maximum = -sign, bits = 0;
    constexpr std::size_t kTogether = 512, kTables = IntegerTally::kTables;
    std::uint8_t bins[kTogether];
    // Works in blocks so that the first loop writes just to a small array and can vectorise.
    // Counting, whose table index depends on the data, stays in a loop of its own.
    for (std::size_t start = 0; start < aCount; start += kTogether) {
        const std::size_t count = std::min(aCount - start, kTogether);
        for (std::size_t index = 0; index < count; ++index) {
            Word word;
            // Copied because the bytes needn't be aligned for Word.
            std::memcpy(&word, aWords + (start + index) * sizeof word, sizeof word);
            // Sign extension without a branch: stored 251 in a signed 8-bit type becomes 251 ^ 128
            // = 123, and 123 - 128 = -5. The mask first clears whatever the container holds above
            // the stored bits.
            const Value value = ((Value(word) & mask) ^ sign) - sign;
            minimum = std::min(minimum, value);
            maximum = std::max(maximum, value);
            // Negative values need no special care: in two's complement -4 has the same lowest set
            // bit as 4.
            bits |= value;
            bins[index] = std::uint8_t(2 * magnitudeLength(value) + (value < 0));
        }
        std::size_t index = 0;
        for (; index + kTables <= count; index += kTables)
            for (std::size_t table = 0; table < kTables; ++table) ++aTally.counts[table][bins[index + table]];
        // The last one to three bins of a block that doesn't divide by four go into the first
        // table.
        for (; index < count; ++index) ++aTally.counts[0][bins[index]];
    }
    aTally.minimum = minimum;
    aTally.maximum = maximum;
    aTally.bits = std::uint64_t(bits);
}

/// Whether a tally is faster and gives the same log. It gives the same log if every value of the type is exactly a
/// normal double or zero.
bool suitsTally(fxpLogStruct_tag const& aLog, fxpDataTypeProp const& aType, std::size_t aCount)
{
    constexpr std::size_t kMany = 24;
    // Keeps scaled values well inside a double's normal range: with at most 53 bits, magnitudes
    // other than zero lie between 2^-899 and 2^952.
    constexpr int kFar = 900;
    return aCount >= kMany && isFixedPoint(aType) && isBinaryPoint(aType) &&
           aType.wordLength <= kDoubleFormat.mantissaBits && aType.fixedExponent > -kFar &&
           aType.fixedExponent < kFar && !belongsToDataManager(aLog);
}

/// Logs fewer than 2^32 stored integers in containers of `aSize` bytes.
void logByTally(fxpLogStruct_tag& aLog, fxpDataTypeProp const& aType, char const* aWords, std::size_t aSize,
                std::size_t aCount)
{
    IntegerTally tally;
    // The argument serves just to name the container type. Types that fit a single's mantissa are
    // computed in 32 bits with the faster magnitudeLength; wider ones need 64 bits. Containers of
    // one or two bytes can't hold such wide types, so the 64-bit version isn't generated for them.
    const auto tallyIn = [&]<class Word>(Word) {
        if constexpr (sizeof(Word) >= 4)
            if (aType.wordLength > kSingleFormat.mantissaBits)
                return tallyIntegers<Word, std::int64_t>(tally, aType, aWords, aCount);
        tallyIntegers<Word, std::int32_t>(tally, aType, aWords, aCount);
    };
    // A size other than 1, 2 or 4 is read as eight bytes, so the caller must not pass anything
    // else.
    switch (aSize) {
    case 1: tallyIn(std::uint8_t{}); break;
    case 2: tallyIn(std::uint16_t{}); break;
    case 4: tallyIn(std::uint32_t{}); break;
    default: tallyIn(std::uint64_t{});
    }

    const int exponent = aType.fixedExponent;
    aLog.minimum = std::min(aLog.minimum, std::ldexp(double(tally.minimum), exponent));
    aLog.maximum = std::max(aLog.maximum, std::ldexp(double(tally.maximum), exponent));
    // With exponent -2, stored 4 and 12 combine to 12, which has two trailing zeros: -2 + 2 = 0,
    // so both are integers. A stored 6 makes it 14 with one trailing zero, and -1 reveals a
    // fraction.
    const bool areIntegers = tally.bits == 0 || exponent + std::countr_zero(tally.bits) >= 0;
    // 0.0 and 0.5 stand in for the whole run, so the same rules apply as for single values.
    logIntegrality(aLog, &aType, areIntegers ? 0.0 : 0.5);

    addCapped(aLog.zeros, tally.countOf(0, false));
    // The bound is inclusive because -128 in 8 bits has length 8.
    for (int length = 1; length <= aType.wordLength; ++length) {
        const std::uint32_t positive = tally.countOf(length, false), negative = tally.countOf(length, true);
        // Skipped because binOf would insert an empty bin, which logging one value at a time
        // wouldn't do.
        if (positive == 0 && negative == 0) continue;
        // A stored 5 with exponent -1 is 2.5; its length 3 gives bin 3 - 1 - 1 = 1, the same as
        // floor(log2(2.5)).
        FxpHistogramBin& bin = binOf(aLog, length - 1 + exponent);
        addCapped(bin.positive, positive);
        addCapped(bin.other, negative);
    }
}

void registerAtDataManager(fxpClientProp& aClient)
{
    DataManager& manager = DataManager::getInstance();
    std::uint64_t& key = aClient.getFxpLogs()->dataManagerId;
    const bool wanted =
        TSFEAT_DataManagerInstrumentation->value() != 0 || TSFEAT_DataManagerInstrumentationAccel->value() != 0;
    // A log that already has a key keeps it and isn't registered again.
    if (!wanted || !manager.acceptsClientProperties() || key != fxpLogStruct_tag::kNotRegistered) return;

    // The key is a reference into the log, so this assignment is also what marks the log as
    // registered.
    key = manager.generateId();
    auto const properties = std::make_shared<IRInstrumentation::BlockClientProperties>();
    properties->path = aClient.getInstrumentationUStrIdentifier();
    properties->blockIdentifier = aClient.getInstrumentationIdentifier();
    properties->elementName = aClient.getElementNameIdentifier();
    manager.addClientProperties(key, properties, 1);
}

} // namespace

void fxpLogStruct_Init(fxpClientProp* aClient, int aLocalSetting, bool aRegister)
{
    fxpLogStruct_tag& log = *aClient->getFxpLogs();
    log.restart();
    log.hasLoggingType = 0;
    log.loggingTypeId = -10;
    const int setting = aClient->getSystemSettingForDoMinMaxLog();
    // System setting 1 lets the block choose: a local 2 gives mode 2, anything else mode 1. System
    // setting 2 forces mode 2, and other settings give 3. Modes 1 and 2 count as active in
    // fxpLogActive, but logsValues accepts just mode 1.
    log.logMode = setting == 1 ? (aLocalSetting == 2 ? 2 : 1) : setting == 2 ? 2 : 3;
    if (aRegister) registerAtDataManager(*aClient);
}

void fxpLogStruct_Init(fxpBlockProperties* aBlock, int aLocalSetting, bool aRegister)
{
    if (fxpClientProp* const client = clientOf(aBlock)) fxpLogStruct_Init(client, aLocalSetting, aRegister);
}

void fxpLogStruct_SetLogDataType(fxpBlockProperties* aBlock, int aTypeId)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client == nullptr) return;
    client->getFxpLogs()->hasLoggingType = 1;
    client->getFxpLogs()->loggingTypeId = aTypeId;
}

bool fxpLogActive(fxpBlockProperties const* aBlock)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client == nullptr) return false;
    const int mode = client->getFxpLogs()->logMode;
    return mode == 1 || mode == 2;
}

void fxpCleanUpDataManager(fxpBlockProperties* aBlock)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client != nullptr && client->getFxpLogs()->dataManagerId != fxpLogStruct_tag::kNotRegistered)
        DataManager::getInstance().removeClientProperties(client->getFxpLogs()->dataManagerId);
}

// Doesn't look at the log's mode; the overload for a single raw value checks it before it calls
// this.
void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double* aValues, unsigned long aCount)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client == nullptr) return;
    fxpLogStruct_tag& log = *client->getFxpLogs();
    if (!logAtDataManager(log, aValues, aCount)) logLocally(log, aType, aValues, aCount);
}

void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    if (!logsValues(aBlock)) return;
    double value = fhpConvertFat2RwvDbl(aValue, aType);
    fxpLogUpdateMinMax(aBlock, aType, &value, 1);
}

void fxpLogUpdateMinMaxSc(fxpBlockProperties* aBlock, char const* aValue, fxpDataTypeProp const* aType)
{
    if (!logsValues(aBlock)) return;
    double value = fxpScGetRealWorldValue(aBlock, aValue, aType);
    fxpLogUpdateMinMax(aBlock, aType, &value, 1);
}

void fxpLogUpdateMinMaxVec(fxpBlockProperties* aBlock, char const* aValues, fxpDataTypeProp const* aType, int aCount)
{
    if (!logsValues(aBlock)) return;
    fxpLogStruct_tag& log = *clientOf(aBlock)->getFxpLogs();
    // A negative count is treated as none. logEach then still runs its one empty batch.
    const std::size_t count = std::size_t(std::max(aCount, 0)), size = fxpDataTypeProp_GetSize(aType);
    if (suitsTally(log, *aType, count)) return logByTally(log, *aType, aValues, size, count);
    logEach(log, *aType, count,
            [&](std::size_t aIndex) { return fxpScGetRealWorldValue(aBlock, aValues + aIndex * size, aType); });
}

void logStoredIntegers(fxpBlockProperties* aBlock, std::int64_t const* aStored, std::size_t aCount,
                       fxpDataTypeProp const& aType)
{
    // Returns early for no values, so unlike fxpLogUpdateMinMaxVec this doesn't mark the data
    // manager's entry.
    if (!logsValues(aBlock) || aCount == 0) return;
    fxpLogStruct_tag& log = *clientOf(aBlock)->getFxpLogs();
    if (suitsTally(log, aType, aCount))
        return logByTally(log, aType, reinterpret_cast<char const*>(aStored), sizeof *aStored, aCount);
    logEach(log, aType, aCount, [&](std::size_t aIndex) {
        fxpScalarOversized value;
        // Rebuilds the value in its type's own storage, so that it goes through the same
        // conversion as single values do.
        storeBits(value, aType, Uint128(aStored[aIndex]));
        return fhpConvertFat2RwvDbl(&value, &aType);
    });
}

// The local log keeps bounds, counts and a flag, which come out the same in whatever order one
// type's values arrive. The data manager receives the values themselves, one after another.
bool logKeepsOrder(fxpBlockProperties const* aBlock)
{
    return logsValues(aBlock) && belongsToDataManager(*clientOf(aBlock)->getFxpLogs());
}

void fxpLogIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, double aValue)
{
    if (fxpClientProp* const client = clientOf(aBlock)) logIntegrality(*client->getFxpLogs(), aType, aValue);
}

void fxpLogHistogram(fxpBlockProperties* aBlock, fxpDataTypeProp const*, double aValue)
{
    if (fxpClientProp* const client = clientOf(aBlock)) logMagnitude(*client->getFxpLogs(), aValue, BinRule::floorLog2);
}

void fxpLogUpdateMinMax(fxpBlockProperties* aBlock, fxpBlockProperties* aSource)
{
    fxpClientProp* const client = clientOf(aBlock);
    fxpClientProp* const source = clientOf(aSource);
    if (client != nullptr && source != nullptr) merge(*client->getFxpLogs(), *source->getFxpLogs());
}

// Without a vector the value is logged at once and aCollect isn't read. With one, it is converted
// and gathered for a later call such as instrumentationDispatcher.
void addToInstrumentationVector(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, fxpScalarOversized* aValue,
                                bool const& aCollect, std::vector<double>* aValues)
{
    if (aValues == nullptr)
        fxpLogUpdateMinMax(aBlock, aValue, aType);
    else if (aCollect)
        aValues->push_back(fhpConvertFat2RwvDbl(aValue, aType));
}

void instrumentationDispatcher(fxpBlockProperties* aBlock, std::vector<double>& aValues, fxpDataTypeProp const* aType,
                               bool const& aCollect)
{
    constexpr std::size_t kParallelFrom = 100001;
    if (!aCollect) return;
    // The threads write to the block's log and bypass the data manager, so this path requires its
    // switch to be off. The bin rule changes with it: 8 goes into bin 3 in a vector of 100000
    // values and into bin 4 in one of 100001.
    if (TSFEAT_DataManagerInstrumentation->value() == 0 && aValues.size() >= kParallelFrom)
        parallelInstrumentation(aBlock, aValues, aType);
    else
        fxpLogUpdateMinMax(aBlock, aType, aValues.data(), aValues.size());
}

void parallelInstrumentation(fxpBlockProperties* aBlock, std::vector<double>& aValues, fxpDataTypeProp const* aType)
{
    fxpClientProp* const client = clientOf(aBlock);
    if (client == nullptr) return;
    fxpLogStruct_tag& log = *client->getFxpLogs();

    std::mutex mutex;
    // The number of cores may be reported as 0, which counts as 1 here. With fewer values than
    // cores the quotient is 0, and the call below raises it to 1.
    const std::size_t grain = aValues.size() / std::max(std::thread::hardware_concurrency(), 1U);
    parallelFor(aValues.size(), std::max<std::size_t>(grain, 1), [&](tbb::blocked_range<std::size_t> const& aRange) {
        // Each range fills a log of its own without locking; the mutex is held just for the merge,
        // which adds to what the block's log already has.
        fxpLogStruct_tag part;
        part.restart();
        logLocally(part, aType, aValues.data() + aRange.begin(), aRange.size(), BinRule::frexpExponent);
        const std::lock_guard lock(mutex);
        merge(log, part);
    });
    // A type without scaling resets the state to "always an integer"; merging the threads' logs alone would not.
    if (isIntegerScaled(aType)) log.alwaysInteger = 1;
}

void instrumentIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, std::vector<double>& aValues)
{
    // Independent of the values, so even an empty vector sets the state to 1 for such a type.
    if (isIntegerScaled(aType)) return fxpLogIsAlwaysInteger(aBlock, aType, 0.0); // the value is not read
    for (const double value : aValues) fxpLogIsAlwaysInteger(aBlock, aType, value);
}
