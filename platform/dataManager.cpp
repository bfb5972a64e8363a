/*
 * Keeps a logging entry of properties and recorded values for each registered client. A client is
 * known by its key, which leads to a logging id, and the id leads to the entry. So a caller first
 * adds properties under a key, then asks for the id and logs with it. One mutex guards both maps,
 * the counters and the accept flag.
 */
#include <ktplatform/dataManager.h>

#include <climits>

namespace IRInstrumentation {

InstrumentationClientProperties::~InstrumentationClientProperties() = default;

DataManager& DataManager::getInstance()
{
    static DataManager manager;
    return manager;
}

// The caller must hold the mutex, and may use the pointer only while it does, because a removal or
// a reset destroys the entry.
DataManager::Entry* DataManager::findEntry(int aLoggingId)
{
    auto const entry = fEntries.find(aLoggingId);
    return entry == fEntries.end() ? nullptr : &entry->second;
}

unsigned long DataManager::generateId()
{
    const std::lock_guard lock(fMutex);
    // A reset leaves this counter alone, so keys handed out before it are not repeated afterwards.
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
    // The mask keeps the id at 0 or above, which leaves -1 free to mean that a key has no id. The
    // first id after a reset is 0.
    const int loggingId = int(fAddedEntries++ & INT_MAX);
    fLoggingIds[aKey] = loggingId;
    fEntries[loggingId] = {aProperties, {}};
}

void DataManager::removeClientProperties(unsigned long aKey)
{
    const std::lock_guard lock(fMutex);
    auto const client = fLoggingIds.find(aKey);
    if (client == fLoggingIds.end()) return;
    // The entry goes first, since its id is read through the iterator that the next line
    // invalidates. For a dropped client the id is -1, which matches no entry.
    fEntries.erase(client->second);
    fLoggingIds.erase(client);
}

void DataManager::setClientProperties(unsigned long aLoggingId, Properties const& aProperties)
{
    const std::lock_guard lock(fMutex);
    if (Entry* const entry = findEntry(int(aLoggingId))) entry->properties = aProperties;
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
    // Values for an unknown id are ignored without an error.
    if (Entry* const entry = findEntry(aLoggingId))
        entry->values.insert(entry->values.end(), aValues, aValues + aCount);
}

void DataManager::setLoggingEntry(unsigned long aLoggingId)
{
    const std::lock_guard lock(fMutex);
    if (Entry* const entry = findEntry(int(aLoggingId))) entry->isLogged = true;
}

void DataManager::reset()
{
    const std::lock_guard lock(fMutex);
    fAccepts = true;
    fLoggingIds.clear();
    // Ids start from 0 again, so an id obtained before the reset may later name another client's
    // entry and must be looked up anew.
    fAddedEntries = 0;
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
    // The entry itself stays and can still be read by its id; only the way from key to id is cut.
    // An unknown key throws std::out_of_range.
    fLoggingIds.at(aKey) = -1;
}

DataManager::Entry DataManager::entry(int aLoggingId) const
{
    const std::lock_guard lock(fMutex);
    // Returns a copy, which the caller can read without the lock. An unknown id throws
    // std::out_of_range.
    return fEntries.at(aLoggingId);
}

} // namespace IRInstrumentation
