#pragma once

#include <ktvarnex/client/FxpEvent.h>
#include <ktvarnex/client/utilMessages.h>

#include <cstdint>
#include <string>
#include <utility>

/// The events, and what they say. They live on the stack of the operation that raises them.

namespace ktvarnex {

/// The message of a kind in the host's catalogue, under `kUtilComponent`.
KTVARNEX_API char const* messageIdOf(FxpEventKind aKind);

/// Something happened to a value. The message names the client.
template <FxpEventKind aKind> class FxpValueEvent final : public FxpEvent {
public:
    using FxpEvent::FxpEvent;
    tssvDiagnosticImpl* getDiagnostic() const override
    {
        return tssvCreateDiagnosticFromMessageID({kUtilComponent, messageIdOf(aKind), getSourceInfo()});
    }
    FxpEventKind getEventIdentifier() const override { return aKind; }
};

} // namespace ktvarnex
using FxpWrapEvent = ktvarnex::FxpValueEvent<ktvarnex::FXP_EVENT_WRAP>;
using FxpSaturateToMinEvent = ktvarnex::FxpValueEvent<ktvarnex::FXP_EVENT_SATURATE_TO_MIN>;
using FxpSaturateToMaxEvent = ktvarnex::FxpValueEvent<ktvarnex::FXP_EVENT_SATURATE_TO_MAX>;
using FxpDivisionByZeroEvent = ktvarnex::FxpValueEvent<ktvarnex::FXP_EVENT_DIVISION_BY_ZERO>;

/// Which constant of a cast an event is about: 0 the net bias, anything else the net slope.
enum FxpDiagnosticType : std::uint32_t { FXP_NET_BIAS = 0, FXP_NET_SLOPE = 1 };

/// A constant of a cast isn't what it should be. The derived class says whether it underflowed, overflowed or lost
/// precision; the message gives both values and their difference.
class KTVARNEX_API FxpNetScalingDiagnosticBase : public FxpEvent {
public:
    FxpNetScalingDiagnosticBase(VarnexClientInterface const& aClient, double aQuantized, double aIdeal,
                                FxpDiagnosticType aWhat)
        : FxpEvent(aClient), fQuantized(aQuantized), fIdeal(aIdeal), fWhat(aWhat)
    {
    }
    tssvDiagnosticImpl* getDiagnostic() const override;

private:
    const double fQuantized;
    const double fIdeal;
    const FxpDiagnosticType fWhat;
};

namespace ktvarnex {

template <FxpEventKind aKind> class FxpNetScalingEvent final : public FxpNetScalingDiagnosticBase {
public:
    using FxpNetScalingDiagnosticBase::FxpNetScalingDiagnosticBase;
    FxpEventKind getEventIdentifier() const override { return aKind; }
};

} // namespace ktvarnex
using FxpNetScalingDiagnosticUnderflow = ktvarnex::FxpNetScalingEvent<ktvarnex::FXP_EVENT_NET_SCALING_UNDERFLOW>;
using FxpNetScalingDiagnosticOverflow = ktvarnex::FxpNetScalingEvent<ktvarnex::FXP_EVENT_NET_SCALING_OVERFLOW>;
using FxpNetScalingDiagnosticPrecisionLoss =
    ktvarnex::FxpNetScalingEvent<ktvarnex::FXP_EVENT_NET_SCALING_PRECISION_LOSS>;

/// A net slope that no constant comes close to, as text.
class KTVARNEX_API FxpNetScalingDiagnosticUnderflowNoQuantError final : public FxpEvent {
public:
    FxpNetScalingDiagnosticUnderflowNoQuantError(VarnexClientInterface const& aClient, std::string aNetSlope)
        : FxpEvent(aClient), fNetSlope(std::move(aNetSlope))
    {
    }
    tssvDiagnosticImpl* getDiagnostic() const override;
    ktvarnex::FxpEventKind getEventIdentifier() const override { return ktvarnex::FXP_EVENT_NET_SCALING_UNDERFLOW; }

private:
    const std::string fNetSlope;
};
