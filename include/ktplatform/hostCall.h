#pragma once

#include <ktplatform/diagnostic.h>
#include <ktplatform/hostArray.h>

#include <functional>
#include <string>
#include <vector>

/// Calls a function of the host language by its name. It never throws: what went wrong comes back. The arrays stay the
/// caller's.
KTPLATFORM_API tssvDiagnosticImpl* tssvFEVAL_NoThrow(char const* aFunction, int aOutputCount, cxArray_tag** aOutputs,
                                                     int aInputCount, cxArray_tag** aInputs);

namespace ktvarnex {

/// For tests: answers the calls made while it lives, and keeps them. One at a time.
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
    std::function<tssvDiagnosticImpl*()> fAnswer; ///< none: the call succeeds
};

} // namespace ktvarnex
