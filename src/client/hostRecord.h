#pragma once

#include "ownNames.h"

#include <ktplatform/hostArray.h>

#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

/// Builds a 1×1 struct for the host, with the fields in the order in which they were added.
class HostRecord {
public:
    using Value = std::variant<double, std::string, std::u16string, std::vector<std::int32_t>, cxArrayPtr>;

    /// A vector of integers becomes a matrix of three columns, in column-major order.
    void add(char const* aName, Value aValue) { fFields.emplace_back(aName, std::move(aValue)); }

    /// Returns null if the host can't create the struct. If it can't create a field, the struct has only the fields
    /// before that one. `aIsComplete` is false in both cases.
    cxArrayPtr build(bool& aIsComplete);
    /// Throws the environment's `bad_alloc` unless the struct is complete.
    cxArrayPtr buildOrThrow();

private:
    std::vector<std::pair<char const*, Value>> fFields;
};
