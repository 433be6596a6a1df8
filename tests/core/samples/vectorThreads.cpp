#include "core/samples/vectorOperations.h"

#include <chrono>
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

// A channel paired with itself, copied and edited at once: nobody waits for ever, and nobody sees half a
// change. ZEQ_STRESS_SECONDS makes it last longer than the moment it takes here.
TEST(VectorThreads, SharedChannelsNeitherStallNorTear)
{
    const char* seconds = std::getenv("ZEQ_STRESS_SECONDS");
    const auto end
        = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds ? atof(seconds) : 0.3);
    const auto isTime = [end] { return std::chrono::steady_clock::now() < end; };

    const PKVector power(std::vector<double>(2000, 2));
    const PKVector speed(std::vector<double>(2000, 3));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([power = power, speed = speed, isTime, i]() {
            while (isTime()) {
                const auto squares = vectorMultiply(power, power).values();
                ASSERT_TRUE(squares[0] == 4 || squares[0] == 25);
                ASSERT_EQ(std::count(squares.begin(), squares.end() - 1, squares[0]), 1999);
                // Both orders at once would lock each other out.
                (void)(i % 2 ? vectorAdd(power, speed) : vectorAdd(speed, power));
            }
        });
    threads.emplace_back([power = power, isTime]() {
        while (isTime()) {
            PKVector copy(power);
            copy.append(copy.clone().valueAt(0));
            copy.erase(0, 5);
            ASSERT_EQ(copy.count(), 1996u);
        }
    });
    threads.emplace_back([power = power, isTime]() mutable {
        const std::vector<double> twos(2000, 2);
        const std::vector<double> fives(2000, 5);
        for (bool other = true; isTime(); other = !other)
            power.setValues(other ? fives : twos);
        power.setValues(twos);
    });
    for (auto& thread : threads)
        thread.join();
    EXPECT_EQ(power.sum().valueAt(0), 4000);
}
