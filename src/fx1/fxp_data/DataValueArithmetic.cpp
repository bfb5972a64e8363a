#include "client/clientQueries.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"
#include "fx1/fxp_util/scalar/SumPlan.h"
#include "fx1/fxp_util/scalar/bitRegions.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/fx1/fxp_data/DataTypeRule.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_util/scalar/bitwise.h>
#include <ktvarnex/fx1/fxp_util/scalar/comparison.h>
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarSums.h>
#include <ktvarnex/fx1/fxp_util/selection/fxpSumDerivedInfo.h>

#include <compare>
#include <optional>

namespace FXP {

using namespace TessarilFixedPoint::data;

using Accumulation = decltype(&fhpFsoAccumPos);
using Combination = decltype(&fhpFsoMultiply);

/// Returns a fixed-point type widened to 128 bits, and any other type unchanged.
static DataType longest(DataType const& aType)
{
    fxpDataTypeProp record = aType.getFxpDataTypeProp();
    if (isFixedPoint(record)) record.wordLength = FXP_MAX_BITS;
    return record;
}

/// Adds or subtracts in the type of the first value.
static DataValue accumulate(fxpBlockProperties* aBlock, Accumulation aOperation, DataValue const& aFirst,
                            DataValue const& aSecond, MathMode const& aMode)
{
    DataStorage storage = aFirst.getFatVal();
    raiseIfStopped(aOperation(aBlock, &storage, &aFirst.getDataType().getFxpDataTypeProp(), aSecond.getFatVal(),
                              &aSecond.getDataType().getFxpDataTypeProp(), aMode.rounding, aMode.overflow));
    return {aFirst.getDataType(), storage};
}

/// Adds or subtracts in the `longest` type of the first value.
static DataValue accumulateLong(bool aIsSubtracted, DataValue const& aFirst, DataValue const& aSecond,
                                MathMode const& aMode)
{
    fxpBlockProperties* const block = getArithmeticContext();
    const DataType type = longest(aFirst.getDataType());
    const DataValue first = aFirst.convert(type, kNearest);
    if (!type.isTrueFixpt())
        return accumulate(block, aIsSubtracted ? fhpFsoAccumNeg : fhpFsoAccumPos, first, aSecond, aMode);

    fxpDataTypeProp unbiased = type.getFxpDataTypeProp();
    unbiased.bias = 0.0;
    DataStorage sum = first.getFatVal();
    if (type.getFxpDataTypeProp().bias == 0.0) {
        raiseIfStopped(accumulateStored(block, sum, unbiased, aSecond.convert(unbiased, aMode).getFatVal(),
                                        aMode.overflow, aIsSubtracted));
        return {type, sum};
    }
    // Without the bias, the second value can lie outside the type although the sum fits. So only the sum is limited.
    CastPlan plan;
    raiseIfStopped(
        plan.prepare(block, unbiased, aSecond.getDataType().getFxpDataTypeProp(), aMode.rounding, aMode.overflow));
    Integer second;
    raiseIfStopped(plan.applyUnlimited(second, aSecond.getFatVal()));
    const Integer start = storedInteger(sum, unbiased);
    raiseIfStopped(storeFitted(block, sum, unbiased, aIsSubtracted ? start - second : start + second,
                               fxpModeOverflow(aMode.overflow)));
    return {type, sum};
}

DataValue DataValue::add(DataValue const& aOther, MathMode const& aMode) const
{
    return accumulateLong(false, *this, aOther, aMode);
}
DataValue DataValue::minus(DataValue const& aOther, MathMode const& aMode) const
{
    return accumulateLong(true, *this, aOther, aMode);
}

static DataValue combine(fxpBlockProperties* aBlock, Combination aOperation, DataType const& aType,
                         DataValue const& aFirst, DataValue const& aSecond, MathMode const& aMode)
{
    DataStorage storage = {};
    raiseIfStopped(aOperation(aBlock, &storage, &checkedRecord(aType), aFirst.getFatVal(),
                              &aFirst.getDataType().getFxpDataTypeProp(), aSecond.getFatVal(),
                              &aSecond.getDataType().getFxpDataTypeProp(), aMode.rounding, aMode.overflow));
    return {aType, storage};
}

/// Multiplies or divides into the `longest` type of the first value.
///
/// With a bias anywhere, the scalar operations compute in a binary-point type that spans the result type. For a result
/// of 128 bits with a slope adjustment or bias, that type is cut to 128 bits at its lower end, which would put the
/// result off by several units. Such a result is computed exactly and rounded once instead.
static DataValue combineLong(bool aDivides, DataValue const& aFirst, DataValue const& aSecond, MathMode const& aMode)
{
    const DataType type = longest(aFirst.getDataType());
    fxpDataTypeProp const &out = type.getFxpDataTypeProp(), &secondType = aSecond.getDataType().getFxpDataTypeProp();
    const bool isCut = hasSlopeOrBias(out) && (out.bias != 0.0 || secondType.bias != 0.0);
    if (isCut && hasExactValues(out) && hasExactValues(secondType)) {
        const mpr::ExactValue first = exactValue(aFirst.getFatVal(), aFirst.getDataType().getFxpDataTypeProp());
        const mpr::ExactValue second = exactValue(aSecond.getFatVal(), secondType);
        const mpr::ExactValue divisor = aDivides ? second : mpr::exactFloat(1.0);
        if (divisor.value.sign() != 0 && out.slopeAdjustmentFactor != 0.0) {
            // The simplest rounding is floor for a product and towards zero for a quotient.
            const mpr::Quotient stored =
                mpr::divideIntoScaled(aDivides ? first : multiply(first, second), divisor, out,
                                      castRounding(aMode.rounding), fxpModeOverflow(aMode.overflow), !aDivides);
            DataStorage storage;
            storeBits(storage, out, Uint128(stored.value.lowBits128()));
            return {type, storage};
        }
    }
    return combine(getArithmeticContext(), aDivides ? fhpFsoDivide : fhpFsoMultiply, type, aFirst, aSecond, aMode);
}

DataValue DataValue::multiplyBy(DataValue const& aOther, MathMode const& aMode) const
{
    return combineLong(false, *this, aOther, aMode);
}
DataValue DataValue::divideBy(DataValue const& aOther, MathMode const& aMode) const
{
    return combineLong(true, *this, aOther, aMode);
}

/// Runs an operation with the control's block and mode, and then reports its events to the control's logger.
template <class Operation> static DataValue reported(MathControl& aControl, Operation const& aOperation)
{
    const DataValue result = aOperation(&aControl.getBlockProperties(), aControl.getMathMode());
    aControl.reportMathEvents();
    return result;
}

DataValue DataValue::multiplyBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return reported(aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) {
        return combine(aBlock, fhpFsoMultiply, aType, *this, aOther, aMode);
    });
}
DataValue DataValue::divideBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return reported(aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) {
        return combine(aBlock, fhpFsoDivide, aType, *this, aOther, aMode);
    });
}

static DataValue cast(fxpBlockProperties* aBlock, DataValue const& aValue, DataType const& aType, MathMode const& aMode)
{
    DataStorage storage = {};
    raiseIfStopped(fhpFsoConvertFat2Fat(aBlock, &storage, &checkedRecord(aType), aValue.getFatVal(),
                                        &aValue.getDataType().getFxpDataTypeProp(), aMode.rounding, aMode.overflow));
    return {aType, storage};
}

DataValue DataValue::convert(DataType const& aType, MathControl& aControl) const
{
    return reported(
        aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) { return cast(aBlock, *this, aType, aMode); });
}

/// The fast path: returns the sum or difference of two binary-point values if the output type holds it and both
/// operands. A target's intermediate types hold every value of the output type, so each target gives this result, and
/// no event occurs.
static std::optional<DataStorage> sumWithoutEvents(bool aIsAdd, fxpDataTypeProp const& aOut, DataValue const& aFirst,
                                                   DataValue const& aSecond, MathMode const& aMode)
{
    fxpDataTypeProp const &firstType = aFirst.getDataType().getFxpDataTypeProp(),
                          &secondType = aSecond.getDataType().getFxpDataTypeProp();
    for (fxpDataTypeProp const* const type : {&aOut, &firstType, &secondType})
        if (!isFixedPoint(*type) || !isBinaryPoint(*type)) return {};

    const fxpModeRounding rounding = castRounding(aMode.rounding);
    const auto [first, firstEvent] =
        mpr::cast(loadStored(aFirst.getFatVal(), firstType), firstType, aOut, rounding, FXP_OVERFLOW_WRAP);
    const auto [second, secondEvent] =
        mpr::cast(loadStored(aSecond.getFatVal(), secondType), secondType, aOut, rounding, FXP_OVERFLOW_WRAP);
    // An unsigned operand with all 128 bits in use reads as a negative one.
    if (firstEvent != mpr::Event::none || secondEvent != mpr::Event::none || (!isSigned(aOut) && (first | second) < 0))
        return {};

    Int128 sum;
    const bool isLong =
        aIsAdd ? __builtin_add_overflow(first, second, &sum) : __builtin_sub_overflow(first, second, &sum);
    if (isLong || mpr::fit(sum, aOut, FXP_OVERFLOW_WRAP).event != mpr::Event::none) return {};
    DataStorage storage;
    storeBits(storage, aOut, Uint128(sum));
    return storage;
}

/// Adds or subtracts fixed-point values of which one, or the output, has a bias. The operands enter without their
/// biases, and the net bias of the output type compensates. Before that, a value can lie far outside the output type,
/// so only the result is limited.
static DataStorage sumWithoutBiases(fxpBlockProperties* aBlock, bool aIsAdd, fxpSumDerivedInfo const& aInfo,
                                    DataStorage const& aFirst, DataStorage const& aSecond, MathMode const& aMode)
{
    const auto cast = [&](Integer aStored, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo) {
        CastPlan plan;
        raiseIfStopped(plan.prepare(aBlock, aTo, aFrom, aMode.rounding, aMode.overflow));
        raiseIfStopped(plan.applyUnlimited(aStored));
        return aStored;
    };
    const fxpDataTypeProp firstType = aInfo.fxpDtpU0ZeroBias(), secondType = aInfo.fxpDtpU1ZeroBias(),
                          calc = aInfo.fxpDtpForOp(), out = aInfo.fxpDtpY0NetBias();
    const Integer first = cast(storedInteger(aFirst, firstType), firstType, calc);
    const Integer second = cast(storedInteger(aSecond, secondType), secondType, calc);
    const Integer sum = cast(aIsAdd ? first + second : first - second, calc, out);

    DataStorage storage = {};
    if (holdsError(aBlock)) return storage;
    if (isBoolean(aInfo.fxpDtpY0())) {
        storeBits(storage, aInfo.fxpDtpY0(), sum != 0);
        return storage;
    }
    raiseIfStopped(storeFitted(aBlock, storage, out, sum, fxpModeOverflow(aMode.overflow)));
    return storage;
}

/// Adds or subtracts as the block's target does.
static DataValue sumOnTarget(fxpBlockProperties* aBlock, bool aIsAdd, DataType const& aType, DataValue const& aFirst,
                             DataValue const& aSecond, MathMode const& aMode)
{
    const Accumulation operation = aIsAdd ? fhpFsoAccumPos : fhpFsoAccumNeg;
    fxpDataTypeProp const& out = checkedRecord(aType);
    if (!holdsError(aBlock))
        if (const auto sum = sumWithoutEvents(aIsAdd, out, aFirst, aSecond, aMode)) return {aType, *sum};
    if (aType.isTrueFloat()) {
        const DataType calc = isHalf(out) && !clientSupportsStrictHalf(clientOf(aBlock)) ? DataType::singleT() : aType;
        const DataValue first = cast(aBlock, aFirst, calc, aMode), second = cast(aBlock, aSecond, calc, aMode);
        return cast(aBlock, accumulate(aBlock, operation, first, second, aMode), aType, aMode);
    }

    fxpDataTypeProp const &firstType = aFirst.getDataType().getFxpDataTypeProp(),
                          &secondType = aSecond.getDataType().getFxpDataTypeProp();
    const fxpSumDerivedInfo info(firstType, secondType, out, aBlock, aIsAdd, aMode.overflow == FXP_OVERFLOW_SATURATE,
                                 fxpModeRounding(aMode.rounding));
    const fxpDataTypeProp calc = info.fxpDtpForOp();
    // A floating sum takes its operands with their biases.
    const bool hasBias = firstType.bias != 0.0 || secondType.bias != 0.0 || out.bias != 0.0;
    if (hasBias && !isFloating(calc))
        return {aType, sumWithoutBiases(aBlock, aIsAdd, info, aFirst.getFatVal(), aSecond.getFatVal(), aMode)};

    const auto enter = [&](DataValue const& aOperand) {
        if (!info.hasSaturate() || DataType(calc).isTrueFloat()) return cast(aBlock, aOperand, calc, aMode);
        fxpDataTypeProp narrow = isBoolean(calc) ? kUint8Type : calc;
        narrow.wordLength = info.fxpDtpY0().wordLength;
        return cast(aBlock, cast(aBlock, aOperand, narrow, aMode), calc, aMode);
    };
    const DataValue first = enter(aFirst), second = enter(aSecond);
    return cast(aBlock, accumulate(aBlock, operation, first, second, aMode), aType, aMode);
}

DataValue DataValue::add(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return reported(aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) {
        return sumOnTarget(aBlock, true, aType, *this, aOther, aMode);
    });
}
DataValue DataValue::minus(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return reported(aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) {
        return sumOnTarget(aBlock, false, aType, *this, aOther, aMode);
    });
}

/// Negates a fixed-point value that has a bias: computes the real-world result exactly and rounds it once.
static DataValue negateBiased(fxpBlockProperties* aBlock, DataValue const& aValue, DataType const& aType,
                              MathMode const& aMode)
{
    fxpDataTypeProp const& out = checkedRecord(aType);
    if (isBoolean(out)) return cast(aBlock, aValue, aType, aMode); // a number and its negation are equally true

    // Decimal slopes and biases are rounded doubles, so the exact result can miss the stored integer that is meant by a
    // tiny amount. Rounding down or up would make a whole unit of it. `fitsIn` ignores such errors: the output type
    // holds the negation if the type with the opposite bias holds the operand.
    const fxpDataTypeProp mirrored =
        makeFixedPoint(true, FXP_MAX_BITS, out.fixedExponent, out.slopeAdjustmentFactor, -out.bias);
    const fxpModeRounding rounding = aValue.fitsIn(mirrored, nullptr) ? FXP_ROUND_NEAR : castRounding(aMode.rounding);

    // A division tests for overflow before it rounds. Two more bits leave that test to `fit`.
    const fxpDataTypeProp roomy =
        makeFixedPoint(true, out.wordLength + 2, out.fixedExponent, out.slopeAdjustmentFactor, out.bias);
    const fxpModeOverflow overflow = fxpModeOverflow(aMode.overflow);
    const mpr::Quotient negated =
        mpr::divideIntoScaled(exactValue(aValue.getFatVal(), aValue.getDataType().getFxpDataTypeProp()),
                              mpr::exactFloat(-1.0), roomy, rounding, overflow, true);
    const auto [stored, event] = mpr::fit(negated.value, out, overflow);
    raiseIfStopped(reportEvent(aBlock, event == mpr::Event::none ? negated.event : event));
    DataStorage storage;
    storeBits(storage, out, Uint128(stored.lowBits128()));
    return {aType, storage};
}

DataValue DataValue::uminus(DataType const& aType, MathControl& aControl) const
{
    DataType in, between, out;
    DataTypeRule(aControl.getBlockProperties()).uminus(fType, aType, in, between, out);
    for (DataType const* const type : {&in, &between, &out})
        if (type->wordLength() > FXP_MAX_BITS) raise<IntermediateDTExceedLimitation>();

    return reported(aControl, [&](fxpBlockProperties* aBlock, MathMode const& aMode) {
        if (fType.bias() != 0.0 && between.isTrueFixpt()) return negateBiased(aBlock, *this, aType, aMode);
        DataValue negated(between, {});
        const bool givesZero = between.isTrueFixpt() && !negated.isSigned() && aMode.overflow == FXP_OVERFLOW_SATURATE;
        if (!givesZero) negated = cast(aBlock, {in, fStorage}, between, aMode);
        raiseIfStopped(fhpFsoUnaryMinus(aBlock, &negated.fStorage, &negated.record(), aMode.overflow, true));
        return DataValue(aType, cast(aBlock, negated, out, aMode).fStorage);
    });
}

DataValue DataValue::abs(MathControl& aControl) const
{
    if (!isNegative(nullptr)) {
        aControl.reportMathEvents();
        return *this;
    }
    fxpDataTypeProp type = record();
    // The unsigned form begins at the bias. If that is more than one unit, the smallest magnitudes lie below it.
    if (!isFixedPoint(type) || type.bias <= totalSlope(type)) type.isSigned = 0;
    return uminus(type, aControl);
}

int DataValue::compare(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    int order;
    raiseIfStopped(fxp_FAT_ValueCompareDiffDT(aBlock != nullptr ? aBlock : getDefaultBlockProperties(), &fStorage,
                                              &record(), &aOther.fStorage, &aOther.record(), &order, FXP_ROUND_NEAR,
                                              FXP_OVERFLOW_SATURATE, false));
    return order;
}

int DataValue::compare(DataValue const& aOther, MathControl& aControl) const
{
    int order;
    MathMode const& mode = aControl.getMathMode();
    raiseIfStopped(fxp_FAT_ValueCompareDiffDT(&aControl.getBlockProperties(), &fStorage, &record(), &aOther.fStorage,
                                              &aOther.record(), &order, mode.rounding, mode.overflow, false));
    aControl.reportMathEvents();
    return order;
}

/// Unordered when a NaN is involved; nothing is compared then, and no event reported.
template <class Context>
static std::partial_ordering order(DataValue const& aFirst, DataValue const& aSecond, Context& aContext)
{
    return aFirst.isNaN() || aSecond.isNaN() ? std::partial_ordering::unordered
                                             : aFirst.compare(aSecond, aContext) <=> 0;
}
bool DataValue::isEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    return std::is_eq(order(*this, aOther, aBlock));
}
bool DataValue::isEqual(DataValue const& aOther, MathControl& aControl) const
{
    return std::is_eq(order(*this, aOther, aControl));
}
bool DataValue::isLessThan(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    return std::is_lt(order(*this, aOther, aBlock));
}
bool DataValue::isLessThan(DataValue const& aOther, MathControl& aControl) const
{
    return std::is_lt(order(*this, aOther, aControl));
}
bool DataValue::isLessThanOrEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    return std::is_lteq(order(*this, aOther, aBlock));
}
bool DataValue::isLessThanOrEqual(DataValue const& aOther, MathControl& aControl) const
{
    return std::is_lteq(order(*this, aOther, aControl));
}
bool DataValue::isGreaterThan(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    return std::is_gt(order(*this, aOther, aBlock));
}
bool DataValue::isGreaterThan(DataValue const& aOther, MathControl& aControl) const
{
    return std::is_gt(order(*this, aOther, aControl));
}
bool DataValue::isGreaterThanOrEqual(DataValue const& aOther, fxpBlockProperties* aBlock) const
{
    return std::is_gteq(order(*this, aOther, aBlock));
}
bool DataValue::isGreaterThanOrEqual(DataValue const& aOther, MathControl& aControl) const
{
    return std::is_gteq(order(*this, aOther, aControl));
}

/// Applies `aChange` to a copy of the stored integer and masks it to the word length. Throws unless it is fixed point.
template <class Change> static DataValue withBits(DataValue const& aValue, Change const& aChange)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type)) raise<fxpDefaultMsg>();
    DataStorage storage = aValue.getFatVal();
    aChange(&storage, &type);
    storeBits(storage, type, loadBits(storage));
    return {aValue.getDataType(), storage};
}

static DataValue shifted(DataValue const& aValue, decltype(&chunkShiftLeft) aShift, int aCount)
{
    return withBits(aValue, [&](auto aBits, auto aType) { aShift(aBits, aType, aCount); });
}

/// Returns a bit count or position; throws if it is negative.
static int checkedCount(int aBits)
{
    if (aBits < 0) raise<fxpDefaultMsg>();
    return aBits;
}

DataValue DataValue::fixptShiftLeft(int aCount) const { return shifted(*this, chunkShiftLeft, checkedCount(aCount)); }
DataValue DataValue::fixptShiftRightLogical(int aCount) const
{
    return shifted(*this, chunkShiftRight, checkedCount(aCount));
}
DataValue DataValue::fixptShiftRightArith(int aCount) const { return fixptShiftArith(checkedCount(aCount)); }
DataValue DataValue::fixptShiftArith(int aCount) const { return shifted(*this, chunkShiftRightArith, aCount); }

DataValue DataValue::fixptBitwiseOr(DataValue const& aOther) const
{
    return withBits(*this, [&](auto aBits, auto aType) {
        storeBits(*aBits, *aType, loadBits(*aBits) | loadBits(aOther.fStorage));
    });
}
DataValue DataValue::fixptBitwiseAnd(DataValue const& aOther) const
{
    return withBits(*this, [&](auto aBits, auto aType) { fxp_FATPT_BitwiseAndEqual(aBits, &aOther.fStorage, aType); });
}
DataValue DataValue::fixptBitwiseXor(DataValue const& aOther) const
{
    return withBits(*this, [&](auto aBits, auto aType) { fxp_FATPT_BitwiseXorEqual(aBits, &aOther.fStorage, aType); });
}
DataValue DataValue::fixptBitwiseNot(MathControl& aControl) const
{
    if (isBoolean(record())) return fixptLogicalNot(aControl);
    return withBits(*this, [](auto aBits, auto aType) { fxp_FATPT_BitwiseNot(aBits, aBits, aType); });
}

static DataValue fromBool(bool aValue) { return DataValue::fromDouble(DataType::booleanT(), aValue, kNearest); }

DataValue DataValue::fixptLogicalNot(MathControl& aControl) const
{
    bool isTrue;
    toBool(&isTrue, aControl);
    return fromBool(!isTrue);
}

DataValue DataValue::performLogicalOperator(DataValue const& aOther, MathControl& aControl, LogicalOp aOperator) const
{
    bool first, second;
    toBool(&first, aControl);
    aOther.toBool(&second, aControl);
    return fromBool(aOperator == LOGICAL_AND ? first && second : first || second);
}
DataValue DataValue::fixptLogicalAnd(DataValue const& aOther, MathControl& aControl) const
{
    return performLogicalOperator(aOther, aControl, LOGICAL_AND);
}
DataValue DataValue::fixptLogicalOr(DataValue const& aOther, MathControl& aControl) const
{
    return performLogicalOperator(aOther, aControl, LOGICAL_OR);
}

/// Returns the type, or throws unless it has bit regions: it must be fixed point or boolean.
static fxpDataTypeProp const* checkedForRegions(fxpDataTypeProp const& aType)
{
    if (!isFixedPointOrBoolean(aType)) raise<fxpDefaultMsg>();
    return &aType;
}

DataValue DataValue::getBitRegion(int aLowestBit, int aCount) const
{
    DataStorage region = fStorage;
    chunkShiftRightArith(&region, checkedForRegions(record()), checkedCount(aLowestBit));
    DataValue value(DataType::unsignedT(aCount), {});
    storeBits(value.fStorage, value.record(), loadBits(region));
    return value;
}

unsigned int DataValue::getU32BitRegion(unsigned int aIndex) const
{
    return fxpGetU32BitRegionOfWords(fStorage.FixPt, checkedForRegions(record()), aIndex);
}
unsigned int DataValue::setU32BitRegion(unsigned int aValue, unsigned int aIndex)
{
    return fxpSetU32BitRegionOfWords(fStorage.FixPt, checkedForRegions(record()), aValue, aIndex);
}

} // namespace FXP
