#pragma once

#include "client/instrumentation.h"
#include "type_basic/dataTypeFunctions.h"
#include "type_basic/fxpArrayProp.h"
#include "type_basic/thinValue.h"

#include <cstdint>
#include <cstring>
#include <initializer_list>

/// What all operations on arrays have in common. They check their arguments, decide once what is to be done, and then
/// go from element to element: compute, stop if the client wants it, log, write.
///
/// An input of one element serves every output element, and an empty one counts as a zero. Whatever a client answers to
/// a failed check, nothing is read or written outside the arrays.

struct ArrayCheck {
    bool hasFailed;
    char const* messageId;
};

/// Reports the failed checks until one of them stops the operation: it goes on when nothing comes back and the block
/// holds no error.
tssvDiagnosticImpl* reportFailedChecks(fxpBlockProperties* aBlock, std::initializer_list<ArrayCheck> aChecks);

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

/// Reads an input once, from its first element to its last one, which stays.
class ElementReader {
public:
    ElementReader(void const* aData, fxpArrayProp_tag const& aArray) : fData(aData), fArray(aArray) {}

    void next()
    {
        if (fNext == fArray.numElements) return;
        fElement = elementAddress(fData, fArray, fNext++);
        fhpReformatThin2Fat(&real, fArray.dataType, fElement);
        if (fArray.isComplex != 0) fhpReformatThin2Fat(&imaginary, fArray.dataType, fElement + fArray.elementSize);
    }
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
