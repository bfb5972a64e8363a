#include <ktvarnex/fx1/fxp_util/elementwise/power2Gain.h>

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/loops/lanes.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr Lane kLargestExponent = 1 << 30;

/// The type in which the stored integers of `aType` stand for 2^aExponent times their values.
fxpDataTypeProp shifted(fxpDataTypeProp aType, int aExponent)
{
    if (!isFixedPoint(aType)) return aType;
    using Limits = std::numeric_limits<int>;
    aType.fixedExponent =
        int(std::clamp<std::int64_t>(std::int64_t{aType.fixedExponent} + aExponent, Limits::min(), Limits::max()));
    if (aType.bias != 0.0) aType.bias = std::ldexp(aType.bias, aExponent);
    return aType;
}

/// One call, after its checks.
class Power2Gain {
public:
    Power2Gain(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray, void const* aIn,
               fxpArrayProp_tag const& aInArray, char const* aExponents, fxpArrayProp_tag const& aExponentArray,
               fxpOperationChoices const& aChoices)
        : fBlock(aBlock), fOut(aOut), fOutArray(aOutArray), fOutType(*aOutArray.dataType), fInData(aIn),
          fInArray(aInArray), fInType(*aInArray.dataType), fExponents(aExponents),
          fExponentArray(asReal(aExponentArray)), fChoices(aChoices), fIn(aIn, aInArray),
          fStep(aBlock, *aOutArray.loggingDataType)
    {
        fExponentArray.isDiscontiguous = 0;
    }

    tssvDiagnosticImpl* run()
    {
        const bool isOutComplex = fOutArray.isComplex != 0;
        if (isOutComplex && !fIn.isComplex() && !fStep.quantizeZero(fZero, fOutType, fChoices))
            return fStep.diagnostic();
        if (fOutArray.numElements == 0) return nullptr;

        fExponent = fExponentArray.numElements != 0 ? readExponent(0) : 0;
        const bool suitsPlainLoop = isOutComplex == fIn.isComplex() && BlockLog::suits(fBlock, fOutArray);
        if (fExponentArray.numElements > 1)
            shiftEach(suitsPlainLoop);
        else if (isFloating(fOutType) || isFloating(fInType))
            multiplyAll(suitsPlainLoop);
        else
            shiftAll(suitsPlainLoop);
        return fStep.diagnostic();
    }

private:
    int readExponent(std::uint64_t aIndex) const
    {

        const double exponent = fxpScGetRealWorldValue(nullptr, elementAddress(fExponents, fExponentArray, aIndex),
                                                       fExponentArray.dataType);
        return std::isnan(exponent) ? 0 : int(std::clamp<double>(exponent, -kLargestExponent, kLargestExponent));
    }

    // The general road.

    bool computeElement(std::uint64_t aIndex)
    {
        if (fIn.has(aIndex)) fIn.readReal(aIndex);
        if (fIn.has(aIndex) && fIn.isComplex()) fIn.readImaginary(aIndex);
        if (aIndex < fExponentArray.numElements) {
            const int exponent = readExponent(aIndex);
            if (exponent != fExponent) fCast.reset();
            fExponent = exponent;
        }
        char* const element = outputAddress(fOut, fOutArray, aIndex);
        if (!computePart(element, fIn.real)) return false;
        if (fOutArray.isComplex == 0) return true;
        if (fIn.isComplex()) return computePart(element + fOutArray.elementSize, fIn.imaginary);
        fhpReformatFat2Thin(element + fOutArray.elementSize, &fZero, &fOutType);
        return true;
    }

    bool computePart(char* aOut, fxpScalarOversized const& aValue)
    {
        fxpScalarOversized product;
        if (!fStep(multiply(product, aValue), product)) return false;
        fhpReformatFat2Thin(aOut, &product, &fOutType);
        return true;
    }

    tssvDiagnosticImpl* multiply(fxpScalarOversized& aProduct, fxpScalarOversized const& aValue)
    {
        if (isFloating(fOutType) || isFloating(fInType))
            return fhpConvertRwvDbl2Fat(fBlock, &aProduct, &fOutType,
                                        std::ldexp(fhpConvertFat2RwvDbl(&aValue, &fInType), fExponent),
                                        int(fChoices.rounding), int(fChoices.overflow));
        if (!fCast) {
            fShiftedType = shifted(fInType, fExponent);
            fCast.emplace(fBlock, fOutType, fShiftedType, fChoices);
        }
        return castValue(*fCast, aProduct, aValue);
    }

    // The plain loops. Each is `aLoop(first output element, its index, count)`.

    template <class Loop> void walk(std::initializer_list<Operand*> aInputs, bool aIsPlain, Loop const& aLoop)
    {
        const auto computeRun = [&](std::uint64_t aStart, std::size_t aCount) {
            char* const out = outputAddress(fOut, fOutArray, aStart);
            return logRun(fBlock, out, fOutArray, aLoop(out, aStart, aCount));
        };
        walkElements(fBlock, fOutArray.numElements, aInputs, aIsPlain, computeRun,
                     [&](std::uint64_t aIndex) { return computeElement(aIndex); });
    }
    std::size_t partsOf(std::size_t aCount) const { return fIn.isComplex() ? 2 * aCount : aCount; }

    /// With one exponent, the gain between fixed-point types is a cast and nothing else.
    void shiftAll(bool aMayBePlain)
    {
        const fxpDataTypeProp type = shifted(fInType, fExponent);
        fxpArrayProp_tag array = fInArray;
        array.dataType = &type;
        Operand in(fBlock, fInData, array, fOutType, fChoices);
        walk({&in}, aMayBePlain && isPlain(fOutType) && in.prepareRuns({fOut, fOutArray}) && !in.isRepeated(),
             [&](char* aOut, std::uint64_t, std::size_t aCount) {
                 copyPlain(aOut, in.run(), partsOf(aCount), fOutType);
                 return aCount;
             });
    }

    /// A product with a power of two that a double holds is rounded once, as `ldexp` rounds it.
    void multiplyAll(bool aMayBePlain)
    {
        const double factor = std::ldexp(1.0, fExponent);
        walk({&fIn},
             aMayBePlain && fitsFloatingLanes(fOutType) && sameType(fOutType, fInType) && std::isnormal(factor) &&
                 fIn.prepareRuns({fOut, fOutArray}),
             [&](char* aOut, std::uint64_t, std::size_t aCount) {
                 withPlainFloating(fOutType, [&, run = fIn.run()]<class Value>(Plain<Value> aPlain) {
                     computeAll(partsOf(aCount), [=](std::size_t aIndex) {
                         aPlain.write(aOut, aIndex, Value(aPlain.read(run, aIndex) * factor));
                     });
                 });
                 return aCount;
             });
    }

    /// With an exponent for each real element, each lane gets its own shift.
    void shiftEach(bool aMayBePlain)
    {
        const bool suitsLanes = aMayBePlain && !fIn.isComplex() && fitsLanes(fOutType) && fitsLanes(fInType) &&
                                fInType.bias == 0.0 && sameSlopeAndBias(fOutType, fInType) &&
                                suitsFastRoad({fOut, fOutArray}, {{fInData, fInArray}, {fExponents, fExponentArray}});
        // The general road needs a single input element too, whichever index it starts at.
        if (suitsLanes) fIn.readReal(0);
        walk({}, suitsLanes, [&](char*, std::uint64_t aStart, std::size_t aCount) {
            return shiftLanes(aStart, std::min(aCount, kLanes));
        });
    }

    std::size_t shiftLanes(std::uint64_t aStart, std::size_t aCount) const
    {
        fxpDataTypeProp const& exponentType = *fExponentArray.dataType;
        const bool areIntegers = fitsLanes(exponentType) && sameType(exponentType, withoutScaling(exponentType));
        Lanes values, exponents;
        loadLanes(values, realParts(fInData, fInArray), aStart, aCount);
        if (areIntegers) loadLanes(exponents, realParts(fExponents, fExponentArray), aStart, aCount);

        const LaneRange range(fOutType, fChoices.overflow);
        const std::int64_t up = std::int64_t{fInType.fixedExponent} - fOutType.fixedExponent;
        std::size_t lane = 0;
        for (; lane < aCount; ++lane) {
            const Lane exponent = areIntegers ? std::clamp(exponents[lane], -kLargestExponent, kLargestExponent)
                                              : readExponent(aStart + lane);
            const auto shift = LaneCast::shift(magnitudeBits(fInType), up + exponent, fChoices.rounding, range);
            if (!shift) break;
            values[lane] = shift->map.apply(values[lane]);
            if (!range.holdsOffset(range.offsetOf(values[lane]))) break;
        }
        storeLanes(realParts(fOut, fOutArray), aStart, lane, values);
        return lane;
    }

    fxpBlockProperties* const fBlock;
    void* const fOut;
    fxpArrayProp_tag const& fOutArray;
    fxpDataTypeProp const& fOutType;
    void const* const fInData;
    fxpArrayProp_tag const& fInArray;
    fxpDataTypeProp const& fInType;
    char const* const fExponents;
    fxpArrayProp_tag fExponentArray;
    fxpOperationChoices const& fChoices;

    Operand fIn;
    LoggedSteps fStep;
    fxpScalarOversized fZero = {}; ///< the imaginary part of a real input
    int fExponent = 0;
    fxpDataTypeProp fShiftedType = {};
    std::optional<CastRoads> fCast; ///< from the shifted type; kept until the exponent changes
};

} // namespace

tssvDiagnosticImpl* fxpPower2Gain(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray, char const* aExponents,
                                  fxpArrayProp_tag const* aExponentArray, fxpOperationChoices const* aChoices)
{
    if (const auto stop = stopAtChecks(
            aBlock, "fxpConvert", {checkRoomForImaginary(*aOutArray, *aInArray), checkSameSize(*aOutArray, *aInArray)}))
        return *stop;
    return Power2Gain(aBlock, aOut, *aOutArray, aIn, *aInArray, aExponents, *aExponentArray, *aChoices).run();
}
