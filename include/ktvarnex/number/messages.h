#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/export.h>

/// The message class of `VARNEX::Number`. Catch it as `foundation::core::except::IException`.
namespace Varnex::number {

/// The shapes of two operands don't agree, or a list is too short for the elements that it is meant for.
struct KTVARNEX_API ArrayDimMustAgree : resource_core::BaseMsgID {
    ArrayDimMustAgree() : BaseMsgID("Varnex:number", "ArrayDimMustAgree") {}
};

} // namespace Varnex::number
