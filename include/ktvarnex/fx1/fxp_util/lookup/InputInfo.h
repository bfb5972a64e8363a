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

    /// The first element of an input.
    virtual void const* getDataPointer(int aKind, unsigned int aDimension) = 0;
    /// The bytes from one element to the next; 0 when one value serves all output elements.
    virtual unsigned int getDataIncrement(int aKind, unsigned int aDimension) = 0;
    virtual int getRangeCheck(int aKind, unsigned int aDimension) = 0;
    virtual unsigned int getNumInterpDims() = 0;
    virtual unsigned int getNumIndexOnlyDims() = 0;
    /// Room for one fat value for each interpolated dimension: for `kIndex`, and for `kFraction`. The latter may be
    /// null when the method doesn't interpolate. There are no fraction inputs then, and their range tests get null.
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

    /// The block that hears of events and logs the output. It may be null.
    virtual fxpBlockProperties* getProperties() = 0;
    virtual fxpOperationChoices const* getOperationChoices() = 0;

    // A null descriptor stands for that of the output.

    /// Table values are cast into its logging type, and subtracted in its stored type.
    virtual fxpArrayProp_tag const* getArrayPropDifference() { return nullptr; }
    /// Its logging type is that of every level's result, its stored type that of fraction times difference.
    virtual fxpArrayProp_tag const* getArrayPropIntermediate() { return nullptr; }
    /// The block that hears of the events of intermediate results, and logs them. It may be null.
    virtual fxpBlockProperties* getIntermediateProperties() { return getProperties(); }
    virtual HowLinInterp getLinterpMethod() { return ktvarnex::kUnsignedDifference; }
    /// The difference and the method of the levels above the first, which subtract intermediate results.
    virtual fxpArrayProp_tag const* getArrayPropInterDiff() { return nullptr; }
    virtual HowLinInterp getInterLinterpMethod() { return ktvarnex::kUnsignedDifference; }
};
