#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_util/lookup/InputInfo.h>
#include <ktvarnex/fx1/fxp_util/lookup/lookupMethods.h>

#include <cstdint>

/// The second half of a table lookup: from the indices and fractions of `fxpPreLookup` to the values of a table with
/// any number of dimensions. `examples/thermistor.cpp` shows both halves.

/// The highest valid index of an interpolated dimension. Every value but 1 means the start of the last interval.
enum IndexingConvention_tag : std::uint32_t {};

namespace ktvarnex {

inline constexpr IndexingConvention_tag kIndexStaysBelowLast{0};
inline constexpr IndexingConvention_tag kIndexReachesLast{1};

} // namespace ktvarnex

/// Interpolates or selects `aCount` output values from a table. Returns the diagnostic that stopped it, or null. It
/// also stops when one of the two blocks of `aInputs` holds an error. Elements of every array are read and written with
/// its logging type.
///
/// The linear and the weighted method interpolate one dimension after the other, each on a level of its own, from level
/// 0 up. At the last index of a dimension the value there is taken, and the fraction is not used. In fixed point only
/// the result of a level wraps or saturates, not the products on the way; but in the linear method,
/// y0 + f * (y1 - y0), a difference type that the caller has chosen too narrow wraps without a report. The other
/// methods select an element and cast it into the output's type. "Above" needs a prelookup with the method "above":
/// after a linear one it gives the value below. "Nearest" works after both. A real table gives a complex output the
/// imaginary part 0.
///
/// An input that fails its range test is replaced by its limit; a fraction is kept when `aExtrapolation` asks for it.
/// Whatever the tests answer, no index leaves the table.
///
/// - `aStrides`, in elements, and `aLastIndices` have an entry for each dimension, in the order of the inputs.
///   `aLevelStrides` and `aLevelLastIndices` have one for each level.
/// - `aIndexWork` and `aFractionWork` give the types into which the inputs are cast, with floor and wrap.
/// - The four `int` results are written only while they are negative, so each keeps the first problem; set them to -1
///   before the call. Let d be one of n interpolated dimensions and j an index-only one, both counted from 0.
///   `aIndexOutOfRange` receives 2d, `aFractionOutOfRange` 2d + 1, and `aIndexOnlyOutOfRange` 2n + j. `aIndexNotWhole`
///   receives d or 1000 + j for a double or single index that is not a whole number.
/// - `aReversesLevels`: level L holds dimension n - 1 - L, instead of L.
/// - `aSkipsEveryOther` and `aStartsAtSecond` let two calls with a real output fill the parts of a complex one.
KTVARNEX_API tssvDiagnosticImpl*
fxpKFInterpND(InputInfo& aInputs, unsigned long const* aStrides, unsigned long const* aLastIndices,
              unsigned long const* aLevelStrides, unsigned long const* aLevelLastIndices, void* aOut,
              unsigned int aCount, fxpArrayProp_tag const* aOutArray, fxpArrayProp_tag const* aIndexWork,
              fxpArrayProp_tag const* aFractionWork, char const* aTable, fxpArrayProp_tag const* aTableArray,
              LookupIntrp aInterpolation, LookupExtrp aExtrapolation, IndexingConvention_tag aConvention,
              int* aIndexOutOfRange, int* aFractionOutOfRange, int* aIndexOnlyOutOfRange, int* aIndexNotWhole,
              bool aReversesLevels, bool aSkipsEveryOther, bool aStartsAtSecond);
