#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Products, quotients and reciprocals of single fat values. A diagnostic that comes back stopped the operation; the
/// block may be null.

KTVARNEX_API tssvDiagnosticImpl* fhpFsoMultiply(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                                fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                                fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);

/// Anything by zero is an extreme of the type, or an infinity or NaN; the client hears of it. Under wrap it hears of
/// every bit of the quotient that has no place.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoDivide(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                              fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                              fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                              fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow);

/// A net slope as a mantissa, in [1, 2), and an exponent. Unless "BetterSlopeQuantization" is on, its reciprocal is
/// rounded to the type's word length first, and the client hears of what that costs.
KTVARNEX_API tssvDiagnosticImpl* fhpBestPrecisionQuantizeParts(fxpBlockProperties* aBlock, fxpDataTypeProp aType,
                                                               double aValue, double* aMantissa, int* aExponent);

/// Whether generated code can write a product and its cast as a plain integer expression.
KTVARNEX_API int fxpMultiplyIsExpressionFriendly(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType,
                                                 fxpDataTypeProp const* aFirstType, fxpDataTypeProp const* aSecondType,
                                                 int aRounding, int aOverflow);

KTVARNEX_API tssvDiagnosticImpl* fhpFsoReciprocal(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                  fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                  fxpDataTypeProp const* aInType, int aRounding, int aOverflow);
