#pragma once

#include "mpr/exact/divide.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

#include <cmath>

/// Where every conversion into a fixed-point type ends. The scalar operations on fat values tell the block's client
/// what happened and return what it wants returned; null means that all went on. The block context may be null.

/// Tells the client of a wrap, a saturation or a division by zero.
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
    return isSigned(aType) ? signExtend(bits, storedLength(aType)) : Int128(bits);
}

/// Whether `exactValue` can be asked for values of a type: they are stored integers under a finite scaling.
inline bool hasExactValues(fxpDataTypeProp const& aType)
{
    return isFixedPointOrBoolean(aType) && std::isfinite(aType.slopeAdjustmentFactor) && std::isfinite(aType.bias);
}

/// A fat value under its whole scaling, without rounding.
inline mpr::ExactValue exactValue(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return mpr::scale(Integer::ofStored(loadStored(aValue, aType), isSigned(aType)), aType);
}

/// Casts round down where the mode is none of the seven.
inline fxpModeRounding castRounding(int aRounding)
{
    return unsigned(aRounding) > FXP_ROUND_CONVERGENT ? FXP_ROUND_FLOOR : fxpModeRounding(aRounding);
}

/// Under wrap the client hears of each bit of a quotient that has no place in the type.
tssvDiagnosticImpl* storeQuotient(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                                  mpr::Quotient const& aQuotient, fxpModeOverflow aOverflow);
/// A product of more than 128 bits that wraps is cut to these first: the client may hear of it twice.
tssvDiagnosticImpl* storeLongProduct(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                     fxpDataTypeProp const& aOutType, mpr::ExactValue aProduct,
                                     fxpModeRounding aRounding, fxpModeOverflow aOverflow);
