#include "checks.h"

#include <ktvarnex/ktvarnex.h>

// The sum of two signed 16-bit values with 8 fraction bits needs 17 bits: on a microprocessor, a 32-bit integer.
static const Check rules("rules", [] {
    using namespace DatatypeRules;
    const fxpDataTypeProp input = FXP::DataType::fixptT(true, 16, 8).getFxpDataTypeProp();

    SumRuleInterface sum;
    sum.setClient(&FxpClientCalvaneHost::getInstance());
    sum.addInput(0, 2, input, FXP_SIGN_PLUS, {1}, false, false);
    sum.addInput(1, 2, input, FXP_SIGN_PLUS, {1}, false, false);
    sum.setRule(SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
    sum.computeOutputType();
    return FXP::DataType(sum.getOutputType().value()).equals(FXP::DataType::fixptT(true, 32, 8));
});
