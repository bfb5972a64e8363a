#pragma once

#include "fx1/fxp_util/scalar/elementCasts.h"
#include "mpr/exact/element.h"

#include <ktvarnex/number/NumberBody.h>

#include <boost/container/small_vector.hpp>

/// The nested types of `NumberBody`. Its public header only declares them, so that it names no private type.

/// The extents that a body shares with its views.
struct NumberBody::Shape {
    boost::container::small_vector<unsigned long, 2> fExtents;
};

struct NumberBody::Element : mpr::Element {};

/// The cast from a type into that of a body, with the body's modes and client.
struct NumberBody::CastFrom : ElementCast {
    CastFrom(fxpDataTypeProp const& aInType, NumberBody const& aTarget)
        : ElementCast(*aTarget.fClient, aTarget.fElementType, aInType, aTarget.fRoundMode, aTarget.fOverflowMode)
    {
    }
};
