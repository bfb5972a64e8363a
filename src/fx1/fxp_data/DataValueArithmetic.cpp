#include "fx1/fxp_data/DataTypeRule.h"
#include "fx1/fxp_data/DataValue.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"

#include "client/reporting.h"
#include "dataTypeUtil/typeOperations.h"
#include "fx1/fxp_util/ProductPlan.h"
#include "fx1/fxp_util/SumPlan.h"
#include "fx1/fxp_util/bitwise.h"
#include "fx1/fxp_util/comparison.h"
#include "fx1/fxp_util/fxpSumDerivedInfo.h"
#include "fx1/fxp_util/negation.h"
#include "mpr/ExactValue.h"

#include <cmath>

namespace FXP {

using namespace TessarilFixedPoint::data;

static const MathMode kNearest(FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);

/// The longest type with this one's scaling.
static DataType longest(DataType const& aType)
{
    fxpDataTypeProp record = aType.getFxpDataTypeProp();
    if (isFixedPoint(record)) record.wordLength = FXP_MAX_BITS;
    return record;
}

DataValue DataValue::add(DataValue const& aOther, MathMode const& aMode) const
{
    DataValue sum = convert(longest(fType), kNearest);
    raiseIfStopped(fhpFsoAccumPos(getArithmeticContext(), &sum.fStorage, &sum.record(), aOther.fStorage,
                                  &aOther.record(), aMode.rounding, aMode.overflow));
    return sum;
}
DataValue DataValue::minus(DataValue const& aOther, MathMode const& aMode) const
{
    DataValue difference = convert(longest(fType), kNearest);
    raiseIfStopped(fhpFsoAccumNeg(getArithmeticContext(), &difference.fStorage, &difference.record(), aOther.fStorage,
                                  &aOther.record(), aMode.rounding, aMode.overflow));
    return difference;
}

using FatOperation = decltype(&fhpFsoMultiply);

static DataValue combineIn(fxpBlockProperties* aBlock, FatOperation aOperation, DataType const& aType,
                           DataValue const& aFirst, DataValue const& aSecond, MathMode const& aMode)
{
    DataStorage storage = {};
    raiseIfStopped(aOperation(aBlock, &storage, &aType.getFxpDataTypeProp(), aFirst.getFatVal(),
                              &aFirst.getDataType().getFxpDataTypeProp(), aSecond.getFatVal(),
                              &aSecond.getDataType().getFxpDataTypeProp(), aMode.rounding, aMode.overflow));
    return {aType, storage};
}

DataValue DataValue::multiplyBy(DataValue const& aOther, MathMode const& aMode) const
{
    return combineIn(getArithmeticContext(), fhpFsoMultiply, longest(fType), *this, aOther, aMode);
}
DataValue DataValue::divideBy(DataValue const& aOther, MathMode const& aMode) const
{
    return combineIn(getArithmeticContext(), fhpFsoDivide, longest(fType), *this, aOther, aMode);
}

DataValue DataValue::multiplyBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    const DataValue product =
        combineIn(&aControl.getBlockProperties(), fhpFsoMultiply, aType, *this, aOther, aControl.getMathMode());
    aControl.reportMathEvents();
    return product;
}
DataValue DataValue::divideBy(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    const DataValue quotient =
        combineIn(&aControl.getBlockProperties(), fhpFsoDivide, aType, *this, aOther, aControl.getMathMode());
    aControl.reportMathEvents();
    return quotient;
}

DataValue DataValue::add(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return combine(aType, aOther, aControl, false);
}
DataValue DataValue::minus(DataType const& aType, DataValue const& aOther, MathControl& aControl) const
{
    return combine(aType, aOther, aControl, true);
}

DataValue DataValue::combine(DataType const& aType, DataValue const& aOther, MathControl& aControl,
                             bool aIsSubtracted) const
{
    fxpBlockProperties& block = aControl.getBlockProperties();
    const int rounding = aControl.getMathMode().rounding, overflow = aControl.getMathMode().overflow;
    const auto cast = [&](DataStorage const& aValue, fxpDataTypeProp const& aFrom, fxpDataTypeProp const& aTo) {
        DataStorage result = {};
        raiseIfStopped(fhpFsoConvertFat2Fat(&block, &result, &aTo, aValue, &aFrom, rounding, overflow));
        return result;
    };
    const auto accumulate = [&](DataStorage aFirst, DataStorage const& aSecond, fxpDataTypeProp const& aIn) {
        raiseIfStopped((aIsSubtracted ? fhpFsoAccumNeg : fhpFsoAccumPos)(&block, &aFirst, &aIn, aSecond, &aIn, rounding,
                                                                         overflow));
        return aFirst;
    };
    fxpDataTypeProp const& out = aType.getFxpDataTypeProp();
    const bool isLooseHalf = isHalf(out) && !clientSupportsStrictHalf(&clientOrNull(&block));
    DataStorage result;
    if (isDoubleMode(out) || isSingleMode(out) || isHalf(out)) {
        fxpDataTypeProp const& calc = isLooseHalf ? kSingleType : out;
        result = accumulate(cast(fStorage, record(), calc), cast(aOther.fStorage, aOther.record(), calc), calc);
        if (isLooseHalf) result = cast(result, calc, out);
    } else {
        const fxpSumDerivedInfo info(record(), aOther.record(), out, &block, !aIsSubtracted,
                                     overflow == FXP_OVERFLOW_SATURATE, fxpModeRounding(rounding));
        const fxpDataTypeProp operation = info.fxpDtpForOp();
        const auto enter = [&](DataValue const& aValue) {
            fxpDataTypeProp from = aValue.record();
            from.bias = 0.0;
            if (!info.hasSaturate()) return cast(aValue.fStorage, from, operation);
            fxpDataTypeProp narrow = isBoolean(operation) ? kUint8Type : operation;
            narrow.wordLength = info.fxpDtpY0().wordLength;
            return cast(cast(aValue.fStorage, from, narrow), narrow, operation);
        };
        const DataStorage sum = accumulate(enter(*this), enter(aOther), operation);
        result = cast(sum, operation, info.fxpDtpY0NetBias());
    }
    aControl.reportMathEvents();
    return {aType, result};
}

DataValue DataValue::uminus(DataType const& aType, MathControl& aControl) const
{
    fxpBlockProperties& block = aControl.getBlockProperties();
    DataType in, between, out;
    DataTypeRule(block).uminus(fType, aType, in, between, out);
    for (DataType const* const type : {&in, &between, &out})
        if (type->wordLength() > FXP_MAX_BITS) raise<IntermediateDTExceedLimitation>();

    const bool saturates = between.isTrueFixpt() && aControl.getMathMode().overflow == FXP_OVERFLOW_SATURATE;
    fxpDataTypeProp const& record = between.getFxpDataTypeProp();
    DataValue negated;
    if (saturates && !::isSigned(record)) {
        negated = fromDouble(between, 0.0, kNearest);
    } else {
        negated = DataValue(in, fStorage).convert(between, aControl);
        const bool canOverflow = saturates && between.wordLength() <= in.wordLength();
        const DataType container = between.container(&block);
        if (canOverflow && DataValue(container, negated.fStorage)
                                   .compare(DataValue(container, finiteMin(between).fStorage), aControl) <= 0) {
            raiseIfStopped(FixPt_ReportSaturation(&block));
            negated = finiteMax(between);
        } else {
            raiseIfStopped(
                fhpFsoUnaryMinus(&block, &negated.fStorage, &record, aControl.getMathMode().overflow, !canOverflow));
        }
    }
    const DataValue result = negated.convert(out, aControl);
    return {aType, result.fStorage};
}

DataValue DataValue::abs(MathControl& aControl) const
{
    if (!isNegative(nullptr)) return *this;
    fxpDataTypeProp type = record();
    type.isSigned = 0;
    return {type, uminus(type, aControl).fStorage};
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

DataValue DataValue::withBits(Uint128 aBits) const
{
    if (!fType.isTrueFixpt()) raise<fxpDefaultMsg>();
    DataValue value = *this;
    storeBits(value.fStorage, record(), aBits);
    return value;
}

/// Runs a step on a copy of the bits.
template <class Step> static DataValue changed(DataValue aValue, Step const& aStep)
{
    if (!aValue.getDataType().isTrueFixpt()) raise<fxpDefaultMsg>();
    DataStorage storage = aValue.getFatVal();
    aStep(&storage, &aValue.getDataType().getFxpDataTypeProp());
    aValue.setFatVal(storage);
    return aValue;
}

DataValue DataValue::fixptShiftLeft(int aCount) const
{
    return changed(*this, [&](auto* aBits, auto* aType) { chunkShiftLeft(aBits, aType, aCount); });
}
DataValue DataValue::fixptShiftRightLogical(int aCount) const
{
    return changed(*this, [&](auto* aBits, auto* aType) { chunkShiftRight(aBits, aType, aCount); });
}
DataValue DataValue::fixptShiftRightArith(int aCount) const { return fixptShiftArith(aCount); }
DataValue DataValue::fixptShiftArith(int aCount) const
{
    return changed(*this, [&](auto* aBits, auto* aType) { chunkShiftRightArith(aBits, aType, aCount); });
}

DataValue DataValue::fixptBitwiseOr(DataValue const& aOther) const
{
    return withBits(loadBits(fStorage) | loadBits(aOther.fStorage));
}
DataValue DataValue::fixptBitwiseAnd(DataValue const& aOther) const
{
    return withBits(loadBits(fStorage) & loadBits(aOther.fStorage));
}
DataValue DataValue::fixptBitwiseXor(DataValue const& aOther) const
{
    return withBits(loadBits(fStorage) ^ loadBits(aOther.fStorage));
}
DataValue DataValue::fixptBitwiseNot(MathControl& aControl) const
{
    return isBoolean(record()) ? fixptLogicalNot(aControl) : withBits(~loadBits(fStorage));
}

DataValue DataValue::fixptLogicalNot(MathControl& aControl) const
{
    bool isTrue;
    toBool(&isTrue, aControl);
    return fromDouble(DataType::booleanT(), !isTrue, kNearest);
}

DataValue DataValue::performLogicalOperator(DataValue const& aOther, MathControl& aControl, LogicalOp aOperator) const
{
    bool first, second;
    toBool(&first, aControl);
    aOther.toBool(&second, aControl);
    return fromDouble(DataType::booleanT(), aOperator == LOGICAL_AND ? first && second : first || second, kNearest);
}
DataValue DataValue::fixptLogicalAnd(DataValue const& aOther, MathControl& aControl) const
{
    return performLogicalOperator(aOther, aControl, LOGICAL_AND);
}
DataValue DataValue::fixptLogicalOr(DataValue const& aOther, MathControl& aControl) const
{
    return performLogicalOperator(aOther, aControl, LOGICAL_OR);
}

DataValue DataValue::getBitRegion(int aLowestBit, int aCount) const
{
    DataStorage region = fStorage;
    chunkShiftRightArith(&region, &record(), aLowestBit);
    DataValue value(DataType::unsignedT(aCount), {});
    storeBits(value.fStorage, value.record(), loadBits(region));
    return value;
}

unsigned int DataValue::getU32BitRegion(unsigned int aIndex) const
{
    return fxpGetU32BitRegionOfWords(fStorage.FixPt, &record(), aIndex);
}
unsigned int DataValue::setU32BitRegion(unsigned int aValue, unsigned int aIndex)
{
    return fxpSetU32BitRegionOfWords(fStorage.FixPt, &record(), aValue, aIndex);
}

} // namespace FXP
