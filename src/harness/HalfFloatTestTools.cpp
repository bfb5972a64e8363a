/*
 * Runs half-precision arithmetic and casts on raw 16-bit patterns, so that results can be compared
 * bit for bit. Each operator wraps its patterns in half_t and unwraps the result.
 */
#include <ktvarnex/harness/HalfFloatTestTools.h>

#include <ktplatform/half.h>

namespace VARNEX::testTools::HalfFloatTestTools {

using Bits = unsigned short;

// Arguments are encodings, not numbers: 0x3C00 plus 0x3C00 gives 0x4000, which is 1 + 1 = 2.
Bits testAddOperation(Bits aFirst, Bits aSecond) { return (half_t{aFirst} + half_t{aSecond}).bits; }
Bits testSubtractOperation(Bits aFirst, Bits aSecond) { return (half_t{aFirst} - half_t{aSecond}).bits; }
Bits testMultiplyOperation(Bits aFirst, Bits aSecond) { return (half_t{aFirst} * half_t{aSecond}).bits; }
Bits testDivideOperation(Bits aFirst, Bits aSecond) { return (half_t{aFirst} / half_t{aSecond}).bits; }
Bits testDoubleCastToHalf(double aValue) { return half_scalar::impl::convertDoubleToHalf(aValue).bits; }
Bits testSingleCastToHalf(float aValue) { return half_scalar::impl::convertSingleToHalf(aValue).bits; }
double testHalfCastToDouble(Bits aHalf) { return half_scalar::impl::convertHalfToDouble({aHalf}); }
float testHalfCastToSingle(Bits aHalf) { return half_scalar::impl::convertHalfToSingle({aHalf}); }

} // namespace VARNEX::testTools::HalfFloatTestTools
