#pragma once

#include <cstddef> // defines __GLIBC__

/// Marks a loop that is compiled for several levels of x86-64, with everything it calls. The loader picks the version
/// that the processor runs best; all give the same bits, because no product is fused with a sum.
///
/// Use it on functions with internal linkage only, and let no exception pass through one: the compiler assumes that the
/// dispatcher doesn't throw. The macro is empty for other compilers and machines, in a build that has chosen its
/// processor already, and under sanitizers, whose run time isn't ready yet when the loader picks.
#if defined(__x86_64__) && defined(__GLIBC__) && !defined(__clang__) && __GNUC__ >= 12 && !defined(__SSE3__) &&        \
    !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define KTVARNEX_FOR_EACH_CPU __attribute__((flatten, target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default")))
#else
#define KTVARNEX_FOR_EACH_CPU
#endif
