/*
 * Measures building and drawing two of the default charts, and how soon a build ends when it is
 * cancelled. Fitness and Form runs over the athlete with 5,000 workouts, the other two over a
 * second athlete with a made-up season, who is added to the same library at the first call. For
 * the cancelled build, prepare starts a thread and the measured function stops it.
 */
#include "charts/thread/PKAthleteChartThread.h"
#include "harness.h"
#include "LargeLibrary.h"
#include "season/madeUpSeason.h"
#include "support/BuiltChart.h"

namespace {

constexpr PKSize windowSize { 1200, 700 };

// Beside the one with 5,000 workouts, whose recordings are too short to cost anything
PKAthleteDocument& athleteWithSeason()
{
    static PKAthleteDocument* const athlete = [] {
        // Opens the library first, because the new athlete is added to its home document.
        largeLibrary();
        std::string handle;
        PKAthleteDocument* const added
            = PKApp::current()->homeDocument()->addAthlete("Sample", "Sam", handle);
        makeUpSeason(*added);
        return added;
    }();
    return *athlete;
}

const Benchmark fitnessAndForm({
    .name = "default-chart-fitness",
    .what = "Fitness and Form over 14 years, built and drawn",
    .measured =
        [] {
            const BuiltChart built(*defaultChart("Athlete/Fitness and Form"), *largeLibrary().athlete,
                { .ranges = { std::string(RangeId::all) }, .size = windowSize });
            keep(built.draw());
        },
    .prepare = [] { largeLibrary(); },
    .milliseconds = 40,
});

void drawPowerCurve()
{
    PKAthleteDocument& athlete = athleteWithSeason();
    keep(BuiltChart(*defaultChart("Athlete/Power Curve"), athlete, { .size = windowSize }).draw());
}

const Benchmark powerCurve({
    .name = "default-chart-power-curve",
    .what = "Power Curve over a season, from the caches, built and drawn",
    .measured = drawPowerCurve,
    .prepare =
        [] {
            // The first drawing fills the caches outside the clock. It is needed once, so later
            // rounds skip it.
            static std::once_flag cachesFilled;
            std::call_once(cachesFilled, drawPowerCurve);
        },
    .milliseconds = 80,
});

// Carries the running build from prepare to the measured function, which leaves it empty for the
// next round.
std::unique_ptr<PKChartThread> runningBuild;

const Benchmark cancelled({
    .name = "default-chart-cancelled",
    .what = "a build ends that was cancelled while it opened her workouts",
    .measured =
        [] {
            // The thread has to have ended before its object is destroyed. This wait is the time
            // of interest.
            runningBuild->quitAndWait();
            runningBuild.reset();
        },
    .prepare =
        [] {
            PKAthleteDocument& athlete = athleteWithSeason();
            // No cache knows this expression yet.
            static unsigned number = 0;
            const auto chart = defaultChart("Athlete/Power Curve");
            // The first round asks for bikepower+1, the second for bikepower+2, so no result of an
            // earlier round fits.
            chart->series.front().expression = formatString("meanmax(bikepower+%u)", ++number);
            runningBuild = std::make_unique<PKAthleteChartThread>(nullptr, *chart, &athlete,
                std::vector { std::string(RangeId::all) }, std::vector<std::string>());
            runningBuild->start();
            // A head start of 20 ms, so the cancelling meets a build that is under way and not one
            // that has yet to begin.
            PKApp::current()->sleepSeconds(0.02f);
        },
    .milliseconds = 50,
});

} // namespace
