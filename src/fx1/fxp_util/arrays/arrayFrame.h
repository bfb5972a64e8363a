#pragma once

#include "client/clientQueries.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <vector>

/// What all operations on arrays have in common. They check their arguments, decide once what is to be done, and then
/// go from element to element: compute, stop if the client wants it, log, write.
///
/// An input of one element serves every output element, and an empty one counts as a zero. Whatever a client answers to
/// a failed check, nothing is read or written outside the arrays.

struct ArrayCheck {
    bool hasFailed;
    char const* message; ///< what follows the operation's name in the message's ID
};

/// Reports the failed checks until one of them stops the operation: it goes on when nothing comes back and the block
/// holds no error.
tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, char const* aOperation,
                                       std::initializer_list<ArrayCheck> aChecks);

/// The check of an operation that returns nothing: a diagnostic that comes back is thrown. A held error doesn't stop
/// the next check.
void throwFailedCheck(fxpBlockProperties* aBlock, char const* aMessageId, bool aHasFailed);

/// Whether an input of several elements doesn't match the output.
inline bool differsInSize(fxpArrayProp_tag const& aIn, std::uint64_t aOutCount)
{
    return aIn.numElements >= 2 && aIn.numElements != aOutCount;
}

/// Where an element lies; its imaginary part follows it.
inline char const* elementAddress(void const* aData, fxpArrayProp_tag const& aArray, std::uint64_t aIndex)
{
    if (aArray.isDiscontiguous != 0) return static_cast<char const* const*>(aData)[aIndex];
    return static_cast<char const*>(aData) + aIndex * aArray.elementSize * (aArray.isComplex != 0 ? 2 : 1);
}

/// The same in an output, which always lies in one piece.
inline char* outputAddress(void* aData, fxpArrayProp_tag const& aArray, std::uint64_t aIndex)
{
    return static_cast<char*>(aData) + aIndex * aArray.elementSize * (aArray.isComplex != 0 ? 2 : 1);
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

/// Runs the steps of a computation one after the other. Each tells whether the next one may follow; a value that came
/// out is logged then.
///
///     return step(product.apply(p, a, b), p) && step(sum.add(total, p), total);
class LoggedSteps {
public:
    /// With a vector, values are collected there instead.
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
    /// The imaginary part of a complex output that has none.
    bool quantizeZero(fxpScalarOversized& aZero, fxpDataTypeProp const& aType, fxpOperationChoices const& aChoices);
    bool logs() const { return fLogs; }
    /// Of the step that stopped; null when the client holds an error.
    tssvDiagnosticImpl* diagnostic() const { return fDiagnostic; }

private:
    fxpBlockProperties* const fBlock;
    fxpDataTypeProp const& fLoggingType;
    const bool fLogs;
    std::vector<double>* const fValues;
    tssvDiagnosticImpl* fDiagnostic = nullptr;
};

/// Reads an input once, from its first element to its last one, which stays.
class ElementReader {
public:
    ElementReader(void const* aData, fxpArrayProp_tag const& aArray) : fData(aData), fArray(aArray) {}

    /// False behind the last element.
    bool next()
    {
        if (fNext == fArray.numElements) return false;
        fElement = elementAddress(fData, fArray, fNext++);
        fhpReformatThin2Fat(&real, fArray.dataType, fElement);
        if (fArray.isComplex != 0) fhpReformatThin2Fat(&imaginary, fArray.dataType, fElement + fArray.elementSize);
        return true;
    }
    /// Reads the element of an index that is higher than any before it, and returns false if there is none.
    bool moveTo(std::uint64_t aIndex)
    {
        if (fNext < fArray.numElements) fNext = std::min(aIndex, fArray.numElements - 1);
        return next();
    }
    fxpScalarOversizedComplex_tag value() const { return {real, imaginary}; }
    /// Null while nothing has been read.
    char const* element() const { return fElement; }

    fxpScalarOversized real = {}, imaginary = {};

private:
    void const* const fData;
    fxpArrayProp_tag const& fArray;
    std::uint64_t fNext = 0;
    char const* fElement = nullptr;
};

/// Writes an output, which always lies in one piece.
class ElementWriter {
public:
    ElementWriter(fxpBlockProperties* aBlock, void* aData, fxpArrayProp_tag const& aArray)
        : fBlock(logsValues(aBlock) ? aBlock : nullptr), fArray(aArray), fElement(static_cast<char*>(aData))
    {
    }
    void log(fxpScalarOversized aValue) const
    {
        if (fBlock != nullptr) fxpLogUpdateMinMax(fBlock, &aValue, fArray.loggingDataType);
    }
    void write(fxpScalarOversized const& aValue)
    {
        fhpReformatFat2Thin(fElement, &aValue, fArray.dataType);
        fElement += fArray.elementSize;
    }
    /// Bits above the word included.
    void copy(char const* aElement)
    {
        std::memmove(fElement, aElement, fxpDataTypeProp_GetSize(fArray.dataType));
        fElement += fArray.elementSize;
    }

private:
    fxpBlockProperties* const fBlock; ///< null when nothing is logged
    fxpArrayProp_tag const& fArray;
    char* fElement;
};
