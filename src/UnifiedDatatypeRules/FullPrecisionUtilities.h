#pragma once

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include <memory>

/// The exact type of a sum or a product, before any limit. All input types are known.
///
/// The operation is evaluated on the inputs' ranges in an operation type of 128 bits, and the answer is that type
/// without the top bits that the result never uses. When 128 bits are not enough, the word length is counted from the
/// input types instead, and a second evaluation in double tells which top bits of the counted type can go.
namespace DatatypeRules::FullPrecisionUtilities {

struct SigTypeAndRange {
    fxpDataTypeProp type; ///< may have more than 128 bits
    SignalRange range;    ///< empty for a floating type, and when no evaluation could be trusted
};

/// The least significant bit that a real divisor contributes to a quotient.
enum class QuotientScaling {
    FullPrecision, ///< the reciprocal of the divisor's largest magnitude
    Net,           ///< the reciprocal of the divisor's slope
};

/// `aAddends` is the number of elements that a single input sums up. It is ignored for several inputs.
SigTypeAndRange getFullPrecisionType_Sum(DatatypeRulesCommonAttributes const& aAttributes, unsigned long aAddends);
/// The caller must make sure that no input has a bias.
SigTypeAndRange getProductType(ProductRuleAttributes const& aAttributes, QuotientScaling aScaling);

/// The answer of a rule: the exact type after the limiter and the data-type override.
fxpDataTypeProp limitAndOverride(SigTypeAndRange const& aExact, WordlengthLimiter const& aLimiter,
                                 std::shared_ptr<DatatypeRulesCommonAttributes> const& aAttributes);

} // namespace DatatypeRules::FullPrecisionUtilities
