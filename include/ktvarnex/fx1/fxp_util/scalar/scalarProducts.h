#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Products, quotients and reciprocals of single fat values. Blocks, reports and returned diagnostics work as
/// scalarConversions.h describes.
///
/// If all three types are scaled by powers of two only, a product or quotient is exact up to one final rounding. Other
/// slopes add a cast of the result and biases add casts of the operands; each cast rounds. Such a result can saturate
/// in both of its steps, which counts twice, and one that wraps is not the exact result modulo its word. If any type is
/// floating point, the operation is computed in floating point.
///
/// With a bias, a product or quotient is computed as generated code computes it, in the binary-point types that
/// `fxpSelectRadixDataType` picks for the target. It can then be far from the nearest value, for two reasons:
/// - The cast of an operand may round its slope to as few bits as the operand has. The result inherits that relative
///   error however long it is: factors near 1000 in 16 bits with slope 1.1 give a product that is 50 off.
/// - A type with a slope or bias that fills the target's longest word (or 128 bits) has no longer word to move into, so
///   it loses its lowest bits. A result is then off by a few units, and a small divisor can become zero.

/// A boolean output is true when both factors are non-zero.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoMultiply(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                                fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                                fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);

/// Divides `aFirst` by `aSecond`. A division by zero is reported and gives the output's minimum for a negative
/// dividend, otherwise its maximum; in floating point it gives an infinity or NaN. A quotient that wraps may be
/// reported several times: once for each set bit above the output's range. A quotient that only rounding brings back
/// into the range, such as -1281 / 10 in a signed byte, counts as an overflow. In fixed point, `FXP_ROUND_SIMPLEST`
/// rounds as the target's integer division does.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoDivide(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                              fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                              fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                              fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);

/// Splits the net slope `aValue` into a mantissa in [1, 2) and an exponent; 0 is reported as an error. If the switch
/// "BetterSlopeQuantization" is off, the reciprocal of the slope is first rounded to the word length of `aType`, and a
/// loss of precision is reported.
KTVARNEX_API tssvDiagnosticImpl* fhpBestPrecisionQuantizeParts(fxpBlockProperties* aBlock, fxpDataTypeProp aType,
                                                               double aValue, double* aMantissa, int* aExponent);

/// Returns 1 if generated code can write the product and its cast as one plain integer expression, else 0.
KTVARNEX_API int fxpMultiplyIsExpressionFriendly(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                 fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                                                 int aRounding, int aOverflow);

/// Computes 1 / `aIn`. In fixed point it divides a constant, which contains both slopes and is rounded to the target's
/// integers, by the stored integer. Zero is handled as in `fhpFsoDivide`.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoReciprocal(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                  fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                  fxpDataTypeProp const* aInType, int aRounding, int aOverflow);
