/*
 * Decides whether a fixed-point event leads to a diagnostic. A report strategy first asks the
 * suppressor about the event's kind, then lets the event pick the matching method of the resolve
 * strategies, and reports if the resolution allows it. The suppressor keeps one bit per kind in
 * two atomic bytes, one for reported and one for suppressed kinds.
 */
#include <ktvarnex/client/FxpEvent.h>

#include "ownNames.h"

#include <ktvarnex/client/VarnexClientInterface.h>

FxpEventResolveStrategies::~FxpEventResolveStrategies() = default;
FxpEventReportStrategies::~FxpEventReportStrategies() = default;
FxpEvent::~FxpEvent() = default;

/// Returns the bits to set or clear for a kind. The two kinds of saturation always change together.
static std::uint8_t groupOf(FxpEventKind aKind)
{
    constexpr std::uint8_t kSaturations = 1 << FXP_EVENT_SATURATE_TO_MIN | 1 << FXP_EVENT_SATURATE_TO_MAX;
    // The bits share one byte, so the value of a kind must stay below 8.
    const std::uint8_t bit = std::uint8_t(1 << aKind);
    return (bit & kSaturations) != 0 ? kSaturations : bit;
}

// Atomics cannot be copied, so their values are loaded one by one. A change made by another thread
// meanwhile may show in one byte and not in the other.
FxpEventSuppressor::FxpEventSuppressor(FxpEventSuppressor const& aOther)
    : fReported(aOther.fReported.load()), fSuppressed(aOther.fSuppressed.load())
{
}
bool FxpEventSuppressor::isSuppressed(FxpEventKind aKind) const
{
    // Relaxed order is enough because no other data is published through this byte.
    return (fSuppressed.load(std::memory_order_relaxed) >> aKind & 1) != 0;
}
bool FxpEventSuppressor::isReported(FxpEventKind aKind) const
{
    return (fReported.load(std::memory_order_relaxed) >> aKind & 1) != 0;
}
bool FxpEventSuppressor::markReported(FxpEventKind aKind)
{
    // The old bits come back from the same atomic step that sets the new ones, so of several
    // threads only the one that found the bit clear gets true. After a saturation to the maximum
    // is marked, marking one to the minimum returns false.
    return (fReported.fetch_or(groupOf(aKind)) >> aKind & 1) == 0;
}
void FxpEventSuppressor::suppress(FxpEventKind aKind) { fSuppressed.fetch_or(groupOf(aKind)); }
// Lifting the suppression of one saturation kind lifts it for the other as well.
void FxpEventSuppressor::unsuppress(FxpEventKind aKind) { fSuppressed.fetch_and(std::uint8_t(~groupOf(aKind))); }

std::u16string FxpEvent::getSourceInfo() const { return fClient->getUStrIdentifier(); }

FxpEventResolution FxpEvent::resolveWith(FxpEventResolveStrategies const& aStrategies, bool aAlreadyReported) const
{
    switch (getEventIdentifier()) {
    case FXP_EVENT_WRAP: return aStrategies.resolveWrapOnOverflow(aAlreadyReported);
    case FXP_EVENT_SATURATE_TO_MIN: return aStrategies.resolveSaturationToMin(aAlreadyReported);
    case FXP_EVENT_SATURATE_TO_MAX: return aStrategies.resolveSaturationToMax(aAlreadyReported);
    case FXP_EVENT_DIVISION_BY_ZERO: return aStrategies.resolveDivisionByZero(aAlreadyReported);
    case FXP_EVENT_NET_SCALING_UNDERFLOW: return aStrategies.resolveNetScalingUnderflow(aAlreadyReported);
    case FXP_EVENT_NET_SCALING_OVERFLOW: return aStrategies.resolveNetScalingOverflow(aAlreadyReported);
    // This kind leaves the switch so that the function ends in a return for any value.
    case FXP_EVENT_NET_SCALING_PRECISION_LOSS: break;
    }
    return aStrategies.resolveNetScalingPrecisionLoss(aAlreadyReported);
}

namespace {

class FxpEventNeverReportStrategy final : public FxpEventReportStrategies {
    tssvDiagnosticImpl* report(VarnexClientInterface*, FxpEventSuppressor& aSuppressor,
                               FxpEventResolveStrategies const& aResolve, FxpEvent const& aEvent) const override
    {
        // The event is resolved only for its side effects, as if already reported, and the
        // resolution is dropped.
        if (!aSuppressor.isSuppressed(aEvent.getEventIdentifier())) aEvent.resolveWith(aResolve, true);
        return nullptr;
    }
};

class FxpEventReportOnceStrategy final : public FxpEventReportStrategies {
    tssvDiagnosticImpl* report(VarnexClientInterface* aClient, FxpEventSuppressor& aSuppressor,
                               FxpEventResolveStrategies const& aResolve, FxpEvent const& aEvent) const override
    {
        const FxpEventKind kind = aEvent.getEventIdentifier();
        // A suppressed kind returns before it is resolved, so it is not counted either.
        if (aSuppressor.isSuppressed(kind)) return nullptr;

        // Every event is resolved, because resolving also counts it. Only the thread that sets the mark reports.
        const FxpEventResolution resolution = aEvent.resolveWith(aResolve, aSuppressor.isReported(kind));
        // The mark is set last. If the resolution asks for no report, the kind stays unmarked and
        // a later event can still be reported.
        if (resolution.suppressReport || !aSuppressor.markReported(kind)) return nullptr;
        tssvDiagnosticImpl* diagnostic = aEvent.getDiagnostic();
        return VARNEX::ReportDiagnostics(aClient, diagnostic, resolution.level);
    }
};

} // namespace

FxpEventReportStrategies* FxpEventReportStrategiesFactory::getReportOnceStrategy()
{
    // The strategy has no state, so all callers share this object. It is static and must not be
    // deleted.
    static FxpEventReportOnceStrategy strategy;
    return &strategy;
}
FxpEventReportStrategies* FxpEventReportStrategiesFactory::getNeverReportStrategy()
{
    static FxpEventNeverReportStrategy strategy;
    return &strategy;
}
