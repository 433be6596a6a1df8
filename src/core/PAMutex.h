#pragma once

#include "core/PKMutex.h"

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
    static constexpr uint32_t writerBit = 0x80000000;

    std::atomic<uint32_t> _state {
        0
    }; // readers that hold it, and the bit of a writer that holds it or waits
    std::atomic<uint32_t> _writerTaken { 0 }; // writers pass here one by one
    std::atomic<std::thread::id> _owner {}; // the exclusive holder
    uint32_t _depth = 0; // how often the owner entered, in either mode
};
