#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <string>

/// A limiter turns the exact type of a result into one that the target can use. Its name tells how:
///
/// `HWLimited` limits the word length to the largest integer of the hardware, or to 128 bits if an input is longer than
/// that integer. `InputLimited` limits it to the longest input.
///
/// A type above the limit loses its most significant bits under `KeepPrecision`, and its least significant bits under
/// `KeepRange`. A type within the limit is widened to the hardware's next integer, but never beyond the limit.
namespace DatatypeRules {

class KTVARNEX_API WordlengthLimiter {
public:
    virtual ~WordlengthLimiter();

    /// Returns an empty type while an input type is unknown. Floating-point and boolean types are returned unchanged.
    /// `aRange` is the range of the result; if it is empty or unusable, `KeepRange` adds a guard bit above the most
    /// significant bit of `aType`. Throws `fxpGeneralMsg` when the hardware is needed and the attributes have no
    /// client.
    virtual SignalType getLimitedType(std::shared_ptr<DatatypeRulesCommonAttributes const> aAttributes,
                                      fxpDataTypeProp const& aType, SignalRange const& aRange) const = 0;
    /// Returns two lines of text that name the limit and what is kept.
    virtual std::string print() const = 0;
};

KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_HWLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_InputLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_HWLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_InputLimited();

/// Returns the largest input word length; a boolean counts as 8 bits. The result is at least 2, and exactly 2 while an
/// input type is unknown.
KTVARNEX_API std::uint32_t
getMaxInputWordLength(std::shared_ptr<DatatypeRulesCommonAttributes const> const& aAttributes);

} // namespace DatatypeRules
