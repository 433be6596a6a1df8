/*
 * Reads rows of the explorer's list as plain text and compares them with the cards expected for
 * workouts, ranges, dates and athletes. The card tests follow one path: they fill the fixture's
 * library, hand a document's path to a TestExplorer of the Documents or Ranges kind, and let
 * cardText flatten a row into one string. Units, view settings and documents are shared state, so
 * what a card depends on is set before the explorer opens the document, or announced to it by a
 * notice. The last test compares nothing and only draws pictures of the lists.
 */
#include "mainwindow/lists/PKAthleteRangeListWidget.h"
#include "mainwindow/TestExplorer.h"
#include "season/madeUpSeason.h"
#include "widgets/contents/PKTableContent.h"

#include <gmock/gmock.h>
#include <QPainter>

namespace {
using Kind = PKExplorerWidget::Kind;
using Recorded = std::map<std::string_view, double>;

// Line by line, with blanks between the cells
std::string cardText(const TestExplorer& explorer, int row)
{
    // Each entry is a part's title or one row of its table, in the order of the parts; bars
    // separate the entries in the result.
    Texts lines;
    // The row must exist, because rowContent gives null past the last one.
    for (const PKContent* part : explorer.list().rowContent(row)->children()) {
        if (!part->title().empty())
            lines.push_back(part->title());
        // The cast gives null for a part that is not a table, and the empty vector then lets the
        // loop below run zero times.
        const auto* const table = dynamic_cast<const PKTableContent*>(part);
        for (const auto& cells : table ? table->rows() : std::vector<PKTableContent::Row>()) {
            Texts texts;
            for (const PKContent* cell : cells) {
                // An empty cell is left out, or it would show up as two blanks in a row.
                if (!cell->title().empty())
                    texts.push_back(cell->title());
            }
            lines.push_back(joinStrings(" ", texts));
        }
    }
    std::string text = joinStrings(" | ", lines);
    // Thin spaces become ordinary ones, so that the expected texts can be typed with plain blanks.
    replaceAll(text, "\u2009", " ");
    return text;
}

// Makes an edit for addWorkout that sets the sport and records steady values. The lambda copies
// the channels but only the view of the sport, whose characters must therefore outlive the edit.
WorkoutEdit recording(std::string_view sport, Recorded channels)
{
    return [=](PKWorkoutDocument& workout) {
        workout.setSportType(sport);
        recordSteadily(workout, channels);
    };
}

// Like recording(), but with planned totals and no recorded data, which is what turns a card into
// "Planned for".
WorkoutEdit plan(std::string_view sport, PKWorkoutTotals totals)
{
    return [=](PKWorkoutDocument& workout) {
        workout.setSportType(sport);
        workout.setPlannedTotals(totals);
    };
}

class Cards : public testing::Test {
protected:
    // System 1 gives kilometres and 0 gives miles, as the first test shows by switching. The
    // expected texts rely on this setting.
    Cards() { library.home->setDefaultUnitsSystem(1); }
    // Must stay declared before ann, which is initialized from it.
    TestLibrary library;
    PKAthleteDocument& ann = *library.addAthlete("Smith", "Ann"); // her threshold is 250 W
};
} // namespace

TEST_F(Cards, OfWorkoutsShowWhatWasDoneOrElseThePlan)
{
    // No edit is passed, so this is the default workout of addWorkout: 10 minutes, 5 km and 0.8 of
    // the threshold. The line break in its title must come out as a single blank.
    addWorkout(ann, { 2018, 4, 27 }, "Two\r\nlines");
    // With a heart rate alone there is no distance, hence the dashes in the card of row 1.
    addWorkout(ann, { 2018, 4, 26 }, "Lengths", recording(Sport::swim, { { Channel::heartrate, 120 } }));
    addWorkout(ann, { 2018, 4, 25 }, "Missed", plan(Sport::run, { .stress = 50, .duration = 3600 }));
    TestExplorer explorer(Kind::Documents, { 450, 600 });
    explorer->setDocument(ann.path());
    explorer.filter("All Workouts");

    // A sixth of an hour at 0.8 of the threshold is 10.7.
    EXPECT_EQ(cardText(explorer, 0), "Friday, April 27, 2018 0.80 IF | 0:10:00 5.0 km 11 TSS | Two lines");
    EXPECT_TRUE(cardText(explorer, 1).starts_with("Thursday, April 26, 2018 | 0:10:00 -- km"));
    EXPECT_EQ(cardText(explorer, 2), "Planned for Wednesday, April 25, 2018 | 1:00:00 -- km 50 TSS | Missed");
    // Only the missed workout has a plan to be measured against, so only its card has the
    // compliance part.
    EXPECT_FALSE(explorer.list().rowContent(0)->descendantNamed("compliance"));
    EXPECT_TRUE(explorer.list().rowContent(2)->descendantNamed("compliance"));
    // Null here proves that the list holds exactly the three workouts.
    EXPECT_FALSE(explorer.list().rowContent(3));

    library.home->setDefaultUnitsSystem(0);
    // The explorer is told of the new units by hand; 5.0 km must then read 3.1 mi.
    explorer->onUpdate(Notice::unitsOrWeekChanged, nullptr);
    EXPECT_NE(cardText(explorer, 0).find("3.1 mi"), std::string::npos);

    // Shrinking the same explorer from 450 to 240 must shorten the date, and no part may reach
    // beyond the list's right edge.
    explorer->setFrame({ 0, 0, 240, 600 });
    EXPECT_TRUE(cardText(explorer, 0).starts_with("Fri 4/27/2018 0.80 IF")) << cardText(explorer, 0);
    for (const PKContent* part : explorer.list().rowContent(0)->children())
        EXPECT_LE(part->frame().right(), explorer.list().size().width);
}

TEST_F(Cards, OfAWorkoutsRangesFollowTheSport)
{
    using namespace Channel;
    // Ten minutes at 30 km/h are 5.0 km. Pace is 60 / 12 = 5:00 min/km for the run, and 500 m at
    // 15 km/h take 2:00 for the row. A run's cadence of 85 is shown doubled, as 170 steps.
    // Channels that are missing give dashes in some sports, while a swim without speed drops its
    // distance altogether.
    const std::tuple<std::string_view, Recorded, const char*> cases[] = {
        { Sport::roadBike, { { power, 200 }, { speed, 30 }, { heartrate, 140 }, { cadence, 90 } },
            "200 W | 0:10:00.00 5.0 km NP 200 W | Avg 200 W 140 bpm 90 rpm | Max 200 W 140 bpm 90 rpm" },
        { Sport::run, { { speed, 12 }, { cadence, 85 } },
            "5:00 min/km | 0:10:00.00 2.0 km NGP 5:00 min/km | Avg 5:00 min/km -- bpm 170 steps/min | "
            "Max 5:00 min/km -- bpm 170 steps/min" },
        { Sport::run, { { heartrate, 150 } },
            "--:-- min/km | 0:10:00.00 -- km NGP --:-- min/km | Avg --:-- min/km 150 bpm -- steps/min | "
            "Max --:-- min/km 150 bpm -- steps/min" },
        { Sport::row, { { speed, 15 }, { heartrate, 150 } },
            "2:00 /500m | 0:10:00.00 2,500 m | Avg 2:00 /500m 150 bpm | Max 2:00 /500m 150 bpm" },
        { Sport::swim, { { speed, 3 } }, "| 0:10:00.00 500 m | Avg 3.0 km/h -- bpm | Max 3.0 km/h -- bpm" },
        { Sport::swim, { { heartrate, 120 } }, "| 0:10:00.00 | Avg 120 bpm | Max 120 bpm" },
        { Sport::strength, { { temperature, 20 } }, "| 0:10:00.00 -- km" },
    };
    TestExplorer explorer(Kind::Ranges);
    // Raised before each use, so every case gets a workout on a day of its own, from January 2 on.
    PKDate day(2018, 1, 1);
    for (const auto& [sport, channels, expected] : cases) {
        const std::string key = addWorkout(ann, ++day, "Test", recording(sport, channels));
        explorer->setDocument(ann.folderPath() + '/' + key);
        // The whole text is compared, so a value too many fails as well as one that is missing.
        EXPECT_EQ(cardText(explorer, 0), std::string("Entire Workout ") + expected);
    }
}

TEST_F(Cards, OfARangeOfSecondsHaveNoNormalizedValue)
{
    // The limit lies between 29 and 30 seconds: below it NP and NGP are dashes, from it on they
    // have values. At 30 km/h, 29 seconds are 0.24 km and 30 seconds are 0.25 km, which round to
    // 0.2 and 0.3.
    const std::tuple<std::string_view, double, const char*> cases[] = {
        { Sport::roadBike, 29, "0:00:29.00 0.2 km NP -- W" },
        { Sport::roadBike, 30, "0:00:30.00 0.3 km NP 200 W" },
        { Sport::run, 29, "0:00:29.00 0.2 km NGP --:-- min/km" },
        { Sport::run, 30, "0:00:30.00 0.3 km NGP 2:00 min/km" },
    };
    TestExplorer explorer(Kind::Ranges);
    PKDate day(2018, 1, 1);
    for (const auto& [sport, seconds, expected] : cases) {
        const std::string key = addWorkout(
            ann, ++day, "Test", recording(sport, { { Channel::power, 200 }, { Channel::speed, 30 } }));
        const OpenedDocument<PKWorkoutDocument> workout(ann.folderPath() + '/' + key);
        // The second argument is a length and not an end, since 29 is shown as 0:00:29.00. The
        // range is set on the opened document before the explorer gets its path, and its card is
        // then row 0.
        workout->setTransientRange(60, seconds);
        explorer->setDocument(workout->path());
        EXPECT_THAT(cardText(explorer, 0), testing::HasSubstr(expected));
    }
}

TEST_F(Cards, OfARowGiveUpTheUnitsOfTheStrokeRateBeforeTheHeartRateIsCut)
{
    using namespace Channel;
    const std::string key = addWorkout(ann, PKDate(2018, 1, 1), "Row",
        recording(Sport::row, { { speed, 15 }, { power, 203 }, { cadence, 26 }, { heartrate, 150 } }));
    // At 450 there is room for the whole line; at 245 "strokes/min" must go while "bpm" stays.
    for (const auto& [width, expected] :
        { std::pair { 450.f, "203 W 26 strokes/min 150 bpm" }, { 245.f, "203 W 26 150 bpm" } }) {
        const TestExplorer explorer(Kind::Ranges, { width, 600 });
        explorer->setDocument(ann.folderPath() + '/' + key);
        EXPECT_THAT(cardText(explorer, 0), testing::HasSubstr(expected));
        // The table is the last part of the card. Casting to a reference throws if that ever
        // changes, so the loop cannot pass by checking nothing.
        const PKContent* const table = explorer.list().rowContent(0)->children().back();
        for (const auto& cells : dynamic_cast<const PKTableContent&>(*table).rows())
            EXPECT_GE(cells.back()->frame().width, cells.back()->bounds().width) << width;
    }
}

// 2.4 km in 10 minutes by the watch. The treadmill showed 2, or the battery died on a run of 3, or on one of
// which she knows the time alone.
TEST_F(Cards, OfARunShowWhatWasTyped)
{
    // Typed values replace recorded ones one by one. Two km in the recorded 600 seconds give 5:00,
    // and so do 3 km in 900. With the time alone, the distance stays 2.4 km and the pace stays
    // that of the recording, 60 / 14.4 = 4:10, not the 6:15 that 900 seconds over 2.4 km would
    // give.
    const std::pair<PKWorkoutTotals, const char*> cases[] = {
        { { .distance = 2 }, "5:00 min/km | 0:10:00.00 2.0 km NGP 5:00 min/km" },
        { { .duration = 900, .distance = 3 }, "5:00 min/km | 0:15:00.00 3.0 km NGP 5:00 min/km" },
        { { .duration = 900 }, "4:10 min/km | 0:15:00.00 2.4 km NGP 4:10 min/km" },
    };
    TestExplorer explorer(Kind::Ranges);
    PKDate day(2018, 1, 1);
    for (const auto& [typed, expected] : cases) {
        const std::string key = addWorkout(ann, ++day, "Test", [&](PKWorkoutDocument& workout) {
            workout.setSportType(Sport::run);
            recordSteadily(workout, { { Channel::speed, 14.4 } });
            workout.setCompletedTotals(typed);
        });
        explorer->setDocument(ann.folderPath() + '/' + key);
        EXPECT_THAT(cardText(explorer, 0), testing::StartsWith(std::string("Entire Workout ") + expected));
    }
}

// Speed and distance disagree on purpose: the entire workout takes its pace from the distance, 60
// / 6 = 10:00, and the peak takes it from the speed channel, 60 / 20 = 3:00.
TEST_F(Cards, OfAPeakShowThePaceByWhichItWasFound)
{
    // The distance says 6 km/h.
    const std::string key = addWorkout(ann, PKDate(2018, 1, 1), "Sprint", [](PKWorkoutDocument& workout) {
        auto frame = std::make_unique<PKDataFrame>();
        // Samples lie at seconds 1 to 30; the previous value of 0 gives the first of them a full
        // second too.
        frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, 30, 1))->setPreviousValue(0);
        // The distance grows by 1/600 km each second and reaches 0.05 km. The end is set slightly
        // higher, at 0.0501, so that rounding cannot drop the thirtieth sample.
        frame->addVector(Channel::elapseddistance, PKVector::makeRange(1 / 600.0, 0.0501, 1 / 600.0))
            ->setPreviousValue(0);
        frame->addVector(Channel::speed, PKVector::makeFilled(30, 20));
        workout.setSportType(Sport::run);
        EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
        workout.addEntireWorkoutRange();
    });
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ann.folderPath() + '/' + key);
    EXPECT_THAT(cardText(explorer, 0), testing::StartsWith("Entire Workout 10:00 min/km"));
    EXPECT_THAT(cardText(explorer, 1), testing::StartsWith("Peak 5 seconds 3:00 min/km"));
}

// Days are counted from today because the "last7days" row moves with the calendar.
TEST_F(Cards, OfDatesAddUpTheChosenSports)
{
    addWorkout(ann, PKDate::today() - 1, "Ride");
    addWorkout(ann, PKDate::today() - 2, "Ride");
    addWorkout(ann, PKDate::today() - 3, "Run", recording(Sport::run, { { Channel::speed, 12 } }));
    // The filter is stored per athlete, under her directory. It leaves out the run, which would
    // otherwise raise the count to 3.
    library.home->viewSettings("sportfilter").setValueForKey(ann.relativeDirectory(), "Road Bike");
    // One day starting yesterday, so the selection holds the first ride only.
    ann.setTransientRange((PKDate::today() - 1).dayNumber(), 1);
    TestExplorer explorer(Kind::Ranges);
    explorer->setDocument(ann.path());
    EXPECT_TRUE(cardText(explorer, 0).starts_with("Selection (1) | 0:10:00 5.0")) << cardText(explorer, 0);
    // Two rides of 10.67 make 21.3, shown as 21; adding the rounded 11s would give 22. The seven
    // days include today, so they begin six days ago.
    EXPECT_EQ(cardText(explorer, *explorer.list().rowsWithKeys({ "last7days" }).begin()),
        formatString("Last 7 Days (2) | 0:20:00 10.0 km 21 TSS | %s to %s",
            (PKDate::today() - 6).shortDateString(), PKDate::today().shortDateString()));
}

TEST_F(Cards, OfDatesGiveUpTheirTimesBeforeTheyAreCut)
{
    PKDateRange camp;
    camp.setRange(PKDateTime(2018, 12, 21, 10, 30, 0), PKDateTime(2018, 12, 25, 10, 30, 0));
    // With the other ranges gone, the camp is row 0.
    ann.deleteAllRanges();
    const auto range = std::make_shared<PKAthleteRangeItem>("Camp", ann.newRangeId(), camp, true);
    range->setShown(true);
    // An assertion, because without the range there would be no card to read below.
    ASSERT_TRUE(ann.addAthleteRange(range));
    for (const float width : { 400.f, 200.f }) {
        const TestExplorer explorer(Kind::Ranges, { width, 600 });
        explorer->setDocument(ann.path());
        EXPECT_THAT(cardText(explorer, 0), testing::HasSubstr("12/25/2018"));
        // Both sides are booleans: the times must be there at 400 and gone at 200, while the end
        // date is present at both widths.
        EXPECT_EQ(cardText(explorer, 0).find("10:30") != std::string::npos, width == 400);
    }
}

TEST(DateRangeTexts, LeaveOutTimesThatSayNothing)
{
    const PKDateTime midnight(2018, 3, 1, 0, 0, 0), morning(2018, 3, 1, 6, 0, 0);
    const std::string first = midnight.date.shortDateString(), third = PKDate(2018, 3, 3).shortDateString();
    // Lengths are in days, so this is one second.
    constexpr double second = 1.0 / 86400;
    // A length of zero or less has no dates. From midnight, a day less a second ends on the same
    // date and gives "only", and three days less a second end on March 3. A start at 6:00 plus
    // half a day ends at 18:00, so both times are written out.
    const std::tuple<PKDateTime, double, Texts> cases[] = {
        { midnight, 0, { "N/A" } },
        { midnight, -1, { "N/A" } },
        { midnight, 1 - second, { first, "only" } },
        { midnight, 3 - second, { first, "to", third } },
        { morning, 0.5,
            { morning.shortDateTimeString(), "to", PKDateTime(2018, 3, 1, 18, 0, 0).shortDateTimeString() } },
    };
    for (const auto& [start, days, expected] : cases) {
        PKDateRange dates;
        dates.setStartAndLength(start, days);
        EXPECT_EQ(dateRangeTexts(dates), expected) << days;
    }
}

TEST_F(Cards, OfAthletesShowLoadAndBestPowers)
{
    // Bob is a changed copy of the first listed athlete and exists as a list entry only, with no
    // document behind him.
    PKAthleteCacheItem listed = *library.home->athletes().front();
    listed.relativePath = "Bob/Bob.zeq4athlete";
    listed.firstName = "Bob";
    listed.lastName = {};
    // The values show the rounding: 61.4 becomes 61 and 2.26 becomes 2.3. Of the 60 minute powers
    // only the NP one is given, so the plain one must show dashes.
    listed.metrics = { { "metric_ctl", 61.4 }, { "metric_atl", 70 }, { "metric_tsb", -9 },
        { "metric_ramp", 2.26 }, { "metric_meanmax5", 905 }, { "metric_meanmax60", 460 },
        { "metric_meanmax300", 330 }, { "metric_meanmax1200", 280 }, { "metric_meanmax3600NP", 255 } };
    EXPECT_TRUE(
        waitUntil([] { return PKApp::current()->stopDocumentThreads(); })); // a scan would not find him
    library.home->setAthlete(listed);
    TestExplorer explorer(Kind::Documents);
    explorer->setDocument(library.home->path());
    EXPECT_EQ(cardText(explorer, 0),
        "Bob -- | 61 CTL 70 ATL -9 TSB 2.3 RAMP | 5s 905 W 5m 330 W 60m -- W | 1m 460 W 20m 280 W 60m NP 255 "
        "W");
}

TEST_F(Cards, Gallery)
{
    using namespace Channel;
    const MadeUpSeason season = makeUpSeason(ann, 7);
    ann.setWorkoutRead({});
    const std::string row
        = addWorkout(ann, PKDate::today() - 1, "Ten minutes on the machine, with a long title",
            recording(Sport::row, { { speed, 15 }, { power, 203 }, { cadence, 26 }, { heartrate, 150 } }));
    addWorkout(ann, PKDate::today() + 1, "Long run", plan(Sport::run, { 110, 5400, 18, missingValue }));
    // Brings the new workouts into the home document before its list is drawn.
    library.home->updateFromChildDocument(ann);
    library.addAthlete("Featherstonehaugh-Cholmondeley", "Bartholomew");

    // Stored ahead of time, because picture() creates its own explorers and never calls filter()
    // on them.
    library.home->viewSettings("explorerwidget")
        .setValueForKey("filterwidget|athletedocument|Ann_Smith", "All Workouts");

    // Draws the lists side by side, each 245 wide with a grey gap of 4, so three lists make a
    // picture 747 wide.
    const auto picture = [](const std::string& name, const std::vector<std::pair<Kind, std::string>>& lists) {
        const PKSize size { 245, 640 };
        writeGalleryPicture(name, [&] {
            QPixmap all(int(size.width + 4) * int(lists.size()), int(size.height));
            all.fill(Qt::gray);
            QPainter painter(&all);
            for (const auto& [kind, path] : lists) {
                TestExplorer explorer(kind, size);
                explorer->setDocument(path);
                // Lets pending events run first, so that the grab shows the finished list.
                QCoreApplication::processEvents();
                painter.drawPixmap(0, 0, windowOf(explorer.window)->grab());
                // Moves the origin, which is why each list can be drawn at 0, 0.
                painter.translate(size.width + 4, 0);
            }
            return all;
        });
    };
    picture("explorerLists",
        { { Kind::Documents, library.home->path() }, { Kind::Documents, ann.path() },
            { Kind::Ranges, ann.path() } });
    picture("explorerWorkoutRanges",
        { { Kind::Ranges, season.ride }, { Kind::Ranges, season.run }, { Kind::Ranges, season.swim },
            { Kind::Ranges, ann.folderPath() + '/' + row } });
}
