#include "core/objects/PAMutex.h"

#include "core/app/PKApp.h"
#include "core/objects/sanitizedLocks.h"

#include <algorithm>

namespace {

// The mutexes that this thread holds shared, once per hold. A reader that enters again must not queue behind
// a writer that waits for this very thread. Trivial on purpose: statics may still lock when a thread has
// ended.
struct SharedHolds {
    const PAMutex* mutexes[64];
    uint32_t count;
    uint32_t unlisted; // holds beyond the list

    // Any mutex may be among the unlisted holds: a reader that enters too early is better than a deadlock.
    bool mayContain(const PAMutex* mutex) const
    {
        return unlisted || std::find(mutexes, mutexes + count, mutex) != mutexes + count;
    }
    void add(const PAMutex* mutex)
    {
        if (count < std::size(mutexes))
            mutexes[count++] = mutex;
        else
            ++unlisted;
    }
    void remove(const PAMutex* mutex)
    {
        // The latest lock is mostly released first.
        for (uint32_t i = count; i-- > 0;) {
            if (mutexes[i] == mutex) {
                mutexes[i] = mutexes[--count];
                return;
            }
        }
        if (unlisted)
            --unlisted;
    }
};
thread_local SharedHolds sharedHolds;

bool isThreadOfWindow()
{
    const PKApp* const app = PKApp::current();
    return app && app->isMainThread();
}

} // namespace

PAMutex::~PAMutex()
{
    // Waits for the readers as a writer does: they wake nobody else.
    if (_state.load(std::memory_order_acquire) & readers) {
        lockExclusive({});
        unlock({});
    }
    tellDestruction(this);
}

bool PAMutex::lockExclusive(const char*)
{
    const auto self = std::this_thread::get_id();
    if (_owner.load(std::memory_order_relaxed) == self) {
        ++_depth;
        return true;
    }
    const TellTaking taking(this, LockMode::Exclusive);
    uint32_t state = 0;
    if (!_state.compare_exchange_strong(state, writerHolds, std::memory_order_acquire)) {
        // From here on new readers wait; those present finish.
        state = _state.fetch_add(oneWaitingWriter, std::memory_order_relaxed) + oneWaitingWriter;
        while (true) {
            if (state & (writerHolds | windowIsNext | readers)) {
                _state.wait(state, std::memory_order_relaxed);
                state = _state.load(std::memory_order_relaxed);
                continue;
            }
            uint32_t held = (state - oneWaitingWriter) | writerHolds;
            if (state & windowLetsOneWriterGo) // this one
                held ^= windowLetsOneWriterGo | windowIsNext;
            if (_state.compare_exchange_weak(state, held, std::memory_order_acquire))
                break;
        }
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
    const bool entersAgain = sharedHolds.mayContain(this);
    const TellTaking taking(this, entersAgain ? LockMode::SharedAgain : LockMode::Shared);
    bool isWaitingWindow = false; // true once the state tells the writers so
    uint32_t state = _state.load(std::memory_order_relaxed);
    while (true) {
        const bool passesWriters = entersAgain || (isWaitingWindow && (state & windowIsNext));
        if (!(state & writerHolds) && (!(state & waitingWriters) || passesWriters)) {
            const uint32_t others = isWaitingWindow ? state & ~(windowLetsOneWriterGo | windowIsNext) : state;
            if (_state.compare_exchange_weak(state, others + oneReader, std::memory_order_acquire)) {
                sharedHolds.add(this);
                return true;
            }
        } else if (!isWaitingWindow && isThreadOfWindow()) {
            const uint32_t turn = state & writerHolds ? windowIsNext : windowLetsOneWriterGo;
            isWaitingWindow = _state.compare_exchange_weak(state, state | turn, std::memory_order_relaxed);
            if (isWaitingWindow)
                state |= turn;
        } else {
            _state.wait(state, std::memory_order_relaxed);
            state = _state.load(std::memory_order_relaxed);
        }
    }
}

void PAMutex::unlock(const char*)
{
    if (_owner.load(std::memory_order_relaxed) == std::this_thread::get_id()) {
        if (--_depth)
            return;
        const TellRelease release(this, LockMode::Exclusive);
        _owner.store({}, std::memory_order_relaxed);
        _state.fetch_sub(writerHolds, std::memory_order_release);
        _state.notify_all();
        return;
    }
    const TellRelease release(this, LockMode::Shared);
    sharedHolds.remove(this);
    const uint32_t state = _state.fetch_sub(oneReader, std::memory_order_release);
    if ((state & waitingWriters) && (state & readers) == oneReader)
        _state.notify_all();
}
