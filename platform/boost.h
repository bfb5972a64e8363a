#pragma once

#include <boost/version.hpp>

/// The environment's name for Boost.
namespace ktboost = boost;
