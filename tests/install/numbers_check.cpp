/*
 * Takes arrays of numbers wider than any built-in integer through multiplication, a saturating
 * cast and a copy, then checks that a mismatch of dimensions throws.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

#include <memory>

static const Check numbers("numbers", [] {
    using VARNEX::Number;
    FxpClientFullPrecision client;
    const fxpDataTypeProp wide = ktvarnex::makeFixedPoint(true, 100, -8),
                          narrow = ktvarnex::makeFixedPoint(true, 8, -4);
    const double values[] = {1.5, -2.25, 3.0};
    const Number x(values, wide, client, 3, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false);

    const Number squares = Number::arrayTimes(x, x); // 200 bits
    const Number cast = VARNEX::Cast(narrow, client, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)(squares);
    const std::unique_ptr<NumberBody> copy(NumberBodyFactory::createNumberBody(cast.getBody()));
    // The squares are 2.25, 5.0625 and 9. With 4 fraction bits the first two are exact, while 9
    // exceeds the largest value, 127 / 16 = 7.9375.
    if (copy->getRWDoubleValue() != 2.25 || cast[1].getRWDoubleValue() != 5.0625) return false;
    if (cast[2].getRWDoubleValue() != 7.9375) return false; // saturated

    try {
        // Three elements in one direction cannot be added to three in the other, so reaching the
        // final return is a failure.
        Number::arrayPlus(x, x.transpose());
    } catch (foundation::core::except::IException const& aException) {
        return aException.getMsgID() == Varnex::number::ArrayDimMustAgree();
    }
    return false;
});
