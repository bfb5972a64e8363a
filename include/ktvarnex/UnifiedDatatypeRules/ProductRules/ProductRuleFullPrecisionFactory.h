#pragma once

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>

namespace DatatypeRules {

/// Rules that take the shortest type that holds every product or quotient of the inputs' ranges, fit it to the target
/// (see `WordlengthLimiter.h` for the two choices in each name) and apply the data-type override. A floating input
/// makes the result floating; with a biased input the answer is that of `ProductRuleLegacyProductBlock`.
///
/// They throw `fxpGeneralMsg` for an operator that is not multiply or divide, for matrix dimensions that are unknown, 0
/// or don't chain, and for a composite width of 1024 or more.
class KTVARNEX_API ProductRuleFullPrecisionFactory {
public:
    // In these three a quotient gets enough fraction bits to tell one unit over the largest divisor from zero.
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepRange_HWLimited();
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepRange_InputLimited();
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepPrecision_InputLimited();
    /// A real quotient gets the quotient of the slopes, as in an integer division.
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepPrecision_HWLimited();
};

} // namespace DatatypeRules
