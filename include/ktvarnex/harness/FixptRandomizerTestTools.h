#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <vector>

/// Random fixed-point types and modes for tests. The same arguments give the same result on every machine, so a test
/// that prints its seed can be repeated. Any thread may call any function.
///
/// Ranges include both ends. One whose minimum lies above its maximum throws `std::invalid_argument`.
namespace VARNEX::FixptRandomizerTestTools {

/// Returns the calendar time in seconds at the first call, and the previous result plus 1 at each further call.
KTVARNEX_API unsigned int getNewSeed();

KTVARNEX_API fxpModeOverflow getRandOvMode(unsigned int aSeed);
KTVARNEX_API std::vector<fxpModeOverflow> getRandOvMode(unsigned long aCount, unsigned int aSeed);
/// Returns any of the seven rounding modes.
KTVARNEX_API fxpModeRounding getRandRndMode(unsigned int aSeed);
/// Unlike the form above, this one never returns `FXP_ROUND_SIMPLEST`.
KTVARNEX_API std::vector<fxpModeRounding> getRandRndMode(unsigned long aCount, unsigned int aSeed);

/// Signed and unsigned types with a fixed exponent from -`aMaxExponent` to `aMaxExponent`. Unless `aBinaryPointOnly`,
/// they have a slope adjustment in [1, 2) and a bias in [-`aBiasRange`, `aBiasRange`), or none for a range of 0. A bias
/// range that is used and is negative or not finite throws `std::invalid_argument`.
KTVARNEX_API std::vector<fxpDataTypeProp> getRandType(int aMinWordLength, int aMaxWordLength, int aMaxExponent,
                                                      unsigned long aCount, bool aBinaryPointOnly, double aBiasRange,
                                                      unsigned int aSeed);
/// The same with word lengths from 2.
KTVARNEX_API std::vector<fxpDataTypeProp> getRandType(int aMaxWordLength, int aMaxExponent, unsigned long aCount,
                                                      bool aBinaryPointOnly, double aBiasRange, unsigned int aSeed);
/// Types without a bias whose slope is a ratio of two integers. A minimum of 0 throws `std::invalid_argument`.
KTVARNEX_API std::vector<fxpDataTypeProp> getRandType(int aMinWordLength, int aMaxWordLength,
                                                      unsigned long aMinNumerator, unsigned long aMaxNumerator,
                                                      unsigned long aMinDenominator, unsigned long aMaxDenominator,
                                                      unsigned long aCount, unsigned int aSeed);
/// Types without scaling, with word lengths from 2.
KTVARNEX_API std::vector<fxpDataTypeProp> getIntRandType(int aMaxWordLength, unsigned long aCount, unsigned int aSeed);

/// Returns `aCount` uniformly distributed values. Only `Int` = `unsigned long` is instantiated.
template <class Int>
KTVARNEX_API std::vector<Int> getIntegerValues(unsigned long aCount, Int aMin, Int aMax, unsigned int aSeed);

// The real-world ends of a type's range, as doubles. Every type is read as fixed point, whatever its mode.

KTVARNEX_API double getMinFromFxpDtp(fxpDataTypeProp const& aType);
KTVARNEX_API double getMaxFromFxpDtp(fxpDataTypeProp const& aType);

} // namespace VARNEX::FixptRandomizerTestTools
