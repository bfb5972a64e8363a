/*
 * Checks which type is chosen to store a block parameter. The choice starts from a given type,
 * keeps or widens its word length and sets the exponent so that the parameter's values, minimum
 * and maximum fit, while the client supplies the int size for the widening.
 */
#include <ktvarnex/dataTypeUtil/parameterType.h>

#include "dataTypeUtil/targetClient.h"
#include "ownNames.h"

#include <ktvarnex/tools/featureSwitches.h>

#include <gtest/gtest.h>

namespace {

// A complex array takes two doubles per element. The count is read before `aValues` is moved from.
cxArrayPtr arrayOf(std::vector<double> aValues, bool aIsComplex = false)
{
    const std::uint64_t count = aValues.size() / (aIsComplex ? 2 : 1);
    return cxArrayPtr(new cxArray_tag{{1, count}, aIsComplex, std::move(aValues)});
}

TEST(ParameterType, SuitsTheValues)
{
    constexpr fxpDataTypeProp s16 = makeFixedPoint(true, 16, -3, 1.5, 2.0);
    constexpr fxpDataTypeProp biasedDouble = makeType(FXP_MODE_DOUBLE, true, 64, 0, 1.0, 2.0);
    // Floating-point types come back unchanged. Otherwise slope and bias are dropped and the
    // exponent is as small as the values allow: 32767 * 2^-13 is just under 4 and holds 3, while
    // -14 would end below 2. A minimum of -8 is exactly -32768 * 2^-12, but a maximum of 8 needs
    // -11.
    struct {
        fxpDataTypeProp type;
        DatatypeRules::DblValMinMaxCxArray parameter;
        fxpDataTypeProp expected;
    } const cases[] = {
        {biasedDouble, {arrayOf({3.0}), {}, {}}, biasedDouble},
        {kSingleType, {arrayOf({3.0}), {}, {}}, kSingleType},
        {kHalfType, {arrayOf({3.0}), {}, {}}, kHalfType},
        {s16, {arrayOf({3.0, 0.1}), {}, {}}, makeFixedPoint(true, 16, -13)},
        {s16, {arrayOf({0.1, 3.0}, true), {}, {}}, makeFixedPoint(true, 16, -13)},
        {s16, {arrayOf({3.0}), arrayOf({-8.0}), {}}, makeFixedPoint(true, 16, -12)}, // the type's smallest value
        {s16, {arrayOf({3.0}), {}, arrayOf({8.0})}, makeFixedPoint(true, 16, -11)},
        {s16, {arrayOf({3.0}), arrayOf({0.1}), arrayOf({1.0})}, makeFixedPoint(true, 16, -13)},
        {s16, {arrayOf({}), {}, {}}, makeFixedPoint(true, 16, -1000)},
        {makeType(FXP_MODE_SCALED_DOUBLE, true, 16, 5), {arrayOf({3.0}), {}, {}}, makeFixedPoint(true, 16, -13)},
        {kBooleanType, {arrayOf({3.0}), {}, {}}, makeFixedPoint(false, 1, 2)}, // 3 becomes 4
    };
    for (auto const& row : cases)
        EXPECT_EQ(textOf(VARNEX::getParameterQuantizationDataType(getNullClient(), row.type, row.parameter)),
                  textOf(row.expected))
            << "row " << &row - cases;
}

TEST(ParameterType, HasHalfAnIntOnRequest)
{
    const TargetClient wideInt({HW_MICROPROCESSOR, 8, 16, 64, 64, HW_ROUND_ZERO});
    const DatatypeRules::DblValMinMaxCxArray one = {arrayOf({1.0}), {}, {}};
    for (const int isOn : {0, 1}) {
        const TsScopedValue widens(*TSFEAT_BetterParameterQuantization, isOn);
        const auto lengthOf = [&](VarnexClientInterface const& aClient, int aWordLength) {
            return VARNEX::getParameterQuantizationDataType(aClient, makeFixedPoint(true, aWordLength), one).wordLength;
        };
        // With the switch on, 8 bits widen to half of this client's 64-bit int. The null client
        // gives 16, and 24 bits are already longer than that, so they stay.
        EXPECT_EQ(lengthOf(wideInt, 8), isOn != 0 ? 32 : 8);
        EXPECT_EQ(lengthOf(getNullClient(), 8), isOn != 0 ? 16 : 8);
        EXPECT_EQ(lengthOf(getNullClient(), 24), 24);
    }
}

} // namespace
