#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/lookup/InputInfo.h>

/// Sine, cosine and complex exponential from a table of the sine's first quarter wave. Angles are in revolutions, and
/// are taken modulo one. Each is rounded down to the angle type and mirrored into [0, 0.25]; `fxpPreLookup` finds it
/// among the breakpoints, `fxpKFInterpND` interpolates linearly, and the result is negated where the symmetry asks for
/// it.
///
/// A NaN or infinite angle is reported as an error. A diagnostic that comes back for it, or for the prelookup, is
/// thrown; any other is discarded. If a client stops the interpolation, the remaining outputs are meaningless.
/// An unknown angle type and an empty table write nothing. No output may overlap the angles.

namespace ktvarnex {

/// The output mode in which the cosine writes the real parts of a complex output, and the sine the imaginary parts.
inline constexpr int kWritesComplexPart = 3;

/// - `aBlock` receives the reports of the angle reduction and the negation, and `aPrelookupBlock` and `aFractionBlock`
///   those of the prelookup.
/// - `aOutCountArray` gives the number of output elements. The last angle of a shorter input is repeated.
/// - `aIndex` and `aFraction` receive the prelookup's results. `aInputs` describes one interpolated dimension that has
///   these two as its inputs, and no other dimension.
/// - `aAngleArray` describes the mirrored angles as the prelookup's input. They have the type `aAngleTypeId`, whose
///   elements are as large as the breakpoints. `fxpDataTypeRegister` gives this id.
/// - `aOutArray` gives the type and the size of one output value. Its complex flag is ignored: the values are
///   contiguous unless `aOutputMode` is `kWritesComplexPart`.
using TableSine = void(fxpBlockProperties* aBlock, fxpBlockProperties const* aUnused, void* aOut,
                       fxpArrayProp_tag const* aOutCountArray, void const* aIn, fxpArrayProp_tag const* aInArray,
                       fxpBlockProperties* aPrelookupBlock, fxpBlockProperties* aFractionBlock, char* aIndex,
                       fxpArrayProp_tag const& aIndexArray, char* aFraction, fxpArrayProp_tag const& aFractionArray,
                       void const* aBreakpoints, fxpArrayProp_tag const& aBreakpointArray,
                       fxpArrayProp_tag const* aAngleArray, fxpOperationChoices aChoices, bool aIsEvenlySpaced,
                       fxpDataTypeProp const* aSubtractionType, void const* aTable, int aAngleTypeId,
                       unsigned int aLastIndex, int aOutputMode, InputInfo& aInputs,
                       fxpArrayProp_tag const& aTableArray, fxpArrayProp_tag const& aOutArray,
                       fxpArrayProp_tag const& aIndexWork, fxpArrayProp_tag const& aFractionWork, bool aReversesLevels);

} // namespace ktvarnex

KTVARNEX_API ktvarnex::TableSine fxpLUTSin;
KTVARNEX_API ktvarnex::TableSine fxpLUTCos;

/// Writes cosine + i * sine, whatever the output mode is.
KTVARNEX_API ktvarnex::TableSine fxpLUTcExp;

/// Writes two real outputs, whatever the output mode is. The other arguments are those of `fxpLUTSin`.
KTVARNEX_API void
fxpLUTSinCos(fxpBlockProperties* aBlock, fxpBlockProperties const* aUnused, void* aSine, void* aCosine,
             fxpArrayProp_tag const* aOutCountArray, void const* aIn, fxpArrayProp_tag const* aInArray,
             fxpBlockProperties* aPrelookupBlock, fxpBlockProperties* aFractionBlock, char* aIndex,
             fxpArrayProp_tag const& aIndexArray, char* aFraction, fxpArrayProp_tag const& aFractionArray,
             void const* aBreakpoints, fxpArrayProp_tag const& aBreakpointArray, fxpArrayProp_tag const* aAngleArray,
             fxpOperationChoices aChoices, bool aIsEvenlySpaced, fxpDataTypeProp const* aSubtractionType,
             void const* aTable, int aAngleTypeId, unsigned int aLastIndex, int aOutputMode, InputInfo& aInputs,
             fxpArrayProp_tag const& aTableArray, fxpArrayProp_tag const& aOutArray, fxpArrayProp_tag const& aIndexWork,
             fxpArrayProp_tag const& aFractionWork, bool aReversesLevels);
