#include <ktvarnex/client/instrumentation.h>

#include "client/clientQueries.h"
#include "ownNames.h"

#include <ktplatform/dataManager.h>
#include <ktvarnex/client/BlockClientProperties.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <mutex>
#include <thread>

using IRInstrumentation::DataManager;

namespace {

/// The parallel pass has a rule of its own, which saved logs show.
enum class BinRule { floorLog2, frexpExponent };

bool isIntegerScaled(fxpDataTypeProp const* aType)
{
    return aType != nullptr && isFixedPoint(*aType) && aType->fixedExponent == 0 && isBinaryPoint(*aType);
}

void addCapped(std::uint32_t& aCount, std::uint32_t aMore)
{
    aCount = std::uint32_t(std::min<std::uint64_t>(std::uint64_t{aCount} + aMore, kMostCount));
}

FxpHistogramBin& binOf(fxpLogStruct_tag& aLog, int aExponent)
{
    const auto bin = std::lower_bound(aLog.histogram.begin(), aLog.histogram.end(), aExponent,
                                      [](FxpHistogramBin const& aBin, int aWanted) { return aBin.exponent < aWanted; });
    if (bin != aLog.histogram.end() && bin->exponent == aExponent) return *bin;
    return *aLog.histogram.insert(bin, {aExponent});
}

void logMagnitude(fxpLogStruct_tag& aLog, double aValue, BinRule aRule)
{
    if (aValue == 0.0) return addCapped(aLog.zeros, 1);
    if (std::isnan(aValue) && aRule == BinRule::floorLog2) return;

    const int exponent = std::isfinite(aValue) ? std::ilogb(aValue) + (aRule == BinRule::frexpExponent) : 0;
    FxpHistogramBin& bin = binOf(aLog, exponent);
    addCapped(aValue > 0.0 ? bin.positive : bin.other, 1);
}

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
    aLog.alwaysInteger = std::min(aLog.alwaysInteger, aOther.alwaysInteger);
    aLog.overflows += aOther.overflows;
    aLog.saturations += aOther.saturations;
    aLog.divisionsByZero += aOther.divisionsByZero;
}

/// Whether the data manager collects this client's values.
bool belongsToDataManager(fxpLogStruct_tag const& aLog)
{
    return TSFEAT_DataManagerInstrumentation->value() != 0 && aLog.dataManagerId != fxpLogStruct_tag::kNotRegistered &&
           DataManager::getInstance().hasClientProperties();
}

/// Hands a batch over, if it does.
bool logAtDataManager(fxpLogStruct_tag const& aLog, double const* aValues, std::size_t aCount)
{
    if (!belongsToDataManager(aLog)) return false;

    DataManager& manager = DataManager::getInstance();
    const int loggingId = manager.getLoggingIDGivenKey(aLog.dataManagerId);
    if (loggingId < 0) return true;
    for (std::size_t done = 0; done < aCount; done += kMostCount)
        manager.observerLog(loggingId, aValues + done, int(std::min<std::size_t>(aCount - done, kMostCount)));
    manager.setLoggingEntry(static_cast<unsigned long>(loggingId));
    return true;
}

/// Many stored integers of up to 16 bits, scaled by a power of two, in containers of `Word`.
template <class Word>
void logShortIntegers(fxpLogStruct_tag& aLog, fxpDataTypeProp const& aType, char const* aValues, int aCount)
{
    const int exponent = aType.fixedExponent;
    const int mask = (1 << aType.wordLength) - 1, sign = isSigned(aType) ? mask / 2 + 1 : 0;
    // 16 bits with a sign are the quickest to compare. Less `lift` they hold the values of all these types.
    const int lift = 0x8000 - sign;
    const auto readLowered = [&](int aIndex) {
        Word word;
        std::memcpy(&word, aValues + std::size_t(aIndex) * sizeof word, sizeof word);
        return std::int16_t(((word & mask) ^ sign) - 0x8000);
    };
    std::int16_t minimum = readLowered(0), maximum = minimum, bits = 0;
    for (int index = 0; index < aCount; ++index) {
        minimum = std::min(minimum, readLowered(index));
        maximum = std::max(maximum, readLowered(index));
        bits |= readLowered(index) + lift;
    }
    aLog.minimum = std::min(aLog.minimum, std::ldexp(minimum + lift, exponent));
    aLog.maximum = std::max(aLog.maximum, std::ldexp(maximum + lift, exponent));
    const bool areIntegers = bits == 0 || exponent + std::countr_zero(unsigned(bits)) >= 0;
    logIntegrality(aLog, &aType, areIntegers ? 0.0 : 0.5);

    // As a single each is exact, and its sign and exponent name its bin. Neighbours often share one: with a single
    // table each count would wait for the one before.
    constexpr int kTables = 4, kBins = 512;
    std::uint32_t counts[kTables][kBins] = {};
    const auto countIn = [&](int aTable, int aIndex) {
        ++counts[aTable][std::bit_cast<std::uint32_t>(float(readLowered(aIndex) + lift)) >> 23];
    };
    int index = 0;
    for (; index <= aCount - kTables; index += kTables)
        for (int table = 0; table < kTables; ++table) countIn(table, index + table);
    for (; index < aCount; ++index) countIn(0, index);

    addCapped(aLog.zeros, counts[0][0] + counts[1][0] + counts[2][0] + counts[3][0]);
    for (int bin = 1; bin < kBins; ++bin) {
        const std::uint32_t count = counts[0][bin] + counts[1][bin] + counts[2][bin] + counts[3][bin];
        if (count == 0) continue;
        FxpHistogramBin& magnitude = binOf(aLog, bin % 256 - 127 + exponent);
        addCapped(bin < 256 ? magnitude.positive : magnitude.other, count);
    }
}

void registerAtDataManager(fxpClientProp& aClient)
{
    DataManager& manager = DataManager::getInstance();
    std::uint64_t& key = aClient.getFxpLogs()->dataManagerId;
    const bool wanted =
        TSFEAT_DataManagerInstrumentation->value() != 0 || TSFEAT_DataManagerInstrumentationAccel->value() != 0;
    if (!wanted || !manager.acceptsClientProperties() || key != fxpLogStruct_tag::kNotRegistered) return;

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
    constexpr int kMany = 1000;
    if (aCount >= kMany && isFixedPoint(*aType) && isBinaryPoint(*aType) && aType->wordLength <= 16 &&
        std::abs(aType->fixedExponent) < 1000 && !belongsToDataManager(log))
        return aType->wordLength <= 8 ? logShortIntegers<std::uint8_t>(log, *aType, aValues, aCount)
                                      : logShortIntegers<std::uint16_t>(log, *aType, aValues, aCount);

    std::vector<double> values(std::max(aCount, 0));
    for (double& value : values) {
        value = fxpScGetRealWorldValue(aBlock, aValues, aType);
        aValues += fxpDataTypeProp_GetSize(aType);
    }
    fxpLogUpdateMinMax(aBlock, aType, values.data(), values.size());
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
    tbb::task_group_context context;
    const std::size_t grain = aValues.size() / std::max(std::thread::hardware_concurrency(), 1U);
    tbb::parallel_for(
        tbb::blocked_range<std::size_t>(0, aValues.size(), std::max<std::size_t>(grain, 1)),
        [&](tbb::blocked_range<std::size_t> const& aRange) {
            fxpLogStruct_tag part;
            part.restart();
            logLocally(part, aType, aValues.data() + aRange.begin(), aRange.size(), BinRule::frexpExponent);
            const std::lock_guard lock(mutex);
            merge(log, part);
        },
        tbb::auto_partitioner(), context);
    if (isIntegerScaled(aType)) log.alwaysInteger = 1; // even from 0, which merging keeps
}

void instrumentIsAlwaysInteger(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType, std::vector<double>& aValues)
{
    if (isIntegerScaled(aType)) return fxpLogIsAlwaysInteger(aBlock, aType, 0.0); // no value needed
    for (const double value : aValues) fxpLogIsAlwaysInteger(aBlock, aType, value);
}
