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
///     const CastOracle oracle(client, u16, u8, FXP_ROUND_ZERO, FXP_OVERFLOW_SATURATE, Range(client, 0, 99, u16,
///     true)); const auto [rounding, overflow] = oracle.getSimplifiedMathModes(); // floor and wrap do the same
///
/// "Cannot overflow", "loses nothing" and "equivalent" are guarantees; the opposite answers may be cautious.
///
/// An answer is computed when it is first asked for and then kept, so one thread at a time uses an oracle. The client
/// must outlive it; null stands for the null client.
class KTVARNEX_API CastOracle {
public:
    /// The source can take every value of its type.
    CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource, fxpDataTypeProp const& aDestination,
               fxpModeRounding aRounding, fxpModeOverflow aOverflow);
    CastOracle(VarnexClientInterface* aClient, fxpDataTypeProp const& aSource, fxpDataTypeProp const& aDestination,
               fxpModeRounding aRounding, fxpModeOverflow aOverflow, Range aSourceRange);
    /// The copy computes its answers anew.
    CastOracle(CastOracle const& aOther);
    CastOracle& operator=(CastOracle const&) = delete;

    // The types and modes.

    /// Whether a side is double, single or scaled double. A half doesn't count.
    bool isAnyFloatOrSclDbl() const;
    bool isAnySlopeOrBiasScaled() const;
    bool isFixedToFixedCast() const;
    bool isFixedOrBoolCast() const;
    /// Whether the cast only drops bits: it wraps, and its rounding is floor on stored integers.
    bool hasSimpleMathModes() const;
    /// Whether slope adjustments and biases cancel.
    bool isNetPowerOfTwo() const;

    // The kind of the cast. Exactly one of the six holds: the first one that applies, in this order.

    bool isToBooleanCast() const { return castKind() == CastKind::toBoolean; }
    /// See `isAnyFloatOrSclDbl`.
    bool isMixedCast() const { return castKind() == CastKind::mixed; }
    bool isFromBooleanCast() const { return castKind() == CastKind::fromBoolean; }
    /// Only the binary point moves.
    bool isBinPtCast() const { return castKind() == CastKind::binaryPoint; }
    /// Neither type has a bias.
    bool isSlopeOnlyCast() const { return castKind() == CastKind::slopeOnly; }
    bool isSlopeBiasCast() const { return castKind() == CastKind::slopeAndBias; }

    // What can happen to a value.

    /// Indeterminate for a destination that is double, single or scaled double.
    ktboost::logic::tribool CanLosePrecision() const;
    /// Indeterminate where `isAnyFloatOrSclDbl` holds, and for a partial range unless only the binary point moves.
    ktboost::logic::tribool CanOverflow() const;
    /// The ends of the source range after rounding to the destination's exponent, before they are fitted to its word.
    Number getInRangeMaxPR() const;
    Number getInRangeMinPR() const;

    // Other modes with the same results. Each list holds the cast's own mode, and begins with the cheapest one.

    std::vector<fxpModeRounding> getEquivalentRoundingModes() const { return roundingModes(); }
    std::vector<fxpModeOverflow> getEquivalentOverflowModes() const { return overflowModes(); }
    ktvarnex::MathModesEquivalenceGroup getMathModesEquivalenceGroup() const;
    std::pair<fxpModeRounding, fxpModeOverflow> getSimplifiedMathModes() const;
    bool isRoundingEquivalentToSimplest() const;

    /// The two stages of the cast on the client's target, or why there are none. An error in choosing them is reported
    /// to the client, once.
    SplitCastResult getSplitCastInfo() const;

private:
    enum class CastKind : std::uint32_t { binaryPoint, slopeAndBias, slopeOnly, toBoolean, fromBoolean, mixed };

    CastKind castKind() const;
    std::vector<fxpModeRounding> const& roundingModes() const;
    std::vector<fxpModeOverflow> const& overflowModes() const;
    Number roundedToDestination(Number const& aEnd) const;

    bool calcIsNetPowerOfTwo() const;
    CastKind calcCastKind() const;
    ktboost::logic::tribool calcCanLosePrecision() const;
    ktboost::logic::tribool calcCanOverflow() const;
    std::vector<fxpModeRounding> calcEquivalentRndModes() const;
    std::vector<fxpModeRounding> calcEquivalentRoundingModesRad() const;
    std::vector<fxpModeOverflow> calcEquivalentOvModes() const;
    SplitCastResult calcSplitCastResult() const;

    /// Computes an answer unless it is known already.
    template <class Answer>
    Answer const& remembered(std::optional<Answer>& aAnswer, Answer (CastOracle::*aCalc)() const) const;

    VarnexClientInterface* fClient; ///< not null
    fxpDataTypeProp fSource, fDestination;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
    Range fSourceRange;

    mutable std::optional<bool> fIsNetPowerOfTwo;
    mutable std::optional<CastKind> fCastKind;
    mutable std::optional<ktboost::logic::tribool> fCanLosePrecision, fCanOverflow;
    mutable std::optional<std::vector<fxpModeRounding>> fRoundingModes;
    mutable std::optional<std::vector<fxpModeOverflow>> fOverflowModes;
    mutable std::optional<SplitCastResult> fSplitCastResult;
};

} // namespace VARNEX
