#include "fx1/fxp_util/loops/lanes.h"

#include "client/clientQueries.h"
#include "util/forEachCpu.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <algorithm>

namespace {

/// Calls with an unsigned machine integer of the size of a type's container.
template <class Call> void withContainer(fxpDataTypeProp const& aType, Call const& aCall)
{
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
    const Lane mask = (Lane{1} << aIn.type->wordLength) - 1, sign = isSigned(*aIn.type) ? mask / 2 + 1 : 0;
    withContainer(*aIn.type, [&, step = aIn.step]<class In>(In) {
        forEachLine(aIn, aStart, aCount, [=](char const* aData, std::size_t aFirst, std::size_t aLength) {
            const auto read = [=](std::size_t aOffset) {
                return ((Lane(reinterpret_cast<Unaligned<In> const*>(aData + aOffset)->value) & mask) ^ sign) - sign;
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
    withContainer(*aOut.type, [&, step = aOut.step]<class Out>(Out) {
        forEachLine(aOut, aStart, aCount, [=](char const* aData, std::size_t aFirst, std::size_t aLength) {
            const auto writeEvery = [=](std::size_t aStep, bool aIsComplex) {
                for (std::size_t index = 0; index < aLength; ++index) {
                    auto* const parts = reinterpret_cast<Unaligned<Out>*>(const_cast<char*>(aData) + index * aStep);
                    parts[0].value = Out(aReal[aFirst + index]);
                    if (aIsComplex) parts[1].value = Out(aImaginary[aFirst + index]);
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
    Lane offsets = 0; // from the least value; the range has a power of two of values
    for (std::size_t index = 0; index < aCount; ++index) offsets |= (aLanes[index] = aValue(index)) - aRange.least;
    return (offsets & ~(aRange.greatest - aRange.least)) != 0;
}

/// The same with the values mapped first. Most casts only add a constant and shift, and get a loop of their own.
template <class Value> bool fillMapped(Lane* aLanes, std::size_t aCount, LaneCast const& aCast, Value const& aValue)
{
    const IntegerMap<Lane> map = aCast.map;
    if (map.isScaled() || map.addNegative != 0 || map.addOdd != 0)
        return fillLanes(aLanes, aCount, aCast.range, [&](std::size_t aIndex) { return map.apply(aValue(aIndex)); });
    return fillLanes(aLanes, aCount, aCast.range,
                     [&](std::size_t aIndex) { return map.apply<false, false, false>(aValue(aIndex)); });
}

KTVARNEX_FOR_EACH_CPU bool castPass(Lane* __restrict aLanes, std::size_t aCount, LaneCast const& aCast)
{
    return fillMapped(aLanes, aCount, aCast, [=](std::size_t aIndex) { return aLanes[aIndex]; });
}

KTVARNEX_FOR_EACH_CPU bool multiplyPass(Lane* __restrict aProducts, Lane const* aFirst, Lane const* aSecond,
                                        std::size_t aCount, LaneCast const& aCast)
{
    return fillMapped(aProducts, aCount, aCast, [=](std::size_t aIndex) { return aFirst[aIndex] * aSecond[aIndex]; });
}

KTVARNEX_FOR_EACH_CPU bool addPass(Lane* __restrict aTotals, Lane const* __restrict aTerms, std::size_t aCount,
                                   LaneRange const& aRange, bool aIsSubtracted)
{
    if (aIsSubtracted)
        return fillLanes(aTotals, aCount, aRange, [=](std::size_t aIndex) { return aTotals[aIndex] - aTerms[aIndex]; });
    return fillLanes(aTotals, aCount, aRange, [=](std::size_t aIndex) { return aTotals[aIndex] + aTerms[aIndex]; });
}

/// Wraps or saturates, and adds 1 to the marks of the lanes that this changes, if there are marks.
KTVARNEX_FOR_EACH_CPU void fitPass(Lane* __restrict aLanes, Lane* __restrict aMarks, std::size_t aCount,
                                   LaneRange aRange)
{
    const auto fitWith = [=](auto const& aFit) {
        for (std::size_t index = 0; index < aCount; ++index) {
            const Lane fitted = aFit(aLanes[index]);
            if (aMarks != nullptr) aMarks[index] += fitted != aLanes[index];
            aLanes[index] = fitted;
        }
    };
    if (aRange.wraps) return fitWith([=](Lane aValue) { return aRange.wrap(aValue); });
    fitWith([=](Lane aValue) { return aRange.saturate(aValue); });
}

/// Tells the client of the marks of one element.
tssvDiagnosticImpl* reportMarks(fxpBlockProperties* aBlock, Lane aEvents, bool aWraps)
{
    for (; aEvents > 0; --aEvents) {
        tssvDiagnosticImpl* const diagnostic = aWraps ? FixPt_ReportOverflow(aBlock) : FixPt_ReportSaturation(aBlock);
        if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
    }
    return nullptr;
}

} // namespace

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

void LaneBatch::multiply(Lane* aProducts, Lane const* aFirst, Lane const* aSecond, LaneCast const& aCast)
{
    if (multiplyPass(aProducts, aFirst, aSecond, count, aCast)) fitOutliers(aProducts, aCast.range);
}

void LaneBatch::mark(std::size_t aLane, Lane aEvents, LaneRange const& aRange)
{
    if (Lane* const marks = aEvents != 0 ? openMarks(aRange) : nullptr) marks[aLane] += aEvents;
}

Lane* LaneBatch::openMarks(LaneRange const& aRange)
{
    if (fDuty != Duty::marks) return nullptr;
    if (!fHasMarks) std::fill_n(fMarks, count, 0);
    fHasMarks = true;
    fWraps = aRange.wraps;
    return fMarks;
}

void LaneBatch::fitOutliers(Lane* aLanes, LaneRange const& aRange)
{
    fitPass(aLanes, openMarks(aRange), count, aRange);
}

void LaneBatch::logLanes(Lane const* aLanes, fxpDataTypeProp const& aLoggingType) const
{
    char thin[sizeof(Lanes)];
    storeLanes({thin, &aLoggingType, fxpDataTypeProp_GetSize(&aLoggingType)}, 0, count, aLanes);
    fxpLogUpdateMinMaxVec(fBlock, thin, &aLoggingType, int(count));
}

tssvDiagnosticImpl* runLanes(fxpBlockProperties* aBlock, Strided const& aOut, bool aIsComplex, std::uint64_t aCount,
                             LaneFunction aCompute, ElementFunction aElement)
{
    const bool logs = logsValues(aBlock);
    const LaneBatch::Duty duty = clientOf(aBlock) != nullptr ? LaneBatch::Duty::marks : LaneBatch::Duty::nothing;
    for (std::uint64_t start = 0; start < aCount; start += kLanes) {
        LaneBatch batch(aBlock, duty, start, std::min<std::uint64_t>(aCount - start, kLanes));
        aCompute(batch);

        std::size_t written = 0;
        const auto writeUpTo = [&](std::size_t aEnd) {
            if (written == aEnd) return;
            if (logs) {
                // Only now is it known that the client won't stop before these elements.
                LaneBatch logged(aBlock, LaneBatch::Duty::logs, start + written, aEnd - written);
                aCompute(logged);
            }
            storePass(aOut, start + written, aEnd - written, batch.real + written,
                      aIsComplex ? batch.imaginary + written : nullptr);
            written = aEnd;
        };
        Lane const* const marks = batch.marks();
        for (std::size_t lane = 0; marks != nullptr && lane < batch.count; ++lane) {
            if (marks[lane] == 0) continue;
            writeUpTo(lane);
            const bool takesElementRoad = logs || batch.needsElementRoad;
            tssvDiagnosticImpl* const diagnostic =
                takesElementRoad ? aElement(start + lane) : reportMarks(aBlock, marks[lane], batch.wraps());
            if (diagnostic != nullptr || holdsError(aBlock)) return diagnostic;
            written += takesElementRoad;
        }
        writeUpTo(batch.count);
    }
    return nullptr;
}
