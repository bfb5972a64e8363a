#pragma once

#include "fx1/fxp_util/scalar/fixedCast.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstdint>

namespace lookup {

/// Whether two fixed-point types differ in slope adjustment or bias. A cast between them rounds these constants, so it
/// can move an input that lies on a breakpoint, and the difference of their stored integers means nothing.
inline bool differInScaling(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond)
{
    return hasExactValues(aFirst) && hasExactValues(aSecond) && !sameSlopeAndBias(aFirst, aSecond);
}

/// The breakpoints of one dimension in any type: a vector, or a first point and a spacing.
class Breakpoints {
public:
    /// The elements are `aStride` bytes apart. They are read with `aReadType` and then count as values of `aType`.
    Breakpoints(void const* aData, std::uint64_t aStride, std::uint64_t aLast, fxpDataTypeProp const& aReadType,
                fxpDataTypeProp const& aType);

    /// Declares the breakpoints evenly spaced. With a thin spacing, the data are only the first point; without one,
    /// the spacing is that of the first two elements.
    void setSpacing(void const* aSpacing);

    /// A breakpoint, of `type()`.
    fxpScalarOversized operator[](std::uint64_t aIndex) const { return fHasVector ? read(aIndex) : evenPoint(aIndex); }
    fxpDataTypeProp const& type() const { return fHasVector ? fType : evenPointType; }
    double real(std::uint64_t aIndex) const;

    /// Whether an input is compared with these breakpoints as it is. Any other one is cast into their type once, with
    /// floor and saturation: it lies below a point of their grid exactly when its floor does.
    bool comparesUncast(fxpDataTypeProp const& aInType) const
    {
        return sameType(aInType, fType) || (isDoubleMode(aInType) && isSingleMode(fType));
    }
    /// Compares an input that needs no cast, or has had it, with an element of the vector.
    bool isBelow(fxpScalarOversized const& aKey, std::uint64_t aIndex) const;
    /// The same cast for an input whose type differs in scaling. It is exact, where an ordinary cast rounds its
    /// constants.
    fxpScalarOversized floorOf(fxpScalarOversized const& aInput, fxpDataTypeProp const& aInType) const;

    // These two need `setSpacing` first. In fixed point these values are exact: their types are as much longer as they
    // need to be.

    /// aIndex * spacing, of `offsetType`.
    fxpScalarOversized offset(std::uint64_t aIndex) const;
    /// first + aIndex * spacing, of `evenPointType`.
    fxpScalarOversized evenPoint(std::uint64_t aIndex) const;

    const std::uint64_t last; ///< the index of the last breakpoint
    fxpScalarOversized first = {}, spacing = {};
    fxpDataTypeProp spacingType = {}, offsetType = {}, evenPointType = {};

private:
    fxpScalarOversized read(std::uint64_t aIndex) const;

    char const* const fData;
    const std::uint64_t fStride;
    fxpDataTypeProp const &fReadType, &fType;
    bool fHasVector = true;
};

/// Reads a thin value with one type, as a value of another that lies in the same container.
fxpScalarOversized readAs(void const* aThin, fxpDataTypeProp const& aReadType, fxpDataTypeProp const& aType);

} // namespace lookup
