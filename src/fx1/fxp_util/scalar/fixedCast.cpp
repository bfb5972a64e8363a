/*
 * Stores a quotient or a long product in its output type and passes the events to the client. Both
 * functions give up once a report returns a diagnostic or leaves an error in the block, so the
 * order of storing and reporting decides what the output holds then.
 */
#include "fx1/fxp_util/scalar/fixedCast.h"

#include "client/clientQueries.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <algorithm>

tssvDiagnosticImpl* storeQuotient(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                                  mpr::Quotient const& aQuotient, fxpModeOverflow aOverflow)
{
    const Uint128 bits = Uint128(aQuotient.value.lowBits128());
    storeBits(aOut, aOutType, aQuotient.eventComesFirst ? 0 : bits);
    const bool isOneReport = aQuotient.event == mpr::Event::divisionByZero || aOverflow != FXP_OVERFLOW_WRAP;
    // Three overflows give three reports under wrap but one in the other modes. If a report ends
    // the loop early and `eventComesFirst` is set, the output keeps the 0 stored above.
    for (int reports = isOneReport ? std::min(aQuotient.overflows, 1) : aQuotient.overflows; reports > 0; --reports) {
        tssvDiagnosticImpl* const diagnostic = reportEvent(aBlock, aQuotient.event);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    storeBits(aOut, aOutType, bits);
    return nullptr;
}

tssvDiagnosticImpl* storeLongProduct(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                     fxpDataTypeProp const& aOutType, mpr::ExactValue aProduct,
                                     fxpModeRounding aRounding, fxpModeOverflow aOverflow)
{
    if (aOverflow == FXP_OVERFLOW_WRAP && aProduct.type.wordLength > FXP_MAX_BITS) {
        // The larger exponent drops the bits that the output can't hold anyway. With exponents
        // -100 and -20 the cut value starts at 2^-20, which leaves the second cast nothing to
        // round.
        const int exponent = std::max(aProduct.type.fixedExponent, aOutType.fixedExponent);
        const fxpDataTypeProp type = makeFixedPoint(aProduct.value < 0, FXP_MAX_BITS, exponent);
        const auto [cut, event] = mpr::cast(aProduct, type, aRounding, aOverflow);
        tssvDiagnosticImpl* const diagnostic = reportEvent(aBlock, event);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        aProduct = {cut, type};
    }
    const auto [value, event] = mpr::cast(aProduct, aOutType, aRounding, aOverflow);
    storeBits(aOut, aOutType, Uint128(value.lowBits128()));
    return reportEvent(aBlock, event);
}
