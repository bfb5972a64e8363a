#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/optional.hpp>

#include <cstdint>
#include <string>
#include <variant>

/// What `CastOracle` says about doing a cast in two stages.
namespace VARNEX {

/// The first stage casts the source into the intermediate type, the second one that into the destination.
struct SplitCastInfo {
    fxpDataTypeProp sourceType, intermediateType, destinationType;
    fxpModeRounding firstRounding, secondRounding;
    fxpModeOverflow firstOverflow, secondOverflow;
};

/// Why there are no two stages.
struct KTVARNEX_API SplitCastDiagnostic {
    enum Reason : std::uint32_t {
        UnsupportedClient = 0, ///< the stages depend on the target, and the null client has none
        SelectionFailed = 1,   ///< the client was told of an error and didn't absorb it
        NotSplit = 2,          ///< one stage does it
        NotChecked = 3,
    };

    std::string toString() const;

    Reason reason = NotChecked;
};

/// Holds one of the two:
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
