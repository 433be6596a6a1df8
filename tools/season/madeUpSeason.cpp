#include "season/madeUpSeason.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKNotices.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKWriter.h"
#include "season/madeUpWorkouts.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/workoutFileNames.h"

#include <algorithm>
#include <future>
#include <stdexcept>

namespace {

constexpr unsigned seasonDays = 120;
constexpr unsigned daysOfABlock = 28;
constexpr unsigned easyWeek = 2; // of a block's four, counted back from today

struct Session {
    std::string_view sport;
    std::string_view title;
    MadeUpLaps laps;
};

MadeUpLaps intervals(unsigned count, MadeUpLap work, MadeUpLap rest, double easyEffort)
{
    MadeUpLaps laps { { 900, easyEffort } };
    for (unsigned i = 0; i < count; ++i)
        laps.insert(laps.end(), { work, rest });
    laps.back() = { 600, easyEffort };
    return laps;
}

// 0 at the start of the season, 1 today.
double progressOn(unsigned daysAgo)
{
    return 1 - double(std::min(daysAgo, seasonDays)) / seasonDays;
}

PKAthleteValues fitnessOn(unsigned daysAgo)
{
    const double progress = progressOn(daysAgo);
    return { .weight = 68,
        .thresholdPower = std::round(228 + 32 * progress),
        .thresholdHeartRate = 165,
        .maximumHeartRate = 188,
        .thresholdPace = 4.75 - 0.3 * progress,
        .thresholdSwimPace = 1.85 - 0.1 * progress };
}

Session hardRide(unsigned weekOfBlock)
{
    switch (weekOfBlock) {
    case 0:
        return { Sport::roadBike, "Threshold 3 × 10 min", intervals(3, { 600, 1 }, { 300, 0.55 }, 0.65) };
    case 1:
        return { Sport::roadBike, "Hills 5 × 4 min", intervals(5, { 240, 1.16 }, { 210, 0.5 }, 0.65) };
    case easyWeek:
        return { Sport::roadBike, "Test: 5 and 20 min",
            { { 900, 0.62 }, { 300, 1.24 }, { 600, 0.5 }, { 1200, 1.06 }, { 600, 0.55 } } };
    default:
        return { Sport::roadBike, "Hour of truth", intervals(1, { 2700, 1 }, {}, 0.62) };
    }
}

Session sessionOn(unsigned daysAgo)
{
    constexpr double volumes[] = { 1.1, 1, 0.6, 1.15 };
    const unsigned weekOfBlock = daysAgo % daysOfABlock / 7;
    const double volume = volumes[weekOfBlock] * (0.7 + 0.3 * progressOn(daysAgo));
    const auto minutes = [&](double planned) { return 60 * unsigned(std::lround(planned * volume)); };
    const auto times = [&](double planned) { return unsigned(std::lround(planned * volume)); };
    switch (daysAgo % 7) {
    case 0:
        return hardRide(weekOfBlock);
    case 1:
        return { Sport::swim, "Pool intervals", intervals(times(8), { 200, 1.04 }, { 60, 0.84 }, 0.88) };
    case 2:
        return { Sport::run, "Long run",
            { { minutes(15), 0.76 }, { minutes(50), 0.82 }, { minutes(15), 0.88 } } };
    case 3:
        return { Sport::roadBike, "Long ride",
            { { minutes(55), 0.68 }, { minutes(25), 0.88 }, { minutes(50), 0.7 }, { minutes(25), 0.66 } } };
    case 4:
        return { Sport::strength, "Gym", { { 3600, 0.7 } } };
    case 5:
        return { Sport::roadBike, "Endurance with sprints",
            { { minutes(25), 0.68 }, { 12, 3.3 }, { 480, 0.6 }, { 30, 2.4 }, { 480, 0.6 },
                { 60, weekOfBlock == easyWeek ? 1.9 : 1.6 }, { 480, 0.6 }, { 120, 1.45 },
                { minutes(15), 0.64 } } };
    default:
        return { Sport::run, "Track repeats", intervals(times(5), { 180, 1.12 }, { 120, 0.66 }, 0.78) };
    }
}

// A coach plans in round numbers.
PKWorkoutTotals planFor(const Session& session)
{
    double seconds = 0, stress = 0;
    for (const MadeUpLap& lap : session.laps) {
        seconds += lap.seconds;
        stress += lap.seconds / 36. * lap.effort * lap.effort;
    }
    return { .stress = 5 * std::round(stress / 5), .duration = 300 * std::round(seconds / 300) };
}

void record(PKWorkoutDocument& workout, const Session& session, unsigned daysAgo)
{
    const PKAthleteValues fitness = fitnessOn(daysAgo);
    if (session.sport == Sport::roadBike)
        makeUpRide(workout, session.laps, fitness.thresholdPower, daysAgo);
    else if (session.sport == Sport::run)
        makeUpRun(workout, session.laps, fitness.thresholdPace, daysAgo);
    else if (session.sport == Sport::swim)
        makeUpSwim(workout, session.laps, fitness.thresholdSwimPace, daysAgo);
    else
        makeUpStrengthSession(workout, session.laps, daysAgo);
}

// As a file that is up to date already, so that her scan only has to read it.
std::string writeWorkout(const PKAthleteDocument& athlete, unsigned daysAgo)
{
    auto& app = *PKApp::current();
    const Session session = sessionOn(daysAgo);
    const PKDateTime start(PKDate::today() - daysAgo, PKTime(7 + daysAgo % 3, 30, 0));
    PKWorkoutDocument workout;
    workout.setStartDateTime(start);
    workout.setTitle(session.title);
    workout.setPlannedTotals(planFor(session));
    const PKAthleteValues values = athlete.valuesOn(start.date);
    workout.editFields([&](PKWorkoutFields& fields) { fields.athleteValues = values; });
    record(workout, session, daysAgo);
    workout.updateDocument(nullptr);

    const std::string folder = app.joinPath(athlete.folderPath(), std::to_string(start.date.year()));
    const std::string path = app.joinPath(
        folder, numberedFileName(workoutFileStem(athlete.relativeDirectory(), start), 1, workoutExtension));
    PKMemoryWriter writer;
    std::string error;
    if (!workout.writeDocument(writer) || !app.makeFolder(folder, error)
        || !app.writeFile(path, writer.bytes(), error))
        throw std::runtime_error(formatString("Unable to write %s. %s", path, error));
    return path;
}

// She sets them anew after each block's test.
void setThresholds(PKAthleteDocument& athlete, unsigned days)
{
    for (unsigned daysAgo = 7 * easyWeek - 1; daysAgo < days + daysOfABlock; daysAgo += daysOfABlock) {
        PKAthleteValues fitness = fitnessOn(daysAgo);
        for (const std::string_view key : AthleteSetting::dated)
            if (const double value = *fitness.forSetting(key); !isMissingValue(value))
                athlete.setDatedValue(value, key, PKDate::today() - daysAgo);
    }
}

} // namespace

MadeUpSeason makeUpSeason(PKAthleteDocument& athlete, unsigned days)
{
    std::vector<std::string> paths(std::max(days, 3u));
    {
        const HeldUpdates oneUpdateForAll(athlete);
        setThresholds(athlete, days);
        constexpr unsigned writers = 4;
        std::future<void> written[writers];
        for (unsigned writer = 0; writer < writers; ++writer)
            written[writer] = std::async(std::launch::async, [&, writer] {
                for (unsigned daysAgo = writer; daysAgo < days; daysAgo += writers)
                    paths[daysAgo] = writeWorkout(athlete, daysAgo);
            });
        for (auto& one : written)
            one.get();
        PKProgressHint hint;
        athlete.updateWorkoutCache(nullptr, hint);
    }
    waitUntilIdle();
    return { .ride = paths[0], .run = paths[2], .swim = paths[1] };
}
