#pragma once

#include "client/clientQueries.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"

#include <optional>

/// A product or a quotient that is planned when it is first needed, so that a call that never needs it pays nothing.
template <ProductPlan::Operation kOperation> class LazyOperation {
public:
    /// All calls must name the same block, types and modes. Nothing is computed if the planning returns a diagnostic or
    /// leaves the block holding an error.
    tssvDiagnosticImpl* apply(fxpBlockProperties* aBlock, fxpScalarOversized& aOut, fxpDataTypeProp const& aOutType,
                              fxpScalarOversized const& aFirst, fxpDataTypeProp const& aFirstType,
                              fxpScalarOversized const& aSecond, fxpDataTypeProp const& aSecondType, int aRounding,
                              int aOverflow)
    {
        if (!fPlan) {
            tssvDiagnosticImpl* const diagnostic =
                fPlan.emplace(kOperation).prepare(aBlock, aOutType, aFirstType, aSecondType, aRounding, aOverflow);
            if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
        }
        return fPlan->apply(aOut, aFirst, aSecond);
    }

private:
    std::optional<ProductPlan> fPlan;
};

using LazyProduct = LazyOperation<ProductPlan::Operation::multiply>;
using LazyQuotient = LazyOperation<ProductPlan::Operation::divide>;
