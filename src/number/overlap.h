#pragma once

#include <ktvarnex/number/NumberBody.h>
#include <ktvarnex/type_basic/dataTypeFunctions.h>

#include <cstddef>
#include <cstdint>
#include <span>

/// Views and external storage let the source and the destination of an array operation share bytes. Their elements must
/// then be computed one by one, in order.

inline std::span<std::byte const> bytesOf(NumberBody const& aBody)
{
    const std::size_t partSize = fxpDataTypeProp_GetSize(&aBody.getDataType());
    return {static_cast<std::byte const*>(aBody.getSIArray()),
            aBody.getNumberOfElements() * partSize << aBody.isComplex()};
}

inline bool overlap(std::span<std::byte const> aFirst, std::span<std::byte const> aSecond)
{
    const auto first = std::uintptr_t(aFirst.data()), second = std::uintptr_t(aSecond.data());
    return first < second + aSecond.size() && second < first + aFirst.size();
}
