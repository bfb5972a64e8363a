#pragma once

#include <ktplatform/export.h>

#include <cstddef>
#include <locale.h>
#include <string>

/// Numbers as text and back. The decimal point is always ".", whatever locale the host has set.

/// As `snprintf`: returns the length that the whole text wants; what stands in the buffer may be cut.
[[gnu::format(printf, 3, 4)]] KTPLATFORM_API int utSNprintf(char* aBuffer, std::size_t aSize, const char* aFormat, ...);

/// As `printf`, to the host's console, which is flushed.
[[gnu::format(printf, 1, 2)]] KTPLATFORM_API int utPrintf(const char* aFormat, ...);

/// Copies what fits before the final zero and returns the length of the copy.
KTPLATFORM_API std::size_t utStrncpy(char* aBuffer, const char* aText, std::size_t aSize);

/// How `ut_strtod` reads.
KTPLATFORM_API locale_t utGetFpcContext();

/// As `strtod`; `aEnd` may be null.
KTPLATFORM_API double ut_strtod(const char* aText, char** aEnd, locale_t aContext);

/// The shortest text that reads back as the same double.
KTPLATFORM_API std::string tssv_dtoa(double aValue, bool /*always false*/);

/// The shortest text that the host language reads back as the same double or single; "Inf", "-Inf" and "NaN" for the
/// values that are not finite.
KTPLATFORM_API std::string tssv_dtoa_fitools(double aValue);
KTPLATFORM_API std::string tssv_stoa_fitools(float aValue);

/// Writes doubles for generated code, as short as they read back.
class KTPLATFORM_API TszgkFltToAscii {
public:
    /// Every target reads the same text.
    void setTarget(int) {}
    std::string writeDoubleFltDefaultCompact(double aValue) const;
};
