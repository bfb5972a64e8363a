#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>
#include <ktvarnex/export.h>
#include <ktvarnex/type_basic/fxpDataTypeProp.h>
#include <ktvarnex/type_basic/modes.h>

/// How the target adds or subtracts two inputs: in which types, and how it finds out that a result saturates. The block
/// must have a client.
class KTVARNEX_API fxpSumDerivedInfo {
public:
    fxpSumDerivedInfo(fxpDataTypeProp const& aFirst, fxpDataTypeProp const& aSecond, fxpDataTypeProp const& aOutType,
                      fxpBlockProperties const* aBlock, bool aIsAdd, bool aSaturates, fxpModeRounding_tag aRounding);

    fxpDataTypeProp fxpDtpY0() const { return fOut; }
    /// Its bias is what the sum of the unbiased inputs still lacks.
    fxpDataTypeProp fxpDtpY0NetBias() const { return fOutNetBias; }
    fxpDataTypeProp fxpDtpForOp() const { return fOperation; }
    fxpDataTypeProp fxpDtpForOpContainer() const { return fContainer; }
    fxpDataTypeProp fxpDtpU0ZeroBias() const { return fFirst; }
    fxpDataTypeProp fxpDtpU1ZeroBias() const { return fSecond; }
    bool isAdd() const { return fIsAdd; }
    bool hasSaturate() const { return fSaturates; }
    bool isFxpDtpForOpMultiword() const { return fIsMultiword; }
    /// The sign of the wrapped result tells; otherwise a longer word holds the whole sum.
    bool satViaTestForIllogicalResult() const { return fTestsResult; }

private:
    void deriveFloating(VarnexClientInterface const& aClient);
    void deriveMultiword(VarnexClientInterface const& aClient);
    void deriveSingleWord(VarnexClientInterface const& aClient, fxpModeRounding aRounding);
    bool canBeSigned(VarnexClientInterface const& aClient, fxpModeRounding aRounding) const;

    fxpDataTypeProp fFirst, fSecond, fOut, fOutNetBias, fOperation, fContainer;
    bool fIsAdd, fSaturates, fIsMultiword = false, fTestsResult = false;
};
