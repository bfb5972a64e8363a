#pragma once

#include <ktvarnex/export.h>

#include <string>

/// Rewrites a data type of the old notation, such as "sfix(16)" with the scaling "2^-4", as one expression of the
/// current notation: "fixdt(1,16,4)". A type that needs no rewriting is copied unchanged. A pair that `fixdt` can't
/// express becomes a call of "tsDataTypeAndScale" with both texts. Always returns 0.
KTVARNEX_API int fxpParseOldDataTypeStrs(const std::string& aDataType, const std::string& aScaling,
                                         std::string& aResult);
