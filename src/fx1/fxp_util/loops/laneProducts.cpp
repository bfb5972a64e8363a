/*
 * Multiplies arrays in lanes: element by element, as squared magnitudes, as dot products and as
 * matrix products. Each entry point first plans a single product and checks that arrays, types and
 * log suit lanes; if not, it returns an empty outcome before it has written anything, while a null
 * diagnostic means that the work is done. The computation is a lambda that fills one `LaneBatch`,
 * with `LaneMultiplier` or the batch itself forming the products and `Reduction` adding up longer
 * sums. `runLanes`, called directly or through `runInStep`, takes that lambda together with the
 * element function.
 */
#include "fx1/fxp_util/loops/laneArithmetic.h"

#include "fx1/fxp_util/loops/CastRoads.h"
#include "fx1/fxp_util/loops/laneSteps.h"
#include "fx1/fxp_util/scalar/fixedCast.h"

using namespace laneSteps;

namespace {

/// The exponent at which a fixed-point output reads the product of two stored integers. Nothing unless the inputs fit
/// lanes, no type has a bias, and the slopes cancel.
std::optional<std::int64_t> exponentOfProducts(BinaryOperands const& aOperands)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &first = *aOperands.firstArray.dataType,
                          &second = *aOperands.secondArray.dataType;
    // With a bias, a real product would hold further terms in each single factor, so it would no
    // longer be a multiple of the product of the stored integers.
    if (!isFixedPoint(out) || out.bias != 0.0 || !fitsLanesUnbiased(first) || !fitsLanesUnbiased(second)) return {};
    // The quotient is the inverse of the factor that the product needs, hence the subtraction
    // below. Slope adjustments of 1.5 and 1.5 with 1.125 in the output give 1.125 / 2.25 = 0.5, so
    // -1, and the exponent of the product rises by 1.
    const auto netExponent = exponentOfNetSlope(
        out.slopeAdjustmentFactor / (first.slopeAdjustmentFactor * second.slopeAdjustmentFactor), out);
    if (!netExponent) return {};
    return std::int64_t{first.fixedExponent} + second.fixedExponent - *netExponent;
}

/// Plans the products of two inputs in the type of an output that receives a sum of `aTerms` of them. False when they
/// don't suit lanes.
bool planProduct(LaneProduct& aProduct, BinaryOperands const& aOperands, std::uint64_t aTerms)
{
    fxpDataTypeProp const &out = *aOperands.outArray.dataType, &first = *aOperands.firstArray.dataType,
                          &second = *aOperands.secondArray.dataType;
    // A floating output needs only the range, as there is no binary point to align. Fixed-point
    // inputs with a floating output are refused.
    if (fitsFloatingLanes(out)) {
        aProduct.cast.range = {out, aOperands.choices.overflow};
        return fitsFloatingLanes(first) && fitsFloatingLanes(second);
    }
    const auto exponent = exponentOfProducts(aOperands);
    if (!exponent || out.wordLength < 1 || out.wordLength > 64) return false;

    // Factors of magnitudes up to 2^a and 2^b have a product of up to 2^(a + b).
    const int bits = magnitudeBits(first) + magnitudeBits(second);
    // The size is restated in units of the output. A product of 30 bits at exponent -20 takes 20
    // bits in an output of exponent -10. A sum of 1000 of them adds `bit_width(999)` = 10, so a
    // signed output of 64 bits must have room for 30.
    const bool suitsOut = holdsSums(out, bits + *exponent - out.fixedExponent, aTerms);
    aProduct.plan(out, bits, *exponent, aOperands.choices, !suitsOut);
    if (aProduct.longOutType == nullptr) return true;
    // A product that isn't added to anything may fill all 64 bits of its lane.
    return (suitsOut || aTerms == 1) && *exponent == aProduct.longExponent;
}

/// How many real products go into one part of a sum of `aCount` products of elements.
std::uint64_t realTerms(BinaryOperands const& aOperands, std::uint64_t aCount)
{
    // Each part of a complex product takes two real ones, as in ac - bd, so 5 complex terms count
    // as 10. If only one input is complex, the doubled count is merely an upper bound.
    return aOperands.isAnyInputComplex() ? 2 * aCount : aCount;
}

/// Multiplies elements, real or complex, with the steps and logs of the element road.
struct LaneMultiplier {
    // Held by reference like `out`, so the plan must outlive the multiplier and every run that
    // uses it.
    LaneProduct const& product;
    fxpArrayProp_tag const& out;
    // Handed to the log by `multiply` only; `multiplyConjugated` doesn't use it. Null where nobody
    // gathers the products.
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
        // The imaginary lanes stay uninitialized for a real input, so each use of them below
        // depends on `isComplex()`.
        Values first, second;
        aFirst.load(aBatch, first.real, first.imaginary);
        aSecond.load(aBatch, second.real, second.imaginary);
        multiply(aReal, first.real, second.real);
        // With one complex input, its imaginary part times the real input is the whole imaginary
        // result. With two real inputs `aImaginary` isn't touched, and the caller must not rely on
        // it.
        if (aSecond.isComplex())
            multiply(aImaginary, first.real, second.imaginary);
        else if (aFirst.isComplex())
            multiply(aImaginary, first.imaginary, second.real);
        if (!areComplex) return;

        // Adds the second product of a part. Both the product and the new total are logged, in
        // this order.
        const auto addProduct = [&](Lane* aTotal, Lane const* aRight, bool aIsSubtracted) {
            alignas(64) Lanes part;
            multiply(part, first.imaginary, aRight);
            aBatch.add(aTotal, part, product.cast.range, aIsSubtracted);
            log(aTotal);
        };
        // (1 + 2i)(3 + 4i) starts with 3 and 4. Then 8 is subtracted from the real part and 6
        // added to the imaginary one, which gives -5 + 10i. The values logged for it are 3, 4, 8,
        // -5, 6, 10.
        addProduct(aReal, second.imaginary, true);
        addProduct(aImaginary, second.real, false);
    }

    /// conj(first) * second. Each step logs the current value of the real or imaginary part that it contributes to.
    void multiplyConjugated(LaneBatch& aBatch, Lane* aReal, Lane* aImaginary, Elements const& aFirst,
                            Elements const& aSecond) const
    {
        // A real number is its own conjugate, so the plain product serves, even when the second
        // input is complex.
        if (!aFirst.isComplex()) return multiply(aBatch, aReal, aImaginary, aFirst, aSecond);

        Values first, second;
        aFirst.load(aBatch, first.real, first.imaginary);
        aSecond.load(aBatch, second.real, second.imaginary);
        const auto addProduct = [&](Lane* aTotal, Lane const* aRight, bool aIsSubtracted) {
            alignas(64) Lanes part;
            aBatch.multiply(part, first.imaginary, aRight, product);
            // Logs the total as it stands before the addition, where `multiply` would log the
            // product.
            aBatch.log(aTotal, *out.loggingDataType);
            aBatch.add(aTotal, part, product.cast.range, aIsSubtracted);
            aBatch.log(aTotal, *out.loggingDataType);
        };
        aBatch.multiply(aReal, first.real, second.real, product);
        aBatch.log(aReal, *out.loggingDataType);
        // The signs are the reverse of those in `multiply`: for conj(1 + 2i)(3 + 4i), the real
        // part is 3 + 8 = 11 and the imaginary part 4 - 6 = -2.
        if (aSecond.isComplex()) {
            addProduct(aReal, second.imaginary, false);
            aBatch.multiply(aImaginary, first.real, second.imaginary, product);
        } else {
            // A real second input leaves only the subtracted product for the imaginary part, which
            // needs a defined total to be subtracted from.
            setZero(aBatch, aImaginary);
        }
        aBatch.log(aImaginary, *out.loggingDataType);
        addProduct(aImaginary, second.real, true);
    }
};

/// Real products into words that are too long for a lane. The exact products are computed in 128 bits and converted in
/// plain runs. One that overflows takes the element road.
FastOutcome multiplyIntoLongWords(BinaryOperands const& aOperands, ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const auto exponent = exponentOfProducts(aOperands);
    // The product type takes its exponent as an `int`, so one that doesn't survive the conversion
    // is refused. As the output must be real, `suitsLanes` refuses complex inputs too.
    if (!exponent || *exponent != int(*exponent) || outArray.isComplex != 0 ||
        !suitsLanes(block, {aOperands.out, outArray}, {{aOperands.first, firstArray}, {aOperands.second, secondArray}},
                    Logged::oneValue))
        return {};
    // Both types are pure binary points here, because `exponentOfProducts` has already moved the
    // slope adjustments into the exponent. The product type has twice the bits of a lane value and
    // one for the sign.
    const fxpDataTypeProp outType = toBinaryPoint(*outArray.dataType),
                          productType = makeFixedPoint(true, 2 * kLaneBits + 1, int(*exponent));
    const PlainRuns runs = CastRoads(nullptr, outType, productType, aOperands.choices).runs();
    if (!runs) return {};

    for (std::uint64_t start = 0; start < outArray.numElements; start += kLanes) {
        const std::size_t count = std::min<std::uint64_t>(outArray.numElements - start, kLanes);
        alignas(64) Lanes first, second;
        loadLanes(first, realParts(aOperands.first, firstArray), start, count);
        loadLanes(second, realParts(aOperands.second, secondArray), start, count);
        Int128 products[kLanes];
        // One factor is widened before the multiplication. Widening the finished product would be
        // too late, as its high bits would be lost.
        for (std::size_t lane = 0; lane < count; ++lane) products[lane] = Int128{first[lane]} * second[lane];

        // Alternates between a converted run and one element for `aElement`. If 3 of 8 products
        // convert, elements 0 to 2 are written and logged, element 3 takes the element road, and
        // the loop's own increment resumes at 4.
        for (std::size_t lane = 0; lane < count; ++lane) {
            char* const out = static_cast<char*>(aOperands.out) + (start + lane) * outArray.elementSize;
            const std::size_t run = runs.convertLeading(reinterpret_cast<char*>(products + lane), out, count - lane);
            logWritten(block, out, outArray, run);
            lane += run;
            // The run reached the end of the chunk. Without this exit, the element road would get
            // an index past it.
            if (lane == count) break;
            tssvDiagnosticImpl* const diagnostic = aElement(start + lane);
            // An error held by the block also stops the work, and the diagnostic returned may then
            // be null.
            if (diagnostic != nullptr || holdsError(block)) return diagnostic;
        }
    }
    return nullptr;
}

} // namespace

// Multiplies element by element, or adds each product to what its output element already holds if
// `aAccumulates` is set. Words of more than 64 bits have a road of their own, but only for plain
// products.
FastOutcome multiplyFast(BinaryOperands const& aOperands, bool aAccumulates, ElementFunction aElement)
{
    fxpBlockProperties* const block = aOperands.block;
    fxpArrayProp_tag const& outArray = aOperands.outArray;
    if (!aAccumulates && outArray.dataType->wordLength > 64) return multiplyIntoLongWords(aOperands, aElement);

    const ArrayView firstView = {aOperands.first, aOperands.firstArray},
                    secondView = {aOperands.second, aOperands.secondArray};
    LaneProduct product;
    // An accumulating output may hold any total beforehand, so no number of terms bounds it.
    // `kAnyTotal` alone accounts for 64 bits in `holdsSums`, which thereby turns down a 64-bit
    // output.
    if (!planProduct(product, aOperands, aAccumulates ? kAnyTotal : realTerms(aOperands, 1)) ||
        !suitsLanes(block, {aOperands.out, outArray}, {firstView, secondView},
                    aAccumulates ? Logged::steps : Logged::oneValue))
        return {};

    const Elements out(aOperands.out, outArray), first(firstView.data, firstView.array),
        second(secondView.data, secondView.array);
    const LaneMultiplier multiplier = {product, outArray};
    const bool isComplex = aOperands.isAnyInputComplex();
    if (!aAccumulates) {
        // The shortcut is tried only when no values are logged. If it declines, the lanes compute
        // all elements.
        if (!logsValues(block) && multiplyExactly(aOperands.out, outArray, firstView, secondView)) return nullptr;
        const auto compute = [&](LaneBatch& aBatch) {
            multiplier.multiply(aBatch, aBatch.real, aBatch.imaginary, first, second);
        };
        return runInStep(block, aOperands.out, outArray, isComplex, compute, aElement);
    }
    const auto compute = [&](LaneBatch& aBatch) {
        const auto add = [&](Lane* aTotals, Lane const* aProducts) {
            aBatch.add(aTotals, aProducts, product.cast.range);
            aBatch.log(aTotals, *outArray.loggingDataType);
        };
        Values products;
        multiplier.multiply(aBatch, products.real, products.imaginary, first, second);
        // Loads the old totals into the results of the batch, so that the sums are formed in
        // place.
        out.load(aBatch, aBatch.real, aBatch.imaginary);
        add(aBatch.real, products.real);
        if (!isComplex) return;
        aBatch.markAfterRealPart(); // the element road writes the real part before it adds to the imaginary one
        add(aBatch.imaginary, products.imaginary);
    };
    // `runInStep` won't do here: with real inputs and a complex output it would set the imaginary
    // parts to 0, though they hold totals that must stay.
    return runLanes(block, out.real, isComplex, outArray.numElements, compute, aElement);
}

// Computes the sum of the squares of both parts, or the plain square of a real input. 3 + 4i logs
// 9, 16 and 25, and 25 is the result.
FastOutcome squareMagnitudesFast(UnaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &inArray = aOperands.inArray;
    // The input stands in as both factors, so that the planning for two inputs applies unchanged.
    const BinaryOperands square = {aOperands.block, aOperands.out, outArray, aOperands.in,
                                   inArray,         aOperands.in,  inArray,  aOperands.choices};
    const Elements in(aOperands.in, inArray);
    LaneProduct product;
    // Calls `suitsFastRoad` and `logsAlike` itself, since `suitsLanes` refuses a complex input
    // with a real output, which is the usual case for magnitudes.
    if (!planProduct(product, square, realTerms(square, 1)) ||
        !suitsFastRoad({aOperands.out, outArray}, {{aOperands.in, inArray}}) ||
        !logsAlike(aOperands.block, outArray, in.isComplex() ? Logged::steps : Logged::oneValue))
        return {};

    const auto compute = [&](LaneBatch& aBatch) {
        Values values;
        in.load(aBatch, values.real, values.imaginary);
        aBatch.multiply(aBatch.real, values.real, values.real, product);
        aBatch.log(aBatch.real, *outArray.dataType);
        if (!in.isComplex()) return;
        // The lanes of the real part are reused for the square of the imaginary one. That works
        // only because the real part has been squared already, and `Adder` takes its terms from
        // there.
        aBatch.multiply(values.real, values.imaginary, values.imaginary, product);
        aBatch.log(values.real, *outArray.dataType);
        Adder{product.cast.range, *outArray.dataType, false}.add(aBatch, values);
    };
    return runInStep(aOperands.block, aOperands.out, outArray, false, compute, aElement);
}

// Adds up conj(first) * second into a single output element.
FastOutcome dotProductFast(BinaryOperands const& aOperands, ElementFunction aElement)
{
    fxpArrayProp_tag const &outArray = aOperands.outArray, &firstArray = aOperands.firstArray,
                           &secondArray = aOperands.secondArray;
    const auto [shorter, length] = std::minmax(firstArray.numElements, secondArray.numElements);
    LaneProduct product;
    // Lengths must match unless one input is a single element, which is then repeated: 1 and 5
    // give 5 terms, 3 and 5 are refused.
    if (!planProduct(product, aOperands, realTerms(aOperands, length)) || outArray.numElements != 1 ||
        (shorter != length && shorter != 1) ||
        !suitsLanes(aOperands.block, {aOperands.out, outArray},
                    {{aOperands.first, firstArray}, {aOperands.second, secondArray}}, Logged::steps, Reading::anyOrder))
        return {};

    const Elements first(aOperands.first, firstArray), second(aOperands.second, secondArray);
    const LaneMultiplier multiplier = {product, outArray};
    // With one output there is one run, so its beginning and its elements come from the same view.
    // The last argument makes the first product the total, rather than adding it to 0, which would
    // log it once more.
    const Reduction<2> reduction = {{Runs{first, first}, Runs{second, second}},
                                    length,
                                    {product.cast.range, *outArray.loggingDataType, aOperands.isAnyInputComplex()},
                                    true};
    const auto compute = [&](LaneBatch& aBatch) {
        reduction.addTo(aBatch, [&](auto&&... aArguments) { multiplier.multiplyConjugated(aArguments...); });
    };
    return runInStep(aOperands.block, aOperands.out, outArray, aOperands.isAnyInputComplex(), compute, aElement);
}

// Without `aProducts` the sums are added to what the output holds; with it they start from 0, and
// the products are gathered there.
FastOutcome multiplyMatricesFast(BinaryOperands const& aOperands, std::vector<double>* aProducts,
                                 ElementFunction aElement)
{
    fxpArrayProp_tag const& outArray = aOperands.outArray;
    const ArrayView outView = {aOperands.out, outArray}, firstView = {aOperands.first, aOperands.firstArray},
                    secondView = {aOperands.second, aOperands.secondArray};
    // Admits plain matrices only: 24 elements with 2 rows and 3 columns are refused.
    for (const ArrayView view : {outView, firstView, secondView})
        if (view.array.numElements != view.array.numRows * view.array.numColumns) return {};
    const bool accumulates = aProducts == nullptr;
    // `length` is the number of terms for each output. The second matrix must have as many rows,
    // since its columns are taken to lie `length` elements apart.
    const std::uint64_t rows = outArray.numRows, columns = outArray.numColumns, length = firstView.array.numColumns;
    LaneProduct product;
    if (!planProduct(product, aOperands, accumulates ? kAnyTotal : realTerms(aOperands, length)) ||
        !suitsLanes(aOperands.block, outView, {firstView, secondView}, Logged::steps, Reading::anyOrder))
        return {};
    if (!accumulates && !logsValues(aOperands.block) &&
        multiplyMatrixBlock(aOperands.out, outArray, firstView, secondView))
        return nullptr;

    // The matrices lie column by column, and the client hears of the outputs row by row.
    const Elements out = Elements(aOperands.out, outArray).reordered(rows, columns, 1),
                   first(firstView.data, firstView.array), second(secondView.data, secondView.array);
    const LaneMultiplier multiplier = {product, outArray, aProducts};
    // For a 2 by 3 output and a length of 4, output 4 in row order is row 1, column 1. Its run in
    // the first matrix begins at element 1 and steps by 2 rows: 1, 3, 5, 7. In the second it
    // begins at 4 and steps by 1: 4, 5, 6, 7. The result goes to element 3 of the output.
    const Reduction<2> reduction = {{Runs{first.reordered(0, columns, 1), first.reordered(rows)},
                                     Runs{second.reordered(length, columns, 0), second}},
                                    length,
                                    {product.cast.range, *outArray.loggingDataType, aOperands.isAnyInputComplex()},
                                    false};
    const auto compute = [&](LaneBatch& aBatch) {
        if (accumulates) {
            out.load(aBatch, aBatch.real, aBatch.imaginary);
        } else {
            // The reduction doesn't start anew, so it adds even the first product to the total,
            // which must be set by then.
            setZero(aBatch, aBatch.real);
            if (out.isComplex()) setZero(aBatch, aBatch.imaginary);
        }
        reduction.addTo(aBatch, [&](auto&&... aArguments) { multiplier.multiply(aArguments...); });
    };
    // Takes the reordered view instead of the array, so that results land where the row order puts
    // them.
    return runLanes(aOperands.block, out.real, out.isComplex(), outArray.numElements, compute, aElement);
}
