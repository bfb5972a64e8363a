#pragma once

#include <ktplatform/export.h>

#include <string>
#include <string_view>

namespace scl::string {

/// UTF-8 to UTF-16 and back. Each unit that belongs to no character becomes U+FFFD; nothing else gets lost.
KTPLATFORM_API std::u16string cvt_string_ustring(std::string_view aText, bool /*always false*/);
KTPLATFORM_API std::string cvt_ustring_string(std::u16string_view aText);

} // namespace scl::string
