#pragma once

#include <ktplatform/options.h>
#include <ktvarnex/client/fxpBlockProperties.h>

struct _tsDataTypeAccess_tag;

/// Give a block context a new client of the library's own, with a fresh log.

/// For calls that come through the environment's type table.
KTVARNEX_API void fxpBlockProp_SetDtaPath(fxpBlockProperties* aBlock, _tsDataTypeAccess_tag* aAccess);

/// For computations without a block: no target limits its types, and its division rounds towards zero.
KTVARNEX_API void fxpBlockProp_SetInternalCalc(fxpBlockProperties* aBlock);

/// For an extension of the host language, which messages name; the instrumentation data manager knows it.
KTVARNEX_API void fxpBlockProp_SetCex(fxpBlockProperties* aBlock, char const* aName);

/// For an operation that asks whether it may divide by net slopes.
KTVARNEX_API void fxpBlockProp_SetSlopeDivCheck(fxpBlockProperties* aBlock, char const* aName,
                                                FxpUseDivisionForNetSlopeComputation aMethod);
