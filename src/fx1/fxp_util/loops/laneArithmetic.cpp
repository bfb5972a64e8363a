#include "fx1/fxp_util/loops/laneArithmetic.h"

#include "client/clientQueries.h"
#include "client/logIntegers.h"
#include "dataTypeUtil/selectionSteps.h"
#include "fx1/fxp_util/loops/BlockLog.h"
#include "fx1/fxp_util/loops/blockArithmetic.h"
#include "fx1/fxp_util/scalar/ReciprocalPlan.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/roundedQuotient.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>
#include <array>
#include <bit>
#include <limits>

namespace {

// Which calls suit lanes, and with which constants.

/// What the element road logs of each output element: one value, or several steps.
enum class Logged { oneValue, steps };

/// Whether lanes leave the log of the element road. They log step by step for many elements, so with several steps the
/// order changes. That shows in a list of the values, and in which of 0 and -0 becomes a floating minimum or maximum.
bool logsAlike(fxpBlockProperties const* aBlock, fxpArrayProp_tag const& aOut, Logged aLogged)
{
    return !logsValues(aBlock) ||
           (BlockLog::suits(aBlock, aOut) &&
            (aLogged == Logged::oneValue || (isFixedPoint(*aOut.dataType) && !logKeepsOrder(aBlock))));
}

/// All that doesn't depend on the types. A real output of a complex input has failed a check that was let pass.
bool suitsLanes(fxpBlockProperties const* aBlock, ArrayView aOut, std::initializer_list<ArrayView> aInputs,
                Logged aLogged, Reading aReading = Reading::inStep)
{
    const bool isComplex = std::ranges::any_of(aInputs, [](ArrayView aIn) { return aIn.array.isComplex != 0; });
    return (aOut.array.isComplex != 0 || !isComplex) && suitsFastRoad(aOut, aInputs, aReading) &&
           logsAlike(aBlock, aOut.array, isComplex ? Logged::steps : aLogged);
}

bool fitsLanesUnbiased(fxpDataTypeProp const& aType) { return fitsLanes(aType) && aType.bias == 0.0; }

/// As the number of terms: they are added to whatever the output holds.
constexpr std::uint64_t kAnyTotal = std::numeric_limits<std::uint64_t>::max();

/// The range of an output that receives a sum of `aTerms` values of magnitudes up to 2^aBits. A signed output of 64
/// bits is longer than lanes allow, but serves where no sum can grow beyond them.
std::optional<LaneRange> rangeOfSums(fxpDataTypeProp const& aOut, fxpModeOverflow aOverflow, std::int64_t aBits,
                                     std::uint64_t aTerms)
{
    const bool isRoomy = isFixedPoint(aOut) && isSigned(aOut) && aOut.wordLength == 64 &&
                         std::max<std::int64_t>(aBits, 0) + std::bit_width(aTerms - 1) <= kLaneBits;
    if (aOut.bias != 0.0 || !(fitsLanes(aOut) || isRoomy)) return {};
    return LaneRange(aOut, aOverflow);
}

/// The cast of a term into the type of its sum.
std::optional<LaneCast> termCast(UnaryOperands const& aOperands, std::uint64_t aTerms)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &in = *aOperands.inArray.dataType;
    fxpOperationChoices const& choices = aOperands.choices;
    if (fitsFloatingLanes(out) && fitsFloatingLanes(in)) return LaneCast{{}, {out, choices.overflow}};
    if (!fitsLanes(in) || !sameSlopeAndBias(out, in)) return {};
    const std::int64_t up = std::int64_t{in.fixedExponent} - out.fixedExponent;
    const auto range = rangeOfSums(out, choices.overflow, magnitudeBits(in) + up, aTerms);
    return range ? LaneCast::shift(magnitudeBits(in), up, choices.rounding, *range) : std::nullopt;
}

/// The exponent of a net slope that only moves the binary point of a result. Slope adjustments lie in [1, 2), so these
/// three are all there are. `ProductPlan` first stores the net slope in the output's word, which needs a value bit.
std::optional<int> exponentOfNetSlope(double aSlope, fxpDataTypeProp const& aOut)
{
    if (aSlope == 1.0) return 0;
    if (magnitudeBits(aOut) == 0 || (aSlope != 0.5 && aSlope != 2.0)) return {};
    return aSlope == 2.0 ? 1 : -1;
}

/// The products of two inputs in the type of an output that receives a sum of `aTerms` of them.
std::optional<LaneProduct> laneProduct(BinaryOperands const& aOperands, std::uint64_t aTerms)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &first = *aOperands.firstArray.dataType,
                          &second = *aOperands.secondArray.dataType;
    fxpOperationChoices const& choices = aOperands.choices;
    if (fitsFloatingLanes(out) && fitsFloatingLanes(first) && fitsFloatingLanes(second))
        return LaneProduct{{{}, {out, choices.overflow}}};
    if (!fitsLanesUnbiased(first) || !fitsLanesUnbiased(second)) return {};
    const auto netExponent = exponentOfNetSlope(
        out.slopeAdjustmentFactor / (first.slopeAdjustmentFactor * second.slopeAdjustmentFactor), out);
    if (!netExponent) return {};

    const std::int64_t exponent = std::int64_t{first.fixedExponent} + second.fixedExponent - *netExponent;
    const int bits = magnitudeBits(first) + magnitudeBits(second);
    const std::int64_t up = exponent - out.fixedExponent;
    const auto range = rangeOfSums(out, choices.overflow, bits + up, aTerms);
    if (const auto cast = range ? LaneCast::shift(bits, up, choices.rounding, *range) : std::nullopt)
        return LaneProduct{*cast};

    // A product that isn't added to anything only has to fit the 64 bits of a lane.
    const bool isOnlyStored = aTerms == 1 && isFixedPoint(out) && out.wordLength <= 64 && out.bias == 0.0;
    if ((!range && !isOnlyStored) || exponent != int(exponent)) return {};
    const fxpDataTypeProp productType =
        makeFixedPoint(isSigned(first) || isSigned(second), first.wordLength + second.wordLength, int(exponent));
    return LaneProduct{{{}, {out, choices.overflow}}, {{productType, out, castRounding(int(choices.rounding))}}};
}

/// Dividends of magnitudes up to 2^aBits, times 2^aUp, by the stored integers of a type.
std::optional<LaneDivision> integerDivision(fxpBlockProperties* aBlock, fxpDataTypeProp const& aOut, int aBits,
                                            std::int64_t aUp, fxpDataTypeProp const& aDivisor,
                                            fxpOperationChoices const& aChoices)
{
    // With a divisor that is four times as large as any dividend, a still larger one changes no rounding.
    const std::int64_t dividendUp = std::max<std::int64_t>(aUp, 0),
                       divisorUp = std::clamp<std::int64_t>(-aUp, 0, aBits + 2);
    const std::int64_t bits = std::max(aBits + dividendUp, magnitudeBits(aDivisor) + divisorUp);
    if (bits > kLaneBits) return {};

    LaneDivision division = {{aOut, aChoices.overflow}, int(dividendUp), int(divisorUp)};
    const bool floors = aChoices.rounding == FXP_ROUND_SIMPLEST &&
                        hardwareOf(clientOrNull(aBlock)).getHWIntDivRndMode() == HW_ROUND_FLOOR;
    division.rounding.setRounding(2, mpr::quotientRounding(aChoices.rounding, floors));
    // Below 2^53 no quotient of doubles is rounded up to the next integer.
    division.fitsDoubles = bits < std::numeric_limits<double>::digits;
    return division;
}

std::optional<LaneDivision> laneDivision(BinaryOperands const& aOperands)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &first = *aOperands.firstArray.dataType,
                          &second = *aOperands.secondArray.dataType;
    if (fitsFloatingLanes(out) && fitsFloatingLanes(first) && fitsFloatingLanes(second))
        return LaneDivision{.range = {out, aOperands.choices.overflow},
                            .keepsNaNs = aOperands.firstArray.isComplex != 0};
    if (!fitsLanesUnbiased(out) || !fitsLanesUnbiased(first) || !fitsLanesUnbiased(second)) return {};
    const auto netExponent =
        exponentOfNetSlope(out.slopeAdjustmentFactor * second.slopeAdjustmentFactor / first.slopeAdjustmentFactor, out);
    if (!netExponent) return {};
    const std::int64_t up = std::int64_t{first.fixedExponent} - *netExponent - second.fixedExponent - out.fixedExponent;
    return integerDivision(aOperands.block, out, magnitudeBits(first), up, second, aOperands.choices);
}

// Steps that the operations share.

/// Where the elements of an array lie, in the order in which an operation takes them.
struct Elements {
    Strided real;
    std::size_t imaginaryOffset; ///< 0 for a real array

    /// In their own order, a single element repeated.
    Elements(void const* aData, fxpArrayProp_tag const& aArray)
        : real(realParts(aData, aArray)), imaginaryOffset(aArray.isComplex != 0 ? aArray.elementSize : 0)
    {
    }
    /// In another order, given in elements as `Strided` gives it in bytes.
    Elements reordered(std::uint64_t aStep, std::uint64_t aLineLength = 0, std::uint64_t aLineStep = 0) const
    {
        if (aLineLength == 1) return reordered(aLineStep);
        Elements other = *this;
        other.real = {real.data, real.type, aStep * real.step, aLineLength, aLineStep * real.step};
        return other;
    }
    Elements shifted(std::size_t aBytes) const
    {
        Elements other = *this;
        other.real.data += aBytes;
        return other;
    }
    bool isComplex() const { return imaginaryOffset != 0; }

    /// Leaves the imaginary lanes alone for a real array.
    void load(LaneBatch const& aBatch, Lane* aReal, Lane* aImaginary) const
    {
        aBatch.load(aReal, real);
        if (isComplex()) aBatch.load(aImaginary, real.shifted(imaginaryOffset));
    }
};

/// Real or complex values between the passes.
struct Values {
    alignas(64) Lanes real, imaginary;
};

/// All bits are 0 in the zero of every type that takes lanes.
void setZero(LaneBatch const& aBatch, Lane* aLanes) { std::fill_n(aLanes, aBatch.count, 0); }

/// The terms of a sum: input elements, cast into the type of the output.
class TermCaster {
public:
    TermCaster(UnaryOperands const& aOperands, LaneCast const& aCast)
        : fCast(aCast), fLoggingType(*aOperands.outArray.loggingDataType),
          fChangesNothing(extends(*aOperands.outArray.dataType, *aOperands.inArray.dataType))
    {
    }
    void load(LaneBatch& aBatch, Lane* aReal, Lane* aImaginary, Elements const& aIn) const
    {
        aIn.load(aBatch, aReal, aImaginary);
        cast(aBatch, aReal);
        if (aIn.isComplex()) cast(aBatch, aImaginary);
    }

private:
    void cast(LaneBatch& aBatch, Lane* aLanes) const
    {
        if (!fChangesNothing) aBatch.cast(aLanes, fCast);
        aBatch.log(aLanes, fLoggingType);
    }

    LaneCast const& fCast;
    fxpDataTypeProp const& fLoggingType;
    const bool fChangesNothing;
};

/// Adds terms to the results of a batch, and logs the sums.
struct Adder {
    LaneRange const& range;
    fxpDataTypeProp const& loggingType;
    bool isComplex; ///< of the terms
    bool isSubtracted = false;

    void add(LaneBatch& aBatch, Values const& aTerms) const
    {
        aBatch.add(aBatch.real, aTerms.real, range, isSubtracted);
        aBatch.log(aBatch.real, loggingType);
        if (!isComplex) return;
        aBatch.add(aBatch.imaginary, aTerms.imaginary, range, isSubtracted);
        aBatch.log(aBatch.imaginary, loggingType);
    }
    /// Adds the results of a batch of terms, one after the other, to a single total. The first term of a new sum is not
    /// added but becomes the total, and so isn't logged again.
    void addInOrder(LaneBatch& aTerms, Lane& aReal, Lane& aImaginary, bool aStartsAnew) const
    {
        const auto addPart = [&](Lane& aTotal, Lane* aLanes) {
            const std::size_t first = aStartsAnew;
            LaneBatch added = aTerms.forTerms(0, aTerms.count - first);
            aTotal = added.addInOrder(aStartsAnew ? aLanes[0] : aTotal, aLanes + first, range, isSubtracted);
            added.log(aLanes + first, loggingType);
            aTerms.takeMarks(0, added);
        };
        addPart(aReal, aTerms.real);
        if (isComplex) addPart(aImaginary, aTerms.imaginary);
    }
};

/// Multiplies elements, real or complex, with the steps and logs of the element road.
struct LaneMultiplier {
    LaneProduct const& product;
    fxpArrayProp_tag const& out;
    std::vector<double>* collected = nullptr;

    /// Products of two complex elements are logged in the output's own type.
    void multiply(LaneBatch& aBatch, Lane* aReal, Lane* aImaginary, Elements const& aFirst,
                  Elements const& aSecond) const
    {
        const bool areComplex = aFirst.isComplex() && aSecond.isComplex();
        const auto log = [&](Lane const* aLanes) {
            aBatch.log(aLanes, areComplex ? *out.dataType : *out.loggingDataType, collected);
        };
        const auto multiply = [&](Lane* aOut, Lane const* aLeft, Lane const* aRight) {
            aBatch.multiply(aOut, aLeft, aRight, product);
            log(aOut);
        };
        Values first, second;
        aFirst.load(aBatch, first.real, first.imaginary);
        aSecond.load(aBatch, second.real, second.imaginary);
        multiply(aReal, first.real, second.real);
        if (aSecond.isComplex())
            multiply(aImaginary, first.real, second.imaginary);
        else if (aFirst.isComplex())
            multiply(aImaginary, first.imaginary, second.real);
        if (!areComplex) return;

        const auto addProduct = [&](Lane* aTotal, Lane const* aRight, bool aIsSubtracted) {
            alignas(64) Lanes part;
            multiply(part, first.imaginary, aRight);
            aBatch.add(aTotal, part, product.cast.range, aIsSubtracted);
            log(aTotal);
        };
        addProduct(aReal, second.imaginary, true);
        addProduct(aImaginary, second.real, false);
    }

    /// conj(first) * second. Each step logs the part that it works for, as that stands then.
    void multiplyConjugated(LaneBatch& aBatch, Lane* aReal, Lane* aImaginary, Elements const& aFirst,
                            Elements const& aSecond) const
    {
        if (!aFirst.isComplex()) return multiply(aBatch, aReal, aImaginary, aFirst, aSecond);

        Values first, second;
        aFirst.load(aBatch, first.real, first.imaginary);
        aSecond.load(aBatch, second.real, second.imaginary);
        const auto addProduct = [&](Lane* aTotal, Lane const* aRight, bool aIsSubtracted) {
            alignas(64) Lanes part;
            aBatch.multiply(part, first.imaginary, aRight, product);
            aBatch.log(aTotal, *out.loggingDataType);
            aBatch.add(aTotal, part, product.cast.range, aIsSubtracted);
            aBatch.log(aTotal, *out.loggingDataType);
        };
        aBatch.multiply(aReal, first.real, second.real, product);
        aBatch.log(aReal, *out.loggingDataType);
        if (aSecond.isComplex()) {
            addProduct(aReal, second.imaginary, false);
            aBatch.multiply(aImaginary, first.real, second.imaginary, product);
        } else {
            setZero(aBatch, aImaginary);
        }
        aBatch.log(aImaginary, *out.loggingDataType);
        addProduct(aImaginary, second.real, true);
    }
};

/// An input of a sum with many terms for each output element.
struct Runs {
    Elements firsts; ///< the first element of each run
    Elements first;  ///< all elements of the first run

    /// One element of each run.
    Elements across(std::uint64_t aTerm) const { return firsts.shifted(first.real.offsetOf(aTerm)); }
    /// All elements of one run.
    Elements along(std::uint64_t aRun) const { return first.shifted(firsts.real.offsetOf(aRun)); }
};

/// Sums of `length` terms each: along a dimension, or in a dot or matrix product. Every output adds its terms in their
/// order. Only the number of its wraps or saturations matters, since it isn't written before the last one.
template <std::size_t kInputs> struct Reduction {
    std::array<Runs, kInputs> inputs;
    std::uint64_t length;
    Adder adder;
    bool startsAnew;
    bool sumsMachineIntegers = false; ///< the terms are those of the only input, and `sumLeadingBlocks` takes them

    /// Adds to the results of a batch. `aTerms(batch, real, imaginary, elements of each input)` computes terms.
    template <class Terms> void addTo(LaneBatch& aOutputs, Terms const& aTerms) const
    {
        // The lanes are either the outputs or the terms of one output, whichever fills them better.
        constexpr std::size_t kFew = 32, kWorthARun = 64;
        const bool areSideBySide = std::ranges::all_of(inputs, [](Runs const& aRuns) {
            Strided const& run = aRuns.first.real;
            return run.step <= 2 * std::size_t(fxpDataTypeProp_GetSize(run.type));
        });
        if ((aOutputs.count < kFew && length > aOutputs.count) || (length >= kWorthARun && areSideBySide)) {
            for (std::size_t lane = 0; lane < aOutputs.count; ++lane) addAlong(aOutputs, lane, aTerms);
            return;
        }
        Values terms;
        for (std::uint64_t term = 0; term < length; ++term) {
            const auto compute = [&](Lane* aReal, Lane* aImaginary) {
                std::apply([&](auto const&... aIn) { aTerms(aOutputs, aReal, aImaginary, aIn.across(term)...); },
                           inputs);
            };
            if (startsAnew && term == 0) {
                compute(aOutputs.real, aOutputs.imaginary);
            } else {
                compute(terms.real, terms.imaginary);
                adder.add(aOutputs, terms);
            }
        }
    }

private:
    template <class Terms> void addAlong(LaneBatch& aOutputs, std::size_t aLane, Terms const& aTerms) const
    {
        const std::uint64_t run = aOutputs.start + aLane;
        std::uint64_t start = 0;
        if (sumsMachineIntegers) {
            const Strided in = inputs[0].along(run).real;
            if (startsAnew) aOutputs.real[aLane] = 0;
            start = sumLeadingBlocks(aOutputs.real[aLane], adder.range.greatest, in.data, *in.type, length);
        }
        for (; start < length; start += kLanes) {
            LaneBatch terms = aOutputs.forTerms(start, std::min<std::uint64_t>(length - start, kLanes));
            std::apply([&](auto const&... aIn) { aTerms(terms, terms.real, terms.imaginary, aIn.along(run)...); },
                       inputs);
            adder.addInOrder(terms, aOutputs.real[aLane], aOutputs.imaginary[aLane], startsAnew && start == 0);
            aOutputs.takeMarks(aLane, terms);
        }
    }
};

/// Runs a computation whose results are only complex if an input is. Imaginary parts that no input reaches become 0.
tssvDiagnosticImpl* runInStep(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray,
                              bool aAreResultsComplex, LaneFunction aCompute, ElementFunction aElement)
{
    if (aOutArray.isComplex == 0 || aAreResultsComplex) return runLanes(aBlock, aOut, aOutArray, aCompute, aElement);
    const auto compute = [&](LaneBatch& aBatch) {
        aCompute(aBatch);
        setZero(aBatch, aBatch.imaginary);
    };
    return runLanes(aBlock, aOut, aOutArray, compute, aElement);
}

/// How many real products go into one part of a sum of `aCount` products of elements.
std::uint64_t realTerms(BinaryOperands const& aOperands, std::uint64_t aCount)
{
    return aOperands.isAnyInputComplex() ? 2 * aCount : aCount;
}

} // namespace

FastOutcome accumulateFast(UnaryOperands const& aOperands, bool aIsSubtracted, ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    const ArrayView outView = {aOperands.out, outArray}, inView = {aOperands.in, inArray};
    const auto cast = termCast(aOperands, kAnyTotal);
    if (!cast || !suitsLanes(block, outView, {inView}, Logged::steps)) return {};

    const Elements out(aOperands.out, outArray), in(aOperands.in, inArray);
    const TermCaster caster(aOperands, *cast);
    const Adder adder = {cast->range, *outArray.loggingDataType, in.isComplex(), aIsSubtracted};
    const bool isRepeated = inArray.numElements != outArray.numElements;
    std::uint64_t start = 0;
    Lane real = 0, imaginary = 0; // of a repeated term
    if (isRepeated) {
        // It is cast only once. If the client hears of that, or logs it, the first element takes the element road.
        LaneBatch once(block, LaneBatch::Duty::marks, 0, 1);
        caster.load(once, &real, &imaginary, in);
        if (once.marks() != nullptr || logsValues(block)) {
            tssvDiagnosticImpl* const diagnostic = aElement(start++);
            if (diagnostic != nullptr || holdsError(block)) return diagnostic;
        }
    } else if (!logsValues(block)) {
        start = accumulateLeadingBlocks(aOperands.out, outArray, inView, aIsSubtracted);
    }
    const auto compute = [&](LaneBatch& aBatch) {
        Values terms;
        if (isRepeated) {
            std::fill_n(terms.real, aBatch.count, real);
            if (in.isComplex()) std::fill_n(terms.imaginary, aBatch.count, imaginary);
        } else {
            caster.load(aBatch, terms.real, terms.imaginary, in);
        }
        out.load(aBatch, aBatch.real, aBatch.imaginary);
        adder.add(aBatch, terms);
    };
    return runLanes(block, out.real, out.isComplex(), outArray.numElements, compute, aElement, start);
}

FastOutcome sumRunsFast(UnaryOperands const& aOperands, CollapseShape const& aShape, Summation aSummation,
                        ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    const auto [inner, length, outer, isRowMajor] = aShape;
    const auto cast = termCast(aOperands, aSummation.startsAnew ? length : kAnyTotal);
    if (!cast || length == 0 || (inArray.numElements != inner * length * outer && inArray.numElements != 1) ||
        !suitsLanes(block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::steps, Reading::anyOrder))
        return {};

    const Elements out(aOperands.out, outArray), in(aOperands.in, inArray);
    Runs runs = {in.reordered(1, inner, inner * length), in.reordered(inner)};
    if (isRowMajor && inArray.numElements != 1) {
        // Row by row through a matrix is a folded sequence; through more dimensions it is not.
        if (inArray.numDimensions < 1 || inArray.numDimensions > 2) return {};
        const std::uint64_t rows = inArray.dimensions[0],
                            columns = inArray.numDimensions == 2 ? inArray.dimensions[1] : 1;
        if (rows * columns != length) return {};
        runs.first = in.reordered(rows, columns, 1);
    }
    const TermCaster caster(aOperands, *cast);
    const Reduction<1> reduction = {
        {runs},
        length,
        {cast->range, *outArray.loggingDataType, in.isComplex(), aSummation.isSubtracted},
        aSummation.startsAnew,
        !aSummation.isSubtracted && !logsValues(block) && runs.first.real.step == inArray.elementSize &&
            runs.first.real.lineLength == 0 && holdsMachineIntegers({aOperands.in, inArray}) &&
            extends(*outArray.dataType, *inArray.dataType)};
    const auto compute = [&](LaneBatch& aBatch) {
        if (!aSummation.startsAnew) {
            out.load(aBatch, aBatch.real, aBatch.imaginary);
        } else if (out.isComplex() && !in.isComplex()) {
            setZero(aBatch, aBatch.imaginary);
            aBatch.log(aBatch.imaginary, *outArray.loggingDataType);
        }
        reduction.addTo(aBatch, [&](auto&&... aArguments) { caster.load(aArguments...); });
    };
    return runLanes(block, out.real, out.isComplex(), std::min(inner * outer, outArray.numElements), compute, aElement);
}

FastOutcome negateFast(UnaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    // The element road negates a repeated value only once.
    const auto cast = termCast(aOperands, 1);
    if (!cast || inArray.numElements != outArray.numElements ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::oneValue))
        return {};

    const Elements in(aOperands.in, inArray);
    const auto compute = [&](LaneBatch& aBatch) {
        const auto negate = [&](Lane* aLanes) {
            if (!extends(*outArray.dataType, *inArray.dataType)) aBatch.cast(aLanes, *cast);
            aBatch.negate(aLanes, cast->range);
            aBatch.log(aLanes, *outArray.loggingDataType);
        };
        in.load(aBatch, aBatch.real, aBatch.imaginary);
        negate(aBatch.real);
        if (in.isComplex()) negate(aBatch.imaginary);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, in.isComplex(), compute, aElement);
}

FastOutcome multiplyFast(BinaryOperands const& aOperands, bool aAccumulates, ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const& outArray = aOperands.outArray;
    const ArrayView firstView = {aOperands.first, aOperands.firstArray},
                    secondView = {aOperands.second, aOperands.secondArray};
    const auto product = laneProduct(aOperands, aAccumulates ? kAnyTotal : realTerms(aOperands, 1));
    if (!product || !suitsLanes(block, {aOperands.out, outArray}, {firstView, secondView},
                                aAccumulates ? Logged::steps : Logged::oneValue))
        return {};

    const Elements out(aOperands.out, outArray), first(firstView.data, firstView.array),
        second(secondView.data, secondView.array);
    const LaneMultiplier multiplier = {*product, outArray};
    const bool isComplex = aOperands.isAnyInputComplex();
    if (!aAccumulates) {
        if (!logsValues(block) && multiplyExactly(aOperands.out, outArray, firstView, secondView)) return nullptr;
        const auto compute = [&](LaneBatch& aBatch) {
            multiplier.multiply(aBatch, aBatch.real, aBatch.imaginary, first, second);
        };
        return runInStep(block, aOperands.out, outArray, isComplex, compute, aElement);
    }
    const Adder adder = {product->cast.range, *outArray.loggingDataType, isComplex};
    const auto compute = [&](LaneBatch& aBatch) {
        aBatch.needsElementRoad = isComplex; // which writes the real part before it adds to the imaginary one
        Values products;
        multiplier.multiply(aBatch, products.real, products.imaginary, first, second);
        out.load(aBatch, aBatch.real, aBatch.imaginary);
        adder.add(aBatch, products);
    };
    return runLanes(block, out.real, isComplex, outArray.numElements, compute, aElement);
}

FastOutcome squareMagnitudesFast(UnaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    const BinaryOperands square = {aOperands.block, aOperands.out, outArray, aOperands.in,
                                   inArray,         aOperands.in,  inArray,  aOperands.choices};
    const Elements in(aOperands.in, inArray);
    const auto product = laneProduct(square, realTerms(square, 1));
    if (!product || !suitsFastRoad({aOperands.out, outArray}, {{aOperands.in, inArray}}) ||
        !logsAlike(aOperands.block, outArray, in.isComplex() ? Logged::steps : Logged::oneValue))
        return {};

    const auto compute = [&](LaneBatch& aBatch) {
        Values values;
        in.load(aBatch, values.real, values.imaginary);
        aBatch.multiply(aBatch.real, values.real, values.real, *product);
        aBatch.log(aBatch.real, *outArray.dataType);
        if (!in.isComplex()) return;
        aBatch.multiply(values.real, values.imaginary, values.imaginary, *product);
        aBatch.log(values.real, *outArray.dataType);
        Adder{product->cast.range, *outArray.dataType, false}.add(aBatch, values);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, false, compute, aElement);
}

FastOutcome dotProductFast(BinaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const auto [shorter, length] = std::minmax(firstArray.numElements, secondArray.numElements);
    const auto product = laneProduct(aOperands, realTerms(aOperands, length));
    if (!product || outArray.numElements != 1 || (shorter != length && shorter != 1) ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray},
                    {{aOperands.first, firstArray}, {aOperands.second, secondArray}}, Logged::steps, Reading::anyOrder))
        return {};

    const Elements first(aOperands.first, firstArray), second(aOperands.second, secondArray);
    const LaneMultiplier multiplier = {*product, outArray};
    const Reduction<2> reduction = {{Runs{first, first}, Runs{second, second}},
                                    length,
                                    {product->cast.range, *outArray.loggingDataType, aOperands.isAnyInputComplex()},
                                    true};
    const auto compute = [&](LaneBatch& aBatch) {
        reduction.addTo(aBatch, [&](auto&&... aArguments) { multiplier.multiplyConjugated(aArguments...); });
    };
    return runInStep(aOperands.block, aOperands.out, outArray, aOperands.isAnyInputComplex(), compute, aElement);
}

FastOutcome multiplyMatricesFast(BinaryOperands const& aOperands, std::vector<double>* aProducts,
                                 ElementFunction aElement)
{
    fxpArrayProp_tag const& outArray = aOperands.outArray;
    const ArrayView outView = {aOperands.out, outArray}, firstView = {aOperands.first, aOperands.firstArray},
                    secondView = {aOperands.second, aOperands.secondArray};
    for (const ArrayView view : {outView, firstView, secondView})
        if (view.array.numElements != view.array.numRows * view.array.numColumns) return {};
    const bool accumulates = aProducts == nullptr;
    const std::uint64_t rows = outArray.numRows, columns = outArray.numColumns, length = firstView.array.numColumns;
    const auto product = laneProduct(aOperands, accumulates ? kAnyTotal : realTerms(aOperands, length));
    if (!product || !suitsLanes(aOperands.block, outView, {firstView, secondView}, Logged::steps, Reading::anyOrder))
        return {};
    if (!accumulates && !logsValues(aOperands.block) &&
        multiplyMatrixBlock(aOperands.out, outArray, firstView, secondView))
        return nullptr;

    // The matrices lie column by column, and the client hears of the outputs row by row.
    const Elements out = Elements(aOperands.out, outArray).reordered(rows, columns, 1),
                   first(firstView.data, firstView.array), second(secondView.data, secondView.array);
    const LaneMultiplier multiplier = {*product, outArray, aProducts};
    const Reduction<2> reduction = {{Runs{first.reordered(0, columns, 1), first.reordered(rows)},
                                     Runs{second.reordered(length, columns, 0), second}},
                                    length,
                                    {product->cast.range, *outArray.loggingDataType, aOperands.isAnyInputComplex()},
                                    false};
    const auto compute = [&](LaneBatch& aBatch) {
        if (accumulates) {
            out.load(aBatch, aBatch.real, aBatch.imaginary);
        } else {
            setZero(aBatch, aBatch.real);
            if (out.isComplex()) setZero(aBatch, aBatch.imaginary);
        }
        reduction.addTo(aBatch, [&](auto&&... aArguments) { multiplier.multiply(aArguments...); });
    };
    return runLanes(aOperands.block, out.real, out.isComplex(), outArray.numElements, compute, aElement);
}

FastOutcome divideFast(BinaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const auto division = laneDivision(aOperands);
    if (!division || secondArray.isComplex != 0 ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray},
                    {{aOperands.first, firstArray}, {aOperands.second, secondArray}}, Logged::oneValue))
        return {};

    const Elements first(aOperands.first, firstArray), second(aOperands.second, secondArray);
    const auto compute = [&](LaneBatch& aBatch) {
        Values dividends;
        alignas(64) Lanes divisors;
        first.load(aBatch, dividends.real, dividends.imaginary);
        aBatch.load(divisors, second.real);
        aBatch.divide(aBatch.real, dividends.real, divisors, *division);
        aBatch.log(aBatch.real, *outArray.loggingDataType);
        if (!first.isComplex()) return;
        aBatch.divide(aBatch.imaginary, dividends.imaginary, divisors, *division);
        aBatch.log(aBatch.imaginary, *outArray.loggingDataType);
        if (!division->range.isFloating()) return;
        // Of a floating dividend, a part that is the only one leaves 0 in the other, whatever the divisor.
        for (std::size_t lane = 0; lane < aBatch.count; ++lane) {
            if (std::bit_cast<double>(dividends.imaginary[lane]) == 0.0)
                aBatch.imaginary[lane] = 0;
            else if (std::bit_cast<double>(dividends.real[lane]) == 0.0)
                aBatch.real[lane] = 0;
        }
    };
    return runInStep(aOperands.block, aOperands.out, outArray, first.isComplex(), compute, aElement);
}

FastOutcome reciprocalsFast(UnaryOperands const& aOperands, ReciprocalPlan const& aPlan, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    fxpDataTypeProp const &type = *outArray.dataType, &inType = *inArray.dataType;
    std::optional<LaneDivision> division;
    Lane dividend = 0;
    if (fitsFloatingLanes(type) && fitsFloatingLanes(inType)) {
        division = {{type, aOperands.choices.overflow}};
        dividend = std::bit_cast<Lane>(1.0);
    } else if (const auto plain = aPlan.plainForm(); plain && fitsLanes(type) && fitsLanes(inType)) {
        const int bits = plain->dividend == 0 ? 0 : topBit(plain->dividend - 1) + 1;
        division = integerDivision(aOperands.block, type, bits, plain->exponent, inType, aOperands.choices);
        dividend = Lane(plain->dividend);
    }
    if (!division || inArray.isComplex != 0 ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray}, {{aOperands.in, inArray}}, Logged::oneValue))
        return {};

    const auto compute = [&](LaneBatch& aBatch) {
        alignas(64) Lanes dividends, divisors;
        std::fill_n(dividends, aBatch.count, dividend);
        aBatch.load(divisors, realParts(aOperands.in, inArray));
        aBatch.divide(aBatch.real, dividends, divisors, *division);
        aBatch.log(aBatch.real, *outArray.loggingDataType);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, false, compute, aElement);
}
