#pragma once

#include <ktplatform/hostArray.h>

#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace IRInstrumentation {

/// What the manager knows of somebody who logs values.
struct KTPLATFORM_API InstrumentationClientProperties {
    virtual ~InstrumentationClientProperties();
    virtual ktvarnex::cxArrayPtr packageData() const = 0;
    virtual bool isValid() const = 0;
};

/// Collects the values of instrumented signals. A client registers under a key and gets a logging entry with it. Any
/// thread may call any operation.
class KTPLATFORM_API DataManager {
public:
    using Properties = std::shared_ptr<InstrumentationClientProperties>;

    static DataManager& getInstance();

    unsigned long generateId();
    bool acceptsClientProperties() const;
    bool hasClientProperties() const;
    void addClientProperties(unsigned long aKey, Properties const& aProperties, int /*always 1*/);
    /// Lets go of the properties and of the values logged under this key.
    void removeClientProperties(unsigned long aKey);
    void setClientProperties(unsigned long aLoggingId, Properties const& aProperties);
    /// Negative when the key has no logging entry.
    int getLoggingIDGivenKey(unsigned long aKey) const;
    void observerLog(int aLoggingId, double const* aValues, int aCount);
    /// Marks an entry as logged.
    void setLoggingEntry(unsigned long aLoggingId);

    struct Entry {
        Properties properties;
        std::vector<double> values;
        bool isLogged = false;
    };
    // For tests.
    void reset();
    void setAcceptsClientProperties(bool aAccepts);
    void dropLoggingEntry(unsigned long aKey);
    Entry entry(int aLoggingId) const;

private:
    DataManager() = default;
    Entry* findEntry(int aLoggingId); ///< null when it has been removed

    mutable std::mutex fMutex;
    bool fAccepts = true;
    unsigned long fLastKey = 0;
    std::map<unsigned long, int> fLoggingIds; ///< by key
    unsigned int fAddedEntries = 0;
    /// By logging id. A thread may still hold the id of a removed entry: what it logs there is dropped.
    std::map<int, Entry> fEntries;
};

} // namespace IRInstrumentation
