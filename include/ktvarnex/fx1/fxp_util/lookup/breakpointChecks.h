#pragma once

#include <ktplatform/typeTable.h>
#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>

/// Checks of the order and the spacing of a contiguous vector of breakpoints. Each element is first cast into the
/// compare type, to nearest and with saturation. When the client stops such a cast, the function returns at once, and
/// answers that it has not yet written keep their old values.
///
/// Fewer than two breakpoints are increasing and evenly spaced, and their spacing is no power of two.

/// Writes the position, counted from 1, of the first element that is not greater than the one before it. It writes
/// nothing for a strictly increasing vector. A NaN never counts as such an element.
KTVARNEX_API tssvDiagnosticImpl* fxpBreakPointsCheckMono(fxpBlockProperties* aBlock,
                                                         fxpDataTypeProp const* aCompareType, void const* aData,
                                                         unsigned int aCount, fxpDataTypeProp const* aType,
                                                         int& aFirstOffending);

/// The same with the ids of a type table and without a client. A strictly increasing vector gives -1.
KTVARNEX_API tssvDiagnosticImpl*
UnifiedBreakPointsCheckStrictMonoHelper(TSTypeSys::DataTypeTable const* aTable, int const& aTypeId, void const* aData,
                                        unsigned long aCount, int const& aCompareTypeId, int& aFirstOffending);

/// Tells whether all differences between neighbours are exactly equal, also in floating types.
KTVARNEX_API tssvDiagnosticImpl* fxpBreakPointsCheckEvenSpace(fxpBlockProperties* aBlock,
                                                              fxpDataTypeProp const* aCompareType, void const* aData,
                                                              unsigned int aCount, bool* aIsEven,
                                                              fxpDataTypeProp const* aType);

/// Also tells whether an even spacing is 2^exponent: in least significant bits for a fixed-point compare type, and as a
/// real-world value for a floating one, where a negative exponent is written in two's complement.
///
/// If the spacing is no power of two, a floating type gives its truncated binary logarithm as the exponent, and a
/// fixed-point type leaves the exponent unchanged. An even spacing in half precision leaves both answers as they were.
KTVARNEX_API tssvDiagnosticImpl* fxpCheckPower2Evenspacing(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                                           fxpDataTypeProp const* aCompareType, void const* aData,
                                                           unsigned long aCount, bool* aIsEven, bool* aIsPowerOfTwo,
                                                           unsigned int* aExponent);
