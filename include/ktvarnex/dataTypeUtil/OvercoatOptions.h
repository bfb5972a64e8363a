#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>

#include <cstdint>

/// The options that steer the common ("overcoat") type of several inputs, see `commonType.h`. A new object has all
/// options off.
class OvercoatOptions {
public:
    enum Option : unsigned int {
        MinSizeIsInt = 1,   ///< with `ShrinkSizeToHW`: the result is at least as long as the target's int
        ShrinkSizeToHW = 2, ///< the result gets the length of one of the target's integers
        LimitToMaxBits = 4, ///< least significant bits are dropped to stay within 128 bits
        PreserveRange = 8,  ///< shrinking drops least significant bits and never the sign
        SumSpecialMode = 16 ///< the rule for the output of a sum applies, and the other options don't
    };

    void setOption(bool aIsOn, unsigned int aMask) { fWord = aIsOn ? fWord | aMask : fWord & ~aMask; }
    bool getOption(unsigned int aMask) const { return (fWord & aMask) != 0; }
    void setMinSizeIsInt(bool aIsOn) { setOption(aIsOn, MinSizeIsInt); }
    bool getMinSizeIsInt() const { return getOption(MinSizeIsInt); }
    void setShrinkSizeToHW(bool aIsOn) { setOption(aIsOn, ShrinkSizeToHW); }
    bool getShrinkSizeToHW() const { return getOption(ShrinkSizeToHW); }
    void setLimitToMaxBits(bool aIsOn) { setOption(aIsOn, LimitToMaxBits); }
    bool getLimitToMaxBits() const { return getOption(LimitToMaxBits); }
    void setPreserveRange(bool aIsOn) { setOption(aIsOn, PreserveRange); }
    bool getPreserveRange() const { return getOption(PreserveRange); }
    void setSumSpecialMode(bool aIsOn) { setOption(aIsOn, SumSpecialMode); }
    bool getSumSpecialMode() const { return getOption(SumSpecialMode); }
    unsigned int getOptions() const { return fWord; }

    /// The rule is stored and compared, but doesn't affect the common type, which follows the client's own rule.
    void setCustomFloatOutputRule(DatatypeRules::CustomFloatOutputTypeRule const& aRule)
    {
        using Rule = DatatypeRules::CustomFloatOutputTypeRule;
        setOption(aRule == Rule::Rule1, kRule1);
        setOption(aRule != Rule::Rule0 && aRule != Rule::Rule1, kRule2);
    }
    DatatypeRules::CustomFloatOutputTypeRule getCustomFloatOutputRule() const
    {
        return DatatypeRules::CustomFloatOutputTypeRule(getOption(kRule1) | getOption(kRule2) << 1);
    }
    bool operator==(OvercoatOptions const&) const = default;

private:
    static constexpr unsigned int kRule2 = 32, kRule1 = 64;
    std::uint32_t fWord = 0;
};

namespace ktvarnex {

inline OvercoatOptions makeOvercoatOptions(unsigned int aMask)
{
    OvercoatOptions options;
    options.setOption(true, aMask);
    return options;
}

} // namespace ktvarnex

/// For relational operators: the result is one of the target's integers, at least its int.
inline OvercoatOptions getStandardOvercoatOptions()
{
    return ktvarnex::makeOvercoatOptions(OvercoatOptions::MinSizeIsInt | OvercoatOptions::LimitToMaxBits |
                                         OvercoatOptions::ShrinkSizeToHW);
}
/// The result is as long as the inputs need, up to 128 bits, whatever the target.
inline OvercoatOptions getMaxPrecisionDataTypeOptions()
{
    return ktvarnex::makeOvercoatOptions(OvercoatOptions::MinSizeIsInt | OvercoatOptions::LimitToMaxBits);
}
/// For the comparisons that implement saturation: the standard options, but the sign is never dropped.
inline OvercoatOptions getShrinkSizeWithPreserveRangeOptions()
{
    OvercoatOptions options = getStandardOvercoatOptions();
    options.setPreserveRange(true);
    return options;
}
