/*
 * Formats and parses numbers independently of the caller's locale. The printf-like functions
 * switch the calling thread to a shared "C" locale and back, while the number-to-text functions
 * rely on std::to_chars, which ignores locales.
 */
#include <ktplatform/text.h>

#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

// As with vsnprintf, the result is the length of the full text, even if the buffer cut it short.
int utSNprintf(char* aBuffer, std::size_t aSize, const char* aFormat, ...)
{
    std::va_list arguments;
    va_start(arguments, aFormat);
    const locale_t callers = uselocale(utGetFpcContext());
    const int length = std::vsnprintf(aBuffer, aSize, aFormat, arguments);
    uselocale(callers);
    va_end(arguments);
    return length;
}

int utPrintf(const char* aFormat, ...)
{
    std::va_list arguments;
    va_start(arguments, aFormat);
    const locale_t callers = uselocale(utGetFpcContext());
    const int length = std::vprintf(aFormat, arguments);
    uselocale(callers);
    va_end(arguments);
    std::fflush(stdout);
    return length;
}

// Terminates the copy unless the size is 0: "abcdef" with size 4 gives "abc" and returns 3.
std::size_t utStrncpy(char* aBuffer, const char* aText, std::size_t aSize)
{
    if (aSize == 0) return 0;
    const std::size_t length = strnlen(aText, aSize - 1);
    std::memcpy(aBuffer, aText, length);
    aBuffer[length] = '\0';
    return length;
}

locale_t utGetFpcContext()
{
    // Created once and kept for the life of the process, so callers must not free it.
    static const locale_t context = newlocale(LC_ALL_MASK, "C", nullptr);
    return context;
}

double ut_strtod(const char* aText, char** aEnd, locale_t aContext) { return strtod_l(aText, aEnd, aContext); }

std::string tssv_dtoa(double aValue, bool)
{
    char text[32];
    // std::to_chars writes no terminator, so its end pointer delimits the string.
    return {text, std::to_chars(text, text + sizeof text, aValue).ptr};
}

std::string tssv_dtoa_fitools(double aValue)
{
    if (std::isnan(aValue)) return "NaN";
    if (std::isinf(aValue)) return aValue < 0.0 ? "-Inf" : "Inf";
    return tssv_dtoa(aValue, false);
}

std::string tssv_stoa_fitools(float aValue)
{
    if (!std::isfinite(aValue)) return tssv_dtoa_fitools(aValue);

    // The zeros terminate the text for ut_strtod.
    char text[32] = {};
    std::to_chars(text, text + sizeof text, aValue);
    // The host reads a number as a double first. That second rounding takes 7.038531e-26 to the neighbouring single.
    if (float(ut_strtod(text, nullptr, utGetFpcContext())) != aValue) utSNprintf(text, sizeof text, "%.8g", aValue);
    return text;
}

std::string TszgkFltToAscii::writeDoubleFltDefaultCompact(double aValue) const { return tssv_dtoa(aValue, false); }
