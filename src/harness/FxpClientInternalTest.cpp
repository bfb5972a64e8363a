/*
 * Constructs the test client, with a default microprocessor description or with hardware from the
 * caller.
 */
#include <ktvarnex/harness/FxpClientInternalTest.h>

#include <utility>

FxpClientInternalTest::FxpClientInternalTest()
    : FxpClientInternalTest(std::make_shared<fxpProdHardware>(HW_MICROPROCESSOR, 8, 16, 32, 64, HW_ROUND_ZERO))
{
}

FxpClientInternalTest::FxpClientInternalTest(std::shared_ptr<fxpProdHardware> aHardware)
    : fHardware(std::move(aHardware))
{
    FxpClientInternalTest::initMaxSupportedWordLength();
}

// Atomic counters have no copy constructor, so each is loaded separately. The copy shares the
// hardware object with its source.
FxpClientInternalTest::FxpClientInternalTest(FxpClientInternalTest const& aOther)
    : VarnexClientInterface(aOther), fWraps(aOther.fWraps.load()), fSaturationsToMin(aOther.fSaturationsToMin.load()),
      fSaturationsToMax(aOther.fSaturationsToMax.load()), fDivisionsByZero(aOther.fDivisionsByZero.load()),
      fHardware(aOther.fHardware)
{
}
