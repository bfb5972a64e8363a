#pragma once

#include <ktplatform/feature.h>
#include <ktvarnex/export.h>

#include <cstdint>

namespace FeatureTestUtil {

/// The level of both quantization features; any other number switches them off.
enum FeatureStatus : std::int32_t { QUANT_LEVEL_1 = 0, QUANT_LEVEL_2 = 1, QUANT_OFF = 2 };

/// A variant of the slope quantization; any other number stands for none.
enum FeatureFlavor : std::int32_t { NO_VARIANT = 0, VARIANT_1 = 1, VARIANT_2 = 2, VARIANT_3 = 3, VARIANT_4 = 4 };

/// Switches the quantization of parameters and net slopes for the length of a test.
class KTVARNEX_API QuantFeatureControl {
public:
    explicit QuantFeatureControl(FeatureStatus aStatus);

    /// Adds a variant to those already on; none takes them all away.
    void addFlavor(FeatureFlavor aFlavor) const;

private:
    const ktvarnex::TsScopedValue fParameterQuantization;
    const ktvarnex::TsScopedValue fSlopeQuantization;
};

} // namespace FeatureTestUtil
