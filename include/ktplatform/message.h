#pragma once

#include <ktplatform/export.h>

#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace resource_core {

/// What is to be told, without its wording: component and ID name an entry of the host's catalogue, which
/// the arguments fill in. A class of its own for a message derives from this and adds nothing.
///
///     BaseMsgID("TessarilFixedPoint:util", "Overflowoccurred", u"model/Gain")
struct KTPLATFORM_API BaseMsgID {
    using Argument = std::variant<std::int64_t, std::string, std::u16string>;

    template <class... Arguments>
    BaseMsgID(std::string aComponent, std::string aId, Arguments... aArguments)
        : fComponent(std::move(aComponent)), fId(std::move(aId))
    {
        fArguments.reserve(sizeof...(aArguments));
        (fArguments.emplace_back(std::move(aArguments)), ...);
    }
    bool operator==(const BaseMsgID&) const = default;

    /// Stands in for the catalogue: "component:ID(argument, argument)", in UTF-8.
    std::string text() const;

    std::vector<Argument> fArguments;
    std::string fComponent;
    std::string fId;
};

} // namespace resource_core
