/*
 * Tests that evaluate expression texts against an athlete's library of small synthetic rides and
 * compare the elements and units that come back, written as one string. A typical test saves
 * rides, waits until the background work is quiet, sets a date range if it needs one, and then
 * evaluates texts whose results can be worked out by hand. The fixture keeps the range and the
 * latest result between calls, so a later check reads whatever was evaluated last. After a setting
 * changes, tests that depend on recalculated ride values start an update of the athlete and wait
 * again before they evaluate. Other tests change rides, settings or hooks while an evaluation is
 * under way, to see that stored results neither go stale nor get lost.
 */
#include "athlete/support.h"

#include "athlete/expressions/LateProgress.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/expressions/sampledResults.h"
#include "core/app/PKNotices.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKExprCacheDocument.h"
#include "expression/builtins.h"
#include "workout/PKWorkoutExpressionParser.h"

#include <atomic>
#include <filesystem>
#include <thread>
#include <utility>

namespace {

// Holds the state that evaluate() and its helpers share. Googletest builds a new fixture for each
// test, so the expressions are registered anew and no range or result carries over.
struct AthleteExpressions : AthleteTest {
    AthleteExpressions()
    {
        registerWorkoutExpressions();
        registerAthleteExpressions();
    }

    // The value's elements; an error text when there is none.
    std::string evaluate(std::string_view text, const std::vector<std::string>& sports = {})
    {
        // A new parser for each call, so variables and errors of an earlier text cannot leak in.
        // Without setRange() the range is null, and the tests that leave it so get results from
        // all their rides.
        PKAthleteExpressionParser parser;
        value = parser.evaluate(text, athlete, range.get(), sports);
        // On failure value stays null, so a caller that goes on to read vectors has to check it
        // first.
        if (!value)
            return parser.errorText();
        // Gives for instance "100,25 TSS". With no elements the space before the unit remains, as
        // in " TSS".
        return elementsOf("y") + ' ' + unitsText(*value);
    }
    std::string elementsOf(std::string_view channel) const
    {
        // Needs a result in value. A channel that is not there gives an empty string, the same as
        // one without elements.
        const PKVector* vector = value->findVector(channel);
        std::string result;
        for (uint32_t i = 0; vector && i < vector->count(); ++i) {
            // The number is read even for text vectors, but used only when the vector holds none.
            // Text is asked for first, so the missing mark applies to numbers alone.
            const double number = vector->valueAt(i);
            result += (i ? "," : "")
                + (vector->isText()              ? vector->textAt(i)
                        : isMissingValue(number) ? "--"
                                                 : formatString("%g", number));
        }
        return result;
    }
    void setRange(const PKDate& first, const PKDate& last)
    {
        // The last day belongs to the range, hence the added day: 1 May to 31 May makes 31 days,
        // and a range with the same first and last day makes one.
        range = athlete->makeRange(first.dayNumber(), last.dayNumber() + 1. - first.dayNumber());
    }

    // Null until a test sets it; evaluate() lends it to the parser.
    std::unique_ptr<PKRangeItemBase> range;
    // Replaced by each evaluate(), so vectors found in it must not be used after the next call.
    std::unique_ptr<PKDataFrame> value;
};

TEST_F(AthleteExpressions, RollingModelsLieOverDatesAlsoWithoutValues)
{
    for (const char* function : { "pmax", "ftp", "frc", "tte", "vo2max", "fibertype" }) {
        const std::string text = function + std::string("(meanmax(power), 90)");
        // There are no rides and the range is null, so the date axis has to follow from the
        // function and its window argument alone.
        const auto units = PKAthleteExpressionParser().evaluateUnits(text, athlete, nullptr);
        ASSERT_TRUE(units) << text;
        EXPECT_EQ(unitsText(*units, "unitsx"), "DATE") << text;
    }
}

// A chart lays out its axes by the units alone.
TEST_F(AthleteExpressions, ExamplesHaveTheSameUnitsWithAndWithoutValues)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const auto compare = [](PKExpressionParser&& parser, PKDocumentBase& document) {
        const auto all = document.findRange("all");
        unsigned compared = 0;
        for (const Builtin* row : allBuiltins()) {
            SCOPED_TRACE(document.documentType() + std::string(": ").append(row->example));
            const auto values = parser.evaluate(row->example, &document, all.get());
            // Some examples have no values for this document, and those are passed over. The count
            // at the end sees to it that more than half were really compared, as the test would
            // otherwise pass with nothing checked.
            if (!values || row->name == "findintervals")
                continue;
            const auto units = parser.evaluateUnits(row->example, &document, all.get());
            ASSERT_TRUE(units);
            for (const char* axis : { "unitsx", "unitsy" })
                EXPECT_EQ(unitsText(*units, axis), unitsText(*values, axis)) << axis;
            ++compared;
        }
        EXPECT_GT(compared, allBuiltins().size() / 2);
    };
    // The same table of examples runs at both levels, first for the athlete and then for a single
    // ride, since each level has its own parser.
    compare(PKAthleteExpressionParser(), *athlete);
    const OpenedDocument<PKWorkoutDocument> ride(athlete->folderPath() + '/' + athlete->workouts()[0]->path);
    compare(PKWorkoutExpressionParser(), *ride);
}

TEST_F(AthleteExpressions, ACopiedLibraryKeepsItsResults)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Keeps hold of the item from before the update, which the times of the new item are compared
    // with.
    const auto before = athlete->workouts()[0];
    const std::filesystem::path file = athlete->folderPath() + '/' + before->path;
    // Copying a library changes the times of its files but not their contents. Setting the time
    // back by an hour has the same effect.
    last_write_time(file, last_write_time(file) - std::chrono::hours(1));
    PKProgressHint hint;
    athlete->updateWorkoutCache(nullptr, hint);
    EXPECT_EQ(hint.message, "") << "no workout was opened";
    EXPECT_NE(athlete->workouts()[0]->fileTime, before->fileTime);
    // The samples are the same, so the time that stands for the content has to stay although the
    // file's time moved.
    EXPECT_EQ(athlete->workouts()[0]->contentTime, before->contentTime);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
}

TEST_F(AthleteExpressions, OnlyLongWorkBringsAStatusLineAndTheLastJobTakesItAway)
{
    // Takes the notices gathered so far and counts those about progress, so each call tells what
    // came since the one before.
    const auto reports = [] {
        return std::ranges::count(
            TestApp::takeNotices(), Notice::progress, &TestApp::Notices::value_type::first);
    };
    // Throws away whatever the setup has reported.
    reports();
    // The temporary ends with this statement, so the check covers its end too: a job that never
    // showed a line has none to take away.
    LateProgress(2, std::chrono::hours(1)).step();
    EXPECT_EQ(reports(), 0);

    // Optionals, so that each job can be ended by itself. With a delay of zero the first step
    // already reports.
    std::optional<LateProgress> jobs[2];
    for (auto& job : jobs)
        job.emplace(2, std::chrono::seconds(0)).step();
    EXPECT_GT(reports(), 0);
    // The other job is still running, so the line has to stay. When that one ends too, exactly one
    // notice takes the line away.
    jobs[0].reset();
    EXPECT_EQ(reports(), 0);
    jobs[1].reset();
    EXPECT_EQ(reports(), 1);
}

// A chart has asked for a text that takes minutes for one ride.
TEST_F(AthleteExpressions, ASlowTextDoesNotHoldUpSaves)
{
    // The nested repeats ask for 9999 times 9999 sums, nearly 100 million, for a single ride.
    const std::string slow = "max(power * sum(repeat({1:9999}, sum(repeat({1:9999}, sum(power))))))";
    std::string handle;
    PKExprCacheDocument* cache = athlete->getExprCache(slow, handle);
    // The text is asked for and its cache closed before the rides are saved, so the saves below
    // meet a text that is already known.
    cache->itemForKey("2019/Earlier.zeq4");
    cache->closeDocument(handle);
    closeRide({ 2020, 5, 1, 10, 0, 0 });
    closeRide({ 2020, 5, 2, 10, 0, 0 });
    // Fails if the saves have to wait for the slow text, as the quiet would then not come in time.
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(athlete->countWorkouts(), 2);
}

// Each ride asks for all the rides again. Helpers that start helpers would multiply with every level.
TEST_F(AthleteExpressions, OnlyTheOutermostOfNestedRangesSpreadsOverThreads)
{
    // Five rides of ten samples each, at 1 W on the first day up to 5 W on the fifth.
    for (uint32_t day = 1; day <= 5; ++day) {
        std::string handle;
        addRide({ 2020, 5, day, 10, 0, 0 }, handle, std::vector<double>(10, day))->closeDocument(handle);
    }
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Begins with the best of all rides, 5, and each of the five levels multiplies the power by
    // the result inside it: 5, 25, 125 and so on up to 5^6 = 15625.
    std::string text = "max(max(power))";
    for (int level = 0; level < 5; ++level)
        text = "max(max(power * athleterange(0, 70000, " + text + ")))";

    // Static, because the hook set below stays in place when the test function returns. It is
    // therefore set to zero again for a repeated run.
    static std::atomic<unsigned> threads;
    threads = 0;
    // The capture copies the former hook before the new one takes its place. Calling through
    // expressionHooks() inside the lambda would call the lambda itself.
    expressionHooks().makeAthleteParser = [make = expressionHooks().makeAthleteParser](PKThread* thread) {
        thread_local bool isCounted = false;
        // Counts threads and not parsers: the exchange gives false on a thread's first call, which
        // adds one, and true from then on, which adds nothing.
        threads += !std::exchange(isCounted, true);
        return make(thread);
    };
    const std::string answer = evaluate(text);
    ASSERT_TRUE(value) << answer;
    EXPECT_EQ(elementsOf("y"), "15625") << "the best ride's 5 W, to the sixth";
    EXPECT_LE(threads, 4u);
}

TEST_F(AthleteExpressions, SeriesOfWorkoutsSettingsAndLoads)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 1, 16, 0, 0 }, 125);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // From 10 May on the threshold is 200 W, so the last ride is measured by another one than the
    // two of 1 May.
    athlete->setDatedValue(200, AthleteSetting::sftp, { 2020, 5, 10 });
    athlete->addDefaultAthleteRanges();
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    setRange({ 2020, 5, 1 }, { 2020, 5, 31 });

    // Each ride lasts an hour. At a threshold of 250 W, 250 W gives 100 TSS and 125 W gives 0.5² ×
    // 100 = 25; at 200 W, 250 W gives 1.25² × 100 = 156.25. The two rides of 1 May add up to 125
    // for the day. With a constant of 1 the load is that day's TSS, so tss - tl(tss, 1) is 100 -
    // 125, 25 - 125 and 0. The slice [:12] includes its end and has 13 days.
    const std::pair<const char*, const char*> cases[] = {
        { "tss", "100,25,156.25 TSS" },
        { "runtss", "--,--,-- TSS" },
        { "sum(tss, \"day\")", "125,156.25 TSS" },
        { "max(tss, \"Month\")", "156.25 TSS" },
        { "count(tss, \"week\")", "2,1 TSS" },
        { "sport", "Road Bike,Road Bike,Road Bike NONE" },
        { "sftp", "250,200 WATTS" },
        { "np/sftp", "1,0.5,1.25 NONE" },
        { "np/(sftp*2)", "0.5,0.25,0.625 NONE" },
        { "tl(tss, 1)[:12]", "125,0,0,0,0,0,0,0,0,0,0,156.25,0 TSSPERDAY" },
        { "tss - tl(tss, 1)", "-25,-100,0 NONE" },
        { "ctlconstant", "42 NONE" },
        { "enddate > begindate", "1 NONE" },
        { "bikepower", "bikepower needs a function at the athlete level." },
        { "nonsense", "Unknown symbol 'nonsense'." },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;
    // No ride is a run, so there are no elements, but the unit is still known.
    EXPECT_EQ(evaluate("tss", { "Run" }), " TSS");
    // The second ride has 25 TSS and fails the condition, so its element prints as nothing.
    EXPECT_EQ(evaluate("if((tss>30)=1, filepath)[1]"), " NONE");

    // The load of a day comes from all rides before it, also by way of a variable.
    closeRide({ 2020, 5, 20, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    setRange({ 2020, 5, 12 }, { 2020, 5, 20 });
    // With a constant of 42 the load moves by 1/42 of the difference each day. The 125 TSS of 1
    // May fade for eleven days and the 156.25 of 12 May join them: 125/42 × (41/42)^11 + 156.25/42
    // = 6.003422. A load begun at the range would miss the first part.
    for (const char* text :
        { "tl(tss, 42)[0]", "@t := tss, tl(@t, 42)[0]", "@t := tss, @u := @t*2, tl(@u, 42)[0]/2",
            "@t := tss, athleterange(2020-05-12, 2020-05-20, tl(@t, 42))[0]" })
        EXPECT_EQ(evaluate(text), "6.003422 TSSPERDAY") << text;
    // The first day of the range is 12 May, where the ride gives 250 / 200 = 1.25.
    EXPECT_EQ(evaluate("@f := sftp, tl(np/@f, 1)[0]"), "1.25 TSSPERDAY");
}

// Settings and loads begin with the range, which is 2 May.
TEST_F(AthleteExpressions, PeriodsLieOnTheirFirstDayAndMeetWhatBeginsWithTheRange)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250); // before the range
    closeRide({ 2020, 5, 3, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    setRange({ 2020, 5, 2 }, { 2020, 5, 31 }); // from a Saturday on
    // Weeks begin on Monday, so the ride of Sunday 3 May belongs to 27 April, a date before the
    // range. That week still counts towards May when weeks are grouped by month. In the sum with
    // tl, the first week meets the load of 2 May, which is 0, and not the 100 of 3 May, so the
    // result stays 100.
    const std::tuple<const char*, const char*, std::vector<PKDate>> cases[] = {
        { "sum(tss, \"day\")", "100,100 TSS", { { 2020, 5, 3 }, { 2020, 5, 12 } } },
        { "sum(tss, \"week\")", "100,100 TSS", { { 2020, 4, 27 }, { 2020, 5, 11 } } },
        { "max(max(power), \"month\")", "250 WATTS", { { 2020, 5, 1 } } },
        { "count(tss, \"year\")", "2 TSS", { { 2020, 1, 1 } } },
        { "sum((date-{2,8}, tss), \"month\")", "200 TSS", { { 2020, 5, 1 } } }, // 1 May and 4 May
        { "max(sum(tss, \"week\"), \"month\")", "100 TSS", { { 2020, 5, 1 } } },
        { "max(max(power), \"month\")/sftp", "1 NONE", { { 2020, 5, 1 } } },
        { "tl(tss, 1)+sum(tss, \"week\")", "100,100 NONE", { { 2020, 4, 27 }, { 2020, 5, 11 } } },
    };
    for (const auto& [text, elements, expected] : cases) {
        EXPECT_EQ(evaluate(text), elements) << text;
        ASSERT_TRUE(value) << text;
        std::vector<PKDate> dates;
        // The x channel holds day numbers as doubles, and the cast drops any part of a day.
        for (const double day : value->findVector("x")->values())
            dates.emplace_back(uint32_t(day));
        EXPECT_EQ(dates, expected) << text;
    }
}

TEST_F(AthleteExpressions, SamplesAreBroughtDownWorkoutByWorkout)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 300);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    // The first ride has no sample above 260 W, so its average is missing and not zero. Grouping
    // by trunc(power/1000) puts the samples of both rides into group 0, which yields one value for
    // all of them: a best of 300 and an average of (250 + 300) / 2 = 275. The 7200 seconds are the
    // two hours ridden.
    const std::pair<const char*, const char*> cases[] = {
        { "avg (power)", "250,300 WATTS" }, { "avg(if(power > 260, power))", "--,300 WATTS" },
        { "max(ewma(power, 30))", "250,300 WATTS" }, { "meanmax(_rapower4,3600)^0.25", "250,300 WATTS" },
        { "max(meanmax(_rapower4,3600)^0.25,\"week\")", "250,300 WATTS" },
        { "max(meanmax(_rapower4,3600)^0.25)", "300 WATTS" },
        { "@s := 60, meanmax(power, @s)", "250,300 WATTS" },
        { "repeat({5,60}, max(meanmax(power, r)))", "300,300 WATTS" },
        { "sum(bin(power, 100))", "7200 HHMMSS" }, { "max(power, trunc(power/1000))", "300 WATTS" },
        { "avg(power, trunc(power/1000))", "275 WATTS" },
        { "avg(power, \"week\")",
            "Only values with dates have a week: max(max(power), \"week\") for instance." },
        { "max(nonsense(power))", "Unrecognized function 'nonsense'." },
        { "cross(power, cadence)", "cadence needs a function at the athlete level." },
        { "max(yx(power))", "3600,3600 HHMMSS" }, { "bin(power, -5)", "Unrecognized arguments to bin" },
        { "bin(power, -5)", "Unrecognized arguments to bin" }, // also from the cache
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;

    // 250 W and 300 W fall into different bins of 100 W, with an hour in each.
    EXPECT_EQ(evaluate("bin(power, 100)"), "3600,3600 HHMMSS");
    // The curve is the best over both rides. It therefore begins with 300 W, reaches to the full
    // hour, and its link names the ride of 12 May as the source.
    evaluate("meanmax(bikepower)");
    EXPECT_EQ(value->findVector("y")->valueAt(0), 300);
    EXPECT_EQ(value->findVector("x")->lastValue(), 3600);
    EXPECT_TRUE(value->findVector("link")->textAt(0).starts_with("UNIFORM:2020/Ann_2020_05_12_10_00.zeq4\t"))
        << value->findVector("link")->textAt(0);
}

TEST_F(AthleteExpressions, AnAverageOverWorkoutsCountsEachSample)
{
    // Rides of different length tell the two ways of averaging apart: (10 × 105 + 30 × 165) / 40 =
    // 150, while the mean of the two ride averages would be 135.
    closeRide({ 2020, 5, 1, 10, 0, 0 }, std::vector<double>(10, 105));
    closeRide({ 2020, 5, 12, 10, 0, 0 }, std::vector<double>(30, 165));
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    for (const char* text : { "avg(power, trunc(power/1000))", "Avg (power, sport)" })
        EXPECT_EQ(evaluate(text), "150 WATTS") << text;
    // Reads the result of the last text in the loop, the one grouped by sport.
    EXPECT_EQ(elementsOf("x"), "Road Bike");
}

TEST_F(AthleteExpressions, VariablesGoAlongToTheWorkouts)
{
    // The first ride meets 50 kg and the second 60 kg, so 250/50 and 300/60 both give 5.
    athlete->setDatedValue(50, AthleteSetting::weight, { 2020, 1, 1 });
    athlete->setDatedValue(60, AthleteSetting::weight, { 2020, 5, 5 });
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 300);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));

    // A variable with a value for each ride is matched to the ride, while weight[-1] is a single
    // 60 for both: 250/60 = 4.166667. Inside athleterange a variable keeps what it had outside, so
    // the curve @c is the best of both rides and 250/300 = 0.833333. Factors as small as 1/3600000
    // must reach the rides unrounded, or multiplying back would not give 250 and 300.
    const std::pair<const char*, const char*> cases[] = {
        { "@w := weight, max(power/@w)", "5,5 WATTSKG" },
        { "@w := weight[-1], max(power/@w)", "4.166667,5 WATTSKG" },
        { "@n := np, avg(power/@n)", "1,1 NONE" },
        { "@n := np, @n := @n*2, avg(power/@n)", "0.5,0.5 NONE" },
        { "@n := @m := np, avg(power/@n)", "1,1 NONE" },
        { "@s := \"Road Bike\", avg(power*(sport = @s))", "250,300 WATTS" },
        { "@s := sport, avg(power*(sport = @s))", "250,300 WATTS" },
        { "@l := {1:200}, avg(power*length(@l))", "50000,60000 WATTS" },
        { "@k := 2, athleterange(2020-05-01, 2020-05-12, max(max(power*@k)))", "600 WATTS" },
        { "@w := weight, athleterange(2020-05-01, 2020-05-12, max(power/@w))", "5,5 WATTSKG" },
        { "@w := weight, @v := @w*2, athleterange(2020-05-12, 2020-05-12, @v)", "120 KG" },
        { "@s := sport, athleterange(2020-05-12, 2020-05-12, @s)", "Road Bike NONE" },
        { "@c := meanmax(power), athleterange(2020-05-01, 2020-05-01, min(meanmax(power)/@c))",
            "0.833333 NONE" },
        { "@l := {1:200}, athleterange(2020-05-01, 2020-05-01, max(power*length(@l)))", "50000 WATTS" },
        { "@s := {\"Run\",\"Road Bike\"}, athleterange(2020-05-01, 2020-05-01, max(power*(sport in @s)))",
            "250 WATTS" },
        { "@k := 1/3600000, max(power*@k)*3600000", "250,300 WATTS" },
        { "@k := {1/3600000,1}, max(power*@k[0])*3600000", "250,300 WATTS" },
        // Each ride would put its own best in the place of hers.
        { "@c := meanmax(power), avg(power/max(@c))", "Unknown symbol '@c'." },
        { "@c := meanmax(power), @n := np/max(@c), avg(power*@n)", "Unknown symbol '@n'." },
        { "@n := np/max(np), avg(power*@n)", "Unknown symbol '@n'." },
        { "@n := np/max(np), athleterange(2020-05-01, 2020-05-01, @n)",
            "Inside a range, write out what @n stands for." },
        { "@s := sport[{0,1}], avg(power*length(@s))", "Unknown symbol '@s'." },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;

    setRange({ 2020, 5, 1 }, { 2020, 5, 31 });
    // The expected 1 implies a level of 227.5 W, which is 0.91 × 250; the second ride then gives
    // 300 / 227.5 × 0.91 = 1.2.
    EXPECT_EQ(evaluate("@l := levelfrom(\"vantrelclassic\", 3), avg(power/@l*0.91)"), "1,1.2 NONE");
    // Written out in full, thirty doublings would repeat np 2^30 times, more than a billion. The
    // result can only come in reasonable time if the variable's text is not expanded that way. The
    // factor 0 keeps the sum at 0.
    std::string doubling = "@n := np*0";
    for (int times = 0; times < 30; ++times)
        doubling += ", @n := @n+@n";
    EXPECT_EQ(evaluate(doubling), "0,0 WATTS");

    // Starts half a minute after a ride that is already there, and both must find their own np.
    closeRide({ 2020, 5, 12, 10, 0, 30 }, 300); // of another device
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(evaluate("@n := np, avg(power/@n)"), "1,1,1 NONE");
}

TEST_F(AthleteExpressions, NamesTheFileOfAWorkoutWhereverTheProgramWasStarted)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(athlete->folderPath());
    // An EXPECT, so that the working directory is put back even after a mismatch; it belongs to
    // the whole process.
    EXPECT_EQ(evaluate("filename(tss)"), athlete->folderPath() + "/2020/Ann_2020_05_01_10_00.zeq4 NONE");
    std::filesystem::current_path(before);
}

TEST_F(AthleteExpressions, AWorkoutThatFailsAloneLeavesTheOthersTheirValues)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 400);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // The step is the best power less the threshold: 250 - 249 = 1 second for the first ride,
    // which works, and 400 - 249 = 151 for the second, which does not.
    athlete->setDatedValue(249, AthleteSetting::sftp, { 2020, 5, 1 });
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // The second ride asks for steps that are too long.
    const char* text = "max(resample(power, max(power) - sftp))";
    EXPECT_EQ(evaluate(text), "250,-- WATTS");

    // Only the second one has to be evaluated again.
    athlete->setDatedValue(248, AthleteSetting::sftp, { 2020, 5, 12 });
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(evaluate(text), "250,-- WATTS");
}

TEST_F(AthleteExpressions, ModelsRollThroughTheCalendar)
{
    // The scale multiplies the rider's powers. At scale 1 the model gives an FTP of 245 W, so the
    // first ride gives 269.5.
    const std::pair<PKDateTime, double> rides[] = { { { 2020, 5, 1, 10, 0, 0 }, 1.1 },
        { { 2020, 5, 10, 10, 0, 0 }, 1 }, { { 2020, 6, 1, 10, 0, 0 }, 1 } };
    for (const auto& [start, scale] : rides) {
        std::string handle;
        addRide(start, handle, everythingOfARider(scale))->closeDocument(handle);
    }
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    setRange({ 2020, 5, 5 }, { 2020, 6, 30 });

    // The first ride lies before the range, but still in the window of its first day.
    const auto expectValues
        = [&](std::string_view text, const std::vector<double>& expected, double tolerance) {
              evaluate(text);
              ASSERT_TRUE(value) << text;
              const auto values = value->findVector("y")->values();
              ASSERT_EQ(values.size(), expected.size()) << text;
              for (size_t i = 0; i < values.size(); ++i)
                  EXPECT_NEAR(values[i], expected[i], tolerance) << text;
          };
    // Values lie on the days of the rides inside the range. On 10 May the 28 days still include
    // the ride of 1 May, hence 269.5; by 1 June it has dropped out and 245 is left.
    expectValues("ftp(meanmax(bikepower), 28)", { 269.5, 245 }, 0.2);
    EXPECT_EQ(value->findVector("x")->values(),
        std::vector<double>(
            { double(PKDate(2020, 5, 10).dayNumber()), double(PKDate(2020, 6, 1).dayNumber()) }));
    expectValues("frc(meanmax(bikepower), 28)", { 20.62, 18.746 }, 0.1);
    expectValues("ftp(meanmax(bikepower), 4*7)", { 269.5, 245 }, 0.2);
    expectValues("@c := meanmax(bikepower), @c := @c*2, ftp(@c, 28)", { 539, 490 }, 0.4);
    // Without a window there is one model for the whole range, and the stronger ride before it
    // does not count.
    expectValues("ftp(meanmax(bikepower))", { 245 }, 0.2);
    expectValues("repeat({1,2}, min(ftp(meanmax(bikepower*r), 28)))", { 245, 490 }, 0.4);
    expectValues("vo2max(meanmax(bikepower), 5)", { 3.932, 3.932 }, 0.01);
    athlete->setDatedValue(70, AthleteSetting::weight, { 2020, 1, 1 });
    // Work per kilogram: 18746 J / 70 kg = 267.8. A VO2max from power already divided by weight
    // has no value, and with a tolerance of 0 the missing marks must match exactly.
    expectValues("frc(meanmax(bikepower/weight), 5)", { 267.8, 267.8 }, 0.5);
    expectValues("vo2max(meanmax(bikepower/weight), 5)", { missingValue, missingValue }, 0);
    EXPECT_EQ(evaluate("ftp(meanmax(bikepower), 0)"), "Rolling window must be non-zero.");
}

// A ride that was looked at before its history came has no levels, and so no intervals.
TEST_F(AthleteExpressions, IntervalsFollowTheRidesBeforeThem)
{
    std::vector<double> powers(1800, 120);
    // Ten minutes at 245 W, the FTP that the rider of the history has, between easy parts at 120
    // W.
    std::fill(powers.begin() + 600, powers.begin() + 1200, 245);
    std::string handle, error;
    auto* ride = addRide({ 2020, 6, 20, 10, 0, 0 }, handle, powers);
    // Saves first, so that the document counts as unmodified and the flag afterwards tells what
    // the update alone did. The checks inside are EXPECTs because an ASSERT cannot be used in a
    // lambda that returns a value.
    const auto isChangedByUpdate = [&] {
        EXPECT_TRUE(ride->saveDocumentNow(error)) << error;
        EXPECT_TRUE(waitUntil([&] { return !PKApp::current()->hasPendingSaves(); }));
        ride->updateDocument(nullptr);
        return ride->isModified();
    };
    ride->updateDocument(nullptr);
    EXPECT_FALSE(isChangedByUpdate());
    EXPECT_FALSE(ride->findRange("interval_1"));

    std::string handleOfHistory;
    auto* history = addRide({ 2020, 6, 10, 10, 0, 0 }, handleOfHistory, everythingOfARider());
    // The ride itself was not touched; the earlier ride now supplies the levels, and the update
    // has to notice it.
    EXPECT_TRUE(isChangedByUpdate());
    EXPECT_TRUE(ride->findRange("interval_1"));
    EXPECT_FALSE(isChangedByUpdate()) << "the ride was saved for its intervals";

    // Easier efforts by a hair are others, and give the same intervals.
    history->editFrames([](PKDataFrameList& frames) {
        PKVector& power = *frames.findFrameWithChannel(Channel::power)->findVector(Channel::power);
        std::vector<double> values = power.values();
        values.back() -= 1;
        power = PKVector(std::move(values));
    });
    // The history is updated and saved, so the ride sees changed samples. As the intervals come
    // out the same, it must not be marked as modified for them.
    history->updateDocument(nullptr);
    EXPECT_TRUE(history->saveDocumentNow(error)) << error;
    EXPECT_FALSE(isChangedByUpdate());
    history->closeDocument(handleOfHistory);
    ride->closeDocument(handle);
}

TEST_F(AthleteExpressions, IntervalsOutlastARideThatWasThereOnlyWhileTheyWereFound)
{
    closeRide({ 2020, 6, 10, 10, 0, 0 }, everythingOfARider());
    std::vector<double> powers(1800, 120);
    std::fill(powers.begin() + 600, powers.begin() + 1200, 245);
    std::string handle, handleOfStronger;
    auto* ride = addRide({ 2020, 6, 20, 10, 0, 0 }, handle, powers);
    PKWorkoutDocument* stronger = nullptr;
    // The parser is made while the intervals are being found, so the hook can slip in a ride at
    // just that moment, and does so once.
    expressionHooks().makeAthleteParser = [&](PKThread* thread) {
        if (!stronger)
            stronger = addRide({ 2020, 6, 15, 10, 0, 0 }, handleOfStronger, everythingOfARider(2));
        return std::make_unique<PKAthleteExpressionParser>(thread);
    };
    ride->updateDocument(nullptr);
    // Puts the regular hook back, since the lambda refers to locals of this test.
    registerAthleteExpressions();
    ASSERT_TRUE(stronger);
    EXPECT_FALSE(ride->findRange("interval_1"));

    // Once the stronger ride is gone, the history is what it was before, and the next update must
    // find the interval. A result kept from the moment in between would prevent that.
    athlete->safeRemoveWorkoutFromCache(stronger->relativePath());
    stronger->trashDocument(handleOfStronger);
    ride->updateDocument(nullptr);
    EXPECT_TRUE(ride->findRange("interval_1"));
    ride->closeDocument(handle);
}

TEST_F(AthleteExpressions, ARideMayLeaveWhileModelsRoll)
{
    std::string handle;
    for (uint32_t day = 1; day <= 9; ++day)
        addRide({ 2020, 5, day, 10, 0, 0 }, handle, std::vector<double>(10, day))->closeDocument(handle);
    auto* last = addRide({ 2020, 6, 1, 10, 0, 0 }, handle, std::vector<double>(10, 200));
    // To choose among so many takes most of the time.
    std::vector<std::string> sports(10'000, "Curling");
    sports.emplace_back(Sport::roadBike);
    const auto evaluateRolling = [&] {
        const auto start = std::chrono::steady_clock::now();
        evaluate("ftp(meanmax(power), 5)", sports);
        EXPECT_TRUE(value);
        return std::chrono::steady_clock::now() - start;
    };
    // The first run fills the caches and is not timed, so the duration is that of a run like those
    // in the loop.
    evaluateRolling();
    const auto duration = evaluateRolling();
    constexpr int rounds = 20;
    for (int round = 0; round < rounds; ++round) {
        std::thread trash([&] {
            // The removal comes later in each round, from the very start to 19/20 of the usual
            // duration, and so sweeps over the whole evaluation.
            std::this_thread::sleep_for(duration * round / rounds);
            athlete->safeRemoveWorkoutFromCache(last->relativePath());
        });
        evaluateRolling();
        // The thread has to be done before the ride is entered again, or it could remove it after
        // that and the next round would start without it.
        trash.join();
        athlete->updateFromChildDocument(*last);
    }
    last->closeDocument(handle);
}

// File times have whole seconds, and an update often saves a workout right after its owner did.
TEST_F(AthleteExpressions, SamplesChangedWithinASecondAreReadAnew)
{
    std::string handle;
    auto* workout = addRide({ 2020, 5, 1, 10, 0, 0 }, handle, everythingOfARider());
    // The second scale is lower than the first, so a best left over from older samples would show
    // as well. The expected values are 269.5, 220.5 and 294.
    for (const double scale : { 1.1, 0.9, 1.2 }) {
        workout->editFrames([&](PKDataFrameList& frames) {
            *frames.findFrameWithChannel(Channel::power)->findVector(Channel::power)
                = PKVector(everythingOfARider(scale));
        });
        workout->updateDocument(nullptr);
        std::string error;
        ASSERT_TRUE(workout->saveDocumentNow(error)) << error;
        // One text models the whole range and the other a rolling window, and neither may answer
        // from the samples before.
        for (const auto* text : { "ftp(meanmax(bikepower))", "ftp(meanmax(bikepower), 5)" }) {
            evaluate(text);
            ASSERT_TRUE(value) << text;
            EXPECT_NEAR(value->findVector("y")->valueAt(0), 245 * scale, 0.2) << text;
        }
    }
    workout->closeDocument(handle);
}

TEST_F(AthleteExpressions, SamplesFollowSettingsThatHaveNoDates)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const auto setBirthYear = [&](uint32_t year) {
        athlete->editFields([year](PKAthleteFields& fields) { fields.birthDate = PKDate(year, 1, 1); });
    };
    setBirthYear(1995);
    // In 2020 the rider is 25, and 50 after the second change: 250/25 = 10 and 250/50 = 5. No
    // update runs in between, so the change alone has to make the stored averages invalid.
    EXPECT_EQ(evaluate("avg(power/age)"), "10 NONE");
    setBirthYear(1970);
    EXPECT_EQ(evaluate("avg(power/age)"), "5 NONE");
}

// A chart has begun, and meets the change only in the workout that it opens next.
TEST_F(AthleteExpressions, KeepsNothingOfAChangeThatIsTakenBack)
{
    const PKDateTime start(2020, 5, 10, 10, 0, 0);
    closeRide(start, 250);
    closeRide({ 2020, 5, 2, 10, 0, 0 }, 200);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    athlete->setDatedValue(70, AthleteSetting::weight, { 2020, 1, 1 });
    athlete->updateDocument(nullptr);
    const auto item = athlete->findWorkoutByDateTime(start);
    const auto setGender = [&](const char* gender) {
        athlete->editFields([&](PKAthleteFields& fields) { fields.gender = gender; });
    };
    std::string handle;
    PKWorkoutDocument* other = nullptr;
    const auto import = [&] { other = addRide({ 2020, 5, 9, 10, 0, 0 }, handle, everythingOfARider()); };
    const auto trash = [&] {
        athlete->safeRemoveWorkoutFromCache(other->relativePath());
        other->trashDocument(handle);
    };
    // Pairs each text with a change to something it depends on and with the step that undoes it: a
    // dated setting, a field, the units, and the rides before it.
    const struct {
        std::string text;
        std::function<void()> change, takeBack;
    } cases[] = {
        { "max(power/sftp)", [&] { athlete->setDatedValue(25, AthleteSetting::sftp, start.date); },
            [&] { athlete->removeDatedValue(AthleteSetting::sftp, start.date); } },
        { "max(power*(gender=\"male\"))", [&] { setGender("female"); }, [&] { setGender("male"); } },
        { "max(power*weight)", [&] { library.home->setDefaultUnitsSystem(0); },
            [&] { library.home->setDefaultUnitsSystem(1); } },
        { "max(power*levelfrom(\"vantreloptimized\",4))", import, trash },
        { "max(power*athleterange(date-30,date,max(max(power))))", import, trash },
    };
    for (const auto& [text, change, takeBack] : cases) {
        const std::string expected = evaluate(text);
        const OpenedDocument<PKWorkoutDocument> ride(athlete->folderPath() + '/' + item->path);
        // Must exist before the change, as it stands for a chart that began under the old state.
        SampledResults chart(*athlete, text);
        change();
        PackedFrame meanwhile;
        // Works out the ride while the change is in force. That result may not end up where a
        // later evaluation finds it, although the settings look by then as if nothing had
        // happened.
        chart.keep(*ride, *item, nullptr, &meanwhile);
        takeBack();
        EXPECT_TRUE(chart.isOvertaken()) << text;
        EXPECT_EQ(evaluate(text), expected) << text;
    }

    // Marks that workouts were read cost no result.
    SampledResults chart(*athlete, cases[4].text);
    // Touches the athlete, but nothing that the text depends on, so the results may be kept.
    athlete->setWorkoutRead({});
    const OpenedDocument<PKWorkoutDocument> ride(athlete->folderPath() + '/' + item->path);
    chart.keep(*ride, *item, nullptr);
    EXPECT_FALSE(chart.isOvertaken());
}

TEST_F(AthleteExpressions, AFilterShowsExactlyTheRidesItNames)
{
    // The range reaches from today back to 29 days ago, so the ride of 30 days ago lies just
    // outside. 250 W gives exactly 100 TSS, which is not above 100, while 251 W gives about 100.8.
    const PKDate today = PKDate::today();
    const std::pair<uint32_t, double> rides[]
        = { { 30, 300 }, { 29, 300 }, { 3, 250 }, { 2, 251 }, { 0, 300 } };
    for (const auto& [daysAgo, power] : rides)
        closeRide(PKDateTime(today - daysAgo, PKTime(8, 0, 0)), power);
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    const auto lastDays = athlete->findRangeByName("Last 30 Days");
    ASSERT_TRUE(lastDays);
    // The fixture owns its range, so it takes a copy of the athlete's.
    range = lastDays->clone();
    evaluate("if(tss>100, filepath)");
    std::vector<std::string> shown = value->findVector("y")->texts(), expected;
    // Rides that fail the condition still have an element, either empty or marked as missing. Both
    // kinds are dropped before the paths are compared in order.
    std::erase(shown, "");
    std::erase(shown, missingText);
    for (const auto daysAgo : { 29u, 2u, 0u })
        expected.push_back(athlete->findWorkoutByDateTime({ today - daysAgo, PKTime(8, 0, 0) })->path);
    EXPECT_EQ(shown, expected);
}

// Nothing but the caches can answer once the workouts are gone.
TEST_F(AthleteExpressions, AWorkoutIsOpenedOnceForEachExpression)
{
    closeRide({ 2020, 5, 1, 10, 0, 0 }, 250);
    closeRide({ 2020, 5, 12, 10, 0, 0 }, 300);
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Fills the caches while the files can still be read.
    EXPECT_EQ(evaluate("avg(power)"), "250,300 WATTS");
    EXPECT_EQ(evaluate("avg(power/sftp)"), "1,1.2 NONE");
    std::string error;
    for (const auto& workout : athlete->workouts())
        ASSERT_TRUE(PKApp::current()->deleteFile(library.path("Ann/" + workout->path), error)) << error;

    // Differs in case and spaces from the text evaluated before, and still has to find its
    // results.
    EXPECT_EQ(evaluate("AVG( power )"), "250,300 WATTS");
    EXPECT_EQ(evaluate("max(meanmax(bikepower))"), "300 WATTS") << "worked out when the rides were saved";

    // Only what depends on a setting is forgotten with it.
    athlete->setDatedValue(200, AthleteSetting::sftp, { 2020, 5, 10 });
    athlete->startUpdateDocument();
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    EXPECT_EQ(evaluate("avg(power)"), "250,300 WATTS");
    // The ride of 1 May keeps its threshold and its result. That of 12 May would have to be worked
    // out anew, which is impossible without its file.
    EXPECT_EQ(evaluate("avg(power/sftp)"), "1,-- NONE");

    library.restart();
    std::string handle;
    // The document from before the restart is no longer usable, so the fixture's pointer is set to
    // the one opened now. If opening fails, the handle is printed as the message.
    athlete = dynamic_cast<PKAthleteDocument*>(
        PKApp::current()->openDocument(library.path("Ann/Ann.zeq4athlete"), handle));
    ASSERT_TRUE(athlete) << handle;
    EXPECT_EQ(evaluate("avg(power)"), "250,300 WATTS");
    athlete->closeDocument(handle);
}

} // namespace

TEST_F(AthleteExpressions, ThoseOfTheUsersGuideWork)
{
    closeRide({ 2020, 5, 4, 10, 0, 0 }, 250);
    std::string handle;
    auto* race = addRide({ 2020, 5, 5, 10, 0, 0 }, handle, 125);
    race->addTag("Race");
    race->startUpdateDocument();
    const auto perKilogram
        = race->evaluateExpression(nullptr, race->entireRange().get(), {}, "power / weight");
    // Closed before the assertions, so that a failing one does not leave the ride open.
    race->closeDocument(handle);
    ASSERT_TRUE(perKilogram);
    EXPECT_EQ(unitsText(*perKilogram), "WATTSKG");
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    setRange({ 2020, 5, 1 }, { 2020, 5, 31 });
    // 4 and 5 May lie in the same week, so 100 + 25 = 125. The tag is found although it is written
    // with a capital letter.
    EXPECT_EQ(evaluate("sum(tss, floor(weekval(date)))"), "125 TSS");
    EXPECT_EQ(evaluate("if(hastag(\"race\"), tss)"), "--,25 TSS");
    EXPECT_EQ(evaluate("tss > 50"), "1,0 NONE");
}

TEST_F(AthleteExpressions, ThoseOfTheUsersGuideTellRunsFromWalksAndRides)
{
    closeRide({ 2020, 5, 4, 10, 0, 0 }, 250);
    for (const auto& [day, sport] : { std::pair(5u, Sport::run), { 6, Sport::walk } }) {
        // Twelve kilometres in an hour, with a watch that measures power
        auto frame = std::make_unique<PKDataFrame>();
        // Fills a channel with an hour of samples, one a second, that begin at first and grow by
        // step; a step of 0 makes it constant.
        const auto add = [&](std::string_view channel, double first, double step) {
            std::vector<double> values(3600);
            for (size_t second = 0; second < values.size(); ++second)
                values[second] = first + double(second) * step;
            frame->createVector(channel, 3600, 3600)->setValues(values);
        };
        add(Channel::elapsedtime, 1, 1);
        // The first sample already has a second's distance behind it, so the last one reaches 12
        // km.
        add(Channel::elapseddistance, 12 / 3600., 12 / 3600.);
        add(Channel::speed, 12, 0);
        add(Channel::power, 300, 0);
        auto* workout = athlete->newWorkoutDocument({ 2020, 5, day, 10, 0, 0 });
        workout->setSportType(sport);
        ASSERT_TRUE(workout->addDataFrame(std::move(frame)));
        workout->fastUpdateDocument();
        std::string handle;
        ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
        workout->closeDocument(handle);
    }
    ASSERT_TRUE(waitUntil([&] { return isQuiet(); }));
    // Run and walk carry power, but not as bikepower, so they come out missing. Both have a
    // runspeed of 12 km/h, which is 60/12 = 5 minutes per kilometre, while the distance is summed
    // for the run alone.
    const std::pair<const char*, const char*> cases[] = {
        { "meanmax(bikepower, 1200)", "250,--,-- WATTS" },
        { "60/meanmax(runspeed, 1200)", "--,5,5 PACEKM" },
        { "60/max(meanmax((elapseddistance, runspeed), 10\"km\"), floor(yearval(date)))", "5 PACEKM" },
        { "sum(if(sport = \"Run\", distance), floor(weekval(date)))", "12 KM" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(evaluate(text), expected) << text;
}
