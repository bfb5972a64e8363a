#pragma once

#include "fx1/fxp_util/loops/CastRoads.h"

#include <cstddef>
#include <cstdint>
#include <optional>

/// Casts runs of contiguous values, up to the first one that would raise a report.
class RunCast {
public:
    /// A defaulted constructor would zero the constants of both roads at every call of an operation.
    RunCast() {} // NOLINT(modernize-use-equals-default)

    /// Chooses the road for `aCount` values in all, and returns whether there is one. The types are those of `aRoads`.
    bool prepare(CastRoads& aRoads, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                 std::uint64_t aCount);

    /// Casts leading values, which must not overlap their outputs, and returns how many. It stops before one that
    /// may wrap or saturate.
    std::size_t castLeading(char* aOut, char const* aIn, std::size_t aCount) const;

private:
    fxpDataTypeProp const *fOutType = nullptr, *fInType = nullptr;
    std::optional<LaneCast> fLanes;
    PlainRuns fRuns;
};
