#include <ktvarnex/tools/quantFeatureControl.h>

#include "tools/slopeQuantizationBits.h"
#include <ktvarnex/tools/featureSwitches.h>

namespace FeatureTestUtil {

static std::int32_t levelOf(FeatureStatus aStatus)
{
    return aStatus == QUANT_LEVEL_1 ? 1 : aStatus == QUANT_LEVEL_2 ? 2 : 0;
}

QuantFeatureControl::QuantFeatureControl(FeatureStatus aStatus)
    : fParameterQuantization(*TSFEAT_BetterParameterQuantization, levelOf(aStatus)),
      fSlopeQuantization(*TSFEAT_BetterSlopeQuantization, levelOf(aStatus))
{
}

void QuantFeatureControl::addFlavor(FeatureFlavor aFlavor) const
{
    const std::int32_t current = TSFEAT_BetterSlopeQuantization->value();
    const bool isVariant = aFlavor >= VARIANT_1 && aFlavor <= VARIANT_4;
    using namespace SlopeQuantization;
    constexpr std::int32_t kVariants[] = {kSkipUnlikeBiases, kSkipLongInputs, kSkipUnscannedInputs, kNoFullScan};
    TSFEAT_BetterSlopeQuantization->set(isVariant ? current | kVariants[aFlavor - VARIANT_1] : current & kLevel);
}

} // namespace FeatureTestUtil
