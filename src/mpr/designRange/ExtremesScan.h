#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstddef>
#include <cstdint>

/// Finds the smallest and the largest scalar in buffers of one type, in one pass and without allocating. Among equal
/// values it returns the first, and it skips NaNs. Bits above the word length are ignored. Scaled doubles are ordered
/// by their real-world values as doubles, so different stored values may compare equal.
class ExtremesScan {
public:
    /// The addresses of two scalars; null where there is none.
    struct Extremes {
        std::byte const* min = nullptr;
        std::byte const* max = nullptr;
    };

    /// `aType` must be a result of `mpr::measuredType`.
    explicit ExtremesScan(fxpDataTypeProp const& aType);

    /// There are no extremes if the buffer holds nothing but NaNs.
    Extremes findDataMinMax(std::byte const* aData, std::size_t aCount) const;

    /// Finds the minimum only if it lies below `aLimits.min`, and the maximum only if it lies above `aLimits.max`. Both
    /// limits are scalars of the buffer's type.
    Extremes findBeyond(Extremes aLimits, std::byte const* aData, std::size_t aCount) const
    {
        return fScan(fLayout, aLimits, aData, aCount);
    }

    fxpDataTypeProp const& type() const { return fLayout.type; }
    /// The size of one scalar in bytes.
    std::size_t size() const { return fLayout.size; }

    /// Tells the scan how to read a scalar. `(word & mask) ^ flip` turns a stored integer into a signed machine integer
    /// that sorts the same way. Above 64 bits, it applies to the most significant chunk.
    struct Layout {
        fxpDataTypeProp type;
        std::size_t size;
        std::uint64_t mask = 0, flip = 0;
    };

private:
    Layout fLayout;
    Extremes (*fScan)(Layout const&, Extremes aLimits, std::byte const* aData, std::size_t aCount);
};
