#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

#include <complex>
#include <string>
#include <vector>

/// The record of one violated design bound: which value violated it, where, by how much, and a sentence for the user.
/// The texts of value and bound are expressions that recreate them in the host language, such as "int16(-5)".
class KTVARNEX_API DesignMinMaxDiagnostic {
public:
    /// Copies the arguments into the fields of the same names and builds `fMessage`.
    DesignMinMaxDiagnostic(std::complex<double> const& aValue, fxpDataTypeProp const& aValueType,
                           std::string const& aValueText, double aBound, fxpDataTypeProp const& aBoundType,
                           std::string const& aBoundText, bool aIsMin, bool aIsImaginary, bool aIsComplex,
                           double aAbsoluteError, double aErrorInEps, std::vector<unsigned long> const& aCoordinates);

    /// Formats subscripts as "(3,1)". An empty list gives "()".
    static std::string getCoordinateIdxAsString(std::vector<unsigned long> const& aCoordinates);

    std::complex<double> fValue; ///< the violating element, with both of its parts
    fxpDataTypeProp fValueType;
    std::string fValueText; ///< the text of the real or imaginary part that violates the bound
    double fBound;          ///< the bound as the caller gave it
    fxpDataTypeProp fBoundType;
    std::string fBoundText; ///< the text of the bound; without tolerances, after its cast into the data's type
    bool fIsMin;
    bool fIsImaginary; ///< true if the imaginary part violates the bound
    bool fIsComplex;
    double fAbsoluteError; ///< the distance between that part and the bound as it was given
    double fErrorInEps;    ///< that distance in least significant bits (floating point: spacings at the value)
    std::vector<unsigned long> fCoordinates; ///< the subscripts of the element, counted from 1
    std::string fMessage;                    ///< one sentence between two newlines
};
