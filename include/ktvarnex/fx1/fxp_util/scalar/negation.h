#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Negates a value in its own type. Without the check the smallest signed value stays as it is and nobody hears of it.
/// A boolean never changes.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoUnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                                  fxpDataTypeProp const* aType, int aOverflow, bool aChecksSmallest);
