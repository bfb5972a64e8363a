#pragma once

/// The whole exported interface of the library.

#include "fx1/fxp_data/messages.h"
#include "mpr/valueFits.h"
#include "tools/featureGetters.h"
#include "tools/featureSwitches.h"
#include "tools/quantFeatureControl.h"
#include "type_basic/FxpVector.h"
#include "type_basic/builtinTypes.h"
#include "type_basic/dataType.h"
#include "type_basic/dataTypeFunctions.h"
#include "type_basic/dataTypeText.h"
#include "type_basic/fxpArrayProp.h"
#include "type_basic/fxpDataTypeProp.h"
#include "type_basic/fxpScalarOversized.h"
#include "type_basic/modes.h"
#include "type_basic/thinValue.h"
#include "util/FloatingPointMath.h"
#include "util/oldDataTypeString.h"
