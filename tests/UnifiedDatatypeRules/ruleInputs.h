/*
 * Builds the inputs, hardware and blocks that the rule tests share and turns results into strings,
 * so that a table can list types and refusals alike. Signals become port properties, which go into
 * common attributes together with a client for the chosen hardware; a sum or a ProductBlock wraps
 * those and presents them to a rule. The outcome helpers then run the computation and map a type,
 * an unknown type or a thrown message to text.
 */
#pragma once

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktplatform/exception.h>
#include <ktvarnex/UnifiedDatatypeRules/ProductRules/ProductRuleInterface.h>
#include <ktvarnex/UnifiedDatatypeRules/SumRules/SumRuleInterface.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

/// Short constructors for the inputs and blocks of data-type rules, and their results as text, for use in test tables.
namespace RuleTest {

using namespace DatatypeRules;

inline const SignalType kUnknown;
// One type covers product operators, sum signs and no operator, so a test can give a block an
// operator that does not belong to it.
inline const PortOperator kTimes = MulDivOperator::MULTIPLY, kOver = MulDivOperator::DIVIDE, kPlus = FXP_SIGN_PLUS,
                          kMinus = FXP_SIGN_MINUS, kNoOperator;

/// A real input of fixed size, without a range.
inline Signal in(SignalType const& aType, PortOperator aOperator, SignalDimensions const& aDimensions = {1})
{
    return {aType, aOperator, aDimensions, false, false, {}};
}

inline PortProperties portsOf(std::vector<Signal> const& aInputs)
{
    PortProperties ports;
    for (Signal const& input : aInputs) ports.appendSignal(input);
    return ports;
}

inline fxpProdHardware asic() { return fxpProdHardware::getASICTypeHardware(); }

inline std::shared_ptr<CommonAttributes_SetterBase> attributesOf(std::vector<Signal> const& aInputs,
                                                                 fxpProdHardware const& aHardware)
{
    auto attributes = std::make_shared<CommonAttributes_SetterDefaultImpl>();
    attributes->setInputPortProperties(portsOf(aInputs));
    attributes->setClient(std::make_shared<TargetClient>(aHardware));
    return attributes;
}

/// A sum that rounds to floor and saturates.
inline SumRuleInterface sumOf(std::vector<Signal> const& aInputs, std::shared_ptr<SumRuleBase> const& aRule = nullptr,
                              fxpProdHardware const& aHardware = micro32())
{
    SumRuleInterface sum;
    sum.setCommonAttributes(attributesOf(aInputs, aHardware));
    sum.setRule(aRule);
    sum.setOperationChoices(fxpOperationChoices{FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE, 0});
    return sum;
}

struct ProductBlock final : ProductRuleAttributes {
    // The default target is the asic, whereas sumOf defaults to micro32, so leaving the hardware
    // out means different limits for products and sums.
    explicit ProductBlock(std::vector<Signal> const& aInputs, fxpProdHardware const& aHardware = asic())
        : common(attributesOf(aInputs, aHardware))
    {
    }
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override { return common; }
    boost::tribool getNeedsReorder() const override { return needsReorder; }
    unsigned long getCompositeWidth() const override { return compositeWidth; }
    bool isMatrixMultiply() const override { return isMatrix; }
    SignalType getOutputArchetype() const override { return archetype; }

    /// The rule's answer, through the front end.
    SignalType typeBy(std::shared_ptr<ProductRuleBase> aRule) const
    {
        // The interface takes shared attributes, so it gets a copy of this block. The copy still
        // points to the same common attributes.
        return ProductRuleInterface(std::make_shared<ProductBlock>(*this), std::move(aRule)).getOutputType();
    }

    std::shared_ptr<CommonAttributes_SetterBase> common;
    boost::tribool needsReorder = boost::indeterminate;
    unsigned long compositeWidth = 1;
    bool isMatrix = false;
    SignalType archetype;
};

inline std::string describe(SignalType const& aType) { return aType ? textOf(*aType) : "unknown"; }

/// The text of the type that a function returns, or of the message that it throws; that of `fxpGeneralMsg` is
/// "refused".
template <class Function> std::string outcomeOf(Function aFunction)
{
    // Only the library's own messages are caught. Anything else, such as BrokenInvariant, passes
    // through to the caller, and tests rely on that.
    try {
        return describe(aFunction());
    } catch (foundation::core::except::IException const& thrown) {
        return thrown.getMsgID().fId == "fxpGeneralMsg" ? "refused" : thrown.getMsgID().text();
    }
}

inline std::string outputOf(SumRuleInterface& aSum)
{
    // The comma computes first and then reads. The result stays in aSum, so a later call can
    // return the kept type instead of working out a new one.
    return outcomeOf([&] { return aSum.computeOutputType(), aSum.getOutputType(); });
}

inline std::string accumulatorOf(SumRuleInterface& aSum)
{
    return outcomeOf([&] { return aSum.computeAccumulatorType(), aSum.getAccumulatorType(); });
}

} // namespace RuleTest
