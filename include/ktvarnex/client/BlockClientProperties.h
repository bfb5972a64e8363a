#pragma once

#include <ktplatform/dataManager.h>
#include <ktvarnex/export.h>

#include <cstdint>
#include <string>

namespace IRInstrumentation {

/// What the data manager is told of a block's client.
struct KTVARNEX_API BlockClientProperties final : InstrumentationClientProperties {
    /// A struct of the host, one field a member; the counts are a struct of their own, "OverflowLogs".
    ktvarnex::cxArrayPtr packageData() const override;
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
