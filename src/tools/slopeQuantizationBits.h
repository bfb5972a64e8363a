#pragma once

#include <cstdint>

/// The bits of the switch "BetterSlopeQuantization", which steers the search for a net slope's best constant.
namespace SlopeQuantization {

/// The mask of the level. Level 0 doesn't search, and levels 1 and 3 keep the constant within the target's int.
inline constexpr std::int32_t kLevel = 3;
inline constexpr std::int32_t kLevelLargestInteger = 2; ///< the constant may fill the target's largest integer

// Each of these three bits turns the search off for some casts.
inline constexpr std::int32_t kSkipUnlikeBiases = 4;
inline constexpr std::int32_t kSkipLongInputs = 8; ///< inputs at least half as long as the target's largest integer
inline constexpr std::int32_t kSkipUnscannedInputs = 16; ///< inputs longer than "SlopeQuantization_NumBitsPerfect"

/// The search tries only sample values, even when the input is short enough to try them all.
inline constexpr std::int32_t kNoFullScan = 32;

} // namespace SlopeQuantization
