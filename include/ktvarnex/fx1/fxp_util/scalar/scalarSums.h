#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Sums and differences of single fat values. A diagnostic that comes back stopped the operation; the block may be
/// null.

KTVARNEX_API tssvDiagnosticImpl* fhpFsoAccumPos(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                                fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);

KTVARNEX_API tssvDiagnosticImpl* fhpFsoAccumNeg(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                                fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);

/// The difference of two values of one type, in an unsigned type of the same length without bias: modulo its range, and
/// nobody hears of a wrap. Floating types stay.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoSubtract(fxpBlockProperties* aBlock, fxpScalarOversized* aResult,
                                                fxpDataTypeProp* aResultType, fxpScalarOversized aFirst,
                                                fxpDataTypeProp const* aType, fxpScalarOversized aSecond);
