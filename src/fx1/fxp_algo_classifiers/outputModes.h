#pragma once

#include "fx1/fxp_algo_classifiers/AlgoOperation.h"

#include <optional>
#include <vector>

/// The modes of the one cast that takes an exact sum or difference, a value of the ideal type, to the output.
namespace FXP {

struct OutputModes {
    fxpModeOverflow overflow;
    std::vector<fxpModeRounding> roundings; ///< these all give the same results

    /// Adds the simplest rounding to floor, and floor to the simplest: between fixed-point types they are the same.
    void addEquivalentRoundings();
};

/// The modes of a cast from the ideal type, if there is one, into `aType`. Where the cast cannot overflow it may wrap,
/// and where it drops no bits it may round in any mode.
OutputModes modesOfCast(std::optional<fxpDataTypeProp> const& aIdeal, fxpDataTypeProp const& aType,
                        fxpModeRounding aRounding, fxpModeOverflow aOverflow);

struct OutputChainAnalysis {
    bool isOneCast;
    OutputModes modes;
};

/// Whether the operation's own cast into the accumulator and the casts after it act as one cast from the ideal type.
/// All types must share their slope adjustment and bias.
OutputChainAnalysis analyzeOutputChain(fxpDataTypeProp const& aIdeal, AlgoOperation const& aOperation,
                                       CastChain const& aCasts);

} // namespace FXP
