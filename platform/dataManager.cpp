#include "platform/dataManager.h"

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
    return !fClients.empty();
}

void DataManager::addClientProperties(unsigned long aKey, Properties const& aProperties, int aEntryCount)
{
    const std::lock_guard lock(fMutex);
    fClients[aKey] = {aProperties, int(fEntries.size())};
    fEntries.resize(fEntries.size() + std::size_t(aEntryCount), {aProperties, {}});
}

void DataManager::removeClientProperties(unsigned long aKey)
{
    const std::lock_guard lock(fMutex);
    fClients.erase(aKey);
}

void DataManager::setClientProperties(unsigned long aLoggingId, Properties const& aProperties)
{
    const std::lock_guard lock(fMutex);
    fEntries[aLoggingId].properties = aProperties;
}

int DataManager::getLoggingIDGivenKey(unsigned long aKey) const
{
    const std::lock_guard lock(fMutex);
    auto const client = fClients.find(aKey);
    return client == fClients.end() ? -1 : client->second.loggingId;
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
    fClients.clear();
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
    fClients.at(aKey).loggingId = -1;
}

DataManager::Entry DataManager::entry(int aLoggingId) const
{
    const std::lock_guard lock(fMutex);
    return fEntries.at(aLoggingId);
}

} // namespace IRInstrumentation
