#pragma once

#include <ktvarnex/Range/FixptRange.h>

#include <utility>

/// The ends of a range as doubles, which a test can compare and print.
using Ends = std::pair<double, double>;

inline Ends endsOf(FixptRange const& aRange) { return {aRange.getMin().toDouble(), aRange.getMax().toDouble()}; }
inline FixptRange rangeOf(Ends aEnds, fxpDataTypeProp const& aType) { return {aEnds.first, aEnds.second, aType}; }
