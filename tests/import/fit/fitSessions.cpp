/*
 * Checks which sport, distance and duration a workout takes from the session and sport messages of
 * a recording, and when its samples decide instead. The tests build a recording message by message
 * with FitRecording, turn it into bytes with finish() and load these into a PKWorkoutDocument.
 * Most of them keep the samples equal over a table of cases, so that a different result can only
 * come from the messages around them.
 */
#include "import/FitRecording.h"

// What the messages around the samples say of a workout.

TEST(FitSessions, OnlyASportThatTheFileDoesNotNameIsGuessed)
{
    constexpr int gymMachine = 4;
    // Each row holds sport, sub-sport and the expected result. A row that names no sport falls
    // back on the samples, whose pace means a run. A sport that is named but has no counterpart
    // here must not fall back: 10 with 0, and 13, give "other" although the same samples would say
    // "run".
    const std::tuple<int, int, std::string_view> cases[] = {
        { 0, 0, Sport::run }, // its samples say 12 km/h
        { 254, 0, Sport::run },
        { 255, 255, Sport::run },
        { gymMachine, 0, Sport::run },
        { gymMachine, 1, Sport::run }, // a treadmill
        { gymMachine, 6, Sport::roadBike },
        { gymMachine, 14, Sport::row },
        { gymMachine, 15, Sport::other }, // a crosstrainer
        { gymMachine, 25, Sport::xCSki },
        { 2, 0, Sport::roadBike },
        { 2, 8, Sport::mountainBike },
        { 2, 9, Sport::mountainBike },
        { 10, 20, Sport::strength },
        { 10, 0, Sport::other },
        { 13, 0, Sport::other }, // skis
        { 17, 0, Sport::walk },
        { 21, 0, Sport::roadBike },
        { 21, 47, Sport::mountainBike },
        { 35, 0, Sport::walk },
    };
    for (const auto& [sport, subSport, expected] : cases) {
        FitRecording fit;
        // The distance counts hundredths of a metre, so 333 a second are 3.33 m/s or about 12
        // km/h, and the last sample stands at 199.8 m.
        for (int second = 1; second <= 60; ++second)
            fit.record(second, { { FitRecord::distance, UInt32, second * 333. } });
        fit.session(60, sport, subSport);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, fit.finish()));
        EXPECT_EQ(workout.sportType(), expected) << sport << ", " << subSport;
    }
}

// A device that goes off on the way writes no session. Another one names a sport beside it, which may be
// wrong.
TEST(FitSessions, WithoutOneTheSportMessageNamesTheSport)
{
    constexpr int running = 1, cycling = 2, transition = 3, swimming = 5, walking = 11, mountain = 8;
    struct Case {
        std::vector<std::pair<int, int>> before; // the session: sport and sub-sport
        int session; // or 0
        std::vector<std::pair<int, int>> after;
        std::string_view expected;
    };
    // Without a session a single sport message decides, together with its sub-sport. Three
    // different sports give "other", not the first or the last of them. A session that says
    // walking wins over a message that says running, whether that one stands before the samples or
    // after the session.
    const Case cases[] = {
        { {}, 0, {}, Sport::run }, // its samples say 12 km/h
        { { { 0, 0 }, { cycling, mountain } }, 0, {}, Sport::mountainBike },
        { { { swimming, 0 }, { transition, 0 }, { cycling, 0 } }, 0, {}, Sport::other },
        { { { running, 0 } }, walking, {}, Sport::walk },
        { {}, walking, { { running, 0 } }, Sport::walk },
    };
    for (const auto& [before, session, after, expected] : cases) {
        FitRecording fit;
        // Writes one sport message for each pair and nothing for an empty list, so the same call
        // serves both places.
        const auto name = [&](const std::vector<std::pair<int, int>>& sports) {
            for (const auto& [sport, subSport] : sports)
                fit.add(FitMessageNumber::sport,
                    { { FitSport::sport, Enum, double(sport) },
                        { FitSport::subSport, Enum, double(subSport) } });
        };
        name(before);
        for (int second = 1; second <= 60; ++second)
            fit.record(second, { { FitRecord::distance, UInt32, second * 333. } });
        // Zero has to skip the call: a session with sport 0 would still be a session, and the
        // cases without one would no longer test that.
        if (session)
            fit.session(60, session);
        name(after);
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, fit.finish()));
        EXPECT_EQ(workout.sportType(), expected) << before.size() << ", " << session;
    }
}

TEST(FitSessions, ARouteIsNoWorkoutUnlessItWasRidden)
{
    for (const bool isRidden : { false, true }) {
        FitRecording route;
        // File type 6 marks a route. It stays the same in both passes, as do the lap and the two
        // positions, so the session alone decides whether the file loads.
        route.add(FitMessageNumber::fileId, { { FitFileId::type, Enum, 6 } });
        route.lap(0, 60);
        // Latitudes are in semicircles, 180 degrees to 2^31 of them, so 1e9 is about 83.8 degrees.
        route.record(1, { { FitRecord::latitude, Int32, 1e9 } });
        route.record(60, { { FitRecord::latitude, Int32, 1.001e9 } });
        if (isRidden)
            route.session(60);
        registerImport();
        const std::string bytes = route.finish();
        PKMemoryReader reader(bytes, "route.fit");
        PKWorkoutDocument workout;
        std::string error;
        EXPECT_EQ(workout.loadDocument(reader, {}, error), isRidden);
        EXPECT_EQ(error, isRidden ? "" : "The file holds a route, no workout.");
    }
}

TEST(FitSessions, TotalsTellWhatSamplesDoNot)
{
    for (const bool hasSamples : { false, true }) {
        FitRecording row;
        row.timer(0, 0);
        if (hasSamples)
            row.heartRates(1, 60);
        row.lap(0, 1900);
        // Times are in milliseconds and the distance in centimetres: 1900 s elapsed, 1800 s on the
        // timer, 7500 m. The 100 s between the two times show which of them becomes the duration.
        row.add(FitMessageNumber::session,
            { { FitSession::startTime, UInt32, row.start }, { FitSession::sport, Enum, 15 },
                { FitSession::totalElapsedTime, UInt32, 1900e3 },
                { FitSession::totalTimerTime, UInt32, 1800e3 },
                { FitSession::totalDistance, UInt32, 7500e2 } });
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, row.finish()));
        PKWorkoutTotals totals;
        totals.distance = 7.5; // which a pulse doesn't tell
        // Only without samples does the session have to supply the duration, and then it is the
        // timer's time, not the elapsed one.
        if (!hasSamples)
            totals.duration = 1800;
        EXPECT_EQ(workout.completedTotals(), totals);
        workout.updateDocument(nullptr);
        // With samples, their 60 s count and not the 1800 s of the session.
        EXPECT_EQ(workout.entireRange()->metricValue(Metric::duration), hasSamples ? 60 : 1800);
    }
}

// What a runner tells her watch of the treadmill stands in the session alone.
TEST(FitSessions, ARunWithoutPositionsHasTheDistanceOfItsSession)
{
    constexpr int running = 1, cycling = 2, walking = 11;
    // The value by which FIT marks a signed 32-bit field as empty: the record has the field, but
    // no position.
    constexpr double none = 0x7FFFFFFF;
    struct Case {
        const char* what;
        int sport;
        double told; // km; the records say 1 km
        double latitude; // once, in semicircles
        double factor;
        double completed = missingValue; // km
    };
    // The records reach 1 km, so a told distance of 0.75 km scales distance and speed by 0.75.
    // Half a percent of difference (1.005) changes nothing, and neither does a told distance of 0.
    // One real latitude is enough to keep the recorded distance, while a latitude of 0 doesn't
    // count as one. With 4 km told, the samples stay as they are and the told distance goes to the
    // completed totals.
    const Case cases[] = {
        { "corrected", running, 0.75, none, 0.75 },
        { "a walk", walking, 1.5, none, 1.5 },
        { "only rounded", running, 1.005, none, 1 },
        { "not told", running, 0, none, 1 },
        { "measured by satellites", running, 0.75, 1e9, 1 },
        { "without a satellite", running, 0.75, 0, 0.75 },
        { "a ride", cycling, 0.75, none, 1 },
        { "hardly recorded", running, 4, none, 1, 4 },
    };
    for (const auto& [what, sport, told, latitude, factor, completed] : cases) {
        FitRecording run;
        for (int second = 1; second <= 250; ++second)
            run.record(second,
                { { FitRecord::distance, UInt32, second * 400. }, { FitRecord::speed, UInt16, 4000 },
                    { FitRecord::latitude, Int32, second == 100 ? latitude : none } });
        run.add(FitMessageNumber::session,
            { { FitSession::sport, Enum, double(sport) },
                { FitSession::totalDistance, UInt32, told * 100'000 } });
        PKWorkoutDocument workout;
        ASSERT_TRUE(loadFit(workout, run.finish()));
        // Index 124 is the sample of second 125: 125 times 4 m are 0.5 km, and 4 m/s are 14.4
        // km/h. A factor of 0.75 makes them 0.375 km and 10.8 km/h.
        EXPECT_NEAR(valuesOf(workout, Channel::elapseddistance)[124], 0.5 * factor, 1e-6) << what;
        EXPECT_NEAR(valuesOf(workout, Channel::speed)[124], 14.4 * factor, 1e-6) << what;
        EXPECT_EQ(workout.completedTotals().distance, completed) << what;
    }
}
