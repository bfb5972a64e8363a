#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Sums and differences of single fat values. Blocks, reports and returned diagnostics work as scalarConversions.h
/// describes.

/// Adds the operand to the accumulator. A fixed-point accumulator first casts the operand into its own type, without
/// the bias, so both the cast and the sum can overflow. A floating-point accumulator adds in its own precision; a half
/// does so only under strict half math, otherwise in single. If the client stops the operation, the accumulator is
/// unchanged.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoAccumPos(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                                fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);

/// Subtracts the operand in the same way.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoAccumNeg(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                                fxpDataTypeProp const* aType, fxpScalarOversized const& aOperand,
                                                fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow);

/// Computes `aFirst` - `aSecond` for two values of one type, and writes the type of the result. For fixed point that is
/// the unsigned type of the same word length and slope, without bias; a negative difference wraps without a report. A
/// floating-point type is kept.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoSubtract(fxpBlockProperties* aBlock, fxpScalarOversized* aResult,
                                                fxpDataTypeProp* aResultType, fxpScalarOversized aFirst,
                                                fxpDataTypeProp const* aType, fxpScalarOversized aSecond);
