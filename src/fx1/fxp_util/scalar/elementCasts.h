#pragma once

#include "dataTypeUtil/castViaNetSlope.h"
#include "ownNames.h"

#include <ktplatform/half.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/fx1/fxp_util/scalar/CastMixFloatFixptRealization.h>
#include <ktvarnex/type_basic/modes.h>

#include <variant>

/// Casts of elements of any word length in their containers (see `container.h`), for code that has a client but no
/// block. A client stops a cast by throwing; the output is written before the event is raised.
///
/// The constructors choose how to cast and raise no event. Threads may share a cast object, the client must outlive it,
/// and input and output may overlap.

/// A cast between a floating type and any other type. The feature switches are read once, by the constructor.
class FloatElementCast {
public:
    FloatElementCast(VarnexClientInterface& aClient, fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                     fxpModeRounding aRounding, fxpModeOverflow aOverflow);

    void apply(void* aOut, void const* aIn) const;

private:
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

/// Builds a `FloatElementCast` and applies it to one element.
void castFloatElement(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aOutType, void const* aIn,
                      fxpDataTypeProp const& aInType, fxpModeRounding aRounding, fxpModeOverflow aOverflow);

/// Quantises a real-world value into an element. A scaled double keeps a value outside the range of its word length,
/// and the client's `handleScaledDoublePotentialOverflow` is called. `Calc` is double, float or half_t.
template <class Calc>
void storeCalcValue(VarnexClientInterface& aClient, void* aOut, fxpDataTypeProp const& aType, fxpModeRounding aRounding,
                    fxpModeOverflow aOverflow, Calc aValue);
