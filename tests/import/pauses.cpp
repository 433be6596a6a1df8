/*
 * Builds made-up recordings in memory as FIT, TCX, PWX and JSON, loads them with LoadedWorkout and
 * checks how long the resulting document says she rode. Because each recording is computed from
 * known stretches and stops, the expected time follows from the same numbers that wrote the
 * samples. The power is a constant 200 wherever it is written, since measuredTime asks just
 * whether a row has a value, not how large it is. One test looks at the distance channel instead,
 * to see which metres made in a pause are counted. The tests share helpers but no state, so they
 * can run in any order.
 */
#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include <algorithm>
#include <functional>
#include <random>

namespace {

// Seconds. It is added to the clock but not to the ridden time, so the tests that use it subtract
// it from the last sample's time to get what they expect.
constexpr double stop = 1200;

// When an hour's samples were written, about one a minute, with a stop after half of them.
std::vector<double> sampleTimes()
{
    std::vector<double> times { 0 };
    // The steps vary from 56 to 64 s, and without the stop the 60 of them add up to 3600 s. The
    // step of minute 30 is 59 + 1200 s, so it leads from 1800 at index 30 to 3059 at index 31, and
    // the last of the 61 samples is at 4800.
    for (int minute = 0; minute < 60; ++minute)
        times.push_back(times.back() + 56 + minute * 7 % 9 + (minute == 30 ? stop : 0));
    return times;
}

// Adds up the steps between neighbouring rows and leaves out each step whose later row has no
// power. So an empty row at the end of a pause takes the pause out: rows at 100, at 160 without
// power and at 161 give 100 + 1 if all before 100 have power. The first step begins at 0, not at
// the first row. Power is read at the row numbers of the times, so it must have at least as many
// values.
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

// The times are seconds from the start of the recording, while the session tells its total in
// milliseconds. With 0 as the ridden time the session is still there, but its total is of no use
// for telling long steps from stops.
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

// The hour is not wrapped, so the second must stay below 86400. The longest history of
// TimerHistory has 6 stretches of up to 900 s, each followed by up to 3 waits of 1200 s, which
// ends at 07:30:00 at the latest.
std::string tcxTime(int second)
{
    return formatString("2021-10-31T%02d:%02d:%02dZ", second / 3600, second / 60 % 60, second % 60);
}

// The second lap begins with the first sample after the stop.
std::string tcxFile(const std::vector<double>& times, double ridden)
{
    std::string laps;
    for (size_t row = 0; row < times.size(); ++row) {
        const std::string time = tcxTime(int(times[row]));
        // Row 31 is the first after the stop of sampleTimes; other lists must put their stop there
        // too if a lap is to begin after it. Each lap tells half of the ridden time, whatever it
        // spans, so in general it is the sum of both that is right. A list of up to 31 samples
        // gets a single lap, which still tells half.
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
    // The last time gets no sample of its own and appears as the duration of the workout instead.
    // Comparing row + 1 with the size avoids subtracting from an unsigned 0.
    for (size_t row = 0; row + 1 < times.size(); ++row)
        samples
            += formatStringLocale("<sample><timeoffset>%g</timeoffset><pwr>200</pwr></sample>", times[row]);
    // The stopped time is what the duration has beyond the ridden time. Passing the last time as
    // ridden therefore writes a file that claims 0 s of stops: for sampleTimes 4800 - 4800 instead
    // of 4800 - 3600.
    return formatStringLocale(
        "<pwx creator=\"%s\"><workout><time>2017-05-01T07:30:00</time><summarydata><beginning>0</beginning>"
        "<duration>%g</duration><durationstopped>%g</durationstopped></summarydata>%s</workout></pwx>",
        creator, times.back(), times.back() - ridden, samples);
}

// Writes offsets in milliseconds and a power for each of them, but no total, so the samples alone
// have to show where she stopped.
std::string jsonFile(const std::vector<double>& times)
{
    std::string offsets, power;
    for (const double time : times) {
        offsets += formatStringLocale("%s%.1f", offsets.empty() ? "" : ",", time * 1000);
        power += power.empty() ? "200.0" : ",200.0";
    }
    return formatString(
        R"({"detaildata":{"flatSamples":{"channels":[{"name":"MillisecondOffset","samples":[%s]},)"
        R"({"name":"Power","samples":[%s]}]}}})",
        offsets, power);
}

// A made-up ride in two to six stretches, as a FIT and as a TCX file. After each stretch the timer is stopped
// up to three times: by the device when she stands, by herself, and once more before she rides on or saves
// the ride.
struct TimerHistory {
    static constexpr int longestStep = 7; // s, between two samples

    explicit TimerHistory(unsigned seed);

    int stretches;
    // Grows with the clock during a stretch and stands still during a pause. It serves as the
    // expected result, as the total in both files and, at 5 m a second, as the distance.
    int ridden = 0; // s
    std::string fit, tcx;
};

// Plays the ride second by second on one clock, now, and writes both files as it goes. The seed
// settles first how the device records, then the number and the lengths of the stretches and
// waits. The FIT file gets the timer events and perhaps samples from the pauses; the TCX file gets
// neither, so there a pause is just a gap between samples.
TimerHistory::TimerHistory(unsigned seed)
{
    constexpr int start = 0, stopAll = 4;
    enum SampleOfEvent { BeforeIt, AfterIt, Missing }; // in the second in which she starts or stops
    // The standard fixes the numbers of mt19937 for a seed, and the remainder below is plain
    // arithmetic, unlike a standard distribution, whose results may differ between libraries. So a
    // seed named in a failure gives the same ride elsewhere. Adding, removing or reordering a draw
    // changes the rides of all seeds.
    std::mt19937 random(seed);
    const auto between
        = [&](int least, int most) { return least + int(random() % unsigned(most - least + 1)); };
    const bool isEachSecond = between(0, 1);
    const int sampleOfEvent = between(BeforeIt, Missing);
    // The second draw is made just for a device that writes each second. One that writes at longer
    // steps leaves its pauses without samples.
    const bool isRecordedOn = isEachSecond && between(0, 1);

    FitRecording recording;
    std::string track;
    int now = 0;
    // Separate from the lambda below because samples from a pause go into the FIT file alone. The
    // distance is in centimetres and follows the ridden time, so it does not change while she
    // stands.
    const auto recordFit = [&] {
        recording.record(
            now, { { FitRecord::power, UInt16, 200 }, { FitRecord::distance, UInt32, 500. * ridden } });
    };
    const auto record = [&] {
        recordFit();
        track
            += formatString("<Trackpoint><Time>%s</Time><DistanceMeters>%d</DistanceMeters><Extensions><TPX>"
                            "<Watts>200</Watts></TPX></Extensions></Trackpoint>",
                tcxTime(now), 5 * ridden);
    };
    // Writes the sample of the second in which the timer changes before the event, after it or not
    // at all, as drawn once for the whole ride. The loader thus meets both orders within one
    // second, and events without a sample of their own.
    const auto changeTimer = [&](int event) {
        if (sampleOfEvent == BeforeIt)
            record();
        recording.timer(now, event);
        if (sampleOfEvent == AfterIt)
            record();
    };
    stretches = between(2, 6);
    for (int stretch = 0; stretch < stretches; ++stretch) {
        changeTimer(start);
        // The end is drawn once, before the first step. The last step is cut to meet it exactly,
        // so a stretch of 40 s adds 40 to the ridden time even if the steps drawn would overshoot.
        for (const int end = now + between(40, 900); now < end;) {
            const int step = isEachSecond ? 1 : std::min(between(1, longestStep), end - now);
            now += step;
            ridden += step;
            // The sample at the end of the stretch is left to changeTimer. Writing it here as well
            // would give that second two samples.
            if (now < end)
                record();
        }
        changeTimer(stopAll);
        // Runs one to three times, and each round waits 5 to 1200 s. It also runs after the last
        // stretch, so the recording may go on after the last ride.
        for (int moreStops = between(0, 2); moreStops >= 0; --moreStops) {
            for (const int next = now + between(5, 1200); now < next;) {
                ++now;
                if (isRecordedOn)
                    recordFit();
            }
            // The last round writes no stop, as the next event is the start of the next stretch or
            // the end of the file. With moreStops drawn as 2, the timer is stopped three times in
            // all: once by changeTimer and twice here.
            if (moreStops)
                recording.timer(now, stopAll);
        }
    }
    recording.add(FitMessageNumber::session,
        { { FitSession::startTime, UInt32, recording.start },
            { FitSession::totalTimerTime, UInt32, ridden * 1000. } });
    fit = recording.finish();
    tcx = formatString(
        "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Lap StartTime=\"%s\">"
        "<TotalTimeSeconds>%d</TotalTimeSeconds><Track>%s</Track></Lap></Activity></Activities>"
        "</TrainingCenterDatabase>",
        tcxTime(0), ridden, track);
}

} // namespace

// A TCX file does not tell when the timer starts again, so the first sample after a pause counts for a whole
// step.
TEST(Pauses, AreLeftOutHoweverOftenTheTimerIsStopped)
{
    for (unsigned seed = 0; seed < 200; ++seed) {
        const TimerHistory history(seed);
        // The allowed error grows with the number of stretches, since each may lose or gain a step
        // at its ends. A ride in 6 stretches may be off by 24 s as FIT and by 42 s as TCX.
        for (const auto& [type, bytes, errorOfStretch] :
            { std::tuple("fit", history.fit, 4), { "tcx", history.tcx, TimerHistory::longestStep } })
            EXPECT_NEAR(measuredTime(LoadedWorkout(bytes, type).document), history.ridden,
                errorOfStretch * history.stretches)
                << type << " with the seed " << seed;
    }
}

// No step is common, so only the file's own sum tells a sample that lasts long from a stop.
TEST(Pauses, LongStepsAreRiddenAndStopsAreNot)
{
    const std::vector<double> times = sampleTimes();
    // 4800 - 1200 = 3600 s, the sum of the 60 steps without the stop.
    const double ridden = times.back() - stop;
    struct Case {
        const char* what;
        std::string bytes;
        std::string_view type;
        // In seconds. Where a file gives no usable total, this is not the ridden time but what the
        // loader makes of the steps alone.
        double measured;
    };
    // With a true total all formats must come to 3600 s. The FIT file without one and the PWX file
    // that claims no stops are expected at 1800 s, as much as 30 s for each of the 60 steps. The
    // false TCX total claims 30 s for each lap, far less than its samples span, and must not
    // shrink the ride to a minute.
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
        // Ends the whole test at the first file that does not load, as its document would have
        // nothing to measure. A wrong time below lets the other cases go on.
        ASSERT_TRUE(ride.succeeded) << what << ": " << ride.error;
        EXPECT_NEAR(measuredTime(ride.document), measured, 10) << what;
    }
}

// Samples that come every few seconds leave room for a stop that is shorter than those of other recordings.
TEST(Pauses, ShortStopsAreNotRiddenWhereTheFileSaysSo)
{
    constexpr int stops = 4, length = 25;
    std::vector<double> times { 0 };
    // The ordinary steps take 2, 3 or 4 s and add up to 300 s. Rows 25, 50, 75 and 100 come 25 s
    // later than that, so the last sample is at 400 and the last stop lies right before it.
    for (int row = 1; row <= 100; ++row)
        times.push_back(times.back() + 2 + row % 3 + (row % 25 == 0 ? length : 0));
    const double ridden = times.back() - stops * length;
    const std::pair<const char*, std::string> files[] = {
        { "fit", fitFile(times, ridden) },
        { "tcx", tcxFile(times, ridden) },
        { "pwx", pwxFile("ZEQ", times, ridden) },
    };
    // The error allowed is one second for each of the four stops.
    for (const auto& [type, bytes] : files)
        EXPECT_NEAR(measuredTime(LoadedWorkout(bytes, type).document), ridden, stops) << type;
}

// Nearly every second has a sample, so only the file's own sum tells some that were lost from a short stop.
TEST(Pauses, LostSamplesAreRiddenAndStopsAreNot)
{
    for (const int lost : { 2, 9 }) {
        std::vector<double> times;
        // Drops the last 2 or 9 seconds of each full minute, and moves everything from second 630
        // on by the stop. So 629 is followed by 1830, and the last sample is at 2430.
        for (int second = 0; second <= 1230; ++second)
            if (second % 60 < 60 - lost)
                times.push_back(second < 630 ? second : second + stop);
        // The ridden time is 2430 - 0 - 1200 = 1230 s and includes the lost seconds. The number of
        // samples leaves them out: 20 full minutes lose 2 or 9 each, so 1191 or 1051 samples
        // remain of 1231.
        const double ridden = times.back() - times.front() - stop, sampled = double(times.size());
        struct Case {
            const char* what;
            std::string bytes;
            std::string_view type;
            double measured;
        };
        // The same samples are read in two ways. A total of 1230 s says that the short gaps were
        // ridden, and a total equal to the number of samples says that they were stops. Without a
        // usable total they count as ridden, while the long stop is still left out.
        const Case cases[] = {
            { "FIT", fitFile(times, ridden), "fit", ridden },
            { "FIT that does not say", fitFile(times, 0), "fit", ridden },
            { "FIT with short stops", fitFile(times, sampled), "fit", sampled },
            { "TCX", tcxFile(times, ridden), "tcx", ridden },
            { "TCX with short stops", tcxFile(times, sampled), "tcx", sampled },
            { "PWX", pwxFile("ZEQ", times, ridden), "pwx", ridden },
            { "PWX with short stops", pwxFile("ZEQ", times, sampled), "pwx", sampled },
            { "PWX that always says 0", pwxFile("Another", times, times.back()), "pwx", ridden },
            { "JSON", jsonFile(times), "json", ridden },
        };
        for (const auto& [what, bytes, type, measured] : cases) {
            const LoadedWorkout ride(bytes, type);
            ASSERT_TRUE(ride.succeeded) << what << ": " << ride.error;
            EXPECT_NEAR(measuredTime(ride.document), measured, 2) << what << " that loses " << lost;
        }
    }
}

// Checks the timer events of a FIT file that has neither a distance nor a session, so no total can
// help. The results must be exact to the second.
TEST(Pauses, TheTimerEndsThem)
{
    constexpr int start = 0, stopAll = 4;
    struct Case {
        const char* what;
        std::vector<std::pair<int, int>> timer; // second, event
        // Left empty it is 0 to 0, which leaves out no sample because the seconds begin at 1.
        std::pair<int, int> unrecorded; // the first and the last second without a sample
        double measured;
    };
    // Of 300 s, a pause from a stop to the next start is taken out: 300 - 50 in the first case.
    // Where two stops come before the start, the pause runs from the later one, 200 to 250, and a
    // stop that no start follows takes out nothing here. A start in the second of its stop makes a
    // pause of no length.
    const Case cases[] = {
        { "recorded on", { { 100, stopAll }, { 150, start } }, {}, 250 },
        { "a short one", { { 100, stopAll }, { 103, start } }, { 101, 103 }, 297 },
        { "none at all", { { 100, stopAll }, { 100, start } }, {}, 300 },
        { "a start is missing", { { 100, stopAll }, { 200, stopAll }, { 250, start } }, {}, 250 },
        { "no start follows", { { 100, stopAll } }, {}, 300 },
    };
    for (const auto& [what, timer, unrecorded, measured] : cases) {
        FitRecording ride;
        for (int second = 1; second <= 300; ++second) {
            if (second < unrecorded.first || second > unrecorded.second)
                ride.record(second, { { FitRecord::power, UInt16, 200 } });
            for (const auto& [at, event] : timer)
                if (at == second)
                    ride.timer(at, event);
        }
        EXPECT_EQ(measuredTime(LoadedWorkout(ride.finish(), "fit").document), measured) << what;
    }
}

// An app that writes two records a second does so where the timer starts again, too.
TEST(Pauses, TwoRecordsAtTheirEndLeaveThemEmpty)
{
    constexpr int start = 0, stopAll = 4;
    FitRecording run;
    // Writes a heart rate and a power record in each of five uneven seconds. Both records thus
    // fall into the second of the stop and into that of the start, where they must not give the
    // pause a value.
    const auto recordFrom = [&](int first) {
        for (const int second : { 0, 20, 45, 70, 100 }) {
            run.heartRates(first + second, first + second);
            run.record(first + second, { { FitRecord::power, UInt16, 200 } });
        }
    };
    recordFrom(0);
    run.timer(100, stopAll);
    run.timer(2000, start);
    recordFrom(2000);
    // Each part lasts 100 s, so the 1900 s between the stop and the start must add nothing.
    EXPECT_EQ(measuredTime(LoadedWorkout(run.finish(), "fit").document), 200);
}

// Some devices record on while they are paused, until the ride is saved: then a second stop comes, and no
// start.
TEST(Pauses, AfterAStopWithoutAStartTheDistanceTells)
{
    constexpr int stopAll = 4;
    // Rides 5 m a second up to second 100 and then wavers between 500 and 502 m, so standing still
    // does not mean that the number stays exactly the same.
    const auto standing = [](int second) { return 5. * std::min(second, 100) + second % 3; };
    struct Case {
        const char* what;
        std::vector<int> stops;
        std::function<double(int)> distance; // m, by second
        double measured;
        bool isStopFirst = false; // or the sample of that second
    };
    // A stretch after an unanswered stop is taken out if the distance stands there, and kept if it
    // grows. In the race it starts anew at 5 m in each part and ends each at 500 m, so equal
    // distances at two stops do not prove a pause. A distance that is 0 throughout or ends at the
    // first stop tells nothing, and all 300 s stay.
    const Case cases[] = {
        { "saved after a pause", { 100, 300 }, standing, 100 },
        { "recorded on after the end", { 100 }, standing, 100 },
        { "a start is missing", { 100, 300 }, [](int second) { return 5. * second; }, 300 },
        { "the second start is missing", { 100, 200 },
            [](int second) { return 5. * (std::min(second, 100) + std::max(second - 200, 0)); }, 200 },
        { "a race of equal parts", { 100, 200, 300 },
            [](int second) { return 5. * ((second - 1) % 100 + 1); }, 300 },
        { "no sensor", { 100, 300 }, [](int) { return 0.; }, 300 },
        { "a sensor that was lost", { 100, 300 },
            [](int second) { return second < 100 ? 5. * second : missingValue; }, 300 },
        { "the last sample follows its stop, without a distance", { 100, 300 },
            [&](int second) { return second < 300 ? standing(second) : missingValue; }, 100, true },
        { "the last sample follows two stops in its second", { 300, 300 },
            [](int second) { return 5. * second; }, 300, true },
    };
    for (const auto& [what, stops, distance, measured, isStopFirst] : cases) {
        FitRecording ride;
        for (int second = 1; second <= 300; ++second) {
            const auto writeStops = [&] {
                // Writes a stop as often as the list names the second, so 300 listed twice gives
                // two events at the same time.
                for (auto count = std::ranges::count(stops, second); count; --count)
                    ride.timer(second, stopAll);
            };
            if (isStopFirst)
                writeStops();
            std::vector<FitStoredField> fields { { FitRecord::power, UInt16, 200 } };
            // A missing distance leaves the field out of the record, while the power is still
            // written.
            if (!isMissingValue(distance(second)))
                fields.emplace_back(FitRecord::distance, UInt32, distance(second) * 100);
            ride.record(second, fields);
            if (!isStopFirst)
                writeStops();
        }
        EXPECT_EQ(measuredTime(LoadedWorkout(ride.finish(), "fit").document), measured) << what;
    }
}

// An app records on until she is home, and counts the way there.
TEST(Pauses, AfterAStopWithoutAStartTheToldTimeTells)
{
    constexpr int start = 0, stopAll = 4, home = 300;
    using Timer = std::vector<std::pair<int, int>>; // second, event
    const Timer stoppedTwice { { 100, stopAll }, { home, stopAll } };
    struct Case {
        const char* what;
        Timer timer;
        // There are two ways to have no total: an empty optional writes no session at all, while
        // the missing value writes a session whose total is 0xFFFFFFFF, which FIT reads as no
        // value.
        std::optional<double> session; // s
        std::vector<double> laps;
        double measured;
    };
    // The distance grows by 3 m in every second here, so it cannot show the pause. A total near
    // the time up to the open stop ends the ride there: 104 is close enough to 100, and so are
    // laps of 60 + 40 when the session has no total or counts the pause. A total of 60 fits no
    // stop, and laps without a session do not count, so all 300 s stay. With an earlier pause, the
    // time to the stop is 150 - 30 = 120.
    const Case cases[] = {
        { "by the session", stoppedTwice, 104, {}, 100 },
        { "by the laps", stoppedTwice, missingValue, { 60, 40 }, 100 },
        { "by the laps, as the session counts the pause", stoppedTwice, home, { 60, 40 }, 100 },
        { "the last lap is missing, as the session is", stoppedTwice, {}, { 60, 40 }, home },
        { "a day on skis, without the lifts", stoppedTwice, 60, {}, home },
        { "after another pause", { { 50, stopAll }, { 80, start }, { 150, stopAll } }, 120, {}, 120 },
        { "nobody paused", { { home, stopAll } }, home, {}, home },
    };
    // Each case runs with the sample of a second before and after its timer events, and the order
    // must not change the result.
    for (const auto& [what, timer, session, laps, measured] : cases)
        for (const bool isStopFirst : { false, true }) {
            FitRecording run;
            run.timer(0, start);
            const auto writeTimer = [&](int second) {
                for (const auto& [at, event] : timer)
                    if (at == second)
                        run.timer(at, event);
            };
            for (int second = 1; second <= home; ++second) {
                if (isStopFirst)
                    writeTimer(second);
                run.record(second,
                    { { FitRecord::power, UInt16, 200 }, { FitRecord::distance, UInt32, second * 300. } });
                if (!isStopFirst)
                    writeTimer(second);
            }
            for (const double lap : laps)
                run.add(FitMessageNumber::lap, { { FitLap::totalTimerTime, UInt32, lap * 1000 } });
            if (session)
                run.add(FitMessageNumber::session,
                    { { FitSession::startTime, UInt32, run.start },
                        { FitSession::totalTimerTime, UInt32,
                            isMissingValue(*session) ? 0xFFFFFFFF : *session * 1000 } });
            EXPECT_EQ(measuredTime(LoadedWorkout(run.finish(), "fit").document), measured)
                << what << (isStopFirst ? ", the sample follows its stop" : "");
        }
}

// Writes all timer events before the first sample, so the loader has to place them by their time
// and not by their position in the file. The session tells the expected total, which in the last
// case supports the stop at 250 that no start follows.
TEST(Pauses, TheTimerMayBeToldBeforeAllSamples)
{
    constexpr int start = 0, stopAll = 4;
    struct Case {
        std::vector<std::pair<int, int>> timer; // second, event
        double measured;
    };
    const Case cases[] = {
        { { { 0, start }, { 100, stopAll }, { 150, start }, { 300, stopAll } }, 250 },
        { { { 0, start }, { 100, stopAll }, { 150, start } }, 250 },
        { { { 0, start }, { 250, stopAll } }, 250 },
    };
    for (const auto& [timer, measured] : cases) {
        FitRecording ride;
        for (const auto& [second, event] : timer)
            ride.timer(second, event);
        for (int second = 1; second <= 300; ++second)
            ride.record(second, { { FitRecord::power, UInt16, 200 } });
        ride.add(FitMessageNumber::session, { { FitSession::totalTimerTime, UInt32, measured * 1000 } });
        EXPECT_EQ(measuredTime(LoadedWorkout(ride.finish(), "fit").document), measured) << timer.size();
    }
}

// Some apps count on, but leave that out of the total. On skis she takes the lift in a pause. No total holds
// the way home.
TEST(Pauses, TheWayInOneCountsOnlyWhereTheTotalHoldsIt)
{
    constexpr int start = 0, stopAll = 4, cycling = 2;
    // She rides 500 m up to the stop at 100, moves 120 m at 2 m a second until the start at 160,
    // and rides 500 m more until the stop at 260. That is 1 km without the pause and 1.12 km with
    // it.
    constexpr double ridden = 1, whole = 1.12; // km
    for (const bool isRecordedOn : { true, false })
        for (const auto& [total, counted] :
            { std::pair(ridden + 0.05, ridden), { whole - 0.05, whole }, { 0., whole } }) {
            FitRecording ride;
            for (int second = 1; second <= 400; ++second) {
                // How many seconds of the pause have passed: 0 up to second 100, then up to 60,
                // and 60 from then on.
                const int paused = std::clamp(second - 100, 0, 60);
                if (isRecordedOn || second <= 100 || second > 160)
                    ride.record(second,
                        { { FitRecord::power, UInt16, 200 },
                            { FitRecord::distance, UInt32, 500. * (second - paused) + 200. * paused } });
                // The stop at 260 has no start, yet samples go on at 5 m a second to 400. These
                // 700 m are in none of the expected distances.
                if (second == 100 || second == 160 || second == 260)
                    ride.timer(second, second == 160 ? start : stopAll);
            }
            ride.add(FitMessageNumber::session,
                { { FitSession::sport, Enum, cycling }, { FitSession::totalTimerTime, UInt32, 200'000 },
                    { FitSession::totalDistance, UInt32, total * 100'000 } });
            const auto distances = LoadedWorkout(ride.finish(), "fit").channel(Channel::elapseddistance);
            // Guards the reading of index 99 below, the sample of second 100, where she has come
            // exactly 0.5 km.
            ASSERT_GT(distances.size(), 100);
            EXPECT_NEAR(distances[99], 0.5, 1e-9);
            EXPECT_NEAR(distances.back(), counted, 0.005) << total << ", " << isRecordedOn;
        }
}

// Some apps write the distance in samples of its own, here in two of three seconds. From 100 to 160 she
// stands.
TEST(Pauses, ADistanceAloneIsNoneUnlessItStandsStill)
{
    FitRecording fit;
    std::string track;
    for (int second = 1; second <= 300; ++second) {
        const int metres = 5 * (std::min(second, 100) + std::max(second - 160, 0));
        // Outside the pause every third sample has the power and the other two have the distance.
        // In the pause all samples have a distance that stays at 500 m, so the missing power there
        // must not be taken for the usual alternation.
        const bool isDistance = second % 3 || (second > 100 && second <= 160);
        fit.record(second,
            { isDistance ? FitStoredField(FitRecord::distance, UInt32, metres * 100.)
                         : FitStoredField(FitRecord::power, UInt16, 200) });
        track += formatString("<Trackpoint><Time>%s</Time>%s</Trackpoint>", tcxTime(second),
            isDistance ? formatString("<DistanceMeters>%d</DistanceMeters>", metres)
                       : "<Extensions><TPX><Watts>200</Watts></TPX></Extensions>");
    }
    // Both leave out the 60 s of standing. The FIT recording counts from its start at 0 and gives
    // 300 - 60, while the TCX track begins with its sample at second 1 and spans 299 s.
    EXPECT_EQ(measuredTime(LoadedWorkout(fit.finish(), "fit").document), 240);
    EXPECT_EQ(measuredTime(LoadedWorkout("<TrainingCenterDatabase><Activities><Activity><Lap><Track>" + track
                      + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
                  "tcx")
                               .document),
        239);
}

// Other devices end a pause with a sample that holds nothing but its time, or write one each second until
// then. How far she came until the next one says nothing of it.
TEST(Pauses, SamplesWithoutValuesStayInThePause)
{
    for (const int firstEmpty : { 140, 101 }) {
        std::string track, offsets, power, distances;
        // Negative metres ask for a sample with a time but no values. The comma is chosen before
        // any list grows, so the three JSON lists keep the same number of entries, with null where
        // the sample is empty.
        const auto add = [&](int time, int metres) {
            const bool isEmpty = metres < 0;
            const char* comma = offsets.empty() ? "" : ",";
            track += formatString("<Trackpoint><Time>%s</Time>%s</Trackpoint>", tcxTime(time),
                isEmpty ? "" : formatString("<DistanceMeters>%d</DistanceMeters><Watts>200</Watts>", metres));
            offsets += formatString("%s%d.0", comma, time * 1000);
            power += formatString("%s%s", comma, isEmpty ? "null" : "200.0");
            distances += formatString("%s%s", comma, isEmpty ? "null" : formatString("%d.0", metres));
        };
        int second = 0;
        // The steps take 2 or 4 s. This loop writes its last sample at 98 and leaves second at
        // 102, from which the loop after the empty samples goes on, 40 s later on the clock.
        for (; second <= 100; second += 2 + second % 3)
            add(second, second * 5);
        for (int time = firstEmpty; time <= 140; ++time)
            add(time, -1);
        for (; second <= 200; second += 2 + second % 3)
            add(second + 40, second * 5);
        const std::pair<const char*, std::string> files[] = {
            { "tcx",
                "<TrainingCenterDatabase><Activities><Activity><Lap><Track>" + track
                    + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>" },
            { "json",
                formatString(
                    R"({"detaildata":{"flatSamples":{"channels":[{"name":"MillisecondOffset","samples":[%s]},)"
                    R"({"name":"Power","samples":[%s]},{"name":"Distance","samples":[%s]}]}}})",
                    offsets, power, distances) },
        };
        // The last sample is at 240 on the clock, and without the pause of 40 s about 200 s
        // remain.
        for (const auto& [type, bytes] : files)
            EXPECT_NEAR(measuredTime(LoadedWorkout(bytes, type).document), 200, 5)
                << type << " from " << firstEmpty;
    }
}

// Under water a watch finds no satellite for minutes, and in a pool it may write a record only at the wall.
TEST(Pauses, ATriathlonsSwimHasLongSteps)
{
    constexpr int running = 1, cycling = 2, swimming = 5, pool = 17, openWater = 18;
    struct Leg {
        int sport;
        int subSport = 0;
        bool tellsStart = true;
    };
    const std::vector<Leg> races[] = {
        { { swimming, openWater }, { cycling }, { running } },
        { { swimming, pool }, { cycling }, { running } },
        { { swimming, pool, false }, { cycling }, { running } },
        { { running }, { swimming, pool }, { cycling } },
        { { running }, { cycling }, { swimming, openWater, false } },
        { { swimming, openWater }, { running }, { swimming }, { running } },
    };
    for (const auto& legs : races) {
        FitRecording race;
        race.timer(0, 0);
        int second = 0;
        for (const Leg& leg : legs) {
            // A leg lasts 920 s, which is 20 steps of 46 s in the water or 920 samples on land.
            // Both end exactly at the end of the leg.
            const int start = second, end = start + 920, step = leg.sport == swimming ? 46 : 1;
            for (second += step; second <= end; second += step)
                if (step > 1 || second <= start + 300 || second > start + 400) // a pause on land
                    race.record(second, { { FitRecord::power, UInt16, 200 } });
            // The loop leaves the clock one step past the end, so it is set back before the next
            // leg starts from it.
            second = end;
            std::vector<FitStoredField> session { { fitTimestamp, UInt32, race.start + end },
                { FitSession::totalElapsedTime, UInt32, 920e3 },
                { FitSession::sport, Enum, double(leg.sport) },
                { FitSession::subSport, Enum, double(leg.subSport) } };
            // Without a start time, the start of the leg can just be worked out from the session's
            // timestamp and its elapsed time.
            if (leg.tellsStart)
                session.push_back({ FitSession::startTime, UInt32, race.start + start });
            race.add(FitMessageNumber::session, session);
        }
        const auto onLand = std::ranges::count_if(legs, [](const Leg& leg) { return leg.sport != swimming; });
        // Three legs last 2760 s, and with two of them on land 2560 s are left. The race of four
        // legs comes to 3680 - 200 = 3480 s.
        EXPECT_NEAR(
            measuredTime(LoadedWorkout(race.finish(), "fit").document), second - 100. * double(onLand), 5)
            << legs[0].sport << ", " << legs[0].subSport << ", " << legs[1].sport;
    }
}

// Does the same with one activity for each leg, where the sport and the lap total take the place
// of the FIT sessions.
TEST(Pauses, ATriathlonsSwimHasLongStepsInATcxFile)
{
    std::string legs;
    int second = 0;
    for (const auto& [sport, step] : { std::pair("Running", 1), { "Other", 46 }, { "Biking", 1 } }) {
        const auto now
            = [&second] { return PKDateTime(2026, 6, 7, 8, second / 60, second % 60).isoString(); };
        const std::string start = now();
        std::string track;
        for (int time = step; time <= 920; time += step) {
            // The loop counts ridden seconds and this one counts the clock. At 300 the clock moves
            // by 100 s instead of 1, so a leg on land takes 99 s longer than the 920 s that its
            // lap tells.
            second += step == 1 && time == 300 ? 100 : step; // a pause on land
            track += formatString("<Trackpoint><Time>%sZ</Time><Extensions><TPX><Watts>200</Watts></TPX>"
                                  "</Extensions></Trackpoint>",
                now());
        }
        legs += formatString("<Activity Sport=\"%s\"><Lap StartTime=\"%sZ\"><TotalTimeSeconds>920"
                             "</TotalTimeSeconds><Track>%s</Track></Lap></Activity>",
            sport, start, track);
    }
    const std::string race
        = "<TrainingCenterDatabase><Activities>" + legs + "</Activities></TrainingCenterDatabase>";
    EXPECT_NEAR(measuredTime(LoadedWorkout(race, "tcx").document), 3 * 920, 5);
}

// Relies on tcxFile beginning its second lap at row 31, so the first list must have exactly 31
// samples for that lap to start at 1230. The result has 30 s on each side of the stop and a single
// second for the first sample after it.
TEST(Pauses, ALapAfterAStopBeginsWithoutIt)
{
    std::vector<double> times = wholeSeconds(0, 30);
    for (const double second : wholeSeconds(1230, 1260))
        times.push_back(second);
    EXPECT_EQ(measuredTime(LoadedWorkout(tcxFile(times, 60), "tcx").document), 61);
}

// The log book of a rowing machine gives each rest a lap of its own.
TEST(Pauses, ARestBetweenIntervalsIsNotRowed)
{
    // The samples begin at the first stroke, which may come long after the lap's start, and follow
    // in steps of 2 or 3 s. The rest lap begins at 60 but has samples just at 295, 297 and 299,
    // which must not make it ridden time.
    const auto lap = [](int start, int length, const char* intensity, int firstStroke) {
        std::string track;
        for (int second = firstStroke; second < start + length; second += second % 5 < 3 ? 2 : 3)
            track += formatString("<Trackpoint><Time>%s</Time><Extensions><TPX><Watts>200</Watts></TPX>"
                                  "</Extensions></Trackpoint>",
                tcxTime(second));
        return formatString("<Lap StartTime=\"%s\"><TotalTimeSeconds>%d</TotalTimeSeconds><Intensity>%s"
                            "</Intensity><Track>%s</Track></Lap>",
            tcxTime(start), length, intensity, track);
    };
    const LoadedWorkout row("<TrainingCenterDatabase><Activities><Activity>" + lap(0, 60, "Active", 0)
            + lap(60, 240, "Resting", 295) + lap(300, 60, "Active", 302)
            + "</Activity></Activities></TrainingCenterDatabase>",
        "tcx");
    EXPECT_NEAR(measuredTime(row.document), 120, 5);
    // The strokes of the first lap fall on 57, 59 and then 62, so 59 is its last sample and the
    // lap ends there.
    EXPECT_EQ(lapsOf(row.document), (std::vector<NamedRange> { { "Lap 1", 0, 59 }, { "Lap 2", 59, 300 } }));
}

// A wristband records on while it is paused, and says 0 m there, also where a lap begins in the pause. In
// both laps she stood at a light, too.
TEST(Pauses, OnlyThoseOfAWristbandAre0)
{
    constexpr int secondLap = 170;
    std::string laps = "<Lap><TotalTimeSeconds>150</TotalTimeSeconds><Track>";
    for (int second = 0; second <= 400; ++second) {
        const bool isPaused = second > 150 && second <= 200;
        // Grows in the seconds 0 to 50, 100 to 150, 200 to 250 and from 300 on. The two lights are
        // thus stretches where the distance stays at 250 and at 750 m, unlike the pause, where 0
        // is written between 500 and 505 m.
        const int moving = std::min(second, 50) + std::clamp(second - 100, 0, 50)
            + std::clamp(second - 200, 0, 50) + std::max(second - 300, 0);
        if (second == secondLap)
            laps += formatString("</Track></Lap><Lap StartTime=\"%s\"><TotalTimeSeconds>200"
                                 "</TotalTimeSeconds><Track>",
                tcxTime(second));
        laps += formatString("<Trackpoint><Time>%s</Time><DistanceMeters>%d</DistanceMeters><Extensions><TPX>"
                             "<Watts>200</Watts></TPX></Extensions></Trackpoint>",
            tcxTime(second), isPaused ? 0 : 5 * moving);
    }
    const LoadedWorkout run("<TrainingCenterDatabase><Activities><Activity>" + laps
            + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
        "tcx");
    // Of 400 s the 50 s of the pause are left out and both lights are kept, which agrees with the
    // lap totals of 150 + 200.
    EXPECT_NEAR(measuredTime(run.document), 350, 4);
}

// Some laps count the minute for which she stood at a light.
TEST(Pauses, WhatWasRecordedInOneIsNotRiddenWhereTheLapLeavesItOut)
{
    // She rides 20 s, stands for the pause and rides 20 s more, with a sample every second. A lap
    // of 40 s leaves the standing out, whether it lasted 60 or 600 s, and one second more is
    // counted. A lap of 100 s holds the minute, so it stays.
    for (const auto& [pause, total, measured] :
        { std::tuple(60, 40, 41), std::tuple(60, 100, 100), std::tuple(600, 40, 41) }) {
        std::string track;
        for (int second = 0; second <= 40 + pause; ++second)
            track += formatString(
                "<Trackpoint><Time>%s</Time><DistanceMeters>%d</DistanceMeters><Extensions><TPX><Watts>200"
                "</Watts></TPX></Extensions></Trackpoint>",
                tcxTime(second), 10 * (std::min(second, 20) + std::max(second - 20 - pause, 0)));
        const LoadedWorkout ride(
            formatString("<TrainingCenterDatabase><Activities><Activity><Lap><TotalTimeSeconds>%d"
                         "</TotalTimeSeconds><Track>%s</Track></Lap></Activity></Activities>"
                         "</TrainingCenterDatabase>",
                total, track),
            "tcx");
        EXPECT_EQ(measuredTime(ride.document), measured);
    }
}
