#pragma once

#include <ktvarnex/number/NumberBody.h>

#include <boost/container/small_vector.hpp>

/// The extents of a body and its views.
struct NumberBody::Shape {
    boost::container::small_vector<unsigned long, 2> fExtents;
};
