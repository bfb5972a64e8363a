/*
 * Holds an addition or subtraction, with the casts around it, as plain data that can be both
 * classified and printed. Each port's steps apply to its own input in vector order, then comes the
 * operation, then the output steps. The classify method replays that sequence into a builder, and
 * text writes it in the same order for failure messages.
 */
#pragma once

#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifierBuilder.h>

#include <sstream>
#include <string>
#include <utility>
#include <vector>

/// A sum or difference written as one value, for tables and for random draws.
namespace ClassifierTest {

// The defaults let a bare type stand for a cast with floor and wrap. A reinterpreting step ignores
// both modes.
struct Step {
    fxpDataTypeProp type;
    fxpModeRounding rounding = FXP_ROUND_FLOOR;
    fxpModeOverflow overflow = FXP_OVERFLOW_WRAP;
    // Keeps the stored integer instead of the real value: a stored 4 with slope 1, read with slope
    // 0.25, becomes 1.
    bool isReinterpret = false;
};

inline Step readAs(fxpDataTypeProp const& aType) { return {aType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, true}; }

struct Port {
    // As an aggregate inside a table's rows, it makes g++ 12 warn falsely at -O3 that the vector is uninitialized.
    Port(fxpDataTypeProp const& aType = {}, std::vector<Step> aSteps = {},
         boost::optional<fxpDataTypeProp> const& aRange = {})
        : type(aType), steps(std::move(aSteps)), range(aRange)
    {
    }
    fxpDataTypeProp type;
    std::vector<Step> steps;
    // A type whose values are the ones the input may take; without it, the input may take every
    // value of its own type.
    boost::optional<fxpDataTypeProp> range;
};

// Filled by position in braces, so the order of the members matters to callers.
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
            // Steps must be added in order, since each one works on the type left by the one
            // before.
            for (Step const& step : port.steps)
                step.isReinterpret ? builder.addInputReinterp(index, step.type)
                                   : builder.addInputCast(index, step.type, step.rounding, step.overflow);
        }
        for (Step const& step : output)
            step.isReinterpret ? builder.addOutputReinterp(step.type)
                               : builder.addOutputCast(step.type, step.rounding, step.overflow);
        // The operation goes in last, with the call that creates the classifier from everything
        // set above.
        return subtracts ? builder.createMinusAlgoClassifier(operation.type, operation.rounding, operation.overflow)
                         : builder.createAddAlgoClassifier(operation.type, operation.rounding, operation.overflow);
    }

    std::string text() const
    {
        std::ostringstream text;
        const auto writeChain = [&](std::vector<Step> const& aSteps) {
            for (Step const& step : aSteps) {
                text << (step.isReinterpret ? " read as " : " -> ") << textOf(step.type);
                if (!step.isReinterpret) text << " r" << step.rounding << " o" << step.overflow;
            }
        };
        const auto writePort = [&](Port const& aPort) {
            text << '(' << textOf(aPort.type);
            if (aPort.range) text << " in " << textOf(*aPort.range);
            writeChain(aPort.steps);
            text << ')';
        };
        writePort(first);
        text << (subtracts ? " - " : " + ");
        writePort(second);
        // Wrapped as a chain of one step, so the operation prints like any other cast.
        writeChain({operation});
        writeChain(output);
        return text.str();
    }
};

} // namespace ClassifierTest
