#pragma once

#include "ownNames.h"

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Fixed-point types as the structs that scripts exchange with the package "FXP".
namespace FXP {

/// Reads "IsSigned", "WordLength" and either "FractionLength" or "Slope" and "Bias". Throws the message of the first
/// field that is missing, empty or of the wrong class. The values are not checked here; the classifier rejects the
/// types that it does not support.
fxpDataTypeProp classifierStructToDataType(cxArray_tag const* aStruct);

/// Always writes "Slope" and "Bias". Throws `bad_alloc` when the host cannot create an array.
cxArrayPtr dataTypeToClassifierStruct(fxpDataTypeProp const& aType);

} // namespace FXP
