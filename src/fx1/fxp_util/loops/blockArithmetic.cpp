#include "fx1/fxp_util/loops/blockArithmetic.h"

#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <type_traits>

namespace {

/// Calls with a machine integer of a type's length and sign.
template <class Call> auto withMachineInteger(fxpDataTypeProp const& aType, Call const& aCall)
{
    switch (aType.wordLength) {
    case 8: return isSigned(aType) ? aCall(std::int8_t{}) : aCall(std::uint8_t{});
    case 16: return isSigned(aType) ? aCall(std::int16_t{}) : aCall(std::uint16_t{});
    default: return isSigned(aType) ? aCall(std::int32_t{}) : aCall(std::uint32_t{});
    }
}

/// An element of whatever type its owner gave it.
template <class Value> using Element [[gnu::may_alias]] = Value;
template <class Value> auto elements(void const* aData) { return static_cast<Element<Value> const*>(aData); }
template <class Value> auto elements(void* aData) { return static_cast<Element<Value>*>(aData); }

template <bool kIsSubtracted, class Out, class In> bool accumulate(void* aOut, void const* aIn, std::size_t aCount)
{
    using Bits = std::make_unsigned_t<Out>;
    auto const* const out = elements<Out>(static_cast<void const*>(aOut));
    auto const* const in = elements<In>(aIn);
    Bits sums[kArithmeticBlock], lost = 0; // the highest bit tells
    for (std::size_t index = 0; index < aCount; ++index) {
        const Bits first = Bits(out[index]), second = Bits(Out(in[index]));
        const Bits sum = Bits(kIsSubtracted ? first - second : first + second);
        if constexpr (std::is_signed_v<Out>)
            lost |= Bits((first ^ sum) & (kIsSubtracted ? first ^ second : second ^ sum));
        else
            lost |= Bits(-Bits(kIsSubtracted ? first < second : sum < first));
        sums[index] = sum;
    }
    if (std::make_signed_t<Out>(lost) < 0) return false;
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
            bits |= std::is_signed_v<In> ? value ^ In(-(value < 0)) : value;
        }
        return std::int64_t{1} << std::bit_width(bits);
    });
}

/// Notices integers outside -2^aBits to 2^aBits - 1 in two instructions: a loop does it besides its work.
template <class In> class Watch {
public:
    explicit Watch(int aBits)
        : fWidth(std::min(aBits + std::is_signed_v<In>, 8 * int(sizeof(In)))),
          fUp(std::is_signed_v<In> ? Bits(Bits{1} << (fWidth - 1)) : Bits{0})
    {
    }
    void see(In aValue) { fSeen |= Bits(Bits(aValue) + fUp); }
    bool hasSeenOthers() const { return std::uint64_t{fSeen} >> fWidth != 0; }

private:
    using Bits = std::make_unsigned_t<In>;
    int fWidth;
    Bits fUp, fSeen = 0;
};

/// How much can be added to a stored integer, or subtracted, before it leaves its type or a signed integer of 32 bits.
std::int64_t roomFor(fxpDataTypeProp const& aType, std::int64_t aStored)
{
    return std::min<std::int64_t>(mpr::maxStored<std::int64_t>(aType), INT32_MAX) - std::abs(aStored);
}

/// Not inline: the compiler would turn this loop and the one around it inside out.
template <class In, class Total>
[[gnu::noinline]] void addMultiple(Element<Total>* __restrict aOut, Element<In> const* __restrict aIn, In aFactor,
                                   std::size_t aCount)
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

/// Columns outside and rows innermost, so that neighbours are computed together. With a single row that would be slow.
template <class In, class Total>
void multiplyMatrices(void* aOut, void const* aFirst, void const* aSecond, std::size_t aRows, std::size_t aCommon,
                      std::size_t aColumns)
{
    auto* out = elements<Total>(aOut);
    auto const* const first = elements<In>(aFirst);
    auto const* second = elements<In>(aSecond);
    std::memset(aOut, 0, aRows * aColumns * sizeof(Total));
    for (std::size_t column = 0; column < aColumns; ++column, out += aRows, second += aCommon) {
        if (aRows == 1)
            *out = multiplyRow<In, Total>(first, second, aCommon);
        else
            for (std::size_t k = 0; k < aCommon; ++k) addMultiple(out, first + k * aRows, second[k], aRows);
    }
}

/// One output of machine integers. Blocks stay close to the processor while they are looked at and multiplied.
bool multiplyLongRow(std::int32_t& aOut, fxpDataTypeProp const& aOutType, void const* aRow, void const* aColumn,
                     fxpDataTypeProp const& aInType, std::size_t aCount)
{
    constexpr std::size_t kBlock = 2048;
    return withMachineInteger(aInType, [&]<class In>(In) {
        // Products beyond the range may come up before the watch is asked.
        using Factor = std::conditional_t<std::is_signed_v<In> && sizeof(In) <= 2, std::int32_t, std::uint32_t>;
        auto const *const row = elements<In>(aRow), *const column = elements<In>(aColumn);
        aOut = 0;
        for (std::size_t start = 0; start < aCount; start += kBlock) {
            const std::size_t count = std::min(aCount - start, kBlock);
            const std::int64_t share = roomFor(aOutType, aOut) / std::int64_t(count);
            if (share <= 0) return false;
            Watch<In> watch(topBit(Uint128(share)) / 2);
            std::uint32_t total = 0;
            for (std::size_t index = start; index < start + count; ++index) {
                watch.see(row[index]);
                watch.see(column[index]);
                total += std::uint32_t(Factor(row[index]) * Factor(column[index]));
            }
            if (watch.hasSeenOthers()) return false;
            aOut += std::int32_t(total);
        }
        return true;
    });
}

/// Whether the elements lie where the processor expects numbers of their type.
bool isAligned(void const* aData, fxpArrayProp_tag const& aArray)
{
    const std::size_t size = fxpDataTypeProp_GetSize(aArray.dataType);
    return aArray.elementSize == size && reinterpret_cast<std::uintptr_t>(aData) % size == 0;
}

} // namespace

bool holdsMachineIntegers(void const* aData, fxpArrayProp_tag const& aArray)
{
    fxpDataTypeProp const& type = *aArray.dataType;
    return isFixedPoint(type) && isBinaryPoint(type) &&
           (type.wordLength == 8 || type.wordLength == 16 || type.wordLength == 32) && aArray.isComplex == 0 &&
           aArray.isDiscontiguous == 0 && isAligned(aData, aArray);
}

bool extends(fxpDataTypeProp const& aType, fxpDataTypeProp const& aOther)
{
    const int room = aType.wordLength - aOther.wordLength;
    return aType.fixedExponent == aOther.fixedExponent &&
           (isSigned(aType) == isSigned(aOther) ? room >= 0 : isSigned(aType) && room > 0);
}

bool accumulateBlock(void* aOut, fxpDataTypeProp const& aOutType, void const* aIn, fxpDataTypeProp const& aInType,
                     std::size_t aCount, bool aIsSubtracted)
{
    return withMachineInteger(aOutType, [&]<class Out>(Out) {
        return withMachineInteger(aInType, [&]<class In>(In) {
            if constexpr (std::is_signed_v<Out> == std::is_signed_v<In>
                              ? sizeof(Out) >= sizeof(In)
                              : std::is_signed_v<Out> && sizeof(Out) > sizeof(In))
                return aIsSubtracted ? accumulate<true, Out, In>(aOut, aIn, aCount)
                                     : accumulate<false, Out, In>(aOut, aIn, aCount);
            return false;
        });
    });
}

bool sumBlock(fxpScalarOversized& aTotal, fxpDataTypeProp const& aTotalType, void const* aIn,
              fxpDataTypeProp const& aInType, std::size_t aCount)
{
    const std::int64_t total = std::int64_t(loadStored(aTotal, aTotalType));
    const std::int64_t share = roomFor(aTotalType, total) / std::int64_t(aCount);
    if (share <= 0) return false;
    std::uint32_t sum = 0;
    const bool fits = withMachineInteger(aInType, [&]<class In>(In) {
        auto const* const in = elements<In>(aIn);
        Watch<In> watch(topBit(Uint128(share)));
        std::uint32_t added = 0;
        for (std::size_t index = 0; index < aCount; ++index) {
            watch.see(in[index]);
            added += std::uint32_t(in[index]);
        }
        sum = added;
        return !watch.hasSeenOthers();
    });
    if (!fits) return false;
    storeBits(aTotal, aTotalType, Uint128(Int128{total} + std::int32_t(sum)));
    return true;
}

fxpDataTypeProp blockProductType(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return makeFixedPoint(isSigned(aFirst) || isSigned(aSecond),
                          aFirst.wordLength <= 16 && aSecond.wordLength <= 16 ? 32 : 64,
                          aFirst.fixedExponent + aSecond.fixedExponent);
}

void multiplyBlock(void* aOut, void const* aFirst, fxpDataTypeProp const& aFirstType, void const* aSecond,
                   fxpDataTypeProp const& aSecondType, std::size_t aCount)
{
    withMachineInteger(aFirstType, [&]<class First>(First) {
        withMachineInteger(aSecondType, [&]<class Second>(Second) {
            using Signed = std::conditional_t<sizeof(First) <= 2 && sizeof(Second) <= 2, std::int32_t, std::int64_t>;
            using Product = std::conditional_t<std::is_signed_v<First> || std::is_signed_v<Second>, Signed,
                                               std::make_unsigned_t<Signed>>;
            auto* const __restrict out = elements<Product>(aOut);
            auto const* const __restrict first = elements<First>(aFirst);
            auto const* const __restrict second = elements<Second>(aSecond);
            for (std::size_t index = 0; index < aCount; ++index)
                out[index] = Product(first[index]) * Product(second[index]);
        });
    });
}

bool multiplyMatrixBlock(void* aOut, fxpArrayProp_tag const& aOutArray, void const* aFirst,
                         fxpArrayProp_tag const& aFirstArray, void const* aSecond, fxpArrayProp_tag const& aSecondArray)
{
    fxpDataTypeProp const &out = *aOutArray.dataType, &first = *aFirstArray.dataType, &second = *aSecondArray.dataType;
    const std::size_t rows = aOutArray.numRows, columns = aOutArray.numColumns, common = aFirstArray.numColumns;
    if (sameType(out, first) && sameType(out, second)) {
        if (aOutArray.isComplex != 0 || aFirstArray.isComplex != 0 || aSecondArray.isComplex != 0 ||
            !isAligned(aOut, aOutArray) || !isAligned(aFirst, aFirstArray) || !isAligned(aSecond, aSecondArray))
            return false;
        if (isDoubleMode(out)) multiplyMatrices<double, double>(aOut, aFirst, aSecond, rows, common, columns);
        if (isSingleMode(out)) multiplyMatrices<float, float>(aOut, aFirst, aSecond, rows, common, columns);
        if (isDoubleMode(out) || isSingleMode(out)) return true;
    }
    if (!holdsMachineIntegers(aOut, aOutArray) || !holdsMachineIntegers(aFirst, aFirstArray) ||
        !holdsMachineIntegers(aSecond, aSecondArray) || out.wordLength != 32 ||
        out.fixedExponent != first.fixedExponent + second.fixedExponent || first.wordLength != second.wordLength ||
        isSigned(first) != isSigned(second) || (isSigned(first) && !isSigned(out)))
        return false;
    if (rows == 1 && columns == 1) {
        std::int32_t result;
        if (!multiplyLongRow(result, out, aFirst, aSecond, first, common)) return false;
        std::memcpy(aOut, &result, sizeof result);
        return true;
    }
    const Int128 largestTerm =
        Int128(magnitudeLimit(aFirst, first, rows * common)) * magnitudeLimit(aSecond, second, common * columns);
    if (largestTerm * Int128(common) > roomFor(out, 0)) return false;
    withMachineInteger(
        first, [&]<class In>(In) { multiplyMatrices<In, std::int32_t>(aOut, aFirst, aSecond, rows, common, columns); });
    return true;
}
