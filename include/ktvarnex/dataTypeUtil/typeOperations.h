#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/dataType.h>
#include <ktvarnex/type_basic/modes.h>

#include <memory>
#include <utility>
#include <vector>

/// Small operations that the type rules share: normalizing a type, and asking what a client's target supports. Where a
/// block or its client has no hardware, that of the host is used.

namespace VARNEX {

/// Brings the slope adjustment into [1, 2) and adjusts the exponent. One that isn't positive and finite becomes 1 and
/// is reported to the client as an error. A diagnostic that the client leaves is discarded: to stop the caller, the
/// client throws or sets its hold-error flag.
KTVARNEX_API void slopeNormalize(VarnexClientInterface& aClient, fxpDataTypeProp* aType);

/// The rounding that "simplest" means in a division: floor if the target's integer division rounds down, otherwise
/// towards zero. Passing the null client ends the process.
KTVARNEX_API fxpModeRounding resolveSimplestForDivision(VarnexClientInterface& aClient);

/// The rounding modes that give the same quotients as `aRounding` on the client's target, the cheapest one first. For
/// the null client, or unless all three types are fixed point, that is `aRounding` alone. The slopes aren't read: if
/// the net slope is no power of two, quotients under these modes can differ by one unit.
KTVARNEX_API std::unique_ptr<std::vector<fxpModeRounding>>
getEquivalentRoundingModesForDivision(VarnexClientInterface& aClient, fxpDataTypeProp const& aDividend,
                                      fxpDataTypeProp const& aDivisor, fxpDataTypeProp const& aQuotient,
                                      fxpModeRounding aRounding);

} // namespace VARNEX

/// `VARNEX::slopeNormalize` for a block, which may be null. An exception is reported to the client, and what the client
/// leaves of it is returned.
KTVARNEX_API tssvDiagnosticImpl* fxpSlopeNormalize(fxpBlockProperties* aBlock, fxpDataTypeProp* aType);
/// Sets a type's scaling and normalizes it. A boolean that gets a nontrivial scaling becomes an unsigned byte.
KTVARNEX_API tssvDiagnosticImpl* fxpDataTypeSetScalingNorm(fxpBlockProperties* aBlock, fxpDataTypeProp* aType,
                                                           double aSlopeAdjustment, int aFixedExponent, double aBias);
/// Whether the type is fixed point and longer than the target's largest integer.
KTVARNEX_API bool fxpIsDataTypeMultiWord(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType);
/// Gives the block a new client for internal computations, whose target is an ASIC.
KTVARNEX_API void fxpSetBlockPropertiesDefault(fxpBlockProperties* aBlock);

// Both leave every other kind of type unchanged.
KTVARNEX_API void fxpChangeBooleanToUfix1(fxpDataTypeProp* aType);
KTVARNEX_API void fxpChangeScaledDoubleToFixpt(fxpDataTypeProp* aType);

/// A quick test whether the first type holds every value of the second: 1 yes, 0 no, -1 undecided because the biases
/// differ. Different slope adjustments always give 0.
KTVARNEX_API int fxpDataTypeCoversDataTypeSameSlope(fxpDataTypeProp const* aFirst, fxpDataTypeProp const* aSecond);

/// Writes the length of a microprocessor's largest integer, and 128 for any other or a null hardware.
KTVARNEX_API void getMaxHardwareWordLength(fxpProdHardware const* aHardware, int* aWordLength);
/// Appends the word lengths that a result may take: a microprocessor's integers from int on, duplicates included. For
/// an ASIC it appends the type's own length, or 16 and 32 if the type is null or has none. Always returns 0.
KTVARNEX_API int collectHardwareIntegerWordLengths(fxpBlockProperties* aBlock, fxpDataTypeProp const* aType,
                                                   std::vector<int>& aWordLengths);
