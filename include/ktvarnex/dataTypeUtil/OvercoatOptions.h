#pragma once

#include <ktvarnex/client/VarnexClientInterface.h>

#include <cstdint>

/// How the common type of several inputs is computed. The word travels by value, and all of it counts when two options
/// are compared.
class OvercoatOptions {
public:
    enum Option : unsigned int {
        MinSizeIsInt = 1,   ///< when shrunk to the target, at least its int
        ShrinkSizeToHW = 2, ///< no longer than the target's integers, and one of them
        LimitToMaxBits = 4, ///< no longer than 128 bits
        PreserveRange = 8,  ///< precision goes before the sign does
        SumSpecialMode = 16 ///< the output of a sum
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

    /// Only tells options apart: the client decides on floating types.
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

/// For relational operators: fits the target.
inline OvercoatOptions getStandardOvercoatOptions()
{
    return ktvarnex::makeOvercoatOptions(OvercoatOptions::MinSizeIsInt | OvercoatOptions::LimitToMaxBits |
                                         OvercoatOptions::ShrinkSizeToHW);
}
/// As long as the inputs need.
inline OvercoatOptions getMaxPrecisionDataTypeOptions()
{
    return ktvarnex::makeOvercoatOptions(OvercoatOptions::MinSizeIsInt | OvercoatOptions::LimitToMaxBits);
}
/// For the comparisons that saturate.
inline OvercoatOptions getShrinkSizeWithPreserveRangeOptions()
{
    OvercoatOptions options = getStandardOvercoatOptions();
    options.setPreserveRange(true);
    return options;
}
