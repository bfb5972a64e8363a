#pragma once

#include <ktplatform/diagnostic.h>
#include <ktvarnex/export.h>

#include <atomic>
#include <cstdint>
#include <string>

class VarnexClientInterface;
class FxpEvent;

namespace ktvarnex {

/// What can happen to a value. An operation builds an event on its stack and hands it to its client; the client's
/// resolve strategies say what the event does (count it, call a handler) and how loud it is, its report strategy
/// whether it becomes a diagnostic.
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

struct FxpEventResolution {
    BDErrorValue level;
    bool suppressReport; ///< no diagnostic is to be made
};

/// One operation for each kind of event. Each is told whether the client has already reported the kind.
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

/// Which kinds a client has reported, and which it ignores altogether. Both saturations count as one kind when they
/// are marked. Any thread may call any operation.
class KTVARNEX_API FxpEventSuppressor {
public:
    FxpEventSuppressor() = default;
    FxpEventSuppressor(FxpEventSuppressor const& aOther);
    FxpEventSuppressor& operator=(FxpEventSuppressor const&) = delete;

    bool isSuppressed(ktvarnex::FxpEventKind aKind) const;
    bool isReported(ktvarnex::FxpEventKind aKind) const;
    /// False when another thread was faster: one report is enough.
    bool markReported(ktvarnex::FxpEventKind aKind);
    void suppress(ktvarnex::FxpEventKind aKind);
    void unsuppress(ktvarnex::FxpEventKind aKind);

private:
    std::atomic<std::uint8_t> fReported = 0;
    std::atomic<std::uint8_t> fSuppressed = 0;
};

class KTVARNEX_API FxpEventReportStrategies {
public:
    virtual ~FxpEventReportStrategies();
    /// Null when there is nothing to stop for.
    virtual tssvDiagnosticImpl* report(VarnexClientInterface* aClient, FxpEventSuppressor& aSuppressor,
                                       FxpEventResolveStrategies const& aResolve, FxpEvent const& aEvent) const = 0;
};

/// Process-wide objects.
struct KTVARNEX_API FxpEventReportStrategiesFactory {
    static FxpEventReportStrategies* getReportOnceStrategy();
    static FxpEventReportStrategies* getNeverReportStrategy();
};

class KTVARNEX_API FxpEvent {
public:
    explicit FxpEvent(VarnexClientInterface const& aClient) : fClient(&aClient) {}
    virtual ~FxpEvent();

    /// A new diagnostic, which the caller owns.
    virtual tssvDiagnosticImpl* getDiagnostic() const = 0;
    virtual ktvarnex::FxpEventKind getEventIdentifier() const = 0;
    /// Calls the operation of its kind.
    virtual FxpEventResolution resolveWith(FxpEventResolveStrategies const& aStrategies, bool aAlreadyReported) const;

    /// How the client calls itself in messages.
    std::u16string getSourceInfo() const;

protected:
    VarnexClientInterface const* const fClient;
};
