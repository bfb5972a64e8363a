#pragma once

#include "client/clientQueries.h"

namespace lookup {

/// Tells after each step of an interpolation whether the next one may follow, and keeps the diagnostic that stopped it.
///
///     return goesOn(product.apply(p, f, d)) && goesOn(sum.add(y, p));
class Progress {
public:
    /// An error that either block holds stops the operation. Both may be null.
    Progress(fxpBlockProperties const* aBlock, fxpBlockProperties const* aIntermediateBlock)
        : fBlock(aBlock), fOtherBlock(aIntermediateBlock == aBlock ? nullptr : aIntermediateBlock)
    {
    }
    bool operator()(tssvDiagnosticImpl* aDiagnostic)
    {
        fDiagnostic = aDiagnostic;
        return aDiagnostic == nullptr && !isHeld();
    }
    bool isHeld() const { return holdsError(fBlock) || holdsError(fOtherBlock); }
    tssvDiagnosticImpl* diagnostic() const { return fDiagnostic; }

private:
    fxpBlockProperties const *fBlock, *fOtherBlock;
    tssvDiagnosticImpl* fDiagnostic = nullptr;
};

} // namespace lookup
