/*
 * Decides ahead of a division or a slope-correcting cast whether its result can exceed the output
 * type. The checks compare the bits the largest result needs with the bits the output has besides
 * its sign. The division check works from the types alone, and a second overload narrows a
 * positive answer when the divisor is known. The cast query replaces a net slope by a numerator
 * and a denominator, and can then ask whether the corrected value still overflows.
 */
#include <ktvarnex/fx1/fxp_data/divisionQueries.h>

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/floatingCast.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/exception.h>
#include <ktvarnex/dataTypeUtil/rationalNetSlope.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cmath>

/// Returns the power of two that turns the quotient of the stored integers into the output's stored integer.
static std::int64_t exponentOfQuotient(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aDividendType,
                                       fxpDataTypeProp const& aDivisorType)
{
    // With dividend, divisor and output exponents of -8, -4 and -6 this gives -8 + 4 + 6 = 2, so
    // the integer quotient is multiplied by 4. The 64-bit sum can't overflow.
    return std::int64_t{aDividendType.fixedExponent} - aDivisorType.fixedExponent - aOutType.fixedExponent;
}

bool isDivOverflowPossible(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aDividendType,
                           fxpDataTypeProp const& aDivisorType, bool& aIsOnlyNegative, fxpModeRounding aRounding)
{
    for (fxpDataTypeProp const* const type : {&aOutType, &aDividendType, &aDivisorType})
        if (!fxpDataTypeIsProper(type))
            fl_diag_terminate("Data type not properly formed.", "fx1/fxp_util/fix_div", __LINE__,
                              "bool isDivOverflowPossible(const fxpDataTypeProp&, const fxpDataTypeProp&, const "
                              "fxpDataTypeProp&, bool&, fxpModeRounding)");
    // Cleared first, so that the early returns below, which concern magnitude, leave it false.
    aIsOnlyNegative = false;
    const std::int64_t up = exponentOfQuotient(aOutType, aDividendType, aDivisorType);
    // These count the bits besides the sign: of the output, and of the largest quotient, whose divisor is 1 or -1.
    const std::int64_t room = magnitudeBits(aOutType);
    // For signed 8-bit types with equal exponents of 0, needed and room are both 7, yet -128 / -1
    // = 128 takes 8 bits. That is why equality counts as overflow when both operands are signed.
    const std::int64_t needed = magnitudeBits(aDividendType) + up;
    if (needed > room || (needed == room && isSigned(aDividendType) && isSigned(aDivisorType))) return true;
    // Rounding up can carry into one more bit. A signed one-bit output can't hold a quotient that rounds up to 1.
    if ((needed == room || room == 0) && up < 0 && canRoundUp(aRounding)) return true;
    // The magnitudes fit from here on, so only a negative quotient in an unsigned output is left
    // as a risk.
    aIsOnlyNegative = !isSigned(aOutType) && (isSigned(aDividendType) || isSigned(aDivisorType));
    return aIsOnlyNegative;
}

bool isDivOverflowPossible(fxpBlockProperties const&, fxpDataTypeProp const& aOutType,
                           fxpDataTypeProp const& aDividendType, fxpDataTypeProp const& aDivisorType,
                           bool& aIsOnlyNegative, fxpModeRounding aRounding,
                           std::optional<FXP::DataValue> const& aDivisor)
{
    // The types cover each possible divisor, so a negative answer is final. `aIsOnlyNegative`
    // keeps the answer found here; the steps below don't change it.
    if (!isDivOverflowPossible(aOutType, aDividendType, aDivisorType, aIsOnlyNegative, aRounding)) return false;
    if (!aDivisor || aDivisor->getDataType().isFloat()) return true; // no stored integer narrows the answer
    const bool isPositive = aDivisor->isLargeThanZero(nullptr), isDividendSigned = isSigned(aDividendType);
    if ((isDividendSigned || !isPositive) && !isSigned(aOutType)) return true;

    fxpDataTypeProp const& type = aDivisor->getDataType().getFxpDataTypeProp();
    const Int128 stored = loadStored(aDivisor->getFatVal(), type);
    // A zero divisor has no top bit and gives no bound on the quotient.
    if (stored == 0) return true;
    const bool isNegative = isSigned(type) && stored < 0;
    // Negating as unsigned gives the right magnitude even for -2^127, which has no positive
    // counterpart in `Int128`.
    const Uint128 magnitude = isNegative ? -Uint128(stored) : Uint128(stored);
    const int log2 = topBit(magnitude);
    const bool isNegativePower = isNegative && (magnitude & (magnitude - 1)) == 0;

    // The minimum dividend divided by a negative power of two needs one bit more than any other quotient.
    const std::int64_t up = exponentOfQuotient(aOutType, aDividendType, aDivisorType);
    // A divisor of at least 2^log2 takes log2 bits off the quotient. An unsigned 8-bit dividend
    // over 10 needs 8 - 3 = 5 bits, as 255 / 10 is 25. A signed one over -4 needs 8 - 2 = 6, as
    // -128 / -4 is 32, but over 4 only 5.
    const std::int64_t needed = aDividendType.wordLength - (isDividendSigned && !isNegativePower) + up - log2;
    const std::int64_t room = magnitudeBits(aOutType);
    // Rounding up matters only if some quotient can be positive and inexact. A divisor of
    // magnitude 1 without a right shift is exact, whereas 255 / 2 = 127.5 needs 7 bits and rounds
    // up to 128, which needs 8.
    const bool mayRoundUp = (isPositive || isDividendSigned) && canRoundUp(aRounding) && (log2 > 0 || up < 0);
    return needed + mayRoundUp > room || (mayRoundUp && room == 0);
}

// Returns false before writing to the caller's arguments if no approximation is found, so the
// caller can go on with its original type and rounding.
bool fxpCastCanComputNetSlopeViaRationalApproximation(fxpBlockProperties const& aBlock, FXP::DataValue& aNumerator,
                                                      FXP::DataValue& aDenominator, fxpDataTypeProp const& aOutType,
                                                      fxpDataTypeProp& aInType, fxpOperationChoices& aChoices,
                                                      bool* aCanOverflow)
{
    fxpDataTypeProp in, out, numeratorType, denominatorType;
    fxpCastGetNetNominalDatatypes(&in, &out, &aOutType, &aInType);
    FXP::DataStorage numerator, denominator;
    int rounding = int(aChoices.rounding);
    if (!VARNEX::canComputeNetSlopeViaRationalApprox(clientOrNullClient(&aBlock), out, in, &numeratorType, &numerator,
                                                     &denominatorType, &denominator, rounding))
        return false;
    aChoices.rounding = fxpModeRounding(rounding);
    // The fraction now carries the scaling, so the input type is left to describe the bare stored
    // integer.
    aInType.fixedExponent = 0;
    aInType.slopeAdjustmentFactor = 1.0;
    aNumerator = {numeratorType, numerator};
    aDenominator = {denominatorType, denominator};
    if (aCanOverflow != nullptr)
        *aCanOverflow =
            canPostCastAfterSlopeCorrectViaRationalApproxOverflow(&aInType, &aOutType, aNumerator, aDenominator);
    return true;
}

bool canPostCastAfterSlopeCorrectViaRationalApproxOverflow(fxpDataTypeProp const* aInType,
                                                           fxpDataTypeProp const* aOutType, FXP::DataValue aNumerator,
                                                           FXP::DataValue aDenominator)
{
    // A negative input can't be held by an unsigned output, whatever its magnitude.
    if (isSigned(*aInType) && !isSigned(*aOutType)) return true;
    const double ratio = aDenominator.toDouble() / aNumerator.toDouble();
    // The input is multiplied by numerator / denominator, which is at most 2^-exponent. For 3 / 10
    // the ratio 3.33 gives exponent 1, so a 15-bit input needs 14 bits. For a zero or non-finite
    // ratio `std::ilogb` would return an extreme `int`, so one extra bit is assumed instead.
    const int exponent = ratio == 0.0 || !std::isfinite(ratio) ? -1 : std::ilogb(ratio);
    return magnitudeBits(*aInType) - exponent > magnitudeBits(*aOutType);
}
