#pragma once

#include "UnifiedDatatypeRules/ExactBounds.h"

#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include <memory>
#include <optional>

/// The exact type of a sum or a product, before any limit. All input types are known.
///
/// The operation is evaluated on the inputs' ranges in an operation type of 128 bits, and the answer is that type
/// without the top bits that the result never uses. When 128 bits are not enough, the word length is counted from the
/// input types instead, and a second evaluation in double tells which top bits of the counted type can go.
///
/// These steps can come out too short: doubles round to nearest, the count misses some carries, and casts round
/// their slopes. The type is therefore checked against exact bounds. It is replaced only if it fails, because
/// stored models carry the types that the steps give.
namespace DatatypeRules::FullPrecisionUtilities {

struct SigTypeAndRange {
    fxpDataTypeProp type;                   ///< may have more than 128 bits
    SignalRange range;                      ///< empty for a floating type, and when no evaluation could be trusted
    std::optional<ExactBounds> bounds = {}; ///< empty for a floating type, and where the results have no bounds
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

/// The answer of a rule: the exact type after the limiter and the data-type override. If the limited type does not hold
/// the bounds, the limiter is applied to the shortest type that does.
fxpDataTypeProp limitAndOverride(SigTypeAndRange const& aExact, WordlengthLimiter const& aLimiter,
                                 std::shared_ptr<DatatypeRulesCommonAttributes> const& aAttributes);

} // namespace DatatypeRules::FullPrecisionUtilities
