/*
 * Fills the output of an n-dimensional table lookup. A `CellFinder` supplies, element by element,
 * the place in the table and the state of each level, and `Walk` pairs that with the next output
 * element. Methods that select an element copy or cast it; linear and weighted ones combine the
 * corners of the cell level by level, in machine numbers where the types allow it and through
 * `GeneralLevels` otherwise. A single `Progress` is shared by the finder and the element makers,
 * and it yields the diagnostic that is returned.
 */
#include <ktvarnex/fx1/fxp_util/lookup/interpolation.h>

#include "fx1/fxp_util/lookup/CellFinder.h"
#include "fx1/fxp_util/lookup/GeneralLevels.h"
#include "fx1/fxp_util/lookup/LazyCast.h"
#include "fx1/fxp_util/lookup/plainLevels.h"
#include "fx1/fxp_util/loops/fastRoads.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"
#include "type_basic/container.h"

#include <ktvarnex/client/instrumentation.h>
#include <ktvarnex/type_basic/thinValue.h>

#include <cstring>
#include <memory>

using namespace lookup;

namespace {

/// The walk through the output, with the place in the table that belongs to each element.
struct Walk {
    /// Calls `aMake(output element, table element)` until it or the search for the next cell returns false.
    template <class Make> void run(Make const& aMake) const
    {
        // The finder must advance before its offset is read, and it moves once per output element.
        // A false result leaves the remaining output elements unwritten.
        for (unsigned int index = 0; index < count; ++index)
            if (!cells.next() || !aMake(out + index * outStride, table + cells.offset())) return;
    }

    CellFinder& cells;
    char const* table;
    char* out;
    std::size_t outStride;
    unsigned int count;
};

/// The methods that take a table element as it is.
void selectElements(Walk const& aWalk, fxpBlockProperties* aBlock, fxpArrayProp_tag const& aOut,
                    fxpArrayProp_tag const& aTable, bool aCopies, fxpOperationChoices const& aChoices,
                    Progress& aGoesOn)
{
    fxpDataTypeProp const* const type = aOut.loggingDataType;
    const std::size_t size = aOut.elementSize;
    const bool logs = logsValues(aBlock);
    LazyCast cast(aBlock, type, aTable.loggingDataType, aChoices);
    fxpScalarOversized zero;
    if (aOut.isComplex != 0 && aTable.isComplex == 0 &&
        !aGoesOn(storeRealWorldValue(aBlock, zero, *type, 0.0, int(aChoices.rounding), int(aChoices.overflow))))
        return;
    aWalk.run([&](char* aElement, char const* aSelected) {
        for (std::size_t part = 0; part < partsPerElement(aOut); ++part, aElement += size) {
            char const* const source = aSelected + part * aTable.elementSize;
            // Reached only for the imaginary part of a complex output with a real table, the one
            // case in which `zero` was stored before the walk.
            if (part == partsPerElement(aTable)) {
                fhpReformatFat2Thin(aElement, &zero, type);
            } else if (aCopies) {
                std::memmove(aElement, source, size);
            } else {
                // The value is cast in its fat form and written back in the output's type. A
                // refused cast ends the whole walk before this part is written.
                fxpScalarOversized value = readFat(source, *aTable.loggingDataType);
                if (!aGoesOn(cast.apply(value))) return false;
                fhpReformatFat2Thin(aElement, &value, type);
            }
            if (logs) fxpLogUpdateMinMaxSc(aBlock, aElement, type);
        }
        return true;
    });
}

/// Writes one element on a plain road, or nothing when the general one has to make it.
template <class Road>
bool makePlainElement(Road const& aRoad, LevelsRequest const& aRequest, char* aOut, Level const* aLevels,
                      char const* aCorner)
{
    // A false result can come from a level or from the final write, for instance when the value
    // doesn't fit the output word. Nothing has been written to `aPart` then.
    const auto makePart = [&](char* aPart, char const* aFrom) {
        typename Road::Value result;
        return interpolateLevel(aRoad, aLevels, aRequest.top, aFrom, result) && aRoad.write(aPart, result);
    };
    if (aRequest.out.isComplex == 0) return makePart(aOut, aCorner);
    // The real part waits in a buffer until the imaginary part has succeeded. Written directly, it
    // would leave a half-made element behind whenever the imaginary part fails.
    char real[sizeof(fxpScalarOversized)];
    if (!makePart(real, aCorner) || !makePart(aOut + aRequest.out.elementSize, aCorner + aRequest.table.elementSize))
        return false;
    std::memcpy(aOut, real, PlainFormat::sizeOf(*aRequest.out.loggingDataType));
    return true;
}

// Chooses the arithmetic once for the call, but can still change to the general one for single
// elements.
void interpolateElements(Walk const& aWalk, LevelsRequest const& aRequest, Progress& aGoesOn)
{
    // The pointer is taken once, while the fractions and neighbours differ from element to
    // element, so the finder has to update the levels in place.
    Level const* const levels = aWalk.cells.levels();
    std::unique_ptr<GeneralLevels> general;
    const auto makeGeneralElement = [&](char* aOut, char const* aCorner) {
        // Built for the first element that needs it and then kept, so a call that stays on a plain
        // road never pays for it.
        if (general == nullptr) general = std::make_unique<GeneralLevels>(aRequest, aGoesOn);
        return general->makeElement(aOut, levels, aCorner);
    };
    const auto runPlain = [&](auto const& aRoad) {
        aWalk.run([&](char* aOut, char const* aCorner) {
            // False from the plain road doesn't end the walk: the same element is computed again
            // by the general levels, which handle overflow. Only their false result stops the
            // loop.
            return makePlainElement(aRoad, aRequest, aOut, levels, aCorner) || makeGeneralElement(aOut, aCorner);
        });
    };
    // A block that logs values suits neither plain road, so all its elements take the general one.
    if (DoubleLevels::suits(aRequest))
        runPlain(DoubleLevels(aRequest));
    else if (WordLevels::suits(aRequest))
        runPlain(WordLevels(aRequest));
    else
        aWalk.run(makeGeneralElement);
}

} // namespace

tssvDiagnosticImpl* fxpKFInterpND(InputInfo& aInputs, unsigned long const* aStrides, unsigned long const* aLastIndices,
                                  unsigned long const* aLevelStrides, unsigned long const* aLevelLastIndices,
                                  void* aOut, unsigned int aCount, fxpArrayProp_tag const* aOutArray,
                                  fxpArrayProp_tag const* aIndexWork, fxpArrayProp_tag const* aFractionWork,
                                  char const* aTable, fxpArrayProp_tag const* aTableArray, LookupIntrp aInterpolation,
                                  LookupExtrp aExtrapolation, IndexingConvention_tag aConvention, int* aIndexOutOfRange,
                                  int* aFractionOutOfRange, int* aIndexOnlyOutOfRange, int* aIndexNotWhole,
                                  bool aReversesLevels, bool aSkipsEveryOther, bool aStartsAtSecond)
{
    const unsigned int dimensions = aInputs.getNumInterpDims();
    // Without dimensions to interpolate, even the linear methods just select an element. This also
    // keeps `dimensions - 1` below from wrapping around at zero.
    const bool interpolates = dimensions > 0 && (aInterpolation == kInterpLinear || aInterpolation == kInterpWeighted);
    fxpBlockProperties* const block = aInputs.getProperties();
    fxpBlockProperties* const intermediateBlock = interpolates ? aInputs.getIntermediateProperties() : nullptr;
    Progress goesOn(block, intermediateBlock);

    // The four out-of-range and not-whole flags are dereferenced here whatever the method, so none
    // of the pointers may be null.
    const IndexRequest request = {.inputs = aInputs,
                                  .block = block,
                                  .interpolatedCount = dimensions,
                                  .indexOnlyCount = aInputs.getNumIndexOnlyDims(),
                                  .strides = aStrides,
                                  .lastIndices = aLastIndices,
                                  .levelStrides = aLevelStrides,
                                  .levelLastIndices = aLevelLastIndices,
                                  .tableElementSize = bytesPerElement(*aTableArray),
                                  .indexWork = aIndexWork,
                                  .fractionWork = aFractionWork,
                                  .interpolation = aInterpolation,
                                  .interpolates = interpolates,
                                  .extrapolates = aExtrapolation != kExtrapClip,
                                  .reachesLast = aConvention == kIndexReachesLast,
                                  .reversesLevels = aReversesLevels,
                                  .indexOutOfRange = *aIndexOutOfRange,
                                  .fractionOutOfRange = *aFractionOutOfRange,
                                  .indexOnlyOutOfRange = *aIndexOnlyOutOfRange,
                                  .indexNotWhole = *aIndexNotWhole};
    // The finder shares `goesOn`, which is therefore tested after the finder is built. An empty or
    // held call returns null without touching the output.
    CellFinder cells(request, goesOn);
    if (aCount == 0 || goesOn.isHeld()) return nullptr;

    // The start is offset by the size of one part, while the stride counts whole elements. For a
    // real output of 4 bytes, starting at the second and skipping every other one writes at bytes
    // 4, 12 and 20.
    const std::size_t outSize = aOutArray->elementSize;
    const Walk walk = {cells, aTable, static_cast<char*>(aOut) + (aStartsAtSecond ? outSize : 0),
                       (aSkipsEveryOther ? 2 : 1) * bytesPerElement(*aOutArray), aCount};
    fxpArrayProp_tag const* const intermediate = aInputs.getArrayPropIntermediate();
    fxpOperationChoices const& choices = *aInputs.getOperationChoices();
    if (interpolates) {
        interpolateElements(walk,
                            {.block = block,
                             .intermediateBlock = intermediateBlock,
                             .choices = choices,
                             .table = *aTableArray,
                             .out = *aOutArray,
                             .intermediate = intermediate != nullptr ? *intermediate : *aOutArray,
                             .firstDifference = aInputs.getArrayPropDifference(),
                             .higherDifference = aInputs.getArrayPropInterDiff(),
                             .fractionType = *aFractionWork->loggingDataType,
                             .firstMethod = aInputs.getLinterpMethod(),
                             .higherMethod = aInputs.getInterLinterpMethod(),
                             .isWeighted = aInterpolation == kInterpWeighted,
                             .top = dimensions - 1},
                            goesOn);
    } else {
        // The intermediate array is compared by address, so a separate description goes through
        // the cast even if it equals the output's. A plain copy also needs equal table and output
        // types.
        const bool copies = (intermediate == nullptr || intermediate == aOutArray) &&
                            sameType(*aTableArray->loggingDataType, *aOutArray->loggingDataType);
        selectElements(walk, block, *aOutArray, *aTableArray, copies, choices, goesOn);
    }
    return goesOn.diagnostic();
}
