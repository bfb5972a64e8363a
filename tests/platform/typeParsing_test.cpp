/*
 * Checks the two ways from text to a fixed-point type: identifier names such as sfix12_En4 and
 * calls of fixdt. Names are first made from many types and must read back as the same type, while
 * near misses must give nothing. The fixdt forms are compared with types written out by hand, then
 * broken syntax and impossible numbers are refused.
 */
#include <ktplatform/typeParsing.h>

#include "type_basic/shortTypes.h"
#include "type_basic/typeText.h"

#include <ktplatform/typeTable.h>
#include <ktvarnex/harness/FixptRandomizerTestTools.h>

#include <gtest/gtest.h>

#include <climits>
#include <utility>
#include <vector>

namespace {

TEST(TypeParsing, EveryNameReadsBackAsItsType)
{
    std::vector<fxpDataTypeProp> types = {kDoubleType, kSingleType, kHalfType, kBooleanType};
    for (const int length : {1, 8, 16, 32, 64, 65535}) types.insert(types.end(), {s(length), u(length)});
    // Extremes of exponent, slope and bias, among them the smallest positive double, and a slope
    // adjustment of 6 that isn't reduced to 1.5 * 2^2.
    types.insert(types.end(), {s(8, INT_MIN, 5e-324, -1e30), u(8, INT_MAX, 1e308, 1e-7), s(8, 0, 6.0)});
    // Modes with fields they don't normally use, or with an unknown number, must survive the way
    // through a name as well.
    types.insert(types.end(), {makeType(FXP_MODE_HALF, false, 32, -1), makeType(fxpModeDataType{9}, true, 8)});
    for (const auto& [isBinaryPoint, biasRange] : {std::pair{true, 0.0}, {false, 0.0}, {false, 1e-9}, {false, 1e25}})
        for (auto const& type :
             VARNEX::FixptRandomizerTestTools::getRandType(128, 200, 200, isBinaryPoint, biasRange, 3))
            types.insert(types.end(), {type, scaledDouble(type)});

    for (fxpDataTypeProp const& type : types) {
        const std::string name = fxpDataTypeToIdentifierString(&type);
        const auto read = identifierStringToFxpDataType(name);
        EXPECT_TRUE(read && sameType(*read, type) && read->dtoMode == FXP_DTO_ALLOWED) << name;
    }
}

TEST(TypeParsing, OtherTextsAreNoNames)
{
    const std::vector<std::vector<char const*>> groups = {
        {"", "s", "sfix", "fix12", "sufix12", "Double", " int8", "fixdt(1,12)"},
        {"sfix12_", "sfix12_E", "sfix12_E-4", "sfix12_En4x", "sfix12_B1_E2", "sfix12_F1.5"},
        {"sfix0", "sfixn3", "sfix99999999999", "sfix12_F0", "sfix12_Fn1p5", "sfix12_Binf"}, // no such types
        {"sfix16", "int64"}, // these types have other names
    };
    // Each type has a single spelling: 16 bits without scaling is int16 and 64 bits is sfix64, so
    // sfix16 and int64 are refused.
    for (auto const& group : groups)
        for (char const* text : group) EXPECT_FALSE(identifierStringToFxpDataType(text)) << text;
}

TEST(TypeParsing, ReadsTheFourFormsOfFixdt)
{
    // A lone third argument is a fraction length, so 4 becomes exponent -4. A slope is split into
    // a factor from 1 up to 2 and a power of two: 0.1 is 1.6 * 2^-4, and 6 * 2^-4 is 1.5 * 2^-2.
    const std::pair<char const*, fxpDataTypeProp> cases[] = {
        {"fixdt(1,16)", s(16)},
        {"fixdt(0,200,4)", u(200, -4)},
        {" fixdt ( 1 ,\t8 , -3 ) ", s(8, 3)},
        {"fixdt(1,16,0.25,0)", s(16, -2)},
        {"fixdt(0,8,0.1,-1e3)", u(8, -4, 1.6, -1000)},
        {"fixdt(0,8,5e-324,.5)", u(8, -1074, 1.0, 0.5)},
        {"fixdt(1,16,1.5,-4,+10)", s(16, -4, 1.5, 10)},
        {"fixdt(1,16,6,-4,0)", s(16, -2, 1.5)},
    };
    for (auto const& [text, expected] : cases) {
        const auto read = constructorStringToFxpDataType(text);
        EXPECT_EQ(read ? textOf(*read) : "none", textOf(expected)) << text;
    }
}

TEST(TypeParsing, OtherTextsAreNoCallsOfFixdt)
{
    // In the last text the factor 2 would become 1 * 2^1, which pushes the exponent 2147483647
    // past the range of int.
    for (char const* text :
         {"", "int8", "fixdt", "fixdt()", "fixdt(1)", "fixdt(1,8", "fixdt(1,8,)", "fixdt(1 8)", "fixdt(1,8)x",
          "fixdt('int8')", "fixdt(1,8,1,0,0,0)", "fixdt(1,8,2^-4,0)", "fixdt(1,8,+-3)",
          // numbers that make no type
          "fixdt(2,8)", "fixdt(1,0)", "fixdt(1,8.5)", "fixdt(1,1e10)", "fixdt(1,8,0.5)", "fixdt(1,8,0,0)",
          "fixdt(1,8,-1,0)", "fixdt(1,8,inf,0)", "fixdt(1,8,1,nan)", "fixdt(1,8,1,0.5,0)", "fixdt(1,8,2,2147483647,0)"})
        EXPECT_FALSE(constructorStringToFxpDataType(text)) << text;
}

} // namespace
