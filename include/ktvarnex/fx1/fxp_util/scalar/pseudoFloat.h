#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Exact arithmetic on fat values: each operation also writes `aOutType`, a fixed-point type that holds its result. A
/// result that needs more than 128 bits is rounded to nearest, ties to even. An operation with a floating-point operand
/// is computed in double, and infinities and NaNs get the type double.
///
/// A diagnostic that the block's client returns is thrown as an `IException`. The block may be null.
namespace pseudoFloat {

/// Chooses the type with the fewest bits that holds `aValue` exactly.
KTVARNEX_API void castDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                                      double aValue);
KTVARNEX_API void addFsoToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                                  fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                                  fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType);
KTVARNEX_API void addDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                                     double aFirst, double aSecond);
KTVARNEX_API void subtractDoubleToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                          fxpDataTypeProp& aOutType, double aFirst, double aSecond);
KTVARNEX_API void mulFsoBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                                fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                                fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType);
KTVARNEX_API void mulDoubleFsoToBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp& aOutType,
                                        double aFirst, fxpScalarOversized const& aSecond,
                                        fxpDataTypeProp const& aSecondType);
/// Rounds the quotient into the given type, because a quotient may have infinitely many bits.
KTVARNEX_API void divFsoBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                                fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                                fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType);

} // namespace pseudoFloat

namespace FXP {

/// Interpolates linearly: writes the value at `aX` on the line through (`aFirstX`, `*aFirst`) and (`aSecondX`,
/// `*aSecond`). All three buffers hold one element of `aType`. Outside the two points the result is the value of the
/// nearer one, unless `aExtrapolates` is set. The result is rounded to nearest and saturates.
KTVARNEX_API void simOnlyLagrange(fxpBlockProperties* aBlock, void* aOut, void const* aFirst, void const* aSecond,
                                  fxpDataTypeProp const* aType, double aX, double aFirstX, double aSecondX,
                                  bool aExtrapolates);

} // namespace FXP
