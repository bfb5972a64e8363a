/*
 * Draws repeatable random modes, fixed-point types and integers from a seed. Each list gets an
 * engine of its own, so equal arguments give equal lists and calls do not disturb one another. The
 * public functions describe one draw and its ranges, and drawList repeats it. Only getNewSeed
 * keeps state between calls.
 */
#include <ktvarnex/harness/FixptRandomizerTestTools.h>

#include "ownNames.h"

#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <boost/random/mersenne_twister.hpp>
#include <boost/random/uniform_int_distribution.hpp>
#include <boost/random/uniform_real_distribution.hpp>

#include <atomic>
#include <cmath>
#include <ctime>
#include <initializer_list>
#include <stdexcept>

// Callers store seeds, so the sequences must never change. They depend on the order of the draws and on Boost's
// distributions: those of the standard library differ from one implementation to the next.
namespace VARNEX::FixptRandomizerTestTools {

using Engine = boost::random::mt19937;
using UniformReal = boost::random::uniform_real_distribution<double>;

/// A range of a single value takes nothing from the engine.
template <class Int> static boost::random::uniform_int_distribution<Int> uniformInt(Int aMin, Int aMax)
{
    // Ranges are built before the first draw, so a reversed range throws even when the count is 0.
    if (aMin > aMax) throw std::invalid_argument("The minimum of a range must not lie above its maximum.");
    return boost::random::uniform_int_distribution<Int>(aMin, aMax);
}

/// Calls `aDraw` so many times with one new engine.
template <class Draw> static auto drawList(unsigned long aCount, unsigned int aSeed, Draw aDraw)
{
    Engine engine(aSeed);
    std::vector<decltype(aDraw(engine))> list(aCount);
    // Elements are drawn in list order, so a list of 5 equals the start of a list of 10 with the
    // same seed.
    for (auto& element : list) element = aDraw(engine);
    return list;
}

template <class Mode>
static std::vector<Mode> drawModes(unsigned long aCount, unsigned int aSeed, std::initializer_list<Mode> aModes)
{
    // The position of a mode decides which draw selects it, so reordering or extending a list
    // changes the sequences. An empty list gives the range 0 to -1 and throws.
    const auto index = uniformInt(0, int(aModes.size()) - 1);
    return drawList(aCount, aSeed, [&](Engine& aEngine) { return std::data(aModes)[index(aEngine)]; });
}

unsigned int getNewSeed()
{
    // The clock is read once, on the first call. Later calls count up, so two seeds taken within
    // the same second still differ, also across threads.
    static std::atomic<unsigned int> next = unsigned(std::time(nullptr));
    return next++;
}

fxpModeOverflow getRandOvMode(unsigned int aSeed) { return getRandOvMode(1, aSeed).front(); }

std::vector<fxpModeOverflow> getRandOvMode(unsigned long aCount, unsigned int aSeed)
{
    return drawModes(aCount, aSeed, {FXP_OVERFLOW_WRAP, FXP_OVERFLOW_SATURATE});
}

// Chooses among seven modes, while the list version leaves out FXP_ROUND_SIMPLEST and has six. The
// result therefore need not equal the first element of a list with the same seed.
fxpModeRounding getRandRndMode(unsigned int aSeed)
{
    const auto modes = {FXP_ROUND_FLOOR, FXP_ROUND_CEIL,     FXP_ROUND_CONVERGENT, FXP_ROUND_ZERO,
                        FXP_ROUND_NEAR,  FXP_ROUND_SIMPLEST, FXP_ROUND_NEAR_CV};
    return drawModes(1, aSeed, modes).front();
}

std::vector<fxpModeRounding> getRandRndMode(unsigned long aCount, unsigned int aSeed)
{
    return drawModes(
        aCount, aSeed,
        {FXP_ROUND_FLOOR, FXP_ROUND_CEIL, FXP_ROUND_CONVERGENT, FXP_ROUND_ZERO, FXP_ROUND_NEAR, FXP_ROUND_NEAR_CV});
}

std::vector<fxpDataTypeProp> getRandType(int aMinWordLength, int aMaxWordLength, int aMaxExponent, unsigned long aCount,
                                         bool aBinaryPointOnly, double aBiasRange, unsigned int aSeed)
{
    if (aMaxExponent < 0) throw std::invalid_argument("The magnitude of the exponents must not be negative.");
    // With binary-point scaling the bias range is ignored and not checked. Otherwise a NaN counts
    // as nonzero here and is rejected by the next test.
    const bool hasBias = !aBinaryPointOnly && aBiasRange != 0.0;
    if (hasBias && (aBiasRange < 0.0 || !std::isfinite(aBiasRange)))
        throw std::invalid_argument("The bias range must be finite and not negative.");

    const auto signedness = uniformInt(0, 1), wordLength = uniformInt(aMinWordLength, aMaxWordLength),
               exponent = uniformInt(-aMaxExponent, aMaxExponent);
    // The order is sign, length, exponent, slope, bias. Slope and bias are drawn only when wanted,
    // so switching one on also changes the types that follow.
    return drawList(aCount, aSeed, [&](Engine& aEngine) {
        fxpDataTypeProp type = makeFixedPoint(false, 0);
        type.isSigned = signedness(aEngine);
        type.wordLength = wordLength(aEngine);
        type.fixedExponent = exponent(aEngine);
        if (!aBinaryPointOnly) type.slopeAdjustmentFactor = UniformReal(1.0, 2.0)(aEngine);
        if (hasBias) type.bias = UniformReal(-aBiasRange, aBiasRange)(aEngine);
        return type;
    });
}

// The sign is random, and 2 bits is the shortest length that a signed type may have. A maximum
// below 2 throws.
std::vector<fxpDataTypeProp> getRandType(int aMaxWordLength, int aMaxExponent, unsigned long aCount,
                                         bool aBinaryPointOnly, double aBiasRange, unsigned int aSeed)
{
    return getRandType(2, aMaxWordLength, aMaxExponent, aCount, aBinaryPointOnly, aBiasRange, aSeed);
}

std::vector<fxpDataTypeProp> getRandType(int aMinWordLength, int aMaxWordLength, unsigned long aMinNumerator,
                                         unsigned long aMaxNumerator, unsigned long aMinDenominator,
                                         unsigned long aMaxDenominator, unsigned long aCount, unsigned int aSeed)
{
    // Testing the minimums is enough, because a maximum below its minimum is rejected when the
    // values are drawn.
    if (aMinNumerator == 0 || aMinDenominator == 0)
        throw std::invalid_argument("The numerator and the denominator of a slope must not be 0.");

    // The exponents are replaced below, but their draws are part of the sequence.
    std::vector<fxpDataTypeProp> types = getRandType(aMinWordLength, aMaxWordLength, 20, aCount, true, 0.0, aSeed);
    // The seeds must differ: with one seed and equal ranges, each numerator would equal its
    // denominator and each slope would be 1.
    const auto numerators = getIntegerValues(aCount, aMinNumerator, aMaxNumerator, aSeed + 1);
    const auto denominators = getIntegerValues(aCount, aMinDenominator, aMaxDenominator, aSeed + 2);
    for (unsigned long index = 0; index < aCount; ++index) {
        fxpDataTypeProp& type = types[index];
        type.slopeAdjustmentFactor = double(numerators[index]) / double(denominators[index]);
        // Clears the drawn exponent so that it adds nothing to the slope. For 3 over 8, the slope
        // 0.375 equals 1.5 times 2^-2.
        type.fixedExponent = 0;
        splitSlope(type.slopeAdjustmentFactor, type.fixedExponent);
    }
    return types;
}

std::vector<fxpDataTypeProp> getIntRandType(int aMaxWordLength, unsigned long aCount, unsigned int aSeed)
{
    return getRandType(aMaxWordLength, 0, aCount, true, 0.0, aSeed);
}

template <class Int> std::vector<Int> getIntegerValues(unsigned long aCount, Int aMin, Int aMax, unsigned int aSeed)
{
    return drawList(aCount, aSeed, uniformInt(aMin, aMax));
}
// The template is defined only in this source file, so another element type needs its own
// instantiation here.
template std::vector<unsigned long> getIntegerValues(unsigned long, unsigned long, unsigned long, unsigned int);

static double limitAsFixedPoint(fxpDataTypeProp aType, fixptTypeLimit aLimit)
{
    // Changes only the local copy, so a scaled double is measured by the limits of its fixed-point
    // counterpart.
    aType.mode = FXP_MODE_FIXPT;
    return fxpDataTypeRWVLimit(&aType, aLimit);
}

double getMinFromFxpDtp(fxpDataTypeProp const& aType) { return limitAsFixedPoint(aType, FIXPT_LIMIT_MIN); }
double getMaxFromFxpDtp(fxpDataTypeProp const& aType) { return limitAsFixedPoint(aType, FIXPT_LIMIT_MAX); }

} // namespace VARNEX::FixptRandomizerTestTools
