/*
 * Wraps one fxpDataTypeProp record as a value type, with checked construction, conversions to
 * related types and tests of whether one type can hold the values of another. The fixed-point and
 * scaled double factories all end in the constructor with separate parameters, which checks them
 * and normalizes the slope. The conversions copy the record, change the copy and return it through
 * the record constructor, which checks only booleans. fitsIn sends floating-point targets to the
 * tests for each format, and compares the ends of the ranges itself when both types are fixed
 * point.
 */
#include <ktvarnex/fx1/fxp_data/DataType.h>

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_data/raise.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktplatform/text.h>
#include <ktvarnex/dataTypeUtil/deploymentSize.h>
#include <ktvarnex/dataTypeUtil/typeRelations.h>
#include <ktvarnex/fx1/fxp_data/DataValue.h>
#include <ktvarnex/fx1/fxp_util/scalar/fatTests.h>

#include <cmath>

using boost::logic::tribool;

namespace FXP {

using namespace TessarilFixedPoint::data;

DataType::DataType(fxpDataTypeProp const& aRecord) : fRecord(aRecord)
{
    if (isBoolean(aRecord) && aRecord.wordLength < 1) raise<fxpDefaultMsg>();
}

DataType::DataType(fxpModeDataType aMode, bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent,
                   double aBias, fxpDataTypeDTOMode aOverride)
    : fRecord(makeType(aMode, aIsSigned, aWordLength, aFixedExponent, aSlopeAdjustment, aBias))
{
    fRecord.dtoMode = aOverride;
    // The length is read back from the record, which catches one that makeType could not store
    // unchanged.
    if (aWordLength != wordLength()) raise<WordLengthTooLarge>();
    // Negative lengths are sorted out here, so only zero can reach the next check.
    if (aWordLength < 0) raise<WordLengthNegative>();
    if (aWordLength < 1) raise<WordLengthNotRepresentable>();
    if (!std::isfinite(aBias)) raise<NotfiniteBias>();
    // This has to precede the comparison with zero, which a NaN would pass.
    if (!std::isfinite(aSlopeAdjustment)) raise<NotfiniteSlopeAdjustFactor>();
    if (aSlopeAdjustment <= 0.0) raise<NegativeZeroSlopeAdjustFactor>();
    splitSlope(fRecord.slopeAdjustmentFactor, fRecord.fixedExponent);
}

DataType DataType::booleanT() { return kBooleanType; }
DataType DataType::doubleT() { return kDoubleType; }
DataType DataType::singleT() { return kSingleType; }
DataType DataType::halfT() { return kHalfType; }

DataType DataType::fixptT(fxpModeDataType aMode, bool aIsSigned, int aWordLength, double aSlopeAdjustment,
                          int aFixedExponent, double aBias, fxpDataTypeDTOMode aOverride)
{
    return {aMode, aIsSigned, aWordLength, aSlopeAdjustment, aFixedExponent, aBias, aOverride};
}
DataType DataType::internalFixptT(bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent,
                                  double aBias)
{
    return {FXP_MODE_FIXPT, aIsSigned, aWordLength, aSlopeAdjustment, aFixedExponent, aBias, FXP_DTO_ALLOWED};
}
DataType DataType::fixptT(bool aIsSigned, int aWordLength, int aFractionLength)
{
    // The exponent is the negated fraction length: a fraction length of 4 gives exponent -4, a
    // step of 0.0625.
    return internalFixptT(aIsSigned, aWordLength, 1.0, -aFractionLength, 0.0);
}
DataType DataType::fixptT(bool aIsSigned, int aWordLength, double aSlope, double aBias)
{
    // The whole slope goes in as the adjustment with exponent 0. The constructor's call of
    // splitSlope then divides it between the two fields.
    return internalFixptT(aIsSigned, aWordLength, aSlope, 0, aBias);
}
DataType DataType::fixptT(bool aIsSigned, int aWordLength, double aSlopeAdjustment, int aFixedExponent, double aBias)
{
    // The condition is written as a negation so that a NaN is refused as well. 1.0 is accepted and
    // 2.0 is not.
    if (!(aSlopeAdjustment >= 1.0 && aSlopeAdjustment < 2.0)) raise<fxpDefaultMsg>();
    return internalFixptT(aIsSigned, aWordLength, aSlopeAdjustment, aFixedExponent, aBias);
}
DataType DataType::intT(bool aIsSigned, int aWordLength) { return fixptT(aIsSigned, aWordLength, 0); }
DataType DataType::scaledDoubleT(bool aIsSigned, int aWordLength, int aFixedExponent, double aSlopeAdjustment,
                                 double aBias)
{
    return {FXP_MODE_SCALED_DOUBLE, aIsSigned, aWordLength, aSlopeAdjustment, aFixedExponent, aBias, FXP_DTO_ALLOWED};
}
void DataType::ThrowExceptionForDTFromNotRight() { raise<DTFromNotRight>(); }

fxpDataTypeProp const& DataType::fixedPointRecord() const
{
    // isFxpBinaryPoint, binaryPart and fixptToScaledDouble all pass through here, so they throw
    // for other types and don't return an answer.
    if (!isTrueFixpt()) raise<fxpDefaultMsg>();
    return fRecord;
}

bool DataType::isFxpBinaryPoint() const { return isBinaryPoint(fixedPointRecord()); }
bool DataType::canRepresentZero() const { return fxpDataTypeCanRepresentZero(&fRecord); }

bool DataType::equals(DataType const& aOther) const
{
    // For a type that isn't scaled the mode decides alone, and differences in the other fields of
    // the record don't count.
    return fRecord.mode == aOther.fRecord.mode && (!isScaled() || fRecord.isEqualIgnoreMode(aOther.fRecord));
}

DataType DataType::container(fxpBlockProperties const* aBlock) const
{
    fxpDataTypeProp record = fRecord;
    // The promotion changes the record in place, so it works on a copy and this type stays as it
    // is.
    fxpPromoteToDeploymentSize(aBlock, &record, false);
    return record;
}

DataType DataType::nominallyScaledType() const
{
    if (isScaledDouble(fRecord)) return doubleT();
    if (!isTrueFixpt()) return *this;
    return withoutScaling(fRecord);
}

DataType DataType::binaryPart() const { return toBinaryPoint(fixedPointRecord()); }

DataType DataType::fixptToScaledDouble() const
{
    fxpDataTypeProp record = fixedPointRecord();
    // Only the mode changes. Word length, slope and bias stay in the record, so
    // scaledDoubleToFixpt can restore the fixed-point type.
    record.mode = FXP_MODE_SCALED_DOUBLE;
    return record;
}

DataType DataType::scaledDoubleToFixpt() const
{
    if (!isScaledDouble(fRecord)) raise<fxpDefaultMsg>();
    fxpDataTypeProp record = fRecord;
    record.mode = FXP_MODE_FIXPT;
    return record;
}

/// Throws for any other mode than fixed point. An unsupported word length throws, too, unless a signed type reaches
/// beyond the format anyway.
static bool fitsInFormat(DataType const& aType, fxpDataTypeProp const& aFormat)
{
    fxpDataTypeProp const& record = aType.getFxpDataTypeProp();
    const int top = floatingFormat(aFormat).largestExponent + 1;
    // The order matters, because checkedRecord can throw. A signed type that reaches above the
    // format is refused before that: with a top of 128, 8 bits at exponent 121 reach 129, so the
    // answer is false without a check of the length.
    return aType.isFxpBinaryPoint() && !(isSigned(record) && record.fixedExponent + record.wordLength > top) &&
           formatHolds(aFormat, checkedRecord(aType));
}

tribool DataType::fitsInDouble() const { return isTrueFloat() || fitsInFormat(*this, kDoubleType); }
tribool DataType::fitsInSingle() const
{
    return isTrueFloat() ? !isDoubleMode(fRecord) : fitsInFormat(*this, kSingleType);
}
tribool DataType::fitsInHalf() const
{
    return isTrueFloat() ? isHalf(fRecord) : isFxpBinaryPoint() && formatHolds(kHalfType, fRecord);
}

tribool DataType::fitsIn(DataType const& aOther) const
{
    fxpDataTypeProp const &in = fRecord, &out = aOther.fRecord;
    const auto isPlain = [](DataType const& aType) { return aType.isTrueFloat() || aType.isTrueFixpt(); };
    // The containing type is the first argument here, the reverse of this method's own order.
    if (!isPlain(*this) || !isPlain(aOther)) return fxpDataTypeSupersetsDataType(&out, &in);
    if (equals(aOther)) return true;
    if (isDoubleMode(out)) return fitsInDouble();
    if (isSingleMode(out)) return fitsInSingle();
    if (isHalf(out)) return fitsInHalf();
    // The largest finite half is 65504, just below 2^16. With the sign bit, the fixed-point type
    // must therefore reach 17, and its step must be no coarser than the smallest exponent of half.
    if (isHalf(in))
        return isSigned(out) && isBinaryPoint(out) && out.fixedExponent <= kHalfFormat.smallestExponent &&
               out.fixedExponent + out.wordLength >= 17;
    if (isTrueFloat() || !sameSlopeAndBias(in, out) || out.fixedExponent > in.fixedExponent ||
        (isSigned(in) && !isSigned(out)))
        return false;
    // Compares the extreme stored integers, each scaled by its own exponent. Signed 8 bits at
    // exponent 0 fit into signed 12 bits at exponent -4: the maximum 127 is below 2047/16 =
    // 127.9375, and the minimum -128 equals -2048/16.
    const auto compareEnds = [&](Integer (*aEnd)(fxpDataTypeProp const&)) {
        return mpr::compare(aEnd(in), in.fixedExponent, aEnd(out), out.fixedExponent);
    };
    return compareEnds(mpr::maxStored<Integer>) <= 0 && compareEnds(mpr::minStored<Integer>) >= 0;
}

int DataType::toString(char* aBuffer, std::size_t aSize) const
{
    // The mode is used as the index, so the names must stay in the order of the enumeration, with
    // half as the last one.
    static constexpr char const* kModes[] = {"fixpt", "scaled double", "double", "single", "boolean", "half"};
    return utSNprintf(aBuffer, aSize, "{mode='%s' signed=%s bits=%d slope=%g*2^%d bias=%g}",
                      fRecord.mode <= FXP_MODE_HALF ? kModes[fRecord.mode] : "unknown",
                      isSigned(fRecord) ? "true" : "false", wordLength(), slopeAdjustmentFactor(), fixedExponent(),
                      bias());
}

} // namespace FXP
