#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace VARNEX {

/// Whether a type holds exactly this value, without rounding. An infinity or NaN fits a single, double and scaled
/// double, and otherwise only its own type.
KTVARNEX_API bool isValueFitInType(float aValue, fxpDataTypeProp const* aType);
KTVARNEX_API bool isValueFitInType(double aValue, fxpDataTypeProp const* aType);
/// The same for an element in the container of its type.
KTVARNEX_API bool isValueFitInType(void const* aElement, fxpDataTypeProp const* aElementType,
                                   fxpDataTypeProp const* aType);

/// Whether a type holds any finite value below, or above, zero. Without a negative bias every type counts as holding
/// a positive one, also a signed type of one bit.
KTVARNEX_API bool isFiniteNegativeFitInType(fxpDataTypeProp const* aType);
KTVARNEX_API bool isFinitePositiveFitInType(fxpDataTypeProp const* aType);

/// The type without slope adjustment and bias that holds every value of a fixed-point type.
KTVARNEX_API fxpDataTypeProp getFullPrecisionRadixTypeFromFixptType(fxpDataTypeProp const* aType);

} // namespace VARNEX
