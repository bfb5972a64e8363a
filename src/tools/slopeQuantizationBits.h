#pragma once

#include <cstdint>

/// The bits of the switch "BetterSlopeQuantization", which steers the search for a net slope's best constant.
namespace SlopeQuantization {

/// The two lowest bits. Level 0 doesn't search, and levels 1 and 3 keep the constant within the target's int.
inline constexpr std::int32_t kLevel = 3;
inline constexpr std::int32_t kLevelLargestInteger = 2; ///< the constant may fill the target's largest integer

// Each of these three leaves some casts without a search.
inline constexpr std::int32_t kSkipUnlikeBiases = 4;
inline constexpr std::int32_t kSkipLongInputs = 8;       ///< from half the target's largest integer on
inline constexpr std::int32_t kSkipUnscannedInputs = 16; ///< longer than "SlopeQuantization_NumBitsPerfect"

/// The search tries samples only, also of inputs that are short enough to try every value.
inline constexpr std::int32_t kNoFullScan = 32;

} // namespace SlopeQuantization
