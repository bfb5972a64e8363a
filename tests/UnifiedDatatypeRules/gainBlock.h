/*
 * Supplies a block with one multiplied input and a constant gain, with optional lower and upper
 * bounds, for asking a value rule its type. The hardware is reachable by two routes, the client of
 * the common attributes and the block's own client, and the constructor sets both alike. The
 * arrays are handed out as fresh copies.
 */
#pragma once

#include "UnifiedDatatypeRules/ruleInputs.h"
#include "client/blockClient.h"

#include <ktvarnex/UnifiedDatatypeRules/valueRules.h>

#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace RuleTest {

inline cxArray_tag rowOf(std::vector<double> const& aValues) { return {{1, aValues.size()}, false, aValues}; }

struct GainBlock final : ValueRuleAttributes {
    GainBlock(SignalType const& aInput, std::vector<double> const& aValues,
              fxpProdHardware const& aHardware = micro32())
        : common(attributesOf({in(aInput, kTimes)}, aHardware)), values(rowOf(aValues))
    {
        block->setFxpClientProp(new BlockClient);
        block->getFxpClientProp()->setProductionHardware(aHardware);
    }
    std::shared_ptr<DatatypeRulesCommonAttributes> getCommonAttributes() const override { return common; }
    fxpBlockProperties const& getBlockProperties() const override { return *block; }
    cxArrayPtr getParameterValue() const override { return copyOf(values); }
    cxArrayPtr getParameterValueMin() const override { return copyOf(minimum); }
    cxArrayPtr getParameterValueMax() const override { return copyOf(maximum); }

    /// The rule's answer, through the front end.
    SignalType typeBy(std::shared_ptr<ValueRuleBase> aRule) const
    {
        // The copy shares common and block with the original but has its own arrays.
        return ValueRuleInterface(std::make_shared<GainBlock>(*this), std::move(aRule)).getOutputType();
    }

    // An absent array becomes a null pointer, whereas rowOf({}) gives a present array of 1 by 0.
    static cxArrayPtr copyOf(std::optional<cxArray_tag> const& aArray)
    {
        return cxArrayPtr(aArray ? new cxArray_tag(*aArray) : nullptr);
    }

    std::shared_ptr<CommonAttributes_SetterBase> common;
    std::shared_ptr<fxpBlockProperties> block = std::make_shared<fxpBlockProperties>();
    std::optional<cxArray_tag> values, minimum, maximum;
};

} // namespace RuleTest
