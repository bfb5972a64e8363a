#pragma once

#include <ktplatform/diagnostic.h>
#include <ktvarnex/export.h>

#include <atomic>
#include <cstdint>
#include <string>

/// How an event, such as an overflow, becomes a diagnostic. An operation builds an `FxpEvent` on its stack and hands it
/// to `VarnexClientInterface::reportDiagnosticEvent`. The client's resolve strategies count the event, call a handler
/// and choose the diagnostic level; its report strategy decides whether a diagnostic is made. The concrete events are
/// in `events.h`.

class VarnexClientInterface;
class FxpEvent;

namespace ktvarnex {

enum FxpEventKind : std::uint8_t {
    FXP_EVENT_WRAP = 0,
    FXP_EVENT_SATURATE_TO_MIN = 1,
    FXP_EVENT_SATURATE_TO_MAX = 2,
    FXP_EVENT_DIVISION_BY_ZERO = 3,
    FXP_EVENT_NET_SCALING_UNDERFLOW = 4,
    FXP_EVENT_NET_SCALING_OVERFLOW = 5,
    FXP_EVENT_NET_SCALING_PRECISION_LOSS = 6,
};

} // namespace ktvarnex

/// The answer of a resolve operation.
struct FxpEventResolution {
    BDErrorValue level;  ///< of the diagnostic, if one is made
    bool suppressReport; ///< if true, no diagnostic is made
};

/// What a client does about each kind of event. An operation is called for every event that is not suppressed, possibly
/// from several threads. `aAlreadyReported` means that no diagnostic will be made, whatever it returns.
class KTVARNEX_API FxpEventResolveStrategies {
public:
    virtual ~FxpEventResolveStrategies();
    virtual FxpEventResolution resolveWrapOnOverflow(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveSaturationToMin(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveSaturationToMax(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveDivisionByZero(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveNetScalingPrecisionLoss(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveNetScalingOverflow(bool aAlreadyReported) const = 0;
    virtual FxpEventResolution resolveNetScalingUnderflow(bool aAlreadyReported) const = 0;
};

/// Records which kinds of event a client has reported, and which it suppresses (ignores altogether). Marking,
/// suppressing or unsuppressing one kind of saturation does so for both. All functions are thread-safe.
class KTVARNEX_API FxpEventSuppressor {
public:
    FxpEventSuppressor() = default;
    FxpEventSuppressor(FxpEventSuppressor const& aOther);
    FxpEventSuppressor& operator=(FxpEventSuppressor const&) = delete;

    bool isSuppressed(ktvarnex::FxpEventKind aKind) const;
    bool isReported(ktvarnex::FxpEventKind aKind) const;
    /// Returns false if the kind was marked before, so that only one of several threads sends the report.
    bool markReported(ktvarnex::FxpEventKind aKind);
    void suppress(ktvarnex::FxpEventKind aKind);
    void unsuppress(ktvarnex::FxpEventKind aKind);

private:
    std::atomic<std::uint8_t> fReported = 0;
    std::atomic<std::uint8_t> fSuppressed = 0;
};

/// Decides whether an event becomes a diagnostic.
class KTVARNEX_API FxpEventReportStrategies {
public:
    virtual ~FxpEventReportStrategies();
    /// Returns the diagnostic that the client did not consume, which stops the operation; otherwise null.
    virtual tssvDiagnosticImpl* report(VarnexClientInterface* aClient, FxpEventSuppressor& aSuppressor,
                                       FxpEventResolveStrategies const& aResolve, FxpEvent const& aEvent) const = 0;
};

/// The two report strategies. The library owns them, and all clients share them.
struct KTVARNEX_API FxpEventReportStrategiesFactory {
    /// Resolves every event, and makes at most one diagnostic for each kind during a client's life.
    static FxpEventReportStrategies* getReportOnceStrategy();
    /// Resolves every event, and never makes a diagnostic.
    static FxpEventReportStrategies* getNeverReportStrategy();
};

/// The base of all events. The client must outlive the event.
class KTVARNEX_API FxpEvent {
public:
    explicit FxpEvent(VarnexClientInterface const& aClient) : fClient(&aClient) {}
    virtual ~FxpEvent();

    /// Returns a new diagnostic, which the caller owns.
    virtual tssvDiagnosticImpl* getDiagnostic() const = 0;
    virtual ktvarnex::FxpEventKind getEventIdentifier() const = 0;
    /// Calls the resolve operation for this event's kind and returns its answer.
    virtual FxpEventResolution resolveWith(FxpEventResolveStrategies const& aStrategies, bool aAlreadyReported) const;

    /// Returns the client's `getUStrIdentifier()`, which names it in messages.
    std::u16string getSourceInfo() const;

protected:
    VarnexClientInterface const* const fClient;
};
