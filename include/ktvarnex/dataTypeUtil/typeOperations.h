#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <memory>
#include <utility>
#include <vector>

/// What several choices of types need: normal forms, and what the client and its hardware allow.

namespace VARNEX {

/// Brings the slope adjustment into [1, 2). One that isn't positive and finite becomes 1, and the client hears of it.
KTVARNEX_API void slopeNormalize(VarnexClientInterface& aClient, fxpDataTypeProp* aType);

/// Towards zero, unless the target's integer division rounds down. The null client has no target.
KTVARNEX_API fxpModeRounding resolveSimplestForDivision(VarnexClientInterface& aClient);

/// The rounding modes that give the same quotients as `aRounding` on the client's target, the cheapest one first. For
/// the null client, or unless all three types are fixed point, that is `aRounding` alone.
KTVARNEX_API std::unique_ptr<std::vector<fxpModeRounding>>
getEquivalentRoundingModesForDivision(VarnexClientInterface& aClient, fxpDataTypeProp const& aDividend,
                                      fxpDataTypeProp const& aDivisor, fxpDataTypeProp const& aQuotient,
                                      fxpModeRounding aRounding);

} // namespace VARNEX

KTVARNEX_API tssvDiagnosticImpl* fxpSlopeNormalize(fxpBlockProperties* aBlock, fxpDataTypeProp* aType);
/// A boolean with a scaling becomes an unsigned byte.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeSetScalingNorm(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                           double aSlopeAdjustment, int aFixedExponent, double aBias);
/// Whether the target needs several words for it.
KTVARNEX_API bool fxpIsDataTypeMultiWord(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
/// A fresh client without a target, for internal computations.
KTVARNEX_API void fxpSetBlockPropertiesDefault(fxpBlockProperties* aBlock);

KTVARNEX_API void fxpChangeBooleanToUfix1(fxpDataTypeProp* aType);
KTVARNEX_API void fxpChangeScaledDoubleToFixpt(fxpDataTypeProp* aType);

/// Whether the first type holds every value of the second: 1 yes, 0 no, -1 not decided by such a quick look.
KTVARNEX_API int fxpDataTypeCoversDataTypeSameSlope(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);

/// The widest integer of a microprocessor, otherwise 128.
KTVARNEX_API void getMaxHardwareWordLength(fxpProdHardware const* aHardware, int* aWordLength);
/// Appends the widths that a result may take: a microprocessor's integers from int on, repeated ones included.
KTVARNEX_API int collectHardwareIntegerWordLengths(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                                   std::vector<int>& aWordLengths);
