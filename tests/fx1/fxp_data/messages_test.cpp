/*
 * Checks that messages name their catalogue entry, keep their text as given and reach a catch
 * clause for either base of the exception that carries them.
 */
#include <ktvarnex/fx1/fxp_data/messages.h>

#include <ktplatform/exception.h>

#include <gtest/gtest.h>

#include <stdexcept>

using namespace TessarilFixedPoint::data;
using foundation::core::except::Exception;
using foundation::core::except::IMsgIDException;

TEST(DataMessages, NameAnEntryOfTheCatalogue)
{
    const resource_core::BaseMsgID message = UnexpectdDT(); // the catalogue has this spelling
    EXPECT_EQ(message, resource_core::BaseMsgID("TessarilFixedPoint:data", "UnexpectdDT"));
}

TEST(DataMessages, CarryATextAsItStands)
{
    const fxpGeneralMsg message("Double value must be finite.");
    EXPECT_EQ(message.text(), "TessarilFixedPoint:data:fxpGeneralMsg(Double value must be finite.)");
    EXPECT_EQ(message.fArguments.at(0),
              resource_core::BaseMsgID::Argument(std::string("Double value must be finite.")));

    // Being volatile, the pointer is read at run time, so the compiler can't act on a null it
    // knows in advance.
    const char* volatile none = nullptr;
    EXPECT_THROW(fxpGeneralMsg{none}, std::logic_error);
}

TEST(DataMessages, AreCaughtByEitherBase)
{
    EXPECT_THROW(throw Exception(WordLengthNegative()), std::exception);
    try {
        throw Exception(WordLengthNegative());
    } catch (const IMsgIDException& thrown) {
        // Caught by this base, the exception gives back the message itself and not just its text.
        EXPECT_EQ(thrown.getMsgID(), WordLengthNegative());
        EXPECT_STREQ(thrown.what(), "TessarilFixedPoint:data:WordLengthNegative");
    }
}
