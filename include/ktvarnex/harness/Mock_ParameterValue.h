#pragma once

#include <ktplatform/hostArray.h>
#include <ktvarnex/export.h>

#include <complex>
#include <string>
#include <vector>

/// The parameter of a mock gain block: a small matrix that can be converted to an array of the host language.
namespace DatatypeRules {

class KTVARNEX_API Mock_ParameterValue_Base {
public:
    virtual ~Mock_ParameterValue_Base();
    /// Returns a new array, or null for an empty value. Its elements are stored row by row, although host arrays are
    /// column-major: the value rules ignore the order. Throws `bad_alloc` when the host cannot create it.
    virtual ktvarnex::cxArrayPtr getValueCx() const = 0;
    /// Returns "N/A" for an empty value. Otherwise it returns a newline, then "[", each row and "]" on lines of their
    /// own.
    virtual std::string toString() const = 0;
};

/// `T` is `double`, `std::complex<double>` or `int`.
template <class T> class KTVARNEX_API Mock_ParameterValue : public Mock_ParameterValue_Base {
public:
    /// The empty value, which has no rows.
    Mock_ParameterValue() = default;
    explicit Mock_ParameterValue(T const& aValue);
    /// Makes a column. An empty vector makes the empty value.
    explicit Mock_ParameterValue(std::vector<T> const& aColumn);
    /// Pads the rows with zeros to the widest one, and to at least one element. No rows make a matrix of 1 by 0.
    explicit Mock_ParameterValue(std::vector<std::vector<T>> const& aRows);

    /// A position outside the matrix makes it grow; the other new elements are 0.
    void setValue(unsigned long aRow, unsigned long aColumn, T aValue);

    ktvarnex::cxArrayPtr getValueCx() const override;
    std::string toString() const override;

private:
    std::vector<std::vector<T>> fRows; ///< all of the same length
};

extern template class Mock_ParameterValue<double>;
extern template class Mock_ParameterValue<std::complex<double>>;
extern template class Mock_ParameterValue<int>;

} // namespace DatatypeRules
