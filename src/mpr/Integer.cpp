/*
 * Implements integers without a size limit: a value sits in a 128-bit machine integer, or in a
 * shared multiprecision number if that is too short. The methods test fLong to see which form they
 * have. Results computed in the long form pass through of(), which returns to the short form when
 * the magnitude is below 2^127.
 */
#include "mpr/Integer.h"

#include <boost/multiprecision/cpp_int.hpp>

#include <algorithm>
#include <utility>

namespace mp = boost::multiprecision;

struct Integer::Long {
    mp::cpp_int fValue;
};

// Negating after the conversion is modulo 2^128, so even -2^127, which has no positive Int128,
// gives 2^127.
static Uint128 magnitude(Int128 aValue) { return aValue < 0 ? -Uint128(aValue) : Uint128(aValue); }

Integer::Long Integer::asLong() const { return fLong ? *fLong : Long{fShort}; }

Integer Integer::of(Long aValue)
{
    // -2^127 would fit as well, but two forms of one value are one too many to think of.
    if (aValue.fValue.is_zero() || mp::msb(abs(aValue.fValue)) < 127) return static_cast<Int128>(aValue.fValue);
    Integer result;
    // The number is const, so copies of an Integer can share it.
    result.fLong = std::make_shared<Long const>(std::move(aValue));
    return result;
}

Integer Integer::ofStored(Int128 aBits, bool aIsSigned)
{
    // An unsigned word with its top bit set looks negative here: all 128 bits set must become
    // 2^128 - 1, not -1.
    return aIsSigned || aBits >= 0 ? Integer(aBits) : of({Uint128(aBits)});
}

int Integer::sign() const { return fLong ? fLong->fValue.sign() : (fShort > 0) - (fShort < 0); }

std::int64_t Integer::length() const
{
    return fLong ? std::int64_t(mp::msb(abs(fLong->fValue))) + 1 : topBit(magnitude(fShort)) + 1;
}

std::int64_t Integer::trailingZeros() const
{
    return fLong ? std::int64_t(mp::lsb(abs(fLong->fValue))) : topBit(Uint128(fShort & -fShort));
}

std::uint64_t Integer::magnitudeWord(std::int64_t aIndex) const
{
    if (fLong) return static_cast<std::uint64_t>((abs(fLong->fValue) >> (64 * aIndex)) & ~std::uint64_t{0});
    // A machine shift by 128 bits or more is undefined, so words above the second are answered
    // without one.
    return aIndex > 1 ? 0 : std::uint64_t(magnitude(fShort) >> (64 * aIndex));
}

Int128 Integer::lowBits128() const
{
    if (!fLong) return fShort;
    // Negating the masked magnitude modulo 2^128 gives the two's complement bits: -(2^128 + 5)
    // gives -5.
    const Uint128 bits = static_cast<Uint128>(abs(fLong->fValue) & ~Uint128{0});
    return Int128(fLong->fValue.sign() < 0 ? -bits : bits);
}

Integer Integer::longer(Operation aOperation, Integer const& aLeft, Integer const& aRight)
{
    const mp::cpp_int left = aLeft.asLong().fValue, right = aRight.asLong().fValue;
    switch (aOperation) {
    case Operation::add: return of({left + right});
    case Operation::subtract: return of({left - right});
    case Operation::multiply: return of({left * right});
    case Operation::divide: break;
    }
    // Division drops the fraction toward zero, so negative quotients aren't floored; a zero
    // divisor throws.
    return of({left / right});
}

std::strong_ordering Integer::compareLonger(Integer const& aLeft, Integer const& aRight)
{
    return aLeft.asLong().fValue.compare(aRight.asLong().fValue) <=> 0;
}

Integer operator<<(Integer const& aValue, std::int64_t aCount)
{
    if (!aValue.fLong && aValue.length() + aCount < 127) return aValue.fShort << aCount;
    // Zero is returned as it is, so a huge count doesn't build a long number.
    return aValue.sign() == 0 ? aValue : Integer::of({aValue.asLong().fValue << aCount});
}

Integer operator>>(Integer const& aValue, std::int64_t aCount)
{
    // A shift by 127 already leaves just 0 or -1, so larger counts are cut to it.
    return aValue.fLong ? Integer::of({aValue.fLong->fValue >> aCount})
                        : aValue.fShort >> std::min<std::int64_t>(aCount, 127);
}
