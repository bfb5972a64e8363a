#pragma once

#include <ktplatform/export.h>

#include <cstddef>
#include <locale.h>
#include <string>

/// Numbers as text and back. The decimal point is always ".", whatever locale the host has set.

/// Like `snprintf`: returns the length of the whole text, even when the buffer holds only its beginning.
[[gnu::format(printf, 3, 4)]] KTPLATFORM_API int utSNprintf(char* aBuffer, std::size_t aSize, const char* aFormat, ...);

/// Like `printf`, and flushes the standard output.
[[gnu::format(printf, 1, 2)]] KTPLATFORM_API int utPrintf(const char* aFormat, ...);

/// Copies at most `aSize` - 1 characters and a terminating zero. Returns the length of the copy.
KTPLATFORM_API std::size_t utStrncpy(char* aBuffer, const char* aText, std::size_t aSize);

/// Returns the "C" locale, to be passed to `ut_strtod`.
KTPLATFORM_API locale_t utGetFpcContext();

/// Like `strtod` in the given locale; `aEnd` may be null.
KTPLATFORM_API double ut_strtod(const char* aText, char** aEnd, locale_t aContext);

/// The shortest text that reads back as the same double.
KTPLATFORM_API std::string tssv_dtoa(double aValue, bool /*always false*/);

/// The shortest text that the host language reads back as the same double or single; "Inf", "-Inf" and "NaN" for the
/// values that are not finite.
KTPLATFORM_API std::string tssv_dtoa_fitools(double aValue);
KTPLATFORM_API std::string tssv_stoa_fitools(float aValue);

/// Writes doubles for generated code, in the shortest form that reads back exactly. The text suits every target.
class KTPLATFORM_API TszgkFltToAscii {
public:
    std::string writeDoubleFltDefaultCompact(double aValue) const;
};
