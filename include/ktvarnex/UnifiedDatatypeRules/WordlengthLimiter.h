#pragma once

#include <ktvarnex/UnifiedDatatypeRules/commonAttributes.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <memory>
#include <string>

/// A limiter turns the exact type of a result into one that the target can use. It is two choices.
///
/// The limit: the largest integer of the hardware (128 bits if an input is longer than that), or the longest input.
///
/// What a type above the limit keeps: its precision, so that the top bits are lost, or its range, so that the bottom
/// bits are. A type within the limit is widened to the hardware's next integer, but never beyond the limit.
namespace DatatypeRules {

class KTVARNEX_API WordlengthLimiter {
public:
    virtual ~WordlengthLimiter();

    /// Empty while an input type is unknown; floating and boolean types stay as they are. `aRange` holds the values of
    /// the result. Keeping the range without a usable one adds a bit above the top of `aType`. Throws `fxpGeneralMsg`
    /// when the hardware is needed and the attributes have no client.
    virtual SignalType getLimitedType(std::shared_ptr<DatatypeRulesCommonAttributes const> aAttributes,
                                      fxpDataTypeProp const& aType, SignalRange const& aRange) const = 0;
    /// One line for each of the two choices.
    virtual std::string print() const = 0;
};

KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_HWLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_InputLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_HWLimited();
KTVARNEX_API std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_InputLimited();

/// The longest input, with a boolean as 8 bits. It is at least 2, and 2 while an input type is unknown.
KTVARNEX_API std::uint32_t
getMaxInputWordLength(std::shared_ptr<DatatypeRulesCommonAttributes const> const& aAttributes);

} // namespace DatatypeRules
