/*
 * Raises catalog messages as exceptions, creates zero-filled results that take client and modes
 * from a model number, and picks the operand whose shape an element-wise result gets.
 */
#include "number/numberSteps.h"

#include <ktplatform/diagnostic.h>

namespace VARNEX::numberSteps {

void throwMessage(resource_core::BaseMsgID const& aMessage)
{
    tssvThrowIExceptionFromDiagnostic(tssvCreateDiagnosticFromMessageID(aMessage), nullptr);
    __builtin_unreachable(); // that call returns only for a null diagnostic
}

void throwMessage(char const* aId) { throwMessage(resource_core::BaseMsgID("Varnex:number", aId)); }

Number zeroScalar(Number const& aModel, fxpDataTypeProp const& aType, bool aIsComplex, unsigned long aNDims)
{
    // There are two extents here, so `aNDims` must not exceed 2.
    constexpr unsigned long kOnes[] = {1, 1};
    return Number(1, aNDims, kOnes, aType, aModel.getFxpClient(), aModel.getRoundMode(), aModel.getOverflowMode(),
                  aIsComplex);
}

Number zeroArray(Number const& aModel, Number const& aShape, fxpDataTypeProp const& aType, bool aIsComplex)
{
    return Number(aShape.getNumberOfElements(), aShape.getNDims(), aShape.getDims(), aType, aModel.getFxpClient(),
                  aModel.getRoundMode(), aModel.getOverflowMode(), aIsComplex);
}

Number const& pairedShape(Number const& aLeft, Number const& aRight)
{
    // A scalar on the left yields to any right operand, even an empty one. Otherwise the left
    // shape wins: 2x3 with a scalar gives 2x3, while 2x3 with 3x2 throws.
    if (aLeft.isScalar()) return aRight;
    if (!aRight.isScalar() && !aLeft.isSameSize(aRight)) throwMessage();
    return aLeft;
}

} // namespace VARNEX::numberSteps
