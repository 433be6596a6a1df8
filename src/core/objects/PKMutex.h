#pragma once

#include "core/objects/PKObject.h"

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

template <bool (PKMutex::*take)(const char*)> class PKScopedLock {
public:
    PKScopedLock(const char* label, PKMutex* mutex)
        : _label(label)
        , _mutex(mutex && (mutex->*take)(label) ? mutex : nullptr)
    {
    }
    ~PKScopedLock() { release(); }
    PKScopedLock(const PKScopedLock&) = delete;
    PKScopedLock& operator=(const PKScopedLock&) = delete;
    void release()
    {
        if (auto* mutex = std::exchange(_mutex, nullptr))
            mutex->unlock(_label);
    }

private:
    const char* _label;
    PKMutex* _mutex;
};
using PKUniqueLock = PKScopedLock<&PKMutex::lockExclusive>;
using PKSharedLock = PKScopedLock<&PKMutex::lockShared>;
