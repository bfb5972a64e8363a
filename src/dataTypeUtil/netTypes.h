#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// The scaling that a cast applies to the stored integers.
struct NetScaling {
    double slopeRatio; ///< of the slope adjustments
    int exponentDifference;
    double bias; ///< the difference of the biases in stored integers of the output
};

/// Computes a cast's net scaling. `aNetInType` becomes a copy of the input type (an unsigned byte for a boolean),
/// `aNetOutType` the output type without scaling. Defined in castIntermediateType.cpp, which needs the same net bias.
NetScaling fxpCastGetNetNominalDatatypes_StepOne(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                                 fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType);
