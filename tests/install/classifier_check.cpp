/*
 * Builds a classifier for a sum with an output cast and checks its verdicts, then drives the
 * builder by its host name to see that an error arrives as a typed exception.
 */
#include "checks.h"

#include <ktvarnex/ktvarnex.h>

static const Check classifier("classifier", [] {
    using ktvarnex::makeFixedPoint;
    const FXP::AlgoClassifierBuilder builder;
    builder.addOutputCast(makeFixedPoint(true, 8, 2), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE);
    const auto sum = builder.createAddAlgoClassifier(makeFixedPoint(true, 32), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP);
    // The output rounding is the one of the cast added to the builder, not the floor given for the
    // accumulator.
    if (!sum->checkCAO() || sum->getAlgoOutputRndMode() != std::vector{FXP_ROUND_NEAR}) return false;
    if (sum->checkCBO() || sum->getCBOFailCode() != FXP::AlgoClassifier::FAIL_ACCUMULATOR) return false;

    CVInitialize_libktvarnex();
    const ktvarnex::cxArrayPtr scripted = ktvarnex::constructHostObject("FXP.AlgoClassifierBuilder");
    try {
        // The type argument is empty, so the call has to throw; returning normally leads to the
        // false below.
        ktvarnex::callHostMethod(*scripted, "addOutputReinterp", {{{0, 0}, false, {}}});
    } catch (foundation::core::except::IException const& aException) {
        return aException.getMsgID().fId == "fxpClassifierEmptyDataType";
    }
    return false;
});
