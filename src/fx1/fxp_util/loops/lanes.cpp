/*
 * Moves arrays through batches of 64-bit lanes: values are widened into lanes, changed by short
 * loops over the whole batch, and narrowed back into memory. The loops store unfitted results and
 * tell whether any lies outside the range; the methods of the batch then wrap or saturate and
 * count the events as marks. runLanes drives this: it lets a function compute a batch, writes the
 * elements up to a mark, has the event reported and goes on behind it. With logging, a second
 * batch recomputes each piece before it is written.
 */
#include "fx1/fxp_util/loops/lanes.h"

#include "client/clientQueries.h"
#include "client/logIntegers.h"
#include "fx1/fxp_util/scalar/fixedCast.h"
#include "mpr/exact/divide.h"
#include "mpr/exact/roundedQuotient.h"
#include "util/forEachCpu.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

double asDouble(Lane aLane) { return std::bit_cast<double>(aLane); }
Lane asLane(double aValue) { return std::bit_cast<Lane>(aValue); }
constexpr Lane kSignBit = std::numeric_limits<Lane>::min();

/// Calls with a float for singles, and otherwise with an unsigned machine integer of the size of a type's container:
/// the bits of a double are loaded and stored like an integer.
template <class Call> void withElement(fxpDataTypeProp const& aType, Call const& aCall)
{
    if (isSingleMode(aType)) return aCall(float{});
    if (aType.wordLength <= 8) return aCall(std::uint8_t{});
    if (aType.wordLength <= 16) return aCall(std::uint16_t{});
    return aType.wordLength <= 32 ? aCall(std::uint32_t{}) : aCall(std::uint64_t{});
}

/// Calls `aCall(address, first lane, count)` for each piece of a sequence that lies on one line.
template <class Call>
void forEachLine(Strided const& aPlaces, std::uint64_t aStart, std::size_t aCount, Call const& aCall)
{
    const std::uint64_t length = aPlaces.lineLength;
    std::uint64_t line = length == 0 ? 0 : aStart / length, position = aStart - line * length;
    for (std::size_t done = 0; done < aCount; ++line, position = 0) {
        const std::size_t count = length == 0 ? aCount : std::min<std::uint64_t>(length - position, aCount - done);
        aCall(aPlaces.data + line * aPlaces.lineStep + position * aPlaces.step, done, count);
        done += count;
    }
}

KTVARNEX_FOR_EACH_CPU void loadPass(Lane* __restrict aLanes, Strided const& aIn, std::uint64_t aStart,
                                    std::size_t aCount)
{
    const std::uint64_t mask = ~std::uint64_t{0} >> (64 - aIn.type->wordLength);
    // Flipping the sign bit and subtracting it extends the sign. In a signed word of 5 bits the
    // mask is 31 and the sign 16: the stored 29 becomes 13, then -3. In a word of 64 bits both
    // steps cancel out, so the bits of a double survive.
    const std::uint64_t sign = isSigned(*aIn.type) ? mask / 2 + 1 : 0;
    withElement(*aIn.type, [&, step = aIn.step]<class In>(In) {
        forEachLine(aIn, aStart, aCount, [=](char const* aData, std::size_t aFirst, std::size_t aLength) {
            const auto read = [=](std::size_t aOffset) {
                const In value = reinterpret_cast<Unaligned<In> const*>(aData + aOffset)->value;
                if constexpr (std::is_floating_point_v<In>)
                    return asLane(value);
                else
                    return Lane(((value & mask) ^ sign) - sign);
            };
            const auto readEvery = [=](std::size_t aStep) {
                for (std::size_t index = 0; index < aLength; ++index) aLanes[aFirst + index] = read(index * aStep);
            };
            // The compiler vectorises the steps that it knows: those of real and of complex arrays.
            if (step == sizeof(In)) return readEvery(sizeof(In));
            if (step == 2 * sizeof(In)) return readEvery(2 * sizeof(In));
            if (step != 0) return readEvery(step);
            std::fill_n(aLanes + aFirst, aLength, read(0));
        });
    });
}

KTVARNEX_FOR_EACH_CPU void storePass(Strided const& aOut, std::uint64_t aStart, std::size_t aCount,
                                     Lane const* __restrict aReal, Lane const* __restrict aImaginary)
{
    withElement(*aOut.type, [&, step = aOut.step]<class Out>(Out) {
        forEachLine(aOut, aStart, aCount, [=](char const* aData, std::size_t aFirst, std::size_t aLength) {
            // Integers just lose their upper bits, so the lanes must have been fitted before. The
            // sign fills the container above the word: -3 of a 5-bit type is written to one byte
            // as 0xFD.
            const auto narrow = [](Lane aLane) {
                return std::is_floating_point_v<Out> ? Out(asDouble(aLane)) : Out(aLane);
            };
            const auto writeEvery = [=](std::size_t aStep, bool aIsComplex) {
                for (std::size_t index = 0; index < aLength; ++index) {
                    auto* const parts = reinterpret_cast<Unaligned<Out>*>(const_cast<char*>(aData) + index * aStep);
                    parts[0].value = narrow(aReal[aFirst + index]);
                    // The imaginary part lies directly behind the real one, even where the
                    // elements themselves are further apart.
                    if (aIsComplex) parts[1].value = narrow(aImaginary[aFirst + index]);
                }
            };
            if (aImaginary == nullptr && step == sizeof(Out)) return writeEvery(sizeof(Out), false);
            if (aImaginary != nullptr && step == 2 * sizeof(Out)) return writeEvery(2 * sizeof(Out), true);
            writeEvery(step, aImaginary != nullptr);
        });
    });
}

/// Sets each lane to `aValue(index)` and tells whether any of them lies outside the range.
template <class Value> bool fillLanes(Lane* aLanes, std::size_t aCount, LaneRange aRange, Value const& aValue)
{
    std::uint64_t offsets = 0;
    // The offsets in a range of -8 to 7 are 0 to 15. The value 9 has the offset 17, and -9 a huge
    // one, as it wraps around; either sets a bit above 15 that no other lane can clear.
    for (std::size_t index = 0; index < aCount; ++index) offsets |= aRange.offsetOf(aLanes[index] = aValue(index));
    return !aRange.holdsOffset(offsets);
}

/// The same for doubles, which are rounded to the range's precision and never lie outside.
template <class Value> bool fillFloating(Lane* aLanes, std::size_t aCount, LaneRange aRange, Value const& aValue)
{
    // Each result is computed as a double and passes through a float, which rounds it to a single
    // and widens it again.
    if (aRange.format == LaneRange::Format::singles)
        for (std::size_t index = 0; index < aCount; ++index) aLanes[index] = asLane(float(aValue(index)));
    else
        for (std::size_t index = 0; index < aCount; ++index) aLanes[index] = asLane(aValue(index));
    return false;
}

/// The same with the values mapped first. Most casts only add a constant and shift, and get a loop of their own.
template <class Value> bool fillMapped(Lane* aLanes, std::size_t aCount, LaneCast const& aCast, Value const& aValue)
{
    const IntegerMap<Lane> map = aCast.map;
    // The plain loop leaves out the scaling and the two conditional additions, so it is right only
    // when the map has none of them.
    if (map.isScaled() || map.addNegative != 0 || map.addOdd != 0)
        return fillLanes(aLanes, aCount, aCast.range, [&](std::size_t aIndex) { return map.apply(aValue(aIndex)); });
    return fillLanes(aLanes, aCount, aCast.range,
                     [&](std::size_t aIndex) { return map.apply<false, false, false>(aValue(aIndex)); });
}

KTVARNEX_FOR_EACH_CPU bool castPass(Lane* __restrict aLanes, std::size_t aCount, LaneCast const& aCast)
{
    if (aCast.range.isFloating())
        return fillFloating(aLanes, aCount, aCast.range, [=](std::size_t aIndex) { return asDouble(aLanes[aIndex]); });
    return fillMapped(aLanes, aCount, aCast, [=](std::size_t aIndex) { return aLanes[aIndex]; });
}

KTVARNEX_FOR_EACH_CPU bool multiplyPass(Lane* __restrict aProducts, Lane const* aFirst, Lane const* aSecond,
                                        std::size_t aCount, LaneCast const& aCast)
{
    // The product of two singles has at most 48 significant bits and is exact in a double, so it
    // is rounded just once.
    if (aCast.range.isFloating())
        return fillFloating(aProducts, aCount, aCast.range,
                            [=](std::size_t aIndex) { return asDouble(aSecond[aIndex]) * asDouble(aFirst[aIndex]); });
    // Here the product of two lanes must fit a lane. LaneProduct::plan sees to that, and sends
    // longer ones to the 128-bit loop of LaneBatch::multiply.
    return fillMapped(aProducts, aCount, aCast, [=](std::size_t aIndex) { return aFirst[aIndex] * aSecond[aIndex]; });
}

KTVARNEX_FOR_EACH_CPU bool addPass(Lane* __restrict aTotals, Lane const* __restrict aTerms, std::size_t aCount,
                                   LaneRange const& aRange, bool aIsSubtracted)
{
    if (aRange.isFloating())
        return fillFloating(aTotals, aCount, aRange, [=, sign = aIsSubtracted ? kSignBit : 0](std::size_t aIndex) {
            return asDouble(aTotals[aIndex]) + asDouble(aTerms[aIndex] ^ sign);
        });
    if (aIsSubtracted)
        return fillLanes(aTotals, aCount, aRange, [=](std::size_t aIndex) { return aTotals[aIndex] - aTerms[aIndex]; });
    return fillLanes(aTotals, aCount, aRange, [=](std::size_t aIndex) { return aTotals[aIndex] + aTerms[aIndex]; });
}

KTVARNEX_FOR_EACH_CPU bool negatePass(Lane* __restrict aLanes, std::size_t aCount, LaneRange const& aRange)
{
    if (aRange.isFloating())
        return fillFloating(aLanes, aCount, aRange, [=](std::size_t aIndex) { return -asDouble(aLanes[aIndex]); });
    return fillLanes(aLanes, aCount, aRange, [=](std::size_t aIndex) { return -aLanes[aIndex]; });
}

/// Adds all terms at once if no running total can leave the range: neither all positive terms together carry the total
/// out of it, nor all negative ones.
KTVARNEX_FOR_EACH_CPU bool sumPass(Lane& aTotal, Lane const* aTerms, std::size_t aCount, LaneRange const& aRange)
{
    std::uint64_t sum = 0, magnitudes = 0, bits = 0;
    for (std::size_t index = 0; index < aCount; ++index) {
        const std::uint64_t magnitude = std::uint64_t(std::abs(aTerms[index]));
        sum += std::uint64_t(aTerms[index]);
        magnitudes += magnitude;
        bits |= magnitude;
    }
    // With each magnitude below 2^62 / 256 = 2^54, the sums of a full batch stay below 2^62, and
    // even both together fit a lane.
    if (bits >= (std::uint64_t{1} << kLaneBits) / kLanes) return false; // the two sums may have overflowed
    // The terms 5, -3 and 4 have the sum 6 and the magnitudes 12, so the positive ones make 9 and
    // the negative ones -3. In a range of -8 to 7, a total of -2 can take them in any order and
    // becomes 4. From 0 the 9 would be too much, and the caller adds one by one.
    const Lane positives = Lane(magnitudes + sum) / 2, negatives = Lane(sum) - positives;
    if (aTotal + positives > aRange.greatest || aTotal + negatives < aRange.least) return false;
    aTotal += Lane(sum);
    return true;
}

/// aDividend / aDivisor for magnitudes up to 2^LaneDivision::kBitsInDoubles. Their quotient as a double is never
/// rounded up to the next integer. Most vector units can't convert between doubles and 64-bit integers, so this adds a
/// constant so large that the sum has no fraction bits: the low bits of the sum are then the nearest integer.
Lane divideAsDoubles(Lane aDividend, Lane aDivisor)
{
    // This is 1.5 * 2^52. Doubles from 2^52 to 2^53 are 1 apart, and the half leaves 2^51 on
    // either side, so that negative integers stay in this stretch too.
    constexpr double kDropsFraction = 0x1.8p52;
    const auto toDouble = [](Lane aValue) { return asDouble(aValue + asLane(kDropsFraction)) - kDropsFraction; };
    const double quotient = toDouble(aDividend) / toDouble(aDivisor);
    const Lane nearest = asLane(quotient + kDropsFraction) - asLane(kDropsFraction);
    // Without their sign bits, the patterns of doubles are ordered like their magnitudes. 7 / 4 =
    // 1.75 gives the nearest integer 2, which lies beyond the quotient and is taken back to 1; -7
    // / 4 goes from -2 to -1. So the result is cut toward zero, like that of an integer division.
    const bool isBeyond = (asLane(toDouble(nearest)) & ~kSignBit) > (asLane(quotient) & ~kSignBit);
    return nearest - (isBeyond ? (nearest < 0 ? -1 : 1) : 0);
}

/// Rounds the quotients but doesn't fit them, and tells whether any lane needs a second look: it has the divisor 0, or
/// its quotient lies outside the range before or after it is rounded. `aFloors` receives the quotients rounded down.
KTVARNEX_FOR_EACH_CPU bool dividePass(Lane* __restrict aQuotients, Lane* __restrict aFloors, Lane const* aDividends,
                                      Lane const* aDivisors, std::size_t aCount, LaneDivision const& aDivision)
{
    const LaneDivision division = aDivision;
    std::uint64_t offsets = 0, zeros = 0;
    // For doubles the sign is masked, so -0 counts as a zero divisor as well.
    for (std::size_t index = 0; index < aCount; ++index)
        zeros |= (division.range.isFloating() ? aDivisors[index] & ~kSignBit : aDivisors[index]) == 0;
    if (division.range.isFloating()) {
        fillFloating(aQuotients, aCount, division.range,
                     [=](std::size_t aIndex) { return asDouble(aDividends[aIndex]) / asDouble(aDivisors[aIndex]); });
        return zeros != 0;
    }
    const auto divideWith = [&](auto const& aTruncate) {
        for (std::size_t index = 0; index < aCount; ++index) {
            const Lane dividend = aDividends[index] << division.dividendUp;
            // A divisor of 0 becomes 1, since an integer division by 0 is undefined. The quotient
            // of that lane is meaningless, and LaneBatch::divide replaces it.
            const Lane divisor = (aDivisors[index] << division.divisorUp) | Lane(aDivisors[index] == 0);
            const auto [even, quarters] = mpr::splitQuotient(dividend, divisor, aTruncate(dividend, divisor));
            aQuotients[index] = even + division.rounding.apply<false>(quarters);
            // The two lowest bits of quarters are the fraction. An even part of 4 with 6 quarters
            // is read as 5.5, whose floor is 4 + 1.
            aFloors[index] = even + (quarters >> 2);
            // Both forms count: in a range up to 7, a quotient of 7.6 has a fitting floor of 7 but
            // may round to 8.
            offsets |= division.range.offsetOf(aQuotients[index]) | division.range.offsetOf(aFloors[index]);
        }
    };
    if (division.fitsDoubles)
        divideWith([](Lane aDividend, Lane aDivisor) { return divideAsDoubles(aDividend, aDivisor); });
    else
        divideWith([](Lane aDividend, Lane aDivisor) { return aDividend / aDivisor; });
    return zeros != 0 || !division.range.holdsOffset(offsets);
}

/// How many reports the element road makes for a quotient, which is given rounded down and as it is rounded.
int countReports(LaneDivision const& aDivision, Lane aDividend, Lane aDivisor, Lane aFloor, Lane aRounded)
{
    LaneRange const& range = aDivision.range;
    if (range.holdsOffset(range.offsetOf(aRounded) | range.offsetOf(aFloor))) return 0;
    // Saturating is one event, however far the value lies outside. What is left is a wrap, or a
    // rounded value that fits while its floor doesn't, such as -8.4 rounded to -8 in a range from
    // -8.
    if (!range.wraps && !range.holdsOffset(range.offsetOf(aRounded))) return 1;
    // The quotient is exact if its floor times the divisor gives back the dividend. That product
    // is formed in 128 bits, as it may exceed a lane.
    const bool isExact = Int128{aFloor} * (aDivisor << aDivision.divisorUp) == aDividend << aDivision.dividendUp;
    const int overflows = mpr::countOverflows(aFloor, isExact, aRounded, *aDivision.outType);
    return range.wraps ? overflows : std::min(overflows, 1);
}

/// Wraps or saturates, and adds `aMark` to the marks of the lanes that this changes, if there are marks.
KTVARNEX_FOR_EACH_CPU void fitPass(Lane* __restrict aLanes, Lane* __restrict aMarks, Lane aMark, std::size_t aCount,
                                   LaneRange aRange)
{
    const auto fitWith = [=](auto const& aFit) {
        for (std::size_t index = 0; index < aCount; ++index) {
            const Lane fitted = aFit(aLanes[index]);
            if (aMarks != nullptr) aMarks[index] += fitted != aLanes[index] ? aMark : 0;
            aLanes[index] = fitted;
        }
    };
    if (aRange.wraps) return fitWith([=](Lane aValue) { return aRange.wrap(aValue); });
    fitWith([=](Lane aValue) { return aRange.saturate(aValue); });
}

/// Reports the wraps or saturations of one element, until the client stops the operation.
tssvDiagnosticImpl* reportMarks(fxpBlockProperties* aBlock, LaneBatch const& aBatch, std::size_t aLane,
                                Strided const& aOut)
{
    const auto report = aBatch.wraps() ? FixPt_ReportOverflow : FixPt_ReportSaturation;
    // The lower bits count the events that come before the real part is written. A mark of
    // kAfterRealPart + 2 means two reports, then the real part alone in memory, then a third
    // report. Marks with kElementRoad don't get here.
    const Lane mark = aBatch.marks()[aLane];
    for (Lane events = mark & ~LaneBatch::kAfterRealPart; events > 0; --events) {
        tssvDiagnosticImpl* const diagnostic = report(aBlock);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    if ((mark & LaneBatch::kAfterRealPart) == 0) return nullptr;
    storePass(aOut, aBatch.start + aLane, 1, aBatch.real + aLane, nullptr);
    return report(aBlock);
}

} // namespace

std::optional<LaneProduct> LaneProduct::of(fxpDataTypeProp const& aOut, fxpDataTypeProp const& aFirst,
                                           fxpDataTypeProp const& aSecond, fxpOperationChoices const& aChoices)
{
    for (fxpDataTypeProp const* const type : {&aOut, &aFirst, &aSecond})
        if (!fitsBinaryPointLanes(*type)) return {};
    const std::int64_t exponent = std::int64_t{aFirst.fixedExponent} + aSecond.fixedExponent;
    if (exponent != int(exponent)) return {};
    LaneProduct product;
    product.plan(aOut, magnitudeBits(aFirst) + magnitudeBits(aSecond), exponent, aChoices);
    return product;
}

void loadLanes(Lane* aLanes, Strided const& aIn, std::uint64_t aStart, std::size_t aCount)
{
    loadPass(aLanes, aIn, aStart, aCount);
}

void storeLanes(Strided const& aOut, std::uint64_t aStart, std::size_t aCount, Lane const* aReal,
                Lane const* aImaginary)
{
    storePass(aOut, aStart, aCount, aReal, aImaginary);
}

void LaneBatch::cast(Lane* aLanes, LaneCast const& aCast)
{
    if (castPass(aLanes, count, aCast)) fitOutliers(aLanes, aCast.range);
}

void LaneBatch::add(Lane* aTotals, Lane const* aTerms, LaneRange const& aRange, bool aIsSubtracted)
{
    if (addPass(aTotals, aTerms, count, aRange, aIsSubtracted)) fitOutliers(aTotals, aRange);
}

Lane LaneBatch::addInOrder(Lane aTotal, Lane* aTerms, LaneRange const& aRange, bool aIsSubtracted)
{
    // A negated term may lie outside the range. That is no overflow: only the sums are fitted.
    if (aIsSubtracted) negatePass(aTerms, count, aRange);
    // The running sum has the type of the argument, so with a float it is rounded after every
    // term, as adding singles does.
    const auto addFloating = [&](auto aSum) {
        for (std::size_t index = 0; index < count; ++index)
            aTerms[index] = asLane(aSum += decltype(aSum)(asDouble(aTerms[index])));
        return asLane(aSum);
    };
    if (aRange.format == LaneRange::Format::doubles) return addFloating(asDouble(aTotal));
    if (aRange.format == LaneRange::Format::singles) return addFloating(float(asDouble(aTotal)));
    // The log needs the running totals in aTerms, which the quick sum doesn't write. If that sum
    // refuses, aTotal is unchanged and the loop below starts from it.
    if (!logs() && sumPass(aTotal, aTerms, count, aRange)) return aTotal;

    const LaneRange range = aRange;
    Lane events = 0;
    // Each step starts from the fitted total. Saturating at 127, the total 120 with the terms 10
    // and -5 goes to 127 and then 122, where a sum fitted at the end would give 125.
    for (std::size_t index = 0, end = count; index < end; ++index) {
        const Lane sum = aTotal + aTerms[index];
        aTerms[index] = aTotal = range.wraps ? range.wrap(sum) : range.saturate(sum);
        events += aTotal != sum;
    }
    // Lane 0 takes the events of all terms. That is enough, as takeMarks adds up the lanes of a
    // batch of terms.
    mark(0, events, aRange);
    return aTotal;
}

void LaneBatch::negate(Lane* aLanes, LaneRange const& aRange)
{
    if (negatePass(aLanes, count, aRange)) fitOutliers(aLanes, aRange);
}

void LaneBatch::multiply(Lane* aProducts, Lane const* aFirst, Lane const* aSecond, LaneProduct const& aProduct)
{
    LaneRange const& range = aProduct.cast.range;
    if (aProduct.longOutType == nullptr) {
        if (multiplyPass(aProducts, aFirst, aSecond, count, aProduct.cast)) fitOutliers(aProducts, range);
        return;
    }
    // 125 bits have room for the sign and for 62 bits of either factor.
    const fxpDataTypeProp productType = makeFixedPoint(true, 2 * kLaneBits + 1, aProduct.longExponent);
    const fxpModeOverflow overflow = range.wraps ? FXP_OVERFLOW_WRAP : FXP_OVERFLOW_SATURATE;
    for (std::size_t lane = 0; lane < count; ++lane) {
        const auto [value, event] = mpr::cast(Int128{aFirst[lane]} * aSecond[lane], productType, *aProduct.longOutType,
                                              aProduct.longRounding, overflow);
        aProducts[lane] = Lane(value);
        mark(lane, event != mpr::Event::none, range);
    }
}

void LaneBatch::divide(Lane* aQuotients, Lane const* aDividends, Lane const* aDivisors, LaneDivision const& aDivision)
{
    alignas(64) Lanes floors;
    if (!dividePass(aQuotients, floors, aDividends, aDivisors, count, aDivision)) return;

    LaneRange const& range = aDivision.range;
    if (range.isFloating()) {
        for (std::size_t lane = 0; lane < count; ++lane) {
            if (asDouble(aDivisors[lane]) != 0.0) continue;
            // Unless the processor's NaN is to be kept, a NaN from a zero divisor is replaced by
            // the negative quiet NaN.
            if (!aDivision.keepsNaNs && std::isnan(asDouble(aQuotients[lane])))
                aQuotients[lane] = asLane(-std::numeric_limits<double>::quiet_NaN());
            markForElementRoad(lane);
        }
        return;
    }
    // The count needs the quotients as they were rounded, so it comes before fitPass overwrites
    // them, and fitPass gets no marks lest an event count twice.
    if (Lane* const marks = openMarks(range.wraps))
        for (std::size_t lane = 0; lane < count; ++lane) {
            if (aDivisors[lane] == 0)
                marks[lane] |= kElementRoad;
            else
                marks[lane] +=
                    countReports(aDivision, aDividends[lane], aDivisors[lane], floors[lane], aQuotients[lane]);
        }
    fitPass(aQuotients, nullptr, 0, count, range);
    // Zero divisors come last, over the result of the divisor 1 that dividePass put in. The sign
    // of the dividend picks the end of the range, and 0 / 0 gives the greatest value.
    for (std::size_t lane = 0; lane < count; ++lane)
        if (aDivisors[lane] == 0) aQuotients[lane] = aDividends[lane] < 0 ? range.least : range.greatest;
}

void LaneBatch::takeMarks(std::size_t aLane, LaneBatch const& aTerms)
{
    // The marks of a batch are unset memory until openMarks has cleared them.
    if (!aTerms.fHasMarks) return;
    Lane events = 0, bits = 0;
    for (std::size_t lane = 0; lane < aTerms.count; ++lane) {
        // The road bit is joined and not added: two terms that have it would carry into the next
        // bit and clear it.
        events += aTerms.fMarks[lane] & ~kElementRoad;
        bits |= aTerms.fMarks[lane];
    }
    Lane& marks = openMarks(aTerms.fWraps)[aLane];
    marks = (marks + events) | (bits & kElementRoad);
}

void LaneBatch::markForElementRoad(std::size_t aLane)
{
    if (Lane* const marks = openMarks(fWraps)) marks[aLane] |= kElementRoad;
}

void LaneBatch::markNegativeZeros(Lane const* aLanes)
{
    if (!logsValues(fBlock)) return;
    for (std::size_t lane = 0; lane < count; ++lane)
        if (aLanes[lane] == asLane(-0.0)) markForElementRoad(lane);
}

void LaneBatch::mark(std::size_t aLane, Lane aEvents, LaneRange const& aRange)
{
    // The marks are opened only when there are events, so that marks() can stay null for a batch
    // without any and runLanes writes it in one piece.
    if (Lane* const marks = aEvents != 0 ? openMarks(aRange.wraps) : nullptr) marks[aLane] += aEvents;
}

Lane* LaneBatch::openMarks(bool aWraps)
{
    if (fDuty != Duty::marks) return nullptr;
    if (!fHasMarks) std::fill_n(fMarks, count, 0);
    fHasMarks = true;
    fWraps = aWraps;
    return fMarks;
}

void LaneBatch::fitOutliers(Lane* aLanes, LaneRange const& aRange)
{
    fitPass(aLanes, openMarks(aRange.wraps), fMarkOfFit, count, aRange);
}

void LaneBatch::logLanes(Lane const* aLanes, fxpDataTypeProp const& aLoggingType, std::vector<double>* aValues) const
{
    // A vector, or a type outside the integer lanes, needs the values in memory again, in the
    // type's own containers. The buffer has 8 bytes per lane, as much as the widest container that
    // storePass writes.
    if (aValues == nullptr && fitsLanes(aLoggingType)) return logStoredIntegers(fBlock, aLanes, count, aLoggingType);
    char thin[sizeof(Lanes)];
    const std::size_t size = fxpDataTypeProp_GetSize(&aLoggingType);
    storeLanes({thin, &aLoggingType, size}, 0, count, aLanes);
    if (aValues == nullptr) return fxpLogUpdateMinMaxVec(fBlock, thin, &aLoggingType, int(count));
    for (std::size_t lane = 0; lane < count; ++lane)
        aValues->push_back(fxpScGetRealWorldValue(fBlock, thin + lane * size, &aLoggingType));
}

tssvDiagnosticImpl* runLanes(fxpBlockProperties* aBlock, Strided const& aOut, bool aIsComplex, std::uint64_t aEnd,
                             LaneFunction aCompute, ElementFunction aElement, std::uint64_t aStart)
{
    const bool logs = logsValues(aBlock);
    // Without a client there is nobody to tell, so outliers are fitted but not counted.
    const LaneBatch::Duty duty = clientOf(aBlock) != nullptr ? LaneBatch::Duty::marks : LaneBatch::Duty::nothing;
    for (std::uint64_t start = aStart; start < aEnd; start += kLanes) {
        LaneBatch batch(aBlock, duty, start, std::min<std::uint64_t>(aEnd - start, kLanes));
        aCompute(batch);

        // Marks cut a batch into pieces. These are copied much faster than they are stored from lanes.
        Lane const* const marks = batch.marks();
        // A plain copy needs elements that touch: on a single line, with a step of exactly one
        // element and both its parts.
        const bool copiesPieces = marks != nullptr && aOut.lineLength == 0 &&
                                  aOut.step == fxpDataTypeProp_GetSize(aOut.type) * (aIsComplex ? 2UL : 1UL);
        alignas(64) char packed[2 * sizeof(Lanes)];
        if (copiesPieces)
            storePass({packed, aOut.type, aOut.step}, 0, batch.count, batch.real,
                      aIsComplex ? batch.imaginary : nullptr);

        std::size_t written = 0;
        const auto writeUpTo = [&](std::size_t aLane) {
            if (written == aLane) return;
            // The log run comes before the write. An operation that reads its own output, such as
            // a sum onto old totals, would otherwise start from the new ones.
            if (logs) {
                // The elements are computed again for the log, now that the client can no longer stop before them.
                LaneBatch logged(aBlock, LaneBatch::Duty::logs, start + written, aLane - written);
                aCompute(logged);
            }
            if (copiesPieces)
                std::memcpy(const_cast<char*>(aOut.data) + (start + written) * aOut.step, packed + written * aOut.step,
                            (aLane - written) * aOut.step);
            else
                storePass(aOut, start + written, aLane - written, batch.real + written,
                          aIsComplex ? batch.imaginary + written : nullptr);
            written = aLane;
        };
        for (std::size_t lane = 0; marks != nullptr && lane < batch.count; ++lane) {
            if (marks[lane] == 0) continue;
            writeUpTo(lane);
            // While values are logged, a marked element takes the element road, so that its own
            // reports and logs keep their order. A batch that logs step by step can't give that.
            const bool takesElementRoad = logs || marks[lane] >= LaneBatch::kElementRoad;
            tssvDiagnosticImpl* const diagnostic =
                takesElementRoad ? aElement(start + lane) : reportMarks(aBlock, batch, lane, aOut);
            if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
            // The element road has written its element itself. One that was merely reported is
            // still in the batch's results and is written with the next piece.
            written += takesElementRoad;
        }
        writeUpTo(batch.count);
    }
    return nullptr;
}
