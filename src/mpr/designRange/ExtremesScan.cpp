#include "mpr/designRange/ExtremesScan.h"

#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "util/forEachCpu.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <type_traits>

namespace {

using Extremes = ExtremesScan::Extremes;
using Layout = ExtremesScan::Layout;

// Each `...Order` below serves one kind of data type. Its `key` reads a scalar and returns a value that `<` sorts like
// the real-world value. `kSize` is the size of a scalar in bytes, or 0 if the keys can't be computed with vector
// instructions.

template <class Signed> struct WordOrder {
    static constexpr std::size_t kSize = sizeof(Signed);
    static Signed key(Layout const& aLayout, std::byte const* aScalar)
    {
        return Signed((readUnaligned<Signed>(aScalar) & Signed(aLayout.mask)) ^ Signed(aLayout.flip));
    }
};

template <class Float> struct FloatOrder {
    static constexpr std::size_t kSize = sizeof(Float);
    static Float key(Layout const&, std::byte const* aScalar) { return readUnaligned<Float>(aScalar); }
};

struct HalfOrder {
    static constexpr std::size_t kSize = 0;
    static float key(Layout const&, std::byte const* aScalar)
    {
        return half_scalar::impl::convertHalfToSingle(readUnaligned<half_t>(aScalar));
    }
};

struct ScaledDoubleOrder {
    static constexpr std::size_t kSize = 0;
    static double key(Layout const& aLayout, std::byte const* aScalar)
    {
        return mpr::toDouble({aScalar, aLayout.type});
    }
};

/// Stored integers of more than 64 bits.
struct ChunksOrder {
    struct Key {
        std::int64_t top;
        std::byte const* chunks;
        std::size_t topOffset;

        bool operator<(Key const& aOther) const
        {
            if (top != aOther.top) return top < aOther.top;
            for (std::size_t offset = topOffset; offset != 0;) {
                offset -= 8;
                const auto own = readUnaligned<std::uint64_t>(chunks + offset);
                const auto other = readUnaligned<std::uint64_t>(aOther.chunks + offset);
                if (own != other) return own < other;
            }
            return false;
        }
    };

    static constexpr std::size_t kSize = 0;
    static Key key(Layout const& aLayout, std::byte const* aScalar)
    {
        const std::size_t topOffset = aLayout.size - 8;
        return {WordOrder<std::int64_t>::key(aLayout, aScalar + topOffset), aScalar, topOffset};
    }
};

/// Returns the smallest scalar below `aLimits.min` and the largest above `aLimits.max`, comparing them one by one.
template <class Order>
Extremes scanScalars(Layout const& aLayout, Extremes aLimits, std::byte const* aData, std::size_t aCount)
{
    const std::size_t size = Order::kSize != 0 ? Order::kSize : aLayout.size;
    auto low = Order::key(aLayout, aLimits.min), high = Order::key(aLayout, aLimits.max);
    Extremes found;
    for (std::byte const* const end = aData + aCount * size; aData != end; aData += size) {
        const auto key = Order::key(aLayout, aData);
        if (key < low) {
            low = key;
            found.min = aData;
        }
        if (high < key) { // a scalar exceeds both limits if the design minimum lies above the maximum
            high = key;
            found.max = aData;
        }
    }
    return found;
}

constexpr std::size_t kBlockLength = 128;

/// Whether a block holds a scalar beyond the limits. The loop has no branch and so compiles to vector instructions.
template <class Order>
KTVARNEX_FOR_EACH_CPU bool exceedsLimits(Layout const& aLayout, Extremes aLimits, std::byte const* aBlock)
{
    using Key = decltype(Order::key(aLayout, aBlock));
    const Key low = Order::key(aLayout, aLimits.min), high = Order::key(aLayout, aLimits.max);
    std::conditional_t<std::is_integral_v<Key>, Key, int> exceeds = 0;
    for (std::size_t index = 0; index < kBlockLength; ++index) {
        const Key key = Order::key(aLayout, aBlock + index * Order::kSize);
        exceeds |= int(key < low) | int(high < key);
    }
    return exceeds != 0;
}

/// Returns `aFound`, with each missing extreme taken from `aOthers`.
Extremes orElse(Extremes aFound, Extremes aOthers)
{
    return {aFound.min != nullptr ? aFound.min : aOthers.min, aFound.max != nullptr ? aFound.max : aOthers.max};
}

/// Skips the blocks that hold no new extreme, which is most blocks of a typical signal. It is not inlined, so that the
/// check of a short buffer need not save registers for it.
template <class Order>
[[gnu::noinline]] Extremes scanBlocks(Layout const& aLayout, Extremes aLimits, std::byte const* aData,
                                      std::size_t aCount)
{
    Extremes found;
    // A block that follows a new extreme is scanned without the vector test: in a rising or falling signal every block
    // holds a new extreme, and the test would only add work.
    bool expectsExtreme = false;
    for (; aCount >= kBlockLength; aCount -= kBlockLength, aData += kBlockLength * Order::kSize) {
        if (!expectsExtreme && !exceedsLimits<Order>(aLayout, aLimits, aData)) continue;
        const Extremes inBlock = scanScalars<Order>(aLayout, aLimits, aData, kBlockLength);
        expectsExtreme = inBlock.min != nullptr || inBlock.max != nullptr;
        found = orElse(inBlock, found);
        aLimits = orElse(found, aLimits);
    }
    return orElse(scanScalars<Order>(aLayout, aLimits, aData, aCount), found);
}

template <class Order>
Extremes scan(Layout const& aLayout, Extremes aLimits, std::byte const* aData, std::size_t aCount)
{
    if constexpr (Order::kSize != 0)
        if (aCount >= kBlockLength) return scanBlocks<Order>(aLayout, aLimits, aData, aCount);
    return scanScalars<Order>(aLayout, aLimits, aData, aCount);
}

auto chooseScan(Layout const& aLayout)
{
    if (isDoubleMode(aLayout.type)) return scan<FloatOrder<double>>;
    if (isSingleMode(aLayout.type)) return scan<FloatOrder<float>>;
    if (isHalf(aLayout.type)) return scan<HalfOrder>;
    if (isScaledDouble(aLayout.type)) return scan<ScaledDoubleOrder>;
    switch (aLayout.size) {
    case 1: return scan<WordOrder<std::int8_t>>;
    case 2: return scan<WordOrder<std::int16_t>>;
    case 4: return scan<WordOrder<std::int32_t>>;
    case 8: return scan<WordOrder<std::int64_t>>;
    default: return scan<ChunksOrder>;
    }
}

Layout layoutOf(fxpDataTypeProp const& aType)
{
    const std::size_t size = fxpDataTypeProp_GetSize(&aType);
    if (isFloating(aType)) return {aType, size};

    // Flipping the sign bit of the word makes signed values sort like unsigned ones. Flipping the top bit of the
    // container then makes them sort like signed machine integers. A boolean is compared by its whole byte.
    const int bits = isBoolean(aType) ? 8 : (aType.wordLength - 1) % 64 + 1;
    const std::uint64_t signBit = isSigned(aType) ? std::uint64_t{1} << (bits - 1) : 0;
    const std::uint64_t topBit = std::uint64_t{1} << (8 * std::min<std::size_t>(size, 8) - 1);
    return {aType, size, std::uint64_t(lowBits(bits)), signBit ^ topBit};
}

} // namespace

ExtremesScan::ExtremesScan(fxpDataTypeProp const& aType) : fLayout(layoutOf(aType)), fScan(chooseScan(fLayout)) {}

Extremes ExtremesScan::findDataMinMax(std::byte const* aData, std::size_t aCount) const
{
    for (; aCount != 0; --aCount, aData += size()) {
        if (mpr::isNaN({aData, type()})) continue;
        const Extremes first = {aData, aData};
        return orElse(findBeyond(first, aData, aCount), first);
    }
    return {};
}
