#pragma once

#include <ktvarnex/UnifiedDatatypeRules/Signal.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>

#include <string>

/// Describes a rule's inputs as text, for the message of a failing test. `dataTypeText.h` names types and rounding
/// modes, and `Mock_TsBlock::toString` describes a whole block.

/// Returns `FixptRange::toString`, which ends with a newline. For an empty range it returns "Unset Range", without one.
KTVARNEX_API std::string getStringFromSignalRange(DatatypeRules::SignalRange const& aRange);

/// Returns a heading, then a line each for the kind of device, its word lengths (not for an ASIC) and the rounding of
/// its division.
KTVARNEX_API std::string getStringFromProdHardware(fxpProdHardware const& aHardware);
