#pragma once

#include "fx1/fxp_util/loops/PlainRuns.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "fx1/fxp_util/scalar/CastPlan.h"

#include <optional>

/// The roads that a cast can take, each found when it is asked for and at the least cost. A cast that only moves the
/// binary point takes the lanes without a plan. For others the thread remembers the roads that it found lately, so that
/// a block that is called at every time step plans once, and takes no lock.
///
/// The types and choices must outlive the object, and the block's client must not change while it is used.
class CastRoads {
public:
    CastRoads(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
              fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOutType(aOutType), fInType(aInType), fChoices(aChoices)
    {
    }

    /// Nothing when lanes can't hold the cast.
    std::optional<LaneCast> lanes();
    /// False when there is no loop for the cast.
    PlainRuns runs();
    /// As `PlainRuns::unfitted`, for a fixed-point output.
    PlainRuns unfittedRuns();

    /// The road for one element. Null when planning, here or for a fast road, stopped the operation.
    CastPlan const* plan();
    /// The client's diagnostic if it stopped the planning. Null if it holds an error instead.
    tssvDiagnosticImpl* diagnostic() const { return fDiagnostic; }

private:
    /// Returns the result of `kFind` for this cast, from a per-thread cache of `kRemembered` entries. Each `kFind` has
    /// a cache of its own.
    template <auto kFind, std::size_t kRemembered> auto remembered();

    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const &fOutType, &fInType;
    fxpOperationChoices const& fChoices;
    std::optional<CastPlan> fPlan;
    tssvDiagnosticImpl* fDiagnostic = nullptr;
};
