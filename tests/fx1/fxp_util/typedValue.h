#pragma once

#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// A type with a stored value: the stored integer, or the value itself in a floating-point type.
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
