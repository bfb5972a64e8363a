#include <atomic>
#include <cstring>
#include <dlfcn.h>
#include <new>
#include <unwind.h>

// The library's static objects live until it is unloaded. When a process ends, they simply stay. So the destructors of
// its own static objects, its `atexit` handlers and the threads that are still running can all call the library.
//
// The C++ runtime would destroy them too early. It keeps one list of destructors and handlers for the whole process and
// runs the latest first, and an object that the library makes at its first call comes late. The compiler adds to that
// list by calling `__cxa_atexit`. This file defines the function anew, for this library alone, with a list of its own.

namespace {

struct StaticObject {
    void (*destroy)(void*);
    void* address;
    StaticObject* older;
};
constinit std::atomic<StaticObject*> gNewest = nullptr;

/// Whether the loader runs destructors because the process ends, and not to unload the library. The loader doesn't
/// tell, but the call stack does: `exit` or `dlclose` has called it. A flag that an exit handler sets would not be
/// enough, because programs also unload their plugins from exit handlers.
bool isProcessEnding()
{
    bool isEnding = false;
    const auto examine = [](_Unwind_Context* aFrame, void* aIsEnding) {
        Dl_info function;
        // The call of a function that never returns can be the last instruction of its caller.
        const auto call = reinterpret_cast<void const*>(_Unwind_GetIP(aFrame) - 1);
        if (dladdr(call, &function) == 0 || function.dli_sname == nullptr) return _URC_NO_REASON;
        const bool isExit = std::strcmp(function.dli_sname, "exit") == 0;
        *static_cast<bool*>(aIsEnding) = isExit;
        return isExit || std::strcmp(function.dli_sname, "dlclose") == 0 ? _URC_END_OF_STACK : _URC_NO_REASON;
    };
    _Unwind_Backtrace(examine, &isEnding);
    return isEnding;
}

/// The loader calls this when it unloads the library or ends the process.
[[gnu::destructor]] void destroyStaticObjects()
{
    if (isProcessEnding()) return;
    while (StaticObject* const object = gNewest.load()) {
        gNewest = object->older;
        object->destroy(object->address);
        delete object;
    }
}

} // namespace

extern "C" [[gnu::visibility("hidden")]] int __cxa_atexit(void (*aDestroy)(void*), void* aAddress, void*) noexcept
{
    auto* const object = new (std::nothrow) StaticObject{aDestroy, aAddress, gNewest.load()};
    if (object == nullptr) return -1;
    while (!gNewest.compare_exchange_weak(object->older, object)) {}
    return 0;
}
