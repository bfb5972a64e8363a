/*
 * Computes sums, products and comparisons on batches of up to `kLanes` integers. Each public
 * function first checks that types and storage suit the lanes and returns false before it writes
 * anything if they don't, so the caller can take another path. Sums and products then share
 * `computeBatches`, which runs a lane function per batch, stores the results and hands marked
 * elements back to the caller. Comparisons need no marks and write their flags directly.
 */
#include "number/pairsOnLanes.h"

#include "fx1/fxp_util/loops/lanes.h"
#include "number/overlap.h"
#include "ownNames.h"

#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>

namespace VARNEX::numberSteps {

namespace {

/// Returns the addresses of the real parts of a body. A scalar gets the step 0, which repeats its element.
Strided placesOf(NumberBody const& aBody)
{
    // A complex element holds two adjacent parts, so parts of 2 bytes give a step of 4.
    const std::size_t size = fxpDataTypeProp_GetSize(&aBody.getDataType()) << aBody.isComplex();
    return {static_cast<char const*>(aBody.getSIArray()), &aBody.getDataType(),
            aBody.getNumberOfElements() == 1 ? 0 : size};
}

bool suitsLanes(NumberBody const& aBody) { return aBody.getSIArray() != nullptr && fitsLanes(aBody.getDataType()); }

// Results with fewer than two elements are refused. For a single one, `placesOf` would also give
// the output the step 0.
bool suitLanes(Number const& aResult, Number const& aLeft, Number const& aRight)
{
    return aResult.getNumberOfElements() > 1 && suitsLanes(*aResult.getBody()) && suitsLanes(*aLeft.getBody()) &&
           suitsLanes(*aRight.getBody());
}

void loadReal(LaneBatch const& aBatch, Lane* aLanes, Number const& aNumber)
{
    aBatch.load(aLanes, placesOf(*aNumber.getBody()));
}

/// Loads the imaginary parts, or zeros for a real number.
void loadImaginary(LaneBatch const& aBatch, Lane* aLanes, Number const& aNumber)
{
    if (aNumber.isReal()) return void(std::fill_n(aLanes, aBatch.count, 0));
    // The imaginary part lies one part size after the real part. The step between elements stays
    // the same.
    aBatch.load(aLanes, placesOf(*aNumber.getBody()).shifted(fxpDataTypeProp_GetSize(&aNumber.getDataType())));
}

// Returns nothing if slope or bias differ, since a shift alone can't convert between such types.
std::optional<LaneCast> castInto(Number const& aResult, fxpDataTypeProp const& aType)
{
    if (!sameSlopeAndBias(aResult.getDataType(), aType)) return {};
    return LaneCast::between(aResult.getDataType(), aType, {aResult.getRoundMode(), aResult.getOverflowMode(), 0});
}

// Stores each run of unmarked lanes at once and calls `aElement` for the marked lane that ends it.
// With 5 lanes and a mark on lane 2, it stores lanes 0 and 1, calls `aElement(start + 2)`, then
// stores lanes 3 and 4. This keeps the order of elements.
void computeBatches(Number& aResult, IndexFunction aElement, LaneFunction aCompute)
{
    const Strided out = placesOf(*aResult.getBody());
    const unsigned long count = aResult.getNumberOfElements();
    for (unsigned long start = 0; start < count; start += kLanes) {
        LaneBatch batch(nullptr, LaneBatch::Duty::marks, start, std::min(count - start, kLanes));
        aCompute(batch);
        Lane const* const marks = batch.marks();
        for (std::size_t first = 0; first < batch.count;) {
            // Without marks the whole batch is one run. Two adjacent marks give an empty run
            // between them.
            std::size_t end = marks == nullptr ? batch.count : first;
            while (end < batch.count && marks[end] == 0) ++end;
            storeLanes(out, start + first, end - first, batch.real + first,
                       aResult.isComplex() ? batch.imaginary + first : nullptr);
            // The marked lane itself hasn't been stored, so if the result is also the left
            // operand, `aElement` still finds the old value there.
            if (end < batch.count) aElement(start + end);
            first = end + 1;
        }
    }
}

} // namespace

bool sumOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpSign aSign, IndexFunction aElement)
{
    // Storing one batch could change values of the right operand that a later batch loads, so
    // shared bytes are refused.
    if (!suitLanes(aResult, aLeft, aRight) || overlap(bytesOf(*aResult.getBody()), bytesOf(*aRight.getBody())))
        return false;
    // Under a bias, the imaginary 0 of a real number isn't the stored integer 0 that `loadImaginary` gives.
    if (aResult.isComplex() && aLeft.isReal() && aSign == FXP_SIGN_MINUS && aResult.getBias() != 0.0) return false;
    const auto castLeft = castInto(aResult, aLeft.getDataType()), castRight = castInto(aResult, aRight.getDataType());
    if (!castLeft || !castRight) return false;

    computeBatches(aResult, aElement, [&](LaneBatch& aBatch) {
        const auto addParts = [&](Lane* aSums, auto aLoad) {
            Lanes terms;
            aLoad(aBatch, aSums, aLeft);
            aLoad(aBatch, terms, aRight);
            // Both terms are brought to the result's type before they are added. Rounding thus
            // applies to each term, not to the sum.
            aBatch.cast(aSums, *castLeft);
            aBatch.cast(terms, *castRight);
            aBatch.add(aSums, terms, castLeft->range, aSign == FXP_SIGN_MINUS);
        };
        addParts(aBatch.real, loadReal);
        if (aResult.isComplex()) addParts(aBatch.imaginary, loadImaginary);
    });
    return true;
}

bool multiplyOnLanes(Number& aResult, Number const& aLeft, Number const& aRight, fxpDataTypeProp const& aProductType,
                     IndexFunction aElement)
{
    if (!suitLanes(aResult, aLeft, aRight)) return false;
    const auto toResult = castInto(aResult, aProductType);
    if (!toResult) return false;
    fxpDataTypeProp const &left = aLeft.getDataType(), &right = aRight.getDataType();
    // The raw product has the sum of both exponents. With exponents -4 and -3 and a product type
    // of exponent -5, the difference is -2: the raw product has two fraction bits too many.
    const auto toProduct =
        LaneCast::shift(magnitudeBits(left) + magnitudeBits(right),
                        std::int64_t{left.fixedExponent} + right.fixedExponent - aProductType.fixedExponent,
                        aResult.getRoundMode(), {aProductType, aResult.getOverflowMode()});
    if (!toProduct) return false;

    computeBatches(aResult, aElement, [&](LaneBatch& aBatch) {
        // Casts each product to the product type, then to the result's type. It returns its output
        // so that calls can be nested in `add`.
        const auto multiply = [&](Lane* aProducts, Lane const* aFirst, Lane const* aSecond) {
            aBatch.multiply(aProducts, aFirst, aSecond, {*toProduct});
            aBatch.cast(aProducts, *toResult);
            return aProducts;
        };
        // (a + bi)(c + di)
        Lanes a, b, c, d, terms;
        loadReal(aBatch, a, aLeft);
        loadReal(aBatch, c, aRight);
        multiply(aBatch.real, a, c);
        if (aResult.isReal()) return;
        loadImaginary(aBatch, b, aLeft);
        loadImaginary(aBatch, d, aRight);
        // The real part is ac - bd, the imaginary part ad + bc. For (1 + 2i)(3 + 4i) that is 3 - 8
        // = -5 and 4 + 6 = 10. All four products are cast before they are combined.
        aBatch.add(aBatch.real, multiply(terms, b, d), toResult->range, true);
        multiply(aBatch.imaginary, a, d);
        aBatch.add(aBatch.imaginary, multiply(terms, b, c), toResult->range);
    });
    return true;
}

bool compareOnLanes(NumberBody const& aLeft, NumberBody const& aRight, Relation aRelation, bool* aFlags,
                    unsigned long aCount)
{
    fxpDataTypeProp const &leftType = aLeft.getDataType(), &rightType = aRight.getDataType();
    if (!suitsLanes(aLeft) || !suitsLanes(aRight) || !sameSlopeAndBias(leftType, rightType)) return false;
    // The binary points are aligned by shifting the side with the larger exponent to the left.
    const std::int64_t exponent = std::min(leftType.fixedExponent, rightType.fixedExponent);
    // With exponents -4 and -2, the right side moves up by 2: a stored 3 becomes 12, both meaning
    // 0.75 at slope 1 and bias 0.
    const std::int64_t leftUp = leftType.fixedExponent - exponent, rightUp = rightType.fixedExponent - exponent;
    // A shifted value must still fit into a lane, or high bits would be lost and the order would
    // be wrong.
    if (std::max(magnitudeBits(leftType) + leftUp, magnitudeBits(rightType) + rightUp) > kLaneBits) return false;

    for (unsigned long start = 0; start < aCount; start += kLanes) {
        const std::size_t count = std::min(aCount - start, kLanes);
        Lanes left, right;
        loadLanes(left, placesOf(aLeft), start, count);
        loadLanes(right, placesOf(aRight), start, count);
        const bool byOrder[] = {aRelation.ifLess, aRelation.ifEqual, aRelation.ifGreater};
        for (std::size_t lane = 0; lane < count; ++lane) {
            const Lane first = left[lane] << leftUp, second = right[lane] << rightUp;
            // The sum of the two tests is 0 for less, 1 for equal and 2 for greater, which is the
            // index into `byOrder`.
            aFlags[start + lane] = byOrder[(first >= second) + (first > second)];
        }
    }
    return true;
}

} // namespace VARNEX::numberSteps
