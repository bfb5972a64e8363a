/*
 * Records the two input ports, their conversion steps and the steps after the accumulator, then
 * turns the record into a classifier for a sum or a difference. Calls that append steps must come
 * in the order in which a value passes them. The classifier copies the record, so a builder can be
 * changed and used again without affecting classifiers it has already made.
 */
#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifierBuilder.h>

#include "fx1/fxp_algo_classifiers/AlgoClassifierImpl.h"

namespace FXP {

using enum AlgoOperationKind;

AlgoClassifierBuilder::AlgoClassifierBuilder() : fImpl(std::make_unique<AlgoClassifierBuilderImpl>()) {}
// Defined here, where the implementation struct is complete, because the unique_ptr needs its full
// definition to delete it.
AlgoClassifierBuilder::~AlgoClassifierBuilder() = default;

void AlgoClassifierBuilder::setInputType(int aPort, fxpDataTypeProp aType,
                                         ktboost::optional<fxpDataTypeProp> aRange) const
{
    // The checked access throws std::out_of_range for a port other than 0 or 1. A port that is
    // never set keeps the record's default, a signed 16-bit type without a range.
    auto& port = fImpl->ports.at(aPort);
    port.type = withNormalizedSlope(aType);
    // Passing no range also clears one set earlier. The classifier then uses the whole port type.
    port.range = aRange ? std::optional(*aRange) : std::nullopt;
}

void AlgoClassifierBuilder::addInputCast(int aPort, fxpDataTypeProp aType, fxpModeRounding aRounding,
                                         fxpModeOverflow aOverflow) const
{
    fImpl->ports.at(aPort).casts.emplace_back(cast, aType, aRounding, aOverflow);
}

void AlgoClassifierBuilder::addInputReinterp(int aPort, fxpDataTypeProp aType) const
{
    fImpl->ports.at(aPort).casts.emplace_back(reinterpret, aType);
}

void AlgoClassifierBuilder::addOutputCast(fxpDataTypeProp aType, fxpModeRounding aRounding,
                                          fxpModeOverflow aOverflow) const
{
    fImpl->outCasts.emplace_back(cast, aType, aRounding, aOverflow);
}

void AlgoClassifierBuilder::addOutputReinterp(fxpDataTypeProp aType) const
{
    fImpl->outCasts.emplace_back(reinterpret, aType);
}

void AlgoClassifierBuilder::addInputCastFront(int aPort, fxpDataTypeProp aType, fxpModeRounding aRounding,
                                              fxpModeOverflow aOverflow) const
{
    CastChain& casts = fImpl->ports.at(aPort).casts;
    // Each call puts its step before all earlier ones, so adding A and then B at the front makes a
    // value pass B first.
    casts.emplace(casts.begin(), cast, aType, aRounding, aOverflow);
}

void AlgoClassifierBuilder::addInputReinterpFront(int aPort, fxpDataTypeProp aType) const
{
    CastChain& casts = fImpl->ports.at(aPort).casts;
    casts.emplace(casts.begin(), reinterpret, aType);
}

std::unique_ptr<AlgoClassifier> AlgoClassifierBuilder::createAddAlgoClassifier(fxpDataTypeProp aAccumulator,
                                                                               fxpModeRounding aRounding,
                                                                               fxpModeOverflow aOverflow) const
{
    // Construction does not throw for an unsupported type; the classifier records a fail code
    // instead.
    return std::make_unique<AlgoClassifierImpl>(AlgoOperation(add, aAccumulator, aRounding, aOverflow), *fImpl);
}

std::unique_ptr<AlgoClassifier> AlgoClassifierBuilder::createMinusAlgoClassifier(fxpDataTypeProp aAccumulator,
                                                                                 fxpModeRounding aRounding,
                                                                                 fxpModeOverflow aOverflow) const
{
    return std::make_unique<AlgoClassifierImpl>(AlgoOperation(minus, aAccumulator, aRounding, aOverflow), *fImpl);
}

} // namespace FXP
