#pragma once

#include "util/FunctionRef.h"

#include <ktvarnex/number/Number.h>

/// Sums, products and comparisons of whole arrays, a few hundred pairs at a time (see `lanes.h`). The functions return
/// false, and do nothing, if a value could be too large for a lane or a cast needs more than a shift.
///
/// For an element that overflows in any step, they call `aElement(index)` after all elements before it are written.
/// That function computes the element again and raises its events.
namespace VARNEX::numberSteps {

using IndexFunction = FunctionRef<void(unsigned long)>;

/// The result may be the left operand.
bool sumOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpSign aSign, IndexFunction aElement);
bool multiplyOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                     IndexFunction aElement);

/// Describes a comparison operator by its result when the left value is less than, equal to or greater than the right.
struct Relation {
    bool ifLess, ifEqual, ifGreater;
};
/// Writes one flag for each pair. Only the real parts are compared.
bool compareOnLanes(NumberBody const& aLeft, NumberBody const& aRight, Relation aRelation, bool* aFlags,
                    unsigned long aCount);

} // namespace VARNEX::numberSteps
