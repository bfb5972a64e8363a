#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Looks inputs up in a table of one or two dimensions. Each array has a type of its own. Breakpoints must not
/// decrease; `breakpointChecks.h` tests that. An input of one element serves every output element, and an empty one
/// gives stored zeros. The output is complex exactly when the table is.
///
/// A fixed-point input with a decimal slope or bias counts as equal to a single or double breakpoint if it rounds to
/// it.
///
/// Outside the breakpoints the result is the table value at the nearer end, unless the function extrapolates; a NaN
/// counts as beyond the last one. Nothing is written for a table that is empty, discontiguous or doesn't match its
/// breakpoints or the output, even when the client lets the check pass. Otherwise checks, reports and returned
/// diagnostics work as fxpConvert.h describes.

namespace ktvarnex {

using Lookup1D = tssvDiagnosticImpl*(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aIn, fxpArrayProp_tag const* aInArray, void const* aBreakpoints,
                                     fxpArrayProp_tag const* aBreakpointArray, void const* aTable,
                                     fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices);

/// The table is stored in column-major order; its descriptor gives the numbers of rows and columns.
using Lookup2D = tssvDiagnosticImpl*(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                     void const* aRowIn, fxpArrayProp_tag const* aRowInArray, void const* aColumnIn,
                                     fxpArrayProp_tag const* aColumnInArray, void const* aRows,
                                     fxpArrayProp_tag const* aRowArray, void const* aColumns,
                                     fxpArrayProp_tag const* aColumnArray, void const* aTable,
                                     fxpArrayProp_tag const* aTableArray, fxpOperationChoices const* aChoices);

} // namespace ktvarnex

/// The table value at the last breakpoint that is not above the input.
KTVARNEX_API ktvarnex::Lookup1D fxpLook1DBelow;
KTVARNEX_API ktvarnex::Lookup2D fxpLook2DBelow;

/// The table value at the breakpoint that equals the input, or else at the next one above it.
KTVARNEX_API ktvarnex::Lookup1D fxpLook1DAbove;
KTVARNEX_API ktvarnex::Lookup2D fxpLook2DAbove;

/// The table value at the nearer breakpoint, and at the upper one in a tie. The breakpoints are cast into the input's
/// type and the distances are formed there, with saturation. The real-world distances are compared instead where input
/// and breakpoints differ in slope adjustment or bias, and where one is floating and the other has either.
KTVARNEX_API ktvarnex::Lookup1D fxpLook1DNearest;
KTVARNEX_API ktvarnex::Lookup2D fxpLook2DNearest;

/// Linear interpolation, in floating point if any type is floating. In fixed point every step is rounded and only the
/// result wraps or saturates. Fixed-point types are interpolated in double if the input differs from the breakpoints in
/// its slope adjustment or bias, or the table from the output in its slope adjustment.
///
/// Fixed-point breakpoints are rounded to the input's grid. With an input coarser than they are, the error can reach
/// one input step times the table's slope.
///
/// Two dimensions interpolate between the columns first. These two values are stored in the output's type, and are
/// logged before the result.
KTVARNEX_API ktvarnex::Lookup1D fxpLook1DInterp;
KTVARNEX_API ktvarnex::Lookup2D fxpLook2DInterp;

/// The same, but an input at or beyond an end continues the line through the two end points, computed in double.
KTVARNEX_API ktvarnex::Lookup1D fxpLook1DInterpExtrap;
KTVARNEX_API ktvarnex::Lookup2D fxpLook2DInterpExtrap;
