#pragma once

#include "fx1/fxp_util/lookup/TwoPointStep.h"

#include <ktvarnex/type_basic/fxpArrayProp.h>

#include <cstddef>

/// An interpolation in n dimensions is a tree of two-point steps. Level 0 interpolates between two table elements, and
/// each further level between two results of the level below it.
namespace lookup {

/// What stays the same for all elements of a call.
struct LevelsRequest {
    /// Returns the settings of level 0, or of the levels above it, with the top level's block. A non-null `aValueType`
    /// replaces the type of the values.
    StepSettings stepSettings(bool aIsHigher, fxpDataTypeProp const* aValueType = nullptr) const
    {
        fxpArrayProp_tag const* const chosen = aIsHigher ? higherDifference : firstDifference;
        fxpArrayProp_tag const& difference = chosen != nullptr ? *chosen : out;
        return {.block = block,
                .intermediateBlock = intermediateBlock,
                .valueType = aValueType != nullptr ? *aValueType : *(aIsHigher ? intermediate : table).loggingDataType,
                .fractionType = fractionType,
                .resultType = *intermediate.loggingDataType,
                .productType = *intermediate.dataType,
                .operandType = *difference.loggingDataType,
                .differenceType = *difference.dataType,
                .choices = choices,
                .method = aIsHigher ? higherMethod : firstMethod,
                .isWeighted = isWeighted,
                .keepsWholeDifference = chosen == nullptr};
    }

    fxpBlockProperties *block, *intermediateBlock;
    fxpOperationChoices const& choices;
    fxpArrayProp_tag const &table, &out, &intermediate;
    fxpArrayProp_tag const *firstDifference, *higherDifference; ///< null where the caller chose none
    fxpDataTypeProp const& fractionType;
    HowLinInterp firstMethod, higherMethod;
    bool isWeighted;
    unsigned int top; ///< the highest level
};

/// Where one element stands in the dimension of a level.
struct Level {
    std::size_t stride;                 ///< the bytes from a table element to its upper neighbour
    bool hasUpper;                      ///< false at the last index
    fxpScalarOversized const* fraction; ///< has a value only where there is an upper neighbour
};

/// Computes the result of a level from the one or two values that `aBelow(corner, value)` gives it.
template <class Road, class Below>
[[gnu::always_inline]] inline bool combineNeighbours(Road& aRoad, Level const* aLevels, unsigned int aLevel,
                                                     char const* aCorner, typename Road::Value& aOut,
                                                     Below const& aBelow)
{
    Level const& level = aLevels[aLevel];
    if (!aBelow(aCorner, aOut)) return false;
    if (level.hasUpper) {
        typename Road::Value upper;
        if (!aBelow(aCorner + level.stride, upper) || !aRoad.step(aLevel, aOut, upper, *level.fraction)) return false;
    } else if (aLevel == 0 && !aRoad.convertTableValue(aOut)) {
        return false;
    }
    aRoad.log(aLevel, aOut);
    return true;
}

/// Computes the result of a level for the cell whose lowest corner is `aCorner`. The road supplies the arithmetic, and
/// returns false from any step to end the walk. Only tables of three and more dimensions cost recursive calls.
template <class Road>
bool interpolateLevel(Road& aRoad, Level const* aLevels, unsigned int aLevel, char const* aCorner,
                      typename Road::Value& aOut)
{
    using Value = typename Road::Value;
    const auto firstLevel = [&](char const* aFrom, Value& aResult) {
        return combineNeighbours(aRoad, aLevels, 0, aFrom, aResult, [&](char const* aElement, Value& aValue) {
            aValue = aRoad.read(aElement);
            return true;
        });
    };
    if (aLevel == 0) return firstLevel(aCorner, aOut);
    if (aLevel == 1) return combineNeighbours(aRoad, aLevels, 1, aCorner, aOut, firstLevel);
    return combineNeighbours(aRoad, aLevels, aLevel, aCorner, aOut, [&](char const* aFrom, Value& aResult) {
        return interpolateLevel(aRoad, aLevels, aLevel - 1, aFrom, aResult);
    });
}

} // namespace lookup
