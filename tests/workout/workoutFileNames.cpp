/*
 * Checks how the athlete's name and the start time are read from a workout's file name, and which
 * names are turned down.
 */
#include "workout/workoutFileNames.h"

#include "core/time/PKDateTime.h"

#include <gtest/gtest.h>

TEST(WorkoutFileNames, AreReadBack)
{
    struct Case {
        const char* fileName;
        const char* athlete; // empty: no such name
        PKDateTime start;
    };
    // A year inside the athlete's name stays part of it, as in Team_2019_Rider. Turned down are 30
    // February, hour 24, the year 1979 and a date without a name before it.
    const Case cases[] = {
        { "Rider_One_2018_04_27_10_30.fit", "Rider_One", { 2018, 4, 27, 10, 30, 0 } },
        { "Rider_One_2018_04_27_10_30#2.fit", "Rider_One", { 2018, 4, 27, 10, 30, 0 } },
        { "Ann_2018_04_27_10_30_59", "Ann", { 2018, 4, 27, 10, 30, 59 } },
        { "Team_2019_Rider_2018_04_27_10_30.fit", "Team_2019_Rider", { 2018, 4, 27, 10, 30, 0 } },
        { "x.fit", "", {} },
        { "Ann_2018_02_30_10_30.fit", "", {} },
        { "Ann_2018_04_27_24_30.fit", "", {} },
        { "Ann_1979_04_27_10_30.fit", "", {} },
        { "2018_04_27_10_30_00.fit", "", {} },
    };
    for (const auto& [fileName, expectedAthlete, expectedStart] : cases) {
        std::string athlete;
        PKDateTime start;
        // An empty expected name also means that parsing must fail.
        EXPECT_EQ(parseWorkoutFileName(fileName, athlete, start), *expectedAthlete != 0) << fileName;
        EXPECT_EQ(athlete, expectedAthlete) << fileName;
        EXPECT_EQ(start, expectedStart) << fileName;
    }
}
