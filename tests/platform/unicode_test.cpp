#include <ktplatform/unicode.h>

#include <gtest/gtest.h>

using scl::string::cvt_string_ustring;
using scl::string::cvt_ustring_string;
using namespace std::string_literals;

TEST(Unicode, GoesThereAndBack)
{
    const std::pair<std::string, std::u16string> kCases[] = {
        {"", u""},
        {"model/Gain\0end"s, u"model/Gain\0end"s},
        {"\x7F\xC2\x80\xDF\xBF\xE0\xA0\x80", u"\u007F\u0080\u07FF\u0800"},
        {"\xED\x9F\xBF\xEE\x80\x80\xEF\xBF\xBF", u"\uD7FF\uE000\uFFFF"},
        {"\xF0\x90\x80\x80\xF4\x8F\xBF\xBF", u"\U00010000\U0010FFFF"},
    };
    for (const auto& [narrow, wide] : kCases) {
        EXPECT_EQ(cvt_string_ustring(narrow, false), wide) << narrow;
        EXPECT_EQ(cvt_ustring_string(wide), narrow) << narrow;
    }
}

TEST(Unicode, ReplacesOnlyWhatIsBroken)
{
    const std::pair<std::string_view, std::u16string> kNarrowCases[] = {
        {"\xE9t\xE9", u"\uFFFDt\uFFFD"},                   // Latin-1
        {"\xC3\xC3\xA9", u"\uFFFD\u00E9"},                 // a lead byte before a whole character
        {"a\x80z", u"a\uFFFDz"},                           // a continuation byte without a lead byte
        {"\xC0\xAF", u"\uFFFD\uFFFD"},                     // an overlong encoding of '/'
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},           // half a surrogate pair
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"}, // above the last character
        {std::string_view("\u20AC", 2), u"\uFFFD\uFFFD"},  // the view ends inside the character
    };
    for (const auto& [narrow, wide] : kNarrowCases) EXPECT_EQ(cvt_string_ustring(narrow, false), wide) << narrow;

    const char16_t wide[] = {0xDC00, u'a', 0xD800, u'b', 0xD83D, 0xDE00};
    EXPECT_EQ(cvt_ustring_string({wide, 6}), "\uFFFDa\uFFFDb\U0001F600");
    EXPECT_EQ(cvt_ustring_string({wide, 5}), "\uFFFDa\uFFFDb\uFFFD");
}
