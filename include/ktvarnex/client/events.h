#pragma once

#include <ktvarnex/client/FxpEvent.h>
#include <ktvarnex/client/utilMessages.h>

#include <cstdint>
#include <string>
#include <utility>

/// The concrete events and their messages. `FxpEvent.h` explains how an event reaches a client.

namespace ktvarnex {

/// Returns the message ID for a kind of event. Its component is `kUtilComponent`.
KTVARNEX_API char const* messageIdOf(FxpEventKind aKind);

/// A wrap, a saturation or a division by zero. The message's only argument is the name of the client.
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

/// The constant of a cast that an event is about. Any value other than 0 means the net slope.
enum FxpDiagnosticType : std::uint32_t { FXP_NET_BIAS = 0, FXP_NET_SLOPE = 1 };

/// Quantising the net slope or net bias of a cast changed its value. The derived class tells whether it underflowed,
/// overflowed or lost precision; the message gives the ideal value, the quantised value and their difference.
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

/// The net slope of a cast from or into a scaled double underflowed to 0 as a double. The message gives the slope as
/// the text passed in, and no quantisation error.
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
