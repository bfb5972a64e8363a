#pragma once

#include "client/combineHash.h"
#include "ownNames.h"
#include "util/PerThread.h"

#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/type_basic/dataType.h>

#include <atomic>
#include <bit>
#include <cstdint>
#include <list>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <utility>

/// Caches for results that depend on two types and a target.

/// The key of a cached result. `fChoices` holds all further inputs, such as the rounding and overflow modes.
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
    /// False if a scaling contains a NaN.
    bool equalsItself() const { return sameType(fFirst, fFirst) && sameType(fSecond, fSecond); }

    std::uint64_t fHardware = 0;
    fxpDataTypeProp fFirst = {};
    fxpDataTypeProp fSecond = {};
    std::uint64_t fChoices = 0;
};

/// Even calls on a few elements compute this hash, so it is a sum of independent products, which the processor can
/// overlap. Its high bits are mixed best.
struct TypePairHash {
    static std::uint64_t hashOf(fxpDataTypeProp const& aType)
    {
        const std::uint64_t format = std::uint64_t(aType.fixedExponent) << 32 | std::uint32_t(aType.wordLength) << 8 |
                                     aType.mode << 1 | aType.isSigned;
        // Round numbers differ only in their top bits, so those are rotated to the low end. Adding 0.0 turns -0.0 into
        // 0.0, which must hash alike.
        const auto bitsOf = [](double aValue) { return std::rotl(std::bit_cast<std::uint64_t>(aValue + 0.0), 24); };
        return format * 0x9E3779B97F4A7C15 + bitsOf(aType.slopeAdjustmentFactor) * 0xC2B2AE3D27D4EB4F +
               bitsOf(aType.bias) * 0x165667B19E3779F9;
    }
    std::size_t operator()(TypePairKey const& aKey) const
    {
        return hashOf(aKey.fFirst) + std::rotl(hashOf(aKey.fSecond), 29) + aKey.fChoices * 0xD6E8FEB86659FD93;
    }
};

/// A small cache for one thread, which gets it from `PerThread`. It is four-way set-associative and replaces the oldest
/// entry of a set, so any four keys can alternate without a miss.
template <class Value, std::size_t kAnswers> class RecentAnswers {
public:
    static_assert(std::has_single_bit(kAnswers));

    /// Returns null for an unknown key. The pointer is valid until the next call of `keep`.
    Value const* find(TypePairKey const& aKey) const
    {
        const std::uint64_t hash = TypePairHash()(aKey);
        Set const& set = fSets[setOf(hash)];
        for (std::size_t place = 0; place < kPlaces; ++place)
            if (auto const& answer = set.answers[place]; set.hashes[place] == hash && answer && answer->key == aKey)
                return &answer->value;
        return nullptr;
    }

    Value const& keep(TypePairKey const& aKey, Value const& aValue)
    {
        const std::uint64_t hash = TypePairHash()(aKey);
        Set& set = fSets[setOf(hash)];
        const std::size_t place = set.kept++ % kPlaces;
        set.hashes[place] = hash;
        return set.answers[place].emplace(Answer{aKey, aValue}).value;
    }

private:
    static constexpr std::size_t kPlaces = 4;
    static std::size_t setOf(std::uint64_t aHash) { return aHash >> (64 - std::countr_zero(kAnswers / kPlaces)); }

    struct Answer {
        TypePairKey key;
        Value value;
    };
    struct Set {
        std::uint64_t hashes[kPlaces] = {};
        std::size_t kept = 0;
        std::optional<Answer> answers[kPlaces];
    };
    Set fSets[kAnswers / kPlaces];
};

/// A thread-safe cache of the 32769 most recently used results. It holds one target at a time: inserting a key of
/// another target empties it. Each thread finds its own recent results without taking the lock.
template <class Value> class BoundedResultCache {
public:
    std::optional<Value> lookup(TypePairKey const& aKey)
    {
        Recent& recent = recentOfThread();
        if (Value const* const known = recent.find(aKey)) return *known;

        const std::lock_guard lock(fMutex);
        const auto found = fIndex.find(aKey);
        if (found == fIndex.end()) return {};
        fEntries.splice(fEntries.begin(), fEntries, found->second);
        return recent.keep(aKey, found->second->second);
    }

    void insert(TypePairKey const& aKey, Value const& aValue)
    {
        if (!aKey.equalsItself()) return; // no lookup could ever match it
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
        // Another thread may have inserted the same key meanwhile.
        if (!fIndex.emplace(aKey, fEntries.begin()).second) fEntries.pop_front();
    }

    void clear()
    {
        const std::lock_guard lock(fMutex);
        drop();
        fGeneration.store(++sGenerations, std::memory_order_release);
    }

private:
    static constexpr std::size_t kBound = 32768;
    using Entries = std::list<std::pair<TypePairKey, Value>>;

    using Recent = RecentAnswers<Value, 16>;
    Recent& recentOfThread() const
    {
        struct Table {
            std::uint64_t generation = 0;
            Recent answers;
        };
        Table& recent = PerThread<Table>::get();
        const std::uint64_t generation = fGeneration.load(std::memory_order_acquire);
        if (recent.generation != generation) recent = {generation, {}};
        return recent.answers;
    }
    void drop()
    {
        fIndex.clear();
        fEntries.clear();
    }

    std::mutex fMutex;
    /// Every new or cleared cache takes a new generation number, which invalidates the threads' recent results.
    inline static constinit std::atomic<std::uint64_t> sGenerations = 0;
    std::atomic<std::uint64_t> fGeneration = ++sGenerations;
    std::uint64_t fHardware = 0;
    Entries fEntries; ///< the most recently used first
    std::unordered_map<TypePairKey, typename Entries::iterator, TypePairHash> fIndex;
};
