#include "fx1/fxp_data/DataValue.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"

#include "client/clients.h"
#include "dataTypeUtil/castViaNetSlope.h"
#include "dataTypeUtil/typeOperations.h"
#include "fx1/fxp_util/CastPlan.h"
#include "fx1/fxp_util/fixedCast.h"
#include "fx1/fxp_util/realWorldValues.h"
#include "mpr/ExactValue.h"
#include "type_basic/thinValue.h"
#include "util/exactMath.h"

#include <cmath>
#include <optional>

namespace FXP {

using namespace TessarilFixedPoint::data;

namespace {

constexpr int kMantissaBits = 53;

/// A stored integer under its whole scaling, without rounding.
mpr::ExactValue exactValue(DataStorage const& aStorage, fxpDataTypeProp const& aType)
{
    return mpr::scale(Integer::ofStored(loadStored(aStorage, aType), isSigned(aType)), aType);
}

/// The exponent of the lowest bit that is set; 0 counts as an integer.
std::int64_t lowestBit(mpr::ExactValue const& aValue)
{
    return aValue.value.sign() == 0 ? 0 : aValue.type.fixedExponent + aValue.value.trailingZeros();
}

bool fitsMantissa(mpr::ExactValue const& aValue)
{
    return aValue.value.sign() == 0 || aValue.value.length() - aValue.value.trailingZeros() <= kMantissaBits;
}

/// Whether a double holds a value; one that the slope has rounded counts when it leads back to the same integer.
bool isExactDouble(DataValue const& aValue)
{
    fxpDataTypeProp type = aValue.getDataType().getFxpDataTypeProp();
    if (!isFixedPoint(type)) return true;
    const double bias = type.bias;
    type.bias = 0.0;
    const double number = fhpConvertFat2RwvDbl(&aValue.getFatVal(), &type);
    if (!std::isfinite(number)) return false;
    if (type.slopeAdjustmentFactor == 1.0) {
        const mpr::ExactValue exact = exactValue(aValue.getFatVal(), type);
        constexpr int kLeastExponent = -1074;
        if (!fitsMantissa(exact) || lowestBit(exact) < kLeastExponent) return false;
    } else {
        for (const int rounding : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
            DataStorage back;
            fhpConvertRwvDbl2Fat(nullptr, &back, &type, number, rounding, FXP_OVERFLOW_WRAP);
            if (loadBits(back) != loadBits(aValue.getFatVal())) return false;
        }
    }
    return bias == 0.0 || fitsMantissa(add(mpr::exactFloat(number), mpr::exactFloat(bias)));
}

bool isExactSingle(DataValue const& aValue)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    if (isSingleMode(type) || isHalf(type)) return true;
    const double number = aValue.toDouble();
    return isExactDouble(aValue) && (!std::isfinite(number) || double(float(number)) == number);
}

bool isExactHalf(DataValue const& aValue)
{
    using namespace half_scalar::impl;
    if (isHalf(aValue.getDataType().getFxpDataTypeProp())) return true;
    const double number = aValue.toDouble();
    return isExactSingle(aValue) &&
           (!std::isfinite(number) || convertHalfToDouble(convertDoubleToHalf(number)) == number);
}

/// Casts that tell whether a value stayed in the range. With a block its client hears of them, and its counts tell.
class Casts {
public:
    explicit Casts(fxpBlockProperties* aBlock) : fBlock(aBlock)
    {
        if (fxpLogStruct_tag* const log = counts()) log->overflows = log->saturations = 0;
    }
    /// Nothing when the cast failed.
    std::optional<DataStorage> cast(fxpDataTypeProp const& aOutType, DataStorage const& aValue,
                                    fxpDataTypeProp const& aInType, fxpModeRounding aRounding)
    {
        DataStorage result = {};
        if (fBlock == nullptr) {
            const auto [stored, saturates] = castStored(aOutType, aValue, aInType, aRounding);
            storeBits(result, aOutType, Uint128(stored));
            fHasLeftRange = fHasLeftRange || saturates;
            return result;
        }
        tssvDiagnosticImpl* diagnostic =
            fhpFsoConvertFat2Fat(fBlock, &result, &aOutType, aValue, &aInType, aRounding, FXP_OVERFLOW_SATURATE);
        const bool hasFailed = diagnostic != nullptr;
        tssvDiscardDiagnostic(diagnostic);
        return hasFailed ? std::nullopt : std::optional(result);
    }
    bool haveLeftRange() const
    {
        fxpLogStruct_tag const* const log = counts();
        return log != nullptr ? log->overflows + log->saturations != 0 : fHasLeftRange;
    }

private:
    fxpLogStruct_tag* counts() const
    {
        fxpClientProp* const client = clientOf(fBlock);
        return client != nullptr ? client->getFxpLogs() : nullptr;
    }
    static std::pair<Int128, bool> castStored(fxpDataTypeProp const& aOutType, DataStorage const& aValue,
                                              fxpDataTypeProp const& aInType, fxpModeRounding aRounding)
    {
        const Int128 stored = loadStored(aValue, aInType);
        if (aInType.slopeAdjustmentFactor == aOutType.slopeAdjustmentFactor && aInType.bias == aOutType.bias) {
            const auto [value, event] = mpr::cast(stored, aInType, aOutType, aRounding, FXP_OVERFLOW_SATURATE);
            return {value, event != mpr::Event::none};
        }
        FxpClientWithReporting client(fxpProdHardware::getASICTypeHardware());
        Integer value;
        castStoredToContainer(client, value, aOutType, Integer::ofStored(stored, isSigned(aInType)), aInType, aRounding,
                              FXP_OVERFLOW_SATURATE);
        return {value.lowBits128(), client.getOverFlowOccurred()};
    }

    fxpBlockProperties* const fBlock;
    bool fHasLeftRange = false;
};

/// A floating value: at full precision, in the scaling of the type, it must come back from there.
bool floatFits(DataValue const& aValue, fxpDataTypeProp const& aType, fxpBlockProperties* aBlock)
{
    fxpDataTypeProp const& type = aValue.getDataType().getFxpDataTypeProp();
    const double number = aValue.getFatVal().FltPt;
    if (!std::isfinite(number)) return false;
    DataStorage exact = {};
    fxpDataTypeProp exactType;
    fhpQuantizeRwvDbl2FatBestPrecision(nullptr, &exact, &exactType, type.wordLength - int(type.exponentBits),
                                       (number - aType.bias) / aType.slopeAdjustmentFactor);
    exactType.slopeAdjustmentFactor = aType.slopeAdjustmentFactor;
    exactType.bias = aType.bias;
    Casts casts(aBlock);
    const auto there = casts.cast(aType, exact, exactType, FXP_ROUND_CEIL);
    if (!there || casts.haveLeftRange()) return false;
    const auto back = casts.cast(exactType, *there, aType, FXP_ROUND_CEIL);
    return back && !casts.haveLeftRange() && loadBits(*back) == loadBits(exact);
}

bool fixedFits(DataValue const& aValue, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType,
               fxpBlockProperties* aBlock)
{
    DataStorage const& value = aValue.getFatVal();
    const bool sharesScale =
        aInType.slopeAdjustmentFactor == aOutType.slopeAdjustmentFactor && aInType.bias == aOutType.bias;
    if (fxpDataTypeCoversDataTypeSameSlope(&aOutType, &aInType) == 1) return true;
    Casts casts(aBlock);
    const auto above = casts.cast(aOutType, value, aInType, FXP_ROUND_CEIL);
    const auto below = casts.cast(aOutType, value, aInType, FXP_ROUND_FLOOR);
    if (!above || !below || casts.haveLeftRange()) return false;
    if (loadBits(*above) == loadBits(*below)) return true;
    if (sharesScale) return false;

    // Between different slopes an inexact constant may keep them apart.
    const auto nearest = casts.cast(aOutType, value, aInType, FXP_ROUND_NEAR);
    for (const fxpModeRounding rounding : {FXP_ROUND_CEIL, FXP_ROUND_FLOOR}) {
        const auto back = nearest ? casts.cast(aInType, *nearest, aOutType, rounding) : std::nullopt;
        if (!back || loadBits(*back) != loadBits(value)) return false;
    }
    return !casts.haveLeftRange();
}

/// What `aAsk` answers for the exact fixed-point form of a scaled double; `aOtherwise` when there is none.
template <class Answer, class Ask> Answer askFixpt(DataValue const& aValue, Answer aOtherwise, Ask const& aAsk)
{
    try {
        return aAsk(aValue.toFixpt());
    } catch (foundation::core::except::IException const&) {
        return aOtherwise;
    }
}

} // namespace

bool DataValue::fitsIn(DataType const& aType, fxpBlockProperties* aBlock) const
{
    fxpDataTypeProp in = record(), out = aType.getFxpDataTypeProp();
    if (sameType(in, out)) return true;
    if (isScaledDouble(in))
        return askFixpt(*this, false, [&](DataValue const& aFixpt) { return aFixpt.fitsIn(aType, aBlock); });
    if (isScaledDouble(out)) {
        if (in.slopeAdjustmentFactor != out.slopeAdjustmentFactor || in.bias != out.bias) return false;
        return askFixpt(*this, false, [&](DataValue const& aFixpt) {
            fxpDataTypeProp type = aFixpt.record();
            if (__builtin_sub_overflow(type.fixedExponent, out.fixedExponent, &type.fixedExponent)) return false;
            type.slopeAdjustmentFactor = 1.0;
            type.bias = 0.0;
            return isExactDouble({type, aFixpt.fStorage});
        });
    }
    fxpChangeBooleanToUfix1(&in);
    fxpChangeBooleanToUfix1(&out);
    if (sameType(in, out)) return true;
    if (isDoubleMode(out)) return isExactDouble(*this);
    if (isSingleMode(out)) return isExactSingle(*this);
    if (isHalf(out)) return isExactHalf(*this);
    return isFloating(in) ? floatFits(*this, out, aBlock) : fixedFits(*this, in, out, aBlock);
}

bool DataValue::fitsIn(DataType const& aType, MathControl&) const { return fitsIn(aType, nullptr); }

int DataValue::compareToZero(fxpBlockProperties*) const
{
    if (fType.isTrueFixpt()) return exactValue(fStorage, record()).value.sign();
    const double number = toDouble();
    return (number > 0.0) - (number < 0.0);
}

bool DataValue::isNaN() const { return fType.hasNaNs() && std::isnan(toDouble()); }
bool DataValue::isInf() const { return fType.hasInfs() && std::isinf(toDouble()); }

bool DataValue::isInteger() const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [](DataValue const& aFixpt) { return aFixpt.isInteger(); });
    if (isExactDouble(*this)) {
        const double number = toDouble();
        return std::isfinite(number) && fxpFloor(number) == number;
    }
    if (!std::isfinite(record().bias)) raise<DTBiasNotZero>();
    const double slope = record().slopeAdjustmentFactor;
    if (!std::isfinite(slope) || slope <= 0.0) return false;
    const mpr::ExactValue exact = exactValue(fStorage, record());
    const bool isWhole = lowestBit(exact) >= 0;
    if (!isWhole && fxpFloor(record().bias) != record().bias) raise<DTBiasNotZero>();
    return isWhole;
}

bool DataValue::isEvenInteger() const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [](DataValue const& aFixpt) { return aFixpt.isEvenInteger(); });
    if (!isInteger()) return false;
    if (isBoolean(record())) raise<NotSupportBoolean>();
    if (fType.isTrueFloat()) return fxpFloor(toDouble() / 2.0) == toDouble() / 2.0;
    fxpDataTypeProp half = record();
    --half.fixedExponent;
    half.bias /= 2.0;
    return DataValue(half, fStorage).isInteger();
}

bool DataValue::isPower2(fxpBlockProperties* aBlock) const
{
    if (isScaledDouble(record()))
        return askFixpt(*this, false, [&](DataValue const& aFixpt) { return aFixpt.isPower2(aBlock); });
    if (compareToZero(aBlock) != 1) return false;
    if (fType.isTrueFixpt() && isBinaryPoint(record())) return chunkIsPowerOfTwo(&fStorage);
    int exponent;
    const double number = toDouble();
    return isExactDouble(*this) && std::isfinite(number) && fxpFrexp(number, &exponent) == 0.5;
}

int DataValue::log2Value(fxpBlockProperties* aBlock) const
{
    if (!isPower2(aBlock)) raise<DTNotPower2>();
    if (fType.isTrueFixpt() && isBinaryPoint(record()))
        return chunkLog2IfPowerOfTwo(&fStorage) + record().fixedExponent;
    int exponent;
    fxpFrexp(toDouble(), &exponent);
    return exponent - 1;
}

int DataValue::floorLog2Value() const
{
    const bool isPositive =
        fType.isTrueFixpt() && loadStored(fStorage, record()) != 0 && !isStoredNegative(fStorage, record());
    if (!isPositive || record().fixedExponent != 0) raise<fxpDefaultMsg>();
    return topBit(loadBits(fStorage));
}

bool DataValue::isNegativeOne(MathControl& aControl, fxpBlockProperties* aBlock) const
{
    return isNegative(aBlock) && abs(aControl).floorLog2Value() == 0;
}

} // namespace FXP
