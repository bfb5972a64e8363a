/*
 * Checks the conversions between stored integers of up to 128 bits and their text: decimal and
 * hexadecimal digits, C literals for a target, and the way back from multi-word literals. Real
 * values as short decimals and the diagnostic prints follow. The helpers pack an Int128 with fat,
 * convert it and hand back the string, so the tables can list plain numbers. A held error flag on
 * the block's client cuts a conversion short.
 */
#include <ktvarnex/fx1/fxp_data/fatText.h>

#include "client/testClient.h"
#include "fx1/fxp_util/plainArithmetic.h"
#include "ownNames.h"
#include "type_basic/storedBits.h"

#include <ktplatform/typeTable.h>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <stdexcept>

namespace {

// Shifted as unsigned and then converted, which gives -2^127, the least 128-bit value.
constexpr Int128 kSmallest = Int128(Uint128{1} << 127);

std::string decimal(fxpDataTypeProp const& aType, Int128 aValue, fxpBlockProperties* aBlock = nullptr)
{
    std::string text;
    // Null stands for no error message, but it doesn't prove a full text: under a held error flag
    // the call returns null as well.
    EXPECT_EQ(fhpConvertFat2DecTxt(aBlock, aType, fat(aType, aValue), text), nullptr);
    return text;
}

std::string hexadecimal(fxpDataTypeProp const& aType, Int128 aValue)
{
    // Old content exposes a conversion that appends instead of replacing.
    std::string text = "old";
    fhpConvertFat2HexTxt(aType, fat(aType, aValue), text);
    return text;
}

std::string literal(fxpProdHardware const* aHardware, fxpDataTypeProp const& aType, Int128 aValue,
                    fxpBlockProperties* aBlock = nullptr)
{
    std::string text;
    EXPECT_EQ(fhpConvertFat2Text(aBlock, aHardware, aType, fat(aType, aValue), text), nullptr);
    return text;
}

fxpProdHardware micro(unsigned aLong, unsigned aLongLong = 0)
{
    if (aLongLong == 0) return {HW_MICROPROCESSOR, 8, 16, 32, aLong, HW_ROUND_ZERO};
    return {HW_MICROPROCESSOR, 8, 16, 32, aLong, aLongLong, HW_ROUND_ZERO};
}

TEST(FatText, WritesStoredIntegers)
{
    // Hexadecimal text has one digit for each four bits begun, and a negative value is
    // sign-extended to fill the first. For s6, -32 is 100000, widened to 11100000, hence E0. A
    // value of -1 in the unsigned 128-bit type is all ones and reads as 2^128 - 1.
    const struct {
        fxpDataTypeProp type;
        Int128 value;
        char const *decimal, *hexadecimal;
    } cases[] = {
        {makeFixedPoint(true, 1), 0, "0", "0"},
        {makeFixedPoint(true, 5, -3, 1.5, 7.0), -1, "-1", "FF"}, // the scaling is ignored
        {makeFixedPoint(true, 8), -128, "-128", "80"},
        {makeFixedPoint(true, 12), -2, "-2", "FFE"},
        {makeFixedPoint(false, 7), 100, "100", "64"},
        {makeFixedPoint(true, 6), -32, "-32", "E0"},
        {makeFixedPoint(true, 7), -40, "-40", "D8"},
        {makeFixedPoint(true, 33), -1, "-1", "FFFFFFFFF"},
        {makeFixedPoint(true, 64), std::numeric_limits<std::int64_t>::min(), "-9223372036854775808",
         "8000000000000000"},
        {makeFixedPoint(true, 128), kSmallest, "-170141183460469231731687303715884105728",
         "80000000000000000000000000000000"},
        {makeFixedPoint(false, 128), -1, "340282366920938463463374607431768211455", "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF"},
        {kBooleanType, 1, "1", "1"},
    };
    for (auto const& [type, value, digits, hexDigits] : cases) {
        EXPECT_EQ(decimal(type, value), digits);
        EXPECT_EQ(hexadecimal(type, value), hexDigits);
    }
}

TEST(FatText, StopsAtAnError)
{
    TestBlock block;
    block.fTestClient->setHoldErrorFlag();
    const fxpProdHardware hardware = micro(64);
    EXPECT_EQ(decimal(makeFixedPoint(true, 31), -5, &block), "");
    // With 32 bits the sign is already written when the error stops the digits; with 31 bits
    // nothing is.
    EXPECT_EQ(decimal(makeFixedPoint(true, 32), -5, &block), "-");
    EXPECT_EQ(literal(&hardware, makeFixedPoint(false, 8), 5, &block), "");
    block.fTestClient->resetHoldErrorFlag();
    EXPECT_EQ(literal(&hardware, makeFixedPoint(false, 8), 5, &block), "((UINT8_T)(5U))");
}

TEST(FatText, WritesLiteralsForATarget)
{
    const fxpProdHardware long32 = micro(32), long64 = micro(64), longLong64 = micro(32, 64), bothLong = micro(64, 64);
    fxpProdHardware onlyInt = micro(32);
    // Leaves 32 bits as the longest integer, so a 33-bit type needs two words here.
    onlyInt.setProdHW(std::make_shared<MicroIntegerWordLengths>(std::vector<unsigned>{8, 16, 32}, 2));
    // Words of 34 bits don't line up with the 32-bit parts of the stored value, so bits move
    // across: 5 * 2^32 is 2^34 + 2^32, written as 0x100000000 and then 0x1.
    const fxpProdHardware long34 = micro(34);
    const fxpProdHardware logic = fxpProdHardware::getASICTypeHardware();
    constexpr std::int64_t kLeast = std::numeric_limits<std::int64_t>::min();
    // The shortest fitting integer type sets the form: below int a cast is added, beyond int the
    // suffix tells the type, and long wins over a long long of equal length. The least 64-bit
    // value goes by name, because C reads the digits before the minus and they exceed the signed
    // range. Wider types become words, lowest first, with the top one sign-extended. With no
    // target or ASIC hardware only the digits are written.
    const struct {
        fxpProdHardware const* target;
        fxpDataTypeProp type;
        Int128 value;
        char const* expected;
    } cases[] = {
        {&long64, makeFixedPoint(true, 8), -5, "((INT8_T)(-5))"},
        {&long64, makeFixedPoint(false, 8), 200, "((UINT8_T)(200U))"},
        {&long64, makeFixedPoint(true, 12), -3, "((INT16_T)(-3))"},
        {&long64, makeFixedPoint(true, 32), 7, "(7)"},
        {&long64, makeFixedPoint(false, 32), 7, "(7U)"},
        {&long64, makeFixedPoint(true, 33), 7, "(7L)"},
        {&long64, makeFixedPoint(false, 40), 7, "(7UL)"},
        {&long64, makeFixedPoint(true, 64), kLeast, "(MIN_int64_T)"},
        {&longLong64, makeFixedPoint(true, 64), kLeast, "(MIN_int64_T)"},
        {&longLong64, makeFixedPoint(true, 64), 7, "(7LL)"},
        {&longLong64, makeFixedPoint(false, 64), 7, "(7ULL)"},
        {&bothLong, makeFixedPoint(false, 64), 7, "(7UL)"},
        {&onlyInt, makeFixedPoint(false, 20), 7, "(7U)"},
        {nullptr, makeFixedPoint(true, 100), -7, "-7"},
        {&logic, makeFixedPoint(true, 100), -7, "-7"},

        {&long64, makeFixedPoint(false, 100), 5, "{ { 0x5UL, 0UL } }"},
        {&long64, makeFixedPoint(true, 100), -1, "{ { 0xFFFFFFFFFFFFFFFFUL, 0xFFFFFFFFFFFFFFFFUL } }"},
        {&bothLong, makeFixedPoint(true, 70), 0, "{ { 0UL, 0UL } }"},
        {&long32, makeFixedPoint(true, 96), -5, "{ { 0xFFFFFFFBUL, 0xFFFFFFFFUL, 0xFFFFFFFFUL } }"},
        {&onlyInt, makeFixedPoint(false, 33), Int128{1} << 32, "{ { 0UL, 0x1UL } }"},
        {&longLong64, makeFixedPoint(false, 65), 160, "{ { 0xA0ULL, 0ULL } }"},
        {&long34, makeFixedPoint(false, 40), Int128{5} << 32, "{ { 0x100000000UL, 0x1UL } }"},
        {&long34, makeFixedPoint(true, 128), -2, "{ { 0x3FFFFFFFEUL, 0x3FFFFFFFFUL, 0x3FFFFFFFFUL, 0x3FFFFFFFFUL } }"},
    };
    for (auto const& [target, type, value, expected] : cases) EXPECT_EQ(literal(target, type, value), expected);
}

TEST(FatText, ReadsItsMultiWordLiterals)
{
    std::mt19937_64 random(7);
    const fxpProdHardware long32 = micro(32), longLong64 = micro(32, 64);
    for (int wordLength = 65; wordLength <= 128; ++wordLength)
        for (const bool isSigned : {false, true}) {
            const fxpDataTypeProp type = makeFixedPoint(isSigned, wordLength);
            // The right shift keeps the sign and spreads the values over many sizes, down to 0 or
            // -1.
            const fxpScalarOversized value = fat(type, Int128(Uint128{random()} << 64 | random()) >> (random() % 128));
            for (const unsigned wordBits : {32u, 64u}) {
                std::string text;
                fhpConvertFat2Text(nullptr, wordBits == 32 ? &long32 : &longLong64, type, value, text);
                fxpScalarOversized read;
                fhpConvertMultiWordHexStr2Fat(&text, wordBits, &read);
                // A literal sign-extends to whole words, so the bits above the word length are masked off.
                EXPECT_EQ(loadBits(read) & lowBits(wordLength), loadBits(value)) << text;
            }
        }
}

TEST(FatText, ReadsWordsFromAnyText)
{
    // `count` runs up to the highest nonzero 32-bit part, so 0x1 in the second 64-bit word gives 3
    // and an all-zero literal gives 0. Lowercase digits and a number without its suffix are passed
    // over, while the 0x may be absent.
    const struct {
        char const* text;
        unsigned wordBits;
        int count;
        fxpScalarOversized expected;
    } cases[] = {
        {"{ { 0xFFUL, 0x1ULL } }", 64, 3, {{255, 0, 1, 0}}},
        {"{ { 0x5UL, 0UL } }", 64, 1, {{5, 0, 0, 0}}},
        {"{ { 0x5UL, 0UL, 0UL, 0UL, 0UL } }", 32, 1, {{5, 0, 0, 0}}},
        {"{ { 0x100000000UL, 0x1UL } }", 34, 2, {{0, 5, 0, 0}}},
        {"{ { 0UL, 0UL } }", 64, 0, {}},
        {"0xffUL", 32, 0, {}},
        {"12", 32, 0, {}},
        {"UL", 32, 0, {}},
        {"A1UL", 32, 1, {{0xA1, 0, 0, 0}}},
    };
    for (auto const& [text, wordBits, count, expected] : cases) {
        const std::string literal = text;
        // Filled beforehand, so each row also shows that old parts are cleared, even when the text
        // yields no word.
        fxpScalarOversized value = {{1, 2, 3, 4}};
        EXPECT_EQ(fhpConvertMultiWordHexStr2Fat(&literal, wordBits, &value), count) << text;
        EXPECT_EQ(loadBits(value), loadBits(expected)) << text;
    }

    fxpScalarOversized value;
    const std::string tooLong = "{ { 0UL, 0UL, 0x1UL } }", tooManyDigits = "0x123456789UL", shortWord = "0xFFUL";
    // Zero words beyond 128 bits are accepted above, but a nonzero third 64-bit word has no place.
    // Nine hexadecimal digits exceed a 32-bit word, and 0xFF needs eight bits, not six. A 16-bit
    // word is refused though 0xFF would fit it.
    EXPECT_THROW(fhpConvertMultiWordHexStr2Fat(&tooLong, 64, &value), std::out_of_range);
    EXPECT_THROW(fhpConvertMultiWordHexStr2Fat(&tooManyDigits, 32, &value), std::length_error);
    EXPECT_THROW(fhpConvertMultiWordHexStr2Fat(&shortWord, 6, &value), std::length_error);
    EXPECT_THROW(fhpConvertMultiWordHexStr2Fat(&shortWord, 16, &value), std::out_of_range);
}

TEST(FatText, WritesNoMoreDigitsThanATypeResolves)
{
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // The type's step doesn't simply cut digits off: 0.3001 stays whole at a step of 0.125. What
    // goes is noise far below the step, as in 0.1 + 0.2, whose double is 0.30000000000000004.
    const struct {
        double value;
        fxpDataTypeProp type;
        char16_t const *text, *limit;
    } cases[] = {
        {-128.0, kDoubleType, u"-128", u"-128"},
        {127.9375, makeFixedPoint(true, 12, -4), u"127.9375", u"127.9375"},
        {3.0, makeFixedPoint(true, 12, -3), u"3", u"3"},
        {0.1 + 0.2, makeFixedPoint(true, 12, -3), u"0.3", u"0.3"},
        {0.3001, makeFixedPoint(true, 12, -3), u"0.3001", u"0.3001"},
        {1.0 / 1024, makeFixedPoint(true, 16, -10), u"0.0009765625", u"0.0009765625"},
        {2.5 + 1e-12, makeFixedPoint(true, 16, -2), u"2.5", u"2.5"},
        {1.5e20, makeFixedPoint(true, 8, 64), u"1.5e+20", u"1.5e+20"},
        {1.5e-7, kSingleType, u"1.5e-7", u"1.5e-7"},
        {-kInfinity, kSingleType, u"-infinity", u"-infinity"},
        {std::nan(""), makeFixedPoint(true, 8), u"NaN", u"NaN"},
    };
    for (auto const& [value, type, text, limit] : cases) {
        EXPECT_EQ(fhpBuildDecStringFromValue(value, type), text);
        EXPECT_EQ(fhpGetDTLimitString(value, type), limit);
    }
}

/// What a call writes to the standard output.
template <class Call> std::string printedBy(Call const& aCall)
{
    // Only one capture of the standard output can be open at a time, so calls of this helper must
    // not be nested.
    testing::internal::CaptureStdout();
    aCall();
    return testing::internal::GetCapturedStdout();
}

TEST(FatText, PrintsValuesAsTheyAreStored)
{
    fxpScalarOversized half;
    half.FltPt = -0.5;
    // A short signed value is shown widened to 32 bits: 0xF6 in s8 is -10, printed as 2^32 - 10 =
    // 4294967286, and its real value is -10 / 2 = -5. In the 33-bit row, 7 + 2^32 = 4294967303
    // appears with six significant digits.
    const struct {
        fxpDataTypeProp type;
        fxpScalarOversized value;
        char const* expected;
    } cases[] = {
        {makeFixedPoint(true, 8, -1), {{0xF6, 0, 0, 0}}, "   pFatVal->FixPt[0] = 4294967286\n\n   RWV = -5\n\n"},
        {makeFixedPoint(false, 33),
         {{7, 1, 0, 0}},
         "   pFatVal->FixPt[0] = 7\n   pFatVal->FixPt[1] = 1\n\n   RWV = 4.29497e+09\n\n"},
        {kBooleanType, {{1, 0, 0, 0}}, "   pFatVal->FixPt[0] = 1\n\n   RWV = 1\n\n"},
        {kHalfType, half, "\n   pFatVal->FltPt = -0.5\n\n   RWV = -0.5\n\n"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(printedBy([&] { fhpPrintFat(&row.value, &row.type); }),
                  std::string("Value of fxpScalarOversized\n") + row.expected);
}

TEST(FatText, PrintsWhatAFailedAssertionKnows)
{
    TestBlock block;
    const fxpBlockProperties empty;
    const fxpDataTypeProp type = makeFixedPoint(true, 8);
    const fxpScalarOversized value = {{3, 0, 0, 0}};
    const auto printed = [&](bool aCondition, auto... aArguments) {
        return printedBy([&] { EXPECT_EQ(fxpAssertion(aCondition, aArguments...), aCondition); });
    };
    EXPECT_EQ(printed(true, &block, &value, &type, &value, &type), "");
    // A value without its type isn't printed, and a default block adds no class name, so the
    // heading stands alone.
    EXPECT_EQ(printed(false, &empty, &value, nullptr, nullptr, nullptr), "Fixed Point Assertion\n");

    // The expected pieces come from the print functions themselves, so the check below rests on
    // which pieces appear and in what order. The second type has no value with it and is printed
    // all the same.
    const std::string typeText = printedBy([&] { displayFxpDTP(&type); });
    const std::string valueText = printedBy([&] { fhpPrintFat(&value, &type); });
    EXPECT_EQ(printed(false, &block, &value, &type, nullptr, &type),
              std::string("Fixed Point Assertion\nVarnexClientInterface Child Class is: ") +
                  block.fTestClient->getClassName() + "\n" + typeText + valueText + typeText);
}

} // namespace
