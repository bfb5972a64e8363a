#pragma once

#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>

namespace DatatypeRules {

/// Rules that take the shortest type that holds every sum of the inputs' ranges, fit it to the target (see
/// `WordlengthLimiter.h` for the two choices in each name) and apply the data-type override. The accumulator has the
/// type of the output. A floating input makes the sum floating.
///
/// They throw `fxpGeneralMsg` for an operator that is not plus or minus, and for slopes without a common scaling.
class KTVARNEX_API SumRuleFullPrecisionFactory {
public:
    static std::shared_ptr<SumRuleBase> getTSFullPrecision_KeepRange_HWLimited();
    static std::shared_ptr<SumRuleBase> getTSFullPrecision_KeepPrecision_HWLimited();
    static std::shared_ptr<SumRuleBase> getTSFullPrecision_KeepRange_InputLimited();
    static std::shared_ptr<SumRuleBase> getTSFullPrecision_KeepPrecision_InputLimited();
};

/// Returns the exponent of the highest value bit that an input can set in a sum with the given slope adjustment. A
/// subtracted signed input counts its sign bit, because its lowest value turns positive. Throws unless the type is
/// known.
KTVARNEX_API int msbIndexOfSumInput(Signal const& aInput, double aSlopeAdjustment);

} // namespace DatatypeRules
