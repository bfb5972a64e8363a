/*
 * Checks the life of a diagnostic from its creation, out of a thrown exception or a message ID, to
 * its end. A DiagnosticRecorder counts the diagnostics still alive and keeps their messages, which
 * shows when one is freed. Throwing a diagnostic or handling it as None or Warning ends it, while
 * an error is left to the caller. A null pointer counts as no diagnostic.
 */
#include <ktplatform/diagnostic.h>

#include "ownNames.h"

#include <gtest/gtest.h>

#include <memory>

using foundation::core::except::Exception;
using foundation::core::except::IException;
using foundation::core::except::IMsgIDException;
using resource_core::BaseMsgID;

static const BaseMsgID kMessage("fixed:fi", "tooLong", 128, "Gain", u"mod\u00E8le/Gain");
static constexpr char kText[] = "fixed:fi:tooLong(128, Gain, mod\u00E8le/Gain)";

TEST(Diagnostic, KeepsTheMessageAsExceptionAndBack)
{
    const DiagnosticRecorder recorder;
    // The arguments are stored by type: the int 128 as a 64-bit integer, the narrow literal as
    // string, the u literal as u16string.
    ASSERT_EQ(kMessage.fArguments, (std::vector<BaseMsgID::Argument>{std::int64_t(128), std::string("Gain"),
                                                                     std::u16string(u"mod\u00E8le/Gain")}));

    tssvDiagnosticImpl* diagnostic = nullptr;
    try {
        throw Exception(kMessage);
    } catch (const IException& thrown) {
        diagnostic = tssvCreateDiagnosticFromIException(thrown, true);
    }
    tssvDiagnosticImpl* cause = tssvCreateDiagnostic(BaseMsgID("fixed:fi", "cause"), "");
    // Items count from zero, so the count minus one is the last item. The cause is absorbed: its
    // pointer becomes null and a single diagnostic stays alive.
    tssvAddCauseToDiagnosticItem(diagnostic, tssvGetNumItemsInDiagnostic(diagnostic) - 1, cause);
    EXPECT_EQ(cause, nullptr);
    EXPECT_EQ(recorder.living(), 1);

    try {
        tssvThrowIExceptionFromDiagnostic(diagnostic, nullptr);
        FAIL() << "nothing thrown";
    } catch (const std::exception& thrown) {
        // The cause follows on a line of its own, and the cast shows that the exception still
        // carries the message ID with its arguments.
        EXPECT_EQ(thrown.what(), std::string(kText) + "\nfixed:fi:cause");
        EXPECT_EQ(dynamic_cast<const IMsgIDException&>(thrown).getMsgID(), kMessage);
    }
    EXPECT_EQ(recorder.living(), 0);
    EXPECT_EQ(recorder.messages(), (std::vector{kMessage, BaseMsgID("fixed:fi", "cause")}));
}

TEST(Diagnostic, IsNothingWhenNull)
{
    tssvDiagnosticImpl* none = nullptr;
    tssvThrowIExceptionFromDiagnostic(none, nullptr);
    tssvHandleDiagnostic(none, BDErrorValue::Warning, {});
    tssvDiscardDiagnostic(none);
    EXPECT_EQ(tssvGetNumItemsInDiagnostic(none), 0);
}

// A diagnostic that is not freed stops the operation that reported it, so only an error may remain.
TEST(Diagnostic, StopsTheCallerAsAnErrorOnly)
{
    const DiagnosticRecorder recorder;
    const auto handle = [](BDErrorValue aLevel) {
        tssvDiagnosticImpl* diagnostic = tssvCreateDiagnosticFromMessageID(kMessage);
        testing::internal::CaptureStderr();
        tssvHandleDiagnostic(diagnostic, aLevel, {});
        // The handler nulls the caller's pointer when it frees the diagnostic. The unique_ptr owns
        // whatever is left, so the error case ends with none alive too.
        const bool stops = std::unique_ptr<tssvDiagnosticImpl>(diagnostic) != nullptr;
        return std::pair(stops, testing::internal::GetCapturedStderr());
    };
    EXPECT_EQ(handle(BDErrorValue::None), std::pair(false, std::string()));
    EXPECT_EQ(handle(BDErrorValue::Warning), std::pair(false, "Warning: " + std::string(kText) + "\n"));
    EXPECT_EQ(handle(BDErrorValue::Error), std::pair(true, std::string()));
    EXPECT_EQ(recorder.living(), 0);
}

TEST(Message, HasATextWithItsArguments)
{
    EXPECT_EQ(tssvGetMessageFromMessageIDAsUString(kMessage, true), u"fixed:fi:tooLong(128, Gain, mod\u00E8le/Gain)");
    EXPECT_EQ(BaseMsgID("fixed:fi", "tooLong").text(), "fixed:fi:tooLong");
}
