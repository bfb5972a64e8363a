#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/ScalingBase.h>

#include <optional>
#include <vector>

namespace VARNEX {

using OptionalNormalizedScaling = std::optional<NormalizedScaling>;

/// The coarsest slope of which the slopes of all types are whole multiples, with bias 0. Nothing for floating types,
/// for no types at all, and for slope adjustments that are no fractions. The client isn't asked.
KTVARNEX_API OptionalNormalizedScaling getFxpBestPrecisionScaling(VarnexClientInterface const& aClient,
                                                                  std::vector<fxpDataTypeProp> const& aTypes);

} // namespace VARNEX
