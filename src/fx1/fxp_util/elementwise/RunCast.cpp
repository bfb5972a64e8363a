#include "fx1/fxp_util/elementwise/RunCast.h"

#include "type_basic/container.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

bool RunCast::prepare(CastRoads& aRoads, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                      std::uint64_t aCount)
{
    // Plain runs are faster for each value, but have to be looked up, and planned if they are not in the thread's
    // cache.
    constexpr std::uint64_t kShort = 16;
    fOutType = &aOutType;
    fInType = &aInType;
    fLanes = aRoads.lanes();
    if (!fLanes || aCount > kShort) fRuns = aRoads.runs();
    return fLanes || fRuns;
}

std::size_t RunCast::castLeading(char* aOut, char const* aIn, std::size_t aCount) const
{
    if (fRuns) return fRuns.convertLeading(aIn, aOut, aCount);

    const std::size_t inSize = fxpDataTypeProp_GetSize(fInType), outSize = fxpDataTypeProp_GetSize(fOutType);
    for (std::size_t index = 0; index < aCount; ++index) {
        const Lane value = fLanes->map.apply(Lane(readStored(aIn + index * inSize, *fInType)));
        if (!fLanes->range.holdsOffset(fLanes->range.offsetOf(value))) return index;
        writeContainer(aOut + index * outSize, fOutType->wordLength, Uint128(value));
    }
    return aCount;
}
