#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

namespace mpr {

/// The type under which a caller's elements are measured. Double, single, half and boolean become their standard
/// records, whatever their other fields say; an unknown mode becomes boolean, which is one byte.
///
/// Throws `std::invalid_argument` for any other type unless it has at least one bit, a positive and finite slope
/// adjustment and a finite bias. It also throws for a type of half mode that is longer than 128 bits.
fxpDataTypeProp measuredType(fxpDataTypeProp const& aType);

} // namespace mpr
