#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpScalarOversized.h>

#include <string>

/// Values as text, for messages and generated code. The functions that write a stored integer take only fixed-point and
/// boolean values. Pass them an empty string. When the block's client holds an error they leave the text unfinished.
/// The block may be null, and the diagnostic that they return is always null.

/// Writes the stored integer in decimal.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertFat2DecTxt(fxpBlockProperties* aBlock, fxpDataTypeProp const& aType,
                                                      fxpScalarOversized const& aValue, std::string& aText);
/// Writes the stored integer in upper-case hexadecimal, one digit for every four bits of the word. The sign is extended
/// through the first digit.
KTVARNEX_API void fhpConvertFat2HexTxt(fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                       std::string& aText);
/// Writes the stored integer as a C literal for the target, such as "((INT8_T)(-5))". A word longer than the target's
/// largest integer becomes an initializer, least significant word first: "{ { 0x5UL, 0UL } }". Without hardware, or for
/// an ASIC, it writes the plain decimal text.
KTVARNEX_API tssvDiagnosticImpl* fhpConvertFat2Text(fxpBlockProperties* aBlock, fxpProdHardware const* aHardware,
                                                    fxpDataTypeProp const& aType, fxpScalarOversized const& aValue,
                                                    std::string& aText);
/// Reads such an initializer, whose words have `aWordBits` bits, and returns the number of 32-bit chunks up to the
/// highest non-zero one. The value is not masked to a word length: a negative one keeps the sign bits of its top word.
/// Throws `std::length_error` for a word that is too long, and `std::out_of_range` when the value exceeds 128 bits or
/// the words end inside its top chunk.
KTVARNEX_API int fhpConvertMultiWordHexStr2Fat(std::string const* aText, unsigned int aWordBits,
                                               fxpScalarOversized* aValue);

/// Writes a real-world value with as many decimal places as the type's slope has, if that is short and close enough;
/// otherwise in the shortest form that reads back exactly.
KTVARNEX_API std::u16string fhpBuildDecStringFromValue(double aValue, fxpDataTypeProp const& aType);
/// The same for a limit of the type's range. An integer below 2^63 is always written in full.
KTVARNEX_API std::u16string fhpGetDTLimitString(double aValue, fxpDataTypeProp const& aType);

/// Prints the storage of a value and its real-world value to the standard output, for debugging.
KTVARNEX_API void fhpPrintFat(fxpScalarOversized const* aValue, fxpDataTypeProp const* aType);
/// Returns the condition. If it is false, prints the client's class and the two values first. Any pointer may be null.
KTVARNEX_API bool fxpAssertion(bool aCondition, fxpInterfaceHolder const* aHolder, fxpScalarOversized const* aFirst,
                               fxpDataTypeProp const* aFirstType, fxpScalarOversized const* aSecond,
                               fxpDataTypeProp const* aSecondType);
