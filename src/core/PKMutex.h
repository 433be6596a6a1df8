#pragma once

#include "core/PKObject.h"

#include <utility>

// A reader-writer lock, taken through the scoped locks below. The label names the operation that takes it.
// The exclusive holder may enter again in either mode; a thread that holds it shared may take it shared
// again, even while a writer waits, but must never ask for it exclusively.
class PKMutex : public PKObject {
public:
    using PKObject::PKObject;
    virtual bool lockExclusive(const char* label) = 0;
    virtual bool lockShared(const char* label) = 0;
    virtual void unlock(const char* label) = 0;
};

class PKUniqueLock {
public:
    PKUniqueLock(const char* label, PKMutex* mutex)
        : _label(label)
        , _mutex(mutex && mutex->lockExclusive(label) ? mutex : nullptr)
    {
    }
    ~PKUniqueLock() { release(); }
    PKUniqueLock(const PKUniqueLock&) = delete;
    PKUniqueLock& operator=(const PKUniqueLock&) = delete;
    void release()
    {
        if (auto* mutex = std::exchange(_mutex, nullptr))
            mutex->unlock(_label);
    }

private:
    const char* _label;
    PKMutex* _mutex;
};

class PKSharedLock {
public:
    PKSharedLock(const char* label, PKMutex* mutex)
        : _label(label)
        , _mutex(mutex && mutex->lockShared(label) ? mutex : nullptr)
    {
    }
    ~PKSharedLock() { release(); }
    PKSharedLock(const PKSharedLock&) = delete;
    PKSharedLock& operator=(const PKSharedLock&) = delete;
    void release()
    {
        if (auto* mutex = std::exchange(_mutex, nullptr))
            mutex->unlock(_label);
    }

private:
    const char* _label;
    PKMutex* _mutex;
};
