#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/optional.hpp>

#include <cstdint>
#include <utility>
#include <vector>

/// Decides whether a chain of casts between binary-point types can be replaced by a single cast.
namespace FXP {

/// One cast of a chain: its destination type and its modes.
class CastOperator {
public:
    CastOperator(fxpDataTypeProp const& aType, fxpModeRounding const& aRounding, fxpModeOverflow const& aOverflow)
        : fType(aType), fRounding(aRounding), fOverflow(aOverflow)
    {
    }

    fxpDataTypeProp type() const { return fType; }
    fxpModeRounding roundingMode() const { return fRounding; }
    fxpModeOverflow overflowMode() const { return fOverflow; }

private:
    fxpDataTypeProp fType;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
};

/// The one cast that gives the real-world values of the whole chain.
struct FusionResult {
    fxpDataTypeProp type; ///< holds every result; it can be narrower than the type of the last cast
    fxpModeRounding roundingMode;
    fxpModeOverflow overflowMode;
    bool anyRounding;         ///< no value is rounded, so any mode will do; `roundingMode` is floor
    bool floorOrZeroRounding; ///< no negative value is rounded, so floor and zero agree; `roundingMode` is floor
    bool anyOverflow;         ///< no value overflows, so wrap and saturation agree; `overflowMode` is wrap
};

enum class FusionStatus : std::uint32_t {
    Fused = 0,
    NotFusable = 1,     ///< also for an empty chain, and for word lengths or exponents beyond 65535
    NoCommonBits = 2,   ///< a cast keeps none of the bits that reach it
    NotBinaryPoint = 3, ///< a type isn't fixed point, or has a slope adjustment or a bias
};

/// The result is present only if the status is `Fused`. That status is a guarantee; `NotFusable` may be conservative.
/// `aClient` may be null. If it is not, each rounding mode is first simplified by `VARNEX::CastOracle`, which lets more
/// chains fuse.
KTVARNEX_API std::pair<FusionStatus, ktboost::optional<FusionResult>>
FuseCastChain(fxpDataTypeProp const& aSource, std::vector<CastOperator> const& aCasts, VarnexClientInterface* aClient);

} // namespace FXP
