#pragma once

#include <ktplatform/message.h>
#include <ktvarnex/export.h>

#include <string>
#include <utility>

/// What the classes of types and values throw when a call can't be answered; the names are the IDs in the
/// host's catalogue, letter for letter.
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

/// Anything else, in words: a text of our own, or that of the diagnostic which an operation returned.
struct KTVARNEX_API fxpGeneralMsg : resource_core::BaseMsgID {
    explicit fxpGeneralMsg(std::string aText) : BaseMsgID("TessarilFixedPoint:data", "fxpGeneralMsg", std::move(aText))
    {
    }
};

} // namespace TessarilFixedPoint::data
