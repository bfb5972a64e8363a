#pragma once

#include "fx1/fxp_util/valueArray.h"
#include "type_basic/shortTypes.h"

#include <ktvarnex/fx1/fxp_util/lookup/prelookup.h>

#include <optional>
#include <vector>

/// The arguments of a prelookup as named fields, with real-world values for its arrays.
struct PrelookupCall {
    struct Result {
        std::vector<double> indices, fractions;
        bool isOutOfRange = false;
        std::vector<double> previous = {};
    };
    /// What the outputs hold before the call.
    static constexpr double kUntouched = 77;

    fxpDataTypeProp inType = kDoubleType, pointType = inType, fractionType = kDoubleType, indexType = u(32);
    std::optional<fxpDataTypeProp> subtractionType = {};
    std::vector<double> points = {0, 10, 20, 30};
    /// With a spacing, only the first of the points is passed, as the first point.
    std::optional<double> spacing = {};
    LookupSearch search = kSearchBinary;
    LookupIntrp interpolation = kInterpLinear;
    LookupExtrp extrapolation = kExtrapClip;
    bool staysBelowLast = false, isIndexOnly = false, isUnordered = false;
    std::vector<double> previous = {}; ///< empty for no previous indices
    fxpOperationChoices choices = {FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, 2};
    /// Reads the input with a logging type of the same bits, which the plain road refuses.
    bool forcesElementRoad = false;

    Result run(std::vector<double> const& aInputs, fxpBlockProperties* aBlock = nullptr,
               fxpBlockProperties* aFractionBlock = nullptr) const
    {
        const std::vector<double> untouched(aInputs.size(), kUntouched);
        ValueArray in(inType, aInputs), indices(indexType, untouched), fractions(fractionType, untouched);
        ValueArray vector(pointType, spacing ? std::vector{points[0]} : points), starts(indexType, previous);
        fxpDataTypeProp spacingType = pointType, loggingType = inType;
        spacingType.isSigned = isFloating(pointType);
        ValueArray step(spacingType, {spacing.value_or(0)});
        loggingType.bias = 1;
        if (forcesElementRoad) in.fTag.loggingDataType = &loggingType;

        bool isOutOfRange = false;
        fxpPreLookup(aBlock, aFractionBlock, indices.data(), &indices.fTag, starts.data(), &starts.fTag,
                     fractions.data(), &fractions.fTag, &isOutOfRange, in.data(), &in.fTag,
                     spacing ? nullptr : vector.data(), &vector.fTag, &choices, search, interpolation, extrapolation,
                     isIndexOnly, false, 0, !previous.empty(), unsigned(points.size() - 1), staysBelowLast, isUnordered,
                     subtractionType ? &*subtractionType : nullptr, spacing ? vector.data() : nullptr, step.data(), 0);
        return {indices.values(), fractions.values(), isOutOfRange, starts.values()};
    }
};
