/*
 * Feeds each file of smallFiles() to the reader of its type, first whole, then cut short, then
 * with random bytes changed. Only the whole one has to load; for the others it is enough that the
 * readers return.
 */
#include "core/app/PKCoreHooks.h"
#include "LoadedWorkout.h"
#include "smallFiles.h"

#include <random>

// What readers answer to damaged files matters less than that they do: the sanitizers look on.
TEST(DamagedFiles, AreSurvivedByEveryReader)
{
    // The fixed seed repeats the same damage in every run.
    std::mt19937 random(1);
    for (const auto& [type, good] : smallFiles()) {
        SCOPED_TRACE(type);
        ASSERT_TRUE(LoadedWorkout(good, type).succeeded);
        const auto readAll = [&, type = type](const std::string& bytes) {
            LoadedWorkout(bytes, type);
            const auto sniffer = coreHooks().workoutDateSniffers.find(type);
            PKMemoryReader reader(bytes);
            PKDateTime start;
            if (sniffer != coreHooks().workoutDateSniffers.end())
                sniffer->second(reader, start);
        };
        // At most 500 cuts: 1200 bytes give steps of 3 and so 400 prefixes, the first of them
        // empty.
        for (size_t length = 0; length < good.size(); length += 1 + good.size() / 500)
            readAll(good.substr(0, length));
        for (int round = 0; round < 400; ++round) {
            std::string changed = good;
            for (int change = 0; change <= round % 4; ++change)
                changed[random() % changed.size()] = char(random());
            readAll(changed);
        }
    }
}
