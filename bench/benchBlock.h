#pragma once

#include <ktvarnex/client/fxpBlockProperties.h>

/// A block whose client counts wraps and saturations and lets every operation go on.
struct BenchBlock final : fxpBlockProperties {
    struct Client final : fxpClientProp {
        tssvDiagnosticImpl* getPendingErrorDiagnostic() const override { return nullptr; }
        Client* clone() const override { return new Client(*this); }
    };
    BenchBlock() { setFxpClientProp(new Client); }
};
