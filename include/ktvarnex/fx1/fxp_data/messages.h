#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/export.h>

#include <string>
#include <utility>

/// The messages that `FXP::DataType`, `FXP::DataValue` and `FXP::DataTypeRule` throw. Catch them as
/// `foundation::core::except::IMsgIDException` or `std::exception`. The class names are the IDs in the host's message
/// catalogue, including their misspellings.
namespace TessarilFixedPoint::data {

#define KTVARNEX_MESSAGE(name)                                                                                         \
    struct KTVARNEX_API name : resource_core::BaseMsgID {                                                              \
        name() : BaseMsgID("TessarilFixedPoint:data", #name) {}                                                        \
    }

KTVARNEX_MESSAGE(fxpDefaultMsg);
KTVARNEX_MESSAGE(NoMathModeProvided);
KTVARNEX_MESSAGE(UnrecognizedFxpEncoding);
KTVARNEX_MESSAGE(NotFixpt);
KTVARNEX_MESSAGE(DTBiasNotZero);
KTVARNEX_MESSAGE(DTNotPower2);
KTVARNEX_MESSAGE(DTNotNominallyScaled);
KTVARNEX_MESSAGE(ShouldNotHere);
KTVARNEX_MESSAGE(NotFixptOrNotBiasZero);
KTVARNEX_MESSAGE(UnexpectdDT);
KTVARNEX_MESSAGE(NotSupportBoolean);
KTVARNEX_MESSAGE(IntermediateDTExceedLimitation);
KTVARNEX_MESSAGE(WordLengthTooLarge);
KTVARNEX_MESSAGE(WordLengthNegative);
KTVARNEX_MESSAGE(WordLengthNotRepresentable);
KTVARNEX_MESSAGE(NotfiniteBias);
KTVARNEX_MESSAGE(NotfiniteSlopeAdjustFactor);
KTVARNEX_MESSAGE(NegativeZeroSlopeAdjustFactor);
KTVARNEX_MESSAGE(DTFromNotRight);
KTVARNEX_MESSAGE(RescalingIncompatibleType);
KTVARNEX_MESSAGE(NeedProperInput);
KTVARNEX_MESSAGE(InvalidTypeLimit);
KTVARNEX_MESSAGE(InvalidTypeforBestPrecision);
KTVARNEX_MESSAGE(InvalidNumber);

#undef KTVARNEX_MESSAGE

/// A message with a free text: the library's own, or that of a diagnostic which an operation returned.
struct KTVARNEX_API fxpGeneralMsg : resource_core::BaseMsgID {
    explicit fxpGeneralMsg(std::string aText) : BaseMsgID("TessarilFixedPoint:data", "fxpGeneralMsg", std::move(aText))
    {
    }
};

} // namespace TessarilFixedPoint::data
