/*
 * Holds the smallest and largest value that a source can take, as numbers of a type from which
 * boolean has been removed. The ends are either given as doubles, and then fitted to the type, or
 * taken from the limits of the type. `CastOracle` compares its rounded ends with the same limits
 * to find overflows.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/Range.h>

#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"
#include "type_basic/floatingFormat.h"

#include <ktvarnex/client/clients.h>
#include <ktvarnex/client/reporting.h>

#include <utility>

namespace VARNEX {

static Number nearestTo(double aValue, fxpDataTypeProp const& aType, VarnexClientInterface* aClient)
{
    return {aValue, aType, aClient ? *aClient : getNullClient(), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE};
}

/// The lowest (`aSign` is -1) or the largest (+1) value of a type.
static Number limitOf(fxpDataTypeProp const& aType, VarnexClientInterface* aClient, int aSign)
{
    // Start from the bias, whose stored integer 0 fits every type. Real-world 0 might saturate and raise an event.
    const fxpDataTypeProp type = withoutBoolean(aType);
    Number limit = nearestTo(type.bias, type, aClient);
    // The limit of a scaled double is set through its stored double, so slope and bias still apply
    // to it.
    if (isScaledDouble(type)) {
        const double stored = aSign * floatingFormat(type).largestFinite;
        limit.copyDataIntoSIArray(&stored, 1);
    } else if (aSign < 0) {
        limit.setMinRWValue();
    } else {
        limit.setMaxRWValue();
    }
    // The limits of a half come back as doubles, so code that compares data types must not expect
    // the half itself.
    if (isHalf(type)) return nearestTo(limit.getRWDoubleValue(), kDoubleType, aClient);
    return limit;
}

Range::Range(VarnexClientInterface* aClient, double aMin, double aMax, fxpDataTypeProp aType, bool aIsIntegral)
    : fType(withoutBoolean(aType)), fIsIntegral(aIsIntegral)
{
    // Ends beyond the type saturate, so -300 becomes -128 in 8 signed bits. They are built in the
    // body, not in the initializer list, so that the silence already covers them.
    const TemporarySilenceReportSatOverflow silence(aClient);
    fEnds.emplace(Ends{nearestTo(aMin, fType, aClient), nearestTo(aMax, fType, aClient)});
}

Range::Range(VarnexClientInterface* aClient, fxpDataTypeProp aType)
    : fType(withoutBoolean(aType)), fEnds(Ends{getLowestValue(aType, aClient), getMaxValue(aType, aClient)}),
      fIsIntegral(false)
{
}

// Taking the argument by value makes self-assignment harmless. `emplace` then constructs new ends
// instead of assigning to the old numbers.
Range& Range::operator=(Range aOther) noexcept
{
    fType = aOther.fType;
    fEnds.emplace(std::move(*aOther.fEnds));
    fIsIntegral = aOther.fIsIntegral;
    return *this;
}

bool Range::isFullDtpRange() const
{
    // Compares values, so explicit ends that equal the limits, or were saturated to them, count as
    // the full range too.
    return getLowestValue(fType, &getMin().getFxpClient()) == getMin() &&
           getMaxValue(fType, &getMax().getFxpClient()) == getMax();
}

fxpDataTypeProp Range::constructNonBoolType(fxpDataTypeProp const& aType) { return withoutBoolean(aType); }

Number Range::getLowestValue(fxpDataTypeProp const& aType, VarnexClientInterface* aClient)
{
    return limitOf(aType, aClient, -1);
}

Number Range::getMaxValue(fxpDataTypeProp const& aType, VarnexClientInterface* aClient)
{
    return limitOf(aType, aClient, +1);
}

} // namespace VARNEX
