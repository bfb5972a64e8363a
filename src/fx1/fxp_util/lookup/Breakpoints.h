#pragma once

#include "ownNames.h"

#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <cstdint>

namespace lookup {

/// The breakpoints of one dimension in any type: a vector, or a first point and a spacing. Inputs of one type are
/// compared with them.
class Breakpoints {
public:
    /// The elements are `aStride` bytes apart. They are read with `aReadType` and then count as values of `aType`.
    Breakpoints(void const* aData, std::uint64_t aStride, std::uint64_t aLast, fxpDataTypeProp const& aReadType,
                fxpDataTypeProp const& aType, fxpDataTypeProp const& aInType);

    /// Declares the breakpoints evenly spaced. With a thin spacing, the data are only the first point; without one,
    /// the spacing is that of the first two elements.
    void setSpacing(void const* aSpacing);

    /// A breakpoint, of `type()`.
    fxpScalarOversized operator[](std::uint64_t aIndex) const { return fHasVector ? read(aIndex) : evenPoint(aIndex); }
    fxpDataTypeProp const& type() const { return fHasVector ? fType : evenPointType; }
    double real(std::uint64_t aIndex) const;

    /// Compares an input with a breakpoint: 1, 0 or -1, or 2 if either is NaN.
    int compare(fxpScalarOversized const& aInput, std::uint64_t aIndex) const
    {
        return compare(aInput, (*this)[aIndex], type());
    }
    /// The same with a value of `aType` that was made from breakpoints.
    int compare(fxpScalarOversized const& aInput, fxpScalarOversized const& aPoint, fxpDataTypeProp const& aType) const;
    /// Compares an input with the middle between two values of `aType`. At least one of the two types is fixed point.
    int compareWithMiddle(fxpScalarOversized const& aInput, fxpScalarOversized const& aLow,
                          fxpScalarOversized const& aHigh, fxpDataTypeProp aType) const;

    /// Whether a cast between the two types rounds a slope or a bias that the other lacks. Then comparisons decide.
    bool castsRoundScaling() const { return differFromInput || mixesFloating; }
    /// Whether a search needs the cast of an input into the breakpoints' type, with floor and saturation: the input
    /// lies below a point of their grid exactly when its floor does. Between other types a cast would round to the
    /// nearest value, or round the scaling, and the search takes the input's `keyOf` instead.
    bool needsCast() const { return !fHasInputType && !castsRoundScaling() && !isTrueFloat(fType); }
    fxpScalarOversized keyOf(fxpScalarOversized const& aInput) const { return fIsOwnKey ? aInput : makeKey(aInput); }
    /// Compares the cast or the key of an input with an element of the vector.
    bool isBelow(fxpScalarOversized const& aKey, std::uint64_t aIndex) const;

    // These two need `setSpacing` first. In fixed point these values are exact: their types are as much longer as they
    // need to be.

    /// aIndex * spacing, of `offsetType`.
    fxpScalarOversized offset(std::uint64_t aIndex) const;
    /// first + aIndex * spacing, of `evenPointType`.
    fxpScalarOversized evenPoint(std::uint64_t aIndex) const;

    const std::uint64_t last;   ///< the index of the last breakpoint
    const bool differFromInput; ///< in slope adjustment or bias: the difference of two stored integers means nothing
    const bool mixesFloating;   ///< with a fixed-point type that has a slope adjustment or a bias
    fxpScalarOversized first = {}, spacing = {};
    fxpDataTypeProp spacingType = {}, offsetType = {}, evenPointType = {};

private:
    fxpScalarOversized read(std::uint64_t aIndex) const;
    fxpScalarOversized makeKey(fxpScalarOversized const& aInput) const;

    char const* const fData;
    const std::uint64_t fStride;
    fxpDataTypeProp const &fReadType, &fType, &fInType;
    const bool fHasInputType, fIsOwnKey; ///< the second: whether `keyOf` returns the input
    bool fHasVector = true;
};

/// Reads a thin value with one type, as a value of another that lies in the same container.
fxpScalarOversized readAs(void const* aThin, fxpDataTypeProp const& aReadType, fxpDataTypeProp const& aType);

} // namespace lookup
