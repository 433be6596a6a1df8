/*
 * Builds a short input for each of seven file types in memory and returns them as pairs of type
 * and bytes. The text formats are spelled out around shared loop output, the others come from
 * helpers that write them.
 */
#pragma once

#include "core/text/formatString.h"
#include "import/loggerFiles.h"
#include "import/olderProductFiles.h"

// A sound file of every format with a reader of its own, by its type: what tests and fuzzers damage.
inline std::vector<std::pair<std::string, std::string>> smallFiles()
{
    // The seconds have a fixed 0 before the %d, so the loop below must stay under ten points to
    // give valid times.
    const std::string point
        = "<Trackpoint><Time>2021-10-31T00:50:0%d</Time><DistanceMeters>9</DistanceMeters><Extensions>"
          "<a:TPX><a:Speed>5</a:Speed></a:TPX></Extensions></Trackpoint>";
    std::string track, samples;
    for (int second = 0; second < 4; ++second) {
        track += formatString(point, second);
        samples
            += formatString("<sample><timeoffset>%d</timeoffset><dist>9</dist><pwr>9</pwr></sample>", second);
    }
    // Some lists are uneven on purpose of the format: the JSON has three offsets to two distances,
    // and the CSV has a doubled quote in a heading and an empty cell.
    return {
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
        { "zeq", OlderWorkoutFile().bytes() },
    };
}
