#pragma once

#include <ktvarnex/export.h>

/// Two independent implementations of each operation in half precision (IEEE 754 binary16), for a test to compare.
/// Halves are passed and returned as their 16-bit patterns. Both agree bit for bit, except that NaNs may differ in sign
/// and payload.
namespace VARNEX::testTools::HalfFloatTestTools {

// The side under test: the platform's `half_t` and its conversions.

KTVARNEX_API unsigned short testAddOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short testSubtractOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short testMultiplyOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short testDivideOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short testDoubleCastToHalf(double aValue);
KTVARNEX_API unsigned short testSingleCastToHalf(float aValue);
KTVARNEX_API double testHalfCastToDouble(unsigned short aHalf);
KTVARNEX_API float testHalfCastToSingle(unsigned short aHalf);

/// The reference: the exact result, rounded once to the nearest half, ties to even. Every NaN is quiet and has no
/// payload.
namespace baseline {

KTVARNEX_API unsigned short baselineAddOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short baselineSubtractOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short baselineMultiplyOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short baselineDivideOperation(unsigned short aFirst, unsigned short aSecond);
KTVARNEX_API unsigned short baselineDoubleCastToHalf(double aValue);
KTVARNEX_API unsigned short baselineSingleCastToHalf(float aValue);
KTVARNEX_API double baselineHalfCastToDouble(unsigned short aHalf);
KTVARNEX_API float baselineHalfCastToSingle(unsigned short aHalf);

} // namespace baseline

} // namespace VARNEX::testTools::HalfFloatTestTools
