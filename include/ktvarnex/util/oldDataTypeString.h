#pragma once

#include <ktvarnex/export.h>

#include <string>

/// Rewrites a data type of the old notation, such as "sfix(16)" with the scaling "2^-4", into one expression of
/// today's: "fixdt(1,16,4)". What needs no rewriting stays; a pair that `fixdt` can't express becomes a call of
/// "tsDataTypeAndScale" with both texts. Returns 0.
KTVARNEX_API int fxpParseOldDataTypeStrs(const std::string& aDataType, const std::string& aScaling,
                                         std::string& aResult);
