#pragma once

#include "dataTypeUtil/castViaNetSlope.h"
#include "ownNames.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>
#include <ktvarnex/type_basic/modes.h>

#include <variant>

/// Casts of elements of any word length in their containers (see `container.h`), for code without a block: its clients
/// stop a cast with an exception. An element is written before its client hears of an event.
///
/// The classes decide a cast once and raise no event meanwhile. Threads may share them, the client must outlive them,
/// and input and output may overlap.

/// A cast between a floating type and any other one. The feature switches count as they were at its construction.
class FloatElementCast {
public:
    FloatElementCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                     fxpModeRounding aRounding, fxpModeOverflow aOverflow);

    void apply(void* aOut, void const* aIn) const;

private:
    template <class Calc> void applyIn(void* aOut, void const* aIn) const;

    VarnexClientInterface* fClient;
    CastMixFloatFixptRealization fRealization;
    fxpModeRounding fRounding;
    fxpModeOverflow fOverflow;
};

/// A cast between any two types.
class ElementCast {
public:
    ElementCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                fxpModeRounding aRounding, fxpModeOverflow aOverflow);

    void apply(void* aOut, void const* aIn) const
    {
        std::visit([=](auto const& aCast) { aCast.apply(aOut, aIn); }, fCast);
    }

private:
    using Either = std::variant<FixedPointCast, FloatElementCast>;
    Either fCast;
};

/// A `FloatElementCast` for a single element.
void castFloatElement(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                      fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow);

/// Writes a real-world value into an element. A scaled double beyond its word length keeps its value, and the client
/// hears of it. `Calc` is double, float or half_t.
template <class Calc>
void storeCalcValue(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                    fxpModeOverflow aOverflow, Calc aValue);
