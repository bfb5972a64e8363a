/*
 * Provides a client for tests that need a chosen target and division policy, and lets them see
 * afterwards what the code under test reported. Overflows are appended to a string in the order
 * they occur, and net scaling constants to a list.
 */
#pragma once

#include "ownNames.h"
#include "type_basic/typeText.h"

#include <ktvarnex/client/clients.h>

#include <string>
#include <utility>
#include <vector>

/// A client with a target of its own that records its events and constants.
struct TargetClient final : FxpIdleClient {
    explicit TargetClient(fxpProdHardware aHardware, int aMethod = 0)
        : FxpIdleClient(std::move(aHardware)), method(FxpUseDivisionForNetSlopeComputation(aMethod))
    {
    }
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override { return method; }
    void handleOverflowWrap() override { events += 'w'; }
    void handleSaturationToMin() override { events += '-'; }
    void handleSaturationToMax() override { events += '+'; }
    void reportNetScalingDiagnostic(unsigned long const*, fxpDataTypeProp const&, double aIdeal,
                                    bool aIsSlope) const override
    {
        // Keeps the ideal value and whether it is a slope; the stored words and their type are
        // ignored. The override is const, which is why the list is mutable.
        constants.emplace_back(aIdeal, aIsSlope);
    }
    // The copy starts with the records made so far and then keeps its own, so later events on it
    // do not show in the original.
    TargetClient* clone() const override { return new TargetClient(*this); }

    FxpUseDivisionForNetSlopeComputation method;
    std::string events;
    mutable std::vector<std::pair<double, bool>> constants;
};

/// Microprocessors whose widest integer has 64 or 32 bits; int has 32.
inline fxpProdHardware micro64(FxpHardwareRounding aRounding = HW_ROUND_ZERO)
{
    return {HW_MICROPROCESSOR, 8, 16, 32, 64, aRounding};
}
inline fxpProdHardware micro32() { return {HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO}; }
