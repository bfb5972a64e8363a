/*
 * Reports the failed checks of an array operation in list order and stops at the first diagnostic
 * or held error, which may come with null.
 */
#include "fx1/fxp_util/arrayFrame.h"

#include "client/reporting.h"

tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, std::initializer_list<ArrayCheck> aChecks)
{
    for (auto const& [hasFailed, messageId] : aChecks) {
        if (!hasFailed) continue;
        tssvDiagnosticImpl* const diagnostic =
            FixPt_ReportDiagnosticError(aBlock, {"TessarilFixedPoint:util", messageId});
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}
