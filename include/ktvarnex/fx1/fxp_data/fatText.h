#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <string>

/// Values as text, for messages and for generated code: every character counts. Only fixed-point and boolean values
/// have a stored integer to write. A block whose client holds an error stops the writing.

/// The stored integer with decimal digits.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertFat2DecTxt(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                                      fxpScalarOversized const& aValue, std::string& aText);
/// With as many hexadecimal digits as the word needs.
KTVARNEX_API void fhpConvertFat2HexTxt(fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                       std::string& aText);
/// A C literal for the target: "((INT8_T)(-5))", or words in braces where no integer is long enough.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertFat2Text(fxpBlockProperties* aBlock, fxpProdHardware const* aHardware,
                                                    fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                                    std::string& aText);
/// Reads the words in braces, each of so many bits, and gives the number of 32-bit chunks that they fill.
KTVARNEX_API int fhpConvertMultiWordHexStr2Fat(std::string const* aText, unsigned int aWordBits,
                                               fxpScalarOversized* aValue);

/// A real-world value with no more digits than the type resolves.
KTVARNEX_API std::u16string fhpBuildDecStringFromValue(double aValue, fxpDataTypeProp const& aType);
/// The same for a limit of the type.
KTVARNEX_API std::u16string fhpGetDTLimitString(double aValue, fxpDataTypeProp const& aType);

/// Prints a value as it is stored, and what it means.
KTVARNEX_API void fhpPrintFat(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);
/// Gives the condition back. If it doesn't hold, prints the values involved; all pointers may be null.
KTVARNEX_API bool fxpAssertion(bool aCondition, fxpInterfaceHolder const* aHolder, fxpScalarOversized const* aFirst,
                               fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                               fxpDataTypeProp const* aSecondType);
