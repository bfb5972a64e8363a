// A low-pass filter on its way from doubles into a 16-bit target. The same steps run twice: in doubles, as the design
// has them, and in the types of the target. Then the second result is checked against its limits and the first.

#include "StrictClient.h"
#include "describe.h"

#include <ktvarnex/ktvarnex.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

using namespace DatatypeRules;
using ktvarnex::kDoubleType;

const fxpProdHardware kTarget(HW_MICROPROCESSOR, 8, 16, 16, 32, HW_ROUND_ZERO); // bits of char, short, int and long
const fxpOperationChoices kChoices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};

const std::vector kTaps = {0.1, 0.2, 0.4, 0.2, 0.1};
/// A step with ripple, and one spike that the target's input can't hold.
const std::vector kInput = {0.0, 0.1, -0.1, 0.1, -0.1, 1.1, 0.9, 1.1, 0.9, 2.7, 0.9, 1.1, 0.9, 1.1, 0.9, 1.1};
/// A soft limiter behind the filter.
const std::vector kBreakpoints = {-1.5, -0.5, 0.5, 1.0, 1.5}, kTable = {-1.0, -0.5, 0.5, 0.85, 1.0};

struct Types {
    fxpDataTypeProp signal, tap, product, sum;
};

/// Real elements in the container of their type.
struct Buffer {
    Buffer(fxpDataTypeProp const& aType, std::size_t aCount)
        : array(describe(aType, aCount)), bytes(aCount * array.elementSize)
    {
    }
    char* at(std::size_t aIndex) { return bytes.data() + aIndex * array.elementSize; }
    double value(std::size_t aIndex) { return fxpScGetRealWorldValue(nullptr, at(aIndex), array.dataType); }

    fxpArrayProp_tag array;
    std::vector<char> bytes;
};

/// What the product rules ask about a block that multiplies two inputs element by element.
struct ElementwiseProduct : ProductRuleAttributes {
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override { return inputs; }
    ktboost::logic::tribool getNeedsReorder() const override { return false; }
    unsigned long getCompositeWidth() const override { return 1; }
    bool isMatrixMultiply() const override { return false; }

    std::shared_ptr<CommonAttributes_SetterDefaultImpl> inputs = std::make_shared<CommonAttributes_SetterDefaultImpl>();
};

/// Lets the rules choose the types of product and sum, so that neither can overflow on the target.
static Types chooseTypes(fxpDataTypeProp const& aSignal, fxpDataTypeProp const& aTap)
{
    const auto target = std::make_shared<FxpClientFullPrecision>(kTarget);

    const auto block = std::make_shared<ElementwiseProduct>();
    block->inputs->setClient(target);
    block->inputs->setInput(2, 0, Signal(aSignal, MulDivOperator::MULTIPLY, {1}, false, false, {}));
    block->inputs->setInput(2, 1, Signal(aTap, MulDivOperator::MULTIPLY, {1}, false, false, {}));
    const ProductRuleInterface product(block,
                                       ProductRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());

    SumRuleInterface sum;
    sum.setClient(target);
    // The sum needs no room for products that never occur: signals reach from -2 to 2.
    const double largest = 2 * std::ranges::max(kTaps);
    Signal products(product.getOutputType(), FXP_SIGN_PLUS, {kTaps.size()}, false, false, {});
    products.setRange(-largest, largest);
    sum.getCommonAttributes()->setInput(1, 0, products);
    sum.setRule(SumRuleFullPrecisionFactory::getTSFullPrecision_KeepRange_HWLimited());
    sum.computeOutputType();
    return {aSignal, aTap, product.getOutputType().value(), sum.getOutputType().value()};
}

/// An array operation returns null, or the diagnostic that stopped it. `StrictClient` lets a wrong argument do that.
static void check(tssvDiagnosticImpl* aDiagnostic)
{
    if (const std::unique_ptr<tssvDiagnosticImpl> error{aDiagnostic}) throw std::runtime_error(error->fText);
}

static Buffer convert(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType, std::vector<double> const& aValues)
{
    Buffer out(aType, aValues.size());
    const fxpArrayProp_tag in = describe(kDoubleType, aValues.size());
    check(fxpConvert(aBlock, out.at(0), &out.array, aValues.data(), &in, &kChoices));
    return out;
}

/// Converts the input, filters it and shapes it by the table, all in the given types.
static Buffer run(fxpBlockProperties* aBlock, Types const& aTypes)
{
    Buffer input = convert(aBlock, aTypes.signal, kInput), taps = convert(aBlock, aTypes.tap, kTaps);
    Buffer breakpoints = convert(aBlock, aTypes.signal, kBreakpoints), table = convert(aBlock, aTypes.signal, kTable);

    const std::size_t count = kInput.size() - kTaps.size() + 1;
    Buffer products(aTypes.product, count), sums(aTypes.sum, count);
    const fxpArrayProp_tag window = describe(aTypes.signal, count), oneTap = describe(aTypes.tap, 1);
    for (std::size_t tap = 0; tap < kTaps.size(); ++tap) {
        check(fxpMultiply(aBlock, products.at(0), &products.array, input.at(tap), &window, taps.at(tap), &oneTap,
                          &kChoices));
        check(fxpAccumPos(aBlock, sums.at(0), &sums.array, products.at(0), &products.array, &kChoices));
    }

    Buffer filtered(aTypes.signal, count), output(aTypes.signal, count);
    check(fxpConvert(aBlock, filtered.at(0), &filtered.array, sums.at(0), &sums.array, &kChoices));
    check(fxpLook1DInterp(aBlock, output.at(0), &output.array, filtered.at(0), &filtered.array, breakpoints.at(0),
                          &breakpoints.array, table.at(0), &table.array, &kChoices));
    return output;
}

static std::string name(fxpDataTypeProp const& aType) { return fxpDataTypeToIdentifierString(&aType); }

int main()
{
    // Signals reach from -2 to 2, taps from -1 to 1.
    const Types types = chooseTypes(ktvarnex::makeFixedPoint(true, 16, -14), ktvarnex::makeFixedPoint(true, 16, -15));
    std::printf("Signal %s, taps %s. The rules choose product %s, sum %s.\n", name(types.signal).c_str(),
                name(types.tap).c_str(), name(types.product).c_str(), name(types.sum).c_str());

    fxpBlockProperties block;
    block.setFxpClientProp(new StrictClient(kTarget)); // takes it over
    const Types doubles = {kDoubleType, kDoubleType, kDoubleType, kDoubleType};
    Buffer design = run(&block, doubles), result = run(&block, types);
    const std::size_t count = result.array.numElements;

    fxpLogStruct_tag const& log = *block.getFxpClientProp()->getFxpLogs();
    std::printf("The client counts saturations: %u, wraps: %u. The input has a spike of %g.\n\n",
                unsigned(log.saturations), unsigned(log.overflows), std::ranges::max(kInput));

    const ConversionDiagnosticFactory twoBits({}, {}, 2.0);
    const auto errors =
        twoBits.getConversionDiagnosticObj(result.at(0), types.signal, design.at(0), kDoubleType, count, false);
    std::printf("element   doubles   16 bits       error\n");
    for (std::size_t index = 0; index < count; ++index) {
        const auto [error, status] = errors->diagnoseElementAtIndex(index, true);
        std::printf("%7zu%10.5f%10.5f%12.6f%s\n", index + 1, design.value(index), result.value(index), error,
                    status == ConversionDiagnosticStatus::WithinTolerance ? "" : "  more than 2 bits off");
    }

    const double min = -0.9375, max = 0.9375;
    const auto range = DesignRangeCheck().makeMinMaxChecker(&min, kDoubleType, &max, kDoubleType, types.signal, false);
    const bool isViolated = range->check(result.at(0), count);
    std::printf("\nThe design range %g to %g is %s.", min, max, isViolated ? "violated" : "kept");
    for (DesignMinMaxDiagnostic const& violation : range->diagnostics({count}))
        std::printf("%s", violation.fMessage.c_str());
}
