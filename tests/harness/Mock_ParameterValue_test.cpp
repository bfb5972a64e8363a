/*
 * Checks how a mock parameter value becomes a host array and a text, and how it grows when
 * elements are set. arrayText() flattens the array into one string, so shape, class and element
 * order are compared at once. The elements lie row by row, and short rows are filled with zeros.
 */
#include <ktvarnex/harness/Mock_ParameterValue.h>

#include "harness/arrayText.h"

#include <ktplatform/exception.h>

#include <gtest/gtest.h>

#include <cfloat>
#include <climits>

namespace DatatypeRules {
namespace {

using Real = Mock_ParameterValue<double>;
using Complex = Mock_ParameterValue<std::complex<double>>;
using Column = std::vector<double>;
using Rows = std::vector<Column>;

TEST(MockParameterValue, BecomesAnArrayAndAText)
{
    // Brace initialisation extends the lives of the temporaries to that of the table, so the
    // references still hold in the loop.
    const struct {
        Mock_ParameterValue_Base const& value;
        char const *array, *text;
    } cases[] = {
        {Real(), "null", "N/A"},
        {Real(Column{}), "null", "N/A"},
        {Real(2.5), "1x1 2.5", "\n[\n2.500000\n]"},
        {Real(Column{1, -2}), "2x1 1 -2", "\n[\n1.000000;\n-2.000000\n]"},
        {Real(Rows{{1, 2}, {3}}), "2x2 1 2 3 0", "\n[\n1.000000, 2.000000;\n3.000000, 0.000000\n]"},
        {Real(Rows{{}, {3, 4}}), "2x2 0 0 3 4", "\n[\n0.000000, 0.000000;\n3.000000, 4.000000\n]"},
        {Real(Rows(2)), "2x1 0 0", "\n[\n0.000000;\n0.000000\n]"},
        {Real(Rows{}), "1x0", "\n[\n\n]"},
        {Complex(std::vector<std::complex<double>>{{1, -2}, {3, -0.0}}), "2x1 complex 1 -2 3 -0",
         "\n[\n1.000000 -2.000000i;\n3.000000 +0.000000i\n]"},
        {Mock_ParameterValue<int>(7), "1x1 class12 7", "\n[\n7.000000\n]"},
    };
    for (auto const& [value, array, text] : cases) {
        EXPECT_EQ(arrayText(value.getValueCx()), array);
        EXPECT_EQ(value.toString(), text);
    }
    EXPECT_TRUE(Real(-DBL_MAX).toString().ends_with("858368.000000\n]")) << "the longest text is not cut";
}

TEST(MockParameterValue, GrowsToHoldAnElementAndNeverShrinks)
{
    Real value;
    value.setValue(2, 1, 7);
    EXPECT_EQ(arrayText(value.getValueCx()), "3x2 0 0 0 0 0 7");
    value.setValue(0, 0, 5);
    // The third column moves the 7 at (2, 1) from index 2 * 2 + 1 = 5 to 2 * 3 + 1 = 7.
    value.setValue(1, 2, 6);
    EXPECT_EQ(arrayText(value.getValueCx()), "3x3 5 0 0 0 0 6 0 7 0");

    // The size for this index, ULONG_MAX + 1, would wrap to 0. The throw has to leave the value as
    // it was.
    EXPECT_THROW(value.setValue(ULONG_MAX, 0, 1), std::out_of_range);
    EXPECT_THROW(value.setValue(0, ULONG_MAX, 1), std::out_of_range);
    EXPECT_EQ(arrayText(value.getValueCx()), "3x3 5 0 0 0 0 6 0 7 0");
}

TEST(MockParameterValue, ThrowsWhenTheHostHasNoMemory)
{
    const Real value(1.0);
    // The failure is used up by one call, so the next conversion succeeds.
    ktvarnex::cxFailAfter(0);
    EXPECT_THROW(value.getValueCx(), foundation::core::except::bad_alloc);
    EXPECT_EQ(arrayText(value.getValueCx()), "1x1 1");
}

} // namespace
} // namespace DatatypeRules
