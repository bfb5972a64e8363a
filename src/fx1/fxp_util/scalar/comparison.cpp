/*
 * Orders two fat values whose types may differ. The comparison is made without a cast where the
 * types allow it; otherwise both values are cast to a common type and compared there. The result
 * is set to kUndecided first, so a cast that is stopped leaves that value behind and the caller
 * must look at the diagnostic and the block's error before using it.
 */
#include <ktvarnex/fx1/fxp_util/scalar/comparison.h>

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/dataTypeUtil/commonType.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>

// Lies outside the results of fxp_FAT_ValueCompareAnyDT (-1, 0, 1 and 2), so it can also mark that
// no direct comparison was made.
static constexpr int kUndecided = -10;

tssvDiagnosticImpl*
fxp_FAT_ValueCompareSpecifiedCompareType(fxpBlockProperties* aBlock, fxpScalarOversized const* aFirst,
                                         fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                                         fxpDataTypeProp const* aSecondType, fxpDataTypeProp const* aCompareType,
                                         int* aResult, int aRounding, int aOverflow)
{
    *aResult = kUndecided;
    // Both casts may round or saturate, so different values can compare equal: 1.2 and 1.4 become
    // the same number in an integer type.
    fxpScalarOversized first, second;
    tssvDiagnosticImpl* diagnostic =
        fhpFsoConvertFat2Fat(aBlock, &first, aCompareType, *aFirst, aFirstType, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    diagnostic = fhpFsoConvertFat2Fat(aBlock, &second, aCompareType, *aSecond, aSecondType, aRounding, aOverflow);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    *aResult = fxp_FAT_ValueCompareSameDT(&first, &second, aCompareType);
    return nullptr;
}

tssvDiagnosticImpl* fxp_FAT_ValueCompareDiffDT(fxpBlockProperties* aBlock, fxpScalarOversized const* aFirst,
                                               fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                                               fxpDataTypeProp const* aSecondType, int* aResult, int aRounding,
                                               int aOverflow, bool aMaxPrecision)
{
    *aResult = kUndecided;
    // These pairs need no common type. A floating type beside a fixed-point type without slope
    // adjustment or bias is not among them and goes on to the casts below.
    if (sameType(*aFirstType, *aSecondType))
        *aResult = fxp_FAT_ValueCompareSameDT(aFirst, aSecond, aFirstType);
    else if ((isFloating(*aFirstType) && isFloating(*aSecondType)) ||
             (hasExactValues(*aFirstType) && hasExactValues(*aSecondType)) ||
             mixesFloatingAndScaled(*aFirstType, *aSecondType))
        *aResult = fxp_FAT_ValueCompareAnyDT(aFirst, aFirstType, aSecond, aSecondType);
    if (*aResult != kUndecided || holdsError(aBlock)) return nullptr;

    fxpDataTypeProp common;
    // The option affects only the choice of the common type, so it has no influence on pairs that
    // were decided above.
    const OvercoatOptions options = aMaxPrecision ? getMaxPrecisionDataTypeOptions() : getStandardOvercoatOptions();
    tssvDiagnosticImpl* const diagnostic =
        fxpSelectRelopDataType(aBlock, &common, aFirstType, aSecondType, &options, nullptr);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    return fxp_FAT_ValueCompareSpecifiedCompareType(aBlock, aFirst, aFirstType, aSecond, aSecondType, &common, aResult,
                                                    aRounding, aOverflow);
}
