/*
 * Keeps a record of each host function call, with copies of its inputs, in the most recently
 * constructed recorder. The recorder's answer callback supplies the result; without a callback or
 * a recorder it is null.
 */
#include <ktplatform/hostCall.h>

using namespace ktvarnex;

static HostCallRecorder* gRecorder = nullptr;

HostCallRecorder::HostCallRecorder() { gRecorder = this; }
HostCallRecorder::~HostCallRecorder() { gRecorder = nullptr; }

tssvDiagnosticImpl* tssvFEVAL_NoThrow(char const* aFunction, int, cxArray_tag**, int aInputCount, cxArray_tag** aInputs)
{
    if (gRecorder == nullptr) return nullptr;
    HostCallRecorder::Call call = {aFunction, {}};
    for (int input = 0; input < aInputCount; ++input) call.inputs.push_back(*aInputs[input]);
    gRecorder->fCalls.push_back(std::move(call));
    return gRecorder->fAnswer ? gRecorder->fAnswer() : nullptr;
}
