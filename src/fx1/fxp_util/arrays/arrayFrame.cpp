#include "fx1/fxp_util/arrays/arrayFrame.h"

#include "client/clientQueries.h"
#include "ownNames.h"

#include <ktvarnex/client/reporting.h>
#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <functional>
#include <string>

tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, char const* aOperation,
                                       std::initializer_list<ArrayCheck> aChecks)
{
    for (auto const& [hasFailed, message] : aChecks) {
        if (!hasFailed) continue;
        tssvDiagnosticImpl* const diagnostic =
            FixPt_ReportDiagnosticError(aBlock, {kUtilComponent, std::string(aOperation) + message});
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}

bool canWriteBlocks(void const* aOut, fxpArrayProp_tag const& aOutArray, void const* aIn,
                    fxpArrayProp_tag const& aInArray)
{
    auto const *const out = static_cast<char const*>(aOut), *const in = static_cast<char const*>(aIn);
    const std::uint64_t outSize = aOutArray.elementSize * (aOutArray.isComplex != 0 ? 2 : 1);
    const std::uint64_t inSize = aInArray.elementSize * (aInArray.isComplex != 0 ? 2 : 1);
    const std::less_equal<> isBefore;
    return isBefore(out + aOutArray.numElements * outSize, in) || isBefore(in + aInArray.numElements * inSize, out) ||
           (in == out && outSize <= inSize);
}

bool LoggedSteps::quantizeZero(fxpScalarOversized& aZero, fxpDataTypeProp const& aType,
                               fxpOperationChoices const& aChoices)
{
    return (*this)(fhpConvertRwvDbl2Fat(fBlock, &aZero, &aType, 0.0, int(aChoices.rounding), int(aChoices.overflow)),
                   aZero);
}
