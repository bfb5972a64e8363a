#pragma once

#include "mpr/exact/Integer.h"

#include <ktplatform/half.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Real-world values of elements in single and half precision, each step rounded in the format of the result. The
/// casts with a floating side are in `elementCasts.h`.

/// The real-world value of a stored integer of any length. `Calc` is float or half_t.
template <class Calc> Calc convertStored(Integer const& aStored, fxpDataTypeProp const& aType);
/// The real-world value of the number that a double or scaled double holds.
half_t convertDoubleToHalfValue(double aStored, fxpDataTypeProp const& aType);
