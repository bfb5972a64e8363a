#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Negation of one fat value. Blocks, reports and returned diagnostics work as scalarConversions.h describes.

/// Negates a value in place, in its own type. A non-zero unsigned value always wraps or saturates. So does the most
/// negative signed value if `aChecksSmallest` is set; otherwise it stays unchanged without a report. A type with a bias
/// is negated through a double and rounded down. A boolean never changes.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoUnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                                  fxpDataTypeProp const* aType, int aOverflow, bool aChecksSmallest);
