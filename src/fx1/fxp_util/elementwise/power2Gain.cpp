/*
 * Multiplies the elements of a fixed-point or floating array by two raised to an exponent, which
 * is either one value for the whole call or one per element. After the checks, Power2Gain::run()
 * reads the first exponent and picks one of three walks: shiftAll, multiplyAll or scaleEach. A
 * walk pairs a quick loop over runs of elements with computeElement, which takes the elements that
 * the loop doesn't do. Between fixed-point types the gain is a change of the type's exponent
 * followed by a cast, so the value is rounded once. The current exponent and its cast are state
 * carried from element to element.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/power2Gain.h>

#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "fx1/fxp_util/elementwise/plainLoops.h"
#include "fx1/fxp_util/loops/IntegerMap.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "mpr/exact/arithmetic.h"
#include "util/exactMath.h"

#include <ktvarnex/fx1/fxp_util/scalar/realWorldValues.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr Lane kLargestExponent = 1 << 30;
/// How many exponents of an array are read at a time: few, since those after an overflow have to be read again.
constexpr std::size_t kBatch = 64;

/// The type in which the stored integers of `aType` stand for 2^aExponent times their values, for a cast into
/// `aOutType`.
fxpDataTypeProp shifted(fxpDataTypeProp aType, std::int64_t aExponent, fxpDataTypeProp const& aOutType)
{
    if (!isFixedPoint(aType)) return aType;
    if (aType.bias != 0.0) {
        // An infinite bias would decide the sign of every result. The shift therefore stops 512 bits above the output's
        // least significant bit, where every value but 0 overflows anyway.
        constexpr std::int64_t kFarthest = 512;
        // For a bias of 3, whose ilogb is 1, and an output exponent of -8 the limit is 512 - 8 - 1
        // = 503, so a gain exponent of 1000 becomes 503. A negative limit counts as 0, and
        // exponents of 0 or less pass unchanged.
        const std::int64_t longest = kFarthest + aOutType.fixedExponent - std::ilogb(aType.bias);
        aExponent = std::min(aExponent, std::max<std::int64_t>(longest, 0));
        aType.bias = std::ldexp(aType.bias, int(aExponent));
    }
    using Limits = std::numeric_limits<int>;
    // The sum is formed in 64 bits and clamped before it is narrowed, because a type's exponent
    // near the end of int would wrap when a gain of up to 2^30 is added.
    aType.fixedExponent = int(std::clamp<std::int64_t>(aType.fixedExponent + aExponent, Limits::min(), Limits::max()));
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
        // readExponent finds an element at its index times the element size, so the private copy
        // of the description is marked as contiguous to match.
        fExponentArray.isDiscontiguous = 0;
    }

    tssvDiagnosticImpl* run()
    {
        // A real input gives a complex output the same imaginary part everywhere, so that zero is
        // quantized once. This comes before the test for an empty output, so a diagnostic from it
        // is returned even when there are no elements.
        const bool isOutComplex = fOutArray.isComplex != 0;
        if (isOutComplex && !fIn.isComplex() && !fStep.quantizeZero(fZero, fOutType, fChoices))
            return fStep.diagnostic();
        if (fOutArray.numElements == 0) return nullptr;

        // Without exponents the gain is 1. With a single one, this value serves the whole call,
        // and multiplyAll and shiftAll rely on it being set here.
        fExponent = fExponentArray.numElements != 0 ? readExponent(0) : 0;
        const bool suitsPlainLoop = isOutComplex == fIn.isComplex() && canLogWritten(fBlock, fOutArray);
        if (fExponentArray.numElements > 1)
            scaleEach(suitsPlainLoop);
        else if (isFloating(fOutType) || isFloating(fInType))
            multiplyAll(suitsPlainLoop);
        else
            shiftAll(suitsPlainLoop);
        return fStep.diagnostic();
    }

private:
    // The conversion to int drops a fraction, so 2.7 gives 2 and -2.7 gives -2. NaN counts as 0,
    // and infinities end at the clamp, which keeps the conversion within the range of int.
    int readExponent(std::uint64_t aIndex) const
    {
        const double exponent =
            fxpScGetRealWorldValue(nullptr, fExponents + aIndex * fExponentArray.elementSize, fExponentArray.dataType);
        return std::isnan(exponent) ? 0 : int(std::clamp<double>(exponent, -kLargestExponent, kLargestExponent));
    }

    void readExponents(Lane* aExponents, std::uint64_t aStart, std::size_t aCount) const
    {
        fxpDataTypeProp const& type = *fExponentArray.dataType;
        // Where the stored integer is itself the exponent, a batch can be loaded straight into
        // lanes. Other types go through readExponent one by one, which deals with scaling,
        // fractions and NaN.
        const bool areIntegers = fitsLanes(type) && sameType(type, withoutScaling(type));
        if (areIntegers) loadLanes(aExponents, realParts(fExponents, fExponentArray), aStart, aCount);
        for (std::size_t index = 0; index < aCount; ++index)
            aExponents[index] = areIntegers ? std::clamp(aExponents[index], -kLargestExponent, kLargestExponent)
                                            : readExponent(aStart + index);
    }

    // The element road.

    bool computeElement(std::uint64_t aIndex)
    {
        // An operand that lacks this index isn't read again, so the value from an earlier element
        // stays in use.
        if (fIn.has(aIndex)) fIn.readReal(aIndex);
        if (fIn.has(aIndex) && fIn.isComplex()) fIn.readImaginary(aIndex);
        if (aIndex < fExponentArray.numElements) {
            const int exponent = readExponent(aIndex);
            // The cast is planned for one shifted type. A new exponent discards it and multiply()
            // builds another, while neighbours with equal exponents share one.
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
        // When fStep returns false, nothing is written and the output part keeps what it held.
        if (!fStep(multiply(product, aValue), product)) return false;
        fhpReformatFat2Thin(aOut, &product, &fOutType);
        return true;
    }

    // Floating types go through double and ldexp: 0.75 with exponent 3 becomes 6. Fixed-point
    // values keep their stored integer and only change type: 5 with a fixed exponent of -4 is
    // 0.3125, and with a gain exponent of 2 it is read with -2 as 1.25. Rounding is then left to
    // the cast.
    tssvDiagnosticImpl* multiply(fxpScalarOversized& aProduct, fxpScalarOversized const& aValue)
    {
        if (isFloating(fOutType) || isFloating(fInType))
            return fhpConvertRwvDbl2Fat(fBlock, &aProduct, &fOutType,
                                        std::ldexp(fhpConvertFat2RwvDbl(&aValue, &fInType), fExponent),
                                        int(fChoices.rounding), int(fChoices.overflow));
        if (!fCast) {
            fShiftedType = shifted(fInType, fExponent, fOutType);
            fCast.emplace(fBlock, fOutType, fShiftedType, fChoices);
        }
        return castValue(*fCast, aProduct, aValue);
    }

    // The plain loops.

    /// `aLoop(first output element, its index, count)` returns how many elements it has written.
    template <class Loop> void walk(std::initializer_list<Operand*> aInputs, bool aIsPlain, Loop const& aLoop)
    {
        const auto computeRun = [&](std::uint64_t aStart, std::size_t aCount) {
            char* const out = outputAddress(fOut, fOutArray, aStart);
            // The loop runs while the arguments are evaluated, so logRun starts only after the
            // elements are written, and it gets the count actually done, which may be less than
            // aCount.
            return logRun(fBlock, out, fOutArray, aLoop(out, aStart, aCount));
        };
        walkElements(fBlock, fOutArray.numElements, aInputs, aIsPlain, computeRun,
                     [&](std::uint64_t aIndex) { return computeElement(aIndex); });
    }
    bool isFloatingGain() const { return fitsFloatingLanes(fOutType) && sameType(fOutType, fInType); }
    // Runs are used only if input and output are both real or both complex, so a complex run can
    // be treated as twice as many reals: 3 elements are 6 parts.
    std::size_t partsOf(std::size_t aCount) const { return fIn.isComplex() ? 2 * aCount : aCount; }

    /// With one exponent, the gain between fixed-point types is a cast and nothing else.
    void shiftAll(bool aMayBePlain)
    {
        // The operand below refers to this type and to a changed copy of the array's description,
        // so both locals have to live until walk() returns. Its runs are already cast to the
        // output type, which is why the loop only copies. The element road still reads the
        // unshifted fIn.
        const fxpDataTypeProp type = shifted(fInType, fExponent, fOutType);
        fxpArrayProp_tag array = fInArray;
        array.dataType = &type;
        Operand in(fBlock, fInData, array, fOutType, fChoices);
        walk({&in}, aMayBePlain && isPlain(fOutType) && in.prepareRuns({fOut, fOutArray}) && !in.isRepeated(),
             [&](char* aOut, std::uint64_t, std::size_t aCount) {
                 copyPlain(aOut, in.run(), partsOf(aCount), fOutType);
                 return aCount;
             });
    }

    /// One exponent for doubles or singles.
    void multiplyAll(bool aMayBePlain)
    {
        walk({&fIn},
             aMayBePlain && isFloatingGain() && isNormalExponent(fExponent) && fIn.prepareRuns({fOut, fOutArray}),
             [&](char* aOut, std::uint64_t, std::size_t aCount) {
                 const double factor = normalPowerOfTwo(fExponent);
                 withPlainFloating(fOutType, [&, run = fIn.run()]<class Value>(Plain<Value> aPlain) {
                     computeAll(partsOf(aCount), [=](std::size_t aIndex) {
                         aPlain.write(aOut, aIndex, Value(aPlain.read(run, aIndex) * factor));
                     });
                 });
                 return aCount;
             });
    }

    /// Real elements with an exponent each. They aren't vectorised, but need neither fat values nor a plan.
    void scaleEach(bool aMayBePlain)
    {
        // With no bias and equal slopes the two types differ by a power of two only, so the gain
        // is a pure shift of the stored integer. The 64-bit limit lets a stored value fit one
        // lane.
        const bool onlyShifts = isFixedPoint(fOutType) && isFixedPoint(fInType) &&
                                std::max(fOutType.wordLength, fInType.wordLength) <= 64 && fInType.bias == 0.0 &&
                                sameSlopeAndBias(fOutType, fInType);
        walk({&fIn},
             aMayBePlain && !fIn.isComplex() && (onlyShifts || isFloatingGain()) &&
                 fIn.prepareRuns({fOut, fOutArray}) && suitsFastRoad({fOut, fOutArray}, {{fExponents, fExponentArray}}),
             [&](char* aOut, std::uint64_t aStart, std::size_t aCount) {
                 Lane exponents[kBatch];
                 // The exponents are held in a fixed array, so a longer run is cut to one batch,
                 // and the returned count tells how far it got.
                 aCount = std::min(aCount, kBatch);
                 readExponents(exponents, aStart, aCount);
                 return onlyShifts ? shiftEach(aOut, exponents, aCount) : multiplyEach(aOut, exponents, aCount);
             });
    }

    /// Shifts each value left by its exponent plus a constant, and drops that constant again with rounding. So there is
    /// no branch on the direction of the shift, which the processor couldn't predict.
    std::size_t shiftEach(char* aOut, Lane const* aExponents, std::size_t aCount) const
    {
        // For a 16-bit input reach is 55, and the largest shift of 110 leaves 126 bits, which fit
        // Int128. With fixed exponents of -8 in and -4 out, offset is 51. A gain exponent of 3
        // gives up = 54, one less than reach, so a stored 5 becomes 2.5 before rounding.
        const std::int64_t reach = (126 - fInType.wordLength) / 2; // of a shift in either direction
        IntegerMap<Int128> rounding;
        rounding.setRounding(int(reach), fChoices.rounding);
        const std::int64_t offset = reach + fInType.fixedExponent - fOutType.fixedExponent;
        const Int128 least = mpr::minStored<Int128>(fOutType), greatest = mpr::maxStored<Int128>(fOutType);

        Lane values[kBatch];
        loadLanes(values, {fIn.run(), &fInType, fInArray.elementSize}, 0, aCount);
        std::size_t done = 0;
        for (; done < aCount; ++done) {
            const std::int64_t up = offset + aExponents[done];
            if (up < 0 || up > 2 * reach) break;
            // An unsigned 64-bit value with its top bit set looks negative in a lane. The detour
            // through uint64_t widens it with zeros instead of copies of the sign.
            const Int128 stored = isSigned(fInType) ? Int128{values[done]} : Int128{std::uint64_t(values[done])};
            const Int128 product = rounding.apply<false>(stored << up);
            // An overflow ends the batch before this element is stored, because the chosen
            // overflow handling and its report belong to the element road.
            if (product < least || product > greatest) break;
            values[done] = Lane(product);
        }
        storeLanes({aOut, &fOutType, fOutArray.elementSize}, 0, done, values);
        return done;
    }

    std::size_t multiplyEach(char* aOut, Lane const* aExponents, std::size_t aCount) const
    {
        return withPlainFloating(fOutType, [=, run = fIn.run()]<class Value>(Plain<Value> aPlain) {
            // The batch ends at the first exponent without a normal power of two, so
            // normalPowerOfTwo is called only for exponents that passed the test.
            return computeLeading(
                aCount, [=](std::size_t aIndex) { return !isNormalExponent(aExponents[aIndex]); },
                [=](std::size_t aIndex) {
                    aPlain.write(aOut, aIndex, Value(aPlain.read(run, aIndex) * normalPowerOfTwo(aExponents[aIndex])));
                });
        });
    }

    fxpBlockProperties* const fBlock;
    void* const fOut;
    fxpArrayProp_tag const& fOutArray;
    fxpDataTypeProp const& fOutType;
    void const* const fInData;
    fxpArrayProp_tag const& fInArray;
    fxpDataTypeProp const& fInType;
    char const* const fExponents;
    // Held by value, unlike the other descriptions, because the constructor alters it.
    fxpArrayProp_tag fExponentArray;
    fxpOperationChoices const& fChoices;

    Operand fIn;
    LoggedSteps fStep;
    fxpScalarOversized fZero = {}; ///< the imaginary part of a real input
    // The exponent for which fCast was built. computeElement compares against it before replacing
    // it.
    int fExponent = 0;
    fxpDataTypeProp fShiftedType = {};
    std::optional<CastRoads> fCast; ///< from the shifted type; kept until the exponent changes
};

} // namespace

tssvDiagnosticImpl* fxpPower2Gain(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray,
                                  void const* aIn, fxpArrayProp_tag const* aInArray, char const* aExponents,
                                  fxpArrayProp_tag const* aExponentArray, fxpOperationChoices const* aChoices)
{
    // The descriptions are dereferenced here, so none of them may be null. Power2Gain keeps
    // references to them and to the choices, which is fine because it lives only for the return
    // statement below.
    if (const auto stop = stopAtChecks(
            aBlock, "fxpConvert", {checkRoomForImaginary(*aOutArray, *aInArray), checkSameSize(*aOutArray, *aInArray)}))
        return *stop;
    return Power2Gain(aBlock, aOut, *aOutArray, aIn, *aInArray, aExponents, *aExponentArray, *aChoices).run();
}
