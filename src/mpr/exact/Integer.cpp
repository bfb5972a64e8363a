/*
 * Handles the values and results of `Integer` that exceed a signed 128-bit integer. The inline
 * operators come here when an operand is long or the machine operation would overflow. `asLong`
 * widens the operands to Boost integers, and `of` brings each result back to its shortest form, so
 * a value that fits is always short again. Bitwise operators instead go through 64-bit chunks in
 * two's complement. In each form `fLow` holds the lowest 128 bits.
 */
#include "mpr/exact/Integer.h"

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/text.h>

#include <boost/multiprecision/cpp_int.hpp>

#include <algorithm>
#include <cinttypes>
#include <functional>
#include <iterator>
#include <utility>
#include <vector>

namespace mp = boost::multiprecision;

/// Holds up to 256 bits, enough for the product of two 128-bit integers, without a further allocation.
struct Integer::Long {
    // The 256 bits are the room inside the object, not a limit: a longer value is allocated.
    mp::number<mp::cpp_int_backend<256>> fValue;
};

/// Only the address is used. It marks the values from 2^127 to 2^128 - 1, which then need no allocation.
const Integer::Long Integer::kUnsigned;

Integer::Long Integer::asLong() const
{
    if (!fLong) return {fLow};
    // `kUnsigned` is compared by address and its content must not be read as the value, which is
    // in `fLow`.
    return fLong.get() == &kUnsigned ? Long{Uint128(fLow)} : *fLong;
}

Integer Integer::of(Long aValue)
{
    // Negating the low bits of the magnitude gives the low bits in two's complement. So 2^127 gets
    // a negative `fLow`, differs from it, equals `low` and is marked with `kUnsigned`, while
    // -2^127 stays short. 2^128 has `low` 0 and is allocated.
    const Uint128 low = static_cast<Uint128>(abs(aValue.fValue) & ~Uint128{0});
    Integer result = Int128(aValue.fValue.sign() < 0 ? -low : low);
    if (aValue.fValue == result.fLow) return result;
    if (aValue.fValue == low)
        result.fLong = {std::shared_ptr<void>(), &kUnsigned};
    else
        result.fLong = std::make_shared<Long const>(std::move(aValue));
    return result;
}

Integer Integer::ofStored(Int128 aBits, bool aIsSigned)
{
    return aIsSigned || aBits >= 0 ? Integer(aBits) : of({Uint128(aBits)});
}

Integer Integer::ofChunks(std::span<std::uint64_t const> aChunks, bool aIsSigned)
{
    Long result;
    // Boost expects the most significant chunk first, hence the reverse iterators. It reads the
    // chunks as a magnitude.
    mp::import_bits(result.fValue, aChunks.rbegin(), aChunks.rend(), 64);
    const Integer bits = of(std::move(result));
    const bool isNegative = aIsSigned && std::int64_t(aChunks.back()) < 0;
    // The top bit is set here, so the length is the full width of the chunks. A single chunk of
    // ones gives 2^64 - 1 - 2^64 = -1.
    return isNegative ? bits - (Integer(1) << bits.length()) : bits;
}

void Integer::toChunks(std::span<std::uint64_t> aChunks) const
{
    // Boost stores sign and magnitude. The bits of a negative value are the inverted bits of its complement, which is
    // not negative.
    const bool isNegative = *this < 0;
    std::vector<std::uint64_t> bits;
    mp::export_bits((isNegative ? ~*this : *this).asLong().fValue, std::back_inserter(bits), 64, false);
    // Must precede the inversion: the zeros added here then become the repeated sign. -1 is
    // exported as 0 and ends up as ones in every chunk.
    bits.resize(aChunks.size());
    std::ranges::transform(bits, aChunks.begin(), [=](std::uint64_t aBits) { return isNegative ? ~aBits : aBits; });
}

template <class Operation>
static Integer combineBits(Integer const& aLeft, Integer const& aRight, Operation const& aOperation)
{
    // The same function object works on 128-bit integers here and on 64-bit chunks below.
    if (aLeft.isShort() && aRight.isShort()) return aOperation(aLeft.asShort(), aRight.asShort());

    const auto count = std::size_t(std::max(aLeft.length(), aRight.length()) / 64 + 1); // with room for the sign
    std::vector<std::uint64_t> left(count), right(count);
    aLeft.toChunks(left);
    aRight.toChunks(right);
    std::ranges::transform(left, right, left.begin(), aOperation);
    return Integer::ofChunks(left, true);
}

Integer operator&(Integer const& aLeft, Integer const& aRight) { return combineBits(aLeft, aRight, std::bit_and()); }
Integer operator|(Integer const& aLeft, Integer const& aRight) { return combineBits(aLeft, aRight, std::bit_or()); }
Integer operator^(Integer const& aLeft, Integer const& aRight) { return combineBits(aLeft, aRight, std::bit_xor()); }

std::int64_t Integer::length() const
{
    // A long value is never 0, for which `msb` would throw.
    return fLong ? std::int64_t(mp::msb(abs(asLong().fValue))) + 1 : topBit(magnitude(fLow)) + 1;
}

std::int64_t Integer::trailingZeros() const
{
    // `low & -low` leaves only the lowest set bit: 12 gives 4, which is bit 2. If the low half is
    // empty, as for 2^130, Boost searches the whole magnitude.
    const Uint128 low = Uint128(fLow);
    return low != 0 ? topBit(low & -low) : std::int64_t(mp::lsb(abs(asLong().fValue)));
}

std::uint64_t Integer::magnitudeWord(std::int64_t aIndex) const
{
    if (fLong) return static_cast<std::uint64_t>((abs(asLong().fValue) >> (64 * aIndex)) & ~std::uint64_t{0});
    // Shifting a 128-bit integer by 128 or more is undefined, so higher words are answered
    // directly.
    return aIndex > 1 ? 0 : std::uint64_t(magnitude(fLow) >> (64 * aIndex));
}

Integer Integer::longer(Operation aOperation, Integer const& aLeft, Integer const& aRight)
{
    // Both operands may be short: -2^127 / -1 comes here because 2^127 overflows the machine type.
    const Long left = aLeft.asLong(), right = aRight.asLong();
    switch (aOperation) {
    case Operation::add: return of({left.fValue + right.fValue});
    case Operation::subtract: return of({left.fValue - right.fValue});
    case Operation::multiply: return of({left.fValue * right.fValue});
    case Operation::divide: break;
    }
    return of({left.fValue / right.fValue});
}

std::strong_ordering Integer::compareLonger(Integer const& aLeft, Integer const& aRight)
{
    return aLeft.asLong().fValue.compare(aRight.asLong().fValue) <=> 0;
}

Integer Integer::shiftedFar(std::int64_t aCount) const { return *this == 0 ? *this : of({asLong().fValue << aCount}); }

Integer operator>>(Integer const& aValue, std::int64_t aCount)
{
    // A machine shift by 128 or more is undefined, and 127 already leaves just 0 or -1.
    return aValue.fLong ? Integer::of({aValue.asLong().fValue >> aCount})
                        : aValue.fLow >> std::min<std::int64_t>(aCount, 127);
}

std::string hexDigits(Integer const& aValue, std::size_t aFewest)
{
    std::string digits;
    // Zero has length 0, and -1 / 64 truncates to 0, so it still prints one digit. Words after the
    // first are padded to 16 digits: 2^64 prints 1 and sixteen zeros.
    for (std::int64_t word = (aValue.length() - 1) / 64; word >= 0; --word) {
        char chunk[17];
        utSNprintf(chunk, sizeof chunk, "%0*" PRIx64, digits.empty() ? 1 : 16, aValue.magnitudeWord(word));
        digits += chunk;
    }
    return std::string(aFewest - std::min(aFewest, digits.size()), '0') + digits;
}
