#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Arithmetic on values that carry their type along: each operation finds the one that holds its result exactly, with
/// up to 128 bits. Infinities and NaNs are doubles. What a client makes of an event is thrown.
namespace pseudoFloat {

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
/// In the type that is given: quotients have no end.
KTVARNEX_API void divFsoBestFso(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                                fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                                fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType);

} // namespace pseudoFloat

namespace FXP {

/// The value at `aX` on the line through two points whose values are elements of one type. Without extrapolation the
/// nearer end serves outside of them.
KTVARNEX_API void simOnlyLagrange(fxpBlockProperties* aBlock, void* aOut, void const* aFirst, void const* aSecond,
                                  fxpDataTypeProp const* aType, double aX, double aFirstX, double aSecondX,
                                  bool aExtrapolates);

} // namespace FXP
