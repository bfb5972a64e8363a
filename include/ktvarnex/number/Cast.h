#pragma once

#include <ktvarnex/export.h>
#include <ktvarnex/number/Number.h>

namespace VARNEX {

/// A function object that casts all elements of a `Number` into a target type, under a rounding and an overflow mode:
///
///     const Number narrow = Cast(type, client, FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE)(wide);
///
/// Between different slopes the result can be inexact; scalarConversions.h tells why.
class KTVARNEX_API Cast {
public:
    Cast(fxpDataTypeProp const& aType, VarnexClientInterface& aClient, fxpModeRounding const& aRounding,
         fxpModeOverflow const& aOverflow)
        : fDataType(aType), fRoundMode(aRounding), fOverflowMode(aOverflow), fClient(&aClient)
    {
    }

    fxpDataTypeProp const& getDataType() const { return fDataType; }
    bool isSigned() const { return ktvarnex::isSigned(fDataType); }
    void setIsSigned(bool aIsSigned) { fDataType.isSigned = aIsSigned; }
    int getWordLength() const { return fDataType.wordLength; }
    void setWordLength(int aWordLength) { fDataType.wordLength = aWordLength; }
    int getFractionLength() const { return -fDataType.fixedExponent; }
    void setFractionLength(int aLength) { fDataType.fixedExponent = -aLength; }
    fxpModeRounding getRoundMode() const { return fRoundMode; }
    void setRoundMode(fxpModeRounding aRounding) { fRoundMode = aRounding; }
    fxpModeOverflow getOverflowMode() const { return fOverflowMode; }
    void setOverflowMode(fxpModeOverflow aOverflow) { fOverflowMode = aOverflow; }
    VarnexClientInterface& getVarnexClientInterface() const { return *fClient; }

    /// The result has the operand's shape, complexity and client: events go to that client, not to the cast's. Throws
    /// as the casting constructor of `Number` does.
    Number operator()(Number const& aNumber) const { return {aNumber, fDataType, fRoundMode, fOverflowMode}; }

private:
    fxpDataTypeProp fDataType;
    fxpModeRounding fRoundMode;
    fxpModeOverflow fOverflowMode;
    VarnexClientInterface* fClient;
};

} // namespace VARNEX
