#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Exact questions about the values that a type can represent. Nothing is rounded and no event is raised. Slope
/// adjustments and biases must be finite.

namespace VARNEX {

/// Whether the type represents this value exactly. A decimal slope is a rounded double: 200 steps of 0.1 are a little
/// more than 20, so 20.0 does not fit there. `FXP::DataValue::fitsIn` allows for that rounding error.
///
/// An infinity or a NaN fits single, double and scaled double; it fits half only if it is given as an element of type
/// half.
KTVARNEX_API bool isValueFitInType(float aValue, fxpDataTypeProp const* aType);
KTVARNEX_API bool isValueFitInType(double aValue, fxpDataTypeProp const* aType);
/// The same for the real-world value of an element in the container of `aElementType`. A null element counts as a NaN.
KTVARNEX_API bool isValueFitInType(void const* aElement, fxpDataTypeProp const* aElementType,
                                   fxpDataTypeProp const* aType);

/// Whether the type represents any finite value below zero, or above zero. The second is true for every type without a
/// negative bias, even for a signed type of one bit.
KTVARNEX_API bool isFiniteNegativeFitInType(fxpDataTypeProp const* aType);
KTVARNEX_API bool isFinitePositiveFitInType(fxpDataTypeProp const* aType);

/// Returns a type with slope adjustment 1 and bias 0 that represents every value of `aType` exactly. It can have more
/// than 128 bits. A type that has no slope adjustment or bias is returned unchanged.
KTVARNEX_API fxpDataTypeProp getFullPrecisionRadixTypeFromFixptType(fxpDataTypeProp const* aType);

} // namespace VARNEX
