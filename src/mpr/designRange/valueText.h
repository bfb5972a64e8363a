#pragma once

#include "mpr/exact/element.h"

#include <string>

/// An expression of the host language that recreates an element in its type:
///
///     0.1   single(0.1)   logical(1)   int16(-5)   fi(1.5,'DataType','Half')
///     fi(-0.3125,1,16,4)                           a scaled double, or fixed point that a double holds exactly
///     fi([],1,12,1.5,-4,0,'int',int16(-5))         other fixed point, by its stored integer
///     fi([],0,100,0,'hex','ff')                    the same above 64 bits
std::string formatValueAsFiText(mpr::Element const& aElement);
