/*
 * Holds a parameter value as a matrix and turns it into a numeric array or into text. The
 * constructors and setValue keep all rows equally long, which getValueCx relies on when it takes
 * the number of columns from the first row.
 */
#include <ktvarnex/harness/Mock_ParameterValue.h>

#include "ownNames.h"

#include <ktplatform/text.h>

#include <algorithm>
#include <cmath>
#include <type_traits>

namespace DatatypeRules {

using Complex = std::complex<double>;

static void store(cxArray_tag& aArray, std::size_t aIndex, int aValue) { aArray.integers[aIndex] = aValue; }
static void store(cxArray_tag& aArray, std::size_t aIndex, double aValue) { aArray.doubles[aIndex] = aValue; }
// The real and imaginary parts lie side by side: element 3 fills doubles 6 and 7.
static void store(cxArray_tag& aArray, std::size_t aIndex, Complex aValue)
{
    store(aArray, 2 * aIndex, aValue.real());
    store(aArray, 2 * aIndex + 1, aValue.imag());
}

static std::string elementText(double aValue)
{
    char text[320]; // the largest double has 309 digits before its point
    utSNprintf(text, sizeof text, "%f", aValue);
    return text;
}

static std::string elementText(Complex aValue)
{
    // The sign is written apart from the magnitude, so 1 - 2i becomes "1.000000 -2.000000i".
    return elementText(aValue.real()) + (aValue.imag() < 0.0 ? " -" : " +") + elementText(std::abs(aValue.imag())) +
           "i";
}

Mock_ParameterValue_Base::~Mock_ParameterValue_Base() = default;

template <class T> Mock_ParameterValue<T>::Mock_ParameterValue(T const& aValue) : fRows(1, std::vector<T>{aValue}) {}

// An empty column leaves no rows, which getValueCx answers with null and toString with "N/A".
template <class T> Mock_ParameterValue<T>::Mock_ParameterValue(std::vector<T> const& aColumn)
{
    for (T const& value : aColumn) fRows.push_back({value});
}

template <class T> Mock_ParameterValue<T>::Mock_ParameterValue(std::vector<std::vector<T>> const& aRows) : fRows(aRows)
{
    // Short rows are filled up with zeros. Starting at 1 turns two empty rows into a 2 by 1 matrix
    // of zeros.
    std::size_t width = 1;
    for (auto const& row : fRows) width = std::max(width, row.size());
    for (auto& row : fRows) row.resize(width);
    // Without rows, one empty row is added, so the array is 1 by 0 and not null.
    if (fRows.empty()) fRows.emplace_back();
}

template <class T> void Mock_ParameterValue<T>::setValue(unsigned long aRow, unsigned long aColumn, T aValue)
{
    // The matrix grows but never shrinks: setting row 2, column 1 of a 1 by 1 matrix makes it 3 by
    // 2, with zeros in the other new places.
    const std::size_t width = std::max(fRows.empty() ? 0 : fRows.front().size(), aColumn + 1);
    for (auto& row : fRows) row.resize(width);
    fRows.resize(std::max(fRows.size(), aRow + 1), std::vector<T>(width));
    fRows.at(aRow).at(aColumn) = aValue; // checked, because the largest index plus 1 wraps to a length of 0
}

template <class T> cxArrayPtr Mock_ParameterValue<T>::getValueCx() const
{
    if (fRows.empty()) return nullptr;

    cxArrayPtr array = ownCreated(matrix::detail::create_numeric(
        fRows.size(), fRows.front().size(), std::is_same_v<T, int> ? cxINT32_CLASS : cxDOUBLE_CLASS,
        std::is_same_v<T, Complex> ? cxCOMPLEX : cxREAL, 0, nullptr));
    std::size_t index = 0;
    for (auto const& row : fRows)
        for (T const& value : row) store(*array, index++, value);
    return array;
}

template <class T> std::string Mock_ParameterValue<T>::toString() const
{
    if (fRows.empty()) return "N/A";

    std::string text = "\n[\n";
    for (auto const& row : fRows) {
        if (&row != &fRows.front()) text += ";\n";
        // Compares addresses, because a later element may have the same value as the first.
        // Integers are converted and print as doubles, 3 as "3.000000".
        for (T const& value : row) text += (&value == &row.front() ? "" : ", ") + elementText(value);
    }
    return text + "\n]";
}

template class Mock_ParameterValue<double>;
template class Mock_ParameterValue<Complex>;
template class Mock_ParameterValue<int>;

} // namespace DatatypeRules
