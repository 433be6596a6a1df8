/*
 * Compares the text of chart reports, and of samples copied from a range, with expected tables.
 * The report tests configure a chart, run its thread in place on a short ride and flatten the
 * groups it leaves into one readable string. Another test takes a report through its widget to the
 * clipboard and into a picture. The remaining tests build workouts by hand and hold the copied
 * text of a range against what cutting that range clears, since both must agree on which samples
 * belong to it.
 */
#include "charts/report/rangeSamplesText.h"
#include "charts/thread/PKWorkoutChartThread.h"
#include "charts/widget/PKReportWidget.h"
#include "core/app/PKNotices.h"
#include "core/text/text.h"
#include "support/ChartedRide.h"
#include "support/valuesOf.h"
#include "widgets/contents/PKImage.h"

#include <QClipboard>

#include <algorithm>
#include <numeric>

namespace {
// Four seconds in two laps.
class Reports : public testing::Test, public ChartedRide {
protected:
    Reports()
        : ChartedRide({ { 2, 1 }, { 2, 1 } })
    {
        // Each lap gets two of these values, so the tables below expect means of 150 and 400 and
        // maxima of 200 and 500.
        ride->editFrames([](PKDataFrameList& frames) {
            *frames.frames().front()->findVector("power") = PKVector(std::vector { 100., 200., 300., 500. });
        });
    }

    // Tabs read "|", and styles "<H>".
    std::string report(const std::vector<std::string>& ranges)
    {
        chart.type = GraphType::Report;
        PKWorkoutChartThread thread(nullptr, chart, ride, ranges, {});
        // Called directly instead of through start(), so the work is done when it returns and the
        // results can be read without waiting.
        thread.run();
        // A report with rows leaves this message empty, and a blank one has no groups to add, so
        // one string serves both outcomes.
        std::string text = thread.blankMessage();
        for (const PKReportGroup& group : thread.report())
            text += group.text;
        // The escape character is part of what is replaced, so a plain H, N or A in a title or
        // text stays as it is.
        for (const std::string style : { "H", "N", "A" })
            replaceAll(text, '\x1B' + style, '<' + style + '>');
        replaceAll(text, "\t", "|");
        return text;
    }

    PKWorkoutGraphConfig chart;
};
} // namespace

TEST_F(Reports, ArrangeRangesAndSeries)
{
    addSeries(chart, "avg(power)", "", "WATTS").title = "Mean";
    // The ride has no such channel. The series must vanish from the tables below instead of
    // leaving an empty column or row.
    addSeries(chart, "avg(stancetime)", "", "WATTS").title = "Absent";
    // A tab parts the columns of a report, so one inside a title would shift the cells after it.
    // The tables expect a blank in its place.
    addSeries(chart, "max(power)", "", "WATTS").title = "Most\tof all";
    // Overlap spreads ranges or series over columns, and Facet puts them into rows. With Facet for
    // both, a row needs two names before its value, such as "Mean|Lap 1|150".
    const std::tuple<RangeMode, SeriesLayout, const char*> cases[] = {
        { RangeMode::Facet, SeriesLayout::Overlap,
            "<H>|Range|Mean|Most of all\n||W|W\n<N><N>|Lap 1|150|200\n<N><A>|Lap 2|400|500\n<N>" },
        { RangeMode::Overlap, SeriesLayout::Overlap,
            "<H>|Lap 1|Lap 2|Lap 1|Lap 2\n|Mean|Mean|Most of all|Most of "
            "all\n|W|W|W|W\n<N><N>|150|400|200|500\n<N>" },
        { RangeMode::Overlap, SeriesLayout::Facet,
            "<H>|Data Series|Lap 1|Lap 2\n||W|W\n<N><N>|Mean|150|400\n<N><N><A>|Most of all|200|500\n<N>" },
        { RangeMode::Facet, SeriesLayout::Facet,
            "<H>|Data Series|Range|W\n<N><N>|Mean|Lap 1|150\n<N><A>|Mean|Lap 2|400\n<N>"
            "<N><N><N>|Most of all|Lap 1|200\n<N><A>|Most of all|Lap 2|500\n<N>" },
    };
    for (const auto& [mode, layout, expected] : cases) {
        chart.rangeMode = mode;
        chart.seriesLayout = layout;
        // Lap 2 is passed first, yet Lap 1 leads in the expected tables: the order of the argument
        // must not matter.
        EXPECT_EQ(report({ lap(2), lap(1) }), expected);
    }
    EXPECT_TRUE(report({}).starts_with("This report is blank because no range is selected."));
}

TEST_F(Reports, SayWhenNothingHasAValue)
{
    addSeries(chart, "avg(stancetime)", "", "WATTS");
    EXPECT_EQ(report({ lap(1) }), "This report is blank because there is no data in the selected range.");
}

TEST_F(Reports, JoinTheirRowsByX)
{
    addSeries(chart, "power", "HHMMSS", "WATTS");
    // The time of a lap counts from its own start. The third and fourth second of the ride
    // therefore share rows with the first two, which gives 100|300 and 200|500.
    EXPECT_EQ(report({ lap(1), lap(2) }),
        "<H>power\n||Lap 1|Lap 2\n|h:m:s|W|W\n<N><A>|0:00:01|100|300\n<N>|0:00:02|200|500\n<N>");

    // Rows keep the direction of x if both series agree on it: 1, 2, 3 or 3, 2, 1. Where they run
    // in opposite directions, or x is a name, the rows of the first series come first and what
    // only the second one has follows, as 2 and "c" do. A series without a value there leaves its
    // cell empty.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        { "({1,3},{10,30})", "({2,3},{2,3})", "<A>|1|10|\n<N>|2||2\n<A>|3|30|3\n" },
        { "({3,1},{30,10})", "({3,2},{3,2})", "<A>|3|30|3\n<N>|2||2\n<A>|1|10|\n" },
        { "({1,3},{10,30})", "({3,2,1},{3,2,1})", "<A>|1|10|1\n<N>|3|30|3\n<A>|2||2\n" },
        { R"(({"b","a"},{2,1}))", R"(({"c","a"},{30,10}))", "<A>|b|2|\n<N>|a|1|10\n<A>|c||30\n" },
    };
    for (const auto& [first, second, rows] : cases) {
        chart.series.clear();
        addSeries(chart, first, "", "").title = "A";
        addSeries(chart, second, "", "").title = "B";
        EXPECT_EQ(report({ "all" }), std::string("<H>Entire Workout\n||A|B\n<N>") + rows + "<N>");
    }
}

TEST_F(Reports, TellFourDigitsWhereNoPrecisionIsKnown)
{
    // Four significant digits turn 1.0178539 into 1.018, but whole digits are kept, as in 98,765.
    // The rounding of -5 in the next series asks for five fixed decimals instead, and 12.3456
    // seconds become 12.35.
    addSeries(chart, "({0.123456789,2},{1.0178539,98765.4321})", "", "").rounding = automaticPrecision;
    addSeries(chart, "({0.123456789,2},{1.0178539,98765.4321})", "", "").rounding = -5;
    addSeries(chart, "({0.123456789,2},{12.3456,0})", "", "HHMMSS").rounding = automaticPrecision;
    const std::string text = report({ "all" });
    EXPECT_NE(text.find("|0.1235|1.018|1.01785|0:00:12.35\n"), text.npos) << text;
    EXPECT_NE(text.find("|2|98,765|98,765.43210|0:00:00\n"), text.npos) << text;

    // Rows of half a second must not look alike.
    chart.series.clear();
    // Four digits would round 1212.5 to a whole second, so x needs a finer step here while y keeps
    // its four digits.
    addSeries(chart, "({1212,1212.5},{1/3,1/7})", "HHMMSS", "").rounding = automaticPrecision;
    EXPECT_TRUE(report({ "all" }).ends_with("<A>|0:20:12|0.3333\n<N>|0:20:12.5|0.1429\n<N>"));
}

TEST_F(Reports, WrapTextsAndEndOnWhiteSpace)
{
    const std::string words(60, 'w');
    // With "then" the first line would have 69 characters, so it breaks after "and". The line
    // break before "more" is kept, the white space at the end is dropped, and without its escape
    // character the H is no style.
    ride->setDescription(words + " and\tthen\x1BH something\nmore \n");
    addSeries(chart, "(7,description)", "", "").title = "Notes";
    EXPECT_EQ(report({ "all" }),
        "<H>||Entire Workout\n||Notes\n<N><A>|7|" + words + " and\n||then H something\n||more\n<N>");
}

TEST_F(Reports, AreShownCopiedAndPictured)
{
    chart.type = GraphType::Report;
    addSeries(chart, "max(power)", "", "WATTS");
    TestPane pane(ride);
    PKGraphWidget& widget = showChart(pane, chart);
    ASSERT_TRUE(widget.reportWidget().isVisible());
    EXPECT_EQ(widget.reportWidget().frame(), pane.bounds());
    EXPECT_EQ(widget.reportWidget().nativeWidget()->columnAlignment(0), 1);
    EXPECT_EQ(widget.reportWidget().nativeWidget()->caretPosition(), 0);
    widget.copyImage();
    // The clipboard gets real tabs and no style codes, so the text can be pasted into a table.
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "\tEntire Workout\n\tmax(power)\n\tW\n\t500\n");
    const auto image = widget.renderImage();
    ASSERT_TRUE(image);
    EXPECT_EQ(image->width(), 256);

    pane.ranges.clear();
    // The list of the pane was emptied directly, so the widget learns of it by this notice. The
    // report must then give way to a message.
    pane.sendNotice(Notice::rangeSelectionChanged);
    waitForChart(widget);
    EXPECT_FALSE(widget.reportWidget().isVisible());
    EXPECT_NE(widget.blankMessage(), "");
}

TEST(RangeSamplesText, HoldsEverythingThatACutClears)
{
    PKWorkoutDocument workout;
    auto first = std::make_unique<PKDataFrame>(), second = std::make_unique<PKDataFrame>();
    first->addVector("elapsedtime", PKVector(std::vector { 1., 2., 3. }));
    first->addVector("power", PKVector(std::vector { 100., missingValue, 1300. }));
    first->addVector("stancetime", PKVector(std::vector { 0.2, 0.25, 0.3 }));
    first->addVector("_hidden", PKVector(std::vector { 1., 1., 1. }));
    second->addVector("elapsedtime", PKVector(std::vector { 0.5, 2.5 }));
    second->addVector("@mood", PKVector(std::vector<std::string> { "calm", "1,000" }));
    ASSERT_TRUE(workout.addDataFrame(std::move(first)) && workout.addDataFrame(std::move(second)));

    // Lines of samples begin with their time. Any other line is reduced to "header", which leaves
    // the wording of the headers open.
    const auto rows = [&](double start, double length, std::string_view channel) {
        std::string text;
        const auto range
            = std::make_shared<PKWorkoutRangeItem>("", "", PKWorkoutRangeItem::Kind::User, start, length);
        for (const std::string& line : splitString(rangeSamplesText(workout, { range }, channel), '\n'))
            text += line.starts_with("0:") ? line + '\n' : "header\n";
        return text;
    };
    // A range excludes its start and includes its end: from 1 on, the sample at 1 is left out,
    // while a range from 0 to 1 has it. The missing power at 2 leaves an empty cell, and "_hidden"
    // is not told. A range without values gives no header either.
    EXPECT_EQ(rows(1, 9, "all"), "header\n0:00:02\t\t0.25\n0:00:03\t1300\t0.3\nheader\n0:00:02.5\t1,000\n");
    EXPECT_EQ(rows(0, 1, "power"), "header\n0:00:01\t100\n");
    EXPECT_EQ(rows(0, 0.5, "@mood"), "header\n0:00:00.5\tcalm\n");
    EXPECT_EQ(rows(0, 9, "cadence"), "");
    EXPECT_EQ(rows(3, 9, "power"), "");
}

// Many devices write samples for some seconds after the last lap.
TEST(RangeSamplesText, TheLastLapTakesTheRestAlong)
{
    struct Stretch {
        std::string_view tag;
        double start, end;
    };
    // A sample stands for the second before it, so 40.5 to 97.2 takes samples 41 to 98, which are
    // 58. If it is the last lap of a device, the 2.8 seconds behind it come along and make 60. The
    // 10.8 seconds after 89.2 are too many for that, and a range with the user's tag takes nothing
    // extra.
    const struct {
        const char* name;
        std::vector<Stretch> ranges; // the first one is cut
        int taken; // samples of 100
        double left; // of the workout's length
    } cases[] = {
        { "the way home", { { RangeTag::device, 40.5, 97.2 }, { RangeTag::device, 0, 40.5 } }, 60, 40 },
        { "ends with the samples", { { RangeTag::device, 40.5, 100 } }, 60, 40 },
        { "the lap before", { { RangeTag::device, 40.5, 97.2 }, { RangeTag::device, 97.2, 100 } }, 58, 100 },
        { "the watch went on", { { RangeTag::device, 40.5, 89.2 } }, 50, 100 },
        { "her own range", { { RangeTag::user, 40.5, 97.2 } }, 58, 100 },
    };
    std::vector<double> seconds(100);
    std::iota(seconds.begin(), seconds.end(), 1);
    for (const auto& [name, ranges, taken, left] : cases) {
        PKWorkoutDocument workout;
        auto frame = std::make_unique<PKDataFrame>();
        for (const std::string_view channel : { Channel::elapsedtime, Channel::power, Channel::heartrate })
            frame->addVector(channel, PKVector(seconds));
        ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
        for (const auto& [tag, start, end] : ranges) {
            const auto range = std::make_shared<PKWorkoutRangeItem>(
                "", workout.newRangeId(), PKWorkoutRangeItem::Kind::Device, start, end - start);
            range->addTag(tag);
            workout.addRange(range);
        }
        // Ranges stay in the order in which they were added: the first case adds the later lap
        // first, and that one is cut.
        const auto range = workout.ranges().front();
        const std::string text = rangeSamplesText(workout, { range }, Channel::power);
        // One line more than the samples, for the header.
        EXPECT_EQ(std::ranges::count(text, '\n'), taken + 1) << name;
        workout.cutSamples(*range, Channel::power);
        EXPECT_EQ(std::ranges::count(valuesOf(workout, Channel::power), missingValue), taken) << name;
        // With the other channels cleared too, sample 40 is the last one left if the cut reached
        // the end. Otherwise the samples behind the range keep the length at 100.
        workout.cutSamples(*range, RangeId::all);
        workout.updateDocument(nullptr);
        EXPECT_EQ(workout.entireRange()->length(), left) << name;
    }
}

// As TCX files have one.
TEST(RangeSamplesText, TheFirstStretchTakesARowAt0SecondsAlong)
{
    const std::vector<double> seconds { 0, 1, 2, 3 };
    // These ranges end at 2. From 0 or 0.5 they take the rows at 0, 1 and 2, though 0 lies before
    // or on the start. From 1 only the row at 2 is left.
    for (const auto& [start, taken] : { std::pair(0., 3), { 0.5, 3 }, { 1., 1 } }) {
        PKWorkoutDocument workout;
        auto frame = std::make_unique<PKDataFrame>();
        for (const std::string_view channel : { Channel::elapsedtime, Channel::latitude })
            frame->addVector(channel, PKVector(seconds));
        ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
        const std::shared_ptr<PKRangeItemBase> range = workout.makeRange(start, 2 - start);
        const std::string text = rangeSamplesText(workout, { range }, RangeId::all);
        EXPECT_EQ(std::ranges::count(text, '\n'), taken + 1) << start;
        workout.cutSamples(*range, RangeId::all);
        EXPECT_EQ(std::ranges::count(valuesOf(workout, Channel::latitude), missingValue), taken) << start;
    }
}
