#pragma once

#include <list>
#include <mutex>
#include <pthread.h>

/// Gives each thread an object of its own, by `PerThread<Table>::get()`. It is made at the first call and freed when
/// the thread ends or the library is unloaded.
///
/// A large `thread_local` variable would take its memory from the stack of every thread in the process, also of those
/// that never call the library, and one with a destructor would keep the library from being unloaded.
template <class T> class PerThread {
public:
    static T& get() { return sOwn != nullptr ? *sOwn : make(); }

private:
    struct Objects {
        ~Objects()
        {
            if (hasKey) pthread_key_delete(key);
        }

        std::mutex mutex;
        std::list<T> ofAllThreads;
        /// Tells when a thread ends. Without it, the objects stay until the library is unloaded.
        pthread_key_t key = {};
        const bool hasKey = pthread_key_create(&key, forget) == 0;
    };
    static Objects& objects()
    {
        static Objects all;
        return all;
    }

    [[gnu::noinline]] static T& make()
    {
        Objects& all = objects();
        const std::lock_guard lock(all.mutex);
        sOwn = &all.ofAllThreads.emplace_back();
        if (all.hasKey) pthread_setspecific(all.key, sOwn);
        return *sOwn;
    }

    /// Runs at the end of a thread, after the destructors of its `thread_local` variables. If the thread calls the
    /// library once more, it gets a new object.
    static void forget(void* aOwn)
    {
        sOwn = nullptr;
        Objects& all = objects();
        const std::lock_guard lock(all.mutex);
        all.ofAllThreads.remove_if([&](T const& aObject) { return &aObject == aOwn; });
    }

    inline static thread_local constinit T* sOwn = nullptr;
};
