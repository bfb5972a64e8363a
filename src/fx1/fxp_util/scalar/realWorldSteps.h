#pragma once

#include "mpr/exact/arithmetic.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// Real-world values into fat values and back, in the precision of `Calc`: double, float or half_t.

/// A value as its type holds it, and what happened to it on the way there.
struct QuantizedFat {
    fxpScalarOversized value = {};
    mpr::Event event = mpr::Event::none;
    bool eventComesFirst = false; ///< of an infinity, also one that only the scaling made
};

template <class Calc>
QuantizedFat quantizeToFat(fxpDataTypeProp const& aType, Calc aValue, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow);

template <class Calc>
tssvDiagnosticImpl* storeRealWorldValue(fxpBlockProperties* aBlock, fxpScalarOversized& aOut,
                                        fxpDataTypeProp const& aType, Calc aValue, int aRounding, int aOverflow);

/// The stored integer of a type that is not floating, rounded like `quantizeToFat` but not limited to the type's range.
/// An infinity counts as the largest double.
template <class Calc> Integer quantizeUnlimited(fxpDataTypeProp const& aType, Calc aValue, int aRounding);

/// The stored integer, or the floating value, in a calculation type: above 64 bits word by word, each step rounded.
template <class Calc> Calc fatStoredTo(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType);

template <class Calc> Calc fatToRealWorld(fxpScalarOversized const& aFat, fxpDataTypeProp const& aType);
