#pragma once

#include <ktplatform/feature.h>
#include <ktvarnex/export.h>

#include <cstdint>

/// A scope guard for tests that sets the switches "BetterParameterQuantization" and "BetterSlopeQuantization".

namespace FeatureTestUtil {

/// The level of both quantization features; any other number switches them off.
enum FeatureStatus : std::int32_t { QUANT_LEVEL_1 = 0, QUANT_LEVEL_2 = 1, QUANT_OFF = 2 };

/// A variant of the slope quantization; any other number means no variant.
enum FeatureFlavor : std::int32_t { NO_VARIANT = 0, VARIANT_1 = 1, VARIANT_2 = 2, VARIANT_3 = 3, VARIANT_4 = 4 };

/// Sets both switches and restores their previous values when it is destroyed. All threads see the change.
class KTVARNEX_API QuantFeatureControl {
public:
    explicit QuantFeatureControl(FeatureStatus aStatus);

    /// Adds a variant to those that are on; `NO_VARIANT` clears them all.
    void addFlavor(FeatureFlavor aFlavor) const;

private:
    const ktvarnex::TsScopedValue fParameterQuantization;
    const ktvarnex::TsScopedValue fSlopeQuantization;
};

} // namespace FeatureTestUtil
