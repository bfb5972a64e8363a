/*
 * Reads input elements in the type of the operation, either singly through a cast plan or as runs
 * in a buffer that outlasts the call which filled it.
 */
#include "fx1/fxp_util/elementwise/Operand.h"

#include "fx1/fxp_util/scalar/fixedCast.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <cstring>

tssvDiagnosticImpl* castValue(CastRoads& aCast, fxpScalarOversized& aOut, fxpScalarOversized const& aIn)
{
    CastPlan const* const plan = aCast.plan();
    return plan != nullptr ? plan->apply(aOut, aIn) : aCast.diagnostic();
}

tssvDiagnosticImpl* Operand::readUnlimited(Integer& aOut, std::uint64_t aIndex)
{
    // Only a scratch value here: afterwards `real` holds the element in the input's own type, not
    // in the operation's.
    fhpReformatThin2Fat(&real, fArray.dataType, elementAddress(fData, fArray, aIndex));
    if (!fCast) {
        aOut = storedInteger(real, *fType);
        return nullptr;
    }
    CastPlan const* const plan = fCast->plan();
    return plan != nullptr ? plan->applyUnlimited(aOut, real) : fCast->diagnostic();
}

std::size_t Operand::openBuffer(std::uint64_t aIndex, std::size_t aCount)
{
    const std::size_t parts = isComplex() ? 2 : 1, size = fxpDataTypeProp_GetSize(fType) * parts;
    const std::size_t most = std::min(aCount, kRunLength / parts);
    if (fIsRepeated) {
        if (fBufferEnd == 0) {
            fhpReformatFat2Thin(fBuffer, &real, fType);
            fBufferEnd = 1;
        }
        // Doubles the copies until they suffice. A request for 300 ends with 512, which still fits
        // since kRunLength is a power of two.
        for (; fBufferEnd < most; fBufferEnd *= 2) std::memcpy(fBuffer + fBufferEnd * size, fBuffer, fBufferEnd * size);
        fRun = fBuffer;
        return most;
    }
    // The last run may have been cut short by another input or an overflow. Its remaining elements are still in the
    // buffer.
    if (aIndex >= fBufferEnd) {
        char const* const elements = elementAddress(fData, fArray, aIndex);
        fBufferStart = aIndex;
        // The cast counts values, not elements. Seven values of a complex input make three whole
        // elements, and zero leaves the buffer empty.
        fBufferEnd = aIndex + fRunCast.castLeading(fBuffer, elements, most * parts) / parts;
    }
    fRun = fBuffer + (aIndex - fBufferStart) * size;
    return std::min<std::uint64_t>(aCount, fBufferEnd - aIndex);
}
