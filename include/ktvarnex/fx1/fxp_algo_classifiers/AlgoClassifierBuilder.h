#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/fx1/fxp_algo_classifiers/AlgoClassifier.h>

#include <boost/optional.hpp>

#include <memory>

namespace FXP {

struct AlgoClassifierBuilderImpl;

/// Records an addition or subtraction step by step: each of two ports passes its input through a chain of casts, the
/// operation takes place in an accumulator type, and a third chain leads to the output.
///
///     AlgoClassifierBuilder builder;
///     builder.setInputType(0, uint8, boost::none);
///     builder.setInputType(1, uint8, boost::none);
///     builder.addOutputCast(uint8, FXP_ROUND_FLOOR, FXP_OVERFLOW_SATURATE);
///     builder.createAddAlgoClassifier(uint16, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP)->checkCAO(); // true
///
/// A reinterpretation keeps the stored integer and reads it in another type; it wraps where the word is too short.
/// Fixed point, double, single and half are supported; with any other type both checks fail. A port other than 0 or 1
/// throws `std::out_of_range` and records nothing.
class KTVARNEX_API AlgoClassifierBuilder {
public:
    /// Both ports start as signed 16-bit integers, and all chains are empty.
    AlgoClassifierBuilder();
    ~AlgoClassifierBuilder();

    /// `aRange` is a narrower type that holds every value which really reaches the port. It is ignored unless `aType`
    /// holds it, and when the port's chain reinterprets the input.
    void setInputType(int aPort, fxpDataTypeProp aType, ktboost::optional<fxpDataTypeProp> aRange) const;

    /// These append a step to a chain.
    void addInputCast(int aPort, fxpDataTypeProp aType, fxpModeRounding aRounding, fxpModeOverflow aOverflow) const;
    void addInputReinterp(int aPort, fxpDataTypeProp aType) const;
    void addOutputCast(fxpDataTypeProp aType, fxpModeRounding aRounding, fxpModeOverflow aOverflow) const;
    void addOutputReinterp(fxpDataTypeProp aType) const;

    /// These insert a step at the start of a port's chain.
    void addInputCastFront(int aPort, fxpDataTypeProp aType, fxpModeRounding aRounding,
                           fxpModeOverflow aOverflow) const;
    void addInputReinterpFront(int aPort, fxpDataTypeProp aType) const;

    /// The classifier gets a copy of the recorded steps, so the builder can be changed and used again. The two modes
    /// are those of the operation in the accumulator. The difference is port 0 minus port 1.
    std::unique_ptr<AlgoClassifier> createAddAlgoClassifier(fxpDataTypeProp aAccumulator, fxpModeRounding aRounding,
                                                            fxpModeOverflow aOverflow) const;
    std::unique_ptr<AlgoClassifier> createMinusAlgoClassifier(fxpDataTypeProp aAccumulator, fxpModeRounding aRounding,
                                                              fxpModeOverflow aOverflow) const;

private:
    const std::unique_ptr<AlgoClassifierBuilderImpl> fImpl;
};

} // namespace FXP
