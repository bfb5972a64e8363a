/*
 * Reports failed argument checks of array operations, either by returning the client's diagnostic
 * or by throwing it, and quantizes the zero that fills an imaginary part.
 */
#include "fx1/fxp_util/arrays/arrayFrame.h"

#include "client/clientQueries.h"
#include "ownNames.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <string>

void throwFailedCheck(fxpBlockProperties* aBlock, char const* aMessageId, bool aHasFailed)
{
    if (aHasFailed) throwIfAny(FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, aMessageId}));
}

tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, char const* aOperation,
                                       std::initializer_list<ArrayCheck> aChecks)
{
    for (auto const& [hasFailed, message] : aChecks) {
        if (!hasFailed) continue;
        tssvDiagnosticImpl* const diagnostic =
            FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, std::string(aOperation) + message});
        // A held error can end the loop with a null diagnostic, so callers must test the block
        // too.
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}

bool LoggedSteps::quantizeZero(fxpScalarOversized& aZero, fxpDataTypeProp const& aType,
                               fxpOperationChoices const& aChoices)
{
    // The conversion runs first, as an argument, so `aZero` is filled before the call operator
    // tests the diagnostic and logs the value.
    return (*this)(fhpConvertRwvDbl2Fat(fBlock, &aZero, &aType, 0.0, int(aChoices.rounding), int(aChoices.overflow)),
                   aZero);
}
