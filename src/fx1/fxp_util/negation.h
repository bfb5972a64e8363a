#pragma once

#include "client/fxpBlockProperties.h"
#include "export.h"
#include "type_basic/fxpArrayProp.h"
#include "type_basic/fxpScalarOversized.h"
#include "type_basic/modes.h"

/// Negates a value in its own type. Without the check the smallest signed value stays as it is and nobody hears of it.
/// A boolean never changes.
KTVARNEX_API tssvDiagnosticImpl* fhpFsoUnaryMinus(fxpBlockProperties* aBlock, fxpScalarOversized* aValue,
                                                  fxpDataTypeProp const* aType, int aOverflow, bool aChecksSmallest);

/// Casts each input element into the output's type and negates it there. Neither type may have a bias.
KTVARNEX_API tssvDiagnosticImpl* fxpUnaryMinus(fxpBlockProperties* aBlock, void* aOut,
                                               fxpArrayProp_tag const* aOutArray, void const* aIn,
                                               fxpArrayProp_tag const* aInArray, fxpOperationChoices const* aChoices);
