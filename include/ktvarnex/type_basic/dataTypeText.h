#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/optional/optional.hpp>

#include <string>

/// Data types and rounding modes as text, for debug output.

/// Returns a line such as "SignalType: fixpt(1, 24, 1, -12, 0)", with its newline. The numbers are signedness, word
/// length, slope adjustment, fixed exponent and bias. An empty optional reads "DYNAMICALLY_TYPED".
KTVARNEX_API std::string getStringFromSignalType(ktboost::optional<fxpDataTypeProp> const& aType);

/// Returns the name of the enumerator, such as "fxpModeRounding::FXP_ROUND_NEAR". An unknown mode also gives that name.
KTVARNEX_API std::string getStringFromRoundMode(fxpModeRounding_tag aMode);
