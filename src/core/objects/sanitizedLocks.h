#pragma once

#include "core/objects/PAMutex.h"

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

// Tells the thread sanitizer who takes and releases a PAMutex, so that it reports two that are taken in both
// orders: to it, the lock is otherwise only an atomic number. In other builds these do nothing.
//
// Only mutexes with a name are told of. The sanitizer follows 64 a thread and ends the program beyond them,
// and of the vectors' mutexes, which have no name, a thread may hold more.

enum class LockMode {
    Exclusive,
    Shared,
    SharedAgain, // by a thread that holds it already: it waits for nobody, so the order does not matter
};

#ifdef __SANITIZE_THREAD__

// Lives while a thread waits for a mutex and takes it. Until it ends, the sanitizer overlooks what the thread
// does.
class TellTaking {
public:
    TellTaking(PAMutex* mutex, LockMode mode)
        : _mutex(mutex->name().empty() ? nullptr : mutex)
        , _flags(mode == LockMode::Exclusive ? 0
                  : mode == LockMode::Shared ? __tsan_mutex_read_lock
                                             : __tsan_mutex_try_read_lock)
    {
        if (_mutex)
            __tsan_mutex_pre_lock(_mutex, _flags);
    }
    ~TellTaking()
    {
        if (_mutex)
            __tsan_mutex_post_lock(_mutex, _flags, 0);
    }

private:
    PAMutex* const _mutex;
    const unsigned _flags;
};

// The same while a thread releases a mutex, which the next holder may destroy before this ends.
class TellRelease {
public:
    TellRelease(PAMutex* mutex, LockMode mode)
        : _mutex(mutex->name().empty() ? nullptr : mutex)
        , _flags(mode == LockMode::Exclusive ? 0 : __tsan_mutex_read_lock)
    {
        if (_mutex)
            __tsan_mutex_pre_unlock(_mutex, _flags);
    }
    ~TellRelease()
    {
        if (_mutex)
            __tsan_mutex_post_unlock(_mutex, _flags);
    }

private:
    PAMutex* const _mutex;
    const unsigned _flags;
};

// Forgets the order of a mutex: the next one at its address has another.
inline void tellDestruction(PAMutex* mutex)
{
    if (mutex->name().empty())
        return;
    // As if the destructor had taken the mutex: it comes after all that the holders did.
    __tsan_mutex_pre_lock(mutex, __tsan_mutex_try_lock);
    __tsan_mutex_post_lock(mutex, __tsan_mutex_try_lock, 0);
    __tsan_mutex_pre_unlock(mutex, 0);
    __tsan_mutex_post_unlock(mutex, 0);
    __tsan_mutex_destroy(mutex, 0);
}

#else

struct TellTaking {
    TellTaking(PAMutex*, LockMode) { }
};
struct TellRelease {
    TellRelease(PAMutex*, LockMode) { }
};
inline void tellDestruction(PAMutex*) { }

#endif
