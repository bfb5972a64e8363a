#pragma once

#include <ktplatform/dataManager.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <string>

/// The record that describes a block's client to the environment's instrumentation data manager.

namespace IRInstrumentation {

/// `fxpLogStruct_Init` registers one with the names only; `fxpInstrumentLogSaveNamed` replaces it with a complete one.
struct KTVARNEX_API BlockClientProperties final : InstrumentationClientProperties {
    /// Returns a host struct with one field for each name below; the three counts form the nested struct
    /// "OverflowLogs". Throws `foundation::core::except::bad_alloc` if the host cannot create it.
    ktvarnex::cxArrayPtr packageData() const override;
    /// Returns the nested struct alone, and throws likewise.
    ktvarnex::cxArrayPtr packageOverflowLogs() const;
    bool isValid() const override { return !path.empty(); }

    std::u16string blockIdentifier;
    std::u16string path;
    std::u16string modelReferencePath;
    std::string dataTypeName;
    std::u16string elementName;
    std::uint32_t overflows = 0;
    std::uint32_t saturations = 0;
    std::uint32_t divisionsByZero = 0;
};

} // namespace IRInstrumentation
