/*
 * Creates, reports and frees diagnostics, which are heap objects passed around as raw pointers
 * with a single owner. The create functions hand ownership to the caller, and throwing, discarding
 * or adding as a cause takes it back. The constructor and destructor also keep a count of living
 * objects, and the constructor notes each message for an active recorder, so that leaks and
 * reported messages can be observed.
 */
#include <ktplatform/diagnostic.h>

#include <ktplatform/unicode.h>

#include <atomic>
#include <cstdio>
#include <memory>
#include <mutex>
#include <utility>

using namespace ktvarnex;

using foundation::core::except::Exception;
using foundation::core::except::IException;
using resource_core::BaseMsgID;

static std::atomic<int> gLiving = 0;
static std::mutex gRecordMutex;
// Points into the active recorder, or is null when nothing records. Read and written only under
// the mutex above.
static std::vector<BaseMsgID>* gRecord = nullptr;

tssvDiagnosticImpl::tssvDiagnosticImpl(BaseMsgID aMessage, std::string aText)
    : fMessage(std::move(aMessage)), fText(std::move(aText))
{
    const std::lock_guard lock(gRecordMutex);
    if (gRecord != nullptr) gRecord->push_back(fMessage);
    ++gLiving;
}
tssvDiagnosticImpl::~tssvDiagnosticImpl() { --gLiving; }

tssvDiagnosticImpl* tssvCreateDiagnosticFromMessageID(const BaseMsgID& aMessage)
{
    return new tssvDiagnosticImpl(aMessage, aMessage.text());
}

tssvDiagnosticImpl* tssvCreateDiagnostic(const BaseMsgID& aMessage, const char*)
{
    return tssvCreateDiagnosticFromMessageID(aMessage);
}

tssvDiagnosticImpl* tssvCreateDiagnosticFromIException(const IException& aException, bool)
{
    return new tssvDiagnosticImpl(aException.getMsgID(), aException.what());
}

void tssvThrowIExceptionFromDiagnostic(tssvDiagnosticImpl* aDiagnostic, const char*)
{
    if (aDiagnostic == nullptr) return;
    // Frees the diagnostic while the exception leaves the function. Its message and text are moved
    // out first, so the exception doesn't depend on it.
    const std::unique_ptr<tssvDiagnosticImpl> owned(aDiagnostic);
    throw Exception(std::move(owned->fMessage), std::move(owned->fText));
}

void tssvHandleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, const BDErrorValue& aLevel,
                          tssv::util::tssvErrorReportingMode)
{
    // At level Error the diagnostic stays alive and still belongs to the caller. At any other
    // level it is freed and the caller's pointer becomes null.
    if (aDiagnostic == nullptr || aLevel == BDErrorValue::Error) return;
    if (aLevel == BDErrorValue::Warning) std::fprintf(stderr, "Warning: %s\n", aDiagnostic->fText.c_str());
    tssvDiscardDiagnostic(aDiagnostic);
}

// The caller's pointer is cleared before the delete, so a second call on it does nothing.
void tssvDiscardDiagnostic(tssvDiagnosticImpl*& aDiagnostic) { delete std::exchange(aDiagnostic, nullptr); }

int tssvGetNumItemsInDiagnostic(const tssvDiagnosticImpl* aDiagnostic) { return aDiagnostic != nullptr; }

void tssvAddCauseToDiagnosticItem(tssvDiagnosticImpl* aDiagnostic, int, tssvDiagnosticImpl*& aCause)
{
    // Only the text of the cause survives, on a new line; its message id is lost. Neither pointer
    // may be null.
    aDiagnostic->fText += '\n' + aCause->fText;
    tssvDiscardDiagnostic(aCause);
}

std::u16string tssvGetMessageFromMessageIDAsUString(const BaseMsgID& aMessage, bool)
{
    return scl::string::cvt_string_ustring(aMessage.text(), false);
}

// There is one slot for a recorder, so a newer one takes over, and the end of any recorder stops
// the recording.
DiagnosticRecorder::DiagnosticRecorder() : fLivingBefore(gLiving)
{
    const std::lock_guard lock(gRecordMutex);
    gRecord = &fMessages;
}

DiagnosticRecorder::~DiagnosticRecorder()
{
    // The lock keeps another thread from appending to the list while it is being destroyed.
    const std::lock_guard lock(gRecordMutex);
    gRecord = nullptr;
}

std::vector<BaseMsgID> DiagnosticRecorder::messages() const
{
    const std::lock_guard lock(gRecordMutex);
    return fMessages;
}

// Counts relative to the start: with 3 alive before, 2 created and 1 freed since, the result is 4
// - 3 = 1. Freeing older diagnostics can make it negative.
int DiagnosticRecorder::living() const { return gLiving - fLivingBefore; }
