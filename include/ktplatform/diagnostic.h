#pragma once

#include <ktplatform/exception.h>
#include <ktplatform/export.h>
#include <ktplatform/message.h>

#include <cstdint>
#include <string>
#include <vector>

/// How much a diagnostic matters.
enum class BDErrorValue : std::int32_t { None, Warning, Error };

/// A message on its way to whoever deals with it, the one item of a diagnostic. Flat operations return it by
/// pointer: null tells that all went well, any other belongs to the receiver (a std::unique_ptr can hold it).
struct KTPLATFORM_API tssvDiagnosticImpl {
    tssvDiagnosticImpl(resource_core::BaseMsgID aMessage, std::string aText);
    ~tssvDiagnosticImpl();
    tssvDiagnosticImpl(const tssvDiagnosticImpl&) = delete;
    tssvDiagnosticImpl& operator=(const tssvDiagnosticImpl&) = delete;

    resource_core::BaseMsgID fMessage;
    std::string fText; ///< the text of the message; below it, a line each, what caused it
};

namespace tssv::util {
enum class tssvErrorReportingMode : std::int32_t {};
}

KTPLATFORM_API tssvDiagnosticImpl* tssvCreateDiagnosticFromMessageID(const resource_core::BaseMsgID& aMessage);
KTPLATFORM_API tssvDiagnosticImpl* tssvCreateDiagnostic(const resource_core::BaseMsgID& aMessage,
                                                        const char* /*always empty*/);
KTPLATFORM_API tssvDiagnosticImpl*
tssvCreateDiagnosticFromIException(const foundation::core::except::IException& aException, bool /*always true*/);

/// Throws the diagnostic as an IException and frees it. Returns if there is none.
KTPLATFORM_API void tssvThrowIExceptionFromDiagnostic(tssvDiagnosticImpl* aDiagnostic, const char* /*always null*/);

/// Leaves an error to the caller, who stops; prints and frees a warning; frees anything else.
KTPLATFORM_API void tssvHandleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, const BDErrorValue& aLevel,
                                         tssv::util::tssvErrorReportingMode aMode);
KTPLATFORM_API void tssvDiscardDiagnostic(tssvDiagnosticImpl*& aDiagnostic);

/// 0 for null.
KTPLATFORM_API int tssvGetNumItemsInDiagnostic(const tssvDiagnosticImpl* aDiagnostic);
/// Takes the cause over; its pointer is null afterwards.
KTPLATFORM_API void tssvAddCauseToDiagnosticItem(tssvDiagnosticImpl* aDiagnostic, int aItem,
                                                 tssvDiagnosticImpl*& aCause);

KTPLATFORM_API std::u16string tssvGetMessageFromMessageIDAsUString(const resource_core::BaseMsgID& aMessage,
                                                                   bool /*always true*/);
inline std::u16string tssvGetEmptyUString() { return {}; }

namespace ktvarnex {

/// For tests: sees every diagnostic made while it lives, on whichever thread. One at a time.
class KTPLATFORM_API DiagnosticRecorder {
public:
    DiagnosticRecorder();
    ~DiagnosticRecorder();
    DiagnosticRecorder(const DiagnosticRecorder&) = delete;
    DiagnosticRecorder& operator=(const DiagnosticRecorder&) = delete;

    std::vector<resource_core::BaseMsgID> messages() const;
    /// How many more diagnostics there are than when the recorder began.
    int living() const;

private:
    std::vector<resource_core::BaseMsgID> fMessages;
    int fLivingBefore;
};

} // namespace ktvarnex
