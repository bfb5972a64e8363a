#pragma once

#include "client/fxpBlockProperties.h"
#include "export.h"
#include "type_basic/dataType.h"
#include "type_basic/modes.h"

#include <utility>
#include <vector>

/// What several choices of types need: normal forms, and what the client and its hardware allow.

/// Runs what may throw; a message that comes out is reported to the client as an error, and what the client leaves of
/// it is returned.
template <class Run> tssvDiagnosticImpl* reportExceptions(VarnexClientInterface& aClient, Run&& aRun)
{
    tssvDiagnosticImpl* diagnostic = nullptr;
    try {
        std::forward<Run>(aRun)();
    } catch (foundation::core::except::IException const& exception) {
        diagnostic = tssvCreateDiagnosticFromIException(exception, true);
    }
    return VARNEX::ReportDiagnosticError(&aClient, diagnostic);
}

/// The block's client, or the null client where there is none.
VarnexClientInterface& clientOrNull(fxpInterfaceHolder const* aBlock);

/// The client's hardware, or the host's for a client without any.
fxpProdHardware const& hardwareOf(VarnexClientInterface const& aClient);

namespace VARNEX {

/// Brings the slope adjustment into [1, 2). One that isn't positive and finite becomes 1, and the client hears of it.
KTVARNEX_API void slopeNormalize(VarnexClientInterface& aClient, fxpDataTypeProp* aType);

/// Towards zero, unless the target's integer division rounds down. The null client has no target.
KTVARNEX_API fxpModeRounding resolveSimplestForDivision(VarnexClientInterface& aClient);

} // namespace VARNEX

KTVARNEX_API tssvDiagnosticImpl* fxpSlopeNormalize(fxpBlockProperties* aBlock, fxpDataTypeProp* aType);
/// A boolean with a scaling becomes an unsigned byte.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeSetScalingNorm(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                           double aSlopeAdjustment, int aFixedExponent, double aBias);
/// Whether the target needs several words for it.
KTVARNEX_API bool fxpIsDataTypeMultiWord(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
/// A fresh client without a target, for internal computations.
KTVARNEX_API void fxpSetBlockPropertiesDefault(fxpBlockProperties* aBlock);

/// The unsigned byte that stands in for a boolean where it takes part in arithmetic.
inline constexpr fxpDataTypeProp kUint8Type = makeFixedPoint(false, 8);

KTVARNEX_API void fxpChangeBooleanToUfix1(fxpDataTypeProp* aType);
KTVARNEX_API void fxpChangeScaledDoubleToFixpt(fxpDataTypeProp* aType);
/// The type of the stored integers alone: no scaling, and a byte for a boolean.
fxpDataTypeProp toStoredIntegerType(fxpDataTypeProp aType);

/// Whether the first type holds every value of the second: 1 yes, 0 no, -1 not decided by such a quick look.
KTVARNEX_API int fxpDataTypeCoversDataTypeSameSlope(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);

bool isStrictSingleMathOn();
/// The client's answer, or the process-wide one without a client.
bool clientSupportsStrictHalf(VarnexClientInterface const* aClient);

/// The widest integer of a microprocessor, otherwise 128.
KTVARNEX_API void getMaxHardwareWordLength(fxpProdHardware const* aHardware, int* aWordLength);
/// Appends the widths that a result may take: a microprocessor's integers from int on, repeated ones included.
KTVARNEX_API int collectHardwareIntegerWordLengths(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                                   std::vector<int>& aWordLengths);
