/*
 * Exposes scalar conversion, logging and arithmetic under the entry-point names and leaves the
 * computing to the fhp functions. Only the thin conversion has steps of its own: it converts into
 * a local fat value, checks for errors and then writes the thin output. The arithmetic functions
 * take their operands by value and pass diagnostics straight back to the caller.
 */
#include <ktvarnex/fx1/fxp_util/scalar/scalarEntryPoints.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/type_basic/thinValue.h>

tssvDiagnosticImpl* fxpScConvert_WithErrmsg(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType,
                                            void const* aIn, fxpDataTypeProp const* aInType,
                                            fxpOperationChoices const* aChoices)
{
    // The result is built in a local, so aOut keeps its old contents when the conversion fails.
    // aOut may also be the same memory as aIn, because the input has been read in full before
    // anything is written.
    fxpScalarOversized out;
    tssvDiagnosticImpl* const diagnostic = fhpConvertThinAndLog(aBlock, &out, aOutType, aIn, aInType, aChoices);
    // A null diagnostic alone does not prove success, since the block may hold an error. By this
    // point the value has already been logged.
    if (diagnostic == nullptr && !holdsError(aBlock)) fhpReformatFat2Thin(aOut, &out, aOutType);
    return diagnostic;
}

// The result 1 says nothing about success: it is also returned after a failed conversion that left
// aOut unwritten.
int fxpScConvert(fxpBlockProperties* aBlock, void* aOut, fxpDataTypeProp const* aOutType, void const* aIn,
                 fxpDataTypeProp const* aInType, fxpOperationChoices const* aChoices)
{
    discard(fxpScConvert_WithErrmsg(aBlock, aOut, aOutType, aIn, aInType, aChoices));
    return 1;
}

// The function called here takes its input by reference, so the by-value aIn gives it a private
// copy that writing *aOut cannot change.
tssvDiagnosticImpl* FatPt_ConvertFat2FatRad_Prime(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                  fxpDataTypeProp const* aOutType, fxpScalarOversized aIn,
                                                  fxpDataTypeProp const* aInType, int aRounding, int aOverflow)
{
    return fhpFsoConvertFat2FatRad(aBlock, aOut, aOutType, aIn, aInType, aRounding, aOverflow);
}

// Logs whatever it is given, with no check for an error on the block. fhpConvertThinAndLog makes
// that check, so a direct caller has to do it.
void fxp_CRUDE_LogUpdateMinMax(fxpBlockProperties* aBlock, fxpScalarOversized* aValue, fxpDataTypeProp const* aType)
{
    fxpLogUpdateMinMax(aBlock, aValue, aType);
}

// The output comes first in both directions, but the type is the second argument here and the last
// one in fhpConvertFat2Thin. The thin side is a void pointer, so aType is all that describes its
// memory.
void fhpConvertThin2Fat(fxpScalarOversized* aFat, fxpDataTypeProp const* aType, void const* aThin)
{
    fhpReformatThin2Fat(aFat, aType, aThin);
}
void fhpConvertFat2Thin(void* aThin, fxpScalarOversized const* aFat, fxpDataTypeProp const* aType)
{
    fhpReformatFat2Thin(aThin, aFat, aType);
}

// The operand is copied on the way in, so a caller may pass the accumulator itself: an accumulator
// of 3 added to itself gives 6, if its type can hold that.
tssvDiagnosticImpl* fxp_CRUDE_AccumPos(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                       fxpDataTypeProp const* aType, fxpScalarOversized aOperand,
                                       fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow)
{
    return fhpFsoAccumPos(aBlock, aAccumulator, aType, aOperand, aOperandType, aRounding, aOverflow);
}
// *aAccumulator is both input and output: 5 with an operand of 2 leaves 3, in the accumulator's
// own type aType.
tssvDiagnosticImpl* fxp_CRUDE_AccumNeg(fxpBlockProperties* aBlock, fxpScalarOversized* aAccumulator,
                                       fxpDataTypeProp const* aType, fxpScalarOversized aOperand,
                                       fxpDataTypeProp const* aOperandType, int aRounding, int aOverflow)
{
    return fhpFsoAccumNeg(aBlock, aAccumulator, aType, aOperand, aOperandType, aRounding, aOverflow);
}
// Both operands are copies, so aOut may point to either of the caller's operand objects. The same
// holds for fxp_CRUDE_Divide.
tssvDiagnosticImpl* fxp_CRUDE_Multiply(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                       fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                       fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                       fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow)
{
    return fhpFsoMultiply(aBlock, aOut, aOutType, aFirst, aFirstType, aSecond, aSecondType, aRounding, aOverflow);
}
tssvDiagnosticImpl* fxp_CRUDE_Divide(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                     fxpDataTypeProp const* aOutType, fxpScalarOversized aFirst,
                                     fxpDataTypeProp const* aFirstType, fxpScalarOversized aSecond,
                                     fxpDataTypeProp const* aSecondType, int aRounding, int aOverflow)
{
    return fhpFsoDivide(aBlock, aOut, aOutType, aFirst, aFirstType, aSecond, aSecondType, aRounding, aOverflow);
}
// Replaces *aValue in place. The caller chooses only the overflow mode, and the last argument of
// the call is fixed to true for this name.
tssvDiagnosticImpl* fxp_CRUDE_UnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                         fxpDataTypeProp const* aType, int aOverflow)
{
    return fhpFsoUnaryMinus(aBlock, aValue, aType, aOverflow, true);
}
