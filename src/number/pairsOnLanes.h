#pragma once

#include "util/FunctionRef.h"

#include <ktvarnex/number/Number.h>

/// Sums, products and comparisons of whole arrays, a few hundred pairs at a time (see `lanes.h`). The functions return
/// false, and do nothing, for types whose values lanes don't hold or whose casts are more than a shift.
///
/// An element that wraps or saturates on its way is left to `aElement(index)`, which computes it and raises its events,
/// after all elements before it are written.
namespace VARNEX::numberSteps {

using IndexFunction = FunctionRef<void(unsigned long)>;

/// The result may be the left operand.
bool sumOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpSign aSign, IndexFunction aElement);
bool multiplyOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                     IndexFunction aElement);

/// A relation, as the flag that each order of two values gives.
struct Relation {
    bool ifLess, ifEqual, ifGreater;
};
/// Compares real parts.
bool compareOnLanes(NumberBody const& aLeft, NumberBody const& aRight, Relation aRelation, bool* aFlags,
                    unsigned long aCount);

} // namespace VARNEX::numberSteps
