#pragma once

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/export.h>

#include <memory>

namespace DatatypeRules {

/// Rules that take the shortest type that holds every product or quotient of the inputs' ranges, fit it to the target
/// (see `WordlengthLimiter.h` for the two choices in each name) and apply the data-type override. A floating input
/// makes the result floating.
///
/// With a biased input the answer is that of `ProductRuleLegacyProductBlock`, whose type can be too small. It is
/// unsigned for unsigned inputs, although a bias can make their values negative: a gain of 2 in uint8 times -10 under
/// the bias -40 is 0.
///
/// The inverse of a matrix has no bounds. So a matrix product with an input that divides is sized as if all its inputs
/// were real and multiplied, and its type may not hold every result.
///
/// They throw `fxpGeneralMsg` for an operator that is not multiply or divide, for matrix dimensions that are unknown, 0
/// or don't chain, and for a composite width of 1024 or more.
class KTVARNEX_API ProductRuleFullPrecisionFactory {
public:
    // In these three rules a quotient has enough fraction bits to represent the smallest dividend over the largest
    // divisor.
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepRange_HWLimited();
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepRange_InputLimited();
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepPrecision_InputLimited();
    /// In this rule the slope of a real quotient is the dividend's slope over the divisor's, as in an integer division.
    static std::shared_ptr<ProductRuleBase> getTSFullPrecision_KeepPrecision_HWLimited();
};

} // namespace DatatypeRules
