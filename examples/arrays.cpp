// Arrays in the caller's own buffers, and a client that decides what a saturation means.

#include "describe.h"

#include <ktvarnex/ktvarnex.h>

#include <cstdio>
#include <memory>

/// Stands for a block of a model: it has a name, and it treats saturations as warnings or as errors. It counts every
/// saturation, but only the first becomes a message, until `resetDiagnostics` is called: a second call with this block
/// would succeed.
class Block : public fxpClientProp {
public:
    explicit Block(BDErrorValue aSaturation) : fSaturation(aSaturation) {}

    Block* clone() const override { return new Block(*this); }
    tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
    std::u16string getUStrIdentifier() const override { return u"model/Sensor"; }
    int getDiagnosticSetting_Saturation() const override { return int(fSaturation); }

    /// A diagnostic that the client consumes lets the operation go on. One that it leaves stops the operation.
    void handleDiagnostic(tssvDiagnosticImpl*& aDiagnostic, BDErrorValue const& aLevel) override
    {
        if (aLevel == BDErrorValue::Error) return;
        std::printf("warning: %s\n", aDiagnostic->fText.c_str());
        tssvDiscardDiagnostic(aDiagnostic);
    }

private:
    BDErrorValue fSaturation;
};

int main()
{
    const fxpDataTypeProp type = ktvarnex::makeFixedPoint(true, 12, -8); // -8 to 7.996, kept in 16 bits
    const double volts[] = {1.5, -0.25, 9.0, 2.0};
    const fxpArrayProp_tag in = describe(ktvarnex::kDoubleType, 4), out = describe(type, 4);
    const fxpOperationChoices choices = {FXP_ROUND_NEAR, FXP_OVERFLOW_SATURATE, 2}; // the 2 has no effect

    for (const BDErrorValue level : {BDErrorValue::Warning, BDErrorValue::Error}) {
        fxpBlockProperties block;
        block.setFxpClientProp(new Block(level)); // takes it over

        std::int16_t stored[4] = {};
        const std::unique_ptr<tssvDiagnosticImpl> error(fxpConvert(&block, stored, &out, volts, &in, &choices));
        if (error) std::printf("stopped: %s\n", error->fText.c_str());
        std::printf("stored integers: %d %d %d %d\n", stored[0], stored[1], stored[2], stored[3]);
    }
}
