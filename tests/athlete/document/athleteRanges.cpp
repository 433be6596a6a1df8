/*
 * Checks the date ranges of an athlete: those she has by default, those whose ends are computed
 * from expressions, and the passing selection. Closed rides give the ranges something to count,
 * and the background update brings dates and metrics up to date, so most checks wait until it is
 * quiet. For an expression the order is to set the text, evaluate it and then update the dates,
 * whether the update or the test does so.
 */
#include "athlete/support.h"

#include "core/documents/OpenedDocument.h"
#include "support/TestApp.h"

namespace {

// Both days belong to the range, so today - 6 to today makes seven days.
PKDateRange days(const PKDate& first, const PKDate& last)
{
    PKDateRange range;
    range.setDates(first, last);
    return range;
}

} // namespace

TEST_F(AthleteTest, DefaultRangesFollowTheCalendar)
{
    const PKDate today = PKDate::today();
    // Today - 29 is the first of the last 30 days and today - 30 just misses them, so an error of
    // one day changes a count.
    closeRide(PKDateTime(today - 29u, PKTime()));
    closeRide(PKDateTime(today - 30u, PKTime()));
    closeRide(PKDateTime(today, PKTime()));
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const PKDate newYear(today.year(), 1, 1);
    // The count of "This Year" depends on the date of the test run. It is 1 until 29 January, 2 on
    // 30 January, when today - 29 is New Year's Day, and 3 from 31 January on.
    const struct {
        const char* name;
        PKDateRange dates;
        unsigned workouts;
    } cases[] = {
        { "last 7 days", days(today - 6u, today), 1 },
        { "Last 30 Days", days(today - 29u, today), 2 },
        { "Last 90 Days", days(today - 89u, today), 3 },
        { "All Workouts", days(today - 30u, today), 3 },
        { "This Year", days(newYear, today), 1u + (newYear <= today - 29u) + (newYear <= today - 30u) },
    };
    for (const auto& [name, dates, workouts] : cases) {
        const auto range = athlete->findRangeByName(name);
        ASSERT_TRUE(range) << name;
        EXPECT_EQ(range->dateRange(), dates) << name << ' ' << range->dateRange().end().isoString();
        EXPECT_EQ(range->metricsBySport()["Road Bike"].count, workouts) << name;
        // Each ride is an hour at the threshold and so adds a tss of 100.
        EXPECT_NEAR(range->metricValue(Metric::tss), 100 * workouts, 1e-6) << name;
        EXPECT_TRUE(range->shown());
    }
    EXPECT_EQ(athlete->findRange(RangeId::last90days), athlete->findRangeByName("Last 90 Days"));
}

TEST_F(AthleteTest, RangesCountTheirWorkoutsAsSoonAsSheIsOpen)
{
    closeRide(PKDateTime(PKDate::today(), PKTime()));
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Copied before the restart, after which the athlete is opened anew from this path.
    const std::string path = athlete->path();
    library.restart();
    const OpenedDocument<PKAthleteDocument> reopened(path);
    ASSERT_TRUE(reopened);
    const auto countWorkouts
        = [&] { return reopened->findRangeByName("Last 7 Days")->metricsBySport()["Road Bike"].count; };
    // There is no wait here or after the ranges are made again: the counts have to be right at
    // once, not after the next update.
    EXPECT_EQ(countWorkouts(), 1u);
    reopened->deleteAllRanges();
    reopened->addDefaultAthleteRanges();
    EXPECT_EQ(countWorkouts(), 1u);
}

TEST_F(AthleteTest, ARangeMayBeginWithAWorkout)
{
    // With a threshold of 250 the three rides have a tss of 100, 144 and 64, so only the one of 8
    // May is above 120.
    closeRide({ 2020, 5, 1, 10, 30, 0 }, 250);
    closeRide({ 2020, 5, 8, 10, 30, 0 }, 300);
    closeRide({ 2020, 5, 9, 10, 30, 0 }, 200);
    // These dates are only a start. The two texts below replace them with 8 May and the day of the
    // last workout, 9 May.
    auto range = std::make_shared<PKAthleteRangeItem>(
        "Since the last hard one", athlete->newRangeId(), days(PKDate(2020, 1, 1), PKDate(2020, 1, 1)), true);
    range->setFromText("floor(max(if(tss > 120, date)))");
    range->setToText("lastworkoutdate");
    ASSERT_TRUE(athlete->addAthleteRange(range));
    EXPECT_FALSE(range->updateDates(*athlete)) << "it opens nothing";
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(range->dateRange(), days(PKDate(2020, 5, 8), PKDate(2020, 5, 9)));
    EXPECT_EQ(range->metricsBySport()["Road Bike"].count, 2u);

    // Also by an expression that names no date
    range->setFromText("last(xx(tss), 1)");
    // Evaluating only finds the value, and updateDates() then moves the range. It returns whether
    // the dates changed.
    EXPECT_TRUE(range->evaluateFromText(*athlete));
    EXPECT_TRUE(range->updateDates(*athlete));
    EXPECT_EQ(range->dateRange().start().date, PKDate(2020, 5, 9));
    closeRide({ 2020, 5, 20, 10, 30, 0 }, 200);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // The new ride moved the start without a call from here, as the update evaluates the text
    // again.
    EXPECT_EQ(range->dateRange().start().date, PKDate(2020, 5, 20));

    range->setFromText("2020");
    EXPECT_FALSE(range->evaluateFromText(*athlete)) << "a number is no date";
}

TEST_F(AthleteTest, RangesKeepTheirDaysInEveryLanguage)
{
    // Without this locale and time zone there is nothing to test.
    if (!inPlace("de_DE.UTF-8", "Europe/Berlin"))
        return;
    PKAthleteRangeItem range("Camp", "range13", days(PKDate(2018, 1, 1), PKDate(2018, 1, 1)), true);
    // Typed in the German order of day and month, but kept as an ISO date, so it means the same
    // day in another language.
    range.setFromText("3.4.2018");
    range.setToText("date(today - 1)");
    EXPECT_EQ(range.fromText(), "2018-04-03");
    EXPECT_TRUE(range.evaluateFromText(*athlete) && range.evaluateToText(*athlete));
    EXPECT_TRUE(range.updateDates(*athlete));
    EXPECT_EQ(range.dateRange(), days(PKDate(2018, 4, 3), PKDate::today() - 1u));

    // 27 days lead to the end of April, 31 more through May and the other 25 to 25 June.
    range.setToText("2018-04-03 + 83");
    EXPECT_TRUE(range.evaluateToText(*athlete) && range.updateDates(*athlete));
    EXPECT_EQ(range.dateRange(), days(PKDate(2018, 4, 3), PKDate(2018, 6, 25)));

    range.setToText("tomorrow, perhaps");
    EXPECT_FALSE(range.evaluateToText(*athlete));
    EXPECT_FALSE(range.updateDates(*athlete)) << "the old dates stay";

    // A selection keeps its time of day.
    range.setStart(43000.25);
    range.setLength(0.5);
    EXPECT_FALSE(range.updateDates(*athlete));
    EXPECT_DOUBLE_EQ(range.start(), 43000.25);
    EXPECT_DOUBLE_EQ(range.length(), 0.5);
}

TEST_F(AthleteTest, RangesHaveNamesAndIdsOfTheirOwn)
{
    std::vector<std::string> names;
    for (int i = 0; i < 3; ++i) {
        names.push_back(athlete->uniqueRangeName());
        auto range = std::make_shared<PKAthleteRangeItem>(
            names.back(), athlete->newRangeId(), days(PKDate(2020, 1, 1), PKDate(2020, 1, 31)), true);
        range->addTag(RangeTag::user);
        // The range has to be added before the next name is asked for, as uniqueRangeName() avoids
        // only the names she already has. Adding the same range again is refused.
        EXPECT_TRUE(athlete->addAthleteRange(range));
        EXPECT_FALSE(athlete->addAthleteRange(range));
    }
    EXPECT_EQ(names, (std::vector<std::string> { "New Range", "New Range#2", "New Range#3" }));
    const auto range = athlete->findRangeByName("new range#2");
    ASSERT_TRUE(range);
    // A tag is found by the name that is shown as well as by its internal form with a tab in
    // front.
    EXPECT_TRUE(range->hasTag("User Ranges") && range->hasTag("\tuser") && !range->hasTag("Laps"));
    EXPECT_TRUE(athlete->deleteRangeByTag(range->name()));
    EXPECT_FALSE(athlete->findRange(range->name()));

    athlete->setTransientRange(43000, 7);
    ASSERT_TRUE(athlete->findRangeByName("Selection"));
    EXPECT_EQ(athlete->findRange(RangeId::transient)->start(), 43000);
    // Missing values remove the selection instead of making an empty one.
    athlete->setTransientRange(missingValue, missingValue);
    EXPECT_FALSE(athlete->transientRange());
}
