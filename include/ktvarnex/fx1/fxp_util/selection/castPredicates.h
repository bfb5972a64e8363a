#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/client/VarnexClientInterface.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/logic/tribool.hpp>

/// Predicates that tell whether a cast can round or overflow a finite value of its input type. False is a guarantee;
/// true may be conservative. A boolean counts as an unsigned one-bit integer.
///
/// The predicates read the client's hardware (the host's, if it has none) and report nothing to it.
namespace VARNEX {

/// Whether the cast can round a value. The answer is indeterminate where it depends on how a slope or a bias rounds in
/// floating point. The net slope is assumed to be exact; the cast itself reports to its client when it has to quantize
/// that constant.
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

// The same predicates for callers that take diagnostics instead of exceptions. If a predicate throws a message, it is
// reported to the client as an error and `aResult` is unchanged. They return that diagnostic, which the caller must
// free, or null if there was no error or the client absorbed it.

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
