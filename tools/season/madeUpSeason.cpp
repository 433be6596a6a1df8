/*
 * Makes up an athlete's training and writes it to disk as workout files in her folder. A plan
 * function turns a number of days before today into a session of laps, and train() runs one plan
 * over all the wanted days: it sets the dated thresholds, lets four threads write the workouts,
 * then updates the athlete's workout cache and waits until the app is idle. Days are counted back
 * from today throughout, so 0 is today and a larger number is earlier. Thresholds have to be set
 * before a workout is written, because its file stores the athlete's values of that day.
 */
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
#include <numbers>
#include <stdexcept>

namespace {

// Fitness grows over this span; days further back all share its starting values.
constexpr unsigned seasonDays = 120;
constexpr unsigned daysOfABlock = 28;
// Days 14 to 20 of a block, counted back. makeUpSeason derives the days of new thresholds from it,
// so the two move together.
constexpr unsigned easyWeek = 2; // of a block's four, counted back from today
constexpr unsigned daysOfARound = 6; // of the cyclist

struct Session {
    std::string_view sport;
    std::string_view title;
    MadeUpLaps laps;
};

// A warm-up, then work and rest in turn, then a cool-down in place of the last rest. Three times
// 10 min with rests of 5 min gives 900, 600, 300, 600, 300, 600 and 600 s, 65 min in all. The
// count has to be at least 1, or the cool-down would replace the warm-up.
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
    // Capped before the subtraction, so that it does not fall below 0 in years of training: 30
    // days ago gives 0.75, 300 days ago gives 0.
    return 1 - double(std::min(daysAgo, seasonDays)) / seasonDays;
}

// What she can really do on a day, whatever thresholds are set in her document. Threshold power
// climbs from 228 W to 260 W and is 252 W 30 days ago. The paces are minutes per distance, so they
// fall as she gets faster.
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

// The week is an index from 0 to 3 counted back, so 0 is the latest week of its block. Both plans
// take their hard rides from here.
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
        // The empty rest does not reach the workout: with a count of 1 it is the last lap, which
        // the cool-down replaces.
        return { Sport::roadBike, "Hour of truth", intervals(1, { 2700, 1 }, {}, 0.62) };
    }
}

// The day of her week is daysAgo % 7, not the calendar's weekday. makeUpSeason counts on days 0, 1
// and 2 being a ride, a swim and a run.
Session sessionOn(unsigned daysAgo)
{
    // Counted back, so read it from right to left: after the easy 0.6 come 1 and 1.1, and then the
    // 1.15 of the next block.
    constexpr double volumes[] = { 1.1, 1, 0.6, 1.15 };
    // The remainder is taken first: 45 days ago is day 17 of its block, and so in week 2, the easy
    // one.
    const unsigned weekOfBlock = daysAgo % daysOfABlock / 7;
    const double volume = volumes[weekOfBlock] * (0.7 + 0.3 * progressOn(daysAgo));
    // Answers seconds, but in whole minutes. Three days ago the volume is about 1.09, so 55
    // planned minutes become 60 and the lap lasts 3600 s.
    const auto minutes = [&](double planned) { return 60 * unsigned(std::lround(planned * volume)); };
    // The volume does not fall below 0.6 * 0.7 = 0.42, so the 5 and 8 planned here still give 2
    // and 3 repeats, and intervals() gets no count of zero.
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
        // The sprints keep their length whatever the volume; only the steady laps at both ends
        // stretch with it. They are the hardest efforts of this plan over two minutes and less.
        return { Sport::roadBike, "Endurance with sprints",
            { { minutes(25), 0.68 }, { 12, 3.3 }, { 480, 0.6 }, { 30, 2.4 }, { 480, 0.6 },
                { 60, weekOfBlock == easyWeek ? 1.9 : 1.6 }, { 480, 0.6 }, { 120, 1.45 },
                { minutes(15), 0.64 } } };
    default:
        return { Sport::run, "Track repeats", intervals(times(5), { 180, 1.12 }, { 120, 0.66 }, 0.78) };
    }
}

// Five rides of one to five hours, then a run or a swim.
Session cyclistsSessionOn(unsigned daysAgo)
{
    const unsigned round = daysAgo / daysOfARound;
    // Her seasons rise and fall, by up to a quarter.
    const double volume = 0.875 + 0.125 * std::cos(2 * std::numbers::pi * daysAgo / 365);
    // The volume is 1 today and 0.75 half a year ago. The 120 min that open the long ride are then
    // 90 min, 182 days ago.
    const auto minutes = [&](double planned) { return 60 * unsigned(std::lround(planned * volume)); };
    switch (daysAgo % daysOfARound) {
    case 0:
        return hardRide(round % 4);
    case 1:
        return { Sport::roadBike, "Recovery spin", { { minutes(80), 0.5 } } };
    case 2:
        return { Sport::roadBike, "Long ride",
            { { minutes(120), 0.62 }, { minutes(30), 0.85 }, { minutes(150), 0.6 } } };
    case 3:
        // Passes a fixed day to pick the swim or the run, not the real one. Their length is
        // therefore the same over all the years, while the pace still follows the real day in
        // record().
        return sessionOn(round % 2 ? 1 : 2);
    case 4:
        return { Sport::roadBike, "Club ride",
            { { minutes(70), 0.62 }, { 12, 3.2 }, { minutes(50), 0.72 }, { 60, 1.7 },
                { minutes(60), 0.6 } } };
    default:
        return { Sport::roadBike, "Tempo",
            { { minutes(45), 0.62 }, { minutes(45), 0.86 }, { minutes(45), 0.6 } } };
    }
}

// What a coach would plan, in round numbers.
PKWorkoutTotals planFor(const Session& session)
{
    // An hour at an effort of 1 counts 100, and effort counts squared. The gym's 3600 s at 0.7
    // make 49, which is planned as 50.
    double seconds = 0, stress = 0;
    for (const MadeUpLap& lap : session.laps) {
        seconds += lap.seconds;
        stress += lap.seconds / 36. * lap.effort * lap.effort;
    }
    // Rounds stress to fives and duration to five minutes, so that plan and recording differ a
    // little, as they do in life.
    return { .stress = 5 * std::round(stress / 5), .duration = 300 * std::round(seconds / 300) };
}

// The day is also the seed, so a day gets the same samples in a short season and in a long one.
// Fitness comes from fitnessOn() and not from the thresholds set in the document, which lag behind
// it between two tests.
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
std::string writeWorkout(const PKAthleteDocument& athlete, const Session& session, unsigned daysAgo)
{
    auto& app = *PKApp::current();
    // Starts at 7:30, 8:30 or 9:30, in turn.
    const PKDateTime start(PKDate::today() - daysAgo, PKTime(7 + daysAgo % 3, 30, 0));
    PKWorkoutDocument workout;
    workout.setStartDateTime(start);
    workout.setTitle(session.title);
    workout.setPlannedTotals(planFor(session));
    // Finds the thresholds that train() has set before the writers start. Several threads read the
    // athlete here at once, so nothing may change her while they run.
    const PKAthleteValues values = athlete.valuesOn(start.date);
    workout.editFields([&](PKWorkoutFields& fields) { fields.athleteValues = values; });
    record(workout, session, daysAgo);
    // Has to follow the recording and come before the document is written, or the file would not
    // hold the updated state.
    workout.updateDocument(nullptr);

    const std::string folder = app.joinPath(athlete.folderPath(), std::to_string(start.date.year()));
    const std::string path = app.joinPath(
        folder, numberedFileName(workoutFileStem(athlete.relativeDirectory(), start), 1, workoutExtension));
    PKMemoryWriter writer;
    std::string error;
    // Stops at the first step that fails. The folder is asked for with every workout, also by
    // several threads at once, so makeFolder has to succeed for one that exists. The exception
    // leaves the thread through its future.
    if (!workout.writeDocument(writer) || !app.makeFolder(folder, error)
        || !app.writeFile(path, writer.bytes(), error))
        throw std::runtime_error(formatString("Unable to write %s. %s", path, error));
    return path;
}

// Sets the values that she has on that day, under that day's date. A value that is missing is
// skipped, so it does not hide an earlier one.
void setThresholds(PKAthleteDocument& athlete, unsigned daysAgo)
{
    PKAthleteValues fitness = fitnessOn(daysAgo);
    for (const std::string_view key : AthleteSetting::dated)
        if (const double value = *fitness.forSetting(key); !isMissingValue(value))
            athlete.setDatedValue(value, key, PKDate::today() - daysAgo);
}

// Answers the paths, today's first.
std::vector<std::string> train(PKAthleteDocument& athlete, unsigned days, Session (*plan)(unsigned daysAgo),
    const std::vector<unsigned>& thresholdDays)
{
    // At least three, because makeUpSeason reads the first three paths even of a season of one
    // day. Those without a workout stay empty.
    std::vector<std::string> paths(std::max(days, 3u));
    {
        // Lives until the end of this block, which closes before the wait below: the one update
        // has to be let go before anyone can wait for it.
        const HeldUpdates oneUpdateForAll(athlete);
        for (unsigned daysAgo : thresholdDays)
            setThresholds(athlete, daysAgo);
        constexpr unsigned writers = 4;
        std::future<void> written[writers];
        for (unsigned writer = 0; writer < writers; ++writer)
            written[writer] = std::async(std::launch::async, [&, writer] {
                // Each writer takes every fourth day: writer 1 has days 1, 5, 9 and so on. No two
                // share an element of paths and the vector keeps its size, so no lock is needed.
                for (unsigned daysAgo = writer; daysAgo < days; daysAgo += writers)
                    paths[daysAgo] = writeWorkout(athlete, plan(daysAgo), daysAgo);
            });
        // Throws here what a writer threw. The other futures then wait for their threads as they
        // are destroyed, before paths goes away.
        for (auto& one : written)
            one.get();
        PKProgressHint hint;
        // Needs all files on disk, so it comes after the last writer.
        athlete.updateWorkoutCache(nullptr, hint);
    }
    waitUntilIdle();
    return paths;
}

} // namespace

MadeUpSeason makeUpSeason(PKAthleteDocument& athlete, unsigned days)
{
    // She sets her thresholds anew after each block's test.
    std::vector<unsigned> thresholdDays;
    // Starts at 13, the day after the test of day 14. The limit lies a block beyond the season, so
    // the last entry falls before its first workout: 120 days give 13, 41, 69, 97 and 125. Without
    // the 125, the workouts before day 97 would have no thresholds.
    for (unsigned daysAgo = 7 * easyWeek - 1; daysAgo < days + daysOfABlock; daysAgo += daysOfABlock)
        thresholdDays.push_back(daysAgo);
    const std::vector<std::string> paths = train(athlete, days, sessionOn, thresholdDays);
    return { .ride = paths[0], .run = paths[2], .swim = paths[1] };
}

void makeUpCyclistsYears(PKAthleteDocument& athlete, unsigned rides)
{
    // Five of six days are rides, so 3,000 rides take 3,600 days.
    const unsigned days = rides * daysOfARound / (daysOfARound - 1);
    // Sets thresholds once, on the day before the first workout. In the last 120 days she outgrows
    // them, as record() goes on using her real fitness.
    train(athlete, days, cyclistsSessionOn, { days });
}
