#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/lookup/lookupMethods.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// The first half of a table lookup: where each input lies among ascending breakpoints. `examples/thermistor.cpp` shows
/// both halves.

/// Writes, for each input u, the index i with bp[i] <= u < bp[i + 1] and the fraction (u - bp[i]) / (bp[i + 1] -
/// bp[i]). The interpolation methods "above" and "nearest" move the index instead, and give the fraction 0.
///
/// Below the first breakpoint the result is index 0 and fraction 0. At or beyond the last one it is `aLastIndex` and 0,
/// or with `aStaysBelowLast` the index before it and 1. Extrapolation replaces these fractions by that of the end
/// interval, but only when input, breakpoints and fraction are all floating. If a fraction inside the range overflows
/// its type, it saturates, whatever the overflow mode is.
///
/// Linear and binary search round the input down to fixed-point breakpoints first, so an input less than a step above
/// the last breakpoint isn't out of range to them. To the even search it is, and so it is between fixed-point types of
/// different slope adjustment or bias.
///
/// In floating point, the even search multiplies by the reciprocal of the spacing. Its rounding error can put an input
/// that lies on a breakpoint into the interval below: among 0, 49 and 98, the double 49 gets index 0 and fraction 1.
///
/// A type with a bias, of the input or the breakpoints, is reported to the client as an error. `fxpLook1DInterp` takes
/// such types.
///
/// The call ends with its shortest array: a single input is not repeated. Inputs and breakpoints are read with their
/// logging types, and nothing is logged. A diagnostic that the client returns is thrown; while the client holds an
/// error, nothing is written.
///
/// - `aFractionBlock` receives the overflow reports of fractions inside the range, and `aBlock` all other reports. Both
///   may be null.
/// - `aPrevious`, with `aStartsAtPrevious`, holds where each element's search starts and receives the new index. It has
///   the layout of a contiguous index array, and may be null.
/// - `aIsOutOfRange` is set by any input outside the breakpoints, also a NaN. The caller clears it.
/// - `aIsIndexOnly`: the fraction, its descriptor and its block are not used.
/// - `aIsInterleaved`: successive indices, and successive fractions, are `aStride` bytes apart.
/// - `aLastIndex` is the number of breakpoints minus 1. The count in their descriptor is not read.
/// - `aIsUnordered`, with a linear search that has no previous index, finds the first breakpoint that equals the input,
///   in any order. A miss gives `aLastIndex` + 1. This search clears `aIsOutOfRange`.
/// - `aSubtractionType` may be null when input and breakpoints have the same type.
/// - `aFirstPoint` and `aSpacing`, two values of the breakpoint type, replace the breakpoint vector unless
///   `aFirstPoint` is null. The search is then `kSearchEven`. A fixed-point spacing is read as unsigned.
KTVARNEX_API void fxpPreLookup(
    fxpBlockProperties* aBlock, fxpBlockProperties* aFractionBlock, void* aIndex, fxpArrayProp_tag const* aIndexArray,
    void* aPrevious, fxpArrayProp_tag const* aPreviousArray, void* aFraction, fxpArrayProp_tag const* aFractionArray,
    bool* aIsOutOfRange, void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
    fxpArrayProp_tag const* aBreakpointArray, fxpOperationChoices const* aChoices, LookupSearch aSearch,
    LookupIntrp aInterpolation, LookupExtrp aExtrapolation, bool aIsIndexOnly, bool aIsInterleaved,
    unsigned int aStride, bool aStartsAtPrevious, unsigned int aLastIndex, bool aStaysBelowLast, bool aIsUnordered,
    fxpDataTypeProp const* aSubtractionType, void const* aFirstPoint, void const* aSpacing, unsigned int aUnused);

/// Chooses the type in which `fxpPreLookup` subtracts a breakpoint from an input, for the block's target.
KTVARNEX_API tssvDiagnosticImpl* fxpCalculatePrelookupSubtractionType(fxpBlockProperties* aBlock,
                                                                      fxpDataTypeProp const* aInType,
                                                                      fxpDataTypeProp const* aBreakpointType,
                                                                      fxpDataTypeProp* aSubtractionType,
                                                                      fxpOperationChoices const* aChoices);
