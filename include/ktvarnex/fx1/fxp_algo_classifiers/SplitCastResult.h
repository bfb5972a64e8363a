#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/optional.hpp>

#include <cstdint>
#include <string>
#include <variant>

/// The result of `CastOracle::getSplitCastInfo`: how a cast is split into two stages, or why it is not.
namespace VARNEX {

/// The first stage casts the source into the intermediate type, the second one that into the destination.
struct SplitCastInfo {
    fxpDataTypeProp sourceType, intermediateType, destinationType;
    fxpModeRounding firstRounding, secondRounding;
    fxpModeOverflow firstOverflow, secondOverflow;
};

/// The reason why a cast is not split.
struct KTVARNEX_API SplitCastDiagnostic {
    enum Reason : std::uint32_t {
        UnsupportedClient = 0, ///< the stages depend on the client's hardware; the null client has none
        SelectionFailed = 1,   ///< selecting the intermediate type failed; the client didn't absorb the error
        NotSplit = 2,          ///< the cast is done in a single stage
        NotChecked = 3,        ///< the default value; `CastOracle` never returns it
    };

    std::string toString() const;

    Reason reason = NotChecked;
};

/// Holds either the stages or the diagnostic. A conversion to the one that it does not hold gives an empty optional:
///
///     const ktboost::optional<SplitCastInfo> stages = oracle.getSplitCastInfo();
class SplitCastResult {
public:
    SplitCastResult(SplitCastDiagnostic aDiagnostic = {}) : fValue(aDiagnostic) {}
    SplitCastResult(SplitCastInfo const& aInfo) : fValue(aInfo) {}

    operator ktboost::optional<SplitCastInfo>() const { return get<SplitCastInfo>(); }
    operator ktboost::optional<SplitCastDiagnostic>() const { return get<SplitCastDiagnostic>(); }

private:
    template <class Held> ktboost::optional<Held> get() const
    {
        Held const* const held = std::get_if<Held>(&fValue);
        return {held != nullptr, held ? *held : Held{}};
    }

    std::variant<SplitCastDiagnostic, SplitCastInfo> fValue;
};

} // namespace VARNEX
