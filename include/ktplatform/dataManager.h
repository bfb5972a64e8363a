#pragma once

#include <ktplatform/hostArray.h>

#include <map>
#include <memory>
#include <mutex>
#include <vector>

/// The environment's store for the values that instrumented signals take during a simulation.

namespace IRInstrumentation {

/// Describes one source of logged values, such as a block's output, to the data manager.
struct KTPLATFORM_API InstrumentationClientProperties {
    virtual ~InstrumentationClientProperties();
    /// Returns the description as an array of the host language.
    virtual ktvarnex::cxArrayPtr packageData() const = 0;
    virtual bool isValid() const = 0;
};

/// Collects the values of instrumented signals. A client registers under a key and thereby gets a logging entry, which
/// has an id of its own. All operations are thread-safe.
class KTPLATFORM_API DataManager {
public:
    using Properties = std::shared_ptr<InstrumentationClientProperties>;

    static DataManager& getInstance();

    /// Returns a key that no client has had before.
    unsigned long generateId();
    /// False while the environment doesn't want clients to register.
    bool acceptsClientProperties() const;
    /// Whether any client is registered.
    bool hasClientProperties() const;
    /// Registers a client under `aKey` and creates its logging entry.
    void addClientProperties(unsigned long aKey, Properties const& aProperties, int /*always 1*/);
    /// Removes the client's properties and the values logged under its key.
    void removeClientProperties(unsigned long aKey);
    void setClientProperties(unsigned long aLoggingId, Properties const& aProperties);
    /// Returns a negative number when the key has no logging entry.
    int getLoggingIDGivenKey(unsigned long aKey) const;
    /// Appends values to a logging entry.
    void observerLog(int aLoggingId, double const* aValues, int aCount);
    /// Marks an entry as logged.
    void setLoggingEntry(unsigned long aLoggingId);

    struct Entry {
        Properties properties;
        std::vector<double> values;
        bool isLogged = false;
    };
    // For tests: these set up and inspect the manager's state.
    void reset();
    void setAcceptsClientProperties(bool aAccepts);
    void dropLoggingEntry(unsigned long aKey);
    Entry entry(int aLoggingId) const;

private:
    DataManager() = default;
    Entry* findEntry(int aLoggingId); ///< returns null for a removed entry

    mutable std::mutex fMutex;
    bool fAccepts = true;
    unsigned long fLastKey = 0;
    std::map<unsigned long, int> fLoggingIds; ///< by key
    unsigned int fAddedEntries = 0;
    /// The entries by logging id. A thread may still hold the id of a removed entry; values logged to it are dropped.
    std::map<int, Entry> fEntries;
};

} // namespace IRInstrumentation
