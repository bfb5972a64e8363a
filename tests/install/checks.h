#pragma once

/// Each `*_check.cpp` uses one part of the library as another project would, and registers itself:
///
///     static const Check values("values", [] { return ...; });
struct Check {
    Check(char const* aName, bool (*aPasses)());
};
