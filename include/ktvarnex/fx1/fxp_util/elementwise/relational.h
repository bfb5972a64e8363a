#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpArrayProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <cstdint>

/// Relational operators on arrays and on single thin values. "Less" means that the first operand is below the second. A
/// pair with a NaN is unordered: "not equal" is true for it, and the other five relations are false. Checks, reports
/// and returned diagnostics work as fxpConvert.h describes.

enum fxpComparisonType : std::uint32_t {
    FXP_COMPARE_EQ = 0,
    FXP_COMPARE_NE = 1,
    FXP_COMPARE_LT = 2,
    FXP_COMPARE_LE = 3,
    FXP_COMPARE_GE = 4,
    FXP_COMPARE_GT = 5,
    FXP_COMPARE_SIGN = 6, ///< the order itself: -1 less, 0 equal, 1 greater, 2 unordered
};

/// Casts both inputs into `aCompareType`, compares them there, and writes the value of the output's type that is
/// nearest to 1 or 0. `FXP_COMPARE_SIGN` writes -1, 0 or 1, and 1 for an unordered pair. An input of one element serves
/// all output elements. Only equality and inequality take complex inputs; the output gets one value an element even
/// then. Nothing is logged.
KTVARNEX_API tssvDiagnosticImpl* fxpCompare(fxpBlockProperties* aBlock, fxpComparisonType aOperator, void* aOut,
                                            fxpArrayProp_tag const* aOutArray, fxpDataTypeProp const* aCompareType,
                                            void const* aFirst, fxpArrayProp_tag const* aFirstArray,
                                            void const* aSecond, fxpArrayProp_tag const* aSecondArray,
                                            fxpOperationChoices const* aChoices);

/// On entry `aResult` holds a three-way code as `FXP_COMPARE_SIGN` gives it. Replaces that code by the operator's
/// answer. An unknown operator is reported and leaves the code unchanged.
KTVARNEX_API tssvDiagnosticImpl* fxpGetCompResult(fxpComparisonType aOperator, fxpBlockProperties* aBlock,
                                                  int* aResult);

/// Compares in the first operand's type, into which the second one is cast. The result is 0 if the client stops the
/// cast.
KTVARNEX_API tssvDiagnosticImpl* fxpScCompare(fxpBlockProperties* aBlock, fxpComparisonType aOperator,
                                              void const* aFirst, fxpDataTypeProp const* aFirstType,
                                              void const* aSecond, fxpDataTypeProp const* aSecondType,
                                              fxpOperationChoices const* aChoices, int* aResult);

// These two round to nearest and saturate when the choices are null. The result is -10 if the client stops a cast.

/// Compares in a common type that keeps as much precision of both operands as possible. A fixed-point value and a
/// single are compared in single, so long integers that differ can be equal there.
KTVARNEX_API tssvDiagnosticImpl* fxpScCompare2(fxpBlockProperties* aBlock, fxpComparisonType aOperator,
                                               void const* aFirst, fxpDataTypeProp const* aFirstType,
                                               void const* aSecond, fxpDataTypeProp const* aSecondType, int* aResult,
                                               fxpOperationChoices const* aChoices);
/// Casts both operands into `aCompareType`.
KTVARNEX_API tssvDiagnosticImpl*
fxpScCompareBySpecifiedCompareType(fxpBlockProperties* aBlock, fxpComparisonType aOperator, void const* aFirst,
                                   fxpDataTypeProp const* aFirstType, void const* aSecond,
                                   fxpDataTypeProp const* aSecondType, fxpDataTypeProp const* aCompareType,
                                   int* aResult, fxpOperationChoices const* aChoices);
