#pragma once

#include <ktvarnex/type_basic/modes.h>

/// One stored integer from another, in a form without branches that the compiler can vectorise. With
/// p = x * factor + bias the result is
///
///     (p + add + (p < 0 ? addNegative : 0) + (the lowest bit of p that is kept & addOdd)) >> drop
///
/// Every rounding mode is a choice of the three addends. Whoever builds a map sees to it that no sum overflows.
template <class Int> struct IntegerMap {
    Int factor = 1, bias = 0, add = 0, addNegative = 0, addOdd = 0;
    int drop = 0;

    /// Drops the `aCount` lowest bits as `mpr::shiftRounded` does; an unknown mode rounds down. Call it once, and
    /// before anything else goes into `add`.
    void setRounding(int aCount, fxpModeRounding aRounding)
    {
        drop = aCount;
        if (drop == 0) return;
        const Int half = Int{1} << (drop - 1), most = 2 * half - 1;
        switch (aRounding) {
        case FXP_ROUND_ZERO: addNegative = most; break;
        case FXP_ROUND_NEAR: add = half; break;
        case FXP_ROUND_CEIL: add = most; break;
        case FXP_ROUND_NEAR_CV: add = half, addNegative = -1; break;
        case FXP_ROUND_CONVERGENT: add = half - 1, addOdd = 1; break;
        default: break;
        }
    }

    bool isScaled() const { return factor != 1 || bias != 0; }

    /// Computes in the signed type of its argument. A loop may leave out the terms that this map doesn't have.
    template <bool kIsScaled = true, bool kHasNegative = true, bool kHasOdd = true, class Value>
    Value apply(Value aInput) const
    {
        Value value = aInput, sum = Value(add);
        if constexpr (kIsScaled) value = value * Value(factor) + Value(bias);
        if constexpr (kHasNegative) sum += (value >> (8 * sizeof(Value) - 1)) & Value(addNegative);
        if constexpr (kHasOdd) sum += (value >> drop) & Value(addOdd);
        return (value + sum) >> drop;
    }
};
