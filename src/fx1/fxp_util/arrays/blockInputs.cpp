/*
 * Casts values into a data type known only at run time, by way of the wide fxpScalarOversized
 * form: a value is read or built there, cast, and then handed back or stored in its thin form. The
 * two casting loops of work, one element from an array and a strided run of doubles, stop at the
 * first diagnostic or block error. The trailing-zero removal instead rewrites a value in place,
 * together with its type.
 */
#include <ktvarnex/fx1/fxp_util/arrays/blockInputs.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

#include <algorithm>

tssvDiagnosticImpl* fxp_FAT_GetExpandedValueFromBlkInput(fxpBlockProperties* aBlock, fxpScalarOversized* aOut,
                                                         void const* aData, fxpArrayProp_tag const* aArray,
                                                         fxpDataTypeProp* aType, unsigned long aIndex,
                                                         unsigned long aOutputCount,
                                                         fxpOperationChoices const* aChoices)
{
    tssvDiagnosticImpl* diagnostic =
        reportFailedChecks(aBlock, "fxpMinRefine",
                           {{aArray->isComplex != 0, "_inputandoutputarenotallowedbecomplex"},
                            {differsInSize(*aArray, aOutputCount), "_nonscalarinputbethesamesizeasoutput"}});
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;

    // An empty input leaves the value zeroed, and that zero still goes through the cast. Otherwise
    // the index is clamped to the last element, so a scalar input (count 1) answers index 5 with
    // element 0.
    fxpScalarOversized value = {};
    if (const std::uint64_t count = aArray->numElements; count != 0)
        fhpReformatThin2Fat(&value, aArray->dataType,
                            elementAddress(aData, *aArray, std::min<std::uint64_t>(aIndex, count - 1)));
    diagnostic = fhpFsoConvertFat2Fat(aBlock, &value, aType, value, aArray->dataType, int(aChoices->rounding),
                                      int(aChoices->overflow));
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    // aOut is written last, so a failed cast leaves the caller's value as it was.
    fxpLogUpdateMinMax(aBlock, &value, aType);
    *aOut = value;
    return nullptr;
}

tssvDiagnosticImpl* Convert_DblToFxpDtp(fxpBlockProperties* aBlock, double const* aValues, char* aOut,
                                        unsigned long aCount, fxpDataTypeProp const* aType, int aStride, int aRounding,
                                        int aOverflow)
{
    // Returning before the plan is prepared keeps an empty run from reporting anything about its
    // types.
    if (aCount == 0) return nullptr;
    CastPlan plan;
    tssvDiagnosticImpl* diagnostic = plan.prepare(aBlock, *aType, kDoubleType, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    for (unsigned long index = 0; index < aCount; ++index) {
        fxpScalarOversized value = {};
        value.FltPt = aValues[index];
        diagnostic = plan.apply(value, value);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        // The stride counts bytes: with stride 4, element 3 lands at offset 12. The index is made
        // signed so that a negative stride can walk backwards. Elements stored before a failure
        // stay stored.
        fhpReformatFat2Thin(aOut + std::ptrdiff_t(index) * aStride, &value, aType);
    }
    return nullptr;
}

tssvDiagnosticImpl* Convert_DblToFxpDtpDoSat(fxpBlockProperties* aBlock, double aValue, char* aOut,
                                             fxpDataTypeProp const* aType, int aRounding, int aOverflow)
{
    // The stride of 0 has no effect, because the only index is 0.
    return Convert_DblToFxpDtp(aBlock, &aValue, aOut, 1, aType, 0, aRounding, aOverflow);
}

void fxpRemoveTrailingZeros(char* aThin, fxpDataTypeProp* aType)
{
    if (!isFixedPointOrBoolean(*aType)) return;
    fxpScalarOversized value = readFat(aThin, *aType);
    fsoRemoveTrailingZeros(aType, &value, false);
    // The removal gets the type by pointer and may change it, so the value is stored in the type
    // as it now stands. Callers must read aThin with that same aType.
    fhpReformatFat2Thin(aThin, &value, aType);
}
