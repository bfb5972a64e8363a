#include "fx1/fxp_util/elementwise/RunCast.h"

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
    return fRuns ? fRuns.convertLeading(aIn, aOut, aCount)
                 : fLanes->castLeading(aOut, *fOutType, aIn, *fInType, aCount);
}
