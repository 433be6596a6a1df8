/*
 * Lets many threads use one athlete and her rides at once, to find states that do not fit
 * together, deadlocks and documents that stay open. In the first test readers check numbers that
 * depend on each other while other threads edit, save and update until a common end time. In the
 * second two threads open and close the same athlete over and over, and after every round she must
 * be closed.
 */
#include "athlete/support.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKExprCacheDocument.h"
#include "support/soakRounds.h"

#include <cstdlib>
#include <thread>

using AthleteThreads = AthleteTest;

// Lists and charts read while the user edits and updates run. ZEQ_STRESS_SECONDS makes it last longer than
// the moment it takes here.
TEST_F(AthleteThreads, ReadersSeeWholeStatesAndNobodyWaitsForEver)
{
    const PKDateTime start(2020, 5, 1, 10, 30, 0);
    std::string handle;
    // Stays open under this handle until all threads have ended, as several of them use the
    // pointer.
    auto* ride = addRide(start, handle);
    closeRide({ 2020, 5, 2, 10, 30, 0 });

    const char* seconds = std::getenv("ZEQ_STRESS_SECONDS");
    const auto end
        = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds ? atof(seconds) : 0.3);
    std::vector<std::thread> threads;
    // Starts a thread that calls work with a rising number until the end. Both are copied into the
    // thread, because work is gone when this call returns. A failed ASSERT inside work leaves only
    // that round.
    const auto repeat = [&](auto work) {
        threads.emplace_back([end, work]() mutable {
            for (int round = 0; std::chrono::steady_clock::now() < end; ++round)
                work(round);
        });
    };
    for (int i = 0; i < 3; ++i)
        repeat([this](int) {
            // Keeps updates out while the list and its metrics are compared. The tss of a ride
            // must fit the threshold stored with it, whichever threshold that is just now.
            PKSharedLock lock("test", athlete->updateMutex());
            const auto workouts = athlete->workouts();
            ASSERT_EQ(workouts.size(), 2u);
            ASSERT_NEAR(workouts[1]->metricValue(Metric::tss),
                100 * std::pow(250 / workouts[1]->fields.athleteValues.thresholdPower, 2), 1e-6);
            // Calculating writes into the range, so each reader works on a copy of its own.
            PKAthleteRangeItem range(*athlete->findRangeByName("All Workouts"));
            athlete->calculateRangeMetrics(range);
            ASSERT_EQ(range.metricsBySport().size(), 1u);
            ASSERT_FALSE(athlete->loadTable()->ctl.empty());
        });
    for (const std::string text :
        { "tl(tss, ctlconstant)", "max(meanmax(power))", "max(max(power), \"month\")" })
        repeat([this, text](int) {
            ASSERT_TRUE(
                athlete->evaluateExpression(nullptr, athlete->findRange(RangeId::all).get(), {}, text))
                << text;
        });
    repeat([ride](int) {
        ASSERT_TRUE(ride->evaluateExpression(nullptr, ride->entireRange().get(), {}, "sum(power) + tss"));
    });
    repeat([ride](int round) {
        // Goes through the first 50 minutes of the ride, one per round.
        const auto minute = ride->makeRange(60 * (round % 50), 60);
        ride->cutSamples(*minute, Channel::power);
        ride->startUpdateDocument();
        PKApp::current()->sleepSeconds(0.02f);
    });
    repeat([this, start](int round) {
        // Runs from 200 to 249. It holds from the first ride on, so the load of both rides keeps
        // changing.
        athlete->setDatedValue(200 + round % 50, AthleteSetting::sftp, start.date);
        athlete->startUpdateDocument();
    });
    repeat([ride](int round) {
        ride->setTitle("Ride " + std::to_string(round));
        std::string error;
        ASSERT_TRUE(ride->saveDocument(error)) << error;
        PKApp::current()->sleepSeconds(0.01f);
    });
    // Adds and removes only ranges, so the readers can still count on two workouts.
    repeat([this](int) {
        PKDateRange days;
        days.setDates(PKDate(2020, 5, 1), PKDate(2020, 5, 31));
        const std::string id = athlete->newRangeId();
        athlete->addAthleteRange(std::make_shared<PKAthleteRangeItem>("May", id, days, true));
        athlete->setTransientRange(43500, 7);
        athlete->setWorkoutRead({});
        athlete->deleteRangeByTag(id);
    });
    for (auto& thread : threads)
        thread.join();
    ride->closeDocument(handle);
    EXPECT_TRUE(waitUntil([&] { return isQuiet(); }));
}

// As long as anybody has her open she keeps the caches open, too.
TEST_F(AthleteThreads, NobodyLeavesHerOpenWhoComesWhileAnotherGoes)
{
    const std::string path = athlete->path();
    // Drops what the fixture had open, so that the visitors below are the only ones who have her
    // open.
    library.restart();
    const auto visitTwice = [&path] {
        for (int visit = 0; visit < 2; ++visit) {
            const OpenedDocument<PKAthleteDocument> visited(path);
            std::string handle;
            // The cache is closed before she is, so she has to let go of it as well when the last
            // visitor leaves.
            visited->getExprCache("max(power)", handle)->closeDocument(handle);
        }
    };
    for (int round = 0; round < soakRounds(50); ++round) {
        {
            // The threads are joined at the closing brace, so both have finished their visits
            // before the wait begins.
            const std::jthread one(visitTwice), another(visitTwice);
        }
        ASSERT_TRUE(waitUntil([&] { return !PKApp::current()->findOpenDocument(path); })) << round;
    }
}
