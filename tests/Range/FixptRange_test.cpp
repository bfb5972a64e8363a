#include "Range/rangeEnds.h"
#include "platform/brokenInvariant.h"
#include "platform/commaLocale.h"
#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktvarnex/type_basic/dataTypeText.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using FXP::DataValue;

TEST(FixptRange, TakesItsEndsToTheNearestValuesOfOneType)
{
    EXPECT_EQ(endsOf({0.1, 0.7, u(8, -2)}), Ends(0, 0.75));
    EXPECT_EQ(endsOf({-1, 300, u(8)}), Ends(0, 255));
    EXPECT_EQ(endsOf({-3L, 4L}), Ends(-3, 4));
    EXPECT_EQ(endsOf({1UL, 1UL << 63}), Ends(1, 0x1p63));

    const InvariantsThrow guard;
    EXPECT_THROW(FixptRange(DataValue::fromInt64(1), DataValue::fromUint64(2)), BrokenInvariant);
}

TEST(FixptRange, IntersectsInItsOwnType)
{
    for (const auto& [other, expected] : {std::pair<Ends, Ends>{{4, 10}, {4, 5}},
                                          {{0, 4}, {3, 4}},
                                          {{3.75, 4.25}, {4, 4}},
                                          {{7, 9}, {7, 5}},
                                          {{-9, -7}, {3, 0}}}) {
        FixptRange range(3, 5, u(8));
        range.intersect(rangeOf(other, s(16, -2)));
        EXPECT_EQ(endsOf(range), expected);
        EXPECT_TRUE(range.getMax().getDataType().equals(u(8)));
    }
}

TEST(FixptRange, ConvertsValuesAndRescalesStoredIntegers)
{
    FixptRange range(-5, -1, s(8));
    EXPECT_FALSE(bool(range.checkZeroInRange()));
    EXPECT_ANY_THROW(range.rescale(s(9)));
    range.rescale(s(8, -1, 1.0, 1.0));
    EXPECT_EQ(endsOf(range), Ends(-1.5, 0.5));
    range.convert(u(8));
    EXPECT_EQ(endsOf(range), Ends(0, 1));
    EXPECT_TRUE(bool(range.checkZeroInRange()));
}

TEST(FixptRange, CanBeFalseAsABooleanIfItContainsZero)
{
    for (const auto& [ends, expected] : {std::pair<Ends, Ends>{{-1, 1}, {0, 1}},
                                         {{-2, 0}, {0, 1}},
                                         {{0, 0}, {0, 0}},
                                         {{-2, -0.25}, {1, 1}},
                                         {{0.25, 3}, {1, 1}}}) {
        EXPECT_EQ(endsOf(rangeOf(ends, kBooleanType)), expected);
        FixptRange range = rangeOf(ends, s(8, -2));
        range.convert(kBooleanType);
        EXPECT_EQ(endsOf(range), expected);
    }
    FixptRange range(-1.5, 1.5, s(8, 0, 1.0, 0.5));
    range.convert(kBooleanType);
    EXPECT_EQ(endsOf(range), Ends(1, 1)) << "no value of the type is zero";
}

TEST(FixptRange, ComparesWithValuesOfOtherTypes)
{
    const FixptRange range(3, 5, u(8, -1));
    for (long number = 2; number <= 6; ++number) {
        const DataValue value = DataValue::fromInt64(number);
        EXPECT_EQ(bool(range.isValueWithinRange(value)), number >= 3 && number <= 5) << number;
        EXPECT_EQ(bool(range.isAlwaysGreaterThan(value)), number < 3) << number;
        EXPECT_EQ(bool(range.isAlwaysGreaterThanOrEqual(value)), number <= 3) << number;
        EXPECT_EQ(bool(range.isAlwaysLessThan(value)), number > 5) << number;
        EXPECT_EQ(bool(range.isAlwaysLessThanOrEqual(value)), number >= 5) << number;
    }
}

TEST(FixptRange, AnswersQuestionsAboutItself)
{
    EXPECT_TRUE(bool(FixptRange(0, 0, s(8)).checkZeroInRange()));
    EXPECT_FALSE(bool(FixptRange(1, 2, s(8)).checkZeroInRange()));
    EXPECT_FALSE(bool(FixptRange(-1.5, 1.5, s(8, 0, 1.0, 0.5)).checkZeroInRange())) << "no value of the type is zero";

    EXPECT_TRUE(bool(FixptRange(0, 127, u(8)).isOkToChangeSignedness()));
    EXPECT_FALSE(bool(FixptRange(0, 128, u(8)).isOkToChangeSignedness()));
    EXPECT_FALSE(bool(FixptRange(-1, 1, s(8)).isOkToChangeSignedness()));

    EXPECT_EQ(FixptRange(2L, 2L).getValueIfIsSingleValueRange()->toDouble(), 2.0);
    EXPECT_FALSE(FixptRange(2L, 3L).getValueIfIsSingleValueRange());
    EXPECT_FALSE(bool(FixptRange(0, std::numeric_limits<double>::infinity(), kDoubleType).minMaxIsFinite()));
    EXPECT_FALSE(bool(FixptRange(std::nan(""), 0, kDoubleType).minMaxIsFinite()));

    const CommaLocale comma;
    EXPECT_EQ(testing::PrintToString(FixptRange(-1, 2.5, kDoubleType)),
              "FixptRange: [-1.000000, 2.500000] " + getStringFromSignalType(kDoubleType));
}

TEST(FixptRange, TheBadTypeMarkerReplacesEveryField)
{
    fxpDataTypeProp type = kDoubleType;
    VARNEX::createBadFxpDtpProp(&type);
    EXPECT_EQ(textOf(type), "u9999 e9999 *9999 +9999");
    EXPECT_EQ(type.exponentBits, 0U);
}
