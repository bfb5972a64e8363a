#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/ScalingBase.h>

#include <optional>
#include <vector>

/// One scaling in which the slopes of several types are all exact.

namespace VARNEX {

using OptionalNormalizedScaling = std::optional<NormalizedScaling>;

/// Returns the largest slope of which the slope of every type is an integer multiple, with bias 0. The result is empty
/// for an empty list, if a type is double, single or half, or if one of several slope adjustments has no rational
/// approximation. The client is not used.
KTVARNEX_API OptionalNormalizedScaling getFxpBestPrecisionScaling(VarnexClientInterface const& aClient,
                                                                  std::vector<fxpDataTypeProp> const& aTypes);

} // namespace VARNEX
