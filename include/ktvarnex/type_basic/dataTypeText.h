#pragma once

#include <ktplatform/boost.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

#include <boost/optional/optional.hpp>

#include <string>

/// One line that names a type, for dumps: "SignalType: fixpt(1, 24, 1, -12, 0)" and a newline. The numbers are
/// signedness, word length, slope adjustment, fixed exponent and bias.
KTVARNEX_API std::string getStringFromSignalType(ktboost::optional<fxpDataTypeProp> const& aType);

/// The mode as code names it: "fxpModeRounding::FXP_ROUND_NEAR".
KTVARNEX_API std::string getStringFromRoundMode(fxpModeRounding_tag aMode);
