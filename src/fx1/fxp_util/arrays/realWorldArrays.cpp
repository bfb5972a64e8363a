#include <ktvarnex/fx1/fxp_util/arrays/realWorldArrays.h>

#include "fx1/fxp_util/loops/forEachIndex.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cmath>

void fxpScGetRealWorldValueArray(void const* aThin, fxpDataTypeProp const* aType, std::uint64_t const& aCount,
                                 double* aOut)
{
    // A cast into double gives the real-world value as long as the slope is a normal double. The cast would also apply
    // a scaling in the record of a double, single or half, so that scaling is removed first.
    const bool isScaled = holdsStoredInteger(*aType) || isScaledDouble(*aType);
    CastPlan plan;
    plan.prepare(nullptr, kDoubleType, isScaled ? *aType : withoutScaling(*aType), FXP_ROUND_NEAR,
                 FXP_OVERFLOW_SATURATE);
    const PlainRuns runs = std::isnormal(totalSlope(*aType)) ? PlainRuns(plan) : PlainRuns();
    char const* const thin = static_cast<char const*>(aThin);
    const std::size_t size = fxpDataTypeProp_GetSize(aType);
    forEachIndex(
        aCount, false, false,
        [=](std::size_t aIndex) { aOut[aIndex] = fxpScGetRealWorldValue(nullptr, thin + aIndex * size, aType); }, runs,
        thin, reinterpret_cast<char*>(aOut));
}
