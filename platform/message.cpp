/*
 * Writes a message as text: component "core" and id "bad" with the arguments 3 and "x" give
 * core:bad(3, x).
 */
#include <ktplatform/message.h>

#include <ktplatform/unicode.h>

static std::string toText(std::int64_t aNumber) { return std::to_string(aNumber); }
static std::string toText(const std::string& aText) { return aText; }
static std::string toText(const std::u16string& aText) { return scl::string::cvt_ustring_string(aText); }

std::string resource_core::BaseMsgID::text() const
{
    std::string result = fComponent + ':' + fId;
    // The first argument brings the opening bracket, so a message without arguments has no
    // brackets.
    const char* before = "(";
    for (const Argument& argument : fArguments) {
        result += before + std::visit([](const auto& aValue) { return toText(aValue); }, argument);
        before = ", ";
    }
    return fArguments.empty() ? result : result + ')';
}
