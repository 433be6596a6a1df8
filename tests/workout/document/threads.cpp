/*
 * Lets nine threads read, measure, edit and write one workout for a second. Six of them measure
 * ranges and evaluate an expression under a shared lock, one updates the document, one adds, cuts
 * and removes ranges, and one writes the document to memory. Besides the workout they share a stop
 * flag and a count of rounds, both atomic because they are used without a lock.
 */
#include "workout/support.h"

#include "core/encoding/PKWriter.h"

#include <atomic>
#include <thread>

// What charts, lists, the user and the update thread do to one workout at the same time. Meant for the thread
// sanitizer.
TEST(WorkoutThreads, ReadAndChangeAtOnce)
{
    DatedAthlete athlete;
    athlete.values["sftp"] = 200;
    PKWorkoutDocument workout;
    athlete.addChildDocument(workout);
    workout.setSportType(Sport::roadBike);
    ASSERT_TRUE(workout.addDataFrame(makeFrame({ { Channel::power, std::vector<double>(600, 200) },
        { Channel::elapseddistance, std::vector<double>(600, 1) } })));
    workout.updateDocument(nullptr);

    std::atomic<bool> isOver { false };
    std::atomic<int> rounds { 0 };
    // work is copied into the thread, since the parameter is gone once repeat returns. The flag
    // and the count are captured by reference, so the threads must be joined before the test ends.
    const auto repeat = [&](auto work) {
        return std::thread([&, work] {
            for (int round = 0; !isOver; ++round, ++rounds)
                work(round);
        });
    };
    const auto read = [&](int) {
        // As a chart does: a copy of the range, measured while the document is held.
        PKSharedLock lock("chart", workout.updateMutex());
        for (const auto& range : workout.ranges()) {
            const auto copy = range->clone();
            static_cast<PKWorkoutRangeItem&>(*copy).updateMetrics(workout);
            range->updateMetrics(workout);
            EXPECT_FALSE(range->displayName().empty());
        }
        EXPECT_TRUE(
            workout.evaluateExpression(nullptr, workout.entireRange().get(), {}, "meanmax(power) + np"));
    };
    std::vector<std::thread> threads;
    for (int reader = 0; reader < 6; ++reader)
        threads.push_back(repeat(read));
    threads.push_back(repeat([&](int) { workout.updateDocument(nullptr); }));
    threads.push_back(repeat([&](int round) {
        const std::string id = workout.newRangeId();
        // Starts stay below 500, so a lap of 30 s ends by second 529 of the 600 recorded.
        workout.addRange(
            std::make_shared<PKWorkoutRangeItem>("Lap", id, PKWorkoutRangeItem::Kind::User, round % 500, 30));
        workout.findRange(id)->setDisplayName("Lap " + id);
        workout.setTransientRange(round % 300, 20);
        workout.cutSamples(*workout.transientRange(), round % 2 ? Channel::power : RangeId::all);
        workout.updateRangesFromData();
        workout.removeRange(id);
    }));
    threads.push_back(repeat([&](int) {
        PKMemoryWriter writer;
        EXPECT_TRUE(workout.writeDocument(writer));
    }));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    isOver = true;
    for (auto& thread : threads)
        thread.join();
    // With nine threads, ten rounds mean that at least one of them went round twice.
    EXPECT_GT(rounds, 9);
}
