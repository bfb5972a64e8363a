#pragma once

#include "fx1/fxp_util/lookup/Progress.h"
#include "fx1/fxp_util/scalar/ProductPlan.h"
#include "fx1/fxp_util/scalar/SumPlan.h"

#include <ktvarnex/fx1/fxp_util/lookup/interpolationTypes.h>

#include <memory>

namespace lookup {

/// Everything that decides how one level of an interpolation computes. What it refers to must outlive the step.
struct StepSettings {
    fxpBlockProperties* block;
    fxpBlockProperties* intermediateBlock; ///< gets the reports of the fixed-point sum; logs products and sums
    fxpDataTypeProp const& valueType;      ///< of y0 and y1
    fxpDataTypeProp const& fractionType;
    fxpDataTypeProp const& resultType;
    fxpDataTypeProp const& productType;    ///< of f * (y1 - y0)
    fxpDataTypeProp const& operandType;    ///< into which y0 and y1 are cast before they are subtracted
    fxpDataTypeProp const& differenceType; ///< in which the operands' bits are subtracted, without a cast
    fxpOperationChoices const& choices;
    HowLinInterp method;
    bool isWeighted;
    bool keepsWholeDifference;     ///< nobody chose the types of operands and difference, so they cut nothing off
    bool logsFloatingSteps = true; ///< false for values whose slope adjustment and bias are put back later
};

/// Interpolates between two values of any type: y0 + f * (y1 - y0), or (1 - f) * y0 + f * y1 if the settings ask for
/// the weighted form. A fraction outside [0, 1] extrapolates.
class TwoPointStep {
public:
    /// Null when the choice of types stopped the operation.
    static std::unique_ptr<TwoPointStep> make(StepSettings const& aSettings, Progress& aGoesOn);
    virtual ~TwoPointStep() = default;

    /// False when the operation stops. The result may be one of the values.
    virtual bool apply(fxpScalarOversized& aOut, fxpScalarOversized const& aFraction, fxpScalarOversized aY0,
                       fxpScalarOversized aY1) = 0;
};

/// Applies the slope adjustment and the bias of table values to a result that was computed without them. Both
/// constants, the product and the sum have the result's type.
class Rescaling {
public:
    Rescaling(StepSettings const& aSettings, Progress& aGoesOn) : fSettings(aSettings), fGoesOn(aGoesOn) {}
    bool prepare();
    bool apply(fxpScalarOversized& aResult) const;

private:
    const StepSettings fSettings;
    Progress& fGoesOn;
    ProductPlan fProduct{ProductPlan::Operation::multiply};
    SumPlan fSum;
};

} // namespace lookup
