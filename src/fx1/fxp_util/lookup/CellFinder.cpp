/*
 * Turns the index and fraction inputs of a table lookup into a position in the table, one output
 * element per call of `next`. The constructor collects pointers, increments, types and range modes
 * once; `next` then adds up the shares of the interpolated dimensions and those of the index-only
 * ones. A method that interpolates goes through `placeBetween`, which also fills the work values
 * and levels, and one that selects goes through `placeAtPoint`. Both test the ranges, note the
 * first problem, convert the inputs and limit the index to the table. After `next` has returned
 * false, the offset may be incomplete and must not be used.
 */
#include "fx1/fxp_util/lookup/CellFinder.h"

#include "fx1/fxp_util/scalar/fatQueries.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/scaledComparison.h"
#include "type_basic/container.h"
#include "util/diagnosticResults.h"

#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <cmath>
#include <limits>

namespace lookup {

static constexpr fxpDataTypeProp kWholeIndexType = makeFixedPoint(false, 32);
static constexpr fxpOperationChoices kFloorAndWrap = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};

/// An index that is no whole number is recorded as its dimension. Index-only dimension j is recorded as this constant +
/// j.
static constexpr unsigned int kFirstIndexOnlyProblem = 1000;

// A negative record means that nothing was noted yet. Later problems don't replace the first.
static void recordFirst(int& aRecord, unsigned int aProblem)
{
    if (aRecord < 0) aRecord = int(aProblem);
}

/// Whether an index of type double or single is not one of the unsigned 64-bit integers.
static bool isFloatingButNotWhole(void const* aIndex, fxpDataTypeProp const& aType)
{
    if (!isDoubleOrSingle(aType)) return false;
    const double value = isDoubleMode(aType) ? readUnaligned<double>(aIndex) : readUnaligned<float>(aIndex);
    // The negation makes a NaN count as not whole, since it fails each comparison. The bounds have
    // to come before the cast, because converting a double outside the integer's range is
    // undefined.
    return !(value >= 0.0 && value < 0x1p64 && double(std::uint64_t(value)) == value);
}

/// Truncates an index towards zero and takes it modulo 2^32.
static std::uint64_t truncatedIndex(double aIndex)
{
    // The quick branch covers what fits 32 bits. An index of -1.5 takes the other one: it is
    // truncated to -1 and wraps to 4294967295, which `placeBetween` then limits to the last
    // element.
    if (aIndex >= 0.0 && aIndex < 0x1p32) return std::uint32_t(aIndex);
    return std::uint64_t(mpr::castDouble(aIndex, kWholeIndexType, FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP).value);
}

/// Returns an element as a stored integer of `aWord`, rounded down. A NaN or a huge value gives a result outside every
/// word's range.
static std::int64_t flooredTo(PlainFormat const& aWord, PlainFormat const& aFormat, char const* aElement)
{
    // With equal exponents the stored integer is already the answer, without a detour through
    // double.
    if (!aFormat.isDouble() && aFormat.exponent == aWord.exponent) return aFormat.stored(aElement);
    const double units = aFormat.real(aElement) * aWord.perUnit;
    // This is written as a negation so that a NaN is caught as well. `convert` finds that the word
    // can't hold the result and takes the general route.
    if (!(std::fabs(units) < 0x1p62)) return std::numeric_limits<std::int64_t>::max();
    const std::int64_t truncated = std::int64_t(units);
    // The cast to an integer truncates towards zero, which is too high for negative fractions:
    // -2.5 becomes -2, and as -2 > -2.5, one is subtracted to give -3.
    return truncated - (double(truncated) > units);
}

CellFinder::WorkType::WorkType(fxpDataTypeProp const& aType) : type(aType)
{
    // A cast that scales a double down may underflow before it rounds, which `convert` doesn't imitate.
    if (PlainFormat::suits(aType) && aType.fixedExponent <= 0) format.emplace(aType);
}

CellFinder::Input::Input(IndexRequest const& aRequest, int aKind, unsigned int aDimension, bool aHasValues,
                         WorkType const& aWork)
    : kind(aKind), dimension(aDimension),
      element(aHasValues ? static_cast<char const*>(aRequest.inputs.getDataPointer(aKind, aDimension)) : nullptr),
      increment(aHasValues ? aRequest.inputs.getDataIncrement(aKind, aDimension) : 0),
      rangeMode(aRequest.inputs.getRangeCheck(aKind, aDimension)),
      type(aHasValues ? aRequest.inputs.getDataType(aKind, aDimension) : nullptr),
      cast(aRequest.block, &aWork.type, type, kFloorAndWrap)
{
    // The input gets a format only if the work type has one too. `convert` relies on this when it
    // tests the input's format alone and then dereferences both.
    if (type != nullptr && aWork.format && PlainFormat::suits(*type)) format.emplace(*type);
}

CellFinder::Dimension::Dimension(CellFinder const& aFinder, unsigned int aDimension)
    : index(aFinder.fRequest, InputInfo::kIndex, aDimension, true, aFinder.fIndexWork),
      fraction(aFinder.fRequest, InputInfo::kFraction, aDimension, aFinder.fFractionValues != nullptr,
               aFinder.fFractionWork),
      level(aDimension), maxIndex(aFinder.fRequest.lastIndices[aDimension])
{
    IndexRequest const& request = aFinder.fRequest;
    // With three interpolated dimensions, dimension 0 takes level 2 and dimension 2 takes level 0.
    if (request.interpolates && request.reversesLevels) level = request.interpolatedCount - 1 - aDimension;
    // Here an index names the lower end of a cell, and the last element is reached through the
    // fraction. A dimension of five elements has the last index 4, so the highest valid index is
    // 3. With a single element the index stays 0 instead of wrapping round.
    if (!request.reachesLast && maxIndex > 0) --maxIndex;
    if (request.interpolation == kInterpNearest && fraction.type != nullptr)
        half = quantizeToFat(*fraction.type, 0.5, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
}

CellFinder::CellFinder(IndexRequest const& aRequest, Progress& aGoesOn)
    : fRequest(aRequest), fGoesOn(aGoesOn), fIndexValues(aRequest.inputs.getWorkValues(InputInfo::kIndex)),
      fFractionValues(aRequest.inputs.getWorkValues(InputInfo::kFraction)), fWholeWork(kWholeIndexType),
      fIndexWork(aRequest.interpolates ? *aRequest.indexWork->loggingDataType : kWholeIndexType),
      fFractionWork(aRequest.interpolates ? *aRequest.fractionWork->loggingDataType : kDoubleType)
{
    const unsigned int count = aRequest.interpolatedCount;
    for (unsigned int dimension = 0; dimension < count; ++dimension) {
        fIndexValues[dimension] = {};
        if (fFractionValues != nullptr) fFractionValues[dimension] = {};
        fDimensions.emplace_back(*this, dimension);
        // The counter serves as the number of a level here, not of a dimension: strides and
        // fraction values are both in level order. A level keeps a pointer to its fraction value,
        // so `placeBetween` merely has to overwrite the value for each element.
        if (aRequest.interpolates)
            fLevels.push_back(
                {aRequest.levelStrides[dimension] * aRequest.tableElementSize, false, fFractionValues + dimension});
    }
    // Index-only dimensions are numbered after the interpolated ones, and the same number selects
    // their entries in `strides` and `lastIndices`.
    for (unsigned int slice = 0; slice < aRequest.indexOnlyCount; ++slice)
        fSlices.emplace_back(aRequest, InputInfo::kIndexOnly, count + slice, true, fWholeWork);
}

// The problem numbers don't overlap for a given record. For dimension d the callers pass 2d for
// the index and 2d + 1 for the fraction. With two interpolated dimensions these are 0 to 3, and
// the first index-only input passes 2 + 2 = 4.
CellFinder::Status CellFinder::test(Input const& aInput, int& aRecord, unsigned int aProblem) const
{
    const int mode = aInput.rangeMode;
    if (mode == InputInfo::kTestNone) return Status::inside;
    InputInfo& inputs = fRequest.inputs;
    const bool isBelow =
        mode != InputInfo::kTestAbove && inputs.isBelowMinimum(aInput.element, aInput.kind, aInput.dimension);
    if (!isBelow &&
        (mode == InputInfo::kTestBelow || !inputs.isAboveMaximum(aInput.element, aInput.kind, aInput.dimension)))
        return Status::inside;
    recordFirst(aRecord, aProblem);
    return isBelow ? Status::below : Status::above;
}

// The limit replaces the pointer, not the value, so it passes through the same conversion as an
// element of the input.
void const* CellFinder::limited(Input const& aInput, Status aStatus) const
{
    if (aStatus == Status::inside) return aInput.element;
    return aStatus == Status::below ? fRequest.inputs.getMinimum(aInput.kind, aInput.dimension)
                                    : fRequest.inputs.getMaximum(aInput.kind, aInput.dimension);
}

/// Casts a value of an input into its work type, and also gives the result as a real-world value.
bool CellFinder::convert(Input& aInput, void const* aValue, WorkType const& aWork, fxpScalarOversized& aOut,
                         double& aReal)
{
    if (aInput.format) {
        PlainFormat const& work = *aWork.format;
        char const* const value = static_cast<char const*>(aValue);
        if (work.isDouble()) {
            aOut.FltPt = aReal = aInput.format->real(value);
            return true;
        }
        // A result that the word can't hold isn't wrapped here but left to `convertGeneral`, whose
        // cast does that. `aReal` is computed from the stored integer, so it is the value after
        // rounding down.
        if (const std::int64_t stored = flooredTo(work, *aInput.format, value); work.holds(stored)) {
            aOut = {{std::uint32_t(std::uint64_t(stored) & work.range.offsetOf(work.range.greatest))}};
            aReal = double(stored) * work.unit;
            return true;
        }
    }
    return convertGeneral(aInput, aValue, aWork, aOut, aReal);
}

// It has to stay out of line: `next` is flattened, which would otherwise draw this slower route
// into its loop.
[[gnu::noinline]] bool CellFinder::convertGeneral(Input& aInput, void const* aValue, WorkType const& aWork,
                                                  fxpScalarOversized& aOut, double& aReal)
{
    aOut = readFat(aValue, *aInput.type);
    // The cast rounds a slope or a bias, which could bring a whole index just below itself.
    if (aInput.kind != InputInfo::kFraction && differInSlopeOrBias(*aInput.type, kWholeIndexType)) {
        aReal = std::round(fhpConvertFat2RwvDbl(&aOut, aInput.type));
        // A whole number such as 3 might come out of the cast as slightly less and be floored to
        // 2. If the exact comparison shows that the input equals the rounded number, that number
        // is stored directly; otherwise the cast below decides.
        if (mpr::compareScaled(storedInteger(aOut, *aInput.type), *aInput.type, aReal) == 0)
            return fGoesOn(storeRealWorldValue(fRequest.block, aOut, aWork.type, aReal, int(kFloorAndWrap.rounding),
                                               int(kFloorAndWrap.overflow)));
    }
    if (!fGoesOn(aInput.cast.apply(aOut))) return false;
    // The real value is taken from the result of the cast, so it agrees with what was stored even
    // after rounding or wrapping.
    aReal = fhpConvertFat2RwvDbl(&aOut, &aWork.type);
    return true;
}

/// The index of an input that selects a table element, which may still lie beyond the table.
bool CellFinder::readWholeIndex(Input& aInput, Status aStatus, std::uint64_t aMaxIndex, std::uint64_t& aIndex)
{
    // An index outside its range is not converted: below gives 0, above gives the highest index.
    aIndex = aStatus == Status::below ? 0 : aMaxIndex;
    if (aStatus != Status::inside) return true;
    fxpScalarOversized whole;
    double real;
    if (!convert(aInput, aInput.element, fWholeWork, whole, real)) return false;
    aIndex = whole.FixPt[0];
    // The conversion has already rounded the index down, so the original element must be looked
    // at. With two interpolated dimensions, an index-only input of dimension 3 is recorded as 1000
    // + 3 - 2 = 1001.
    if (isFloatingButNotWhole(aInput.element, *aInput.type))
        recordFirst(fRequest.indexNotWhole,
                    aInput.kind == InputInfo::kIndex
                        ? aInput.dimension
                        : kFirstIndexOnlyProblem + aInput.dimension - fRequest.interpolatedCount);
    return true;
}

/// One dimension of a method that interpolates.
bool CellFinder::placeBetween(Dimension& aDimension)
{
    Input &index = aDimension.index, &fraction = aDimension.fraction;
    const unsigned int level = aDimension.level;
    const Status status = test(index, fRequest.indexOutOfRange, 2 * index.dimension);
    double position;
    if (!convert(index, limited(index, status), fIndexWork, fIndexValues[level], position)) return false;
    if (status == Status::inside && isFloatingButNotWhole(index.element, *index.type))
        recordFirst(fRequest.indexNotWhole, index.dimension);

    // The limit keeps the lower corner inside the table, whatever the truncated index is. At the
    // last element there is no upper neighbour, and `hasUpper` tells the interpolation not to step
    // there.
    const std::uint64_t last = fRequest.levelLastIndices[level], lower = std::min(truncatedIndex(position), last);
    aDimension.offset = lower * fRequest.levelStrides[level];
    fLevels[level].hasUpper = lower < last;

    // The fraction is tested before the early return below, so a problem is recorded even where
    // the fraction has no effect.
    const Status fractionStatus = test(fraction, fRequest.fractionOutOfRange, 2 * index.dimension + 1);
    // On the last element the fraction isn't needed, and its work value keeps what it held.
    if (fRequest.reachesLast && position == double(std::int64_t(aDimension.maxIndex))) return true;
    double unused;
    // An extrapolating method needs the fraction as it is, beyond its limits too. Any other gets
    // it limited.
    return convert(fraction, fRequest.extrapolates ? fraction.element : limited(fraction, fractionStatus),
                   fFractionWork, fFractionValues[level], unused);
}

/// Whether the fraction makes a method that selects take the next element.
bool CellFinder::movesUp(Dimension const& aDimension, std::uint64_t aIndex) const
{
    Input const& fraction = aDimension.fraction;
    const auto isBelowMinimum = [&] {
        return fRequest.inputs.isBelowMinimum(fraction.element, fraction.kind, fraction.dimension);
    };
    if (fRequest.interpolation == kInterpNearest) {
        // The 0.5 was quantized once in the constructor, but its event is reported for each
        // element that uses it.
        discard(reportEvent(fRequest.block, aDimension.half.event));
        fxpScalarOversized value = readFat(fraction.element, *fraction.type);
        // A fraction equal to the quantized 0.5 moves up, so a tie goes to the higher element.
        return fxp_FAT_ValueCompareAnyDT(&value, fraction.type, &aDimension.half.value, fraction.type) >= 0 &&
               !isBelowMinimum();
    }
    // An index that stays below the last one reaches the last element through the largest fraction.
    if (fRequest.reachesLast || aIndex != aDimension.maxIndex) return false;
    const bool isForAbove = fRequest.interpolation != kInterpBelow;
    return !(isForAbove && isBelowMinimum()) &&
           fRequest.inputs.isAtMaximum(fraction.element, fraction.kind, fraction.dimension, isForAbove);
}

/// One dimension of a method that selects.
bool CellFinder::placeAtPoint(Dimension& aDimension)
{
    const unsigned int dimension = aDimension.index.dimension;
    const Status status = test(aDimension.index, fRequest.indexOutOfRange, 2 * dimension);
    std::uint64_t index;
    if (!readWholeIndex(aDimension.index, status, aDimension.maxIndex, index)) return false;
    // The status is ignored because this call merely records a problem; `movesUp` reads the
    // fraction without limiting it.
    test(aDimension.fraction, fRequest.fractionOutOfRange, 2 * dimension + 1);
    if (fFractionValues != nullptr) index += movesUp(aDimension, index);
    // The limit has to follow the step upwards. On the last element, 4 of a table with the indices
    // 0 to 4, a step would give 5 and leave the table.
    aDimension.offset = std::min<std::uint64_t>(index, fRequest.lastIndices[dimension]) * fRequest.strides[dimension];
    return true;
}

bool CellFinder::selectSlice(Input& aInput)
{
    const unsigned int dimension = aInput.dimension;
    const Status status = test(aInput, fRequest.indexOnlyOutOfRange, fRequest.interpolatedCount + dimension);
    const std::uint64_t last = fRequest.lastIndices[dimension];
    std::uint64_t index;
    if (!readWholeIndex(aInput, status, last, index)) return false;
    fOffset += std::min(index, last) * fRequest.strides[dimension];
    // The pointer advances with every output element, even if the increment is 0, in which case
    // the same index is read again.
    aInput.element += aInput.increment;
    return true;
}

[[gnu::flatten]] bool CellFinder::next()
{
    fOffset = 0;
    for (Dimension& dimension : fDimensions) {
        Input &index = dimension.index, &fraction = dimension.fraction;
        // If neither input advances, the first call's offset, levels and work values hold for all
        // later elements, so the dimension isn't placed again. Its share must still be added, as
        // `fOffset` starts from 0 each time.
        if (fIsFirst || index.increment != 0 || fraction.increment != 0) {
            if (!(fRequest.interpolates ? placeBetween(dimension) : placeAtPoint(dimension))) return false;
            index.element += index.increment;
            fraction.element += fraction.increment;
        }
        fOffset += dimension.offset;
    }
    fIsFirst = false;
    // The slices are handled in order up to the first one that fails. Even if all succeed, the
    // walk ends when `fGoesOn` is held.
    return std::ranges::all_of(fSlices, [&](Input& aInput) { return selectSlice(aInput); }) && !fGoesOn.isHeld();
}

} // namespace lookup
