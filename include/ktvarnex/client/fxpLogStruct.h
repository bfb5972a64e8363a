#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

namespace ktvarnex {

/// The largest count that the host can take. All counts of a log stop there.
inline constexpr std::uint32_t kMostCount = std::numeric_limits<std::int32_t>::max();

/// Counts from any thread.
class FxpEventCounter {
public:
    FxpEventCounter(std::uint32_t aCount = 0) : fCount(aCount) {}
    FxpEventCounter(FxpEventCounter const& aOther) : fCount(aOther) {}
    FxpEventCounter& operator=(FxpEventCounter const& aOther)
    {
        fCount.store(aOther, std::memory_order_relaxed);
        return *this;
    }

    operator std::uint32_t() const { return std::min(fCount.load(std::memory_order_relaxed), kMostCount); }

    FxpEventCounter& operator++()
    {
        // Threads that arrive together may pass the end by their number, which reading hides.
        if (fCount.load(std::memory_order_relaxed) < kMostCount) fCount.fetch_add(1, std::memory_order_relaxed);
        return *this;
    }
    FxpEventCounter& operator+=(std::uint32_t aMore)
    {
        std::uint32_t before = fCount.load(std::memory_order_relaxed);
        while (!fCount.compare_exchange_weak(before, std::min(before, kMostCount) + std::min(aMore, kMostCount),
                                             std::memory_order_relaxed)) {}
        return *this;
    }

private:
    std::atomic<std::uint32_t> fCount;
};

/// The values of one binary magnitude: 2^exponent up to below 2^(exponent + 1).
struct FxpHistogramBin {
    std::int32_t exponent;
    std::uint32_t positive = 0;
    std::uint32_t other = 0;
};

} // namespace ktvarnex

/// What a client remembers of its block's run. Threads may count events at the same time; one thread at a time logs
/// values.
struct fxpLogStruct_tag {
    static constexpr double kLargest = std::numeric_limits<double>::max();
    static constexpr std::uint64_t kNotRegistered = ~std::uint64_t{0};

    ktvarnex::FxpEventCounter overflows;
    ktvarnex::FxpEventCounter saturations;
    ktvarnex::FxpEventCounter divisionsByZero;
    std::int32_t logMode = 0; ///< 1: values are logged and saved; 2: only the counts matter; others: nothing
    double minimum = kLargest;
    double maximum = -kLargest;
    std::int32_t hasLoggingType = 0;
    std::int32_t loggingTypeId = -10;
    std::int32_t alwaysInteger = 0; ///< 0: some value was no integer; 1: all were; 2: nothing logged yet
    std::vector<ktvarnex::FxpHistogramBin> histogram; ///< in ascending order
    std::uint32_t zeros = 0;
    std::uint64_t dataManagerId = kNotRegistered;

    /// Counts and extremes anew; magnitudes, zeros, mode, logging type and registration stay.
    void restart()
    {
        overflows = saturations = divisionsByZero = 0;
        minimum = kLargest;
        maximum = -kLargest;
        alwaysInteger = 2;
    }
};
