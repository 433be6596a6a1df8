/*
 * Runs the levels calculation on a thread of its own and checks the text it answers with, then
 * follows the way from a mounted device folder to the power zones written for the athlete who owns
 * the device. Hooks take the place of reading and writing device files, so the zones end up in a
 * local vector that the test can look at.
 */
#include "support.h"

#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/PKCalculateLevelsThread.h"
#include "core/app/PKCoreHooks.h"

namespace {

struct LevelsThread : AthleteTest {
    LevelsThread()
    {
        registerAthleteExpressions();
        registerDeviceLevels();
    }
    // The hooks outlive the test body, and the lambdas put there hold references to its locals, so
    // they are emptied before another test can call them.
    ~LevelsThread() override { coreHooks() = {}; }

    static std::string levelsText(std::string_view scheme)
    {
        // Starts with a word no scheme answers with, so a callback that was not called can be told
        // from an empty answer.
        std::string text = "nothing";
        PKCalculateLevelsThread thread(
            [&](std::string_view levels) { text = levels; }, "Ann", scheme, PKDate::today(), false);
        thread.start();
        // The callback writes to a local by reference, so the thread has to be through before the
        // text is returned.
        thread.wait();
        return text;
    }
};

TEST_F(LevelsThread, AnswersAlsoWhenThereAreNoLevels)
{
    EXPECT_NE(levelsText("vantrelclassic").find("Endurance"), std::string::npos)
        << levelsText("vantrelclassic");
    EXPECT_EQ(levelsText("vantreloptimized"), "") << "nobody has ridden";
    EXPECT_EQ(levelsText("hidezones"), "");
}

TEST_F(LevelsThread, ABikeComputerGetsItsAthletesLevels)
{
    std::string handle;
    addRide({ PKDate::today(), PKTime() }, handle, everythingOfARider())->closeDocument(handle);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    const PKDevice computer("garmin", "edge520", "77");
    athlete->editFields([&](PKAthleteFields& fields) { fields.devices = { computer }; });
    athlete->startUpdateDocument();
    // The list learns of the device some time after the save, and the mount below must find Ann by
    // it.
    ASSERT_TRUE(
        waitUntil([&] { return library.home->findAthleteByDevice("garmin", "edge520", "77") == "Ann"; }));

    std::mutex mutex;
    std::vector<PKPowerZones> written;
    coreHooks().readDeviceFile = [&](std::string_view, PKDevice& device) {
        device = computer;
        return true;
    };
    coreHooks().writeDeviceLevels = [&](std::string_view, const PKPowerZones& zones, std::string&) {
        // The hook may run on another thread while the wait below polls the vector, so both take
        // the mutex.
        std::lock_guard lock(mutex);
        written.push_back(zones);
        return true;
    };
    const TestFolder device;
    std::string error;
    ASSERT_TRUE(PKApp::current()->makeFolder(device / "Garmin/Activity", error)) << error;
    PKApp::current()->volumeMounted(device.path());
    ASSERT_TRUE(waitUntil([&] {
        std::lock_guard lock(mutex);
        return !written.empty();
    }));
    PKApp::current()->volumeUnmounted(device.path());

    const PKPowerZones& zones = written.front();
    EXPECT_NEAR(zones.thresholdPower, 245, 0.5);
    ASSERT_EQ(zones.zones.size(), 9u);
    EXPECT_EQ(zones.zones.front().name, "1");
    EXPECT_TRUE(isMissingValue(zones.zones.back().highest));
    // The last zone is open at the top and has no number to compare: with nine zones, i runs from
    // 1 to 7.
    for (size_t i = 1; i + 1 < zones.zones.size(); ++i)
        EXPECT_GT(zones.zones[i].highest, zones.zones[i - 1].highest);
}

} // namespace
