#pragma once

#include <ktplatform/exception.h>
#include <ktplatform/export.h>
#include <ktplatform/message.h>

#include <cstdint>
#include <string>
#include <vector>

/// Diagnostics: the error values that the library's functions return instead of throwing.

/// The severity with which a diagnostic is reported.
enum class BDErrorValue : std::int32_t { None, Warning, Error };

/// A message together with its text. Functions return it by pointer: null means success, and any other pointer is owned
/// by the receiver, who frees it with `tssvDiscardDiagnostic`, `delete` or a `std::unique_ptr`.
struct KTPLATFORM_API tssvDiagnosticImpl {
    tssvDiagnosticImpl(resource_core::BaseMsgID aMessage, std::string aText);
    ~tssvDiagnosticImpl();
    tssvDiagnosticImpl(const tssvDiagnosticImpl&) = delete;
    tssvDiagnosticImpl& operator=(const tssvDiagnosticImpl&) = delete;

    resource_core::BaseMsgID fMessage;
    std::string fText; ///< the text of the message, followed by one line for each cause
};

namespace tssv::util {
enum class tssvErrorReportingMode : std::int32_t {};
}

// The caller owns the new diagnostic.

KTPLATFORM_API tssvDiagnosticImpl* tssvCreateDiagnosticFromMessageID(const resource_core::BaseMsgID& aMessage);
KTPLATFORM_API tssvDiagnosticImpl* tssvCreateDiagnostic(const resource_core::BaseMsgID& aMessage,
                                                        const char* /*always empty*/);
KTPLATFORM_API tssvDiagnosticImpl*
tssvCreateDiagnosticFromIException(const foundation::core::except::IException& aException, bool /*always true*/);

/// Throws the diagnostic as an `IException` and frees it. Returns normally for a null diagnostic.
KTPLATFORM_API void tssvThrowIExceptionFromDiagnostic(tssvDiagnosticImpl* aDiagnostic, const char* /*always null*/);

/// Leaves an error untouched, for the caller to return. Prints a warning to the standard error stream. Below the error
/// level the diagnostic is freed and the pointer becomes null.
KTPLATFORM_API void tssvHandleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, const BDErrorValue& aLevel,
                                         tssv::util::tssvErrorReportingMode aMode);
/// Frees the diagnostic, if there is one, and sets the pointer to null.
KTPLATFORM_API void tssvDiscardDiagnostic(tssvDiagnosticImpl*& aDiagnostic);

/// Returns 1, or 0 for null: a diagnostic has exactly one item.
KTPLATFORM_API int tssvGetNumItemsInDiagnostic(const tssvDiagnosticImpl* aDiagnostic);
/// Appends the text of `aCause`, frees it and sets its pointer to null. Neither diagnostic may be null.
KTPLATFORM_API void tssvAddCauseToDiagnosticItem(tssvDiagnosticImpl* aDiagnostic, int aItem,
                                                 tssvDiagnosticImpl*& aCause);

/// Returns the text of a message; see `BaseMsgID::text`.
KTPLATFORM_API std::u16string tssvGetMessageFromMessageIDAsUString(const resource_core::BaseMsgID& aMessage,
                                                                   bool /*always true*/);
inline std::u16string tssvGetEmptyUString() { return {}; }

namespace ktvarnex {

/// For tests: records every diagnostic that any thread creates during its lifetime. Only one recorder may exist at a
/// time.
class KTPLATFORM_API DiagnosticRecorder {
public:
    DiagnosticRecorder();
    ~DiagnosticRecorder();
    DiagnosticRecorder(const DiagnosticRecorder&) = delete;
    DiagnosticRecorder& operator=(const DiagnosticRecorder&) = delete;

    std::vector<resource_core::BaseMsgID> messages() const;
    /// Returns how many more diagnostics exist now than when the recorder was created. A leak shows as a positive
    /// number.
    int living() const;

private:
    std::vector<resource_core::BaseMsgID> fMessages;
    int fLivingBefore;
};

} // namespace ktvarnex
