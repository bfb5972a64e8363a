#pragma once

#include <ktplatform/export.h>

#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace resource_core {

/// Identifies a message without giving its wording. Component and ID name an entry of the host's message catalogue, and
/// the arguments fill its placeholders. A class for one particular message derives from this and adds no members.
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

    /// Returns "component:ID(argument, argument)" in UTF-8. This layer has no catalogue, so this is the message's text.
    std::string text() const;

    std::vector<Argument> fArguments;
    std::string fComponent;
    std::string fId;
};

} // namespace resource_core
