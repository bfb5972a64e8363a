#pragma once

#include "fx1/fxp_util/lookup/inputAddress.h"

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// What the ten table lookups share. Their loop is written once, in `tableLookup.cpp`, over two kinds of objects:
///
/// - An *axis* is one dimension: it holds the current input and compares it with the breakpoints.
/// - A *stage* makes values of the output type from table values. The second stage of a 2-D interpolation takes the
///   results of the first as its table.
///
/// `generalTable.h` has both for any types, `plainTable.h` for doubles and short words. A member function that returns
/// a bool besides its result returns false when the client has stopped the operation.
namespace lookup {

enum class Method { below, above, nearest, interp, interpExtrap };

struct TableRequest {
    bool interpolates() const { return method == Method::interp || method == Method::interpExtrap; }

    fxpBlockProperties* block;
    Method method;
    void* out;
    fxpArrayProp_tag const& outArray;
    ArrayView table;
    fxpOperationChoices const& choices;
};

struct Dimension {
    fxpDataTypeProp const& inType() const { return *in.array.dataType; }
    fxpDataTypeProp const& breakpointType() const { return *breakpoints.array.dataType; }
    std::uint64_t last() const { return breakpoints.array.numElements - 1; }

    ArrayView in, breakpoints;
};

/// The indices of the breakpoints around an input. They are equal at and beyond the ends, unless the lookup
/// extrapolates.
struct Bracket {
    std::uint64_t low = 0, high = 0;
    bool extrapolates = false;
};

} // namespace lookup
