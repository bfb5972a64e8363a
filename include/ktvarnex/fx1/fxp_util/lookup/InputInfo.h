#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/lookup/interpolationTypes.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>
#include <ktvarnex/type_basic/modes.h>

/// What a block implements to hand its inputs, their limits and its choice of types to `fxpKFInterpND`.
///
/// An input is named by its kind and its dimension. The interpolated dimensions count from 0, and the index-only ones
/// follow them. Pointers, increments, range modes and types are asked for once a call, the range tests for each
/// element.
class KTVARNEX_API InputInfo {
public:
    // The kinds of inputs.
    static constexpr int kIndex = 0;     ///< of an interpolated dimension
    static constexpr int kFraction = 1;  ///< of an interpolated dimension
    static constexpr int kIndexOnly = 2; ///< the index of a dimension that selects a slice of the table

    // Which limits an input is tested against.
    static constexpr int kTestBoth = 0, kTestAbove = 1, kTestBelow = 2, kTestNone = 3;

    virtual ~InputInfo() = default;

    /// Returns the address of the first element of an input.
    virtual void const* getDataPointer(int aKind, unsigned int aDimension) = 0;
    /// Returns the distance in bytes from one element to the next, or 0 when one value serves all output elements.
    virtual unsigned int getDataIncrement(int aKind, unsigned int aDimension) = 0;
    /// Returns one of the four `kTest` constants.
    virtual int getRangeCheck(int aKind, unsigned int aDimension) = 0;
    virtual unsigned int getNumInterpDims() = 0;
    virtual unsigned int getNumIndexOnlyDims() = 0;
    /// Returns a work buffer with one fat value for each interpolated dimension. There is one buffer for `kIndex` and
    /// one for `kFraction`. The latter may be null when the method doesn't interpolate. There are no fraction inputs
    /// then, and their range tests get null.
    virtual fxpScalarOversized* getWorkValues(int aKind) = 0;

    // Values and limits are thin values of the input's type.
    virtual bool isBelowMinimum(void const* aValue, int aKind, unsigned int aDimension) = 0;
    virtual bool isAboveMaximum(void const* aValue, int aKind, unsigned int aDimension) = 0;
    /// Whether a fraction in the last interval stands for the interval's upper end. The flag is false for the method
    /// "below" and true for "above".
    virtual bool isAtMaximum(void const* aValue, int aKind, unsigned int aDimension, bool aIsForAbove) = 0;
    virtual void const* getMaximum(int aKind, unsigned int aDimension) = 0;
    virtual void const* getMinimum(int aKind, unsigned int aDimension) = 0;
    virtual fxpDataTypeProp const* getDataType(int aKind, unsigned int aDimension) = 0;

    /// Returns the block that receives overflow reports and logs the output. It may be null.
    virtual fxpBlockProperties* getProperties() = 0;
    virtual fxpOperationChoices const* getOperationChoices() = 0;

    // The remaining functions describe the intermediate results. A null descriptor stands for the output's descriptor.

    /// Table values are cast into this descriptor's logging type, and subtracted in its stored type. Without a
    /// descriptor the difference is rounded like the output, but has no limits.
    virtual fxpArrayProp_tag const* getArrayPropDifference() { return nullptr; }
    /// Each level's result has this descriptor's logging type. The product of fraction and difference has its stored
    /// type.
    virtual fxpArrayProp_tag const* getArrayPropIntermediate() { return nullptr; }
    /// Returns the block that receives the overflow reports of intermediate results, and logs these results. It may be
    /// null.
    virtual fxpBlockProperties* getIntermediateProperties() { return getProperties(); }
    /// Returns how the first level subtracts table values, as `fxpMakeDifferenceType` has chosen.
    virtual HowLinInterp getLinterpMethod() { return ktvarnex::kUnsignedDifference; }
    /// The difference and the method of the levels above the first, which subtract intermediate results.
    virtual fxpArrayProp_tag const* getArrayPropInterDiff() { return nullptr; }
    virtual HowLinInterp getInterLinterpMethod() { return ktvarnex::kUnsignedDifference; }
};
