/*
 * Plans a product or quotient once from its types, then applies it to values. Planning picks a
 * truth test, floating-point arithmetic, or an exact integer product or quotient. The integer
 * roads need binary-point types, so planning rewrites the types and adds casts around the exact
 * step where a slope or bias remains. Applying casts copies of the operands, does the exact step
 * and casts the result, and stops between steps on a diagnostic or a block error. Planning must
 * come first, because the other steps read the types as it left them.
 */
#include "fx1/fxp_util/scalar/ProductPlan.h"

#include "client/clientQueries.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/dataTypeUtil/floatPromotion.h>
#include <ktvarnex/dataTypeUtil/operationTypes.h>
#include <ktvarnex/dataTypeUtil/radixType.h>
#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <limits>

tssvDiagnosticImpl* prepareRadixCast(fxpBlockProperties* aBlock, fxpDataTypeProp& aType, std::optional<CastPlan>& aCast,
                                     bool aIsResult, int aRounding, int aOverflow)
{
    // The selection overwrites `aType`, so the scaled type is copied first. An operand's cast runs
    // from the scaled type to the new one, a result's cast the other way.
    const fxpDataTypeProp scaled = aType;
    tssvDiagnosticImpl* const diagnostic =
        fxpSelectRadixDataType(&clientOrNullClient(aBlock), &aType, &scaled, nullptr);
    if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    return aIsResult ? aCast.emplace().prepare(aBlock, scaled, aType, aRounding, aOverflow)
                     : aCast.emplace().prepare(aBlock, aType, scaled, aRounding, aOverflow);
}

tssvDiagnosticImpl* castDivisor(CastPlan const& aCast, fxpScalarOversized& aDivisor)
{
    // The cast works in place, so zero must be tested before it, in the input type.
    const bool isZero = fxp_FAT_IsZero(&aDivisor, &aCast.inType());
    tssvDiagnosticImpl* const diagnostic = aCast.apply(aDivisor, aDivisor);
    if (isZero) aDivisor = {};
    return diagnostic;
}

double realDivisor(fxpScalarOversized const& aDivisor, fxpDataTypeProp const& aType)
{
    // Floating divisors skip the zero test and take what the conversion gives, so a signed zero
    // can still reach `divideByZero`, where it decides the sign of the infinity.
    return !isFloating(aType) && fxp_FAT_IsZero(&aDivisor, &aType) ? 0.0 : fhpConvertFat2RwvDbl(&aDivisor, &aType);
}

tssvDiagnosticImpl* ProductPlan::prepare(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOutType,
                                         fxpDataTypeProp const& aFirstType, fxpDataTypeProp const& aSecondType,
                                         int aRounding, int aOverflow)
{
    fBlock = aBlock;
    fOutType = fResultType = aOutType;
    fFirstType = aFirstType;
    fSecondType = aSecondType;
    fRounding = aRounding;
    fOverflow = aOverflow;
    // One floating type is enough to leave the integer roads. The types keep their slopes and
    // biases here, because the operands are converted to real-world values.
    if (isFloating(aOutType) || isFloating(aFirstType) || isFloating(aSecondType)) {
        fRoad = Road::floating;
        fCalcType =
            DatatypeRules::getMixedFloatMulDivOperationType(clientOf(aBlock), aOutType, aFirstType, aSecondType);
        return nullptr;
    }
    const bool divides = fOperation == Operation::divide;
    // A product is nonzero exactly if both operands are, so a Boolean output needs no
    // multiplication. A quotient into a Boolean still takes the quotient road.
    if (!divides && isBoolean(aOutType)) {
        fRoad = Road::truth;
        return nullptr;
    }
    fRoad = divides ? Road::quotient : Road::product;
    tssvDiagnosticImpl* diagnostic = nullptr;
    // Folding into one net slope works only if all three biases are 0, because a bias adds terms
    // to the product.
    if (!isBinaryPoint(aOutType) || !isBinaryPoint(aFirstType) || !isBinaryPoint(aSecondType)) {
        const bool hasBias = aOutType.bias != 0.0 || aFirstType.bias != 0.0 || aSecondType.bias != 0.0;
        diagnostic = hasBias ? removeBiases() : removeSlopes();
    }
    // The product type must be computed after the removal above, which can change the operand
    // types.
    if (divides)
        fHardwareFloors = hardwareOf(clientOrNullClient(aBlock)).getHWIntDivRndMode() == HW_ROUND_FLOOR;
    else
        fProductType = mpr::getFullPrecisionProductType(fFirstType, fSecondType);
    return diagnostic;
}

/// Prepares casts of the operands and the result through binary-point types.
tssvDiagnosticImpl* ProductPlan::removeBiases()
{
    struct {
        fxpDataTypeProp& type;
        std::optional<CastPlan>& cast;
    } const roles[] = {{fFirstType, fFirstCast}, {fSecondType, fSecondCast}, {fResultType, fResultCast}};
    // The references let the loop replace each member type and fill its cast. Comparing addresses
    // picks out the result.
    for (auto const& [type, cast] : roles) {
        if (isBinaryPoint(type)) continue;
        tssvDiagnosticImpl* const diagnostic =
            prepareRadixCast(fBlock, type, cast, &type == &fResultType, fRounding, fOverflow);
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    }
    return nullptr;
}

/// Folds the three slope adjustments into one net slope. Its power of two moves into an operand's exponent, and a cast
/// of the result applies the rest. The operands need no cast.
tssvDiagnosticImpl* ProductPlan::removeSlopes()
{
    const bool divides = fOperation == Operation::divide;
    const double first = fFirstType.slopeAdjustmentFactor, second = fSecondType.slopeAdjustmentFactor;
    // The exact step ignores the slopes, so its result must still be divided by this net slope.
    // For a product with an output slope of 1.5 and operand slopes of 1.25 each, it is 1.5 /
    // 1.5625 = 0.96.
    const double slope =
        divides ? fOutType.slopeAdjustmentFactor * second / first : fOutType.slopeAdjustmentFactor / (first * second);
    fFirstType.slopeAdjustmentFactor = fSecondType.slopeAdjustmentFactor = fResultType.slopeAdjustmentFactor = 1.0;

    if (!divides) {
        fxpDataTypeProp netType = fOutType;
        netType.slopeAdjustmentFactor = slope;
        tssvDiagnosticImpl* const diagnostic = fxpSlopeNormalize(fBlock, &netType);
        if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
        fxpDataTypeProp product = makeFixedPoint(true, 16);
        bool usesDivision;
        fxpDataTypePropMulUseIntDivNetSlope(fBlock, &netType, &product, &fFirstType, &fSecondType, &usesDivision,
                                            fRounding);
        // With integer division, the exact step rounds into the type chosen here and the cast to
        // `netType` applies the whole net slope, so the operands keep their exponents.
        if (usesDivision) {
            fResultType = product;
            return fResultCast.emplace().prepare(fBlock, netType, product, fRounding, fOverflow);
        }
    }
    fxpDataTypeProp outType = fOutType;
    int exponent;
    tssvDiagnosticImpl* const diagnostic =
        fhpBestPrecisionQuantizeParts(fBlock, fOutType, slope, &outType.slopeAdjustmentFactor, &exponent);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    // A net slope of 0.96 is 1.92 * 2^-1: the first exponent grows by 1 and the cast divides by
    // 1.92. A Boolean first operand keeps its type and the second changes instead; the exponent of
    // a divisor moves the other way.
    if (!isBoolean(fFirstType))
        fFirstType.fixedExponent -= exponent;
    else
        fSecondType.fixedExponent += divides ? exponent : -exponent;
    // The slopes cancelled up to a power of two, as with 1.5 in both the output and one operand of
    // a product, so the exact step already gives the output's stored integer.
    if (outType.slopeAdjustmentFactor == 1.0) return nullptr;

    // The final cast divides by a slope in [1, 2), so the value before it needs twice the range: raise the exponent.
    ++fResultType.fixedExponent;
    // Bits below the last bit of the exact product would hold nothing. Operand exponents of -3 and
    // -4 give steps of 2^-7, so a result exponent of -9 becomes -7 and gains range without losing
    // precision.
    if (!divides)
        fResultType.fixedExponent =
            std::max(fResultType.fixedExponent, fFirstType.fixedExponent + fSecondType.fixedExponent);
    return fResultCast.emplace().prepare(fBlock, outType, fResultType, fRounding, fOverflow);
}

template <class Store>
auto ProductPlan::applyFloating(fxpScalarOversized const& aFirst, fxpScalarOversized const& aSecond,
                                Store const& aStore) const
{
    // The argument serves only to name the C++ type of the calculation. Both operands are
    // converted to it before the operation.
    const auto inPrecisionOf = [&]<class Calc>(Calc) {
        const Calc first = fatToRealWorld<Calc>(aFirst, fFirstType),
                   second = fatToRealWorld<Calc>(aSecond, fSecondType);
        return aStore(Calc(fOperation == Operation::divide ? first / second : second * first));
    };
    return withCalcType(fCalcType, inPrecisionOf);
}

tssvDiagnosticImpl* ProductPlan::castOperands(fxpScalarOversized& aFirst, fxpScalarOversized& aSecond) const
{
    // Both values change in place, so callers pass copies. The second stays uncast if the first
    // cast fails.
    tssvDiagnosticImpl* const diagnostic = fFirstCast ? fFirstCast->apply(aFirst, aFirst) : nullptr;
    if (diagnostic != nullptr || holdsError(fBlock) || !fSecondCast) return diagnostic;
    return fRoad == Road::quotient ? castDivisor(*fSecondCast, aSecond) : fSecondCast->apply(aSecond, aSecond);
}

tssvDiagnosticImpl* ProductPlan::divideByZero(fxpScalarOversized& aOut, double aDividend, double aZero) const
{
    // A nonzero dividend gives an infinity with the sign of both operands combined: -3 / 0.0 is
    // -infinity. A dividend of zero or NaN fails the comparison and gives NaN.
    const double quotient = std::fabs(aDividend) > 0.0 ? aDividend / aZero : -std::numeric_limits<double>::quiet_NaN();
    tssvDiagnosticImpl* const diagnostic = FixPt_ReportDivisionByZero(fBlock);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    return storeRealWorldValue(fBlock, aOut, fOutType, quotient, fRounding, fOverflow);
}

/// Returns the stored integer with its type, for use with binary-point scaling only.
static mpr::ExactValue binaryPointValue(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return {storedInteger(aValue, aType), aType};
}

tssvDiagnosticImpl* ProductPlan::applyExact(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                                            fxpScalarOversized const& aSecond) const
{
    const fxpModeOverflow overflow = fxpModeOverflow(fOverflow);
    if (fRoad == Road::quotient) {
        const mpr::Quotient quotient =
            mpr::divide(binaryPointValue(aFirst, fFirstType), binaryPointValue(aSecond, fSecondType), fResultType,
                        fxpModeRounding(fRounding), overflow, fHardwareFloors);
        return storeQuotient(fBlock, aOut, fResultType, quotient, overflow);
    }
    const fxpModeRounding rounding = castRounding(fRounding);
    if (fProductType.wordLength > FXP_MAX_BITS) {
        const Integer product =
            binaryPointValue(aFirst, fFirstType).value * binaryPointValue(aSecond, fSecondType).value;
        return storeLongProduct(fBlock, aOut, fResultType, {product, fProductType}, rounding, overflow);
    }
    // Unsigned multiplication wraps modulo 2^128, where signed overflow would be undefined. The
    // bits are the same: -3 * 5 becomes 2^128 - 15, which converts back to -15.
    const Uint128 product = Uint128(loadStored(aFirst, fFirstType)) * Uint128(loadStored(aSecond, fSecondType));
    const auto [value, event] = mpr::cast(Int128(product), fProductType, fResultType, rounding, overflow);
    // The value is stored before the event is reported, so it is in place even if the report
    // returns a diagnostic.
    storeBits(aOut, fResultType, Uint128(value));
    return reportEvent(fBlock, event);
}

tssvDiagnosticImpl* ProductPlan::apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFirst,
                                       fxpScalarOversized const& aSecond) const
{
    if (fRoad == Road::truth) {
        const bool isTrue = !fxp_FAT_IsZero(&aFirst, &fFirstType) && !fxp_FAT_IsZero(&aSecond, &fSecondType);
        storeBits(aOut, fOutType, isTrue);
        return nullptr;
    }
    if (fRoad == Road::floating) {
        if (fOperation == Operation::divide) {
            const double divisor = realDivisor(aSecond, fSecondType);
            if (divisor == 0.0) return divideByZero(aOut, fhpConvertFat2RwvDbl(&aFirst, &fFirstType), divisor);
        }
        return applyFloating(aFirst, aSecond, [&](auto aResult) {
            return storeRealWorldValue(fBlock, aOut, fOutType, aResult, fRounding, fOverflow);
        });
    }
    if (!fFirstCast && !fSecondCast && !fResultCast) return applyExact(aOut, aFirst, aSecond);

    // The operands are cast in place and `aOut` may be one of them, so the work is done on copies.
    fxpScalarOversized first = aFirst, second = aSecond, result = {};
    tssvDiagnosticImpl* diagnostic = castOperands(first, second);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    if (!fResultCast) return applyExact(aOut, first, second);
    // The cast would scale the limit that a division by zero gives, and might wrap it: store the output's own limit.
    if (fRoad == Road::quotient && loadBits(second) == 0)
        return storeQuotient(fBlock, aOut, fOutType, mpr::divideByZero(isStoredNegative(first, fFirstType), fOutType),
                             fxpModeOverflow(fOverflow));
    // A quotient gets here only with a nonzero stored divisor. One that its cast rounded to 0 has
    // already returned above.
    diagnostic = applyExact(result, first, second);
    return diagnostic != nullptr || holdsError(fBlock) ? diagnostic : fResultCast->apply(aOut, result);
}

tssvDiagnosticImpl* ProductPlan::applyUnlimited(Integer& aOut, fxpScalarOversized const& aFirst,
                                                fxpScalarOversized const& aSecond) const
{
    if (fRoad == Road::truth) {
        aOut = !fxp_FAT_IsZero(&aFirst, &fFirstType) && !fxp_FAT_IsZero(&aSecond, &fSecondType);
        return nullptr;
    }
    if (fRoad == Road::floating) {
        aOut = applyFloating(aFirst, aSecond,
                             [&](auto aProduct) { return quantizeUnlimited(fOutType, aProduct, fRounding); });
        return nullptr;
    }
    // Only a multiplying plan may get here: this step multiplies, and `fProductType` is set for
    // products alone.
    fxpScalarOversized first = aFirst, second = aSecond;
    tssvDiagnosticImpl* const diagnostic = castOperands(first, second);
    if (diagnostic != nullptr || holdsError(fBlock)) return diagnostic;
    const Integer product = binaryPointValue(first, fFirstType).value * binaryPointValue(second, fSecondType).value;
    // Rounds to the result's exponent without a range check. A product of 7 at exponent -3 is 1.75
    // steps at exponent -1 and becomes 2 when rounded to nearest.
    aOut = mpr::roundTo({product, fProductType}, fResultType.fixedExponent, castRounding(fRounding));
    return fResultCast ? fResultCast->applyUnlimited(aOut) : nullptr;
}
