/*
 * Feeds TCX text, built in memory, to the workout loader and checks what comes out: channels,
 * laps, totals, start date, sport and error texts. The helpers point() and activity() share one
 * clock. Second 3000 of the day is 00:50:00Z, which activity() writes as the Id, so a sample at
 * second 3000 + n is expected at elapsed time n. Many tests rest on that pair of numbers. Where
 * the start date matters, tcxWorkoutDateTime reads the same text as well, because it must find the
 * date that the loaded document has.
 */
#include "import/FitRecording.h"
#include "import/LoadedWorkout.h"

#include "import/formats/dateSniffers.h"
#include "support/TestApp.h"

#include <cstdlib>
#include <functional>
#include <gmock/gmock.h>

namespace {

struct Loaded : LoadedWorkout {
    explicit Loaded(const std::string& text)
        : LoadedWorkout(text, "tcx")
    {
    }
};

// Seconds count from midnight UTC of 2021-10-31: 3000 gives 00:50:00Z and 3600 gives 01:00:00Z.
// The hour does not wrap, so second must stay below 86400. The values go in as raw XML, which lets
// a test pass elements, or nothing for a sample that has just its time.
std::string point(int second, std::string_view values)
{
    return formatString("<Trackpoint><Time>2021-10-31T%02d:%02d:%02dZ</Time>%s</Trackpoint>", second / 3600,
        second / 60 % 60, second % 60, values);
}

// The Id is second 3000 of point(). A test whose ride begins at another time, or that must do
// without an Id, has to write its XML itself. Neither argument is escaped; an apostrophe in a
// sport does no harm, since the attribute stands in double quotes.
std::string activity(std::string_view laps, std::string_view sport = "Biking")
{
    return formatString(
        "<TrainingCenterDatabase><Activities><Activity Sport=\"%s\"><Id>2021-10-31T00:50:00Z</Id>%s"
        "</Activity></Activities></TrainingCenterDatabase>",
        sport, laps);
}

} // namespace

// In Berlin summer time ends at 01:00 UTC on this day, which is second 3600 and so row 600 of this
// ride. Were elapsed times taken from local clock times, they would fall back by an hour there.
TEST(LoadTCX, CountsOnThroughAClockChange)
{
    // Without this place the change of the clock does not happen, so the test ends early and
    // checks nothing.
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    std::string track = "<Lap StartTime=\"2021-10-31T00:50:00Z\"><Track>";
    // Both ends are included: 4200 - 3000 + 1 = 1201 samples, ten minutes before the change and
    // ten after it.
    for (int second = 3000; second <= 4200; ++second)
        track += point(second, "<HeartRateBpm><Value>120</Value></HeartRateBpm>");
    const Loaded ride(activity(track + "</Track></Lap>"));

    ASSERT_TRUE(ride.succeeded) << ride.error;
    const std::vector<double> times = ride.channel("elapsedtime");
    ASSERT_EQ(times.size(), 1201u);
    for (size_t row = 0; row < times.size(); ++row)
        ASSERT_DOUBLE_EQ(times[row], double(row));
    // 00:50 UTC is 02:50 in Berlin, as summer time, two hours ahead, still holds at the start.
    EXPECT_EQ(ride.document.startDateTime().isoString(), "2021-10-31T02:50:00");
    EXPECT_EQ(ride.document.sportType(), "Road Bike");
}

// Two laps of twenty samples with a gap from second 19 to second 30. The second lap claims to
// start at 19, at once after the first, while its first sample comes eleven seconds later.
TEST(LoadTCX, LapsPausesAndExtensions)
{
    // The prefix ns3 is declared nowhere in this text, so the elements must be found without its
    // declaration. 1e400 is beyond the range of a double and has to end up as a missing value, not
    // as infinity.
    const auto values = [](int metres, int watts) {
        return formatString(
            "<DistanceMeters>%d</DistanceMeters><Cadence>80</Cadence><Extensions><ns3:TPX><ns3:Watts>%d"
            "</ns3:Watts><ns3:Speed>5</ns3:Speed><ns3:Odd>1e400</ns3:Odd></ns3:TPX></Extensions>",
            metres, watts);
    };
    std::string laps = "<Lap StartTime=\"2021-10-31T00:50:00Z\"><Track>";
    // Distances rise by 5 m a second from 50000, so this lap ends at 50095 m and the next one,
    // from second 30 to 49, at 50245 m.
    for (int second = 0; second < 20; ++second)
        laps += point(3000 + second, values(50000 + second * 5, 200));
    laps += "</Track></Lap><Lap StartTime=\"2021-10-31T00:50:19Z\"><Track>";
    for (int second = 30; second < 50; ++second)
        laps += point(3000 + second, values(50000 + second * 5, 250));
    const Loaded ride(activity(laps + "</Track></Lap>"));

    ASSERT_TRUE(ride.succeeded) << ride.error;
    const auto times = ride.channel("elapsedtime");
    const auto power = ride.channel("power");
    const auto distance = ride.channel("elapseddistance");
    ASSERT_EQ(times.size(), 41u); // 0..19, the row before the pause ends, 30..49
    // A pause is kept as one extra row a second before the next sample: 30 - 1 = 29. Its values
    // are missing, so that the 250 W after the pause do not reach back over it.
    EXPECT_EQ(times[20], 29);
    EXPECT_TRUE(isMissingValue(power[20]));
    EXPECT_EQ(power[21], 250);
    EXPECT_EQ(distance.front(), 0); // the watch had counted 50 km before
    // 50245 m at the end less 50000 m at the start is 245 m, given in km.
    EXPECT_DOUBLE_EQ(distance.back(), 0.245);
    // The file tells 5 m/s and the channel holds km/h: 5 * 3.6 = 18.
    EXPECT_EQ(ride.channel("speed")[5], 18);
    // An element that the loader has no channel for gets one named after it, in lower case behind
    // an @.
    EXPECT_TRUE(isMissingValue(ride.channel("@odd")[5]));

    // Ranges made from a file are numbered from range13 here, so range14 is the second lap.
    const auto lap = ride.document.findRange("range14");
    ASSERT_TRUE(lap);
    EXPECT_EQ(lap->displayName(), "Lap 2");
    // The lap begins at its StartTime, 00:50:19, not at its first sample. It ends with the last
    // sample: 19 + 30 = 49.
    EXPECT_EQ(lap->start(), 19);
    EXPECT_EQ(lap->length(), 30);
    // The tag begins with a tab, which belongs to its text. Laps that came with the file are told
    // from other ranges by it, as the count in ReadsARealRecording does.
    EXPECT_TRUE(lap->hasTag("\tdevice"));
}

// 2.123 - 1.123 is a little more than 1.
TEST(LoadTCX, FractionsOfSecondsMakeNoPauses)
{
    std::string track = "<Lap StartTime=\"2021-10-31T00:50:00Z\"><Track>";
    for (int second = 0; second < 60; ++second)
        track += formatString(
            "<Trackpoint><Time>2021-10-31T00:50:%02d.123Z</Time><Cadence>80</Cadence></Trackpoint>", second);
    // A pause would add a row, so exactly 60 rows for 60 samples show that none of the steps was
    // taken for one.
    EXPECT_EQ(Loaded(activity(track + "</Track></Lap>")).channel("elapsedtime").size(), 60u);
}

TEST(LoadTCX, TheWayGoesOnHoweverTheWatchCounts)
{
    // Each case gives the distances as the watch wrote them and the way expected from them. The
    // text in what is printed if the two differ.
    struct Case {
        const char* what;
        std::vector<int> metres; // each minute
        std::vector<double> kilometres;
    };
    // What follows a fall decides what it meant. After 700, 0, 0 a 710 continues the old count, so
    // the zeros are held at 0.7 and the end is 0.71. After 700, 0 a 60 is a new count, which is
    // added: 0.7 + 0.06 = 0.76. In 60, 50, 70 the way stays at 0.06 and then grows by 70 - 50 = 20
    // m to 0.08. In 700, 697, 699, 710 it waits until the old mark is passed. A first value of
    // 21500 is taken off, leaving 0 and 0.1.
    const Case cases[] = {
        { "0 in a pause", { 0, 600, 700, 0, 0, 710 }, { 0, 0.6, 0.7, 0.7, 0.7, 0.71 } },
        { "begins anew with 0", { 0, 600, 700, 0, 60, 120 }, { 0, 0.6, 0.7, 0.7, 0.76, 0.82 } },
        { "begins anew", { 0, 60, 50, 70 }, { 0, 0.06, 0.06, 0.08 } },
        { "takes some metres back", { 0, 600, 700, 697, 699, 710 }, { 0, 0.6, 0.7, 0.7, 0.7, 0.71 } },
        { "since the start of a triathlon", { 21500, 21600 }, { 0, 0.1 } },
    };
    for (const auto& [what, metres, kilometres] : cases) {
        std::string track;
        for (size_t row = 0; row < metres.size(); ++row)
            track += point(
                3000 + 60 * int(row), formatString("<DistanceMeters>%d</DistanceMeters>", metres[row]));
        const auto distances
            = Loaded(activity("<Lap><Track>" + track + "</Track></Lap>")).channel("elapseddistance");
        // Pointwise compares the sizes too, so the minutes between these samples must not add rows
        // for pauses.
        EXPECT_THAT(distances, testing::Pointwise(testing::DoubleNear(1e-9), kilometres)) << what;
    }
}

// An app that listens to a strap writes each heart rate when it comes.
TEST(LoadTCX, TheWayGoesOnBetweenTwoDistances)
{
    // A sample without a distance gets its share of the way between its neighbours by time. Second
    // 3001 lies half way from 0 to 6 m, hence 3 m. Second 3005 is 3 of the 10 seconds from 6 to 36
    // m, hence 6 + 9 = 15 m.
    const std::string pulse = "<HeartRateBpm><Value>150</Value></HeartRateBpm>";
    const std::string track = point(3000, "<DistanceMeters>0</DistanceMeters>") + point(3001, pulse)
        + point(3002, "<DistanceMeters>6</DistanceMeters>") + point(3005, pulse)
        + point(3012, "<DistanceMeters>36</DistanceMeters>");
    EXPECT_THAT(Loaded(activity("<Lap><Track>" + track + "</Track></Lap>")).channel("elapseddistance"),
        testing::Pointwise(testing::DoubleNear(1e-9), { 0.0, 0.003, 0.006, 0.015, 0.036 }));
}

// Else she would run the last metres to it within the second after the pause.
TEST(LoadTCX, TheWayToADistanceAfterAPauseIsEven)
{
    // Even rows tell a distance, 6 m more each time, and odd rows a pulse. The pause of 300 s
    // falls between row 19, a pulse at second 3019, and row 20, a distance at second 3320.
    std::string track;
    for (int row = 0; row <= 40; ++row)
        track += point(3000 + row + (row < 20 ? 0 : 300),
            row % 2 ? "<HeartRateBpm><Value>150</Value></HeartRateBpm>"
                    : formatString("<DistanceMeters>%d</DistanceMeters>", row * 3));
    const auto distances
        = Loaded(activity("<Lap><Track>" + track + "</Track></Lap>")).channel("elapseddistance");
    // 41 samples and the row of the pause, which takes index 20. Row 20 of the loop is therefore
    // found at index 21.
    ASSERT_EQ(distances.size(), 42u);
    // Row 18 has 54 m and row 20 has 60 m. One second was run on each side of the pause, so row 19
    // gets half of the 6 m: 57 m. Shared out by the clock, it would get 1/302 of them and the rest
    // would fall into one second.
    EXPECT_DOUBLE_EQ(distances[19], 0.057);
    EXPECT_DOUBLE_EQ(distances[21], 0.06);
}

// 3 m a second. A phone adds those of twenty seconds at once. After the 40th there is a pause: the lap
// leaves out as much time as the phone's steps last.
TEST(LoadTCX, ADistanceThatIsNearlyAlwaysRepeatedWasNotCountedThere)
{
    // The distance is a function of the second that was run, before the pause is put in. Second 30
    // is the one that is checked, since the two meanings of a repeated distance lie far apart
    // there.
    struct Case {
        const char* what;
        std::function<int(int)> metres; // by second
        double halfWay; // km
    };
    // At second 30 the first case writes 60 m, the count of second 20, but the way is 90 m, as 60
    // and 120 m are the real counts around it. In the second case the distance stands at 30 m from
    // second 10 to 50 and rises each second before and after, so the 30 m are true and must stay.
    const Case cases[] = {
        { "counted each 20 s", [](int second) { return 3 * (second / 20 * 20); }, 0.09 },
        { "stood for 40 s", [](int second) { return 3 * (std::min(second, 10) + std::max(second - 50, 0)); },
            0.03 },
    };
    for (const auto& [what, metres, halfWay] : cases) {
        std::string track;
        // From second 40 on the clock is 57 s ahead, so the samples span 117 s and the lap claims
        // 60. The pause has to be known before the steps are evened out: with its 57 s counted in,
        // second 30 would get only 10/77 of the 60 m after second 20, not half of them.
        for (int second = 0; second <= 60; ++second)
            track += point(3000 + second + (second < 40 ? 0 : 57),
                formatString("<DistanceMeters>%d</DistanceMeters>", metres(second)));
        const Loaded run(
            activity("<Lap><TotalTimeSeconds>60</TotalTimeSeconds><Track>" + track + "</Track></Lap>"));
        // Second 30 comes before the pause, so the row that the pause adds does not shift its
        // index.
        EXPECT_DOUBLE_EQ(run.channel("elapseddistance")[30], halfWay) << what;
    }
}

// Its program tells the time of a lap in minutes, which would leave out all but one of them as a pause.
TEST(LoadTCX, AnIndoorRideWhoseDistanceStays0HasTheWayOfItsLaps)
{
    // The samples span 120 s while the lap claims a TotalTimeSeconds of 2. Each sample says 0 m,
    // and the lap alone tells the 1200 m.
    std::string track;
    for (int second = 0; second <= 120; ++second)
        track += point(3000 + second, "<DistanceMeters>0</DistanceMeters><Watts>200</Watts>");
    const Loaded ride(
        activity("<Lap><TotalTimeSeconds>2</TotalTimeSeconds><DistanceMeters>1200</DistanceMeters>"
                 "<Track>"
            + track + "</Track></Lap>"));
    // 121 rows of 200 W mean that no sample was dropped and no row for a pause was put in.
    ASSERT_EQ(ride.channel("power"), std::vector<double>(121, 200));
    // The way of the lap is spread evenly over its time: 1200 m * 60 / 120 = 600 m.
    EXPECT_DOUBLE_EQ(ride.channel("elapseddistance")[60], 0.6);
}

// The watch tells the way of a lap when she rests already.
TEST(LoadTCX, APoolSwimHasItsWayInItsLaps)
{
    // The first sample of a lap carries what the watch tells, the others just a pulse. The sample
    // at end belongs to the next lap, so 3000 to 3051 makes 51 samples.
    const auto lap = [](int start, int end, int metres, std::string_view told) {
        std::string track = point(start, told);
        for (int second = start + 1; second < end; ++second)
            track += point(second, "<HeartRateBpm><Value>150</Value></HeartRateBpm>");
        return formatString("<Lap><DistanceMeters>%d</DistanceMeters><Track>%s</Track></Lap>", metres, track);
    };
    // The 50 m of the first lap are told at second 3051, the first sample of the rest that
    // follows. That rest is a lap of 0 m and has the one speed of the whole file.
    const Loaded swim(activity(lap(3000, 3051, 50, "<DistanceMeters>0</DistanceMeters>")
        + lap(3051, 3081, 0,
            "<DistanceMeters>50</DistanceMeters><Extensions><TPX><Speed>1</Speed></TPX></Extensions>")));
    const auto distances = swim.channel("elapseddistance");
    ASSERT_EQ(distances.size(), 81u);
    // The lap's 50 m are spread over its own samples, from index 0 to 50, which is a metre a
    // second. Spread up to the sample that tells them, at index 51, they would give a little less
    // than 20 m here.
    EXPECT_DOUBLE_EQ(distances[20], 0.02);
    EXPECT_DOUBLE_EQ(distances[50], 0.05);
    // The rest adds nothing: its 30 samples stay at 50 m.
    EXPECT_DOUBLE_EQ(distances[80], 0.05);
    // One speed, told while she rests, must not become a channel.
    EXPECT_FALSE(swim.document.findDataFrame("speed"));
}

TEST(LoadTCX, PowerMayStandOutsideTheExtensions)
{
    // Watts stands directly in the Trackpoint here, not in a TPX within Extensions.
    const std::string track = point(3000, "<Watts>110</Watts>") + point(3001, "<Watts>120</Watts>");
    EXPECT_EQ(Loaded(activity("<Lap><Track>" + track + "</Track></Lap>")).channel("power"),
        (std::vector<double> { 110, 120 }));
}

// At 12 km/h nobody would guess a ride.
TEST(LoadTCX, OnlyWhatNamesNoSportIsGuessed)
{
    const std::string steps = "<Steps>9000</Steps>";
    // Each case gives the attribute, what stands in the lap before its track, and the sport
    // expected. Without the attribute the speed may decide, but an empty one is not guessed at in
    // this way. Steps turn an empty or unknown name into a run if there are more than 0 of them
    // and they stand directly in the lap. A name that is known, such as Cycling, wins over the
    // steps.
    const std::tuple<std::string_view, std::string, std::string_view> cases[] = {
        { "", "", Sport::run },
        { "Sport=\"\"", "", Sport::other },
        { "Sport=\"\"", steps, Sport::run },
        { "Sport=\"Other\"", "", Sport::other },
        { "Sport=\"Sailing\"", "<Steps>0</Steps>", Sport::other },
        { "Sport=\"Sailing\"", "<Extensions>" + steps + "</Extensions>", Sport::other },
        { "Sport=\"Jooksmine\"", steps, Sport::run },
        { "Sport=\"Cycling\"", steps, Sport::roadBike },
    };
    // The two samples lie an hour and 12000 m apart, so each case has the same 12 km/h and differs
    // just in its names and steps.
    for (const auto& [attribute, ofLap, sport] : cases)
        EXPECT_EQ(Loaded(formatString("<TrainingCenterDatabase><Activities><Activity %s><Lap>%s<Track>%s%s"
                                      "</Track></Lap></Activity></Activities></TrainingCenterDatabase>",
                             attribute, ofLap, point(0, "<DistanceMeters>0</DistanceMeters>"),
                             point(3600, "<DistanceMeters>12000</DistanceMeters>")))
                      .document.sportType(),
            sport)
            << attribute << ofLap;
}

TEST(LoadTCX, SportsAreNamedInTheLanguageOfTheirUser)
{
    // The names of other sports hold traps for a search by parts of words: Crunches contains run,
    // Sztuki walki contains walk, Motorcycling contains cycling and Skilanglauf contains lauf.
    // Some names need more than one word: Corsa in bici is a ride though Corsa all'aperto is a
    // run, and Treadmill walk is a walk though Treadmill alone is a run. When you add a word to
    // the loader, add the names that it could catch by mistake here.
    const std::pair<std::string_view, std::vector<const char*>> cases[] = {
        { Sport::roadBike,
            { "Biking", "cycling", "Outdoor cycle", "Mountain Biking", "Bike ride", "Radfahren",
                "Indoor-Radfahren", "Cyclisme", "Vélo d'intérieur", "Ciclismo", "Bicicletta", "Corsa in bici",
                "Jazda na rowerze", "户外骑行", "动感单车", "自行车", "Велосипед" } },
        { Sport::walk,
            { "Walk", "Outdoor walk", "Treadmill walk", "Nordic Walking", "Hiking", "Gehen", "Wandern",
                "Wanderung", "Marche", "Marche nordique", "Randonnée", "Caminata", "Caminhada", "Senderismo",
                "Camminata", "Escursionismo", "Spacer", "步行", "户外徒步", "Ходьба" } },
        { Sport::run,
            { "Running", "Outdoor run", "RUNNING", "Trail run", "Treadmill", "Laufen", "Laufband",
                "Trail-Lauf", "Course à pied", "Course en salle", "Tapis de course", "Correr", "Carrera",
                "Corrida", "Corsa all'aperto", "Bieg", "Bieg w terenie", "Bieganie", "Hardlopen", "Koşu",
                "Lari", "户外跑步", "ランニング", "Бег на улице" } },
        { Sport::swim,
            { "Swimming", "Pool swim", "Freiwasserschwimmen", "Natation", "Natación", "Nuoto", "泳池游泳",
                "水泳" } },
        { Sport::row, { "Rowing", "Indoor rowing" } },
        { Sport::other,
            { "Other", "Yoga", "Sztuki walki", "Crunches", "Horse riding", "Motorcycling", "Skilanglauf",
                "Biegi narciarskie", "Narciarstwo", "瑜伽" } },
    };
    // There are no laps, so neither speed nor steps can help and the name alone decides.
    for (const auto& [sport, names] : cases)
        for (const char* name : names)
            EXPECT_EQ(Loaded(activity("", name)).document.sportType(), sport) << name;
}

TEST(LoadTCX, TimesMayStandOnLinesOfTheirOwn)
{
    std::string text = activity("<Lap><Track>" + point(3000, "<Cadence>80</Cadence>")
        + point(3001, "<Cadence>90</Cadence>") + "</Track></Lap>");
    // The line break goes in behind the opening tag. The search must then step over that tag, or
    // it would find the same one again without end.
    for (const std::string_view tag : { "<Id>", "<Time>" })
        for (size_t at = 0; (at = text.find(tag, at)) != text.npos; at += tag.size())
            text.insert(at + tag.size(), "\n    ");
    const Loaded ride(text);
    EXPECT_EQ(ride.channel("cadence"), (std::vector<double> { 80, 90 }));
    // The date is read by tcxWorkoutDateTime as well as by the loader, so the white space must not
    // stop either.
    PKMemoryReader reader(text);
    PKDateTime start;
    EXPECT_TRUE(tcxWorkoutDateTime(reader, start));
}

TEST(LoadTCX, ARideBeginsNoLaterThanItsLaps)
{
    // The Id is of 2021-10-31 and the lap of the day before. The earlier of the two has to be the
    // start, even though the lap holds no samples.
    const std::string exportedNextDay = activity("<Lap StartTime=\"2021-10-30T08:00:00Z\"></Lap>");
    PKMemoryReader reader(exportedNextDay);
    PKDateTime start;
    ASSERT_TRUE(tcxWorkoutDateTime(reader, start));
    // This expects the hours of the UTC text unchanged, so it relies on a local time that equals
    // UTC. The tests that need another zone set it with inPlace.
    EXPECT_EQ(start.isoString(), "2021-10-30T08:00:00");
    EXPECT_EQ(start, Loaded(exportedNextDay).document.startDateTime());
}

TEST(LoadTCX, AnIdWithoutAZoneGivesWayToTheLaps)
{
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    // Read as local time, 08:00 in Berlin would be 06:00 UTC and so earlier than the lap. Taking
    // the earliest time would then choose the Id, though the lap, which has a zone, knows better.
    // Its 08:00Z is 10:00 in Berlin, where summer time still holds on this day.
    const std::string run = "<TrainingCenterDatabase><Activities><Activity><Id>2021-10-30T08:00:00</Id>"
                            "<Lap StartTime=\"2021-10-30T08:00:00Z\"></Lap></Activity></Activities>"
                            "</TrainingCenterDatabase>";
    EXPECT_EQ(Loaded(run).document.startDateTime().isoString(), "2021-10-30T10:00:00");
    PKMemoryReader reader(run);
    PKDateTime start;
    ASSERT_TRUE(tcxWorkoutDateTime(reader, start));
    EXPECT_EQ(start.isoString(), "2021-10-30T10:00:00");
}

TEST(LoadTCX, OneProgramMarksLocalTimesAsUniversal)
{
    if (!inPlace("de_DE.UTF-8", "Asia/Shanghai"))
        return;
    // Shanghai is eight hours ahead of UTC, so 19:08Z becomes 03:08 of the next day. For the first
    // creator the Z is disregarded and the time stays 19:08. The two texts differ in nothing but
    // the creator, so that alone must decide.
    for (const auto& [creator, start] :
        { std::pair("Mi Fitness", "2021-10-30T19:08:00"), std::pair("Another", "2021-10-31T03:08:00") }) {
        const std::string run
            = formatString("<TrainingCenterDatabase creator=\"%s\"><Activities><Activity><Id>"
                           "2021-10-30T19:08:00Z</Id></Activity></Activities>"
                           "</TrainingCenterDatabase>",
                creator);
        EXPECT_EQ(Loaded(run).document.startDateTime().isoString(), start);
        PKMemoryReader reader(run);
        PKDateTime found;
        ASSERT_TRUE(tcxWorkoutDateTime(reader, found));
        EXPECT_EQ(found.isoString(), start);
    }
}

TEST(LoadTCX, SeveralSportsOfOneSession)
{
    // The first sport has a lap of 600 s without samples, and its times have no zone. The second
    // begins ten minutes after the Id of the session and holds the only two samples, at seconds
    // 3600 and 3601.
    const std::string session = formatString(
        "<TrainingCenterDatabase><Activities><MultiSportSession><Id>2021-10-31T00:50:00Z</Id><FirstSport>"
        "<Activity Sport=\"Other\"><Id>2021-10-31T00:50:00</Id><Lap StartTime=\"2021-10-31T00:50:00\">"
        "<TotalTimeSeconds>600</TotalTimeSeconds></Lap></Activity></FirstSport><NextSport>"
        "<Activity Sport=\"Running\"><Lap StartTime=\"2021-10-31T01:00:00Z\"><Track>%s%s</Track></Lap>"
        "</Activity></NextSport></MultiSportSession></Activities></TrainingCenterDatabase>",
        point(3600, "<Cadence>80</Cadence>"), point(3601, "<Cadence>81</Cadence>"));
    const Loaded race(session);
    ASSERT_TRUE(race.succeeded) << race.error;
    // The race counts from the Id of the session, second 3000, so the samples come at 600 and 601.
    // Row 599 ends the time that has no samples, and its cadence is missing.
    EXPECT_EQ(race.channel("elapsedtime"), (std::vector<double> { 599, 600, 601 }));
    EXPECT_EQ(race.channel("cadence"), (std::vector<double> { missingValue, 80, 81 }));
    EXPECT_TRUE(isMissingValue(race.document.completedTotals().duration)); // the swim's is not the race's

    // The road into the library needs the date.
    PKMemoryReader reader(session);
    PKDateTime start;
    ASSERT_TRUE(tcxWorkoutDateTime(reader, start));
    EXPECT_EQ(start.isoString(), "2021-10-31T00:50:00");
}

TEST(LoadTCX, SeveralActivitiesAreOneRecording)
{
    // Three samples, a second apart, with 10, 15 and 20 m. The StartTime is worked out from start
    // just as point() does it, so the lap begins with its first sample.
    const auto part = [](const char* sport, int start, const char* cadence) {
        std::string track;
        for (int second = 0; second < 3; ++second)
            track += point(start + second,
                formatString("<DistanceMeters>%d</DistanceMeters>%s", 10 + second * 5, cadence));
        return formatString("<Activity Sport=\"%s\"><Lap StartTime=\"2021-10-31T%02d:%02d:%02dZ\"><Track>%s"
                            "</Track></Lap></Activity>",
            sport, start / 3600, start / 60 % 60, start % 60, track);
    };
    // The run stands first in the file but starts after the ride, so the loader has to put the
    // parts in the order of their times. The run also has two cadences, and the 85 of its
    // RunCadence must win over the 1.
    const auto file = [&](int runStart) {
        return "<TrainingCenterDatabase><Activities>"
            + part("Running", runStart,
                "<Cadence>1</Cadence><Extensions><TPX><RunCadence>85</RunCadence></TPX></Extensions>")
            + part("Biking", 3000, "<Cadence>90</Cadence>") + "</Activities></TrainingCenterDatabase>";
    };
    const std::string session = file(3600);
    const Loaded duathlon(session);
    ASSERT_TRUE(duathlon.succeeded) << duathlon.error;
    // The ride takes seconds 0 to 2 and the run, ten minutes after its start, 600 to 602. Row 599
    // is the end of the change between them.
    EXPECT_EQ(duathlon.channel("elapsedtime"), (std::vector<double> { 0, 1, 2, 599, 600, 601, 602 }));
    EXPECT_EQ(duathlon.channel("cadence"), (std::vector<double> { 90, 90, 90, missingValue, 85, 85, 85 }));
    // The counter of each part ends at 20 m. The 30 m show that the way of the run goes on from
    // that of the ride.
    EXPECT_DOUBLE_EQ(duathlon.channel("elapseddistance").back(), 0.03);
    // Laps are numbered by time, not by their place in the file: Lap 1 is the ride, written last.
    EXPECT_EQ(
        lapsOf(duathlon.document), (std::vector<NamedRange> { { "Lap 1", 0, 2 }, { "Lap 2", 600, 2 } }));

    // This text has no Id, and its earliest lap stands in the second activity. Whoever reads the
    // date must not stop at the first lap.
    PKMemoryReader reader(session);
    PKDateTime start;
    ASSERT_TRUE(tcxWorkoutDateTime(reader, start));
    EXPECT_EQ(start.isoString(), "2021-10-31T00:50:00");
    EXPECT_EQ(start, duathlon.document.startDateTime());

    // The ride ends at second 3002. A run that starts exactly six hours after that still belongs
    // to the same recording; one second more makes it a workout of its own, and the file is
    // refused.
    const int sixHoursLater = 3002 + 6 * 3600;
    EXPECT_TRUE(Loaded(file(sixHoursLater)).succeeded);
    EXPECT_EQ(Loaded(file(sixHoursLater + 1)).error,
        "The file holds several workouts. Export each into a file of its own.");
}

TEST(LoadTCX, ATourOfNineDaysComesInWhole)
{
    // The laps lie a day apart but in one activity, so the six hours that separate several
    // activities do not apply to them.
    std::string laps;
    for (int day = 1; day <= 9; ++day) {
        laps += formatString("<Lap StartTime=\"2021-11-%02dT00:50:00Z\"><Track>", day);
        for (int second = 0; second < 3; ++second)
            laps += formatString("<Trackpoint><Time>2021-11-%02dT00:50:%02dZ</Time>"
                                 "<HeartRateBpm><Value>120</Value></HeartRateBpm></Trackpoint>",
                day, second);
        laps += "</Track></Lap>";
    }
    const Loaded tour(activity(laps));
    // The Id is of 31 October and the last lap of 9 November, nine days later. The long gaps must
    // keep their full length: 9 * 86400 s and the 2 s of the last sample.
    EXPECT_EQ(tour.channel("elapsedtime").back(), 9 * 86400 + 2);
    EXPECT_EQ(lapsOf(tour.document).size(), 9u);
    EXPECT_EQ(tour.document.startDateTime().isoString(), "2021-10-31T00:50:00");
}

// A minute at 36 km/h, half way through which a satellite or a network sets the clock.
TEST(LoadTCX, AClockThatIsSetNeitherStretchesNorCutsTheRide)
{
    constexpr int begin = 1635641400; // 2021-10-31T00:50:00Z
    constexpr int epoch = 631065600; // 1989-12-31
    // The clock is off by before during the first 30 seconds and by after from then on. With 0 and
    // -20 it reads second 29 and then second 10, so twenty of its times come twice. With wait she
    // stands still from second 25 on.
    struct Case {
        const char* what;
        int before, after; // what the clock was off by
        bool hasTwoLaps;
        bool isOutOfOrder = false;
        int wait = 0; // s, at a light
    };
    const Case cases[] = {
        { "a little", 0, -20, false },
        { "to before the lap", 0, -7200, false },
        { "between the laps", 0, -600, true },
        { "to before the first of them", 0, -7200, true },
        { "from the epoch", epoch + 1000 - begin, 0, false },
        { "from the epoch between the laps", epoch + 1000 - begin, 0, true },
        { "never, but the second half stands first", 0, 0, false, true },
        { "while nobody moves", 0, -20, false, false, 10 },
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // Turns a second of the ride into what the wrong clock showed then. A lap's StartTime goes
        // through it too, so it is as wrong as the samples around it.
        const auto timeAt = [&](int second) {
            PKDateTime time;
            time.setFromUnixTime(begin + second + (second < 30 ? test.before : test.after));
            return time.isoString() + 'Z';
        };
        std::string laps = "<Lap StartTime=\"" + timeAt(0) + "\"><Track>";
        for (int row = 0; row < 60; ++row) {
            // Writes seconds 30 to 59 first and then 0 to 29. The clock is right in that case, so
            // the samples must be sorted, whereas a clock that was set must not have its samples
            // sorted by their times.
            const int second = test.isOutOfOrder ? (row + 30) % 60 : row;
            if (test.hasTwoLaps && row == 30)
                laps += "</Track></Lap><Lap StartTime=\"" + timeAt(30) + "\"><Track>";
            // With a wait of 10 the distance stays at 250 m from second 25 to 35 and ends at 590 -
            // 100 = 490 m.
            laps
                += formatString("<Trackpoint><Time>%s</Time><DistanceMeters>%d</DistanceMeters></Trackpoint>",
                    timeAt(second), second * 10 - std::clamp(second - 25, 0, test.wait) * 10);
        }
        // Written out here because activity() would add an Id with the right start, which these
        // cases must do without.
        const std::string text = "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\">" + laps
            + "</Track></Lap></Activity></Activities></TrainingCenterDatabase>";
        const Loaded ride(text);
        // Whatever the clock did, sixty rows a second apart have to remain.
        EXPECT_EQ(ride.channel("elapsedtime"), wholeSeconds(0, 59));
        EXPECT_DOUBLE_EQ(ride.channel("elapseddistance").back(), 0.59 - test.wait * 0.01);
        EXPECT_EQ(lapsOf(ride.document).size(), test.hasTwoLaps ? 2 : 1);
        // If the first half was counted from the epoch, the start has to be reckoned back from the
        // times after the clock was set.
        EXPECT_EQ(ride.document.startDateTime().isoString(), "2021-10-31T00:50:00");
        PKMemoryReader reader(text);
        PKDateTime start;
        ASSERT_TRUE(tcxWorkoutDateTime(reader, start));
        EXPECT_EQ(start, ride.document.startDateTime());
    }
}

// The first copy stands in a lap of 0 s. Laps of which each has a clock that begins anew hold no copies.
TEST(LoadTCX, SamplesThatAreThereTwiceCountOnce)
{
    // Each lap starts at second 3000 whatever its distances are, with one sample for every 10 m.
    const auto lap = [](int length, int firstMetres, int lastMetres) {
        std::string track;
        for (int metres = firstMetres; metres <= lastMetres; metres += 10)
            track += point(3000 + (metres - firstMetres) / 10,
                formatString("<DistanceMeters>%d</DistanceMeters>", metres));
        return formatString("<Lap StartTime=\"2021-10-31T00:50:00Z\"><TotalTimeSeconds>%d"
                            "</TotalTimeSeconds><Track>%s</Track></Lap>",
            length, track);
    };
    // The first text holds the same sixty samples twice. In the second both laps have the times 0
    // to 29, but the distances go on from 290 to 300 m, so these are sixty different samples. Both
    // must give the same ride of 59 s and 590 m.
    for (const std::string& laps :
        { lap(0, 0, 590) + lap(60, 0, 590), lap(30, 0, 290) + lap(30, 300, 590) }) {
        const Loaded ride(activity(laps));
        EXPECT_EQ(ride.channel("elapsedtime"), wholeSeconds(0, 59));
        EXPECT_DOUBLE_EQ(ride.channel("elapseddistance").back(), 0.59);
    }
}

// A phone that saves its battery. Of the pauses between its samples only the distance is told.
TEST(LoadTCX, ASparseRecordingKeepsItsSpeeds)
{
    // The distance in metres equals the second, so between samples she moves at 1 m/s on average,
    // while each sample tells 5 m/s.
    const auto sample = [](int second) {
        return point(second,
            formatString("<DistanceMeters>%d</DistanceMeters><Extensions><TPX><Speed>5</Speed></TPX>"
                         "</Extensions>",
                second));
    };
    const Loaded ride(activity("<Lap><Track>" + sample(3400) + sample(4300)
        + "</Track></Lap><Lap StartTime=\"2021-10-31T01:20:00Z\"><Track>" + sample(5500) + sample(6200)
        + "</Track></Lap>"));
    // The four told speeds stay 18 km/h, and each counts once: neither the average over a gap nor
    // a copy in an added row may take their place.
    EXPECT_EQ(std::ranges::count(ride.channel("speed"), 18), 4);
}

// A total is kept in the document just where the samples leave it open. Otherwise it stays missing
// and the samples count.
TEST(LoadTCX, TotalsTellWhatSamplesDoNot)
{
    const std::string pulse = "<HeartRateBpm><Value>120</Value></HeartRateBpm>";
    const auto twice = [](const std::string& values) { return point(3000, values) + point(3001, values); };
    // Two such laps add up to 1200 s and 3 km, the totals that the cases expect.
    const auto lap = [](const std::string& track) {
        return "<Lap><TotalTimeSeconds>600</TotalTimeSeconds><DistanceMeters>1500</DistanceMeters><Track>"
            + track + "</Track></Lap>";
    };
    std::string times;
    for (int second = 3000; second < 3040; ++second)
        times += point(second, "");
    struct Case {
        const char* what;
        std::string firstLap, secondLap;
        double duration, distance;
    };
    // A single value does not make a recording, be it one in each lap or one among bare times, so
    // both totals are kept. Two pulses tell the duration but no way, so the 3 km stay. Two
    // distances or speeds tell both. A latitude without a longitude gives a duration but no way.
    const Case cases[] = {
        { "no sample", "", "", 1200, 3 },
        { "one in each lap", point(3000, pulse), point(3003, pulse), 1200, 3 },
        { "nothing but times", times, "", 1200, 3 },
        { "a single pulse", times + point(3040, pulse), times, 1200, 3 },
        { "a pulse", twice(pulse), "", missingValue, 3 },
        { "a distance", twice("<DistanceMeters>5</DistanceMeters>"), "", missingValue, missingValue },
        { "a speed", twice("<Extensions><TPX><Speed>5</Speed></TPX></Extensions>"), "", missingValue,
            missingValue },
        { "a position", twice("<Position><LatitudeDegrees>5</LatitudeDegrees></Position>"), "", missingValue,
            3 },
    };
    for (const Case& test : cases) {
        const Loaded ride(activity(lap(test.firstLap) + lap(test.secondLap)));
        EXPECT_EQ(ride.document.completedTotals(),
            (PKWorkoutTotals { .duration = test.duration, .distance = test.distance }))
            << test.what;
        // In each case the length is known from one side: from the samples or from the totals, not
        // from both.
        EXPECT_EQ(isMissingValue(ride.document.recordedLength()), !isMissingValue(test.duration))
            << test.what;
    }
}

TEST(LoadTCX, SaysWhatIsWrong)
{
    // An empty text and a text with another root get messages of their own.
    const std::pair<const char*, const char*> cases[]
        = { { "", "File is empty." }, { "<gpx></gpx>", "Missing TrainingCenterDatabase root." } };
    for (const auto& [text, error] : cases) {
        const Loaded ride(text);
        EXPECT_FALSE(ride.succeeded);
        EXPECT_EQ(ride.error, error);
    }
}

TEST(LoadTCX, ReadsARealRecording)
{
    // Runs only where the environment names a folder of recordings; elsewhere the test is reported
    // as skipped.
    const char* folder = std::getenv("ZEQ_RECORDINGS");
    if (!folder)
        GTEST_SKIP() << "ZEQ_RECORDINGS names no folder";
    PKFileReader reader(std::string(folder) + "/sup_activity_1.tcx");
    std::string bytes;
    reader.readAll(bytes);
    const Loaded tour(bytes);
    ASSERT_TRUE(tour.succeeded) << tour.error;
    EXPECT_EQ(tour.document.startDateTime().isoString(), "2022-07-16T16:08:25");
    EXPECT_EQ(tour.channel("elapsedtime").back(), 1112);
    const std::vector<double> heartRates = tour.channel("heartrate");
    // Rows without a pulse are taken off, which leaves 111 told ones. Counting them like this
    // needs a missingValue that equals itself, which a NaN would not.
    EXPECT_EQ(heartRates.size() - std::ranges::count(heartRates, missingValue), 111);
    size_t laps = 0;
    for (const auto& range : tour.document.ranges())
        laps += range->hasTag("\tdevice");
    EXPECT_EQ(laps, 2u);
}
