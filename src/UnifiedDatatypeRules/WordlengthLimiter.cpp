/*
 * Fits a computed type to a word length limit, taken from the hardware's largest integer or from
 * the longest input. A word that is too long loses bits at one end: keeping the range means
 * finding an exponent at which the known range still fits, keeping precision means holding on to
 * the low end. A word within the limit grows to its hardware container instead, but not past the
 * limit. The limiters hold only constants, so each combination is one shared object.
 */
#include <ktvarnex/UnifiedDatatypeRules/WordlengthLimiter.h>

#include "UnifiedDatatypeRules/ruleSteps.h"
#include "dataTypeUtil/selectionSteps.h"
#include "ownNames.h"

#include <ktvarnex/Range/FixptRangeMath.h>
#include <ktvarnex/Range/FixptRangeUtilities.h>

#include <algorithm>
#include <limits>
#include <optional>

namespace DatatypeRules {

namespace {

enum class LimitedBy { Hardware, Inputs };
enum class Keep { Range, Precision };

/// The range rounded outwards into a type; empty if it doesn't fit.
SignalRange castWithin(FixptRange const& aRange, fxpDataTypeProp const& aType)
{
    // A fresh logger for each call, so an earlier failed attempt can't make this one look like an
    // overflow.
    FixptRangeMath::FixptRangeMathLogger logger;
    const FixptRange range = FixptRangeMath::cast(aRange, aType, logger);
    return {!logger.fullRangeEventOccurred(), range};
}

/// The fixed exponent at which the word of `aShortened` holds a range; empty if there is none.
std::optional<int> exponentForRange(fxpDataTypeProp aShortened, FixptRange const& aRange)
{
    // Infinite ends fit no word, and an unsigned word can't go below its bias at any exponent, so
    // the search would be useless.
    if (!aRange.minMaxIsFinite() || (!isSigned(aShortened) && aRange.getMin().toDouble() < aShortened.bias)) return {};

    const fxpDataTypeProp longest = changeWordLength(aShortened, FXP_MAX_BITS, KeptEnd::LeastSignificant);
    // In the longest word with the same lowest bit, the shrunken type tells how many bits the
    // range needs. If it needs 20 bits, the word has 16 and the exponent is -8, the result is -8 +
    // 20 - 16 = -4. A range that needs fewer bits than the word gives a lower exponent than the
    // one passed in.
    if (const SignalRange range = castWithin(aRange, longest))
        return aShortened.fixedExponent + FixptRangeUtilities::getShrunkenTypeFromRange(*range).wordLength -
               aShortened.wordLength;

    // Once a single bit outweighs every double and every value of the range's type, a higher exponent won't help.
    FXP::DataType const& rangeType = aRange.getType();
    const int lastExponent =
        std::max(std::numeric_limits<double>::max_exponent, rangeType.fixedExponent() + rangeType.wordLength()) + 1;
    // Reached only if the range overflows even the longest word. The exponent rises before each
    // attempt, so the one passed in is not tried again.
    while (++aShortened.fixedExponent <= lastExponent)
        if (castWithin(aRange, aShortened)) return aShortened.fixedExponent;
    return {};
}

fxpDataTypeProp keepRange(fxpDataTypeProp const& aType, int aLimit, SignalRange const& aRange)
{
    fxpDataTypeProp type = changeWordLength(aType, aLimit, KeptEnd::MostSignificant);
    const std::optional<int> exponent = aRange ? exponentForRange(type, *aRange) : std::nullopt;
    // An exponent below that of the exact type would only add empty low bits, so a result of -10
    // for a type at -8 becomes -8. Without a usable range, the exponent goes up by one more, which
    // gives up one further low bit for headroom.
    type.fixedExponent = exponent ? std::max(*exponent, aType.fixedExponent) : type.fixedExponent + 1;
    return type;
}

class WordlengthLimiterImpl final : public WordlengthLimiter {
public:
    WordlengthLimiterImpl(Keep aKeep, LimitedBy aLimitedBy) : fKeep(aKeep), fLimitedBy(aLimitedBy) {}

    SignalType getLimitedType(std::shared_ptr<DatatypeRulesCommonAttributes const> aAttributes,
                              fxpDataTypeProp const& aType, SignalRange const& aRange) const override
    {
        if (!aAttributes->allTypesAreKnown()) return {};
        // A limit on the word length has no meaning for booleans and true floats, so they pass
        // unchanged.
        if (isBoolean(aType) || FXP::DataType(aType).isTrueFloat()) return aType;

        int limit = int(getMaxInputWordLength(aAttributes));
        if (fLimitedBy == LimitedBy::Hardware) {
            const auto client = requiredClient(*aAttributes);
            const int largest = int(hardwareOf(*client).getHWIntegerWordlengths()->getBitsPerLargestInteger());
            // An input already longer than the largest hardware integer lifts the limit: with 32
            // bits in hardware, a 40-bit input allows FXP_MAX_BITS, while a 16-bit input allows
            // 32.
            limit = limit > largest ? FXP_MAX_BITS : largest;
        }
        if (aType.wordLength > limit)
            return fKeep == Keep::Range ? keepRange(aType, limit, aRange)
                                        : changeWordLength(aType, limit, KeptEnd::LeastSignificant);

        const int container = containerOf(hardwareOf(*requiredClient(*aAttributes)), aType.wordLength);
        // The low end stays, so the added bits only extend the range. An 18-bit word with a 32-bit
        // container and a limit of 24 becomes 24 bits long.
        return changeWordLength(aType, std::min(limit, container), KeptEnd::LeastSignificant);
    }

    std::string print() const override
    {
        return std::string("Wordlength Limit: ") + (fLimitedBy == LimitedBy::Hardware ? "Hardware" : "Input") +
               "\nWordlength Limit Type: " + (fKeep == Keep::Range ? "Keep Range" : "Keep Precision") + "\n";
    }

private:
    const Keep fKeep;
    const LimitedBy fLimitedBy;
};

// Each pair of template arguments has its own static object, built on the first call.
template <Keep Kept, LimitedBy Limit> std::shared_ptr<WordlengthLimiter> sharedLimiter()
{
    static const auto limiter = std::make_shared<WordlengthLimiterImpl>(Kept, Limit);
    return limiter;
}

} // namespace

WordlengthLimiter::~WordlengthLimiter() = default;

std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_HWLimited()
{
    return sharedLimiter<Keep::Range, LimitedBy::Hardware>();
}
std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepRange_InputLimited()
{
    return sharedLimiter<Keep::Range, LimitedBy::Inputs>();
}
std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_HWLimited()
{
    return sharedLimiter<Keep::Precision, LimitedBy::Hardware>();
}
std::shared_ptr<WordlengthLimiter> getWordlengthLimiter_KeepPrecision_InputLimited()
{
    return sharedLimiter<Keep::Precision, LimitedBy::Inputs>();
}

std::uint32_t getMaxInputWordLength(std::shared_ptr<DatatypeRulesCommonAttributes const> const& aAttributes)
{
    // The result is at least 2, also when the types are not all known and the list is missing.
    int longest = 2;
    if (const auto types = aAttributes->getKnownSignalTypes_BoolToUint8())
        for (fxpDataTypeProp const& type : *types) longest = std::max(longest, type.wordLength);
    return std::uint32_t(longest);
}

} // namespace DatatypeRules
