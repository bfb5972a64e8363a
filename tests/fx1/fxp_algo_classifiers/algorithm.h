#pragma once

#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifierBuilder.h>

#include <string>
#include <vector>

/// A sum or difference written as one value, for tables and for random draws.
namespace ClassifierTest {

struct Step {
    fxpDataTypeProp type;
    fxpModeRounding rounding = FXP_ROUND_FLOOR;
    fxpModeOverflow overflow = FXP_OVERFLOW_WRAP;
    bool isReinterpret = false;
};

inline Step readAs(fxpDataTypeProp const& aType) { return {aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, true}; }

struct Port {
    fxpDataTypeProp type;
    std::vector<Step> steps = {};
    boost::optional<fxpDataTypeProp> range = {};
};

struct Algorithm {
    Port first, second;
    Step operation;
    std::vector<Step> output = {};
    bool subtracts = false;

    std::unique_ptr<FXP::AlgoClassifier> classify() const
    {
        const FXP::AlgoClassifierBuilder builder;
        for (const int index : {0, 1}) {
            Port const& port = index == 0 ? first : second;
            builder.setInputType(index, port.type, port.range);
            for (Step const& step : port.steps)
                step.isReinterpret ? builder.addInputReinterp(index, step.type)
                                   : builder.addInputCast(index, step.type, step.rounding, step.overflow);
        }
        for (Step const& step : output)
            step.isReinterpret ? builder.addOutputReinterp(step.type)
                               : builder.addOutputCast(step.type, step.rounding, step.overflow);
        return subtracts ? builder.createMinusAlgoClassifier(operation.type, operation.rounding, operation.overflow)
                         : builder.createAddAlgoClassifier(operation.type, operation.rounding, operation.overflow);
    }

    std::string text() const
    {
        const auto chain = [](std::vector<Step> const& aSteps) {
            std::string text;
            for (Step const& step : aSteps)
                text += step.isReinterpret ? " read as " + textOf(step.type)
                                           : " -> " + textOf(step.type) + " r" + std::to_string(step.rounding) + " o" +
                                                 std::to_string(step.overflow);
            return text;
        };
        const auto port = [&](Port const& aPort) {
            return "(" + textOf(aPort.type) + (aPort.range ? " in " + textOf(*aPort.range) : "") + chain(aPort.steps) +
                   ")";
        };
        return port(first) + (subtracts ? " - " : " + ") + port(second) + chain({operation}) + chain(output);
    }
};

} // namespace ClassifierTest
