/*
 * Builds fixed-point, floating and boolean values and moves them between types. A value pairs a
 * type record with a storage, where the number sits as a stored integer or as a double. The
 * factories check the record, fill a storage and pair the two, many of them by way of `fromStored`
 * or `fromDouble`. A conversion either computes a new storage for the target type, as `convert`
 * does, or keeps the bits and swaps the type, as `rescale` does. Two static contexts, created on
 * first use, are shared by callers that bring no block of their own.
 */
#include <ktvarnex/fx1/fxp_data/DataValue.h>

#include "fx1/fxp_data/arithmeticContext.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"
#include "util/exactMath.h"

#include <ktvarnex/dataTypeUtil/typeOperations.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/tools/featureSwitches.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace FXP {

using namespace TessarilFixedPoint::data;

static const MathMode kCut(FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP);

namespace {

/// A block that neither counts nor reports wraps and saturations, so that threads can share it.
struct SilentContext : fxpBlockProperties {
    SilentContext()
    {
        fxpSetBlockPropertiesDefault(this);
        getFxpClientProp()->setWrapSaturationDisableStatus(true);
    }
};

struct ArithmeticContext final : SilentContext {
    ArithmeticContext()
    {
        // Works on a copy of the hardware description, which takes effect when it is set again
        // below.
        fxpProdHardware hardware = *getFxpClientProp()->getProductionHardware();
        hardware.createMicroDevice(FXP_MAX_BITS, FXP_MAX_BITS, FXP_MAX_BITS, FXP_MAX_BITS);
        getFxpClientProp()->setProductionHardware(hardware);
    }
};

} // namespace

fxpBlockProperties* DataValue::getDefaultBlockProperties()
{
    // A local static is initialized once, even if several threads arrive together. Callers share
    // the object and must not delete it.
    static SilentContext context;
    return &context;
}

fxpBlockProperties* getArithmeticContext()
{
    static ArithmeticContext context;
    return &context;
}

DataValue::DataValue(DataType const& aType, DataStorage const& aStorage) : fType(aType), fStorage(aStorage)
{
    checkedRecord(aType); // throws for an unsupported word length
}

DataValue DataValue::fromDouble(DataType const& aType, double aValue, MathMode const& aMode)
{
    DataStorage storage = {};
    raiseIfStopped(
        fhpConvertRwvDbl2Fat(nullptr, &storage, &checkedRecord(aType), aValue, aMode.rounding, aMode.overflow));
    return {aType, storage};
}

static DataValue fromStored(DataType const& aType, Uint128 aBits)
{
    DataStorage storage = {};
    storeBits(storage, checkedRecord(aType), aBits);
    return {aType, storage};
}

// The cast extends the sign, so -1 arrives as 128 one bits before it is stored in the 64-bit type.
DataValue DataValue::fromInt64(long aValue) { return fromStored(DataType::signedT(64), Uint128(aValue)); }
DataValue DataValue::fromUint64(unsigned long aValue) { return fromStored(DataType::unsignedT(64), aValue); }

DataValue DataValue::fromCompact(DataType const& aType, void const* aContainer)
{
    DataStorage storage = {};
    fhpReformatThin2Fat(&storage, &checkedRecord(aType), aContainer);
    return {aType, storage};
}

DataValue DataValue::fromUint64ChunkVector(DataType const& aType, std::vector<unsigned long> const& aChunks,
                                           int aChunkSize)
{
    // The chunks form a plain stored integer, lowest chunk first. The scaling of `aType` is put on
    // at the end by `rescale`, which accepts it because sign and word length are the same.
    const DataType type = aType.nominallyScaledType();
    if (type.wordLength() < aChunkSize) raise(fxpGeneralMsg("Chunk Size must be smaller than type wordlength."));
    if (!type.isTrueFixpt() || aChunkSize < 0) raise<fxpDefaultMsg>();
    // Keeps the low `aChunkSize` bits of a chunk: size 8 shifts by 56 and leaves 0xFF, size 64
    // shifts by 0 and leaves the full word. Without `& 63`, size 0 would shift by 64, which is
    // undefined.
    const unsigned long mask = ~0UL >> ((64 - aChunkSize) & 63);
    Uint128 bits = 0;
    for (std::size_t index = 0; index < aChunks.size(); ++index) {
        const std::size_t shift = index * std::size_t(aChunkSize);
        // Chunks that start at or beyond the top of the 128 bits are dropped, since shifting by
        // that much is undefined. With size 8, that starts at index 16.
        if (shift < FXP_MAX_BITS) bits |= Uint128{aChunks[index] & mask} << shift;
    }
    return fromStored(type, bits).rescale(aType);
}

DataValue DataValue::canonicalFixpt(double aValue)
{
    constexpr int kMantissaBits = kDoubleFormat.mantissaBits;
    const bool isOrdinary = std::isfinite(aValue) && aValue != 0.0;
    // Puts the leading one just below the sign bit. For 1.0, `ilogb` is 0 and the stored integer
    // is 2^(kMantissaBits - 1), the highest magnitude bit. For zero, infinity and NaN, `ilogb`
    // returns special codes that would make a useless exponent, so a constant replaces it.
    const int exponent = isOrdinary ? std::ilogb(aValue) - kMantissaBits + 1 : -kMantissaBits;
    return fromDouble(DataType::fixptT(true, kMantissaBits + 1, 1.0, exponent, 0.0), aValue, kNearest);
}

/// The largest finite value of a type, or the smallest.
static DataValue finiteLimit(DataType const& aType, bool aIsMax)
{
    fxpDataTypeProp const& record = checkedRecord(aType);
    if (aType.isTrueFixpt()) {
        DataStorage storage = {};
        (aIsMax ? fxp_FATPT_SetMax : fxp_FATPT_SetMin)(&storage, &record);
        return {aType, storage};
    }
    // The flag itself is the number: true converts as 1.0 and false as 0.0.
    if (isBoolean(record)) return DataValue::fromDouble(aType, aIsMax, kNearest);
    if (!isFloating(record)) raise<UnrecognizedFxpEncoding>();
    const double largest = floatingFormat(record).largestFinite;
    DataStorage storage = {};
    // The smallest value is the negated largest one, not the smallest positive number.
    storage.FltPt = aIsMax ? largest : -largest;
    return {aType, storage};
}
DataValue DataValue::finiteMin(DataType const& aType) { return finiteLimit(aType, false); }
DataValue DataValue::finiteMax(DataType const& aType) { return finiteLimit(aType, true); }

DataValue DataValue::min(DataType const& aType)
{
    // For a type with infinities, the limit is infinite. Callers that need a number to compute
    // with should use `finiteMin`.
    return aType.hasInfs() ? fromDouble(aType, -std::numeric_limits<double>::infinity(), kNearest) : finiteMin(aType);
}
DataValue DataValue::max(DataType const& aType)
{
    return aType.hasInfs() ? fromDouble(aType, std::numeric_limits<double>::infinity(), kNearest) : finiteMax(aType);
}

DataValue DataValue::power2(DataType const& aType, int aExponent)
{
    fxpDataTypeProp const& record = checkedRecord(aType);
    if (aType.isTrueFixpt()) {
        // A bias would be added to the single set bit, so the result would no longer be that
        // power.
        if (record.bias != 0.0) raise<DTBiasNotZero>();
        // Subtracts in 64 bits, because the difference of two ints can overflow an int.
        const std::int64_t bit = std::int64_t{aExponent} - record.fixedExponent;
        // The sign bit cannot carry the power. A signed 8-bit integer has bits 0 to 6 for it, so
        // 2^6 is accepted and 2^7 is refused.
        if (bit < 0 || bit >= record.wordLength - ::isSigned(record)) raise<DTNotPower2>();
        return fromStored(aType, Uint128{1} << bit);
    }
    if (isBoolean(record) || record.mode > FXP_MODE_HALF) raise<ShouldNotHere>();
    if (isScaledDouble(record) && !aType.isNominallyScaled()) raise<DTNotNominallyScaled>();
    return fromDouble(aType, fxpScalbn(aExponent, 1.0), kCut);
}

DataValue DataValue::power2(int aExponent)
{
    // One bit is enough for a power up to 2^0: for -3, the stored integer is 1 with fixed exponent
    // -3, which is 0.125.
    if (aExponent < 1) return power2(makeFixedPoint(false, 1, aExponent), aExponent);
    // An unsigned integer needs one bit more than the exponent. 2^127 still fits in 128 bits, but
    // 2^128 needs a double.
    if (aExponent >= FXP_MAX_BITS) return power2(DataType::doubleT(), aExponent);
    return power2(DataType::unsignedT(aExponent + 1), aExponent);
}

DataValue DataValue::power2MinusOne(DataType const& aType, unsigned int aExponent)
{
    if (!aType.isTrueFixpt()) raise<ShouldNotHere>();
    if (!aType.isNominallyScaled()) raise<DTNotNominallyScaled>();
    // The sign bit does not count: a signed 8-bit type allows exponents up to 7, which gives 127.
    const unsigned int most = unsigned(aType.wordLength() - ::isSigned(aType.getFxpDataTypeProp()));
    if (aExponent > most) raise<DTNotPower2>();
    // The largest unsigned integer of n bits is 2^n - 1, so 3 bits give 7. The check above ensures
    // that it fits, so the conversion neither rounds nor wraps.
    return finiteMax(DataType::unsignedT(int(aExponent))).convert(aType, kCut);
}
DataValue DataValue::power2MinusOne(unsigned int aExponent)
{
    return aExponent == 0 ? DataValue() : power2MinusOne(DataType::unsignedT(int(aExponent)), aExponent);
}

DataValue DataValue::flintMax(DataType const& aType)
{
    fxpDataTypeProp const& record = aType.getFxpDataTypeProp();
    // Up to these limits each integer has an exact floating value; one above them, 2^53 + 1 for a
    // double, does not.
    return fromDouble(aType, isDoubleMode(record) ? 0x1p53 : isSingleMode(record) ? 0x1p24 : 0x1p11, kNearest);
}

DataValue DataValue::limitValueForContainer(int aWordLength, bool aIsSigned, fixptTypeLimit aLimit)
{
    // The next line takes anything but the maximum as the minimum, so other limits must be stopped
    // here.
    if (aLimit != FIXPT_LIMIT_MAX && aLimit != FIXPT_LIMIT_MIN) raise<InvalidTypeLimit>();
    return finiteLimit(DataType::intT(aIsSigned, aWordLength), aLimit == FIXPT_LIMIT_MAX);
}
DataValue DataValue::maxValueForContainer(int aWordLength, bool aIsSigned)
{
    return limitValueForContainer(aWordLength, aIsSigned, FIXPT_LIMIT_MAX);
}
DataValue DataValue::minValueForContainer(int aWordLength, bool aIsSigned)
{
    return limitValueForContainer(aWordLength, aIsSigned, FIXPT_LIMIT_MIN);
}

DataValue DataValue::getEpsFromType(DataType const& aType)
{
    // Changes a copy of the record. The result is a stored 1 under the type's slope without its
    // bias, so a slope of 0.5 with bias 3 gives 0.5, not 3.5.
    fxpDataTypeProp record = aType.getFxpDataTypeProp();
    record.bias = 0.0;
    return {record, fromDouble(aType.nominallyScaledType(), 1.0, kNearest).fStorage};
}

double DataValue::toDouble() const { return fhpConvertFat2RwvDbl(&fStorage, &record()); }

void DataValue::toCompact(void* aBuffer, std::size_t aSize) const
{
    if (aSize < sizeofCompact()) raise<fxpDefaultMsg>();
    fhpReformatFat2Thin(aBuffer, &fStorage, &record());
}

void DataValue::toBool(bool* aOut, MathControl& aControl) const
{
    // The size passed is one byte, so `toCompact` throws if a boolean's container needs more.
    convert(DataType::booleanT(), aControl).toCompact(aOut, 1);
}

DataValue DataValue::convert(DataType const& aType, MathMode const& aMode) const
{
    fxpDataTypeProp const &in = record(), &out = checkedRecord(aType);
    DataStorage storage = {};
    // Most casts only move the binary point. They need no `CastPlan`, which is slower to set up.
    const bool isShift = fType.isTrueFixpt() && aType.isTrueFixpt() && sameSlopeAndBias(in, out);
    // The short path still needs both modes: moving stored 7 from fixed exponent -2 to 0 drops two
    // bits of 1.75 and must round.
    raiseIfStopped(isShift
                       ? fhpFsoConvertFat2FatRad(nullptr, &storage, &out, fStorage, &in, aMode.rounding, aMode.overflow)
                       : fhpFsoConvertFat2Fat(getArithmeticContext(), &storage, &out, fStorage, &in, aMode.rounding,
                                              aMode.overflow));
    return {aType, storage};
}

DataValue DataValue::rescale(DataType const& aType) const
{
    // The bits stay and their meaning changes: stored 8 is 8 with fixed exponent 0, but 1 with
    // fixed exponent -3. Use `convert` to keep the real-world value instead.
    const bool isSameWord =
        isSigned() == ::isSigned(aType.getFxpDataTypeProp()) && getWordLength() == aType.wordLength();
    // With the switch on, a double and a scaled double can exchange their types even if the word
    // test fails.
    const bool areDoubles = TSTH_FixedPointEnableSclDblReinterp->value() != 0 && fType.isDoubleOrScaledDouble() &&
                            aType.isDoubleOrScaledDouble();
    if (!isSameWord && !areDoubles) raise<RescalingIncompatibleType>();
    return {aType, fStorage};
}

DataValue DataValue::toFixpt() const
{
    if (isBoolean(record())) return convert(DataType::unsignedT(1), kNearest);
    if (!fType.isFloat()) return *this;
    if (!std::isfinite(fStorage.FltPt)) raise(fxpGeneralMsg("Double value must be finite."));
    // For a scaled double, this is the number before scaling, so the scaling has to be added
    // below.
    const DataValue value = canonicalFixpt(fStorage.FltPt).fixptShrinkWordLength();
    if (!isScaledDouble(record())) return value;

    fxpDataTypeProp type = value.record();
    // The stored double is q * 2^a and the scaling multiplies it by 2^b, so the exponents add up
    // to a + b. The sum is checked because it can leave the range of an int.
    if (__builtin_add_overflow(type.fixedExponent, record().fixedExponent, &type.fixedExponent))
        raise(fxpGeneralMsg("Exponent too large for host int."));
    type.slopeAdjustmentFactor = record().slopeAdjustmentFactor;
    type.bias = record().bias;
    return {type, value.fStorage};
}

/// Applies `aChange` to copies of a fixed-point value's storage and record. Any other value is returned unchanged.
template <class Change> static DataValue reshaped(DataValue const& aValue, Change const& aChange)
{
    DataStorage storage = aValue.getFatVal();
    fxpDataTypeProp type = aValue.getDataType().getFxpDataTypeProp();
    if (isFixedPoint(type)) aChange(&storage, &type);
    return {type, storage};
}

DataValue DataValue::normalize(int* aShift) const
{
    *aShift = 0;
    // The callback is skipped for a value that is not fixed point, so the shift reported then is
    // the 0 set above.
    return reshaped(*this, [=](auto aStorage, auto aType) { *aShift = fsoNormalize(aStorage, aType); });
}

DataValue DataValue::removeTrailingZeros() const
{
    return reshaped(*this, [](auto aStorage, auto aType) { fsoRemoveTrailingZeros(aType, aStorage, false); });
}

DataValue DataValue::fixptShrinkWordLength() const
{
    return reshaped(*this, [](auto aStorage, auto aType) { fsoShrinkWordLength(aType, aStorage, false); });
}

// Converts to the type of `aType` without its scaling. `aType` is also an output: when trailing
// zeros are removed, its exponent changes, and the caller must read the result with the updated
// type.
DataValue DataValue::fxpQuantizeStoredInteger(DataType& aType, fxpRemoveTrailingZerosChoice aChoice,
                                              MathMode const& aMode) const
{
    fxpDataTypeProp type = aType.getFxpDataTypeProp();
    const fxpDataTypeProp stored = withoutScaling(type);
    const DataValue quantized = convert(stored, aMode);
    if (aChoice != FXP_REMOVE_TRAILING_ZEROS || !aType.isTrueFixpt()) return quantized;
    const DataValue result = quantized.removeTrailingZeros();
    // Makes up for the removed zeros. Stored 12 with exponent -4 is 0.75; without its two zeros it
    // is 3, and exponent -2 gives 0.75 again.
    type.fixedExponent += result.record().fixedExponent;
    aType = type;
    // Returns the shortened integer under the unscaled type with its original word length, since
    // the exponent has moved to `aType`.
    return {stored, result.fStorage};
}

} // namespace FXP
