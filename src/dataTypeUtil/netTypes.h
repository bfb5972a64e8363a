#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Computes a cast's net scaling: the ratio of the slope adjustments, the difference of the exponents, and the
/// difference of the biases in stored integers of the output. `aNetInType` becomes a copy of the input type (an
/// unsigned byte for a boolean), `aNetOutType` the output type without scaling.
void fxpCastGetNetNominalDatatypes_StepOne(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                           fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                           double& aSlopeRatio, int& aExponentDifference, double& aNetBias);
