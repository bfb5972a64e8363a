#pragma once

#include "mpr/exact/arithmetic.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Real-world values into fat values and back, in the precision of `Calc`: double, float or half_t.

/// A quantized value and the event, if any, that its quantization caused.
struct QuantizedFat {
    fxpScalarOversized value = {};
    mpr::Event event = mpr::Event::none;
    bool eventComesFirst = false; ///< report before storing: the value was infinite, or overflowed when scaled
};

/// Quantizes a real-world value and reports nothing.
template <class Calc>
QuantizedFat quantizeToFat(fxpDataTypeProp const& aType, Calc aValue, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow);

/// Quantizes a real-world value, stores it and reports its event.
template <class Calc>
tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                        fxpDataTypeProp const& aType, Calc aValue, int aRounding, int aOverflow);

/// The stored integer of a type that is not floating, rounded like `quantizeToFat` but not limited to the type's range.
/// An infinity counts as the largest double.
template <class Calc> Integer quantizeUnlimited(fxpDataTypeProp const& aType, Calc aValue, int aRounding);

/// Returns the stored integer, or the stored floating-point value, as a `Calc`.
template <class Calc> Calc fatStoredTo(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType);

/// Returns slope * stored value + bias, with each step rounded to `Calc`. If the slope or the stored value alone is out
/// of range for `Calc`, it computes in double and rounds once.
template <class Calc> Calc fatToRealWorld(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType);
