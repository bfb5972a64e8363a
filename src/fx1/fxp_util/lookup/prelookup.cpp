/*
 * Finds the breakpoint interval for each input element and writes its index and, where wanted, its
 * fraction. `fxpPreLookup` checks the arguments, gathers them in one request and passes it with
 * the output addresses to `run`. That sends elements along the plain road until one can't be
 * finished there, gives this one to the general road, and then returns to the plain one. Both
 * roads go through `placeElement`, so the rules for the ends of the range exist once. The caller's
 * out-of-range flag is shared by reference through the request. A separate function chooses the
 * subtraction type that a caller can pass in.
 */
#include <ktvarnex/fx1/fxp_util/lookup/prelookup.h>

#include "fx1/fxp_util/arrays/arrayFrame.h"
#include "fx1/fxp_util/lookup/GeneralPrelookup.h"
#include "fx1/fxp_util/lookup/PlainPrelookup.h"

#include <ktvarnex/dataTypeUtil/deploymentSize.h>
#include <ktvarnex/dataTypeUtil/typeRelations.h>
#include <ktvarnex/fx1/fxp_util/selection/sumTypes.h>
#include <ktvarnex/tools/featureSwitches.h>

#include <algorithm>

using namespace lookup;

namespace {

/// The outputs that a prelookup walks through.
struct PrelookupArrays {
    /// An array, which is null when it is not used, and the bytes between its elements.
    struct Output {
        char* at(std::uint64_t aIndex) const
        {
            // Null stays null at every index, so an unused output can still be recognised in the
            // element. Otherwise the offset is in bytes: with a stride of 16, element 2 starts at
            // byte 32.
            return data == nullptr ? nullptr : static_cast<char*>(data) + aIndex * stride;
        }
        void* data;
        std::uint64_t stride;
    };
    PrelookupElement at(std::uint64_t aIndex) const
    {
        return {aIndex, index.at(aIndex), previous.at(aIndex), fraction.at(aIndex)};
    }

    Output index, previous, fraction;
    // No larger than the element count of any array in use, so no index runs past one.
    std::uint64_t count;
};

/// The rules for one element, on either road. Nothing is written when it returns false.
template <class Road> bool placeElement(PrelookupRequest const& aRequest, Road& aRoad, PrelookupElement const& aElement)
{
    const bool hasFraction = aElement.fraction != nullptr;
    // An end interval needs two breakpoints. With `last` at 0, the decrement below would wrap
    // around.
    const bool hasEndInterval = hasFraction && aRequest.last > 0;
    std::uint64_t index = 0;
    // Expresses the last breakpoint as the end of the interval before it: with `last` = 4, index 4
    // becomes index 3 with fraction one. Without a fraction the index stays, since 3 alone would
    // mean another point.
    const auto stayBelowLast = [&] {
        if (index != aRequest.last || !aRequest.staysBelowLast || !hasEndInterval) return;
        --index;
        aRoad.setFractionToOne();
    };

    // Must come first, because the later calls on the road work on the element read here and don't
    // receive the input again.
    aRoad.read(aElement);
    if (aRequest.isUnordered) {
        // The unordered search clears the flag, while the ordered one only ever sets it. There, a
        // value of true from an earlier element or from the caller survives.
        aRequest.isOutOfRange = false;
        index = aRoad.findEqual();
        stayBelowLast();
        return aRoad.write(aElement, index);
    }

    Position position = Position::inside;
    if (!aRoad.locate(aElement, position, index)) return false;
    if (position != Position::inside) {
        const bool isBelow = position == Position::belowFirst;
        // An input at the last breakpoint takes the end index too, but still counts as in range.
        if (position != Position::atLast) aRequest.isOutOfRange = true;
        index = isBelow ? 0 : aRequest.last;
        stayBelowLast();
        // Uses the interval at the end that was passed: 0 below the first breakpoint, otherwise
        // `last - 1`. It follows `stayBelowLast`, which may already have set the fraction to one.
        if (aRequest.extrapolates && hasEndInterval && aRequest.isAllFloating())
            aRoad.extrapolateFraction(isBelow ? 0 : aRequest.last - 1);
    } else if (aRequest.interpolation == kInterpAbove) {
        // Adds 0 or 1, which picks the lower or the upper breakpoint of the interval.
        index += aRoad.isAbove(index);
    } else if (aRequest.interpolation == kInterpNearest) {
        index += aRoad.isNearerToNext(index);
    } else if (hasFraction && !aRoad.computeFraction(index)) {
        return false;
    }
    return aRoad.write(aElement, index);
}

/// Returns the index of the first element from `aStart` on that the plain road leaves to the general one.
[[gnu::flatten]] std::uint64_t runPlainRoad(PrelookupRequest const& aRequest, PrelookupArrays const& aArrays,
                                            std::uint64_t aStart)
{
    // Only the element road stops for an error that a client holds.
    if (holdsError(aRequest.block) || holdsError(aRequest.fractionBlock)) return aStart;
    // Built again at each entry, so it carries nothing over from elements that the general road
    // handled in between.
    PlainPrelookup road(aRequest);
    std::uint64_t index = aStart;
    while (index < aArrays.count && placeElement(aRequest, road, aArrays.at(index))) ++index;
    // Equals the count when all elements are done. Otherwise it names an element with nothing
    // written, which the general road can start afresh.
    return index;
}

// Alternates between the roads. If element 5 of 8 stops the plain road, the general one does
// element 5 and the plain one resumes at 6.
void run(PrelookupRequest const& aRequest, PrelookupArrays const& aArrays)
{
    if (aArrays.count == 0) return;
    // Depends only on the request, so one test serves all elements.
    const bool suitsPlain = PlainPrelookup::suits(aRequest);
    const auto skipPlain = [&](std::uint64_t aIndex) {
        return suitsPlain ? runPlainRoad(aRequest, aArrays, aIndex) : aIndex;
    };
    std::uint64_t index = skipPlain(0);
    if (index == aArrays.count) return;
    // Built only when the plain road leaves something over.
    GeneralPrelookup road(aRequest);
    // The result of `placeElement` is not used here; an error held by the block ends the loop.
    // When the types don't suit the plain road, `skipPlain` returns its argument and this is an
    // ordinary loop.
    for (; index < aArrays.count && !holdsError(aRequest.block); index = skipPlain(index + 1))
        placeElement(aRequest, road, aArrays.at(index));
}

} // namespace

void fxpPreLookup(fxpBlockProperties* aBlock, fxpBlockProperties* aFractionBlock, void* aIndex,
                  fxpArrayProp_tag const* aIndexArray, void* aPrevious, fxpArrayProp_tag const* aPreviousArray,
                  void* aFraction, fxpArrayProp_tag const* aFractionArray, bool* aIsOutOfRange, void const* aIn,
                  fxpArrayProp_tag const* aInArray, void const* aBreakpoints, fxpArrayProp_tag const* aBreakpointArray,
                  fxpOperationChoices const* aChoices, LookupSearch aSearch, LookupIntrp aInterpolation,
                  LookupExtrp aExtrapolation, bool aIsIndexOnly, bool aIsInterleaved, unsigned int aStride,
                  bool aStartsAtPrevious, unsigned int aLastIndex, bool aStaysBelowLast, bool aIsUnordered,
                  fxpDataTypeProp const* aSubtractionType, void const* aFirstPoint, void const* aSpacing, unsigned int)
{
    const bool hasFraction = !aIsIndexOnly, hasPrevious = aStartsAtPrevious && aPrevious != nullptr;
    fxpDataTypeProp const &inType = *aInArray->dataType, &breakpointType = *aBreakpointArray->dataType;
    const bool isScattered = aBreakpointArray->isDiscontiguous == 1;
    // The fraction array is looked at only when there is a fraction, so it may be null for an
    // index-only lookup.
    throwFailedCheck(aBlock, "fxpLook1DInterp_nonscalarinputsbethesamesizeastheoutput",
                     differsInSize(*aInArray, aIndexArray->numElements) ||
                         (hasFraction && differsInSize(*aInArray, aFractionArray->numElements)));
    throwFailedCheck(aBlock, "fxpLook1DInterp_neitherinputnorXDataareallowedbecomplex",
                     aInArray->isComplex != 0 || aBreakpointArray->isComplex != 0);
    throwFailedCheck(aBlock, "fxpPreLookup_neitherIndexnorFractionareallowedbecomplex",
                     aIndexArray->isComplex != 0 || (hasFraction && aFractionArray->isComplex != 0));
    throwFailedCheck(aBlock, "fxpPreLookup_XDataNotAllowedbediscontiguous", isScattered);
    throwFailedCheck(aBlock, "fhpScalarPreLookup_inputandxdatahassamedatatype",
                     aSubtractionType == nullptr && !sameType(inType, breakpointType));
    throwFailedCheck(aBlock, "fhpScalarPreLookup_inputandxdatahasnontrivialbias",
                     inType.bias != 0.0 || breakpointType.bias != 0.0);
    // Leaves even if the check above returns, since the breakpoints are passed on as a single data
    // pointer.
    if (isScattered) return;

    // A first point means evenly spaced breakpoints and overrides the requested search.
    LookupSearch search = aFirstPoint != nullptr ? kSearchEven : aSearch;
    // Settled before the search is replaced for a single breakpoint, so such a table can still be
    // searched unordered.
    const bool isUnordered = aIsUnordered && search == kSearchLinear && !hasPrevious &&
                             TSFEAT_PrelookupLookupNDSupportUnorderedSearchEnumTypes->value() > 0;
    // A single breakpoint has no spacing, and is compared like the last one of a vector.
    if (aLastIndex == 0) search = kSearchBinary;
    // Holds references to the caller's types, choices and flag, so it must not outlive this call.
    const PrelookupRequest request = {
        .block = aBlock,
        .fractionBlock = hasFraction ? aFractionBlock : nullptr,
        .in = {aIn, *aInArray},
        .breakpointArray = *aBreakpointArray,
        .breakpoints = aFirstPoint != nullptr ? aFirstPoint : aBreakpoints,
        .spacing = aFirstPoint != nullptr && aLastIndex != 0 ? aSpacing : nullptr,
        .last = aLastIndex,
        .indexType = *aIndexArray->dataType,
        .previousType = hasPrevious ? aPreviousArray->dataType : nullptr,
        .fractionType = hasFraction ? aFractionArray->dataType : nullptr,
        .subtractionType = aSubtractionType,
        .choices = *aChoices,
        .search = search,
        .interpolation = aInterpolation,
        .extrapolates = aExtrapolation != kExtrapClip,
        .staysBelowLast = aStaysBelowLast,
        .isUnordered = isUnordered,
        .isOutOfRange = *aIsOutOfRange,
    };

    const std::uint64_t indexSize = aIndexArray->elementSize;
    // Interleaved index and fraction advance by the same stride, each from its own start address.
    // The previous indices are never interleaved and advance by the index size.
    PrelookupArrays arrays = {{aIndex, aIsInterleaved ? aStride : indexSize},
                              {hasPrevious ? aPrevious : nullptr, indexSize},
                              {nullptr, 0},
                              std::min(aInArray->numElements, aIndexArray->numElements)};
    if (hasPrevious) arrays.count = std::min(arrays.count, aPreviousArray->numElements);
    if (hasFraction) {
        arrays.fraction = {aFraction, aIsInterleaved ? aStride : aFractionArray->elementSize};
        arrays.count = std::min(arrays.count, aFractionArray->numElements);
    }
    run(request, arrays);
}

tssvDiagnosticImpl* fxpCalculatePrelookupSubtractionType(fxpBlockProperties* aBlock, fxpDataTypeProp const* aInType,
                                                         fxpDataTypeProp const* aBreakpointType,
                                                         fxpDataTypeProp* aSubtractionType,
                                                         fxpOperationChoices const* aChoices)
{
    const fxpDataTypeProp in = *aInType, points = *aBreakpointType; // copies: the output may be one of them
    // The containing type must be signed, because a difference can be negative.
    const auto isSignedSuperset = [](fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond) {
        return isSigned(aFirst) && fxpDataTypeSupersetsDataType(&aFirst, &aSecond);
    };
    // Floating types decide first: a double on either side gives double, and any other floating
    // type gives single, even beside a word.
    if (isDoubleOrScaledDouble(in) || isDoubleOrScaledDouble(points)) {
        *aSubtractionType = kDoubleType;
    } else if (isFloating(in) || isFloating(points)) {
        *aSubtractionType = kSingleType;
    } else if (!isSigned(in) && sameType(in, points)) {
        *aSubtractionType = in;
    } else if (const bool takesInput = isSignedSuperset(in, points); takesInput || isSignedSuperset(points, in)) {
        *aSubtractionType = takesInput ? in : points;
        fxpPromoteToDeploymentIntOrBiggerWL(aBlock, aSubtractionType);
        // Promotion may widen the word, so its length is capped afterwards.
        aSubtractionType->wordLength = std::min(aSubtractionType->wordLength, FXP_MAX_BITS);
    } else {
        // Reached when neither type is a signed superset of the other, as with signed and unsigned
        // 8-bit integers. Only this branch can return a diagnostic.
        tssvDiagnosticImpl* const diagnostic =
            fxpSelectPrelookupBlockSubtractionDataType(aBlock, &points, &in, aSubtractionType, *aChoices);
        if (hardwareOf(clientOrNullClient(aBlock)).isHWDeviceTypeASIC())
            fxpChangeFixptSigned2Unsigned(aSubtractionType);
        return diagnostic;
    }
    return nullptr;
}
