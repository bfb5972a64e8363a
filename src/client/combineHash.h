#pragma once

#include <cstdint>

/// One step of the hash under which answers for a target are remembered.
constexpr std::uint64_t combineHash(std::uint64_t aHash, std::uint64_t aKey)
{
    constexpr std::uint64_t kFactor = 0xc6a4a7935bd1e995;
    aKey *= kFactor;
    aKey ^= aKey >> 47;
    aKey *= kFactor;
    return (aHash ^ aKey) * kFactor + 0xe6546b64;
}
