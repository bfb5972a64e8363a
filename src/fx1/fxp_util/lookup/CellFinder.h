#pragma once

#include "fx1/fxp_util/lookup/LazyCast.h"
#include "fx1/fxp_util/lookup/PlainFormat.h"
#include "fx1/fxp_util/lookup/Progress.h"
#include "fx1/fxp_util/lookup/levels.h"
#include "fx1/fxp_util/scalar/realWorldSteps.h"

#include <ktvarnex/fx1/fxp_util/lookup/interpolation.h>

#include <boost/container/small_vector.hpp>

#include <cstdint>
#include <optional>

namespace lookup {

/// The arguments of `fxpKFInterpND` that decide where in the table an element lies.
struct IndexRequest {
    InputInfo& inputs;
    fxpBlockProperties* block;
    unsigned int interpolatedCount, indexOnlyCount; ///< of dimensions
    unsigned long const *strides, *lastIndices, *levelStrides, *levelLastIndices;
    std::size_t tableElementSize;                     ///< of both parts together
    fxpArrayProp_tag const *indexWork, *fractionWork; ///< read only by a method that interpolates
    LookupIntrp interpolation;
    bool interpolates, extrapolates, reachesLast, reversesLevels;
    int &indexOutOfRange, &fractionOutOfRange, &indexOnlyOutOfRange, &indexNotWhole;
};

/// Walks through the inputs of an interpolation. For each output element it tests their ranges, records the problems,
/// and finds the cell of the table. It never finds one outside the table.
class CellFinder {
public:
    /// Asks the inputs for all that doesn't change during a call, and clears their work values.
    CellFinder(IndexRequest const& aRequest, Progress& aGoesOn);

    /// Moves to the next element; false when the operation stops.
    bool next();
    /// The bytes from the start of the table to the selected element, or to the lowest corner of the cell.
    std::size_t offset() const { return fOffset * fRequest.tableElementSize; }
    /// The levels are filled only by a method that interpolates.
    Level const* levels() const { return fLevels.data(); }

private:
    enum class Status { inside, below, above };

    /// A type into which inputs are cast.
    struct WorkType {
        explicit WorkType(fxpDataTypeProp const& aType);
        fxpDataTypeProp const& type;
        std::optional<PlainFormat> format;
    };

    struct Input {
        /// An input without values has a null pointer and no type.
        Input(IndexRequest const& aRequest, int aKind, unsigned int aDimension, bool aHasValues, WorkType const& aWork);

        int kind;
        unsigned int dimension;
        char const* element;
        unsigned int increment;
        int rangeMode;
        fxpDataTypeProp const* type;
        std::optional<PlainFormat> format; ///< when both it and the work type have one
        LazyCast cast;
    };

    struct Dimension {
        Dimension(CellFinder const& aFinder, unsigned int aDimension);

        Input index, fraction;
        unsigned int level;
        std::uint64_t maxIndex;   ///< the highest valid index
        std::uint64_t offset = 0; ///< its share of the current element's offset
        QuantizedFat half;        ///< 0.5 in the fraction's type, for the nearest method
    };

    Status test(Input const& aInput, int& aRecord, unsigned int aProblem) const;
    void const* limited(Input const& aInput, Status aStatus) const;
    bool convert(Input& aInput, void const* aValue, WorkType const& aWork, fxpScalarOversized& aOut, double& aReal);
    bool convertGeneral(Input& aInput, void const* aValue, WorkType const& aWork, fxpScalarOversized& aOut,
                        double& aReal);
    bool readWholeIndex(Input& aInput, Status aStatus, std::uint64_t aMaxIndex, std::uint64_t& aIndex);
    bool placeBetween(Dimension& aDimension);
    bool placeAtPoint(Dimension& aDimension);
    bool movesUp(Dimension const& aDimension, std::uint64_t aIndex) const;
    bool selectSlice(Input& aInput);

    /// Calls with up to 30 dimensions don't allocate.
    template <class Element> using PerDimension = boost::container::small_vector<Element, 30>;

    IndexRequest const& fRequest;
    Progress& fGoesOn;
    fxpScalarOversized *const fIndexValues, *const fFractionValues;
    const WorkType fWholeWork, fIndexWork, fFractionWork;
    PerDimension<Dimension> fDimensions;
    PerDimension<Input> fSlices;
    PerDimension<Level> fLevels;
    std::uint64_t fOffset = 0; ///< in elements
    bool fIsFirst = true;
};

} // namespace lookup
