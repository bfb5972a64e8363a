#pragma once

/// The names of the containers of single elements, by container index.
inline constexpr const char* mprContainerTypeNames[] = {
    "int8", "uint8", "int16", "uint16", "int32", "uint32", "int64", "uint64", "double", "single", "logical",
};
