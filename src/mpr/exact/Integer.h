#pragma once

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <compare>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

/// A signed integer of unlimited length. A value that fits 128 bits is held in a machine integer; a longer one is
/// immutable and shared, so copies are cheap. It has the operators of a machine integer, with a right shift that rounds
/// to floor, so that one template serves both.
class Integer {
public:
    Integer(Int128 aValue = 0) : fLow(aValue) {}

    /// Reads 128 bits as a signed or as an unsigned integer.
    static Integer ofStored(Int128 aBits, bool aIsSigned);
    /// Reads one or more 64-bit chunks, the least significant one first. If signed, the top bit of the last is the
    /// sign.
    static Integer ofChunks(std::span<std::uint64_t const> aChunks, bool aIsSigned);
    /// Fills the chunks in the same order with the value in two's complement, sign-extended or cut.
    void toChunks(std::span<std::uint64_t> aChunks) const;

    /// Whether the value fits a signed 128-bit integer, which `asShort` then returns.
    bool isShort() const { return fLong == nullptr; }
    Int128 asShort() const { return fLow; }

    /// -1, 0 or 1.
    int sign() const { return (*this > 0) - (*this < 0); }
    /// The number of bits of the magnitude, 0 for zero.
    std::int64_t length() const;
    /// The number of trailing zero bits. The value must not be 0.
    std::int64_t trailingZeros() const;
    /// Returns one 64-bit word of the magnitude; word 0 is the least significant.
    std::uint64_t magnitudeWord(std::int64_t aIndex) const;
    /// The lowest 128 bits in two's complement.
    Int128 lowBits128() const { return fLow; }

    friend Integer operator+(Integer const& aLeft, Integer const& aRight)
    {
        Int128 sum;
        if (bothShort(aLeft, aRight) && !__builtin_add_overflow(aLeft.fLow, aRight.fLow, &sum)) return sum;
        return longer(Operation::add, aLeft, aRight);
    }
    friend Integer operator-(Integer const& aLeft, Integer const& aRight)
    {
        Int128 difference;
        if (bothShort(aLeft, aRight) && !__builtin_sub_overflow(aLeft.fLow, aRight.fLow, &difference))
            return difference;
        return longer(Operation::subtract, aLeft, aRight);
    }
    friend Integer operator*(Integer const& aLeft, Integer const& aRight)
    {
        Int128 product;
        if (bothShort(aLeft, aRight) && !__builtin_mul_overflow(aLeft.fLow, aRight.fLow, &product)) return product;
        return longer(Operation::multiply, aLeft, aRight);
    }
    /// Truncates towards zero. The divisor must not be 0.
    friend Integer operator/(Integer const& aLeft, Integer const& aRight)
    {
        if (bothShort(aLeft, aRight) && aRight.fLow != -1) return aLeft.fLow / aRight.fLow;
        return longer(Operation::divide, aLeft, aRight);
    }
    friend Integer operator%(Integer const& aLeft, Integer const& aRight) { return aLeft - aLeft / aRight * aRight; }
    friend Integer operator<<(Integer const& aValue, std::int64_t aCount)
    {
        const std::int64_t high = std::int64_t(aValue.fLow >> 64);
        if (aValue.isShort() && aCount < 64 && high << aCount >> aCount == high) return aValue.fLow << aCount;
        return aValue.shiftedFar(aCount);
    }
    friend Integer operator>>(Integer const& aValue, std::int64_t aCount);
    friend Integer operator~(Integer const& aValue) { return Integer(-1) - aValue; }
    friend Integer operator-(Integer const& aValue) { return Integer(0) - aValue; }
    /// Bit by bit in two's complement, as if the sign were repeated without end.
    friend Integer operator&(Integer const& aLeft, Integer const& aRight);
    friend Integer operator|(Integer const& aLeft, Integer const& aRight);
    friend Integer operator^(Integer const& aLeft, Integer const& aRight);
    /// Masks the lowest 64 bits only. For a wider or a negative mask, convert it to `Integer` first.
    friend std::uint64_t operator&(Integer const& aValue, std::uint64_t aMask)
    {
        return std::uint64_t(aValue.fLow) & aMask;
    }

    friend bool operator==(Integer const& aLeft, Integer const& aRight) { return (aLeft <=> aRight) == 0; }
    friend std::strong_ordering operator<=>(Integer const& aLeft, Integer const& aRight)
    {
        return bothShort(aLeft, aRight) ? aLeft.fLow <=> aRight.fLow : compareLonger(aLeft, aRight);
    }

    /// The width of a signed machine integer that would hold the value with one bit to spare.
    friend std::int64_t bitsOf(Integer const& aValue) { return aValue.length() + 2; }

private:
    struct Long;
    enum class Operation { add, subtract, multiply, divide };

    static bool bothShort(Integer const& aLeft, Integer const& aRight) { return !aLeft.fLong && !aRight.fLong; }
    static Integer longer(Operation aOperation, Integer const& aLeft, Integer const& aRight);
    static std::strong_ordering compareLonger(Integer const& aLeft, Integer const& aRight);
    static Integer of(Long aValue);
    Long asLong() const;
    Integer shiftedFar(std::int64_t aCount) const;

    static const Long kUnsigned;

    Int128 fLow;
    std::shared_ptr<Long const> fLong; ///< null if `fLow` is the value; `kUnsigned` if `fLow`, read as unsigned, is
};

/// Returns the magnitude in lower-case hexadecimal digits, with leading zeros if it has fewer than `aFewest`.
std::string hexDigits(Integer const& aValue, std::size_t aFewest = 1);
