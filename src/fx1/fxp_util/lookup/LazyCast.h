#pragma once

#include "fx1/fxp_util/scalar/CastPlan.h"

#include <memory>

namespace lookup {

/// A cast that is planned when its first value comes, so that a call that stays on the plain road doesn't pay for it.
/// The types must outlive it.
class LazyCast {
public:
    LazyCast(fxpBlockProperties* aBlock, fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
             fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOutType(aOutType), fInType(aInType), fRounding(int(aChoices.rounding)),
          fOverflow(int(aChoices.overflow))
    {
    }
    /// Casts in place. After a diagnostic the cast isn't used again.
    tssvDiagnosticImpl* apply(fxpScalarOversized& aValue)
    {
        if (fPlan == nullptr) {
            if (sameType(*fOutType, *fInType)) return nullptr;
            fPlan = std::make_unique<CastPlan>();
            if (tssvDiagnosticImpl* const diagnostic =
                    fPlan->prepare(fBlock, *fOutType, *fInType, fRounding, fOverflow))
                return diagnostic;
        }
        return fPlan->apply(aValue, aValue);
    }

private:
    fxpBlockProperties* fBlock;
    fxpDataTypeProp const *fOutType, *fInType;
    int fRounding, fOverflow;
    std::unique_ptr<CastPlan> fPlan;
};

} // namespace lookup
