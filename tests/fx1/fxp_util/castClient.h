#pragma once

#include "client/blockClient.h"
#include "client/testClient.h"

/// A client whose hardware, type table and reaction to a saturation the test sets.
struct CastClient final : TestClient {
    CastClient() = default;
    CastClient(CastClient const& aOther) : TestClient(aOther), method(aOther.method), access(aOther.access) {}
    FxpUseDivisionForNetSlopeComputation getNetSlopeCorrectionMethod() const override { return method; }
    _tsDataTypeAccess_tag* getDataTypeAccess() const override { return const_cast<_tsDataTypeAccess_tag*>(&access); }
    void handleSaturationToMin() override
    {
        if (holdsAfterSaturation) setHoldErrorFlag();
    }
    CastClient* clone() const override { return new CastClient(*this); }

    FxpUseDivisionForNetSlopeComputation method = {};
    _tsDataTypeAccess_tag access{nullptr};
    bool holdsAfterSaturation = false;
};

struct CastBlock final : fxpBlockProperties {
    explicit CastBlock(fxpProdHardware const& aHardware = {HW_MICROPROCESSOR, 8, 16, 32, 32, HW_ROUND_ZERO})
    {
        client->setProductionHardware(aHardware);
        client->access.fTable = &table;
        setFxpClientProp(client);
    }
    /// Returns the numbers of wraps and of saturations since the last call.
    std::pair<unsigned, unsigned> heard()
    {
        fxpLogStruct_tag& log = *client->getFxpLogs();
        const std::pair<unsigned, unsigned> counts = {log.overflows, log.saturations};
        log.overflows = log.saturations = 0;
        return counts;
    }

    ConstantLevels table;
    CastClient* const client = new CastClient; ///< the context owns it
};
