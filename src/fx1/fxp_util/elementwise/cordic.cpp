/*
 * Computes sines, cosines, complex exponentials, four-quadrant angles and polar-to-Cartesian
 * conversions over arrays by turning a point step by step through table angles. The entry points
 * check the descriptors, wrap inputs in readers, name outputs as destinations and pass two ways of
 * computing to a shared writer. The lane way handles batches where types and memory suit it; the
 * element way, through a kernel, takes marked lanes and what follows an error held by the block.
 * Both ways have to agree in results and logging order, so a change to one needs its match in the
 * other.
 */
#include <ktvarnex/fx1/fxp_util/elementwise/cordic.h>

#include "fx1/fxp_util/elementwise/blockIdentifier.h"
#include "fx1/fxp_util/elementwise/cordicKernels.h"
#include "fx1/fxp_util/elementwise/cordicLanes.h"
#include "fx1/fxp_util/elementwise/elementLoop.h"
#include "type_basic/container.h"
#include "util/FunctionRef.h"

#include <ktvarnex/fx1/fxp_util/scalar/scalarConversions.h>
#include <ktvarnex/fx1/fxp_util/scalar/scalarProducts.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace {

/// Checks the sizes of all inputs, then their complexity, then their scalings. The output comes before the inputs.
template <class... Inputs>
void checkArrays(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut, bool aIsOutReal, Inputs const&... aInputs)
{
    const auto check = [&](char const* aMessageId, auto... aHasFailed) {
        if ((aHasFailed || ...)) (throwFailedCheck(aBlock, aMessageId, aHasFailed), ...);
    };
    check("fxpSqrt_inputoutputmismatchsize", differsInSize(aInputs, aOut.numElements)...);
    // A complex output is refused only where the operation writes one part an element; where it
    // writes two, `withParts` sets the flag itself.
    check("fxpCordic_complexinputnotsupported", aIsOutReal && aOut.isComplex != 0, (aInputs.isComplex != 0)...);
    check("fxpCordic_slopebiasscaledinputnotsupported", !isBinaryPoint(*aOut.dataType),
          !isBinaryPoint(*aInputs.dataType)...);
}

void checkAngle(fxpBlockProperties* aBlock, fxpScalarOversized const& aAngle, fxpDataTypeProp const& aType)
{
    // The range is tested on the real-world value, whatever type stores it. The kernel's reduction
    // takes back at most one full turn, so an angle has to pass here before it is rotated.
    if (!isCordicAngle(fhpConvertFat2RwvDbl(&aAngle, &aType)))
        throwIfAny(FixPt_ReportDiagnosticError(
            aBlock, Tessaril::blocks::CordicAngleOutOfRange(getBlockUStrIdentifier(aBlock))));
}

void checkFinite(fxpBlockProperties* aBlock, fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    throwFailedCheck(aBlock, "fxpCordic_inputisInforNaN", isDoubleOrSingle(aType) && !std::isfinite(aValue.FltPt));
}

/// An input, which counts as real whatever its flag says.
struct Input {
    // The reader is built from the member `array`, so `array` has to stay declared before it.
    // `type` refers to the caller's data type, which must outlive this object.
    Input(void const* aData, fxpArrayProp_tag const& aArray)
        : data(aData), array(asReal(aArray)), type(*aArray.dataType), reader(aData, array)
    {
    }
    ArrayView view() const { return {data, array}; }
    Strided places() const { return realParts(data, array); }
    /// An index past the end returns the last element.
    fxpScalarOversized const& at(std::uint64_t aIndex)
    {
        // The returned reference leads to the reader's own value, which the next move overwrites.
        reader.moveTo(aIndex);
        return reader.real;
    }

    void const* const data;
    const fxpArrayProp_tag array;
    fxpDataTypeProp const& type;
    ElementReader reader;
};

/// Where the x or the y of each element goes, and whose log it enters.
struct Destination {
    // Picks y, held in the imaginary lanes, if set, and otherwise x, held in the real lanes. A
    // single result such as an angle is delivered as x.
    bool isY;
    void* data;
    fxpBlockProperties* block;
};

/// The output's descriptor with as many parts an element as the operation writes.
fxpArrayProp_tag withParts(fxpArrayProp_tag aArray, bool aHasTwo)
{
    aArray.isComplex = aHasTwo;
    return aArray;
}

void* imaginaryPartOf(void* aOut, fxpArrayProp_tag const& aArray)
{
    // The parts of a complex element lie side by side, and `elementSize` is the size of one. With
    // 2-byte parts the imaginary ones start at bytes 2, 6 and 10, so the stride of the complex
    // array works from this address too.
    return static_cast<char*>(aOut) + aArray.elementSize;
}

/// Computes, writes and logs all elements in order. With `aSuitsLanes`, `aOnLanes` computes them batch by batch, and
/// `aElement` only those that it marks and those that follow an error which the block holds.
void writeResults(fxpBlockProperties* aBlock, fxpArrayProp_tag const& aArray,
                  std::span<const Destination> aDestinations, bool aSuitsLanes, LaneFunction aOnLanes,
                  FunctionRef<CordicPoint(std::uint64_t)> aElement)
{
    const auto writeElement = [&](std::uint64_t aIndex) {
        // The point is complete before the first write, so an exception leaves this element
        // unwritten in all destinations.
        CordicPoint point = aElement(aIndex);
        for (auto const& [isY, data, block] : aDestinations) {
            fxpScalarOversized& value = isY ? point.y : point.x;
            fhpReformatFat2Thin(outputAddress(data, aArray, aIndex), &value, aArray.dataType);
            fxpLogUpdateMinMax(block, &value, aArray.dataType);
        }
    };
    const auto writeLanes = [&](LaneBatch const& aBatch, std::size_t aFirst, std::size_t aEnd) {
        bool logs = false;
        for (auto const& [isY, data, block] : aDestinations) {
            storeLanes(realParts(data, aArray), aBatch.start + aFirst, aEnd - aFirst,
                       (isY ? aBatch.imaginary : aBatch.real) + aFirst);
            logs = logs || logsValues(block);
        }
        // Logging reads the values back from the outputs, so it waits until all destinations of
        // the run are stored. It goes by element and then by destination, the order in which
        // `writeElement` logs.
        for (std::size_t lane = aFirst; logs && lane < aEnd; ++lane)
            for (auto const& [isY, data, block] : aDestinations)
                fxpLogUpdateMinMaxSc(block, outputAddress(data, aArray, aBatch.start + lane), aArray.dataType);
    };

    std::uint64_t index = 0;
    // An error in the block ends the lane way for good: the casts of the element way then write
    // nothing, which lanes wouldn't reproduce.
    while (aSuitsLanes && index < aArray.numElements && !holdsError(aBlock)) {
        LaneBatch batch(nullptr, LaneBatch::Duty::marks, index,
                        std::min<std::uint64_t>(aArray.numElements - index, kLanes));
        aOnLanes(batch);
        Lane const* const marks = batch.marks();
        // After each pass the index is the first element not yet written, so the element loop
        // below can go on from there. With 8 lanes and only lane 3 marked, the first pass stores
        // lanes 0 to 2 and computes element 3 alone, and the second stores lanes 4 to 7. If
        // element 3 leaves an error in the block, the loop below starts at element 4.
        for (std::size_t lane = 0; lane < batch.count && !holdsError(aBlock); index = batch.start + lane) {
            const std::size_t first = lane;
            if (marks == nullptr) lane = batch.count;
            while (lane < batch.count && marks[lane] == 0) ++lane;
            if (lane != first) writeLanes(batch, first, lane);
            if (lane < batch.count) writeElement(batch.start + lane++);
        }
    }
    for (; index < aArray.numElements; ++index) writeElement(index);
}

} // namespace

void fxpCordicSinCos(fxpBlockProperties* aBlock, fxpBlockProperties* aCosineBlock, void* aFirstOut, void* aSecondOut,
                     fxpArrayProp_tag const* aOutArray, void const* aAngles, fxpArrayProp_tag const* aAngleArray,
                     fxpDataTypeProp const* aTableType, void const* aGain, void const* aTable,
                     fxpOperationChoices const* aChoices, int aMode, unsigned int aIterations)
{
    enum Mode { kSine, kCosine, kBoth, kExponential };
    checkArrays(aBlock, *aOutArray, aMode != kExponential, *aAngleArray);
    // An unknown mode or an empty output does nothing, but only after the checks, so mismatched
    // arrays are still reported.
    if (aMode < kSine || aMode > kExponential || aOutArray->numElements == 0) return;

    const fxpArrayProp_tag outArray = withParts(*aOutArray, aMode == kExponential);
    const CordicCall call = {aBlock, *outArray.dataType, *aTableType, aTable, *aChoices, aIterations};
    Input angles(aAngles, *aAngleArray);
    fxpScalarOversized gain;
    fhpReformatThin2Fat(&gain, aTableType, aGain);
    // The gain arrives in the table's type but serves as the starting x, which has the output's
    // type. If the two differ in kind, its value is converted. Otherwise a stored integer is taken
    // over as it is, with no rescaling, so the scalings have to agree for the gain to keep its
    // value.
    if (isFloating(*aTableType) != isFloating(call.outType) || isTrueFloat(*aTableType) != isTrueFloat(call.outType))
        throwIfAny(fhpFsoConvertFat2Fat(aBlock, &gain, &call.outType, gain, aTableType, FXP_ROUND_NEAR,
                                        FXP_OVERFLOW_SATURATE));
    else if (holdsStoredInteger(call.outType))
        storeBits(gain, call.outType, loadBits(gain));

    const Destination both[] = {
        {true, aMode == kExponential ? imaginaryPartOf(aFirstOut, outArray) : aFirstOut, aBlock},
        {false, aMode == kExponential ? aFirstOut : aSecondOut, aMode == kBoth ? aCosineBlock : aBlock}};
    // `kSine` takes the first entry, y into `aFirstOut`, and `kCosine` the second, x into
    // `aSecondOut`. The other two modes take both entries.
    const std::span destinations(both + (aMode == kCosine), aMode >= kBoth ? 2 : 1);

    LaneRotation lanes;
    const bool isPrepared = lanes.prepare(call, angles.type);

    if (isPrepared && isFixedPoint(call.outType) && isSingleStep(aBlock, outArray, angles.type, angles.array) &&
        !logsValues(both[1].block)) {
        Lane x = laneOf(gain, call.outType), y = 0;
        // x and y are local and nothing is written before the rotation succeeds, so a refusal
        // falls through to the general way, which starts again from the gain.
        if (lanes.rotate(x, y, Lane(readStored(aAngles, angles.type)))) {
            for (Destination const& destination : destinations)
                writeContainer(destination.data, call.outType.wordLength, Uint128(destination.isY ? y : x));
            return;
        }
    }

    const ArrayView first = {aFirstOut, outArray}, second = {aSecondOut, outArray};
    // In `kBoth` the second output is also held against the first: lanes store a whole run in one
    // before touching the other, whereas the element way alternates, which matters if they
    // overlap.
    const bool suitsLanes = isPrepared && suitsFastRoad(aMode == kCosine ? second : first, {angles.view()}) &&
                            (aMode != kBoth || (suitsFastRoad(second, {angles.view()}) &&
                                                suitsFastRoad(second, {first}, Reading::anyOrder)));
    const auto onLanes = [&](LaneBatch& aBatch) {
        alignas(64) Lanes laneAngles;
        aBatch.load(laneAngles, angles.places());
        // Step i lengthens the vector by sqrt(1 + 4^-i), about 1.6468 over many steps. A gain of
        // about 0.6073 therefore ends at length 1, and the parts are the cosine and sine
        // themselves.
        std::fill_n(aBatch.real, aBatch.count, laneOf(gain, call.outType));
        lanes.rotate(aBatch, laneAngles);
    };
    std::optional<CordicKernel> kernel; // planned for the first element that needs it
    writeResults(aBlock, outArray, destinations, suitsLanes, onLanes, [&](std::uint64_t aIndex) {
        fxpScalarOversized const& angle = angles.at(aIndex);
        // The check comes before the planning, so a bad first angle is reported ahead of a failure
        // to plan.
        checkAngle(aBlock, angle, angles.type);
        if (!kernel) kernel.emplace(call, call.outType);
        return kernel->rotate(gain, angle, angles.type);
    });
}

void fxpCordicATan2(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const* aOutArray, void const* aY,
                    void const* aX, fxpArrayProp_tag const* aYArray, fxpArrayProp_tag const* aXArray,
                    void const* aTable, fxpDataTypeProp const* aTableType, fxpOperationChoices const* aChoices,
                    unsigned int aIterations)
{
    checkArrays(aBlock, *aOutArray, true, *aYArray, *aXArray);
    const fxpArrayProp_tag outArray = asReal(*aOutArray);
    const CordicCall call = {aBlock, *outArray.dataType, *aTableType, aTable, *aChoices, aIterations};
    Input y(aY, *aYArray), x(aX, *aXArray);
    const Destination destinations[] = {{false, aOut, aBlock}};

    LaneVectoring lanes;
    const bool suitsLanes =
        suitsFastRoad({aOut, outArray}, {y.view(), x.view()}) && lanes.prepare(call, x.type, y.type);
    const auto onLanes = [&](LaneBatch& aBatch) {
        aBatch.load(aBatch.real, x.places());
        aBatch.load(aBatch.imaginary, y.places());
        lanes.findAngles(aBatch);
    };
    std::optional<CordicKernel> kernel;
    writeResults(aBlock, outArray, destinations, suitsLanes, onLanes, [&](std::uint64_t aIndex) {
        const CordicPoint point = {x.at(aIndex), y.at(aIndex)};
        checkFinite(aBlock, point.y, y.type);
        checkFinite(aBlock, point.x, x.type);
        // The vector type follows from the type of y alone; the kernel casts x into it.
        if (!kernel) kernel.emplace(call, fxpCordicVectorType(y.type));
        return CordicPoint{kernel->angleOf(point, x.type, y.type)};
    });
}

void fxpCordicPol2Cart(fxpBlockProperties* aBlock, fxpBlockProperties*, void* aOut, fxpArrayProp_tag const* aOutArray,
                       void const* aMagnitudes, fxpArrayProp_tag const* aMagnitudeArray, void const* aAngles,
                       fxpArrayProp_tag const* aAngleArray, void const* aGain, fxpDataTypeProp const* aGainType,
                       void const* aTable, fxpDataTypeProp const* aTableType, fxpOperationChoices const* aChoices,
                       unsigned int aIterations, bool aCorrectsGain)
{
    // Both ways bring the magnitudes into the output's type with these choices. The caller's
    // choices apply to the turns and to the product with the gain.
    constexpr fxpOperationChoices kForMagnitudes = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    checkArrays(aBlock, *aOutArray, false, *aAngleArray, *aMagnitudeArray);
    if (aOutArray->numElements == 0) return;

    const fxpArrayProp_tag outArray = withParts(*aOutArray, true);
    fxpDataTypeProp const& type = *outArray.dataType;
    const CordicCall call = {aBlock, type, *aTableType, aTable, *aChoices, aIterations};
    Input angles(aAngles, *aAngleArray), magnitudes(aMagnitudes, *aMagnitudeArray);
    fxpScalarOversized gain = {};
    // `aGain` and `aGainType` are used only with `aCorrectsGain`. Without it the result keeps the
    // length that the turns add.
    if (aCorrectsGain) fhpReformatThin2Fat(&gain, aGainType, aGain);
    const Destination destinations[] = {{false, aOut, aBlock}, {true, imaginaryPartOf(aOut, outArray), aBlock}};

    const std::optional<LaneCast> castMagnitude = cordicCast(type, magnitudes.type, kForMagnitudes);
    const std::optional<LaneProduct> correction =
        aCorrectsGain ? cordicProduct(type, *aGainType, *aChoices) : std::nullopt;
    LaneRotation lanes;
    const bool suitsLanes = castMagnitude && (correction || !aCorrectsGain) &&
                            suitsFastRoad({aOut, outArray}, {angles.view(), magnitudes.view()}) &&
                            lanes.prepare(call, angles.type);
    const auto onLanes = [&](LaneBatch& aBatch) {
        alignas(64) Lanes laneAngles, gains, uncorrected;
        aBatch.load(laneAngles, angles.places());
        aBatch.load(aBatch.real, magnitudes.places());
        aBatch.cast(aBatch.real, *castMagnitude);
        lanes.rotate(aBatch, laneAngles);
        if (!correction) return;
        std::fill_n(gains, aBatch.count, laneOf(gain, *aGainType));
        // The gain is applied after the turns here. Until then a magnitude of 1 has grown to about
        // 1.6468, which the output's type has to hold as well, or the overflow choice acts.
        for (Lane* const part : {aBatch.real, aBatch.imaginary}) {
            std::copy_n(part, aBatch.count, uncorrected);
            aBatch.multiply(part, uncorrected, gains, *correction);
        }
    };
    fxpScalarOversized length = {};
    std::optional<CordicKernel> kernel;
    writeResults(aBlock, outArray, destinations, suitsLanes, onLanes, [&](std::uint64_t aIndex) {
        // `moveTo` tells whether the reader took up a new element. If not, as with one magnitude
        // for all angles, the earlier length still holds, so it lives outside this function. It is
        // cleared first because a cast writes nothing while the block holds an error, and the
        // previous magnitude would remain.
        if (magnitudes.reader.moveTo(aIndex)) {
            length = {};
            throwIfAny(fhpFsoConvertFat2Fat(aBlock, &length, &type, magnitudes.reader.real, &magnitudes.type,
                                            int(kForMagnitudes.rounding), int(kForMagnitudes.overflow)));
        }
        fxpScalarOversized const& angle = angles.at(aIndex);
        checkAngle(aBlock, angle, angles.type);
        if (!kernel) kernel.emplace(call, type);
        CordicPoint point = kernel->rotate(length, angle, angles.type);
        if (aCorrectsGain)
            for (fxpScalarOversized* const part : {&point.x, &point.y})
                throwIfAny(fhpFsoMultiply(aBlock, part, &type, *part, &type, gain, aGainType, int(aChoices->rounding),
                                          int(aChoices->overflow)));
        return point;
    });
}
