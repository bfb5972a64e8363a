/*
 * Adds, sums and multiplies arrays in plain 8-, 16- and 32-bit integers, and multiplies matrices
 * also in doubles and singles. The entry points at the end test types and layout before a loop
 * runs, except `sumLeadingBlocks`, whose caller must do it. `withMachineInteger` then turns a type
 * descriptor into a template argument for the loops. Element-wise sums go through a buffer that is
 * dropped on overflow. Running totals are bounded block by block with a `Watch`, and integer
 * matrices with several outputs by their greatest magnitudes before the output is touched.
 * Products of short words need no check, as 32 bits hold them.
 */
#include "fx1/fxp_util/loops/blockArithmetic.h"

#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"
#include "util/forEachCpu.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <type_traits>

namespace {

/// How many elements are computed before it is known whether they fit.
constexpr std::size_t kBlock = 1024;

/// Calls with a machine integer of a type's length and sign.
template <class Call> auto withMachineInteger(fxpDataTypeProp const& aType, Call const& aCall)
{
    // Any length other than 8 or 16 counts as 32, so the type must have passed
    // `holdsMachineIntegers`. The argument of the call only carries its type; its value is 0.
    switch (aType.wordLength) {
    case 8: return isSigned(aType) ? aCall(std::int8_t{}) : aCall(std::uint8_t{});
    case 16: return isSigned(aType) ? aCall(std::int16_t{}) : aCall(std::uint16_t{});
    default: return isSigned(aType) ? aCall(std::int32_t{}) : aCall(std::uint32_t{});
    }
}

/// An aligned element in a caller's buffer, which the caller may have declared with any type.
template <class Value> using Element [[gnu::may_alias]] = Value;
template <class Value> auto elements(void const* aData) { return static_cast<Element<Value> const*>(aData); }
template <class Value> auto elements(void* aData) { return static_cast<Element<Value>*>(aData); }

/// Returns false, with nothing written, when a sum overflows.
template <bool kIsSubtracted, class Out, class In> bool accumulate(void* aOut, void const* aIn, std::size_t aCount)
{
    using Bits = std::make_unsigned_t<Out>;
    auto const* const out = elements<Out>(static_cast<void const*>(aOut));
    auto const* const in = elements<In>(aIn);
    // The buffer limits `aCount` to `kBlock`.
    Bits sums[kBlock], lost = 0; // an overflow sets the highest bit
    for (std::size_t index = 0; index < aCount; ++index) {
        const Bits first = Bits(out[index]), second = Bits(Out(in[index]));
        const Bits sum = Bits(kIsSubtracted ? first - second : first + second);
        // A signed sum overflows when both operands differ from it in sign, a signed difference
        // when the operands differ in sign and the result differs from the first. In 8 bits, 100 +
        // 100 gives 0xC8, and 0x64 ^ 0xC8 = 0xAC has the highest bit set. Unsigned, a borrow or a
        // sum below its operand is spread over all bits by the negation.
        if constexpr (std::is_signed_v<Out>)
            lost |= Bits((first ^ sum) & (kIsSubtracted ? first ^ second : second ^ sum));
        else
            lost |= Bits(-Bits(kIsSubtracted ? first < second : sum < first));
        sums[index] = sum;
    }
    if (std::make_signed_t<Out>(lost) < 0) return false;
    // All inputs have been read by now, so `aIn` may be the output itself.
    std::memcpy(aOut, sums, aCount * sizeof(Out));
    return true;
}

/// A power of two that no element exceeds, whatever its sign.
std::int64_t magnitudeLimit(void const* aIn, fxpDataTypeProp const& aType, std::size_t aCount)
{
    return withMachineInteger(aType, [&]<class In>(In) {
        auto const* const in = elements<In>(aIn);
        std::make_unsigned_t<In> bits = 0;
#pragma GCC unroll 4
        for (std::size_t index = 0; index < aCount; ++index) {
            const In value = in[index];
            // A negative value is complemented, which gives its magnitude less 1: -128 becomes
            // 127, of 7 bits, and the limit 2^7 = 128 still covers it. The OR of all values is as
            // wide as the widest of them, so no maximum has to be tracked.
            bits |= std::is_signed_v<In> ? value ^ In(-(value < 0)) : value;
        }
        // The limit is at least 1, also when all elements are 0.
        return std::int64_t{1} << std::bit_width(bits);
    });
}

/// Detects integers outside -2^aBits to 2^aBits - 1. It takes two instructions a value, so a loop can check its inputs
/// while it computes.
template <class In> class Watch {
public:
    // The offset moves the permitted signed values to 0 and up, so that any other sets a bit at
    // `fWidth` or above. With 3 bits in an int16, the width is 4 and the offset 8: -8 becomes 0
    // and 7 becomes 15, but 8 becomes 16 and -9 wraps to 65535. Where the width reaches the whole
    // word, nothing can lie outside. `fUp` is computed from `fWidth`, which must therefore stay
    // declared before it.
    explicit Watch(int aBits)
        : fWidth(std::min(aBits + std::is_signed_v<In>, 8 * int(sizeof(In)))),
          fUp(std::is_signed_v<In> ? Bits(Bits{1} << (fWidth - 1)) : Bits{0})
    {
    }
    void see(In aValue) { fSeen |= Bits(Bits(aValue) + fUp); }
    // Widened to 64 bits because `fWidth` may be 32, and shifting a 32-bit word that far is
    // undefined.
    bool hasSeenOthers() const { return std::uint64_t{fSeen} >> fWidth != 0; }

private:
    using Bits = std::make_unsigned_t<In>;
    int fWidth;
    Bits fUp, fSeen = 0;
};

/// How much can be added to a stored integer, or subtracted, before it exceeds a limit or 32 signed bits.
std::int64_t roomFor(std::int64_t aGreatest, std::int64_t aStored)
{
    // One bound serves both directions, since a signed type reaches one further down than up. The
    // result is 0 or negative when the stored value has used up the limit.
    return std::min<std::int64_t>(aGreatest, INT32_MAX) - std::abs(aStored);
}

/// Never inline, also where it isn't cloned: the compiler would interchange this loop and its caller's.
template <class In, class Total>
[[gnu::noinline]] KTVARNEX_FOR_EACH_CPU void
addMultiple(Element<Total>* __restrict aOut, Element<In> const* __restrict aIn, In aFactor, std::size_t aCount)
{
    for (std::size_t index = 0; index < aCount; ++index) aOut[index] += Total(aFactor) * Total(aIn[index]);
}
template <class In, class Total>
Total multiplyRow(Element<In> const* aRow, Element<In> const* aColumn, std::size_t aCount)
{
    Total total = 0;
    for (std::size_t index = 0; index < aCount; ++index) total += Total(aColumn[index]) * Total(aRow[index]);
    return total;
}

/// The innermost loop runs down a column, so that it vectorises. A single row is multiplied as a dot product instead.
template <class In, class Total>
void multiplyMatrices(void* aOut, void const* aFirst, void const* aSecond, std::size_t aRows, std::size_t aCommon,
                      std::size_t aColumns)
{
    auto* out = elements<Total>(aOut);
    auto const* const first = elements<In>(aFirst);
    auto const* second = elements<In>(aSecond);
    std::memset(aOut, 0, aRows * aColumns * sizeof(Total));
    // The matrices lie column by column, so `second` advances by one of its columns for each
    // column of the output. Column k of the first matrix starts at `k * aRows`; with a single row
    // its elements are adjacent, as `multiplyRow` needs. Both branches add the terms by rising k,
    // which keeps the rounding of floating sums the same.
    for (std::size_t column = 0; column < aColumns; ++column, out += aRows, second += aCommon) {
        if (aRows == 1)
            *out = multiplyRow<In, Total>(first, second, aCommon);
        else
            for (std::size_t k = 0; k < aCommon; ++k) addMultiple(out, first + k * aRows, second[k], aRows);
    }
}

/// Multiplies one row by one column, checking the magnitudes in the same pass. False when the sum might overflow.
KTVARNEX_FOR_EACH_CPU bool multiplyLongRow(std::int32_t& aOut, void const* aRow, void const* aColumn,
                                           fxpDataTypeProp const& aInType, std::size_t aCount)
{
    return withMachineInteger(aInType, [&]<class In>(In) {
        // Products are formed before the inputs are checked, so those that could overflow are unsigned.
        using Factor = std::conditional_t<std::is_signed_v<In> && sizeof(In) <= 2, std::int32_t, std::uint32_t>;
        auto const *const row = elements<In>(aRow), *const column = elements<In>(aColumn);
        aOut = 0;
        for (std::size_t start = 0; start < aCount; start += kBlock) {
            const std::size_t count = std::min(aCount - start, kBlock);
            // Each product may use an equal share of the room that is left. Factors of magnitudes
            // up to the power of two with half the exponent keep to it: for a first block of 1024,
            // the share is 2097151, its top bit 20, and so factors up to 2^10 give products up to
            // 2^20 and a sum up to 2^30.
            const std::int64_t share = roomFor(INT32_MAX, aOut) / std::int64_t(count);
            if (share <= 0) return false;
            Watch<In> watch(topBit(Uint128(share)) / 2);
            std::uint32_t total = 0;
            for (std::size_t index = start; index < start + count; ++index) {
                watch.see(row[index]);
                watch.see(column[index]);
                total += std::uint32_t(Factor(row[index]) * Factor(column[index]));
            }
            if (watch.hasSeenOthers()) return false;
            // Now that the factors are known to be small, the true sum of the block fits 32 signed
            // bits, and the wrapped one equals it. On a false return, `aOut` holds a partial total
            // that the caller has to discard.
            aOut += std::int32_t(total);
        }
        return true;
    });
}

KTVARNEX_FOR_EACH_CPU bool accumulateBlock(void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                                           fxpDataTypeProp const& aInType, std::size_t aCount, bool aIsSubtracted)
{
    return withMachineInteger(aOutType, [&]<class Out>(Out) {
        return withMachineInteger(aInType, [&]<class In>(In) {
            // Keeps the pairs in which every input value fits the output's type. The others must
            // compile too, as both types are chosen at run time, and they get no loop.
            if constexpr (std::is_signed_v<Out> == std::is_signed_v<In>
                              ? sizeof(Out) >= sizeof(In)
                              : std::is_signed_v<Out> && sizeof(Out) > sizeof(In))
                return aIsSubtracted ? accumulate<true, Out, In>(aOut, aIn, aCount)
                                     : accumulate<false, Out, In>(aOut, aIn, aCount);
            return false;
        });
    });
}

KTVARNEX_FOR_EACH_CPU std::uint64_t sumBlocks(std::int64_t& aTotal, std::int64_t aGreatest, void const* aIn,
                                              fxpDataTypeProp const& aInType, std::uint64_t aCount)
{
    return withMachineInteger(aInType, [&]<class In>(In) {
        auto const* const in = elements<In>(aIn);
        for (std::uint64_t start = 0; start < aCount; start += kBlock) {
            const std::size_t count = std::min<std::uint64_t>(aCount - start, kBlock);
            // As there is one factor here, the whole top bit of the share serves as the limit.
            // From a total of 0 with 1024 elements, inputs from -2^20 to 2^20 - 1 pass, and 8- or
            // 16-bit words can't fail. With a greatest total of 127 the share of 1024 elements is
            // 0, and the sum ends before the block.
            const std::int64_t share = roomFor(aGreatest, aTotal) / std::int64_t(count);
            if (share <= 0) return start;
            Watch<In> watch(topBit(Uint128(share)));
            std::uint32_t sum = 0;
            for (std::size_t index = start; index < start + count; ++index) {
                watch.see(in[index]);
                sum += std::uint32_t(in[index]);
            }
            // The block's sum is dropped, so `aTotal` covers just the elements before `start`, and
            // the caller can go on from there.
            if (watch.hasSeenOthers()) return start;
            aTotal += std::int32_t(sum);
        }
        return aCount;
    });
}

KTVARNEX_FOR_EACH_CPU void multiplyShortWords(void* aOut, void const* aFirst, fxpDataTypeProp const& aFirstType,
                                              void const* aSecond, fxpDataTypeProp const& aSecondType,
                                              std::size_t aCount)
{
    withMachineInteger(aFirstType, [&]<class First>(First) {
        withMachineInteger(aSecondType, [&]<class Second>(Second) {
            // Two unsigned words need an unsigned product: 65535 * 65535 = 4294836225 exceeds 31
            // bits. With one signed factor, the extreme is -32768 * 65535 = -2147450880, which an
            // int32 holds.
            if constexpr (sizeof(First) <= 2 && sizeof(Second) <= 2) {
                using Product = std::conditional_t<std::is_signed_v<First> || std::is_signed_v<Second>, std::int32_t,
                                                   std::uint32_t>;
                auto* const __restrict out = elements<Product>(aOut);
                auto const* const __restrict first = elements<First>(aFirst);
                auto const* const __restrict second = elements<Second>(aSecond);
                for (std::size_t index = 0; index < aCount; ++index)
                    out[index] = Product(first[index]) * Product(second[index]);
            }
        });
    });
}

/// Whether the elements are real and aligned to their size.
bool isRealAndAligned(ArrayView aView)
{
    // The mask of the low address bits works because the sizes in question are powers of two.
    return aView.array.isComplex == 0 &&
           (reinterpret_cast<std::uintptr_t>(aView.data) & (aView.array.elementSize - 1)) == 0;
}

} // namespace

bool holdsMachineIntegers(ArrayView aArray)
{
    fxpDataTypeProp const& type = *aArray.array.dataType;
    return isFixedPoint(type) && isBinaryPoint(type) &&
           (type.wordLength == 8 || type.wordLength == 16 || type.wordLength == 32) && isRealAndAligned(aArray);
}

bool extends(fxpDataTypeProp const& aType, fxpDataTypeProp const& aOther)
{
    // Between different signs, only unsigned into a longer signed type works: 255 of a uint8 fits
    // an int16, but not an int8.
    const int room = aType.wordLength - aOther.wordLength;
    return aType.fixedExponent == aOther.fixedExponent &&
           (isSigned(aType) == isSigned(aOther) ? room >= 0 : isSigned(aType) && room > 0);
}

std::uint64_t accumulateLeadingBlocks(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aIn, bool aIsSubtracted)
{
    fxpDataTypeProp const &type = *aOutArray.dataType, &inType = *aIn.array.dataType;
    if (!holdsMachineIntegers({aOut, aOutArray}) || !holdsMachineIntegers(aIn) || !extends(type, inType)) return 0;
    // A block that overflows stays unwritten as a whole. With 3000 elements and an overflow at
    // index 1500, the result is 1024.
    for (std::uint64_t start = 0; start < aOutArray.numElements; start += kBlock)
        if (!accumulateBlock(static_cast<char*>(aOut) + start * aOutArray.elementSize, type,
                             static_cast<char const*>(aIn.data) + start * aIn.array.elementSize, inType,
                             std::min<std::uint64_t>(aOutArray.numElements - start, kBlock), aIsSubtracted))
            return start;
    return aOutArray.numElements;
}

std::uint64_t sumLeadingBlocks(std::int64_t& aTotal, std::int64_t aGreatest, void const* aIn,
                               fxpDataTypeProp const& aInType, std::uint64_t aCount)
{
    return sumBlocks(aTotal, aGreatest, aIn, aInType, aCount);
}

bool multiplyExactly(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aFirst, ArrayView aSecond)
{
    // A single element that is to be repeated is refused here unless the output has one element
    // too. Inputs of at most 2 bytes are shorter than the output's 4, so `suitsFastRoad` has not
    // let them share its memory, and `__restrict` holds in the loop.
    for (const ArrayView factor : {aFirst, aSecond})
        if (factor.array.numElements != aOutArray.numElements || factor.array.elementSize > 2 ||
            !holdsMachineIntegers(factor))
            return false;
    fxpDataTypeProp const &out = *aOutArray.dataType, &first = *aFirst.array.dataType,
                          &second = *aSecond.array.dataType;
    // The full product has the sum of the lengths and of the exponents. Two uint16 make 32
    // unsigned bits, which an int32 output doesn't extend, whereas two uint8 make 16 and fit it.
    if (!holdsMachineIntegers({aOut, aOutArray}) ||
        !extends(out, makeFixedPoint(isSigned(first) || isSigned(second), first.wordLength + second.wordLength,
                                     first.fixedExponent + second.fixedExponent)) ||
        out.wordLength != 32)
        return false;
    multiplyShortWords(aOut, aFirst.data, first, aSecond.data, second, aOutArray.numElements);
    return true;
}

bool multiplyMatrixBlock(void* aOut, fxpArrayProp_tag const& aOutArray, ArrayView aFirst, ArrayView aSecond)
{
    const ArrayView outView = {aOut, aOutArray};
    fxpDataTypeProp const &out = *aOutArray.dataType, &first = *aFirst.array.dataType,
                          &second = *aSecond.array.dataType;
    // The second matrix must have `common` rows; that isn't compared here.
    const std::size_t rows = aOutArray.numRows, columns = aOutArray.numColumns, common = aFirst.array.numColumns;
    const auto multiplyIn = [&]<class In, class Total>(In, Total) {
        multiplyMatrices<In, Total>(aOut, aFirst.data, aSecond.data, rows, common, columns);
        return true;
    };
    if (sameType(out, first) && sameType(out, second) && isRealAndAligned(outView) && isRealAndAligned(aFirst) &&
        isRealAndAligned(aSecond)) {
        if (isDoubleMode(out)) return multiplyIn(double{}, double{});
        if (isSingleMode(out)) return multiplyIn(float{}, float{});
    }
    if (!holdsMachineIntegers(outView) || !holdsMachineIntegers(aFirst) || !holdsMachineIntegers(aSecond) ||
        out.wordLength != 32 || out.fixedExponent != first.fixedExponent + second.fixedExponent ||
        first.wordLength != second.wordLength || isSigned(first) != isSigned(second) ||
        (isSigned(first) && !isSigned(out)))
        return false;
    if (rows == 1 && columns == 1) {
        // A local total keeps the output untouched if the row is given up halfway.
        std::int32_t result;
        if (!multiplyLongRow(result, aFirst.data, aSecond.data, first, common)) return false;
        std::memcpy(aOut, &result, sizeof result);
        return true;
    }
    // The limits of two 32-bit inputs can reach 2^32 each, hence 128 bits. With magnitudes up to
    // 100, both limits are 128, a term is at most 16384, and up to 131071 terms pass. This bounds
    // the partial sums as well. Since no limit is below 1, it also bounds each factor, so a uint32
    // converts to int32 unchanged.
    const Int128 largestTerm = Int128(magnitudeLimit(aFirst.data, first, rows * common)) *
                               magnitudeLimit(aSecond.data, second, common * columns);
    return largestTerm * Int128(common) <= INT32_MAX &&
           withMachineInteger(first, [&](auto aIn) { return multiplyIn(aIn, std::int32_t{}); });
}
