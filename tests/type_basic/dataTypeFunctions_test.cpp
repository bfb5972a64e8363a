#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include "ownNames.h"

#include <ktplatform/hostArray.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/dataTypeText.h>
#include <ktvarnex/type_basic/modes.h>

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>
#include <limits>
#include <thread>

#if defined(__x86_64__)
#include <xmmintrin.h>
#endif

namespace {

constexpr double kInf = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

constexpr fxpDataTypeProp kScaledDouble = makeType(FXP_MODE_SCALED_DOUBLE, true, 64, -3);
constexpr fxpDataTypeProp kNotQuiteHalf = makeType(FXP_MODE_HALF, true, 32);
constexpr fxpDataTypeProp kNoProperType = makeType(fxpModeDataType(7), true, 8);

constexpr fxpDataTypeProp sfix(int aBits, int aExponent = 0) { return makeFixedPoint(true, aBits, aExponent); }
constexpr fxpDataTypeProp ufix(int aBits, int aExponent = 0) { return makeFixedPoint(false, aBits, aExponent); }

TEST(DataTypeFunctions, KnowContainerHostAndSingle)
{
    const struct {
        fxpDataTypeProp type;
        unsigned int size;
        int chunk;
        bool isHostBuiltIn, fitsInSingle;
    } cases[] = {
        {sfix(8), 1, 32, true, true},
        {sfix(9), 2, 32, false, true},
        {ufix(16), 2, 32, true, true},
        {sfix(16, -3), 2, 32, false, true},
        {sfix(17), 4, 32, false, true},
        {ufix(24), 4, 32, false, true},
        {ufix(25), 4, 32, false, false},
        {sfix(25, -3), 4, 32, false, true},
        {sfix(26), 4, 32, false, false},
        {sfix(32), 4, 32, true, false},
        {sfix(33), 8, 64, false, false},
        {sfix(64), 8, 64, false, false},
        {ufix(65), 16, 64, false, false},
        {ufix(128), 16, 64, false, false},
        {ufix(129), 24, 64, false, false},
        {sfix(256), 32, 64, false, false},
        {makeFixedPoint(true, 8, 0, 1.0, 1.0), 1, 32, false, false},
        {makeFixedPoint(true, 8, 0, 1.5), 1, 32, false, false},
        {kBooleanType, 1, 32, true, true},
        {kHalfType, 2, 32, false, true},
        {kNotQuiteHalf, 4, 32, false, false},
        {kSingleType, 4, 32, true, true},
        {kDoubleType, 8, 32, true, false},
        {kScaledDouble, 8, 32, false, false},
        {kNoProperType, 8, 32, false, false},
    };
    for (const auto& [type, size, chunk, isHostBuiltIn, fitsInSingle] : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << type.mode << ", " << type.wordLength << " bits");
        EXPECT_EQ(fxpDataTypeProp_GetSize(&type), size);
        EXPECT_EQ(fxpDataTypeProp_GetChunkSize(&type), chunk);
        EXPECT_EQ(fxpDataTypeProp_IsHostBuiltIn(&type), isHostBuiltIn);
        EXPECT_EQ(fxpDataTypeFitsInFloatSingle(&type), fitsInSingle);
        EXPECT_EQ(fxpDataTypeIsProper(&type), type.mode != kNoProperType.mode);
        EXPECT_TRUE(fxpDataTypeIsProperRelaxed(&type));
        EXPECT_TRUE(fxpDataTypeIsProperPartsRelaxed(isSigned(type), type.wordLength, type.slopeAdjustmentFactor,
                                                    type.fixedExponent, type.bias, isScaledDouble(type)));
        EXPECT_EQ(fxpDataTypeUseStrictSingleIfNeeded(&type, false), fitsInSingle);
        EXPECT_EQ(fxpDataTypeUseStrictSingleIfNeeded(&type, true), !isDoubleMode(type) && !isScaledDouble(type));
    }
}

TEST(DataTypeFunctions, KnowBothEndsOfTheRange)
{
    const struct {
        fxpDataTypeProp type;
        double storedMax, storedMin, realMax, realMin;
    } cases[] = {
        {sfix(1), 0, -1, 0, -1},
        {sfix(8, -4), 127, -128, 7.9375, -8},
        {makeFixedPoint(false, 8, 1, 1.5, -10), 255, 0, 755, -10},
        {ufix(128), 0x1p128, 0, 0x1p128, 0},
        {kBooleanType, 1, 0, 1, 0},
    };
    for (const auto& [type, storedMax, storedMin, realMax, realMin] : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << type.mode << ", " << type.wordLength << " bits");
        EXPECT_EQ(fxpDataTypeStoredIntLimit(&type, FIXPT_LIMIT_MAX), storedMax);
        EXPECT_EQ(fxpDataTypeStoredIntLimit(&type, FIXPT_LIMIT_MIN), storedMin);
        EXPECT_EQ(fxpDataTypeRWVLimit(&type, FIXPT_LIMIT_MAX), realMax);
        EXPECT_EQ(fxpDataTypeRWVLimit(&type, FIXPT_LIMIT_MIN), realMin);
    }
    const fxpDataTypeProp beyondDoubles = makeFixedPoint(false, 8, 1100);
    EXPECT_EQ(fxpDataTypeRWVLimit(&beyondDoubles, FIXPT_LIMIT_MIN), 0.0);
    EXPECT_EQ(fxpDataTypeRWVLimit(&kSingleType, FIXPT_LIMIT_MIN), -FLT_MAX);
    EXPECT_EQ(fxpDataTypeRWVLimit(&kHalfType, FIXPT_LIMIT_MAX), DBL_MAX);
}

TEST(DataTypeFunctions, GroundIsTheStoredIntegerOfZero)
{
    const fxpDataTypeProp biased = makeFixedPoint(true, 16, -2, 1.5, 3.0), plain = sfix(16, 2000);
    EXPECT_EQ(fxpDataTypeGetGround(&biased), -8.0);
    EXPECT_EQ(fxpDataTypeGetGround(&plain), 0.0);
}

TEST(DataTypeFunctions, KeepABooleanParameterAsUint8)
{
    EXPECT_EQ(fxpDataTypeForRunTimeParam(nullptr, 8), 3);
    EXPECT_EQ(fxpDataTypeForRunTimeParam(nullptr, 4), 4);
}

// The best exponent is the smallest one under which the rounded value is still in range.
TEST(BestPrecisionExponent, IsTheSmallestThatHoldsThePositiveValue)
{
    for (int bits = 1; bits <= 12; ++bits)
        for (int numerator = 1; numerator <= 2050; ++numerator) {
            const double value = numerator / 64.0;
            int exponent = -40;
            while (std::floor(std::ldexp(value, -exponent) + 0.5) > (1 << bits) - 1) ++exponent;

            const fxpDataTypeProp unsignedType = ufix(bits), signedType = sfix(bits + 1);
            ASSERT_EQ(fxpBestPrecisionExponent(value, &unsignedType), exponent) << value << " in " << bits << " bits";
            ASSERT_EQ(fxpBestPrecisionExponent(value, &signedType), exponent) << value << " in " << bits << " + 1 bits";
        }
}

TEST(BestPrecisionExponent, KnowsNegativeAndSpecialValues)
{
    const struct {
        double value;
        fxpDataTypeProp type;
        int expected;
    } cases[] = {
        {-4.0, sfix(8), -5},          // -128 * 2^-5
        {-3.99, sfix(8), -5},         // -127.7 rounds to the smallest integer
        {-4.1, sfix(8), -4},          // -131.2 would be too small
        {-1.0, sfix(1), 0},           // the only value beside zero
        {0x1p-1074, ufix(1), -1074},  // the smallest double
        {DBL_MAX, ufix(128), 896},    // all its 53 bits fit
        {DBL_MAX, ufix(8), 1017},     // rounds up to 2^1024
        {-1.0, ufix(8), kNoExponent}, // negative in an unsigned type
        {kNaN, kDoubleType, 0},       // has its own exponent
        {12.0, kSingleType, 0},       // likewise
    };
    for (const auto& [value, type, expected] : cases)
        EXPECT_EQ(fxpBestPrecisionExponent(value, &type), expected) << value << " in " << type.wordLength << " bits";

    const fxpDataTypeProp type = sfix(8);
    for (const double value : {0.0, -0.0, kNaN, kInf, -kInf})
        EXPECT_EQ(fxpBestPrecisionExponent(value, &type), kNoExponent) << value;
}

TEST(BestPrecisionExponent, OfAnArraySuitsItsLargestPart)
{
    const struct {
        cxArray_tag array;
        fxpModeDataType mode;
        bool isBest;
        int expected;
    } cases[] = {
        {{{2, 2}, false, {0.0, 1.0, -100.0, 3.0}}, FXP_MODE_FIXPT, true, 0},
        {{{2, 2}, false, {0.0, 1.0, -100.0, 3.0}}, FXP_MODE_FIXPT, false, 9},
        {{{2, 2}, false, {0.0, 1.0, -100.0, 3.0}}, FXP_MODE_BOOLEAN, true, 9},
        {{{1, 2}, true, {1.0, 0.25, 0.5, 60.0}}, FXP_MODE_FIXPT, true, -1},
        {{{1, 1}, false, {0x1p-1070}}, FXP_MODE_FIXPT, true, -1076},
        {{{1, 2}, false, {0.0, 0.0}}, FXP_MODE_FIXPT, true, kNoExponent},
        {{{0, 3}, false, {}}, FXP_MODE_FIXPT, true, kNoExponent},
    };
    for (const auto& [array, mode, isBest, expected] : cases) {
        const fxpDataTypeProp type = makeType(mode, true, 8, 9);
        EXPECT_EQ(fxpCxParameterGetFixExp(&array, &type, isBest), expected)
            << testing::PrintToString(array.doubles) << ", mode " << mode;
    }
}

TEST(ConversionIsExpressionFriendly, NeedsAPlainShift)
{
    const fxpDataTypeProp sloped = makeFixedPoint(true, 16, 0, 1.5), biased = makeFixedPoint(true, 16, 0, 1.0, 2.0);
    const struct {
        fxpDataTypeProp out, in;
        fxpModeRounding rounding;
        fxpModeOverflow overflow;
        bool expected;
    } cases[] = {
        {kSingleType, sloped, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, true},
        {kScaledDouble, kHalfType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, true},
        {kHalfType, sfix(8), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, false},
        {sfix(8), kDoubleType, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, false},
        {ufix(8), kBooleanType, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, true},
        {sfix(16), sloped, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, false},
        {sfix(16), biased, FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, false},
        {sloped, sloped, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, true},
        {sfix(16, 1), sfix(16), FXP_ROUND_ZERO, FXP_OVERFLOW_WRAP, false},
        {sfix(16, 1), sfix(16), FXP_ROUND_FLOOR, FXP_OVERFLOW_WRAP, true},
        {sfix(16), ufix(8), FXP_ROUND_NEAR, FXP_OVERFLOW_WRAP, true},
        {sfix(16), ufix(8), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false},
        {sfix(16, -4), sfix(12), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, true},
        {sfix(16, -4), sfix(13), FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, false},
    };
    for (const auto& [out, in, rounding, overflow, expected] : cases)
        EXPECT_EQ(fxpConversionIsExpressionFriendly(nullptr, &out, &in, rounding, overflow), expected)
            << getStringFromSignalType(in) << "into " << getStringFromSignalType(out)
            << getStringFromRoundMode(rounding) << ", overflow mode " << overflow;
}

#if defined(__x86_64__) || defined(__aarch64__)
TEST(DenormalBehavior, FlushesSubnormalResults)
{
    volatile double smallest = 0x1p-1022;
    fxpSetDenormalBehavior(1);
    volatile double flushed = smallest / 2;
    fxpSetDenormalBehavior(0);
    EXPECT_EQ(double(flushed), 0.0);
    EXPECT_EQ(smallest / 2, 0x1p-1023);
}
#endif

#if defined(__x86_64__)
TEST(DenormalBehavior, ChangesOneBitOfThisThread)
{
    const unsigned int before = _mm_getcsr();
    fxpSetDenormalBehavior(2);
    const unsigned int flushing = _mm_getcsr();
    fxpSetDenormalBehavior(0);
    const unsigned int keeping = _mm_getcsr();
    std::thread([] { fxpSetDenormalBehavior(1); }).join();
    const unsigned int afterOtherThread = _mm_getcsr();
    _mm_setcsr(before);

    EXPECT_EQ(flushing, before | 0x8000);
    EXPECT_EQ(keeping, before & ~0x8000u);
    EXPECT_EQ(afterOtherThread, keeping);
}
#endif

} // namespace
