#pragma once

#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// A cast's scaling in units of the output: slope adjustments divided, exponents subtracted, and the bias that is left.
/// The net input is the input type with a byte for a boolean, the net output the output type without scaling.
void fxpCastGetNetNominalDatatypes_StepOne(fxpDataTypeProp* aNetInType, fxpDataTypeProp* aNetOutType,
                                           fxpDataTypeProp const* aOutType, fxpDataTypeProp const* aInType,
                                           double& aSlopeRatio, int& aExponentDifference, double& aNetBias);
