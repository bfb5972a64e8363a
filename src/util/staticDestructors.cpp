#include <atomic>
#include <new>

// The library's static objects live until it is unloaded. When a process ends, that is after the destructors of its
// static objects and its `atexit` handlers, so all of them can call the library.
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

/// The loader calls this when it unloads the library or ends the process.
[[gnu::destructor]] void destroyStaticObjects()
{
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
