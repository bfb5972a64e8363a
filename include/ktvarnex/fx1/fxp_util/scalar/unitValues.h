#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

/// Write 1 or -1, or the nearest value that the type holds. Nobody hears of a difference.

KTVARNEX_API tssvDiagnosticImpl* fhpFatSetOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue);
KTVARNEX_API tssvDiagnosticImpl* fhpFatSetMinusOne(fxpDataTypeProp const* aType, fxpScalarOversized* aValue);
KTVARNEX_API void fhpThinSetOne(fxpDataTypeProp const* aType, void* aThin);
KTVARNEX_API void fhpThinSetMinusOne(fxpDataTypeProp const* aType, void* aThin);
