/*
 * Saves workouts with known training stress for a test athlete, charts sums of it by day, week,
 * month or year, and compares what is drawn or tabulated with sums taken the plain way. Expected
 * and actual results of the random test both pass through a rowsOf function, so they meet as text
 * of the same form. The order matters: workouts are saved, waitUntilIdle lets the work that
 * follows settle, and ranges are added before a BuiltChart asks for them by name.
 */
#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/report/PKReportTable.h"
#include "core/app/waitUntilIdle.h"
#include "core/text/text.h"
#include "support/BuiltChart.h"
#include "support/soakRounds.h"
#include "support/TestLibrary.h"
#include "support/TestWindowApp.h"
#include "workout/document/PKWorkoutDocument.h"

#include <random>

namespace {

using Sums = std::map<uint32_t, double>; // by day

// The handle that the save fills in is what closes the document again. A failed ASSERT leaves just
// this function, so the document would then stay open while the test goes on.
void addWorkout(PKAthleteDocument& athlete, const PKDateTime& start, double stress)
{
    PKWorkoutDocument* const workout = athlete.newWorkoutDocument(start);
    workout->setCompletedTotals({ .stress = stress, .duration = 3600 });
    std::string handle;
    ASSERT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
    workout->closeDocument(handle);
}

void addRange(PKAthleteDocument& athlete, const std::string& name, const PKDate& begin, const PKDate& end)
{
    PKDateRange dates;
    dates.setDates(begin, end);
    athlete.addAthleteRange(std::make_shared<PKAthleteRangeItem>("", name, dates, true));
}

void addSeries(PKGraphConfig& chart, const std::string& expression)
{
    PKDataSeriesConfig& series = chart.addSeries();
    series.expression = expression;
    series.setUnitsX(UnitsKey::date);
    series.setUnitsY(UnitsKey::tss);
}

// Steps back a day at a time until the period begins: for "month", 2025-12-20 goes back 19 days to
// 2025-12-01, and a first day is returned as it is. The loop ends only if period is one of the
// four words and, for weeks, weekStart is a number that weekday() can return.
PKDate firstDayOf(std::string_view period, PKDate day, unsigned weekStart)
{
    const auto isFirst = [&] {
        return period == "day" || (period == "week" && day.weekday() == weekStart)
            || (period == "month" && day.day() == 1)
            || (period == "year" && day.day() == 1 && day.month() == 1);
    };
    while (!isFirst())
        --day;
    return day;
}

// The map yields its days in rising order, which is the order expected of the table. Stresses here
// are small whole numbers, so %g prints their sums in full.
std::string rowsOf(const Sums& sums)
{
    std::string rows;
    for (const auto& [day, sum] : sums)
        rows += formatString("\t%s\t%g\n", PKDate(day).shortDateString(), sum);
    return rows;
}

std::string rowsOf(const PKReport& report)
{
    std::string rows;
    for (const PKReportGroup& group : report)
        rows += group.text;
    // Style marks are cut out first, as they could stand inside the heading or the rows and spoil
    // the comparison.
    for (const std::string_view style : { ReportStyle::heading, ReportStyle::normal, ReportStyle::accent })
        PKApp::current()->replace(rows, style, "");
    // Without a heading the answer is empty, the same as for no sums at all, so a range without
    // workouts can still match.
    const size_t heading = rows.find("\tdate\tTSS");
    return heading == rows.npos ? "" : rows.substr(rows.find('\n', heading) + 1);
}

} // namespace

// Beside the plainest sum, over ranges that begin anywhere in a period, and also over the days before them.
TEST(PeriodSums, EachPeriodIsShownOnceAndWhole)
{
    std::mt19937 random(65);
    // A remainder is used instead of a standard distribution, whose numbers may differ between
    // libraries, while those of mt19937 are fixed by the standard. The result runs from 0 to end -
    // 1.
    const auto below = [&](unsigned end) { return unsigned(random() % end); };
    TestLibrary library;
    PKAthleteDocument* const athlete = library.addAthlete("Smith", "Ann");
    const PKDate first(2025, 1, 1);
    constexpr unsigned days = 500;
    Sums loads;
    for (int count = 0; count < 120; ++count) {
        const PKDate day = first + int(below(days));
        const double stress = 1 + below(8);
        addWorkout(*athlete, { day, PKTime(below(24), below(60), 0) }, stress);
        // Several workouts can fall on one day, so their stresses, whole numbers from 1 to 8, are
        // added up.
        loads[day.dayNumber()] += stress;
    }
    waitUntilIdle();

    for (int round = 0; round < soakRounds(150); ++round) {
        const std::string_view period = std::array { "day", "week", "month", "year" }[below(4)];
        const unsigned weekStart = std::array { 0, 1, 6 }[below(3)];
        library.home->setWeekStart(int(weekStart));
        const PKDate begin = first + int(below(days));
        const PKDate end = begin + int(below(120));
        // The days summed begin with the range itself, up to 19 days before it or up to 199, which
        // can reach back before the first workout.
        const PKDate from = begin - std::array { 0u, below(20), below(200) }[below(3)];
        const std::string name = formatString("range%d", round);
        addRange(*athlete, name, begin, end);

        // A table names a period by its first day, but a chart draws the period in which the range
        // begins at the range's own first day. With months and a range from 2025-12-20, a load of
        // 12-28 counts under 12-01 in the table and under 12-20 in the chart.
        Sums inTable, inChart;
        for (const auto& [day, load] : loads) {
            if (day < from.dayNumber() || day > end.dayNumber())
                continue;
            const PKDate own = firstDayOf(period, PKDate(day), weekStart);
            inTable[own.dayNumber()] += load;
            inChart[(own == firstDayOf(period, begin, weekStart) ? begin : own).dayNumber()] += load;
        }

        const std::string expression = from == begin
            ? formatString("sum(tss,\"%s\")", period)
            : formatString("sum(athleterange(%s,%s,tss),\"%s\")", from.isoString(), end.isoString(), period);
        SCOPED_TRACE(formatString("%s from %s, weeks from day %u", expression, begin.isoString(), weekStart));
        PKAthleteGraphConfig chart;
        addSeries(chart, expression);

        const BuiltChart plotted(chart, *athlete, { .ranges = { name } });
        // Points of the same day are added, not overwritten, so a period drawn twice with its full
        // sum shows up as double.
        Sums drawn;
        for (const PKPlotContent* plot : plotted.plots())
            for (uint32_t i = 0; i < plot->samples()->x.count(); ++i)
                drawn[uint32_t(plot->samples()->x.at(i))] += plot->samples()->y.at(i);
        EXPECT_EQ(rowsOf(drawn), rowsOf(inChart));
        chart.type = GraphType::Report;
        const BuiltChart table(chart, *athlete, { .ranges = { name } });
        EXPECT_EQ(rowsOf(table.report), rowsOf(inTable));
    }
}

TEST(PeriodSums, StackedBarsStandForTheirDay)
{
    TestLibrary library;
    PKAthleteDocument* const athlete = library.addAthlete("Smith", "Ann");
    const PKDate first(2025, 12, 10);
    addWorkout(*athlete, { first, PKTime(8, 0, 0) }, 100);
    addWorkout(*athlete, { first, PKTime(18, 0, 0) }, 50);
    addWorkout(*athlete, { first + 1, PKTime(7, 0, 0) }, 70);
    addWorkout(*athlete, { first + 1, PKTime(17, 0, 0) }, 80);
    waitUntilIdle();
    addRange(*athlete, "days", first, first + 1);
    PKAthleteGraphConfig chart;
    addSeries(chart, "tss");
    addSeries(chart, "if(tss<60,tss)");
    // Each call restyles the series of the one chart that the lambda refers to, then builds it
    // anew.
    const auto build = [&](std::string_view type) {
        for (PKDataSeriesConfig& series : chart.series)
            series.chartType = type;
        return BuiltChart(chart, *athlete, { .ranges = { "days" } });
    };

    const BuiltChart stacked = build("stackedbar");
    // These references point into stacked, so it has to live as long as they are used.
    const PKPlotSamples &all = *stacked.plots().at(0)->samples(), &easy = *stacked.plots().at(1)->samples();
    const double day = first.dayNumber();
    EXPECT_EQ(all.x.values, (std::vector { day, day + 1 }));
    EXPECT_EQ(all.y.values, (std::vector { 150., 150. }));
    EXPECT_EQ(splitString(all.link.textAt(0), '\n').size(), 2u) << "both can be opened";
    // The second series has only the 50 on the first day, and its bar starts at 150, the height
    // that 100 + 50 of the first series reach.
    EXPECT_EQ(easy.base.at(0), 150) << "one of the evening on one of the morning";
    // An unstacked bar keeps the time of its workout: 8:00 is a third of a day after midnight.
    EXPECT_NEAR(build("bar").plots().at(0)->samples()->x.at(0), day + 8 / 24., 1e-4);
}

// The workout of 12-10 lies only in "weeks" and that of 12-28 in both, so the sums are 150 and 50.
// The ranges begin on different days of December, yet must land in one row under 12/1.
TEST(PeriodSums, RangesThatBeginWithinAMonthShareItsRow)
{
    TestLibrary library;
    PKAthleteDocument* const athlete = library.addAthlete("Smith", "Ann");
    addWorkout(*athlete, { PKDate(2025, 12, 10), PKTime(9, 0, 0) }, 100);
    addWorkout(*athlete, { PKDate(2025, 12, 28), PKTime(9, 0, 0) }, 50);
    waitUntilIdle();
    addRange(*athlete, "weeks", { 2025, 12, 5 }, { 2025, 12, 31 });
    addRange(*athlete, "days", { 2025, 12, 20 }, { 2025, 12, 31 });
    PKAthleteGraphConfig chart;
    chart.type = GraphType::Report;
    chart.rangeMode = RangeMode::Overlap;
    addSeries(chart, "sum(tss,\"month\")");
    const BuiltChart table(chart, *athlete, { .ranges = { "weeks", "days" } });
    EXPECT_EQ(rowsOf(table.report), "\t12/1/2025\t50\t150\n");
}
