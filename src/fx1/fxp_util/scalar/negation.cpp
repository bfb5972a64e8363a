/*
 * Negates a value in place: a boolean stays as it is, floating-point and biased types go through a
 * double, and other fixed-point types are negated as two's complement bits.
 */
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/type_basic/thinValue.h>

tssvDiagnosticImpl* fhpFsoUnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                     fxpDataTypeProp const* aType, int aOverflow, bool aChecksSmallest)
{
    if (isBoolean(*aType)) return nullptr;
    if (!isFixedPoint(*aType) || aType->bias != 0.0)
        return fhpConvertRwvDbl2Fat(aBlock, aValue, aType, -fhpConvertFat2RwvDbl(aValue, aType), FXP_ROUND_FLOOR,
                                    aOverflow);

    const Uint128 bits = loadBits(*aValue);
    fxpScalarOversized negated;
    storeBits(negated, *aType, -bits);
    // In 8 signed bits, -128 is its own negation, which is how the smallest value is found. Zero
    // is too, hence the test for nonzero bits below. An unsigned 5 wraps to 251 or saturates to 0.
    const bool overflows = !isSigned(*aType) || (aChecksSmallest && loadBits(negated) == bits);
    if (bits != 0 && overflows) {
        const bool wraps = aOverflow == FXP_OVERFLOW_WRAP;
        tssvDiagnosticImpl* const diagnostic = wraps ? FixPt_ReportOverflow(aBlock) : FixPt_ReportSaturation(aBlock);
        // Returning here leaves `*aValue` as it was before the call.
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        if (!wraps) isSigned(*aType) ? fxp_FATPT_SetMax(&negated, aType) : fxp_FATPT_SetMin(&negated, aType);
    }
    *aValue = negated;
    return nullptr;
}
