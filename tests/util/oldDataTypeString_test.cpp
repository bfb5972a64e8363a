/*
 * Checks how a data type and a separate scaling, both given as text, become one expression. A type
 * that needs no scaling stays as it is, and a recognized pair turns into a `fixdt` call. Other
 * pairs are wrapped whole in `tsDataTypeAndScale`, so unknown text is passed on and not rejected.
 * The table covers the forms, and the last test covers very long input.
 */
#include <ktvarnex/util/oldDataTypeString.h>

#include <gtest/gtest.h>

namespace {

// The result starts as "old", so a call that returns 0 without writing it fails the comparison. A
// return of 0 is expected for unrecognized text too.
std::string rewritten(const std::string& aDataType, const std::string& aScaling)
{
    std::string result = "old";
    EXPECT_EQ(fxpParseOldDataTypeStrs(aDataType, aScaling, result), 0);
    return result;
}

struct RewriteCase {
    const char *dataType, *scaling, *expected;
};

// The third argument of `fixdt` is the negated power of two, so 2^-4 gives 4 and 2^3 gives -3. For
// `sfrac(16,3)` it is 16-1-3, that is 12, left as an unevaluated expression. A scaling is ignored
// once the type determines its own, as in `fixdt(1,16,4)`. Wrapped text becomes a quoted literal,
// so each quote inside it must be doubled, or it would end the literal early.
constexpr RewriteCase kRewriteCases[] = {
    {"'double'", "2^-4", "'double'"},
    {"float('single')", "2^-4", "float('single')"},
    {"myType", "", "myType"},
    {"myType", " [ ] ", "myType"},
    {"myType('x')", "2^-2", "tsDataTypeAndScale(('myType(''x'')'),('2^-2'))"},
    {"myType", "');quit('", "tsDataTypeAndScale(('myType'),(''');quit('''))"},

    {"sfrac(16)", "", "fixdt(1,16,(16-1))"},
    {"ufrac(16)", "", "fixdt(0,16,16)"},
    {"sfrac( 16 , 3 )", "", "fixdt(1,16,(16-1-3))"},
    {" ufrac (8,2)", "2^-4", "fixdt(0,8,(8-2))"},
    {"ufrac(8,2,1)", "", "ufrac(8,2,1)"},
    {"sfrac(n)", "", "sfrac(n)"},
    {"sfrac(16)+1", "", "sfrac(16)+1"},
    {"sfrac(16", "", "sfrac(16"},
    {"sint(32)", "", "fixdt(1,32,0)"},
    {"uint(8,1)", "", "uint(8,1)"},
    {"uint()", "", "uint()"},

    {"sfix(16)", "", "fixdt(1,16)"},
    {"ufix( 16 )", "[]", "fixdt(0,16)"},
    {"sfix(16)", "2^-4", "fixdt(1,16,4)"},
    {"sfix(16)", "2^3", "fixdt(1,16,-3)"},
    {"sfix(16)", " ( 2 ^ ( + 2 ) ) ", "fixdt(1,16,-2)"},
    {"sfix(16)", "2^(-12)", "fixdt(1,16,12)"},
    {"sfix(16)", "2^0", "fixdt(1,16,0)"},
    {"sfix(16)", "(2^-4", "tsDataTypeAndScale(('sfix(16)'),('(2^-4'))"},
    {"sfix(16)", "2^-4)", "tsDataTypeAndScale(('sfix(16)'),('2^-4)'))"},
    {"sfix(16)", "[0.5 1]", "fixdt(1,16,0.5,1)"},
    {"sfix(16)", "[ 0.5 , -1 ]", "fixdt(1,16,0.5,-1)"},
    {"sfix(16)", "[0.5 1 2]", "tsDataTypeAndScale(('sfix(16)'),('[0.5 1 2]'))"},
    {"sfix(16)", "[0.5,,1]", "tsDataTypeAndScale(('sfix(16)'),('[0.5,,1]'))"},
    {"sfix(16)", "0.25", "tsDataTypeAndScale(('sfix(16)'),('0.25'))"},
    {"sfix(16)", "2^-4\n",
     "tsDataTypeAndScale(('sfix(16)'),('2^-4\n'))"}, // the empty last line must not match as a blank scaling

    {"fixdt(1,16)", "2^-8", "fixdt(1,16,8)"},
    {"numerictype(0, 8)", "[2 0]", "fixdt(0,8,2,0)"},
    {"fixdt(1,16,4)", "2^-8", "fixdt(1,16,4)"},
    {"fixdt(1,16,2,3,4)", "2^-8", "fixdt(1,16,2,3,4)"},
    {"fixdt(1,16,2,3,4,5)", "2^-8", "tsDataTypeAndScale(('fixdt(1,16,2,3,4,5)'),('2^-8'))"},
    {"fixdt(1,,4)", "2^-8", "tsDataTypeAndScale(('fixdt(1,,4)'),('2^-8'))"},
    {"fixdt('sfix16_En3')", "2^-3", "fixdt('sfix16_En3')"},
    {"fixdt('myType')", "2^-3", "tsDataTypeAndScale(('fixdt(''myType'')'),('2^-3'))"},
    {"fixdt( )", "2^-3", "tsDataTypeAndScale(('fixdt( )'),('2^-3'))"},
};

TEST(OldDataTypeString, BecomesOneExpression)
{
    for (const auto& [dataType, scaling, expected] : kRewriteCases)
        EXPECT_EQ(rewritten(dataType, scaling), expected) << dataType << " with " << scaling;
}

// Matching in quadratic time would make Boost.Regex give up with an exception.
TEST(OldDataTypeString, TakesHostileLengths)
{
    // Each long run is followed by something that spoils the match. Retrying from each of 300,000
    // positions over the remaining text would take about 45 billion steps.
    const std::string blanks(300'000, ' '), digits(300'000, '1'), commas(300'000, ',');
    for (const std::string& scaling : {blanks + "x", "2^" + blanks + "x", "(2^(" + blanks + "x", "2^" + digits + "x",
                                       "[1" + blanks + "x", "[" + digits + "x", "[1" + commas + "1]"})
        EXPECT_EQ(rewritten("sfix(16)", scaling), "tsDataTypeAndScale(('sfix(16)'),('" + scaling + "'))");

    // The scaling must not be blank here, because an unrecognized type with a blank scaling is
    // returned unchanged and not wrapped.
    for (const std::string& dataType : {blanks + "x", "sfix(" + blanks + "x", "sfix(1" + blanks + "x",
                                        "fixdt(" + blanks + "x", "fixdt(" + commas + ")", std::string(300'000, '\n')})
        EXPECT_EQ(rewritten(dataType, "2^1"), "tsDataTypeAndScale(('" + dataType + "'),('2^1'))");
}

} // namespace
