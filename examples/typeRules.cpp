// Type rules: which type holds a sum depends on the inputs and on the integers that the target has.

#include <ktvarnex/ktvarnex.h>

#include <cstdio>

static void printSumType(char const* aTarget, fxpProdHardware const& aHardware)
{
    using namespace DatatypeRules;
    SumRuleInterface sum;
    sum.setClient(std::make_shared<FxpClientFullPrecision>(aHardware));
    // Input 0 and input 1 of 2. Each is a scalar, real and of fixed size.
    sum.addInput(0, 2, ktvarnex::makeFixedPoint(true, 16, -8), FXP_SIGN_PLUS, {1}, false, false);
    sum.addInput(1, 2, ktvarnex::makeFixedPoint(false, 12, -10), FXP_SIGN_MINUS, {1}, false, false);
    sum.setRule(SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
    sum.computeOutputType();
    std::printf("%-22s %s\n", aTarget, fxpDataTypeToIdentifierString(&*sum.getOutputType()).c_str());
}

int main()
{
    std::printf("sfix16_En8 - ufix12_En10 gets\n");
    printSumType("in programmable logic:", fxpProdHardware::getASICTypeHardware());
    printSumType("with up to 32 bits:", fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 16, 32, HW_ROUND_ZERO));
    printSumType("with up to 16 bits:", fxpProdHardware(HW_MICROPROCESSOR, 8, 16, 16, 16, HW_ROUND_ZERO));
}
