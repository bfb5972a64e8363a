#pragma once

#include "mpr/exact/element.h"
#include "ownNames.h"
#include "type_basic/container.h"

#include <boost/container/small_vector.hpp>

#include <algorithm>
#include <cstdint>

/// Helpers for stored integers that the fixed-point and the floating body share.

/// A buffer for one element of a fixed-point type. It keeps a reference to the type.
class TemporaryElement {
public:
    explicit TemporaryElement(fxpDataTypeProp const& aType) : fType(aType), fChunks(chunkCount(aType)) {}

    void* data() { return fChunks.data(); }
    Integer storedInteger() const { return mpr::storedInteger({fChunks.data(), fType}); }

private:
    fxpDataTypeProp const& fType;
    boost::container::small_vector<std::uint64_t, 4> fChunks;
};

/// Limits a shift count to the word length: a longer shift gives the same result, but could need a huge integer.
inline std::int64_t clampedShift(std::int64_t aCount, fxpDataTypeProp const& aType)
{
    return std::min<std::int64_t>(aCount, aType.wordLength);
}

/// Shifts the bits of the word as an unsigned pattern. The result must still be wrapped into the type.
inline Integer shiftRightLogical(Integer const& aStored, fxpDataTypeProp const& aType, unsigned int aCount)
{
    const Integer pattern = aStored < 0 ? aStored + (Integer(1) << aType.wordLength) : aStored;
    return pattern >> clampedShift(aCount, aType);
}
