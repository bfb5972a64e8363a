#pragma once

namespace boost {
}

/// The environment spells Boost's namespace `ktboost`; interfaces that it shares with the library use this alias.
namespace ktboost = boost;
