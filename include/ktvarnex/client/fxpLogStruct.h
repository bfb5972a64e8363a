#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

/// The log of a block's client: event counts, and the range and histogram of the values produced. Read it through
/// `fxpClientProp::getFxpLogs()`; the functions that fill it are in `instrumentation.h`.

namespace ktvarnex {

/// All counts of a log saturate at this value, the largest that the host can take.
inline constexpr std::uint32_t kMostCount = std::numeric_limits<std::int32_t>::max();

/// A thread-safe counter that saturates at `kMostCount`.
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
        // Concurrent increments can exceed the limit by one for each thread; reading clamps the value.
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

/// Counts the values with 2^exponent <= |value| < 2^(exponent + 1). Infinities count in bin 0.
struct FxpHistogramBin {
    std::int32_t exponent;
    std::uint32_t positive = 0;
    std::uint32_t other = 0; ///< negative values, and the NaNs of `parallelInstrumentation`
};

} // namespace ktvarnex

/// Threads may count events concurrently, but only one thread at a time may log values. While no value has been logged,
/// `minimum` is above `maximum`.
struct fxpLogStruct_tag {
    static constexpr double kLargest = std::numeric_limits<double>::max();
    static constexpr std::uint64_t kNotRegistered = ~std::uint64_t{0};

    ktvarnex::FxpEventCounter overflows; ///< wraps only
    ktvarnex::FxpEventCounter saturations;
    ktvarnex::FxpEventCounter divisionsByZero;
    std::int32_t logMode = 0; ///< 1: values are logged; 2: counts only; others: never saved. Events always count.
    double minimum = kLargest;
    double maximum = -kLargest;
    std::int32_t hasLoggingType = 0;
    std::int32_t loggingTypeId = -10;
    std::int32_t alwaysInteger = 0; ///< 0: some value was no integer; 1: all were; 2: nothing logged yet
    std::vector<ktvarnex::FxpHistogramBin> histogram; ///< sorted by exponent, without empty bins
    std::uint32_t zeros = 0;
    std::uint64_t dataManagerId = kNotRegistered;

    /// Resets the event counts, the minimum and maximum, and `alwaysInteger`. The other fields keep their values.
    void restart()
    {
        overflows = saturations = divisionsByZero = 0;
        minimum = kLargest;
        maximum = -kLargest;
        alwaysInteger = 2;
    }
};
