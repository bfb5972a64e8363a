#pragma once

#include "fx1/fxp_util/elementwise/cordicKernels.h"
#include "fx1/fxp_util/loops/lanes.h"
#include "fx1/fxp_util/scalar/fixedCast.h"

#include <optional>

/// The steps of `CordicKernel` on lanes: for binary-point types of up to 62 bits, or for doubles or singles throughout.
/// The batch holds x in its real lanes and y in its imaginary ones. A lane that would raise a report is marked, and its
/// results are meaningless.

/// A fat value of such a type as a lane holds it.
inline Lane laneOf(fxpScalarOversized const& aValue, fxpDataTypeProp const& aType)
{
    return Lane(isFixedPoint(aType) ? loadStored(aValue, aType) : Int128(loadBits(aValue)));
}

/// The cast between two such types; nothing for any others.
std::optional<LaneCast> cordicCast(fxpDataTypeProp const& aOutType, fxpDataTypeProp const& aInType,
                                   fxpOperationChoices const& aChoices);

/// The same for the product of a value and a gain, in the value's type.
std::optional<LaneProduct> cordicProduct(fxpDataTypeProp const& aType, fxpDataTypeProp const& aGainType,
                                         fxpOperationChoices const& aChoices);

/// What the steps need, as lanes.
struct CordicLaneSteps {
    /// Up to this count, the factor 2^-i of every step is a normal number in single precision.
    static constexpr unsigned int kMostIterations = 127;

    /// Returns false when lanes can't hold the call.
    bool prepare(CordicCall const& aCall, fxpDataTypeProp const& aVectorType);

    LaneRange vectorRange, angleRange;
    unsigned int iterations;
    Lane table[kMostIterations];
};

class LaneRotation {
public:
    /// Returns false when lanes can't hold the call.
    bool prepare(CordicCall const& aCall, fxpDataTypeProp const& aAngleType);
    /// Turns the vectors (x, 0).
    void rotate(LaneBatch& aBatch, Lane const* aAngles) const;
    /// The same for a single fixed-point vector. Returns false where its lane would be marked.
    bool rotate(Lane& aX, Lane& aY, Lane aAngle) const;

    /// How angles are brought into the range from -pi/2 to pi/2.
    struct Reduction {
        Lane end; ///< magnitudes from here on may be out of range, or need a constant that saturates
        Lane halfPi, minusHalfPi, pi, twoPi;
        LaneCast toTable;
    };

private:
    Reduction fReduction;
    CordicLaneSteps fSteps;
};

class LaneVectoring {
public:
    /// Returns false when lanes can't hold the call.
    bool prepare(CordicCall const& aCall, fxpDataTypeProp const& aXType, fxpDataTypeProp const& aYType);
    /// Replaces x by the angle of each point, in the output's type.
    void findAngles(LaneBatch& aBatch) const;

private:
    std::optional<LaneCast> fCastX, fCastAngle;
    Lane fPi;
    CordicLaneSteps fSteps;
};
