#pragma once

#include "fx1/fxp_util/lookup/LazyCast.h"
#include "fx1/fxp_util/lookup/levels.h"

#include <array>
#include <memory>
#include <optional>

namespace lookup {

/// The levels of an interpolation on fat values: in any types, with events and logs.
class GeneralLevels {
public:
    using Value = fxpScalarOversizedComplex_tag;

    GeneralLevels(LevelsRequest const& aRequest, Progress& aGoesOn);
    GeneralLevels(GeneralLevels const&) = delete;

    /// Interpolates, logs and writes one output element. It returns false, with nothing written, when the operation
    /// stops.
    bool makeElement(char* aOut, Level const* aLevels, char const* aCorner);

    // The steps of `interpolateLevel`.
    Value read(char const* aElement) const;
    bool step(unsigned int aLevel, Value& aLower, Value const& aUpper, fxpScalarOversized const& aFraction);
    bool convertTableValue(Value& aValue);
    void log(unsigned int aLevel, Value& aValue) const;

private:
    /// The top level reports to the operation's block, the levels below it to the intermediate block.
    fxpBlockProperties* blockOf(unsigned int aLevel) const;
    bool isComplex(unsigned int aLevel) const;
    TwoPointStep* stepOf(unsigned int aLevel);

    LevelsRequest const& fRequest;
    Progress& fGoesOn;
    const bool fScalesAfterwards;     ///< the levels compute without the table's slope adjustment and bias
    const fxpDataTypeProp fTableType; ///< as the levels read it
    std::array<std::unique_ptr<TwoPointStep>, 3> fSteps; ///< of level 0, the top, and all between; made when needed
    LazyCast fFromTable, fToOutput;
    std::optional<Rescaling> fRescaling;
    const fxpScalarOversized fIntermediateZero;    ///< the imaginary part that values of a real table get on each level
    std::optional<fxpScalarOversized> fOutputZero; ///< the same for the output; made when needed
};

} // namespace lookup
