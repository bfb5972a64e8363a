#pragma once

#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <cmath>

/// The last steps of every operation with a fixed-point result: storing it and reporting its event. A function returns
/// the client's diagnostic, or null. The block may be null.

/// Reports a wrap, a saturation or a division by zero.
inline tssvDiagnosticImpl* reportEvent(fxpBlockProperties* aBlock, mpr::Event aEvent)
{
    switch (aEvent) {
    case mpr::Event::none: return nullptr;
    case mpr::Event::wrap: return FixPt_ReportOverflow(aBlock);
    case mpr::Event::saturateToMin:
    case mpr::Event::saturateToMax: return FixPt_ReportSaturation(aBlock);
    case mpr::Event::divisionByZero: break;
    }
    return FixPt_ReportDivisionByZero(aBlock);
}

/// The stored integer of a fat value as a machine integer.
inline Int128 loadStored(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    const Uint128 bits = loadBits(aValue);
    return isSigned(aType) ? signExtend(bits, fatLength(aType)) : Int128(bits);
}

/// The same as an `Integer`, in which an unsigned word of 128 bits stays positive.
inline Integer storedInteger(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return Integer::ofStored(loadStored(aValue, aType), isSigned(aType));
}

/// Returns whether `exactValue` accepts the type: it is fixed point or boolean, with a finite slope and bias.
inline bool hasExactValues(fxpDataTypeProp const& aType)
{
    return isFixedPointOrBoolean(aType) && std::isfinite(aType.slopeAdjustmentFactor) && std::isfinite(aType.bias);
}

/// Whether a fixed-point type has more scaling than its binary point.
inline bool hasSlopeOrBias(fxpDataTypeProp const& aType) { return isFixedPoint(aType) && !isBinaryPoint(aType); }

/// Whether two fixed-point types differ in slope adjustment or bias. A cast between them rounds these constants, so it
/// can give two equal values different stored integers.
inline bool differInSlopeOrBias(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return hasExactValues(aFirst) && hasExactValues(aSecond) && !sameSlopeAndBias(aFirst, aSecond);
}

/// Returns the real-world value of a fat value exactly.
inline mpr::ExactValue exactValue(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return mpr::scale(storedInteger(aValue, aType), aType);
}

/// Returns the rounding mode of a cast; an unknown mode rounds down.
inline fxpModeRounding castRounding(int aRounding)
{
    return unsigned(aRounding) > FXP_ROUND_CONVERGENT ? FXP_ROUND_FLOOR : fxpModeRounding(aRounding);
}

/// Wraps or saturates a value of any size into its type, stores it and reports the event.
inline tssvDiagnosticImpl* storeFitted(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                       fxpDataTypeProp const& aType, Integer const& aValue, fxpModeOverflow aOverflow)
{
    const auto [value, event] = mpr::fit(aValue, aType, aOverflow);
    storeBits(aOut, aType, Uint128(value.lowBits128()));
    return reportEvent(aBlock, event);
}

/// Stores a quotient and reports its event. A wrap is reported `aQuotient.overflows` times, anything else once.
tssvDiagnosticImpl* storeQuotient(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                                  mpr::Quotient const& aQuotient, fxpModeOverflow aOverflow);
/// Fits and stores a product. Under wrap, one of more than 128 bits is first wrapped to 128, so it may be reported
/// twice.
tssvDiagnosticImpl* storeLongProduct(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                     fxpDataTypeProp const& aOutType, mpr::ExactValue aProduct,
                                     fxpModeRounding aRounding, fxpModeOverflow aOverflow);
