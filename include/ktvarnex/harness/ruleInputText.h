#pragma once

#include <ktvarnex/UnifiedDatatypeRules/Signal.h>
#include <ktvarnex/client/fxpProdHardware.h>
#include <ktvarnex/export.h>

#include <string>

/// What a rule was given, as text for the message of a failing test. `dataTypeText.h` names types and rounding modes,
/// and `Mock_TsBlock::toString` describes a whole block.

/// `FixptRange::toString`, which ends with a newline, or "Unset Range", which doesn't.
KTVARNEX_API std::string getStringFromSignalRange(DatatypeRules::SignalRange const& aRange);

/// A heading, then a line each for the kind of device, its word lengths (not for an ASIC) and how its division rounds.
KTVARNEX_API std::string getStringFromProdHardware(fxpProdHardware const& aHardware);
