// Calls the library from a global constructor, from the last destructors of a thread, and until the process has ended:
// from exit handlers, and from threads that nobody stops.

#include "shared/calls.h"

#include <cstdio>
#include <cstdlib>
#include <latch>
#include <pthread.h>
#include <thread>

namespace {

struct CallsInDestructor {
    char const* const fWhen;
    ~CallsInDestructor() { callEverything(fWhen); }
};
struct CallsInConstructor {
    CallsInConstructor() { callEverything("a global constructor"); }
};
// The first is older than all that the library makes when it is called.
const CallsInDestructor oldest = {"a global destructor"};
const CallsInConstructor firstCaller;

pthread_key_t makeKey()
{
    pthread_key_t key;
    if (pthread_key_create(&key, [](void*) { callEverything("a destructor of thread-specific data"); }) != 0)
        std::abort();
    return key;
}

void callUntilTheThreadEnds()
{
    // These destructors run after the thread-local ones, in the order of their keys. The library's keys are older.
    static const pthread_key_t key = makeKey();
    pthread_setspecific(key, &key);
    static thread_local const CallsInDestructor local = {"a thread-local destructor"};
    callEverything(local.fWhen);
}

void* doNothing(void*) { return nullptr; }

/// A thread that never calls the library keeps its stack for itself.
void startThreadWithSmallStack()
{
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, 65536);
    pthread_t thread;
    if (pthread_create(&thread, &attributes, doNothing, nullptr) != 0) {
        std::fputs("wrong: a thread with a stack of 64 KB doesn't start\n", stderr);
        std::_Exit(1);
    }
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
}

void startThreadsThatNeverEnd()
{
    constexpr int kThreads = 3;
    static std::latch haveCalled(kThreads);
    for (int thread = 0; thread < kThreads; ++thread)
        std::thread([] {
            convertsBetweenSlopes();
            haveCalled.count_down();
            while (convertsBetweenSlopes()) {}
            std::fputs("wrong in a thread while the process ends\n", stderr);
            std::_Exit(1);
        }).detach();
    haveCalled.wait();
}

} // namespace

int main()
{
    std::atexit([] { callEverything("an exit handler"); });
    std::thread(callUntilTheThreadEnds).join();
    startThreadWithSmallStack();
    startThreadsThatNeverEnd();
}
