#pragma once

#include <climits>
#include <cstdint>

namespace VARNEX {

/// The integer widths and the division rounding of the machine that runs the program, as opposed to a code target.
struct CalvaneHostInfo {
    static constexpr unsigned int bitsPerChar() { return CHAR_BIT; }
    static constexpr unsigned int bitsPerShort() { return CHAR_BIT * sizeof(short); }
    static constexpr unsigned int bitsPerInt() { return CHAR_BIT * sizeof(int); }
    static constexpr unsigned int bitsPerLong() { return CHAR_BIT * sizeof(long); }
    static constexpr unsigned int bitsPerLongLong() { return CHAR_BIT * sizeof(long long); }
    /// Returns 0, the code for integer division that rounds towards zero.
    static constexpr std::int32_t getIntDivRndMode() { return 0; }
};

} // namespace VARNEX
