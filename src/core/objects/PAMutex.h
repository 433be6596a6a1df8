#pragma once

#include "core/objects/PKMutex.h"

#include <atomic>
#include <cstdint>
#include <thread>

// The lock of the whole program: application, documents and every vector storage, which owns one by value.
// It allocates nothing, and a reader that meets no writer touches one atomic.
class PAMutex final : public PKMutex {
public:
    PAMutex() = default;
    explicit PAMutex(std::string_view name)
        : PKMutex(name)
    {
    }
    ~PAMutex() override; // waits until no reader holds it

    bool lockExclusive(const char* label) override;
    bool lockShared(const char* label) override;
    void unlock(const char* label) override;

private:
    // One word says all: the readers that hold it, the writers that wait and whether a writer holds it. An
    // unlock touches nothing after this word, because the next holder may destroy the mutex.
    static constexpr uint32_t oneReader = 1;
    // There is room for 65,535 readers and 8,191 waiting writers: more threads than the program ever has.
    static constexpr uint32_t readers = 0xFFFF;
    static constexpr uint32_t oneWaitingWriter = 0x10000;
    static constexpr uint32_t waitingWriters = 0x1FFF0000;
    static constexpr uint32_t writerHolds = 0x80000000;
    // The window's thread lets one writer go before it reads, and then no other: otherwise it would stand
    // still until the last of many writers had done its work.
    static constexpr uint32_t windowLetsOneWriterGo = 0x20000000;
    static constexpr uint32_t windowIsNext = 0x40000000;

    std::atomic<uint32_t> _state { 0 };
    uint32_t _depth = 0; // how often the exclusive holder entered, in either mode
    std::atomic<std::thread::id> _owner {}; // the exclusive holder
};
