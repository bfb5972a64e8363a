/*
 * Tests formatValueAsFiText, which writes one scalar as an expression that holds both its value
 * and its type. The form depends on the type and on whether a double holds the value exactly;
 * where it doesn't, the text gives the stored integer.
 */
#include "mpr/designRange/valueText.h"

#include "mpr/numericError/scalars.h"

#include <gtest/gtest.h>

namespace errorTests {
namespace {

TEST(ValueText, RecreatesEachKindOfValue)
{
    // The numbers are stored ones: 1234 in u(16, -3) prints as 1234 / 8 = 154.25. With exponent
    // -1076, a stored 4 is the smallest positive double and prints as such, but 3 falls between
    // two doubles and needs the integer form. Beyond 64 bits the integer is written in hexadecimal
    // two's complement, cut to the word length, so -1 in 65 bits is a 1 followed by sixteen f.
    const std::pair<Scalars, char const*> cases[] = {
        {0.1, "0.1"},
        {-kInf, "-Inf"},
        {single(0.1), "single(0.1)"},
        {half(0.1), "fi(0.0999755859375,'DataType','Half')"},
        {half(kNaN), "fi(NaN,'DataType','Half')"},
        {{kNoHalf, 300}, "fi('int',uint16(300),'DataType','Half')"},
        {{kNoHalf, -1}, "fi('int',uint16(4095),'DataType','Half')"},
        {boolean(0), "logical(0)"},
        {boolean(2), "logical(2)"},
        {{scaledDouble(s(16, -4)), 2.5}, "fi(0.15625,1,16,4,'DataType','ScaledDouble')"},
        {{scaledDouble(u(8, -4, 1.5, 10)), 3}, "fi(10.28125,0,8,1.5,-4,10,'DataType','ScaledDouble')"},
        // The host's own integers.
        {{s(8), -3}, "int8(-3)"},
        {{u(8), 200}, "uint8(200)"},
        {{s(16), -5}, "int16(-5)"},
        {{s(32), -7}, "int32(-7)"},
        {{u(32), 4294967295.0}, "uint32(4294967295)"},
        {{s(64), -0x1p63}, "int64(-9223372036854775808)"},
        {Scalars::ofInteger(u(64), -1), "uint64(18446744073709551615)"},
        // Values that a double holds, in types of at most 53 bits beside the sign.
        {{s(12), -5}, "fi(-5,1,12,0)"},
        {{u(16, -3), 1234}, "fi(154.25,0,16,3)"},
        {{s(8, 2), 3}, "fi(12,1,8,-2)"},
        {{u(53), 1}, "fi(1,0,53,0)"},
        {{s(54), -1}, "fi(-1,1,54,0)"},
        {{u(8, -1076), 4}, "fi(5e-324,0,8,1076)"},
        {{u(8, 2000), 0}, "fi(0,0,8,-2000)"},
        // Stored integers.
        {{u(54), 1}, "fi([],0,54,0,'int',uint64(1))"},
        {{s(64, -3), -9}, "fi([],1,64,3,'int',int64(-9))"},
        {{s(12, -4, 1.5), -5}, "fi([],1,12,1.5,-4,0,'int',int16(-5))"},
        {{u(17, 0, 1.0, -0.1), 5}, "fi([],0,17,1,0,-0.1,'int',uint32(5))"},
        {{u(8, -1076), 3}, "fi([],0,8,1076,'int',uint8(3))"},
        {{u(8, 2000), 1}, "fi([],0,8,-2000,'int',uint8(1))"},
        {{s(65), -1}, "fi([],1,65,0,'hex','1ffffffffffffffff')"},
        {{u(100, -2), 255}, "fi([],0,100,2,'hex','ff')"},
        {{s(128), 0}, "fi([],1,128,0,'hex','0')"},
        {{s(128), -0x1p127}, "fi([],1,128,0,'hex','80000000000000000000000000000000')"},
        {Scalars::ofInteger(s(200), (Integer(10) << 128) + 11),
         "fi([],1,200,0,'hex','a0000000000000000000000000000000b')"},
    };
    for (auto const& [scalar, text] : cases) EXPECT_EQ(formatValueAsFiText(scalar[0]), text);
}

} // namespace
} // namespace errorTests
