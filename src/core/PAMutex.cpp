#include "core/PAMutex.h"

#include <algorithm>

namespace {

// The mutexes that this thread holds shared, once per hold. A reader that enters again must not queue behind
// a writer that waits for this very thread. Trivial on purpose: statics may still lock when a thread has
// ended.
struct SharedHolds {
    const PAMutex* mutexes[64];
    uint32_t count;

    bool contains(const PAMutex* mutex) const
    {
        return std::find(mutexes, mutexes + count, mutex) != mutexes + count;
    }
    void add(const PAMutex* mutex)
    {
        if (count < std::size(mutexes))
            mutexes[count++] = mutex;
    }
    void remove(const PAMutex* mutex)
    {
        auto* found = std::find(mutexes, mutexes + count, mutex);
        if (found != mutexes + count)
            *found = mutexes[--count];
    }
};
thread_local SharedHolds sharedHolds;

} // namespace

PAMutex::~PAMutex()
{
    for (uint32_t state = _state.load(); state & ~writerBit; state = _state.load())
        _state.wait(state);
}

bool PAMutex::lockExclusive(const char*)
{
    const auto self = std::this_thread::get_id();
    if (_owner.load(std::memory_order_relaxed) == self) {
        ++_depth;
        return true;
    }
    while (_writerTaken.exchange(1, std::memory_order_acquire))
        _writerTaken.wait(1);
    // From here on new readers wait; those present finish.
    for (uint32_t state = _state.fetch_or(writerBit) | writerBit; state != writerBit;) {
        _state.wait(state);
        state = _state.load(std::memory_order_acquire);
    }
    _owner.store(self, std::memory_order_relaxed);
    _depth = 1;
    return true;
}

bool PAMutex::lockShared(const char*)
{
    if (_owner.load(std::memory_order_relaxed) == std::this_thread::get_id()) {
        ++_depth;
        return true;
    }
    uint32_t state = _state.load(std::memory_order_relaxed);
    while (true) {
        if ((state & writerBit) && !sharedHolds.contains(this)) {
            _state.wait(state);
            state = _state.load(std::memory_order_relaxed);
        } else if (_state.compare_exchange_weak(state, state + 1, std::memory_order_acquire)) {
            sharedHolds.add(this);
            return true;
        }
    }
}

void PAMutex::unlock(const char*)
{
    if (_owner.load(std::memory_order_relaxed) == std::this_thread::get_id()) {
        if (--_depth)
            return;
        _owner.store({}, std::memory_order_relaxed);
        _state.fetch_and(~writerBit, std::memory_order_release);
        _state.notify_all();
        _writerTaken.store(0, std::memory_order_release);
        _writerTaken.notify_one();
        return;
    }
    sharedHolds.remove(this);
    if (_state.fetch_sub(1, std::memory_order_acq_rel) == (writerBit | 1))
        _state.notify_all();
}
