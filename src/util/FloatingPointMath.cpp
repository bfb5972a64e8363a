/*
 * Converts between half precision and float or double with the platform's routines, passing each
 * half as its raw 16-bit pattern instead of a number.
 */
#include <ktvarnex/util/FloatingPointMath.h>

#include <ktplatform/half.h>

namespace FloatingPointMath {

using namespace half_scalar::impl;

std::uint16_t single2half(float aValue) { return convertSingleToHalf(aValue).bits; }
std::uint16_t double2half(double aValue) { return convertDoubleToHalf(aValue).bits; }
float half2single(std::uint16_t aHalf) { return convertHalfToSingle({aHalf}); }
double half2double(std::uint16_t aHalf) { return convertHalfToDouble({aHalf}); }

} // namespace FloatingPointMath
