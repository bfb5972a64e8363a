#pragma once

#include "ownNames.h"

#include <ktplatform/hostArray.h>

#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

/// A 1×1 struct for the host, field by field in the order of its making.
class HostRecord {
public:
    using Value = std::variant<double, std::string, std::u16string, std::vector<std::int32_t>, cxArrayPtr>;

    /// A vector of integers becomes a matrix of three columns, column by column.
    void add(char const* aName, Value aValue) { fFields.emplace_back(aName, std::move(aValue)); }

    /// Null when the host can't create the struct. When it can't create a field, the struct ends before it and
    /// `aIsComplete` tells.
    cxArrayPtr build(bool& aIsComplete);

private:
    std::vector<std::pair<char const*, Value>> fFields;
};
