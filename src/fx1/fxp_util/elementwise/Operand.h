#pragma once

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/elementwise/RunCast.h"
#include "fx1/fxp_util/loops/CastRoads.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "ownNames.h"

#include <cstddef>
#include <cstdint>
#include <optional>

/// How many elements are cast, or otherwise held in a buffer, at a time. A power of two.
constexpr std::size_t kRunLength = 512;
/// Holds `kRunLength` real elements of any plain type.
using RunBuffer = char[kRunLength * sizeof(fxpScalarOversized)];

/// Casts one value, and plans the cast if it is the first. Returns the diagnostic of either.
tssvDiagnosticImpl* castValue(CastRoads& aCast, fxpScalarOversized& aOut, fxpScalarOversized const& aIn);

/// An input of an element-wise operation, in the type in which the operation computes. It is read either one element
/// at a time, as fat values, or in runs of containers for a plain loop. The arguments must outlive it.
class Operand {
public:
    /// An input that is cast into `aType`.
    Operand(fxpBlockProperties* aBlock, void const* aData, fxpArrayProp_tag const& aArray, fxpDataTypeProp const& aType,
            fxpOperationChoices const& aChoices)
        : Operand(aData, aArray)
    {
        fType = &aType;
        if (!sameType(aType, *aArray.dataType)) fCast.emplace(aBlock, aType, *aArray.dataType, aChoices);
    }
    /// An input that keeps its own type.
    Operand(void const* aData, fxpArrayProp_tag const& aArray) : fData(aData), fArray(aArray), fType(aArray.dataType) {}

    fxpDataTypeProp const& type() const { return *fType; }
    std::uint64_t count() const { return fArray.numElements; }
    bool isComplex() const { return fArray.isComplex != 0; }

    // The element road reads one element at a time.

    /// Returns false past the last element; `real` and `imaginary` then keep their values.
    bool has(std::uint64_t aIndex) const { return aIndex < fArray.numElements; }
    /// Each reads a part of an element that the input has, and casts it.
    tssvDiagnosticImpl* readReal(std::uint64_t aIndex) { return read(real, elementAddress(fData, fArray, aIndex)); }
    tssvDiagnosticImpl* readImaginary(std::uint64_t aIndex)
    {
        return read(imaginary, elementAddress(fData, fArray, aIndex) + fArray.elementSize);
    }
    /// Reads a real part as a stored integer of the operation's type, which must be fixed point, but doesn't limit it
    /// to the range of that type.
    tssvDiagnosticImpl* readUnlimited(Integer& aOut, std::uint64_t aIndex);
    /// Casts a value of the input's own type in place.
    tssvDiagnosticImpl* cast(fxpScalarOversized& aValue) { return fCast ? castValue(*fCast, aValue, aValue) : nullptr; }

    fxpScalarOversized real = {}, imaginary = {};

    // The plain loops read runs of neighbouring elements.

    /// Whether the input can be read in runs while the output is written. The operation's type must be plain.
    bool prepareRuns(ArrayView aOut)
    {
        fIsRepeated = fArray.numElements != aOut.array.numElements;
        return suitsFastRoad(aOut, {{fData, fArray}}) && !(fIsRepeated && isComplex()) &&
               (!fCast || fIsRepeated || fRunCast.prepare(*fCast, *fType, *fArray.dataType, count()));
    }
    /// The same for an operation that writes nothing before it has read all.
    bool prepareRuns() { return prepareRuns({fData, fArray}); }
    /// Whether a single element serves a longer output. Its runs repeat `real`, which must have been read.
    bool isRepeated() const { return fIsRepeated; }

    /// Points `run()` at the element `aIndex`, which must not decrease from call to call. Returns how many elements can
    /// be read there, at most `aCount`: none if the cast of the first one has something to report.
    std::size_t openRun(std::uint64_t aIndex, std::size_t aCount)
    {
        if (fCast || fIsRepeated) return openBuffer(aIndex, aCount);
        fRun = elementAddress(fData, fArray, aIndex);
        return aCount;
    }
    char const* run() const { return fRun; }

private:
    tssvDiagnosticImpl* read(fxpScalarOversized& aValue, char const* aThin)
    {
        fhpReformatThin2Fat(&aValue, fArray.dataType, aThin);
        return cast(aValue);
    }

    std::size_t openBuffer(std::uint64_t aIndex, std::size_t aCount);

    void const* const fData;
    fxpArrayProp_tag const& fArray;
    fxpDataTypeProp const* fType;
    std::optional<CastRoads> fCast; ///< empty for equal types
    RunCast fRunCast;
    bool fIsRepeated = false;
    char const* fRun = nullptr;
    std::uint64_t fBufferStart = 0, fBufferEnd = 0; ///< the indices in the buffer; of a repeated element, its copies
    alignas(16) RunBuffer fBuffer;
};
