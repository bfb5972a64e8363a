#pragma once

#include <ktplatform/options.h>
#include <ktvarnex/client/fxpBlockProperties.h>

struct _tsDataTypeAccess_tag;

/// Each function installs a new client of the library's own in a block context, which must not be null and which owns
/// the client afterwards. These clients count events, log no values, and discard every diagnostic, so they never stop
/// an operation. A name is copied, and may be null.

/// Installs a client that reaches the environment's type table through `aAccess`, which must outlive it.
KTVARNEX_API void fxpBlockProp_SetDtaPath(fxpBlockProperties* aBlock, _tsDataTypeAccess_tag* aAccess);

/// Installs a client for computations without a block. Its target is an ASIC whose division rounds towards zero.
KTVARNEX_API void fxpBlockProp_SetInternalCalc(fxpBlockProperties* aBlock);

/// Installs a client for an extension of the host language, and registers it with the instrumentation data manager.
/// Messages call it `aName`.
KTVARNEX_API void fxpBlockProp_SetCex(fxpBlockProperties* aBlock, char const* aName);

/// Installs a client named `aName` whose `getNetSlopeCorrectionMethod()` returns `aMethod`.
KTVARNEX_API void fxpBlockProp_SetSlopeDivCheck(fxpBlockProperties* aBlock, char const* aName,
                                                FxpUseDivisionForNetSlopeComputation aMethod);
