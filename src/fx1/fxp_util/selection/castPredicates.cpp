#include <ktvarnex/fx1/fxp_util/selection/castPredicates.h>

#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/scalar/calcType.h"
#include "fx1/fxp_util/scalar/elementCasts.h"
#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/floatingFormat.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/clients.h>

#include <boost/container/small_vector.hpp>

#include <algorithm>
#include <cmath>

using boost::logic::indeterminate;
using boost::logic::tribool;

namespace {

// Precision

/// Whether a value of the input can fall between two steps of the output.
bool fallsBetweenSteps(fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut)
{
    if (sameSlopeAndBias(aIn, aOut)) return aIn.fixedExponent < aOut.fixedExponent;
    const auto isWhole = [](double aValue) { return std::trunc(aValue) == aValue; };
    // The ratio is 0 when the slopes are so far apart that it underflows.
    const double ratio = totalSlope(aIn) / totalSlope(aOut);
    return ratio == 0.0 || !isWhole(ratio) || !isWhole((aIn.bias - aOut.bias) / totalSlope(aOut));
}

/// Whether a value of a fixed-point type can be rounded in a floating type.
tribool roundsInFormat(fxpDataTypeProp const& aIn, fxpDataTypeProp const& aFloatingType)
{
    const FloatingFormat format = floatingFormat(aFloatingType);
    if (magnitudeBits(aIn) > format.mantissaBits) return true;
    if (!isBinaryPoint(aIn)) return indeterminate;
    return aIn.fixedExponent < format.smallestExponent;
}

// Range

constexpr std::size_t kShortChunks = FXP_MAX_BITS / 64;
using Storage = boost::container::small_vector<std::uint64_t, kShortChunks>;

/// Room for one element of any type.
Storage storageFor(fxpDataTypeProp const& aType)
{
    return Storage(hasLongWord(aType) ? chunkCount(aType) : kShortChunks);
}

/// The lowest (`aSign` is -1) or the largest (+1) finite value of a type. A scaled double can store any double,
/// whatever its word length.
Storage limitOf(fxpDataTypeProp const& aType, int aSign)
{
    Storage limit = storageFor(aType);
    if (isHalf(aType))
        writeUnaligned(limit.data(), toCalc<half_t>(aSign * kHalfFormat.largestFinite));
    else if (isSingleMode(aType))
        writeUnaligned(limit.data(), float(aSign * kSingleFormat.largestFinite));
    else if (isDoubleOrScaledDouble(aType))
        writeUnaligned(limit.data(), aSign * kDoubleFormat.largestFinite);
    else
        mpr::writeStoredInteger(limit.data(), aType,
                                aSign < 0 ? mpr::minStored<Integer>(aType) : mpr::maxStored<Integer>(aType));
    return limit;
}

/// Whether a value can become infinite in a double, a single or a half.
bool exceedsFormat(fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut)
{
    if (isDoubleMode(aIn)) return true;
    if (isSingleMode(aIn)) return isHalf(aOut);
    if (isHalf(aIn)) return false;
    const auto becomesInfinite = [&](int aSign) {
        const double limit = mpr::toDouble({limitOf(aIn, aSign).data(), aIn});
        if (isDoubleMode(aOut)) return std::isinf(limit);
        return std::isinf(isSingleMode(aOut) ? asDouble(toCalc<float>(limit)) : asDouble(toCalc<half_t>(limit)));
    };
    return becomesInfinite(-1) || becomesInfinite(+1);
}

/// Casts the two limits of the input as the client's hardware would, and tells whether one overflows.
bool limitOverflows(VarnexClientInterface const& aClient, fxpDataTypeProp const& aIn, fxpDataTypeProp const& aOut,
                    fxpModeRounding aRounding)
{
    FxpClientWithReporting listener(hardwareOf(aClient));
    const ElementCast cast(listener, aOut, aIn, aRounding, FXP_OVERFLOW_SATURATE);
    Storage result = storageFor(aOut);
    for (const int sign : {-1, +1}) {
        cast.apply(result.data(), limitOf(aIn, sign).data());
        // A scaled double never saturates: it overflows when the double that it stores does.
        if (isScaledDouble(aOut) ? !mpr::isFinite({result.data(), aOut}) : listener.getOverFlowOccurred()) return true;
    }
    return false;
}

/// The output type with enough further fraction bits that rounding can't carry a value out of its range.
fxpDataTypeProp withGuardBits(fxpDataTypeProp aOut, fxpDataTypeProp const& aIn)
{
    const int extra = std::max(aOut.fixedExponent - aIn.fixedExponent, 0) +
                      (aIn.slopeAdjustmentFactor == aOut.slopeAdjustmentFactor ? 0 : kDoubleFormat.mantissaBits);
    aOut.wordLength += extra;
    aOut.fixedExponent -= extra;
    return aOut;
}

enum class CastOf { parameter, signal };

bool canBeOutOfBounds(CastOf aWhat, VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                      fxpDataTypeProp const& aOutType, fxpModeRounding aRounding)
{
    const bool modeSaysAll = isDoubleOrSingle(aInType) || isBoolean(aInType);
    if ((modeSaysAll && aInType.mode == aOutType.mode) || sameType(aInType, aOutType)) return false;

    const fxpDataTypeProp in = withoutBoolean(aInType), out = withoutBoolean(aOutType);
    if (hasFloatingPointMode(out)) return exceedsFormat(in, out);
    if (!isFixedPoint(in)) return limitOverflows(aClient, in, out, aRounding);
    if (!sameSlopeAndBias(in, out))
        return limitOverflows(aClient, in, aWhat == CastOf::parameter ? withGuardBits(out, in) : out, aRounding);

    const std::int64_t spareBits = magnitudeTop(out) - magnitudeTop(in);
    if ((isSigned(in) && !isSigned(out)) || spareBits < 0) return true;
    if (aWhat == CastOf::parameter) return false;
    // A spare bit takes the carry of rounding up, except in a signed one-bit type, which has no positive value at all.
    if (spareBits > 0 && magnitudeBits(out) > 0) return false;
    return limitOverflows(aClient, in, out, aRounding);
}

} // namespace

namespace VARNEX {

tribool castCanLosePrecision(fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    if (sameType(aInType, aOutType)) return false;
    const fxpDataTypeProp in = withoutBoolean(aInType), out = withoutBoolean(aOutType);
    switch (out.mode) {
    case FXP_MODE_FIXPT: return !isFixedPoint(in) || fallsBetweenSteps(in, out);
    case FXP_MODE_DOUBLE:
        if (isSingleOrHalf(in)) return false;
        if (isScaledDouble(in)) return !hasNoScaling(in);
        return roundsInFormat(in, kDoubleType);
    case FXP_MODE_SINGLE:
        if (isHalf(in)) return false;
        if (isDoubleOrScaledDouble(in)) return true;
        return roundsInFormat(in, kSingleType);
    case FXP_MODE_HALF:
        if (isDoubleOrScaledDouble(in) || isSingleMode(in)) return true;
        return roundsInFormat(in, kHalfType);
    default: // scaled double
        if (hasFloatingPointMode(in)) return hasNoScaling(out) ? tribool(false) : tribool(indeterminate);
        return (isFixedPoint(in) && magnitudeBits(in) > kDoubleFormat.mantissaBits) || fallsBetweenSteps(in, out);
    }
}

tribool parameterCastCanBeOutOfBounds(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                                      fxpDataTypeProp const& aOutType)
{
    return canBeOutOfBounds(CastOf::parameter, aClient, aInType, aOutType, FXP_ROUND_NEAR);
}

tribool signalCastCanBeOutOfBounds(VarnexClientInterface const& aClient, fxpDataTypeProp const& aInType,
                                   fxpDataTypeProp const& aOutType, fxpModeRounding const& aRounding)
{
    return canBeOutOfBounds(CastOf::signal, aClient, aInType, aOutType, aRounding);
}

tssvDiagnosticImpl* castCanLosePrecision_mayHoldError(VarnexClientInterface& aClient, tribool& aResult,
                                                      fxpDataTypeProp const& aInType, fxpDataTypeProp const& aOutType)
{
    return reportExceptions(aClient, [&] { aResult = castCanLosePrecision(aInType, aOutType); });
}

tssvDiagnosticImpl* parameterCastCanBeOutOfBounds_mayHoldError(VarnexClientInterface& aClient, tribool& aResult,
                                                               fxpDataTypeProp const& aInType,
                                                               fxpDataTypeProp const& aOutType)
{
    return reportExceptions(aClient, [&] { aResult = parameterCastCanBeOutOfBounds(aClient, aInType, aOutType); });
}

tssvDiagnosticImpl* signalCastCanBeOutOfBounds_mayHoldError(VarnexClientInterface& aClient, tribool& aResult,
                                                            fxpDataTypeProp const& aInType,
                                                            fxpDataTypeProp const& aOutType,
                                                            fxpModeRounding const& aRounding)
{
    return reportExceptions(aClient,
                            [&] { aResult = signalCastCanBeOutOfBounds(aClient, aInType, aOutType, aRounding); });
}

} // namespace VARNEX
