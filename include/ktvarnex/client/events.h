#pragma once

#include <ktvarnex/client/FxpEvent.h>

#include <cstdint>
#include <string>
#include <utility>

/// The events, and what they say. They live on the stack of the operation that raises them.

namespace ktvarnex {

/// The message of a kind in the host's catalogue, under the component "TessarilFixedPoint:util".
KTVARNEX_API char const* messageIdOf(FxpEventKind aKind);

/// Something happened to a value. The message names the client.
template <FxpEventKind aKind> class FxpValueEvent final : public FxpEvent {
public:
    using FxpEvent::FxpEvent;
    tssvDiagnosticImpl* getDiagnostic() const override
    {
        return tssvCreateDiagnosticFromMessageID({"TessarilFixedPoint:util", messageIdOf(aKind), getSourceInfo()});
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

namespace ktvarnex {

/// A constant of a cast isn't what it should be: it underflowed, overflowed or lost precision.
class KTVARNEX_API FxpNetScalingEvent final : public FxpEvent {
public:
    FxpNetScalingEvent(FxpEventKind aKind, VarnexClientInterface const& aClient, double aQuantized, double aIdeal,
                       FxpDiagnosticType aWhat)
        : FxpEvent(aClient), fKind(aKind), fQuantized(aQuantized), fIdeal(aIdeal), fWhat(aWhat)
    {
    }
    tssvDiagnosticImpl* getDiagnostic() const override;
    FxpEventKind getEventIdentifier() const override { return fKind; }

private:
    const FxpEventKind fKind;
    const double fQuantized;
    const double fIdeal;
    const FxpDiagnosticType fWhat;
};

} // namespace ktvarnex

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
