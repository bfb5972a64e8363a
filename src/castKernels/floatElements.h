#pragma once

#include "ownNames.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/type_basic/Int128.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Casts of single elements where a floating type takes part, for the number classes: they work in buffers, and their
/// clients stop them with an exception. An element is written before its client hears of it.

/// A cast between a floating type and any other one.
void castFloatElement(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                      fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow);

/// A real-world value into an element. A scaled double beyond its word length keeps its value, and the client hears of
/// it. For double, float and half_t.
template <class Calc>
void storeCalcValue(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                    fxpModeOverflow aOverflow, Calc aValue);

/// The real-world value of a stored integer, each step rounded in the format of the result: float or half_t.
template <class Calc> Calc convertStored(Int128 aStored, fxpDataTypeProp const& aType);
/// The same of the number that a double or scaled double holds.
half_t convertDoubleToHalfValue(double aStored, fxpDataTypeProp const& aType);
