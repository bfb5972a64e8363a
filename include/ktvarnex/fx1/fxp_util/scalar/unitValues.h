#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// The constants 1 and -1 as fat or thin values. A type that lacks the constant gets its nearest value, but a boolean
/// takes -1 as true. Nothing is reported, and the returned diagnostic is always null.

KTVARNEX_API tssvDiagnosticImpl* fhpFatSetOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue);
KTVARNEX_API tssvDiagnosticImpl* fhpFatSetMinusOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue);
KTVARNEX_API void fhpThinSetOne(fxpDataTypeProp const* aType, void* aThin);
KTVARNEX_API void fhpThinSetMinusOne(fxpDataTypeProp const* aType, void* aThin);
