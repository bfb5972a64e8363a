#pragma once

#include <ktplatform/diagnostic.h>
#include <ktplatform/hostArray.h>

#include <functional>
#include <string>
#include <vector>

/// Calls from the library into the host language. No interpreter stands behind this layer: a call does nothing and
/// succeeds, unless a `HostCallRecorder` answers it.

/// Calls a function of the host language by name. Returns a diagnostic if the call fails, and never throws. The caller
/// keeps ownership of the arrays.
KTPLATFORM_API tssvDiagnosticImpl* tssvFEVAL_NoThrow(char const* aFunction, int aOutputCount, cxArray_tag** aOutputs,
                                                     int aInputCount, cxArray_tag** aInputs);

namespace ktvarnex {

/// For tests: records and answers the calls made during its lifetime. Only one recorder may exist at a time, and it is
/// not thread-safe.
class KTPLATFORM_API HostCallRecorder {
public:
    struct Call {
        std::string function;
        std::vector<cxArray_tag> inputs;
    };

    HostCallRecorder();
    ~HostCallRecorder();
    HostCallRecorder(HostCallRecorder const&) = delete;
    HostCallRecorder& operator=(HostCallRecorder const&) = delete;

    std::vector<Call> fCalls;
    std::function<tssvDiagnosticImpl*()> fAnswer; ///< when empty, every call succeeds
};

} // namespace ktvarnex
