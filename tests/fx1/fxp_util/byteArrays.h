#pragma once

#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <random>
#include <vector>

/// Arrays whose parts (an element, or half a complex one) take one byte each.

using Bytes = std::vector<std::int8_t>;

/// Returns random parts from `aMin` to `aMax`, different ones at each call.
inline Bytes randomParts(std::size_t aCount, int aMin, int aMax)
{
    static std::minstd_rand random;
    Bytes parts(aCount);
    for (std::int8_t& part : parts) part = std::int8_t(std::uniform_int_distribution(aMin, aMax)(random));
    return parts;
}

/// An input in a buffer of exactly its size, so that the address sanitizer detects any access beside it.
class ByteInput {
public:
    ByteInput(fxpDataTypeProp const& aType, std::vector<std::uint64_t> const& aDimensions, Bytes const& aParts,
              bool aIsComplex = false, bool aIsScattered = false)
        : fDimensions(aDimensions), fParts(aParts)
    {
        fxpArrayProp_Set_Scalar(&array, aIsComplex, &aType, &aType);
        const std::size_t size = aIsComplex ? 2 : 1;
        array.numElements = aParts.size() / size;
        array.isDiscontiguous = aIsScattered;
        array.numDimensions = std::int32_t(aDimensions.size());
        array.dimensions = fDimensions.data();
        array.width = 1;
        for (const std::uint64_t length : aDimensions) array.width *= length;
        for (auto part = aParts.begin(); part != aParts.end(); part += std::ptrdiff_t(size))
            fElements.emplace_back(part, part + std::ptrdiff_t(size));
        for (Bytes const& element : fElements) fTable.push_back(element.data());
        fTable.shrink_to_fit();
    }
    ByteInput(ByteInput const&) = delete;

    void const* data() const
    {
        return array.isDiscontiguous != 0 ? static_cast<void const*>(fTable.data()) : fParts.data();
    }

    fxpArrayProp_tag array;

private:
    std::vector<std::uint64_t> fDimensions;
    Bytes fParts;
    std::vector<Bytes> fElements;
    std::vector<std::int8_t const*> fTable;
};

/// An output between guard bytes; `parts()` checks that they are unchanged.
class ByteOutput {
public:
    ByteOutput(fxpDataTypeProp const& aType, Bytes const& aParts, bool aIsComplex = false)
        : fMemory(aParts.size() + 2 * kBorder, kOther), fEnd(kBorder + std::ptrdiff_t(aParts.size()))
    {
        std::copy(aParts.begin(), aParts.end(), fMemory.begin() + kBorder);
        fxpArrayProp_Set_Scalar(&array, aIsComplex, &aType, &aType);
        array.numElements = array.width = aParts.size() / (aIsComplex ? 2 : 1);
    }
    void* data() { return fMemory.data() + kBorder; }
    Bytes parts() const
    {
        const auto begin = fMemory.begin() + kBorder, end = fMemory.begin() + fEnd;
        EXPECT_EQ(std::count(fMemory.begin(), begin, kOther) + std::count(end, fMemory.end(), kOther), 2 * kBorder)
            << "written beside the output";
        return {begin, end};
    }

    fxpArrayProp_tag array;

private:
    static constexpr std::ptrdiff_t kBorder = 8;
    static constexpr std::int8_t kOther = 99;
    Bytes fMemory;
    std::ptrdiff_t fEnd;
};
