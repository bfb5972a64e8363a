#pragma once

#include <cstdint>

/// Mixes a key into the hash of a target's hardware, which the caches of type selection use.
constexpr std::uint64_t combineHash(std::uint64_t aHash, std::uint64_t aKey)
{
    constexpr std::uint64_t kFactor = 0xc6a4a7935bd1e995;
    aKey *= kFactor;
    aKey ^= aKey >> 47;
    aKey *= kFactor;
    return (aHash ^ aKey) * kFactor + 0xe6546b64;
}
