#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

/// Describes how the target computes one addition or subtraction Y0 = U0 +/- U1: in which types, and how it detects
/// that the result must saturate. If the block has no client with hardware, the host is the target. With a floating
/// type among the three, only the operation type and its container are derived, and all biases stay as given.
class KTVARNEX_API fxpSumDerivedInfo {
public:
    fxpSumDerivedInfo(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond, fxpDataTypeProp const& aOutType,
                      fxpBlockProperties const* aBlock, bool aIsAdd, bool aSaturates, fxpModeRounding_tag aRounding);

    fxpDataTypeProp fxpDtpY0() const { return fOut; }
    /// The output type with the net bias: its own bias minus the sum, or the difference, of the inputs' biases.
    fxpDataTypeProp fxpDtpY0NetBias() const { return fOutNetBias; }
    /// The type of the operation: the output's slope without a bias, widened to a target's integer if it fits one.
    fxpDataTypeProp fxpDtpForOp() const { return fOperation; }
    /// The unscaled integer type, or the floating type, that holds the operation's values.
    fxpDataTypeProp fxpDtpForOpContainer() const { return fContainer; }
    fxpDataTypeProp fxpDtpU0ZeroBias() const { return fFirst; }
    fxpDataTypeProp fxpDtpU1ZeroBias() const { return fSecond; }
    bool isAdd() const { return fIsAdd; }
    bool hasSaturate() const { return fSaturates; }
    bool isFxpDtpForOpMultiword() const { return fIsMultiword; }
    /// True if a saturating operation detects overflow by testing the wrapped result, for example for a wrong sign.
    /// False if the container has a spare bit for the exact result, or if the operation wraps.
    bool satViaTestForIllogicalResult() const { return fTestsResult; }

private:
    void deriveFloating(VarnexClientInterface const& aClient);
    void deriveMultiword(VarnexClientInterface const& aClient);
    void deriveSingleWord(VarnexClientInterface const& aClient, fxpModeRounding aRounding);
    bool canBeSigned(VarnexClientInterface const& aClient, fxpModeRounding aRounding) const;

    fxpDataTypeProp fFirst, fSecond, fOut, fOutNetBias, fOperation, fContainer;
    bool fIsAdd, fSaturates, fIsMultiword = false, fTestsResult = false;
};
