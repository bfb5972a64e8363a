#include <ktvarnex/fx1/fxp_util/lookup/tableSine.h>

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/lookup/PlainFormat.h"
#include "fx1/fxp_util/lookup/unlimitedSteps.h"
#include "fx1/fxp_util/scalar/CastPlan.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "type_basic/container.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/client/typeLookup.h>
#include <ktvarnex/fx1/fxp_util/lookup/interpolation.h>
#include <ktvarnex/fx1/fxp_util/lookup/prelookup.h>
#include <ktvarnex/fx1/fxp_util/scalar/negation.h>

#include <boost/container/small_vector.hpp>

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

using namespace lookup;

namespace {

enum class Wave { sine, cosine };

/// The quarters of a revolution as numbers of either kind: real-world values, or units of the angle type.
template <class Number> struct Quarters {
    /// Mirrors an angle of (-1, 1) revolution into the first quarter of the sine, and returns whether the table's value
    /// has to be negated.
    bool mirror(Wave aWave, Number& aAngle) const
    {
        if (aAngle < 0) aAngle = aAngle + four;
        if (aWave == Wave::sine) {
            const bool isNegative = aAngle > two;
            if (isNegative) aAngle = aAngle - two;
            if (aAngle > one) aAngle = two - aAngle;
            return isNegative;
        }
        const bool isNegative = aAngle > one && aAngle < three;
        Number const& zeroOfCosine = aAngle <= two ? one : three;
        aAngle = aAngle < zeroOfCosine ? zeroOfCosine - aAngle : aAngle - zeroOfCosine;
        return isNegative;
    }

    Number one, two, three, four;
};

/// Turns inputs into angles of the table. Only the mirrored angle has to fit the angle type, so no step before it
/// wraps.
class AngleReduction {
public:
    AngleReduction(fxpBlockProperties* aBlock, Wave aWave, fxpDataTypeProp const& aInType, fxpDataTypeProp const& aType)
        : fBlock(aBlock), fWave(aWave), fInType(aInType), fType(aType)
    {
        // The quarters must lie on a word's grid, and doubles must add and subtract on that grid exactly.
        const bool hasPlainGrid = isDoubleMode(aType) || (aType.fixedExponent <= -2 && aType.fixedExponent >= -52);
        if (PlainFormat::suits(aInType) && PlainFormat::suits(aType) && hasPlainGrid) fFormat.emplace(aType);
    }

    /// Writes the angle, and returns whether the table's value has to be negated.
    bool reduce(char* aOut, fxpScalarOversized const& aIn)
    {
        const double turns = fhpConvertFat2RwvDbl(&aIn, &fInType);
        if (!std::isfinite(turns)) throwFailedCheck(fBlock, "fxpCordic_inputisInforNaN", true);
        bool isNegative = false;
        if (fFormat && std::isfinite(turns) && reducePlain(aOut, turns - std::trunc(turns), isNegative))
            return isNegative;

        const fxpScalarOversized angle = reduceGeneral(aIn, turns, isNegative);
        fhpReformatFat2Thin(aOut, &angle, &fType);
        return isNegative;
    }

private:
    static constexpr Quarters<double> kRealQuarters = {0.25, 0.5, 0.75, 1.0};

    /// False when the angle type doesn't hold the result.
    bool reducePlain(char* aOut, double aTurns, bool& aIsNegative) const
    {
        if (!fFormat->isDouble()) aTurns = std::floor(aTurns * fFormat->perUnit) * fFormat->unit;
        aIsNegative = kRealQuarters.mirror(fWave, aTurns);
        const std::int64_t stored = std::int64_t(aTurns * fFormat->perUnit);
        if (fFormat->isDouble())
            writeUnaligned(aOut, aTurns);
        else if (fFormat->holds(stored))
            fFormat->writeStored(aOut, stored);
        else
            return false;
        return true;
    }

    fxpScalarOversized reduceGeneral(fxpScalarOversized aValue, double aTurns, bool& aIsNegative)
    {
        // What is left of the angle need not lie on the grid of an input type with a slope adjustment or a bias. In a
        // biased type even a small angle can have a large stored integer, and a cast multiplies it by a rounded slope.
        fxpDataTypeProp const* type = &fInType;
        const bool isBiased = isFixedPoint(fInType) && fInType.bias != 0.0;
        if (isBiased || aTurns < 0.0 || aTurns >= 1.0) {
            if (hasSlopeOrBias(fInType)) type = &kDoubleType;
            aValue = quantizeToFat(*type, aTurns - std::trunc(aTurns), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP).value;
        }
        CastPlan const* const cast = castFrom(*type);
        fxpScalarOversized angle = {};
        if (cast == nullptr) return angle;

        if (isFloating(fType)) {
            discard(cast->apply(angle, aValue));
            double real = fhpConvertFat2RwvDbl(&angle, &fType);
            aIsNegative = kRealQuarters.mirror(fWave, real);
            return quantizeToFat(fType, real, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP).value;
        }
        if (!fQuarters) {
            fZero = storedOf(0.0);
            fQuarters = {storedOf(0.25) - fZero, storedOf(0.5) - fZero, storedOf(0.75) - fZero, storedOf(1.0) - fZero};
        }
        Integer stored;
        discard(cast->applyUnlimited(stored, aValue));
        stored = stored - fZero;
        // The cast rounds the angle and the slopes, which can bring an angle of almost one turn beyond the turn. In a
        // type that is coarser than a turn, all quarters are 0.
        Integer const& turn = fQuarters->four;
        if (turn != 0 && (stored > turn || stored < -turn)) stored = stored % turn;
        aIsNegative = fQuarters->mirror(fWave, stored);
        discard(storeFitted(fBlock, angle, fType, stored + fZero, FXP_OVERFLOW_WRAP));
        return angle;
    }

    Integer storedOf(double aTurns) const { return quantizeUnlimited(fType, aTurns, FXP_ROUND_FLOOR); }

    /// The cast of the input type, or of doubles, into the angle type; null when it can't be planned.
    CastPlan const* castFrom(fxpDataTypeProp const& aType)
    {
        std::unique_ptr<CastPlan>& cast = &aType == &fInType ? fFromInput : fFromDouble;
        if (cast == nullptr) {
            cast = std::make_unique<CastPlan>();
            tssvDiagnosticImpl* const diagnostic =
                cast->prepare(fBlock, fType, aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
            if (diagnostic != nullptr) cast.reset();
            discard(diagnostic);
        }
        return cast.get();
    }

    fxpBlockProperties* const fBlock;
    const Wave fWave;
    fxpDataTypeProp const &fInType, &fType;
    std::optional<PlainFormat> fFormat; ///< of the angle type, when doubles can do the whole reduction
    std::unique_ptr<CastPlan> fFromInput, fFromDouble;
    Integer fZero; ///< the stored integer of the angle 0, from which `fQuarters` count
    std::optional<Quarters<Integer>> fQuarters;
};

/// The arguments that all four operations share, in their order.
struct SineRequest {
    void run(Wave aWave, void* aOut, bool aWritesPart) const;
    void findAngles(char const* aAngles) const;
    void interpolate(void* aOut, bool aSkipsEveryOther, bool aStartsAtSecond) const;

    fxpBlockProperties* block;
    std::uint64_t count;
    void const* in;
    fxpArrayProp_tag const& inArray;
    fxpBlockProperties *prelookupBlock, *fractionBlock;
    char* index;
    fxpArrayProp_tag const& indexArray;
    char* fraction;
    fxpArrayProp_tag const& fractionArray;
    void const* breakpoints;
    fxpArrayProp_tag const &breakpointArray, &angleArray;
    fxpOperationChoices choices;
    bool isEvenlySpaced;
    fxpDataTypeProp const* subtractionType;
    void const* table;
    int angleTypeId;
    unsigned int lastIndex;
    InputInfo& inputs;
    fxpArrayProp_tag const &tableArray, &outArray, &indexWork, &fractionWork;
    bool reversesLevels;
};

void SineRequest::findAngles(char const* aAngles) const
{
    fxpArrayProp_tag angles = angleArray;
    angles.isDiscontiguous = 0;
    bool isOutOfRange = false;
    fxpPreLookup(prelookupBlock, fractionBlock, index, &indexArray, nullptr, &indexArray, fraction, &fractionArray,
                 &isOutOfRange, aAngles, &angles, breakpoints, &breakpointArray, &choices,
                 isEvenlySpaced ? kSearchEven : kSearchBinary, kInterpLinear, kExtrapClip, /*aIsIndexOnly=*/false,
                 /*aIsInterleaved=*/false, 0, /*aStartsAtPrevious=*/false, lastIndex, /*aStaysBelowLast=*/true,
                 /*aIsUnordered=*/false, subtractionType, nullptr, nullptr, 0);
}

void SineRequest::interpolate(void* aOut, bool aSkipsEveryOther, bool aStartsAtSecond) const
{
    // One call makes real values, also when the descriptor is that of the whole complex output.
    fxpArrayProp_tag values = outArray;
    values.isComplex = 0;
    const unsigned long stride = 1, last = tableArray.numElements - 1;
    int records[] = {-1, -1, -1, -1};
    discard(fxpKFInterpND(inputs, &stride, &last, &stride, &last, aOut, unsigned(count), &values, &indexWork,
                          &fractionWork, static_cast<char const*>(table), &tableArray, kInterpLinear, kExtrapClip,
                          kIndexStaysBelowLast, &records[0], &records[1], &records[2], &records[3], reversesLevels,
                          aSkipsEveryOther, aStartsAtSecond));
}

void SineRequest::run(Wave aWave, void* aOut, bool aWritesPart) const
{
    fxpDataTypeProp const* const angleType = fxpGetDataTypeProperties(block, angleTypeId);
    if (angleType == nullptr || tableArray.numElements == 0) return;

    // The angles are written as far apart as the breakpoints, and the prelookup reads them as their descriptor says.
    constexpr std::size_t kFewAngles = 8, kFatSize = sizeof(fxpScalarOversized);
    const std::size_t size = std::max<std::size_t>({kFatSize, breakpointArray.elementSize, angleArray.elementSize});
    boost::container::small_vector<char, kFewAngles * kFatSize> storage(std::max(count, angleArray.numElements) * size);
    boost::container::small_vector<bool, kFewAngles> isNegative(count);
    char* const angles = storage.data();
    AngleReduction reduction(block, aWave, *inArray.dataType, *angleType);
    ElementReader reader(in, inArray);
    for (std::uint64_t element = 0; element < count; ++element) {
        reader.next();
        isNegative[element] = reduction.reduce(angles + element * breakpointArray.elementSize, reader.real);
    }
    findAngles(angles);

    const bool isImaginary = aWritesPart && aWave == Wave::sine;
    interpolate(aOut, aWritesPart, isImaginary);
    for (std::uint64_t element = 0; element < count; ++element) {
        if (!isNegative[element]) continue;
        char* const place =
            static_cast<char*>(aOut) + (element * (aWritesPart ? 2 : 1) + isImaginary) * outArray.elementSize;
        fxpScalarOversized value = readFat(place, *outArray.dataType);
        discard(fhpFsoUnaryMinus(block, &value, outArray.dataType, int(choices.overflow), true));
        fhpReformatFat2Thin(place, &value, outArray.dataType);
    }
}

} // namespace

// The four operations differ only in their outputs. These are their parameters from the output's count on, and the
// request that is made of them.
#define KTVARNEX_SINE_PARAMETERS(outputMode)                                                                           \
    fxpArrayProp_tag const *aOutCountArray, void const *aIn, fxpArrayProp_tag const *aInArray,                         \
        fxpBlockProperties *aPrelookupBlock, fxpBlockProperties *aFractionBlock, char *aIndex,                         \
        fxpArrayProp_tag const &aIndexArray, char *aFraction, fxpArrayProp_tag const &aFractionArray,                  \
        void const *aBreakpoints, fxpArrayProp_tag const &aBreakpointArray, fxpArrayProp_tag const *aAngleArray,       \
        fxpOperationChoices aChoices, bool aIsEvenlySpaced, fxpDataTypeProp const *aSubtractionType,                   \
        void const *aTable, int aAngleTypeId, unsigned int aLastIndex, outputMode, InputInfo &aInputs,                 \
        fxpArrayProp_tag const &aTableArray, fxpArrayProp_tag const &aOutArray, fxpArrayProp_tag const &aIndexWork,    \
        fxpArrayProp_tag const &aFractionWork, bool aReversesLevels
#define KTVARNEX_SINE_REQUEST                                                                                          \
    SineRequest                                                                                                        \
    {                                                                                                                  \
        aBlock, aOutCountArray->numElements, aIn, *aInArray, aPrelookupBlock, aFractionBlock, aIndex, aIndexArray,     \
            aFraction, aFractionArray, aBreakpoints, aBreakpointArray, *aAngleArray, aChoices, aIsEvenlySpaced,        \
            aSubtractionType, aTable, aAngleTypeId, aLastIndex, aInputs, aTableArray, aOutArray, aIndexWork,           \
            aFractionWork, aReversesLevels                                                                             \
    }

void fxpLUTSin(fxpBlockProperties* aBlock, fxpBlockProperties const*, void* aOut,
               KTVARNEX_SINE_PARAMETERS(int aOutputMode))
{
    KTVARNEX_SINE_REQUEST.run(Wave::sine, aOut, aOutputMode == kWritesComplexPart);
}

void fxpLUTCos(fxpBlockProperties* aBlock, fxpBlockProperties const*, void* aOut,
               KTVARNEX_SINE_PARAMETERS(int aOutputMode))
{
    KTVARNEX_SINE_REQUEST.run(Wave::cosine, aOut, aOutputMode == kWritesComplexPart);
}

void fxpLUTSinCos(fxpBlockProperties* aBlock, fxpBlockProperties const*, void* aSine, void* aCosine,
                  KTVARNEX_SINE_PARAMETERS(int))
{
    const SineRequest request = KTVARNEX_SINE_REQUEST;
    request.run(Wave::sine, aSine, false);
    request.run(Wave::cosine, aCosine, false);
}

void fxpLUTcExp(fxpBlockProperties* aBlock, fxpBlockProperties const*, void* aOut, KTVARNEX_SINE_PARAMETERS(int))
{
    const SineRequest request = KTVARNEX_SINE_REQUEST;
    request.run(Wave::cosine, aOut, true);
    request.run(Wave::sine, aOut, true);
}
