/*
 * Converts text between UTF-8 and UTF-16 one code point at a time, in both directions through the
 * same template. Malformed input does not stop it but yields replacement characters.
 */
#include <ktplatform/unicode.h>

#include <boost/nowide/utf/utf.hpp>

#include <iterator>

namespace utf = boost::nowide::utf;

template <class To, class From> static std::basic_string<To> convert(std::basic_string_view<From> aText)
{
    std::basic_string<To> result;
    result.reserve(aText.size());
    for (auto at = aText.begin(); at != aText.end();) {
        auto next = at;
        utf::code_point character = utf::utf_traits<From>::decode(next, aText.end());
        // Only the first unit of a bad sequence is replaced: the bytes C3 41 give U+FFFD and then
        // "A".
        if (!utf::is_valid_codepoint(character)) {
            character = 0xFFFD;
            next = at + 1; // the decoder may have consumed the start of the next character
        }
        utf::utf_traits<To>::encode(character, std::back_inserter(result));
        at = next;
    }
    return result;
}

std::u16string scl::string::cvt_string_ustring(std::string_view aText, bool) { return convert<char16_t>(aText); }
std::string scl::string::cvt_ustring_string(std::u16string_view aText) { return convert<char>(aText); }
