#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

/// The half-precision type with its conversions and arithmetic. It needs no support from the processor.

/// IEEE 754 binary16. Every operation computes in single precision and rounds once to half, which gives the
/// correctly rounded result of each single operation.
struct half_t {
    std::uint16_t bits = 0;
};

namespace ktvarnex {

/// Returns the bits of the nearest half, ties to even. `aBits` is an IEEE number with `kMantissa` mantissa bits and an
/// exponent biased by `kBias`. A NaN keeps only its sign.
template <class Bits, int kMantissa, int kBias> constexpr std::uint16_t roundToHalf(Bits aBits)
{
    constexpr int kTop = 8 * sizeof(Bits) - 1;
    const std::uint16_t sign = std::uint16_t((aBits >> kTop) << 15);
    const Bits magnitude = aBits & ~(Bits{1} << kTop);
    const Bits fraction = magnitude & ((Bits{1} << kMantissa) - 1);
    const int exponent = int(magnitude >> kMantissa) - kBias;

    if (exponent == kBias + 1 && fraction != 0) return sign | 0x7E00;
    if (exponent > 15) return sign | 0x7C00;
    if (exponent < -25) return sign;

    // A subnormal result keeps fewer bits. A carry out of the mantissa increments the exponent field, as it should.
    const bool normal = exponent >= -14;
    const int drop = kMantissa - 10 + (normal ? 0 : -14 - exponent);
    const Bits significand = fraction | Bits{1} << kMantissa;
    const Bits rest = significand & ((Bits{1} << drop) - 1);
    const Bits half = Bits{1} << (drop - 1);
    unsigned int result = unsigned(significand >> drop) + (normal ? unsigned(exponent + 14) << 10 : 0);
    result += rest > half || (rest == half && (result & 1) != 0);
    return std::uint16_t(sign | result);
}

} // namespace ktvarnex

namespace half_scalar {
namespace impl {

constexpr half_t convertSingleToHalf(float aValue)
{
    return {ktvarnex::roundToHalf<std::uint32_t, 23, 127>(std::bit_cast<std::uint32_t>(aValue))};
}
constexpr half_t convertDoubleToHalf(double aValue)
{
    return {ktvarnex::roundToHalf<std::uint64_t, 52, 1023>(std::bit_cast<std::uint64_t>(aValue))};
}

constexpr float convertHalfToSingle(half_t aValue)
{
    const std::uint32_t sign = std::uint32_t(aValue.bits >> 15) << 31;
    const std::uint32_t exponent = (aValue.bits >> 10) & 31;
    const std::uint32_t fraction = aValue.bits & 0x3FF;
    if (exponent == 0) {
        const float magnitude = float(fraction) * 0x1p-24f;
        return sign != 0 ? -magnitude : magnitude;
    }
    return std::bit_cast<float>(sign | (exponent == 31 ? 255 : exponent + 112) << 23 | fraction << 13);
}
constexpr double convertHalfToDouble(half_t aValue) { return double(convertHalfToSingle(aValue)); }

/// Rounds only once: an integer that a double can't hold exactly overflows a half anyway.
constexpr half_t convertInt64ToHalf(std::int64_t aValue) { return convertDoubleToHalf(double(aValue)); }

} // namespace impl

constexpr bool isfinite(half_t aValue) { return (aValue.bits & 0x7C00) != 0x7C00; }

} // namespace half_scalar

constexpr half_t operator-(half_t aValue) { return {std::uint16_t(aValue.bits ^ 0x8000)}; }

constexpr half_t operator+(half_t aLeft, half_t aRight)
{
    using namespace half_scalar::impl;
    return convertSingleToHalf(convertHalfToSingle(aLeft) + convertHalfToSingle(aRight));
}
constexpr half_t operator-(half_t aLeft, half_t aRight)
{
    using namespace half_scalar::impl;
    return convertSingleToHalf(convertHalfToSingle(aLeft) - convertHalfToSingle(aRight));
}
constexpr half_t operator*(half_t aLeft, half_t aRight)
{
    using namespace half_scalar::impl;
    return convertSingleToHalf(convertHalfToSingle(aLeft) * convertHalfToSingle(aRight));
}
constexpr half_t operator/(half_t aLeft, half_t aRight)
{
    using namespace half_scalar::impl;
    return convertSingleToHalf(convertHalfToSingle(aLeft) / convertHalfToSingle(aRight));
}
constexpr half_t& operator+=(half_t& aLeft, half_t aRight) { return aLeft = aLeft + aRight; }
constexpr half_t& operator-=(half_t& aLeft, half_t aRight) { return aLeft = aLeft - aRight; }

constexpr bool operator==(half_t aLeft, half_t aRight)
{
    return half_scalar::impl::convertHalfToSingle(aLeft) == half_scalar::impl::convertHalfToSingle(aRight);
}
