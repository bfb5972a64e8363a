/*
 * Keeps the record of one output value beyond a design bound and composes its message once, at
 * construction, from the texts passed in, so the stored numbers, types and errors never enter the
 * wording.
 */
#include <ktvarnex/mpr/designRange/DesignMinMaxDiagnostic.h>

DesignMinMaxDiagnostic::DesignMinMaxDiagnostic(std::complex<double> const& aValue, fxpDataTypeProp const& aValueType,
                                               std::string const& aValueText, double aBound,
                                               fxpDataTypeProp const& aBoundType, std::string const& aBoundText,
                                               bool aIsMin, bool aIsImaginary, bool aIsComplex, double aAbsoluteError,
                                               double aErrorInEps, std::vector<unsigned long> const& aCoordinates)
    : fValue(aValue), fValueType(aValueType), fValueText(aValueText), fBound(aBound), fBoundType(aBoundType),
      fBoundText(aBoundText), fIsMin(aIsMin), fIsImaginary(aIsImaginary), fIsComplex(aIsComplex),
      fAbsoluteError(aAbsoluteError), fErrorInEps(aErrorInEps), fCoordinates(aCoordinates)
{
    // The flags alone choose the wording. Nothing here compares the value with the bound, so the
    // caller must pass flags that match them.
    fMessage = aIsImaginary ? "\nThe imaginary" : "\nThe real";
    fMessage += " part of the output value, which is " + aValueText + ", is ";
    fMessage += aIsMin ? "less than the quantized design min " : "greater than the quantized design max ";
    fMessage += aBoundText + ". This occurs for element " + getCoordinateIdxAsString(aCoordinates) + ".\n";
}

std::string DesignMinMaxDiagnostic::getCoordinateIdxAsString(std::vector<unsigned long> const& aCoordinates)
{
    std::string list;
    // The comma precedes each coordinate but the first: {3, 1} gives (3,1), and an empty vector
    // gives ().
    for (const unsigned long coordinate : aCoordinates) list += (list.empty() ? "" : ",") + std::to_string(coordinate);
    return "(" + list + ")";
}
