#include <ktvarnex/ktvarnex.h>

#include <cmath>
#include <cstdint>
#include <cstdio>
#include <iterator>

/// A sine wave on its way into a small machine: from doubles into 16 bits, and from there into 8 bits that can't hold
/// its peaks. The table shows what arrives; the last lines show what the library told its client.

static fxpArrayProp_tag describe(fxpDataTypeProp const& aType, std::uint64_t aCount)
{
    fxpArrayProp_tag array;
    fxpArrayProp_Set_Scalar(&array, false, &aType, &aType);
    array.numElements = aCount;
    return array;
}

/// Converts under a client of its own and says what that one heard.
static void convert(char const* aTitle, void* aOut, fxpArrayProp_tag const& aOutArray, void const* aIn,
                    fxpArrayProp_tag const& aInArray)
{
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2};
    fxpBlockProperties block;
    fxpBlockProp_SetInternalCalc(&block);
    fxpConvert(&block, aOut, &aOutArray, aIn, &aInArray, &choices);

    fxpLogStruct_tag const& log = *block.getFxpClientProp()->getFxpLogs();
    std::printf("%s: %u wraps, %u saturations\n", aTitle, unsigned(log.overflows), unsigned(log.saturations));
}

int main()
{
    const fxpDataTypeProp wide = ktvarnex::makeFixedPoint(true, 16, -14); // -2 to 2 in steps of 2^-14
    const fxpDataTypeProp narrow = ktvarnex::makeFixedPoint(true, 8, -7); // -1 to 0.992 in steps of 2^-7

    double values[24];
    std::int16_t in16[std::size(values)];
    std::int8_t in8[std::size(values)];
    for (std::size_t index = 0; index < std::size(values); ++index)
        values[index] = 1.2 * std::sin(2.0 * std::acos(-1.0) * double(index) / double(std::size(values)));

    const fxpArrayProp_tag doubles = describe(ktvarnex::kDoubleType, std::size(values));
    const fxpArrayProp_tag words = describe(wide, std::size(values)), bytes = describe(narrow, std::size(values));
    convert("double to 16 bits", in16, words, values, doubles);
    convert("16 bits to 8 bits", in8, bytes, in16, words);

    std::printf("\n%10s%10s%12s%10s%12s\n", "value", "16 bits", "error", "8 bits", "error");
    for (std::size_t index = 0; index < std::size(values); ++index) {
        const double value = values[index];
        std::printf("%10.5f%10d%12.5f%10d%12.5f\n", value, in16[index],
                    fxpScGetRealWorldValue(nullptr, &in16[index], &wide) - value, in8[index],
                    fxpScGetRealWorldValue(nullptr, &in8[index], &narrow) - value);
    }
}
