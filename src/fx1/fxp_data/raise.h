#pragma once

#include <ktplatform/diagnostic.h>
#include <ktplatform/exception.h>
#include <ktvarnex/fx1/fxp_data/messages.h>

#include <memory>
#include <utility>

namespace FXP {

/// Throws one of the messages of `messages.h`.
template <class Message> [[noreturn]] void raise(Message aMessage = {})
{
    throw foundation::core::except::Exception(std::move(aMessage));
}

/// Throws the text of a diagnostic as `fxpGeneralMsg` and frees it. Returns normally for null.
inline void raiseIfStopped(tssvDiagnosticImpl* aDiagnostic)
{
    if (aDiagnostic == nullptr) return;
    const std::unique_ptr<tssvDiagnosticImpl> diagnostic(aDiagnostic);
    raise(TessarilFixedPoint::data::fxpGeneralMsg(diagnostic->fText));
}

} // namespace FXP
