#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <cstdint>

/// The methods that a block chooses for a table lookup, and two functions that help to set one up.

/// How an input is found among the breakpoints. With an unknown value no search runs, and the index at which it would
/// have started is the result.
enum LookupSearch : std::uint32_t {};
/// How a value is made from the breakpoints around an input.
enum LookupIntrp : std::uint32_t {};
/// What happens outside the breakpoints. Every value but 0 extrapolates.
enum LookupExtrp : std::uint32_t {};

namespace ktvarnex {

inline constexpr LookupSearch kSearchEven{0}; ///< computes the index from the spacing
inline constexpr LookupSearch kSearchLinear{1};
inline constexpr LookupSearch kSearchBinary{2};

inline constexpr LookupIntrp kInterpBelow{0};
inline constexpr LookupIntrp kInterpLinear{1};   ///< y0 + f * (y1 - y0)
inline constexpr LookupIntrp kInterpWeighted{2}; ///< (1 - f) * y0 + f * y1
inline constexpr LookupIntrp kInterpAbove{3};
inline constexpr LookupIntrp kInterpNearest{4};

inline constexpr LookupExtrp kExtrapClip{0};
inline constexpr LookupExtrp kExtrapLinear{1};

} // namespace ktvarnex

/// Whether the methods only select table values, so that a prelookup needs no fraction.
KTVARNEX_API bool fxpDetermineLookupndIndexOnly(LookupIntrp aInterpolation, LookupExtrp aExtrapolation);

/// Chooses one fraction type for all dimensions of a table. The types come in pairs: a dimension's input and
/// breakpoints, and the table and the output. The fraction is single when all pairs with a floating type are two
/// singles, and double when one is not. Without a floating type it is unsigned, as long as the longest type, and holds
/// [0, 2).
KTVARNEX_API void fxpDetermineCommonFractionDataType(unsigned int aDimensions,
                                                     fxpDataTypeProp const* const* aInputTypes,
                                                     fxpDataTypeProp const* const* aBreakpointTypes,
                                                     fxpDataTypeProp const* aTableType, fxpDataTypeProp const* aOutType,
                                                     fxpDataTypeProp* aFractionType);
