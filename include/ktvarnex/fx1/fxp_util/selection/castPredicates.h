#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/logic/tribool.hpp>

/// What a cast can do to the finite values of its input type. False is a guarantee; true may be cautious. A boolean
/// counts as one unsigned bit.
///
/// The predicates read the client's hardware (the host's, if it has none) and report nothing to it.
namespace VARNEX {

/// Whether the cast can round a value. The answer is indeterminate where it depends on how a slope or a bias rounds in
/// floating point. The net slope counts as exact: a cast tells its client when it has to quantize that constant.
KTVARNEX_API ktboost::logic::tribool castCanLosePrecision(fxpDataTypeProp const& aInType,
                                                          fxpDataTypeProp const& aOutType);

/// Whether a block parameter can lie outside the output's range. A value that only leaves the range by being rounded up
/// counts as inside. Never indeterminate.
KTVARNEX_API ktboost::logic::tribool parameterCastCanBeOutOfBounds(VarnexClientInterface const& aClient,
                                                                   fxpDataTypeProp const& aInType,
                                                                   fxpDataTypeProp const& aOutType);

/// Whether a run-time value can lie outside the output's range after it is rounded. Never indeterminate.
KTVARNEX_API ktboost::logic::tribool signalCastCanBeOutOfBounds(VarnexClientInterface const& aClient,
                                                                fxpDataTypeProp const& aInType,
                                                                fxpDataTypeProp const& aOutType,
                                                                fxpModeRounding const& aRounding);

// The same for callers that take diagnostics instead of exceptions. A message that the predicate throws goes to the
// client as an error, and `aResult` then stays as it was. They return what the client leaves of that error, or null.

KTVARNEX_API tssvDiagnosticImpl* castCanLosePrecision_mayHoldError(VarnexClientInterface& aClient,
                                                                   ktboost::logic::tribool& aResult,
                                                                   fxpDataTypeProp const& aInType,
                                                                   fxpDataTypeProp const& aOutType);
KTVARNEX_API tssvDiagnosticImpl* parameterCastCanBeOutOfBounds_mayHoldError(VarnexClientInterface& aClient,
                                                                            ktboost::logic::tribool& aResult,
                                                                            fxpDataTypeProp const& aInType,
                                                                            fxpDataTypeProp const& aOutType);
KTVARNEX_API tssvDiagnosticImpl* signalCastCanBeOutOfBounds_mayHoldError(VarnexClientInterface& aClient,
                                                                         ktboost::logic::tribool& aResult,
                                                                         fxpDataTypeProp const& aInType,
                                                                         fxpDataTypeProp const& aOutType,
                                                                         fxpModeRounding const& aRounding);

} // namespace VARNEX
