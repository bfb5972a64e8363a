#pragma once

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <atomic>
#include <cstddef>
#include <initializer_list>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

/// A read-only vector of data types or signs, for operations with any number of inputs.

namespace VARNEX {

/// The storage that a vector shares with its copies.
template <class T> struct FxpVectorData {
    FxpVectorData(std::size_t aCount, T const& aElement)
        : fOwned(1, aElement), fFirst(fOwned.data()), fCount(aCount), fStep(0), fAllSame(1)
    {
    }
    FxpVectorData(std::size_t aCount, T const* aElements) : fFirst(aElements), fCount(aCount), fStep(1) {}
    explicit FxpVectorData(std::vector<T> aElements)
        : fOwned(std::move(aElements)), fFirst(fOwned.data()), fCount(fOwned.size()), fStep(1)
    {
    }

    T const& at(std::size_t aIndex) const { return fFirst[aIndex * fStep]; }

    const std::vector<T> fOwned;
    T const* const fFirst;
    const std::size_t fCount;
    const std::size_t fStep;                ///< 0 when one element is repeated
    mutable std::atomic<int> fAllSame = -1; ///< caches `areAllElementsSame`; -1 until it is asked
};

template <class T> class FxpVectorIterator {
public:
    FxpVectorIterator(FxpVectorData<T> const& aData, std::size_t aIndex) : fData(&aData), fIndex(aIndex) {}

    T const& operator*() const { return fData->at(fIndex); }
    FxpVectorIterator& operator++()
    {
        ++fIndex;
        return *this;
    }
    bool operator==(FxpVectorIterator const& aOther) const { return fIndex == aOther.fIndex; }

private:
    FxpVectorData<T> const* fData;
    std::size_t fIndex;
};

/// Holds one data type or one sign for each input of an operation. The elements are immutable, and copies of the vector
/// share them. Threads may share a vector.
template <class T> class FxpVector {
public:
    /// Repeats one element `aCount` times.
    FxpVector(std::size_t aCount, T const& aElement) : fData(std::make_shared<FxpVectorData<T>>(aCount, aElement)) {}

    /// Borrows the elements: they must outlive the vector and its copies.
    FxpVector(std::size_t aCount, T const* aElements) : fData(std::make_shared<FxpVectorData<T>>(aCount, aElements)) {}

    FxpVector(std::vector<T> aElements) : fData(std::make_shared<FxpVectorData<T>>(std::move(aElements))) {}
    FxpVector(std::initializer_list<T> aElements) : FxpVector(std::vector<T>(aElements)) {}

    std::size_t size() const { return fData->fCount; }
    FxpVectorIterator<T> begin() const { return {*fData, 0}; }
    FxpVectorIterator<T> end() const { return {*fData, size()}; }
    T const& operator[](std::size_t aIndex) const { return fData->at(aIndex); }

    /// Returns true for an empty vector too. A type with a NaN in its scaling differs even from itself, unless the
    /// vector was constructed from one repeated element.
    bool areAllElementsSame() const
    {
        int answer = fData->fAllSame;
        if (answer < 0) fData->fAllSame = answer = compareAll();
        return answer != 0;
    }

private:
    static bool same(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
    {
        return ktvarnex::sameType(aFirst, aSecond);
    }
    static bool same(fxpSign aFirst, fxpSign aSecond) { return aFirst == aSecond; }

    bool compareAll() const
    {
        for (T const& element : *this)
            if (!same(element, (*this)[0])) return false;
        return true;
    }

    std::shared_ptr<FxpVectorData<T> const> fData;
};

} // namespace VARNEX
