#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/Range.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/SplitCastResult.h>

#include <boost/logic/tribool.hpp>

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

/// The analysis of one cast for a code generator: its kind, whether it can overflow or round, and which cheaper
/// rounding and overflow modes give the same results.

namespace ktvarnex {

/// The modes that give the same results as those of a cast, in any combination. The cheapest ones come first.
struct MathModesEquivalenceGroup {
    std::vector<fxpModeRounding> roundingModes;
    std::vector<fxpModeOverflow> overflowModes;
};

} // namespace ktvarnex

namespace VARNEX {

/// Answers what a code generator asks about one cast of finite values:
///
///     const Range upTo99(client, 0, 99, u16, true);
///     const CastOracle oracle(client, u16, u8, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, upTo99);
///     const auto [rounding, overflow] = oracle.getSimplifiedMathModes(); // floor and wrap give the same results
///
/// The answers "cannot overflow", "cannot lose precision" and "equivalent" are guarantees; the opposite answers may be
/// conservative.
///
/// An answer for which the client may be asked or told something is computed once and cached. So only one thread may
/// use an oracle at a time. The client must outlive the oracle; a null pointer stands for the null client. Without a
/// client, "cannot overflow" holds for the host and for an ASIC as targets, and for casts with a null block.
class KTVARNEX_API CastOracle {
public:
    /// Assumes that the source can take every value of its type.
    CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource, fxpDataTypeProp const& aDestination,
               fxpModeRounding aRounding, fxpModeOverflow aOverflow);
    /// Assumes that the source takes only the values of `aSourceRange`. If the range has another type, such as double,
    /// each end stands for the nearest value of the source.
    CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource, fxpDataTypeProp const& aDestination,
               fxpModeRounding aRounding, fxpModeOverflow aOverflow, Range aSourceRange);
    /// The copy starts with an empty cache.
    CastOracle(CastOracle const& aOther);
    CastOracle& operator=(CastOracle const&) = delete;

    // The types and modes.

    /// Whether the source or the destination is a double, a single or a scaled double. A half doesn't count.
    bool isAnyFloatOrSclDbl() const;
    /// Whether either type has a slope adjustment other than 1 or a bias other than 0.
    bool isAnySlopeOrBiasScaled() const;
    bool isFixedToFixedCast() const;
    /// Whether each of the two types is fixed point or boolean.
    bool isFixedOrBoolCast() const;
    /// Whether the cast only drops bits: it wraps, and its rounding is floor on stored integers.
    bool hasSimpleMathModes() const;
    /// Whether the cast multiplies the stored integer by a power of two and adds nothing to it.
    bool isNetPowerOfTwo() const;

    // The kind of the cast. Exactly one of the six holds: the first one that applies, in this order.

    bool isToBooleanCast() const { return castKind() == CastKind::toBoolean; }
    /// The source or the destination is a double, a single or a scaled double.
    bool isMixedCast() const { return castKind() == CastKind::mixed; }
    bool isFromBooleanCast() const { return castKind() == CastKind::fromBoolean; }
    /// Only the binary point moves.
    bool isBinPtCast() const { return castKind() == CastKind::binaryPoint; }
    /// The slope adjustments differ, and neither type has a bias.
    bool isSlopeOnlyCast() const { return castKind() == CastKind::slopeOnly; }
    bool isSlopeBiasCast() const { return castKind() == CastKind::slopeAndBias; }

    // What can happen to a value.

    /// Whether the cast can round a value. The net slope is assumed to be exact. Indeterminate if the destination is a
    /// double, a single or a scaled double.
    ktboost::logic::tribool CanLosePrecision() const;
    /// Whether a rounded value can lie outside the destination. Indeterminate if `isAnyFloatOrSclDbl` holds, and also
    /// if the source range is narrower than its type and `isBinPtCast` does not hold.
    ktboost::logic::tribool CanOverflow() const;
    /// The maximum and the minimum of the source range, rounded to the destination's least significant bit but not yet
    /// wrapped or saturated to its word length. They are meant for casts where `isBinPtCast` holds.
    Number getInRangeMaxPR() const;
    Number getInRangeMinPR() const;

    // Other modes with the same results. Each list holds the cast's own mode, and begins with the cheapest one.

    std::vector<fxpModeRounding> getEquivalentRoundingModes() const;
    std::vector<fxpModeOverflow> getEquivalentOverflowModes() const;
    ktvarnex::MathModesEquivalenceGroup getMathModesEquivalenceGroup() const;
    /// Returns the first mode of each list.
    std::pair<fxpModeRounding, fxpModeOverflow> getSimplifiedMathModes() const;
    bool isRoundingEquivalentToSimplest() const;

    /// Returns the two stages into which the client's hardware splits the cast, or the reason why it is not split. An
    /// error in selecting the intermediate type is reported to the client, on the first call only.
    SplitCastResult getSplitCastInfo() const;

private:
    enum class CastKind : std::uint32_t { binaryPoint, slopeAndBias, slopeOnly, toBoolean, fromBoolean, mixed };

    CastKind castKind() const;
    Number roundedToDestination(Number const& aEnd) const;

    ktboost::logic::tribool calcCanOverflow() const;
    SplitCastResult calcSplitCastResult() const;

    VarnexClientInterface* fClient; ///< not null
    fxpDataTypeProp fSource, fDestination;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    Range fSourceRange;

    mutable std::optional<ktboost::logic::tribool> fCanOverflow;
    mutable std::optional<SplitCastResult> fSplitCastResult;
};

} // namespace VARNEX
