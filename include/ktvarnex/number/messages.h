#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/export.h>

/// The message that `VARNEX::Number` throws for wrong shapes. Catch it as `foundation::core::except::IException`.
namespace Varnex::number {

/// Thrown when the shapes of two operands don't agree, or a list of bit positions or values has the wrong length.
struct KTVARNEX_API ArrayDimMustAgree : resource_core::BaseMsgID {
    ArrayDimMustAgree() : BaseMsgID("Varnex:number", "ArrayDimMustAgree") {}
};

} // namespace Varnex::number
