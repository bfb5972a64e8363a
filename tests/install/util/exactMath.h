/*
 * Puts plain Integer and Int128 structs and an isSigned overload into the global namespace.
 */
#pragma once

#include "export.h"

struct CALLER_EXPORT Integer {
    int value;
};

struct Int128 {
    long high, low;
};

inline bool isSigned(Integer) { return true; }
