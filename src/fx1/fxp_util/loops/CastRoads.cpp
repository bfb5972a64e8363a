#include "fx1/fxp_util/loops/CastRoads.h"

#include "client/clientQueries.h"
#include "dataTypeUtil/BoundedResultCache.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/loops/CastMap.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "util/PerThread.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <algorithm>

/// Everything besides the types and the hardware that `CastPlan::prepare` depends on, in one word. If `prepare` is
/// made to read another setting of the client or another switch, add it here.
static std::uint64_t circumstancesOf(fxpBlockProperties const* aBlock, VarnexClientInterface const& aClient,
                                     bool aIsFloating, fxpOperationChoices const& aChoices)
{
    std::uint64_t word = 0;
    const auto append = [&](int aBits, std::uint64_t aValue) {
        word = word << aBits | std::min(aValue, (std::uint64_t{1} << aBits) - 1);
    };
    constexpr int kRoundingBits = 3;
    static_assert(FXP_ROUND_CONVERGENT < 1 << kRoundingBits, "the last rounding mode needs more bits");
    append(kRoundingBits, castRounding(int(aChoices.rounding)));
    append(1, aChoices.overflow == FXP_OVERFLOW_WRAP);
    append(1, clientOf(aBlock) != nullptr);
    if (aIsFloating) {
        append(1, aClient.getUseFloatMulNetSlope());
        append(1, isStrictSingleMathOn());
        append(1, clientSupportsStrictHalf(nullptr));
        return word;
    }
    append(1, aClient.isNullClient());
    append(1, aClient.getProductionHardware() != nullptr); // without hardware, no net slope becomes a division
    append(1, hearsOfNetScaling(aBlock));
    append(8, std::uint64_t(aClient.getNetSlopeCorrectionMethod()));
    append(24, aClient.getMaxSupportedWordLength());
    append(8, TSFEAT_BetterSlopeQuantization->value() & 0xFF);
    append(8, std::uint64_t(std::max(TSFEAT_SlopeQuantization_NumBitsPerfect->value(), 0)));
    return word;
}

/// Planning may report a slope that isn't positive, and would have to do so at every call.
static bool hasValidSlope(fxpDataTypeProp const& aType) { return aType.slopeAdjustmentFactor > 0.0; }

template <auto kFind, std::size_t kRemembered> auto CastRoads::remembered()
{
    using Road = decltype(kFind(*fPlan));
    if (!hasValidSlope(fOutType) || !hasValidSlope(fInType)) return Road();
    VarnexClientInterface const& client = clientOrNullClient(fBlock);
    const TypePairKey key(hardwareOf(client), fOutType, fInType,
                          circumstancesOf(fBlock, client, isFloating(fOutType) || isFloating(fInType), fChoices));
    auto& roads = PerThread<RecentAnswers<Road, kRemembered>>::get();
    // The caller gets a copy: a client that hears of an event may convert something itself.
    if (Road const* const road = roads.find(key)) return *road;
    return plan() == nullptr ? Road() : roads.keep(key, kFind(*fPlan));
}

std::optional<LaneCast> CastRoads::lanes()
{
    if (sameSlopeAndBias(fOutType, fInType)) return LaneCast::between(fOutType, fInType, fChoices);
    if (!fitsLanes(fOutType) || !fitsLanes(fInType)) return {};
    return remembered<CastMap::forLanes, 128>();
}

static PlainRuns runsOf(CastPlan const& aPlan) { return PlainRuns(aPlan); }

PlainRuns CastRoads::runs() { return remembered<runsOf, 64>(); }

PlainRuns CastRoads::unfittedRuns() { return remembered<PlainRuns::unfitted, 16>(); }

CastPlan const* CastRoads::plan()
{
    if (!fPlan)
        fDiagnostic =
            fPlan.emplace().prepare(fBlock, fOutType, fInType, int(fChoices.rounding), int(fChoices.overflow));
    return fDiagnostic != nullptr || holdsError(fBlock) ? nullptr : &*fPlan;
}
