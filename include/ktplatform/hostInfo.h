#pragma once

#include <climits>
#include <cstdint>

namespace VARNEX {

/// The machine that the program runs on, as its own compiler sees it.
struct CalvaneHostInfo {
    static constexpr unsigned int bitsPerChar() { return CHAR_BIT; }
    static constexpr unsigned int bitsPerShort() { return CHAR_BIT * sizeof(short); }
    static constexpr unsigned int bitsPerInt() { return CHAR_BIT * sizeof(int); }
    static constexpr unsigned int bitsPerLong() { return CHAR_BIT * sizeof(long); }
    static constexpr unsigned int bitsPerLongLong() { return CHAR_BIT * sizeof(long long); }
    /// 0: integer division rounds towards zero.
    static constexpr std::int32_t getIntDivRndMode() { return 0; }
};

} // namespace VARNEX
