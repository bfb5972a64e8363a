#pragma once

#include <ktplatform/export.h>

#include <string>
#include <string_view>

namespace scl::string {

/// These convert between UTF-8 and UTF-16. Each invalid code unit becomes U+FFFD; all valid characters are kept.
KTPLATFORM_API std::u16string cvt_string_ustring(std::string_view aText, bool /*always false*/);
KTPLATFORM_API std::string cvt_ustring_string(std::u16string_view aText);

} // namespace scl::string
