#pragma once

namespace ktvarnex {

/// The machine integers that hold a stored integer of any word length up to 128.
__extension__ using Int128 = __int128;
__extension__ using Uint128 = unsigned __int128;

} // namespace ktvarnex
