#include <ktplatform/dataManager.h>

namespace IRInstrumentation {

InstrumentationClientProperties::~InstrumentationClientProperties() = default;

DataManager& DataManager::getInstance()
{
    static DataManager manager;
    return manager;
}

unsigned long DataManager::generateId()
{
    const std::lock_guard lock(fMutex);
    return ++fLastKey;
}

bool DataManager::acceptsClientProperties() const
{
    const std::lock_guard lock(fMutex);
    return fAccepts;
}

bool DataManager::hasClientProperties() const
{
    const std::lock_guard lock(fMutex);
    return !fLoggingIds.empty();
}

void DataManager::addClientProperties(unsigned long aKey, Properties const& aProperties, int)
{
    const std::lock_guard lock(fMutex);
    fLoggingIds[aKey] = int(fEntries.size());
    fEntries.push_back({aProperties, {}});
}

void DataManager::removeClientProperties(unsigned long aKey)
{
    const std::lock_guard lock(fMutex);
    auto const client = fLoggingIds.find(aKey);
    if (client == fLoggingIds.end()) return;
    // The emptied entry stays: another thread may be about to log there.
    if (client->second >= 0) fEntries[client->second] = {};
    fLoggingIds.erase(client);
}

void DataManager::setClientProperties(unsigned long aLoggingId, Properties const& aProperties)
{
    const std::lock_guard lock(fMutex);
    fEntries[aLoggingId].properties = aProperties;
}

int DataManager::getLoggingIDGivenKey(unsigned long aKey) const
{
    const std::lock_guard lock(fMutex);
    auto const client = fLoggingIds.find(aKey);
    return client == fLoggingIds.end() ? -1 : client->second;
}

void DataManager::observerLog(int aLoggingId, double const* aValues, int aCount)
{
    const std::lock_guard lock(fMutex);
    std::vector<double>& values = fEntries[aLoggingId].values;
    values.insert(values.end(), aValues, aValues + aCount);
}

void DataManager::setLoggingEntry(unsigned long aLoggingId)
{
    const std::lock_guard lock(fMutex);
    fEntries[aLoggingId].isLogged = true;
}

void DataManager::reset()
{
    const std::lock_guard lock(fMutex);
    fAccepts = true;
    fLoggingIds.clear();
    fEntries.clear();
}

void DataManager::setAcceptsClientProperties(bool aAccepts)
{
    const std::lock_guard lock(fMutex);
    fAccepts = aAccepts;
}

void DataManager::dropLoggingEntry(unsigned long aKey)
{
    const std::lock_guard lock(fMutex);
    fLoggingIds.at(aKey) = -1;
}

DataManager::Entry DataManager::entry(int aLoggingId) const
{
    const std::lock_guard lock(fMutex);
    return fEntries.at(aLoggingId);
}

} // namespace IRInstrumentation
