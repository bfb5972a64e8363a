#pragma once

#include "client/clientQueries.h"
#include "fx1/fxp_util/loops/fastRoads.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <vector>

/// The parts that all array operations share. An operation checks its arguments, prepares its plans once, and then for
/// each element computes, stops if the client asks for it, logs and writes.
///
/// An input of one element is used for every output element, and an empty input reads as a stored 0. Even if the client
/// ignores a failed check, nothing outside the arrays is read or written.

struct ArrayCheck {
    bool hasFailed;
    char const* message; ///< what follows the operation's name in the message's ID
};

/// Reports the failed checks in order, until the client stops the operation. The caller may continue if this returns
/// null and the block holds no error.
tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, char const* aOperation,
                                       std::initializer_list<ArrayCheck> aChecks);

/// Reports a failed check and throws the diagnostic if the client returns one. The hold-error flag is not tested.
void throwFailedCheck(fxpBlockProperties* aBlock, char const* aMessageId, bool aHasFailed);

/// Returns whether an input has several elements, but not as many as the output.
inline bool differsInSize(fxpArrayProp_tag const& aIn, std::uint64_t aOutCount)
{
    return aIn.numElements >= 2 && aIn.numElements != aOutCount;
}

// The checks that many operations share.

inline ArrayCheck checkRoomForImaginary(fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return {aOut.isComplex == 0 && aIn.isComplex != 0, "_outputbecomplexifinputcomplex"};
}
inline ArrayCheck checkSameSize(fxpArrayProp_tag const& aOut, fxpArrayProp_tag const& aIn)
{
    return {differsInSize(aIn, aOut.numElements), "_nonscalarinputbethesamesizeasoutput"};
}

/// Returns the address of an input element; its imaginary part follows the real part.
inline char const* elementAddress(void const* aData, fxpArrayProp_tag const& aArray, std::uint64_t aIndex)
{
    if (aArray.isDiscontiguous != 0) return static_cast<char const* const*>(aData)[aIndex];
    return static_cast<char const*>(aData) + aIndex * bytesPerElement(aArray);
}

/// Returns the address of an output element. Outputs are always contiguous.
inline char* outputAddress(void* aData, fxpArrayProp_tag const& aArray, std::uint64_t aIndex)
{
    return static_cast<char*>(aData) + aIndex * bytesPerElement(aArray);
}

/// The imaginary part of a real element is 0.
inline fxpScalarOversizedComplex_tag readElement(char const* aElement, fxpArrayProp_tag const& aArray)
{
    fxpScalarOversizedComplex_tag value = {};
    fhpReformatThin2Fat(&value.fReal, aArray.dataType, aElement);
    if (aArray.isComplex != 0) fhpReformatThin2Fat(&value.fImag, aArray.dataType, aElement + aArray.elementSize);
    return value;
}
inline void writeElement(char* aElement, fxpArrayProp_tag const& aArray, fxpScalarOversizedComplex_tag const& aValue)
{
    fhpReformatFat2Thin(aElement, &aValue.fReal, aArray.dataType);
    if (aArray.isComplex != 0) fhpReformatFat2Thin(aElement + aArray.elementSize, &aValue.fImag, aArray.dataType);
}

/// The element road: calls `aElement(index)` for each index in order, until it returns a diagnostic or the block holds
/// an error.
template <class Element>
tssvDiagnosticImpl* forEachElement(fxpBlockProperties* aBlock, std::uint64_t aCount, Element const& aElement)
{
    for (std::uint64_t index = 0; index < aCount; ++index) {
        tssvDiagnosticImpl* const diagnostic = aElement(index);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}

/// Chains the steps of a computation. Each call takes the diagnostic of one step and returns whether the operation may
/// continue; if so, it logs the step's result, where one is given.
///
///     return step(product.apply(p, a, b), p) && step(sum.add(total, p), total);
class LoggedSteps {
public:
    /// If `aValues` is not null, results are appended to it instead of being logged.
    LoggedSteps(fxpBlockProperties* aBlock, fxpDataTypeProp const& aLoggingType, std::vector<double>* aValues = nullptr)
        : fBlock(aBlock), fLoggingType(aLoggingType), fLogs(logsValues(aBlock)), fValues(aValues)
    {
    }
    bool operator()(tssvDiagnosticImpl* aDiagnostic)
    {
        fDiagnostic = aDiagnostic;
        return aDiagnostic == nullptr && !holdsError(fBlock);
    }
    bool operator()(tssvDiagnosticImpl* aDiagnostic, fxpScalarOversized& aValue)
    {
        if (!(*this)(aDiagnostic)) return false;
        if (fLogs) addToInstrumentationVector(fBlock, &fLoggingType, &aValue, true, fValues);
        return true;
    }
    /// Quantizes and logs the imaginary part 0 that a real result gets in a complex output.
    bool quantizeZero(fxpScalarOversized& aZero, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices);
    bool logs() const { return fLogs; }
    /// Returns the diagnostic of the last step; it is null if that step succeeded or the client holds an error.
    tssvDiagnosticImpl* diagnostic() const { return fDiagnostic; }

private:
    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const& fLoggingType;
    const bool fLogs;
    std::vector<double>* const fValues;
    tssvDiagnosticImpl* fDiagnostic = nullptr;
};

/// Reads an input from front to back. Past the end it keeps the last element.
class ElementReader {
public:
    ElementReader(void const* aData, fxpArrayProp_tag const& aArray) : fData(aData), fArray(aArray) {}

    /// Reads the next element, or returns false if there is none.
    bool next()
    {
        if (fNext == fArray.numElements) return false;
        fElement = elementAddress(fData, fArray, fNext++);
        fhpReformatThin2Fat(&real, fArray.dataType, fElement);
        if (fArray.isComplex != 0) fhpReformatThin2Fat(&imaginary, fArray.dataType, fElement + fArray.elementSize);
        return true;
    }
    /// Reads element `aIndex`, which must be higher than any index before; past the end it reads the last element.
    /// Returns false if that one had been read already.
    bool moveTo(std::uint64_t aIndex)
    {
        if (fNext < fArray.numElements) fNext = std::min(aIndex, fArray.numElements - 1);
        return next();
    }
    fxpScalarOversizedComplex_tag value() const { return {real, imaginary}; }
    /// Returns the address of the current element, or null if none has been read.
    char const* element() const { return fElement; }

    fxpScalarOversized real = {}, imaginary = {};

private:
    void const* const fData;
    fxpArrayProp_tag const& fArray;
    std::uint64_t fNext = 0;
    char const* fElement = nullptr;
};
