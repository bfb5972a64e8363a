#pragma once

#include "client/combineHash.h"
#include "ownNames.h"

#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/type_basic/dataType.h>

#include <atomic>
#include <bit>
#include <cstdint>
#include <list>
#include <mutex>
#include <optional>
#include <type_traits>
#include <unordered_map>
#include <utility>

/// What an answer about two types depends on. `fChoices` holds whatever else was asked.
struct TypePairKey {
    TypePairKey() = default;
    TypePairKey(fxpProdHardware const& aHardware, fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond,
                std::uint64_t aChoices)
        // The hardware's own hash leaves out the width of int, on which answers depend.
        : fHardware(
              combineHash(aHardware.getHashValue(), aHardware.getHWIntegerWordlengths()->getBitsPerNominalInteger())),
          fFirst(aFirst), fSecond(aSecond), fChoices(aChoices)
    {
    }
    bool operator==(TypePairKey const& aOther) const
    {
        return fHardware == aOther.fHardware && fChoices == aOther.fChoices && sameType(fFirst, aOther.fFirst) &&
               sameType(fSecond, aOther.fSecond);
    }
    /// Not with a NaN in a scaling.
    bool equalsItself() const { return sameType(fFirst, fFirst) && sameType(fSecond, fSecond); }

    std::uint64_t fHardware = 0;
    fxpDataTypeProp fFirst = {};
    fxpDataTypeProp fSecond = {};
    std::uint64_t fChoices = 0;
};

struct TypePairHash {
    static std::uint64_t hashOf(fxpDataTypeProp const& aType)
    {
        std::uint64_t hash = combineHash(aType.mode, std::uint64_t(aType.wordLength) << 32 | aType.isSigned);
        hash = combineHash(hash, std::uint64_t(aType.fixedExponent));
        // Both zeros are one bias.
        return combineHash(combineHash(hash, std::bit_cast<std::uint64_t>(aType.slopeAdjustmentFactor)),
                           std::bit_cast<std::uint64_t>(aType.bias + 0.0));
    }
    std::size_t operator()(TypePairKey const& aKey) const
    {
        return combineHash(combineHash(hashOf(aKey.fFirst), hashOf(aKey.fSecond)), aKey.fChoices);
    }
};

/// Remembers costly answers for one target at a time, the latest 32769 of them. Any number of threads may ask: each
/// finds its own last answer without a lock.
template <class Value> class BoundedResultCache {
public:
    std::optional<Value> lookup(TypePairKey const& aKey)
    {
        Last& last = lastOfThread();
        const std::uint64_t generation = fGeneration.load(std::memory_order_acquire);
        if (last.generation == generation && last.key == aKey) return last.value;

        const std::lock_guard lock(fMutex);
        const auto found = fIndex.find(aKey);
        if (found == fIndex.end()) return {};
        fEntries.splice(fEntries.begin(), fEntries, found->second);
        last = {generation, aKey, found->second->second};
        return last.value;
    }

    void insert(TypePairKey const& aKey, Value const& aValue)
    {
        if (!aKey.equalsItself()) return; // nobody would find it again
        const std::lock_guard lock(fMutex);
        if (fHardware != aKey.fHardware) {
            drop();
            fHardware = aKey.fHardware;
        }
        if (fEntries.size() > kBound) {
            fIndex.erase(fEntries.back().first);
            fEntries.pop_back();
        }
        fEntries.emplace_front(aKey, aValue);
        // Another thread may have had the same question.
        if (!fIndex.emplace(aKey, fEntries.begin()).second) fEntries.pop_front();
    }

    void clear()
    {
        const std::lock_guard lock(fMutex);
        drop();
        fGeneration.store(++sGenerations, std::memory_order_release);
    }

    std::size_t size() const
    {
        const std::lock_guard lock(fMutex);
        return fEntries.size();
    }

private:
    static constexpr std::size_t kBound = 32768;
    using Entries = std::list<std::pair<TypePairKey, Value>>;

    struct Last {
        std::uint64_t generation;
        TypePairKey key;
        Value value;
    };
    static Last& lastOfThread()
    {
        // Plain data: a destructor would keep the library from being unloaded.
        static_assert(std::is_trivially_destructible_v<Last>);
        static thread_local Last last = {};
        return last;
    }
    void drop()
    {
        fIndex.clear();
        fEntries.clear();
    }

    mutable std::mutex fMutex;
    /// Never the same for two caches, nor before and after clearing: a thread's last answer belongs to one generation.
    inline static constinit std::atomic<std::uint64_t> sGenerations = 0;
    std::atomic<std::uint64_t> fGeneration = ++sGenerations;
    std::uint64_t fHardware = 0;
    Entries fEntries; ///< the latest first
    std::unordered_map<TypePairKey, typename Entries::iterator, TypePairHash> fIndex;
};
