#pragma once

#include <chrono>
#include <thread>

// Whether it came true within a minute: a chart takes over ten seconds on a busy machine, under a sanitizer.
template <class Condition> bool waitUntil(Condition condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}
