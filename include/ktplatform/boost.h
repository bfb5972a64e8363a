#pragma once

namespace boost {
}

/// The environment's name for Boost.
namespace ktboost = boost;
