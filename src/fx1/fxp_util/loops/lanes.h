#pragma once

#include "fx1/fxp_util/loops/IntegerMap.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/arithmetic.h"
#include "ownNames.h"
#include "type_basic/container.h"
#include "type_basic/storedBits.h"
#include "util/FunctionRef.h"

#include <ktvarnex/client/reporting.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

/// The fast road for fixed-point types of any word length up to 62 bits: a few hundred stored integers at a time, each
/// in a lane of 64 bits. An operation is a few passes over the lanes, whatever its word lengths and exponents.
///
///     return runLanes(aBlock, aOut, aOutArray, [&](LaneBatch& aBatch) {
///         aBatch.load(aBatch.real, realParts(aIn, aInArray));
///         aBatch.cast(aBatch.real, cast);
///         aBatch.log(aBatch.real, *aOutArray.loggingDataType);
///     }, convertElement);
///
/// A pass that fits values into a type marks the lanes that wrap or saturate. `runLanes` stores the results and tells
/// the client of the marks in their order, each when all elements before it are written and logged.
///
/// Doubles and singles take the same passes. Their lanes hold the bits of a double, and in place of fitting, a pass
/// rounds to the type's precision. For a single that is the result of computing in singles, as a double has more than
/// twice its bits.

using Lane = std::int64_t;
constexpr std::size_t kLanes = 256;
using Lanes = Lane[kLanes];
/// No magnitude in a lane exceeds 2^kLaneBits, which leaves room for rounding it or adding another word to it.
constexpr int kLaneBits = 62;

/// Whether lanes hold the stored integers of a type.
inline bool fitsLanes(fxpDataTypeProp const& aType)
{
    return isFixedPoint(aType) && aType.wordLength >= 1 && aType.wordLength <= kLaneBits;
}

/// The same for a type that has no slope adjustment and no bias.
inline bool fitsBinaryPointLanes(fxpDataTypeProp const& aType) { return fitsLanes(aType) && isBinaryPoint(aType); }

inline bool fitsFloatingLanes(fxpDataTypeProp const& aType)
{
    return sameType(aType, kDoubleType) || sameType(aType, kSingleType);
}

/// Where a sequence of values lies. They are `step` bytes apart; the step 0 repeats one value. A sequence may
/// also be folded into lines of `lineLength` values, whose beginnings are `lineStep` bytes apart.
struct Strided {
    char const* data;
    fxpDataTypeProp const* type;
    std::size_t step;
    std::uint64_t lineLength = 0; ///< 0 for a single line
    std::size_t lineStep = 0;

    /// The same sequence, beginning `aBytes` later.
    Strided shifted(std::size_t aBytes) const { return {data + aBytes, type, step, lineLength, lineStep}; }
    /// The distance in bytes from the first value to that of an index.
    std::size_t offsetOf(std::uint64_t aIndex) const
    {
        return lineLength == 0 ? aIndex * step : aIndex / lineLength * lineStep + aIndex % lineLength * step;
    }
};

/// The real parts of an array that suits a fast road. A single element is repeated.
inline Strided realParts(void const* aData, fxpArrayProp_tag const& aArray)
{
    return {static_cast<char const*>(aData), aArray.dataType, aArray.numElements == 1 ? 0 : bytesPerElement(aArray)};
}

/// The values of a type that fits lanes, and what happens to a value outside them.
struct LaneRange {
    enum class Format : std::uint8_t { integers, doubles, singles };

    LaneRange() = default;
    LaneRange(fxpDataTypeProp const& aType, fxpModeOverflow aOverflow)
        : least(mpr::minStored<Lane>(aType)), greatest(mpr::maxStored<Lane>(aType)),
          wraps(aOverflow == FXP_OVERFLOW_WRAP), format(isDoubleMode(aType)   ? Format::doubles
                                                        : isSingleMode(aType) ? Format::singles
                                                                              : Format::integers)
    {
    }
    bool isFloating() const { return format != Format::integers; }

    /// The distance of a value from the least one. The range has a power of two of values, so the offsets of many may
    /// be ORed together before `holdsOffset` is asked.
    std::uint64_t offsetOf(Lane aValue) const { return std::uint64_t(aValue) - std::uint64_t(least); }
    bool holdsOffset(std::uint64_t aOffset) const { return aOffset <= offsetOf(greatest); }

    Lane wrap(Lane aValue) const { return Lane((offsetOf(aValue) & offsetOf(greatest)) + std::uint64_t(least)); }
    Lane saturate(Lane aValue) const { return std::min(std::max(aValue, least), greatest); }

    Lane least = 0, greatest = 0;
    bool wraps = false;
    Format format = Format::integers;
};

/// A map of stored integers, and the range that its results are fitted into.
struct LaneCast {
    IntegerMap<Lane> map;
    LaneRange range;

    /// Sets up a new map to multiply magnitudes of up to 2^aBits by 2^aUp and round them. Returns false when a lane
    /// would be too short.
    bool setShift(int aBits, std::int64_t aUp, fxpModeRounding aRounding)
    {
        // Dropping aBits + 2 bits leaves less than a half, so a longer shift rounds to the same result.
        const std::int64_t up = std::max<std::int64_t>(aUp, 0), drop = std::clamp<std::int64_t>(-aUp, 0, aBits + 2);
        if (std::max(aBits + up, drop) > kLaneBits) return false;
        map.factor = Lane{1} << up;
        map.setRounding(int(drop), aRounding);
        return true;
    }
    static std::optional<LaneCast> shift(int aBits, std::int64_t aUp, fxpModeRounding aRounding, LaneRange aRange)
    {
        std::optional<LaneCast> cast; // built where it is returned: a copy would cost a short call a third of its time
        cast.emplace().range = aRange;
        if (!cast->setShift(aBits, aUp, aRounding)) cast.reset();
        return cast;
    }
    /// From one binary point to another. The caller has checked that slopes and biases don't matter.
    static std::optional<LaneCast> between(fxpDataTypeProp const& aOut, fxpDataTypeProp const& aIn,
                                           fxpOperationChoices const& aChoices)
    {
        if (!fitsLanes(aOut) || !fitsLanes(aIn)) return {};
        return shift(magnitudeBits(aIn), std::int64_t{aIn.fixedExponent} - aOut.fixedExponent, aChoices.rounding,
                     {aOut, aChoices.overflow});
    }

    /// Casts leading values from one buffer into another, and returns how many. It stops before one that wraps or
    /// saturates. For a few values this is faster than a batch of lanes.
    std::size_t castLeading(char* aOut, fxpDataTypeProp const& aOutType, char const* aIn,
                            fxpDataTypeProp const& aInType, std::size_t aCount) const
    {
        const LaneRange word(aInType, FXP_OVERFLOW_WRAP); // drops the bits above the input's word
        const int inLength = aInType.wordLength, outLength = aOutType.wordLength;
        const std::size_t inSize = containerSize(inLength), outSize = containerSize(outLength);
        for (std::size_t index = 0; index < aCount; ++index) {
            const Lane value = map.apply(word.wrap(Lane(readContainer(aIn + index * inSize, inLength))));
            if (range.saturate(value) != value) return index;
            writeContainer(aOut + index * outSize, outLength, Uint128(value));
        }
        return aCount;
    }
};

/// How the products of two types are rounded and fitted into a third one.
struct LaneProduct {
    LaneCast cast;
    // Where a lane is too short for them, products are cast one at a time from 128 bits, and `cast.map` isn't used.
    fxpDataTypeProp const* longOutType = nullptr;
    int longExponent = 0; ///< of the exact products
    fxpModeRounding longRounding = FXP_ROUND_FLOOR;

    /// For three types that fit lanes and have no slope or bias. `aOut` must outlive the result.
    static std::optional<LaneProduct> of(fxpDataTypeProp const& aOut, fxpDataTypeProp const& aFirst,
                                         fxpDataTypeProp const& aSecond, fxpOperationChoices const& aChoices);

    /// Plans exact products of `aBits` bits besides the sign, with the exponent `aExponent`. They are computed in 128
    /// bits if a lane is too short for them or `aIsLong` asks for it; `aExponent` must then fit an int.
    void plan(fxpDataTypeProp const& aOut, int aBits, std::int64_t aExponent, fxpOperationChoices const& aChoices,
              bool aIsLong = false)
    {
        cast.range = {aOut, aChoices.overflow};
        if (!aIsLong && cast.setShift(aBits, aExponent - aOut.fixedExponent, aChoices.rounding)) return;
        longOutType = &aOut;
        longExponent = int(aExponent);
        longRounding = castRounding(int(aChoices.rounding));
    }
};

/// How quotients are computed: (dividend << dividendUp) / (divisor << divisorUp), rounded and fitted.
struct LaneDivision {
    static constexpr int kBitsInDoubles = 50;

    fxpDataTypeProp const* outType;
    LaneRange range;
    int dividendUp = 0, divisorUp = 0;
    IntegerMap<Lane> rounding = {}; ///< drops two bits
    bool fitsDoubles = false;       ///< no operand exceeds 2^kBitsInDoubles: doubles are faster to divide
    bool keepsNaNs = false;         ///< a floating 0 / 0 or NaN / 0 keeps the processor's NaN, not the default one
};

/// Reads `aCount` values, from number `aStart` of the sequence on. Bits above the word are ignored.
void loadLanes(Lane* aLanes, Strided const& aIn, std::uint64_t aStart, std::size_t aCount);

/// Writes lanes to the same places. With imaginary parts, each is written behind its real part.
void storeLanes(Strided const& aOut, std::uint64_t aStart, std::size_t aCount, Lane const* aReal,
                Lane const* aImaginary = nullptr);

/// Up to `kLanes` neighbouring elements of an operation, and the passes that compute them. The lanes that a pass is
/// given must not overlap, unless it says so.
class LaneBatch {
public:
    /// What a batch does besides computing.
    enum class Duty { nothing, marks, logs };

    LaneBatch(fxpBlockProperties* aBlock, Duty aDuty, std::uint64_t aStart, std::size_t aCount)
        : start(aStart), count(aCount), fBlock(aBlock), fDuty(aDuty)
    {
    }

    void load(Lane* aLanes, Strided const& aIn) const { loadLanes(aLanes, aIn, start, count); }
    void cast(Lane* aLanes, LaneCast const& aCast);
    /// Fits values that the caller has computed itself.
    void fit(Lane* aLanes, LaneRange const& aRange) { cast(aLanes, {{}, aRange}); }
    /// Adds terms to totals, or subtracts them, and fits the totals.
    void add(Lane* aTotals, Lane const* aTerms, LaneRange const& aRange, bool aIsSubtracted = false);
    /// The same with one term after the other and a single total, which is returned. The terms are overwritten: with
    /// the running totals, if the batch logs.
    Lane addInOrder(Lane aTotal, Lane* aTerms, LaneRange const& aRange, bool aIsSubtracted);
    void negate(Lane* aLanes, LaneRange const& aRange);
    /// Both factors may be the same lanes.
    void multiply(Lane* aProducts, Lane const* aFirst, Lane const* aSecond, LaneProduct const& aProduct);
    /// Divisions by zero are marked for the element road. A quotient that wraps may count several times.
    void divide(Lane* aQuotients, Lane const* aDividends, Lane const* aDivisors, LaneDivision const& aDivision);

    /// Call this wherever the element road logs a value; it logs only if that is the batch's duty. The logging type has
    /// the mode and word length of the values' own type. With a vector, the values are collected there instead.
    ///
    /// A batch logs step by step and not element by element. The client's own log depends on the order in one case
    /// only: of 0 and -0, the first stays its minimum or maximum. So a lane that logs a -0 is marked for the element
    /// road.
    void log(Lane const* aLanes, fxpDataTypeProp const& aLoggingType, std::vector<double>* aValues = nullptr)
    {
        if (logs()) logLanes(aLanes, aLoggingType, aValues);
        if (fDuty == Duty::marks && !isFixedPoint(aLoggingType)) markNegativeZeros(aLanes);
    }
    bool logs() const { return fDuty == Duty::logs; }

    /// A batch with the same duty for the terms of one lane. Hand it to `takeMarks` afterwards.
    LaneBatch forTerms(std::uint64_t aStart, std::size_t aCount) const { return {fBlock, fDuty, aStart, aCount}; }
    void takeMarks(std::size_t aLane, LaneBatch const& aTerms);

    /// Counts further wraps or saturations for a lane.
    void mark(std::size_t aLane, Lane aEvents, LaneRange const& aRange);
    /// Makes the next pass, which must be the last one that fits, mark its lanes with `kAfterRealPart`.
    void markAfterRealPart() { fMarkOfFit = kAfterRealPart; }
    /// This bit of a mark stands for one more event, which is reported when the element's real part is already written.
    static constexpr Lane kAfterRealPart = Lane{1} << 55;
    /// This bit of a mark sends its lane down the element road.
    static constexpr Lane kElementRoad = Lane{1} << 56;
    /// How often each lane has wrapped or saturated; null when none has, or marking isn't the batch's duty.
    Lane const* marks() const { return fHasMarks ? fMarks : nullptr; }
    /// Whether the marks count wraps or saturations: an operation has only one of the two.
    bool wraps() const { return fWraps; }

    const std::uint64_t start; ///< the index of the first element
    const std::size_t count;
    alignas(64) Lanes real, imaginary; ///< the results

private:
    /// Returns the marks, cleared at the first call; null unless marking is the batch's duty.
    Lane* openMarks(bool aWraps);
    void markForElementRoad(std::size_t aLane);
    void markNegativeZeros(Lane const* aLanes);
    void fitOutliers(Lane* aLanes, LaneRange const& aRange);
    void logLanes(Lane const* aLanes, fxpDataTypeProp const& aLoggingType, std::vector<double>* aValues) const;

    fxpBlockProperties* const fBlock;
    const Duty fDuty;
    bool fHasMarks = false, fWraps = false;
    Lane fMarkOfFit = 1; ///< what a wrap or saturation adds to a lane's mark
    alignas(64) Lanes fMarks;
};

/// Fills the results of a batch. It must have no other effect: it is called a second time for elements that are logged.
using LaneFunction = FunctionRef<void(LaneBatch&)>;
/// Computes, reports, logs and writes the element of an index on the element road, and returns what stops the
/// operation.
using ElementFunction = FunctionRef<tssvDiagnosticImpl*(std::uint64_t)>;

/// Computes and writes the output elements from `aStart` up to `aEnd`. Returns the diagnostic of a client that stops
/// the operation, which leaves the marked element and all later ones as they were. The block holds no error at the
/// start.
///
/// `aElement` is called for marked elements while values are logged, and for those marked with `kElementRoad`.
tssvDiagnosticImpl* runLanes(fxpBlockProperties* aBlock, Strided const& aOut, bool aIsComplex, std::uint64_t aEnd,
                             LaneFunction aCompute, ElementFunction aElement, std::uint64_t aStart = 0);

/// The same for all elements of an array, in their order.
inline tssvDiagnosticImpl* runLanes(fxpBlockProperties* aBlock, void* aOut, fxpArrayProp_tag const& aOutArray,
                                    LaneFunction aCompute, ElementFunction aElement)
{
    return runLanes(aBlock, realParts(aOut, aOutArray), aOutArray.isComplex != 0, aOutArray.numElements, aCompute,
                    aElement);
}
