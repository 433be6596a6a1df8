/*
 * Builds a small file in each of six formats, checks that it loads, and then gives the same
 * readers cut and altered copies of it. Each copy goes through readAll, which loads it as a
 * workout and also hands it to the date sniffer of its type, if there is one. Their answers are
 * dropped, so only a crash or a sanitizer's report can fail a damaged copy.
 */
#include "core/PKCoreHooks.h"
#include "LoadedWorkout.h"
#include "loggerFiles.h"

#include <random>

// What readers answer to damaged files matters less than that they do: the sanitizers look on.
TEST(DamagedFiles, AreSurvivedByEveryReader)
{
    // The %d follows a 0, so the seconds have to stay below ten to keep two digits.
    const std::string point
        = "<Trackpoint><Time>2021-10-31T00:50:0%d</Time><DistanceMeters>9</DistanceMeters><Extensions>"
          "<a:TPX><a:Speed>5</a:Speed></a:TPX></Extensions></Trackpoint>";
    std::string track, samples;
    for (int second = 0; second < 4; ++second) {
        track += formatString(point, second);
        samples
            += formatString("<sample><timeoffset>%d</timeoffset><dist>9</dist><pwr>9</pwr></sample>", second);
    }
    // Some are uneven on purpose of the test: the json has three offsets for two distances, and
    // the last csv row opens a quote that nothing closes.
    const std::pair<std::string_view, std::string> files[] = {
        { "tcx",
            "<TrainingCenterDatabase><Activities><Activity><Id>2021-10-31T00:50:00Z</Id><Lap "
            "StartTime=\"2021-10-31T00:50:00Z\"><Track>"
                + track + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>" },
        { "pwx",
            "<pwx><workout><time>2021-10-31T00:50:00</time><segment><name>a</name><summarydata><beginning>1</"
            "beginning>"
            "<duration>2</duration></summarydata></segment>"
                + samples + "</workout></pwx>" },
        { "json",
            R"({"detaildata":{"flatSamples":{"channels":[{"name":"MillisecondOffset","samples":[1e3,2e3,9e9]},)"
            R"({"name":"Distance","samples":[1.0,2.0]}]},"lapsStats":[{"name":"a","begin":1.0,"end":2e3}]}})" },
        { "csv", "seconds,watts,\"a\"\"b\",stroketype\n1,2,3,4\n2,,\"4\n" },
        { "srm", srmFile({ { "a", 1, 2 } }, { { 100, 2 }, { 900, 2 } }, "b") },
        { "log", factorFile({ 1 }) },
    };
    std::mt19937 random(1);
    for (const auto& [type, good] : files) {
        SCOPED_TRACE(type);
        // Damage to a file that is refused even when whole would reach little of its reader.
        ASSERT_TRUE(LoadedWorkout(good, type).succeeded);
        const auto readAll = [&, type = type](const std::string& bytes) {
            LoadedWorkout(bytes, type);
            const auto sniffer = coreHooks().workoutDateSniffers.find(type);
            PKMemoryReader reader(bytes);
            PKDateTime start;
            if (sniffer != coreHooks().workoutDateSniffers.end())
                sniffer->second(reader, start);
        };
        for (size_t length = 0; length < good.size(); length += 1 + good.size() / 500)
            readAll(good.substr(0, length));
        for (int round = 0; round < 400; ++round) {
            std::string changed = good;
            // One to four bytes: round 7 has 7 % 4 = 3 and so four changes. Two may hit the same
            // place, or write the value that was there.
            for (int change = 0; change <= round % 4; ++change)
                changed[random() % changed.size()] = char(random());
            readAll(changed);
        }
    }
}
