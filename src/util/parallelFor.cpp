#include "util/parallelFor.h"

#include <atomic>
#include <dlfcn.h>

static constinit std::atomic<bool> gIsShutDown = false;

// The static objects of oneTBB are destroyed among the exit handlers of the process, before those that are older than
// both libraries. This handler is a little younger than they are, so it runs right before that. It must be on the list
// of the process. A direct call of `__cxa_atexit` would add it to this library's own list (see staticDestructors.cpp).
extern "C" void* __dso_handle;
static const int gHandler = [] {
    using Register = int (*)(void (*)(void*), void*, void*);
    const auto atExit = reinterpret_cast<Register>(dlsym(RTLD_DEFAULT, "__cxa_atexit"));
    return atExit([](void*) { gIsShutDown = true; }, nullptr, &__dso_handle);
}();

/// The worker threads wait for the next loop, even when this library is unloaded, so their code must stay in memory.
static void* keepWorkerCode()
{
    Dl_info library;
    return dladdr(reinterpret_cast<void const*>(&TBB_runtime_interface_version), &library) == 0
               ? nullptr
               : dlopen(library.dli_fname, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}

bool hasWorkerThreads()
{
    static void* const kept = keepWorkerCode();
    return kept != nullptr && !gIsShutDown;
}
