#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include <functional>

namespace {

constexpr double stop = 1200;

// When an hour's samples were written, about one a minute, with a stop after half of them.
std::vector<double> sampleTimes()
{
    std::vector<double> times { 0 };
    for (int minute = 0; minute < 60; ++minute)
        times.push_back(times.back() + 56 + minute * 7 % 9 + (minute == 30 ? stop : 0));
    return times;
}

double measuredTime(const PKWorkoutDocument& ride)
{
    const std::vector<double> times = valuesOf(ride, Channel::elapsedtime);
    const std::vector<double> power = valuesOf(ride, Channel::power);
    double sum = 0;
    for (size_t row = 0; row < times.size(); ++row)
        if (!isMissingValue(power[row]))
            sum += times[row] - (row ? times[row - 1] : 0);
    return sum;
}

std::string fitFile(const std::vector<double>& times, double ridden)
{
    FitRecording ride;
    for (const double time : times)
        ride.record(time, { { FitRecord::power, UInt16, 200 } });
    ride.add(FitMessageNumber::session,
        { { FitSession::startTime, UInt32, ride.start },
            { FitSession::totalTimerTime, UInt32, ridden * 1000 } });
    return ride.finish();
}

// The second lap begins with the first sample behind the stop.
std::string tcxFile(const std::vector<double>& times, double ridden)
{
    std::string laps;
    for (size_t row = 0; row < times.size(); ++row) {
        const int second = int(times[row]);
        const std::string time
            = formatString("2021-10-31T%02d:%02d:%02dZ", second / 3600, second / 60 % 60, second % 60);
        if (row == 0 || row == 31)
            laps += formatStringLocale(
                "%s<Lap StartTime=\"%s\"><TotalTimeSeconds>%g</TotalTimeSeconds><Track>",
                row ? "</Track></Lap>" : "", time, ridden / 2);
        laps += formatString(
            "<Trackpoint><Time>%s</Time><Extensions><TPX><Watts>200</Watts></TPX></Extensions>"
            "</Trackpoint>",
            time);
    }
    return "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\">" + laps
        + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>";
}

std::string pwxFile(std::string_view creator, const std::vector<double>& times, double ridden)
{
    std::string samples;
    for (size_t row = 0; row + 1 < times.size(); ++row)
        samples
            += formatStringLocale("<sample><timeoffset>%g</timeoffset><pwr>200</pwr></sample>", times[row]);
    return formatStringLocale(
        "<pwx creator=\"%s\"><workout><time>2017-05-01T07:30:00</time><summarydata><beginning>0</beginning>"
        "<duration>%g</duration><durationstopped>%g</durationstopped></summarydata>%s</workout></pwx>",
        creator, times.back(), times.back() - ridden, samples);
}

} // namespace

// No step is common, so only the file's own sum tells a sample that lasts long from a stop.
TEST(Pauses, LongStepsAreRiddenAndStopsAreNot)
{
    const std::vector<double> times = sampleTimes();
    const double ridden = times.back() - stop;
    struct Case {
        const char* what;
        std::string bytes;
        std::string_view type;
        double measured;
    };
    const Case cases[] = {
        { "FIT", fitFile(times, ridden), "fit", ridden },
        { "FIT that does not say", fitFile(times, 0), "fit", 60 * 30 },
        { "TCX", tcxFile(times, ridden), "tcx", ridden },
        { "TCX that does not say", tcxFile(times, 0), "tcx", ridden + 240 },
        { "TCX with a false sum", tcxFile(times, 60), "tcx", ridden - 20 },
        { "PWX", pwxFile("ZEQ", times, ridden), "pwx", ridden },
        { "PWX that always says 0", pwxFile("Another", times, times.back()), "pwx", 60 * 30 },
    };
    for (const auto& [what, bytes, type, measured] : cases) {
        const LoadedWorkout ride(bytes, type);
        ASSERT_TRUE(ride.succeeded) << what << ": " << ride.error;
        EXPECT_NEAR(measuredTime(ride.document), measured, 10) << what;
    }
}

TEST(Pauses, ALapBehindAStopBeginsWithoutIt)
{
    std::vector<double> times = wholeSeconds(0, 30);
    for (const double second : wholeSeconds(1230, 1260))
        times.push_back(second);
    EXPECT_EQ(measuredTime(LoadedWorkout(tcxFile(times, 60), "tcx").document), 61);
}
