#pragma once

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// A value in a type: an integer, or the number itself in a floating one.
struct Typed {
    fxpDataTypeProp type;
    double number;

    fxpScalarOversized fat() const
    {
        fxpScalarOversized value = {};
        if (holdsStoredInteger(type))
            storeBits(value, type, Uint128(Int128(number)));
        else
            value.FltPt = number;
        return value;
    }
};
