/*
 * Checks the chart files that the app offers by default: that they survive reading and writing,
 * that they fill a new chart library, and that they draw or report the right numbers. A test
 * builds on a fixture with its own library and one athlete, adds workouts or a made-up season,
 * turns a chart file into a built chart and then compares plots, axes, titles or report text with
 * values worked out by hand. Units are a setting of the library, so tests that switch them depend
 * on the order of their steps. Workouts must be saved before a chart of the athlete is built,
 * because the chart is drawn from what the library holds at that moment.
 */
#include "charts/contents/childrenOfType.h"
#include "charts/contents/PKAnnotationContent.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/definitions/seriesUnits.h"
#include "charts/report/PKReportTable.h"
#include "core/app/waitUntilIdle.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKChartDocument.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "platform/drawing/PAImage.h"
#include "season/madeUpSeason.h"
#include "season/madeUpWorkouts.h"
#include "support/BuiltChart.h"
#include "support/soakRounds.h"
#include "support/TestLibrary.h"
#include "support/TestPane.h"
#include "support/TestRoot.h"
#include "support/TestWindowApp.h"
#include "workout/document/PKWorkoutDocument.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <QPainter>
#include <random>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

// Gives each test a library with one athlete and metric units, and keeps the workouts that the
// test adds open until it ends. GoogleTest makes a new object for each test, so nothing added here
// reaches another one.
class DefaultCharts : public testing::Test {
protected:
    // System 1 is the metric one and 0 the English one. The expected paces and distances in these
    // tests are metric unless a test switches the system itself.
    DefaultCharts() { library.home->setDefaultUnitsSystem(1); }
    // The body of a destructor runs before the members go, so the library still exists while the
    // workouts are closed.
    ~DefaultCharts() override
    {
        for (const auto& [workout, handle] : _workouts)
            workout->closeDocument(handle);
    }

    // Adds a saved workout of the athlete and returns it still open. It starts yesterday at 9:00
    // unless fill sets another start, so workouts added without a date fall on the same day. The
    // destructor closes it, so a test must not close it too.
    PKWorkoutDocument& addWorkout(const std::function<void(PKWorkoutDocument&)>& fill)
    {
        PKWorkoutDocument* const workout
            = athlete->newWorkoutDocument({ PKDate::today() - 1, PKTime(9, 0, 0) });
        fill(*workout);
        // Comes after fill and before saving, so that what is saved takes account of all that fill
        // has set.
        workout->updateDocument(nullptr);
        std::string handle;
        // The handle is printed when saving fails. On success it is what closeDocument needs
        // later.
        EXPECT_TRUE(workout->saveDocumentAsNew(handle)) << handle;
        _workouts.emplace_back(workout, handle);
        // Saving can leave work waiting in the event loop. A chart built before that is done might
        // not see the new workout yet.
        waitUntilIdle();
        return *workout;
    }

    // Joins the names of the athlete's charts of one kind into a single string, without their
    // extensions and in the order in which they are kept. One comparison thus checks both the
    // choice and the order; an athlete without charts gives an empty string.
    std::string tabs(PKAthleteDocument& owner, std::string_view kind, std::string_view sportGroup = {}) const
    {
        std::string titles;
        for (const std::string& name : *owner.chartNames(kind, sportGroup))
            titles += (titles.empty() ? "" : ", ") + app.removeExtension(name);
        return titles;
    }

    // Each default chart that draws or reports, with the document of the season that suits it.
    void forEachChart(
        unsigned days, const std::function<void(const std::string&, PKGraphConfig&, PKDocumentBase&)>& visit)
    {
        // The season is saved into the library before the first chart is visited, so charts of the
        // athlete see its workouts too. The three workouts stay open until the last visit.
        const MadeUpSeason season = makeUpSeason(*athlete, days);
        const OpenedDocument<PKDocumentBase> ride(season.ride), run(season.run), swim(season.swim);
        for (const auto& [path, bytes] : defaultChartFiles()) {
            const auto definition = chartFromBytes(bytes);
            // Definitions of another kind give null here and are passed over.
            auto* chart = dynamic_cast<PKGraphConfig*>(definition.get());
            if (!chart)
                continue;
            SCOPED_TRACE(path);
            // The folder is asked first, so a chart of the athlete gets the athlete even when it
            // carries a sport tag. A workout chart without the tag Run or Swim falls through to
            // the ride.
            PKDocumentBase& document = path.starts_with("Athlete") ? *athlete
                : chart->tagSet().contains("Run")                  ? *run
                : chart->tagSet().contains("Swim")                 ? *swim
                                                                   : *ride;
            // Adapts the chart to its document before the visitor sees it. The visitor may change
            // the chart further, as each one is made afresh from its bytes.
            chart->updateFromDocument(&document);
            visit(app.removeExtension(app.fileName(path)), *chart, document);
        }
    }

    PKApp& app = *PKApp::current();
    // Members are initialised in the order of their declaration, so this must stand above athlete,
    // which is made by it.
    TestLibrary library;
    PKAthleteDocument* athlete = library.addAthlete("Smith", "Ann");

private:
    // Each workout with the handle that saving gave it, for the destructor to close.
    std::vector<std::pair<PKWorkoutDocument*, std::string>> _workouts;
};

// Collects the texts that an axis really shows. Ticks without a title are left out, so a label
// dropped for want of room is missing from the result.
std::vector<std::string> tickLabels(const PKAxisGraphContent& axis)
{
    std::vector<std::string> labels;
    for (const PKTickContent* tick : axis.ticks())
        if (!tick->title().empty())
            labels.push_back(tick->title());
    return labels;
}

// Lays pictures out in rows, from left to right. The first picture sets the size of the cells, so
// there must be at least one; at(0) throws otherwise.
QPixmap sheetOf(const std::vector<QImage>& images, int columns)
{
    constexpr int gap = 6;
    const QSize cell = images.at(0).size() + QSize(gap, gap);
    // Adding columns - 1 before dividing rounds the number of rows up: 7 pictures in 5 columns
    // give (7 + 4) / 5 = 2 rows. Previews of 256 x 144 with the gap make cells of 262 x 150, so
    // that sheet is 1310 x 300.
    QPixmap sheet(columns * cell.width(), (int(images.size()) + columns - 1) / columns * cell.height());
    sheet.fill(Qt::gray);
    QPainter painter(&sheet);
    // Picture 6 of 5 columns lands in column 6 % 5 = 1 and row 6 / 5 = 1. The source rectangle is
    // that of the first picture, so a larger one is cut off instead of running into its neighbour.
    for (int i = 0; i < std::ssize(images); ++i)
        painter.drawImage(
            QPoint(i % columns * cell.width(), i / columns * cell.height()), images[i], images[0].rect());
    return sheet;
}

} // namespace

// Loads each file, writes it again and shows it. Equal bytes mean that the reader and the writer
// agree on every field the file holds, and that the files are in the form the app writes today.
TEST_F(DefaultCharts, EveryFileIsShownAndWrittenAgainEqual)
{
    const auto files = defaultChartFiles();
    EXPECT_FALSE(files.empty());
    std::vector<QImage> previews;
    for (const auto& [path, bytes] : files) {
        PKMemoryReader reader(bytes);
        PKChartDocument document;
        PKMemoryWriter writer;
        std::string error;
        // Stops the test at a file that cannot be read, since the checks below need its
        // configuration.
        ASSERT_TRUE(document.loadDocument(reader, {}, error) && document.writeDocument(writer))
            << path << error;
        // Compares inside EXPECT_TRUE, so a failure names the path instead of printing two whole
        // files.
        EXPECT_TRUE(writer.bytes() == bytes) << path;
        EXPECT_TRUE(TestPane().show(*document.configuration())) << path;
        // Linked names are relative to the folder of the chart: for "Athlete/Calendar" the part up
        // to and including the slash is kept and the linked name is added to it. The target must
        // be among the default files too, or the link would lead nowhere.
        for (const std::string& linked : document.configuration()->linkedCharts())
            EXPECT_TRUE(files.contains(path.substr(0, path.find('/') + 1) + linked)) << linked;
        if (const auto preview = previewImage(*document.configuration())) {
            previews.push_back(dynamic_cast<PAImage&>(*preview).pixels({}));
            EXPECT_EQ(previews.back().size(), QSize(256, 144)) << path;
        }
    }
    if (previews.empty()) // builds with sanitizers have none
        return;
    // Previews exist for every file or for none; a file that alone lacks one fails here.
    EXPECT_EQ(previews.size(), files.size());
    writeGalleryPicture("default-chart-previews", [&] { return sheetOf(previews, 5); });
}

// Filling gives the default tabs to athletes who have no charts yet and leaves alone one who has
// chosen any. Swimmers get their own set, without a map but with Swim Lengths.
TEST_F(DefaultCharts, AnEmptyLibraryIsFilledAndItsAthletesGetTheirTabs)
{
    PKAthleteDocument& withOwn = *library.addAthlete("Jones", "Bob");
    // One chart name in one sport is enough to count as a choice of her own, which is why the tabs
    // of the other kinds stay empty below.
    withOwn.insertChartName(DocumentKind::workout, "Row", "Mine.zeq4chart", {});
    library.home->chartLibraryFolder(DocumentKind::athlete); // folders alone are no charts
    library.home->fillEmptyChartLibrary();
    // The first athlete was there before the filling. The second is added only now, when this list
    // is evaluated, so both ways to the default tabs are checked.
    for (PKAthleteDocument* beginner : { athlete, library.addAthlete("New", "Nora") }) {
        EXPECT_EQ(tabs(*beginner, DocumentKind::athlete),
            "Athlete Dashboard, Athlete Details, Calendar, Fitness and Form");
        EXPECT_EQ(tabs(*beginner, DocumentKind::workout, "Bike"),
            "Activity, All Channels, Map, Range Report, Ride Summary, Workout Details");
        EXPECT_EQ(tabs(*beginner, DocumentKind::workout, "Swim"),
            "Activity, All Channels, Range Report, Swim Lengths, Workout Details");
    }
    EXPECT_EQ(tabs(withOwn, DocumentKind::athlete), "");

    // Who closes all her tabs does not get them back at the next start.
    withOwn.removeChartName(DocumentKind::workout, "Row", "Mine.zeq4chart");
    library.home->fillEmptyChartLibrary();
    EXPECT_EQ(tabs(withOwn, DocumentKind::athlete), "");
}

// A full disk or the end of the program may stop it anywhere.
TEST_F(DefaultCharts, AFillingThatWasCutShortGoesOnAtTheNextStart)
{
    const std::string folder = library.path("Chart Library");
    // Lists the folder anew at each call, so the counts below show the state of the disk at that
    // moment.
    const auto charts = [&] { return app.listFolder(folder, chartExtension, 1, ListKinds::Files); };
    library.home->fillEmptyChartLibrary();
    const auto all = charts();
    // The entry listed last is the one made to fail, and all the others are expected to arrive
    // despite it.
    const std::string last = folder + '/' + all.back().path;

    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(app.parentFolder(last));
    // A link to a place that does not exist makes writing this one file fail, while its folder and
    // the rest of the disk work as usual. The listing does not count the link as a chart, as the
    // size checked below shows.
    std::filesystem::create_symlink("/dead/disk", last);
    // Stands in for the user and keeps the messages, so the error can be checked without a dialog
    // waiting for an answer.
    TestAnswers answers;
    library.home->fillEmptyChartLibrary();
    // ElementsAre takes exactly one element: the failure is reported once, not once for each file.
    EXPECT_THAT(answers.takeAsked(), ElementsAre(HasSubstr("error occurred copying the default library")));
    EXPECT_EQ(charts().size(), all.size() - 1);
    std::filesystem::remove(last);
    // With the obstacle gone the next filling adds the chart that was missing. This differs from
    // the deletion below, which happens after a filling that reached its end and so is respected.
    library.home->fillEmptyChartLibrary();
    EXPECT_EQ(charts().size(), all.size());

    // What the user has deleted since then stays away, also when that is all.
    std::filesystem::remove(last);
    library.home->fillEmptyChartLibrary();
    EXPECT_EQ(charts().size(), all.size() - 1);
    // The list is taken once, before the first file is removed, so removing files does not disturb
    // the loop.
    for (const PKFileAttributes& chart : charts())
        std::filesystem::remove(folder + '/' + chart.path);
    library.home->fillEmptyChartLibrary();
    EXPECT_TRUE(charts().empty());
}

// Checks each chart against its own definition: plots have values, axes exist for the units of the
// series, and these units are those that the expression yields, in both systems. Twenty-eight days
// give the charts of the athlete some history to draw.
TEST_F(DefaultCharts, EverySeriesHasValuesAndAnswersItsKeysInBothSystems)
{
    std::set<std::string> englishLabels;
    forEachChart(28, [&](const std::string& title, PKGraphConfig& chart, PKDocumentBase& document) {
        const BuiltChart built(chart, document);
        // A chart of the type Chart must have no report text, and one of another type must have
        // some.
        EXPECT_EQ(built.report.empty(), chart.type == GraphType::Chart);
        for (const PKPlotContent* plot : built.plots())
            EXPECT_FALSE(isMissingValue(plot->samples()->y.maximum)) << plot->name();
        for (const auto& [key, axis] : chart.yAxes) {
            // Axes are found by the key of their units. The settings of an axis must also be found
            // under the English key and be equal, or a chart would look different after a change
            // of system.
            EXPECT_TRUE(objectsEqual(axis, chart.yAxis(englishUnitsKey(key)))) << key;
            // The name of a vertical axis is turned, and a label of a single character is hard to
            // read that way, so such an axis must not show its label.
            EXPECT_FALSE(axis.showsLabel && app.unitsByName(key).label().size() == 1)
                << key << " on its side";
        }
        // An axis that gives a series its colours is not one to read heights from, so it must have
        // no grid lines.
        for (const PKDataSeriesConfig& series : chart.series)
            EXPECT_FALSE(series.colorsAxis && chart.yAxis(series.unitsY()).showsGridLines) << series.title;
        // English comes first and metric last, so each chart leaves the library in the metric
        // system in which the next one starts.
        for (const int system : { 0, 1 }) {
            library.home->setDefaultUnitsSystem(system);
            // Setting the system of the library does not suffice for a chart that is already
            // loaded; its axes and series must be converted as well.
            chart.convertUnitsSystem(system, &document);
            for (const PKDataSeriesConfig& series : chart.series) {
                if (!series.isEnabled)
                    continue;
                const SeriesUnits units = evaluateSeriesUnits(series.expression, &document);
                EXPECT_EQ(units.y, series.unitsY()) << series.title;
                // Some expressions name no units for x, or "NONE", and then those of the chart
                // hold. Range Report is let through by its title. In the other cases both must
                // agree.
                const bool takesTheCharts = units.x.empty() || units.x == "NONE" || title == "Range Report";
                EXPECT_TRUE(takesTheCharts || units.x == series.unitsX()) << series.title << ' ' << units.x;
                EXPECT_TRUE(chart.xAxes.contains(series.unitsX()) && chart.yAxes.contains(series.unitsY()))
                    << series.title;
                if (system == 0)
                    englishLabels.insert(app.unitsByName(series.unitsY()).label());
            }
        }
    });
    // Shows that the conversion took place at all: if it did nothing, the checks in the loop could
    // still agree with each other in kilometres.
    EXPECT_THAT(englishLabels, testing::IsSupersetOf({ "mi", "min/mi", "ft" }));
    EXPECT_FALSE(englishLabels.contains("km") || englishLabels.contains("min/km"));
}

// Opening a chart over a workout adapts it to the document, and this must leave it equal to the
// file it came from. Otherwise a mere look would count as an edit. Ride, run and swim are each
// tried in both systems.
TEST_F(DefaultCharts, AreNotChangedByALookInEitherSystemOfUnits)
{
    const MadeUpSeason season = makeUpSeason(*athlete, 3);
    for (const std::string& path : { season.ride, season.run, season.swim }) {
        const OpenedDocument<PKDocumentBase> workout(path);
        for (const int system : { 0, 1 }) {
            // Set before the chart is made from its bytes, so loading and adapting see the same
            // system.
            library.home->setDefaultUnitsSystem(system);
            for (const auto& [file, bytes] : defaultChartFiles()) {
                if (!file.starts_with("Workout"))
                    continue;
                const auto chart = chartFromBytes(bytes);
                chart->setName(app.fileName(file));
                // The copy is the one shown. The original stays as loaded, to compare with.
                const auto seen = chart->clone();
                seen->updateFromDocument(&*workout);
                EXPECT_TRUE(objectsEqual(*seen, *chart)) << file << ' ' << path << ' ' << system;
            }
        }
    }
}

// One workout with a stress of 100, done yesterday, gives numbers that can be worked out by hand
// for fitness, fatigue and their difference.
TEST_F(DefaultCharts, FitnessAndFormOfOneWorkout)
{
    addWorkout(
        [](PKWorkoutDocument& workout) { workout.setCompletedTotals({ .stress = 100, .duration = 3600 }); });
    const BuiltChart built(*defaultChart("Athlete/Fitness and Form"), *athlete);
    // Each row holds yesterday and today. Fitness is 100 / 42 = 2.381, then 2.381 * 41 / 42 =
    // 2.324. Fatigue is 100 / 7 = 14.286, then 14.286 * 6 / 7 = 12.245. Form is the first less the
    // second: 2.381 - 14.286 = -11.905.
    const double expected[][2] = { { 2.381, 2.324 }, { 14.286, 12.245 }, { -11.905, -9.921 } };
    for (size_t series = 0; series < std::size(expected); ++series) {
        const PKPlotSamples& samples = *built.plots().at(series)->samples();
        // There is one sample for each day, so the next row is today.
        const uint32_t yesterday = samples.nearestToX(PKDate::today().dayNumber() - 1);
        EXPECT_NEAR(samples.y.at(yesterday), expected[series][0], 0.0005);
        EXPECT_NEAR(samples.y.at(yesterday + 1), expected[series][1], 0.0005);
    }
}

// Up to today only what was done counts, as in the CTL at the top of the window.
TEST_F(DefaultCharts, FitnessGoesOnAsPlanned)
{
    const PKDate today = PKDate::today();
    // Day, planned stress and completed stress. The 40 planned for yesterday give way to the 100
    // done, the 80 planned for today do not count yet, and the 150 of tomorrow do. The first
    // workout adds no load but lies far enough back for a change over three weeks.
    const std::tuple<PKDate, double, double> workouts[] = {
        { today - 21, missingValue, missingValue },
        { today - 1, 40, 100 },
        { today, 80, missingValue },
        { today + 1, 150, missingValue },
    };
    for (const auto& [day, planned, done] : workouts)
        addWorkout([&](PKWorkoutDocument& workout) {
            workout.setStartDateTime({ day, PKTime(9, 0, 0) });
            workout.setPlannedTotals({ .stress = planned, .duration = 3600 });
            workout.setCompletedTotals({ .stress = done });
        });
    // Today is what yesterday's 100 leave: 2.324. Tomorrow adds the plan: 2.324 * 41 / 42 + 150 /
    // 42 = 5.840 for fitness and 12.245 * 6 / 7 + 150 / 7 = 31.924 for fatigue. The ramp is the
    // gain for each week: 2.324 / 3 = 0.775 and 5.840 / 3 = 1.947.
    const struct {
        const char* chart;
        size_t series;
        double onToday, onTomorrow;
    } cases[] = {
        { "Athlete/Fitness and Form", 0, 2.324, 5.840 }, { "Athlete/Fitness and Form", 1, 12.245, 31.924 },
        { "Athlete/Fitness and Form", 2, -9.921, -26.084 }, { "Athlete/Ramp Rate", 0, 2.324, 5.840 },
        { "Athlete/Ramp Rate", 1, 0.775, 1.947 }, // all of it gained in three weeks
    };
    for (const auto& [chart, series, onToday, onTomorrow] : cases) {
        const BuiltChart built(*defaultChart(chart), *athlete, { .ranges = { std::string(RangeId::all) } });
        const PKPlotSamples& samples = *built.plots().at(series)->samples();
        const uint32_t row = samples.nearestToX(today.dayNumber());
        // The last sample is tomorrow, the day of the last planned workout. This also makes sure
        // that row + 1 exists before it is read.
        ASSERT_EQ(samples.x.values.size(), row + 2) << chart;
        EXPECT_NEAR(samples.y.at(row), onToday, 0.0005) << chart << series;
        EXPECT_NEAR(samples.y.at(row + 1), onTomorrow, 0.0005) << chart << series;
    }
    // The number of the athlete must agree with the curve on today, so the plan for today is left
    // out there too.
    EXPECT_NEAR(athlete->metricValue(AthleteMetric::ctl), 2.324, 0.0005);
}

// Ranges are shifted onto the first one when they cover other days, so that years can be compared.
// A range inside the first keeps its place, or March would slide to January.
TEST_F(DefaultCharts, OnlyRangesOfOtherDaysAreLaidOverEachOther)
{
    for (const PKDate& day : { PKDate(2025, 3, 10), PKDate(2026, 1, 20), PKDate(2026, 3, 10) })
        addWorkout([&](PKWorkoutDocument& workout) {
            workout.setStartDateTime({ day, PKTime(10, 0, 0) });
            workout.setCompletedTotals({ .stress = 100, .duration = 3600 });
        });
    const auto addRange = [&](const char* name, const PKDate& first, const PKDate& last, unsigned hour = 0) {
        PKDateRange dates;
        dates.setRange({ first, PKTime(hour, 0, 0) }, { last, PKTime() });
        athlete->addAthleteRange(std::make_shared<PKAthleteRangeItem>("", name, dates, true));
    };
    addRange("year", PKDate(2026, 1, 1), PKDate(2026, 12, 31));
    addRange("march", PKDate(2026, 3, 1), PKDate(2026, 3, 31));
    // Shares the first four days of 2026 with "year" and is still laid over it, so a small overlap
    // does not keep two ranges apart.
    addRange("yearBefore", PKDate(2025, 1, 5), PKDate(2026, 1, 4)); // in weeks
    // Begins at 10:00, the hour of the ride, while the others begin at midnight. Its shift must be
    // whole days all the same.
    addRange("sinceTheRide", PKDate(2025, 3, 10), PKDate(2025, 12, 31), 10);
    addRange("yearOff", PKDate(2023, 1, 1), PKDate(2023, 12, 31)); // without a workout

    // The offset is the number of days between the first days of the ranges: from 5 January 2025
    // to 1 January 2026 are 365 - 4 = 361, from 10 March 2025 are 365 - 68 = 297, and from 1
    // January 2023 are 365 + 366 + 365 = 1096, as 2024 is a leap year.
    const struct {
        std::vector<std::string> ranges;
        std::map<std::string, double> offsets;
    } cases[] = {
        { { "year", "march" }, {} },
        { { "year", "yearBefore" }, { { "yearBefore", 361 } } },
        { { "year", "yearBefore", "march" }, { { "yearBefore", 361 } } },
        { { "year", "sinceTheRide" }, { { "sinceTheRide", 297 } } },
        { { "year", "yearOff" }, { { "yearOff", 1096 } } },
    };
    for (const auto& [ranges, offsets] : cases) {
        SCOPED_TRACE(testing::PrintToString(ranges));
        const BuiltChart built(*defaultChart("Athlete/Fitness and Form"), *athlete, { .ranges = ranges });
        // A plot whose range is not listed among the offsets must not be shifted at all.
        for (const PKPlotContent* plot : built.plots())
            EXPECT_EQ(
                plot->offset().x, offsets.contains(plot->rangeName()) ? offsets.at(plot->rangeName()) : 0)
                << plot->name();
        // The axis spans the first range from its first midnight to the one after its last day,
        // whatever is laid over it.
        EXPECT_EQ(built.facet().xAxis()->minimum(), PKDate(2026, 1, 1).dayNumber());
        EXPECT_NEAR(built.facet().xAxis()->maximum(), PKDate(2027, 1, 1).dayNumber(), 0.001);
    }

    // The first day of a range has its fitness, whenever the ride began.
    const BuiltChart sinceTheRide(
        *defaultChart("Athlete/Fitness and Form"), *athlete, { .ranges = { "sinceTheRide" } });
    EXPECT_EQ(sinceTheRide.facet().xAxis()->minimum(), PKDate(2025, 3, 10).dayNumber());

    // March lies over March, though only one of the years has a January.
    PKAthleteGraphConfig months;
    PKDataSeriesConfig& load = months.addSeries();
    // Sums the load by the number of the month, so x is 1 to 12 and no longer a day. A shift in
    // days must not be applied to it: "year" has January and March, "yearBefore" only March, and
    // both must end at 3.
    load.expression = "sum(tss,floor(monthval(date)))";
    load.setUnitsX("MONTH");
    const BuiltChart built(months, *athlete, { .ranges = { "year", "yearBefore" } });
    ASSERT_EQ(built.plots().size(), 2u);
    EXPECT_EQ(built.plots()[0]->maxX(), built.plots()[1]->maxX());
}

// After 1000 days 2.381 has shrunk by (41 / 42) to the power of 1000 to less than a billionth. An
// axis fitted to such values would blow them up into a steep curve, so it must span more than 1.
TEST_F(DefaultCharts, TheFitnessOfYearsAgoIsAFlatLine)
{
    addWorkout([](PKWorkoutDocument& workout) {
        workout.setStartDateTime({ PKDate::today() - 1000, PKTime(10, 0, 0) });
        workout.setCompletedTotals({ .stress = 100, .duration = 3600 });
    });
    const BuiltChart built(*defaultChart("Athlete/Fitness and Form"), *athlete);
    const auto& axis = *built.plots().at(0)->yAxis();
    EXPECT_GT(axis.maximum() - axis.minimum(), 1);
}

// The bar of a day stands around its midnight.
TEST_F(DefaultCharts, RampRateEndsWithTheBarOfToday)
{
    addWorkout(
        [](PKWorkoutDocument& workout) { workout.setCompletedTotals({ .stress = 100, .duration = 3600 }); });
    const BuiltChart built(*defaultChart("Athlete/Ramp Rate"), *athlete);
    const double today = PKDate::today().dayNumber();
    // Ninety bars, from today - 89 to today, each reaching half a day to both sides of its
    // midnight. Without these halves the first and the last bar would be cut in two.
    EXPECT_EQ(built.facet().xAxis()->minimum(), today - 89.5);
    EXPECT_EQ(built.facet().xAxis()->maximum(), today + 0.5);
}

// The season has a ride with power and a run without. A chart that finds nothing to draw shows the
// message as the title of its facet, so the filter for runs must lead to it and the one for road
// bikes must not.
TEST_F(DefaultCharts, ThePowerCurveKeepsToTheSportFilter)
{
    makeUpSeason(*athlete, 3);
    const auto chart = defaultChart("Athlete/Power Curve");
    EXPECT_NE(BuiltChart(*chart, *athlete, { .sports = { "Road Bike" } }).facet().title(), noDataMessage);
    EXPECT_EQ(BuiltChart(*chart, *athlete, { .sports = { "Run" } }).facet().title(), noDataMessage);
}

// After less than an hour the curve ends just above its level.
TEST_F(DefaultCharts, CurvesRunClearOfTheNamesOfTheirLevels)
{
    // The stretches add up to 600 + 20 + 600 + 300 + 1200 = 2720 seconds, and those of the run
    // below to 2100, so both curves end before the hour.
    PKWorkoutDocument& ride = addWorkout([](PKWorkoutDocument& workout) {
        makeUpRide(workout, { { 600, 0.6 }, { 20, 3 }, { 600, 0.6 }, { 300, 1.2 }, { 1200, 1.06 } }, 250, 1);
        workout.addEntireWorkoutRange();
    });
    PKWorkoutDocument& run = addWorkout([](PKWorkoutDocument& workout) {
        makeUpRun(workout, { { 300, 1.2 }, { 1800, 0.98 } }, 4.66, 1);
        workout.addEntireWorkoutRange();
    });
    const std::tuple<const char*, PKDocumentBase*, const char*> cases[] = {
        { "Athlete/Power Curve", athlete, "Model FTP - " },
        { "Workout/Best Power", &ride, "FTP - " },
        { "Workout/Best Pace", &run, "Threshold - " },
    };
    for (const auto& [chart, document, title] : cases) {
        // At this small size the names take up a large share of the picture, which makes a
        // collision more likely.
        const BuiltChart built(*defaultChart(chart), *document, { .size = { 480, 210 } });
        const auto names = childrenOfType<PKAnnotationContent>(built.facet());
        const auto name
            = std::ranges::find_if(names, [&](const auto* name) { return name->title().starts_with(title); });
        // Must stop the test when the name is missing, because the iterator is read below.
        ASSERT_NE(name, names.end()) << chart;
        const PKPlotContent& curve = *built.plots().at(0);
        unsigned struck = 0;
        for (uint32_t i = 0; i < curve.samples()->x.values.size(); ++i) {
            const PKPoint point = curve.pointForIndex(i);
            // Points are relative to the frame of the plot, while the name has its frame in the
            // facet. Adding the corner of the plot brings both into the same coordinates.
            struck += (*name)->frame().contains({ curve.frame().x + point.x, curve.frame().y + point.y });
        }
        EXPECT_EQ(struck, 0u) << chart;
    }
}

// Two hours at 12 km/h, three of walking at 3 km/h, and a drive home at 30 and 60 km/h. The satellites jumped
// once during the run.
TEST_F(DefaultCharts, NeitherAWalkNorADrivePassesForARun)
{
    struct Stretch {
        uint32_t seconds;
        double speed;
    };
    const auto add
        = [&](std::string_view sport, const std::vector<Stretch>& stretches) -> PKWorkoutDocument& {
        // One sample for each second, with the speeds of the stretches one after the other. The
        // heart rate is the same throughout, so speed alone tells the workouts apart.
        return addWorkout([&](PKWorkoutDocument& workout) {
            std::vector<double> speeds;
            for (const Stretch& stretch : stretches)
                speeds.insert(speeds.end(), stretch.seconds, stretch.speed);
            const auto count = uint32_t(speeds.size());
            auto frame = std::make_unique<PKDataFrame>();
            frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, count, 1));
            frame->addVector(Channel::speed, PKVector(std::move(speeds)));
            frame->addVector(Channel::heartrate, PKVector::makeFilled(count, 120));
            EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
            workout.setSportType(sport);
        });
    };
    PKWorkoutDocument& run = add(Sport::run, { { 10, 50 }, { 7200, 12 } });
    PKWorkoutDocument& walk = add(Sport::walk, { { 10'800, 3 } });
    const BuiltChart efficiency(*defaultChart("Athlete/Aerobic Efficiency"), *athlete);
    // Both workouts have the same heart rate, but one is four times as fast. If the walk were
    // taken for a run, it would pull the minimum and the maximum of this plot apart. The check
    // stands before the next workouts are added, as these are saved as runs.
    EXPECT_EQ(efficiency.plots().at(2)->samples()->y.minimum, efficiency.plots().at(2)->samples()->y.maximum);
    add(Sport::run, { { 10'800, 3 } }); // as the watch had it
    // The drive home, saved as a run: twenty minutes at 30 km/h and ten at 60. Counted, it would
    // bring the best pace down to 2 and 1 min/km.
    add(Sport::run, { { 1200, 30 }, { 600, 60 } });
    // The pace is 60 / 12 = 5 min/km for the run and 60 / 3 = 20 for the walk. The walk keeps its
    // own pace in its own chart; it is left out only where runs are compared.
    const std::tuple<const char*, PKDocumentBase*, double> cases[]
        = { { "Athlete/Run Pace Curve", athlete, 5 }, { "Workout/Best Pace", &run, 5 },
              { "Workout/Best Pace", &walk, 20 } };
    // The length of the unit in kilometres, first miles and then kilometres. A pace of 5 min/km is
    // 5 * 1.609344 = 8.05 min/mi. Kilometres must come last, since the check after the loop
    // expects them.
    for (const double kilometresPerUnit : { 1.609344, 1. }) {
        library.home->setDefaultUnitsSystem(kilometresPerUnit == 1);
        for (const auto& [name, document, pace] : cases) {
            const auto chart = defaultChart(name);
            chart->convertUnitsSystem(kilometresPerUnit == 1, document);
            const BuiltChart built(*chart, *document);
            for (const size_t curve : { 0, 1 }) {
                const PKPlotSamples::Column& y = built.plots().at(curve)->samples()->y;
                // Equal minimum and maximum mean a flat curve: neither the ten seconds at 50 km/h
                // nor the slow hours leave a trace.
                EXPECT_NEAR(y.minimum, pace * kilometresPerUnit, 0.01) << name;
                EXPECT_NEAR(y.maximum, pace * kilometresPerUnit, 0.01) << name;
            }
        }
    }

    add(Sport::run, { { 12, 33 } }); // a sprint that was recorded alone
    const BuiltChart curve(*defaultChart("Athlete/Run Pace Curve"), *athlete);
    // Twelve seconds at 33 km/h are a pace of 60 / 33 = 1.82 min/km. That is faster than the
    // drive's first stretch, yet it must count, so speed alone does not decide what is left out.
    EXPECT_NEAR(curve.plots().at(0)->samples()->y.minimum, 60. / 33, 0.01);
}

// Walks and strength training count towards the hours but not towards running. All four workouts
// are of yesterday, so they share one week and one month.
TEST_F(DefaultCharts, OnlyRunsCountAsRunning)
{
    const struct {
        std::string_view sport;
        double hours, distance;
    } workouts[] = { { Sport::run, 1, 11 }, { Sport::walk, 2, 8 }, { Sport::roadBike, 3, 90 },
        { Sport::strength, 0.5, missingValue } };
    for (const auto& [sport, hours, distance] : workouts)
        addWorkout([&](PKWorkoutDocument& workout) {
            workout.setSportType(sport);
            workout.setCompletedTotals({ .duration = 3600 * hours, .distance = distance });
        });
    const BuiltChart weeks(*defaultChart("Athlete/Weekly Hours"), *athlete);
    std::vector<double> tops; // of the bars that stand on each other
    for (const PKPlotContent* plot : weeks.plots())
        tops.push_back(plot->samples()->y.maximum);
    // Each top includes the bars below it: 3 hours of riding, then 3 + 1 = 4 with the run, nothing
    // for the next series, and 4 + 2 + 0.5 = 6.5 with the walk and the strength training on top.
    EXPECT_THAT(tops, ElementsAre(3, 4, missingValue, 6.5));
    // The distances of the ride and the run. With the walk counted as a run, the second would be
    // 19.0.
    EXPECT_THAT(BuiltChart(*defaultChart("Athlete/Monthly Totals"), *athlete).report.at(0).text,
        HasSubstr("\t90.0\t11.0\n"));
}

// Minutes at 300 W and at 150 W take turns for two hours, on a device that writes a sample every 3 s.
TEST_F(DefaultCharts, ActivityShowsHowHardAMinuteWas)
{
    PKWorkoutDocument& ride = addWorkout([](PKWorkoutDocument& workout) {
        std::vector<double> power;
        // Twenty samples of 3 s make a minute, so sample / 20 is the minute: even ones have 150 W,
        // odd ones 300 W. 2420 samples last 7260 s.
        for (int sample = 0; sample < 2420; ++sample)
            power.push_back(sample / 20 % 2 ? 300 : 150);
        auto frame = std::make_unique<PKDataFrame>();
        frame->addVector(Channel::elapsedtime, PKVector::makeRange(3, 7260, 3));
        frame->addVector(Channel::power, PKVector(std::move(power)));
        EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
        workout.setSportType(Sport::roadBike);
        workout.addEntireWorkoutRange();
    });
    const auto chart = defaultChart("Workout/Activity");
    chart->updateFromDocument(&ride);
    const BuiltChart built(*chart, ride);
    const auto plots = built.plots();
    const auto power = std::ranges::find(plots, "series@power", &PKPlotContent::seriesName);
    ASSERT_NE(power, plots.end());
    // Smoothing over about a minute must still reach 300 W. An average over two whole minutes
    // would show (150 + 300) / 2 = 225, and so would one that took samples for seconds and spread
    // too far.
    EXPECT_NEAR((*power)->samples()->y.maximum, 300, 5);
}

// The lanes must come in a fixed order for each sport, and a channel that the sport does not
// record must have none. A run shows pace, 60/speed, where the others show speed.
TEST_F(DefaultCharts, AllChannelsBeginWithWhatTellsMost)
{
    const MadeUpSeason season = makeUpSeason(*athlete, 3);
    const std::pair<std::string, const char*> cases[] = {
        { season.ride, "power heartrate speed cadence elevation temperature" },
        { season.run, "heartrate 60/speed cadence elevation temperature stancetime verticaloscillation" },
        { season.swim, "speed cadence strokecount" },
    };
    for (const auto& [path, lanes] : cases) {
        const OpenedDocument<PKDocumentBase> workout(path);
        const auto chart = defaultChart("Workout/All Channels");
        chart->updateFromDocument(&*workout);
        const BuiltChart built(*chart, *workout);
        std::string channels;
        for (const PKPlotContent* plot : built.plots()) {
            // The name of a series is a prefix with the expression behind it; cutting the prefix
            // off leaves what the expected lists contain.
            const std::string channel = plot->seriesName().substr(channelSeriesPrefix.size());
            channels.append(channels.empty() ? "" : " ").append(channel);
            // The axis of the heart rate must not start near zero, where the curve would be
            // squeezed into the upper part of its lane.
            EXPECT_TRUE(channel != Channel::heartrate || plot->yAxis()->minimum() > 60);
        }
        EXPECT_EQ(channels, lanes);
        // One facet for each plot, so no two channels share a lane.
        EXPECT_EQ(built.graph->facets().size(), built.plots().size());
    }
}

// Ten minutes of what the chart is about, and one of what is recorded beside it.
TEST_F(DefaultCharts, LeaveOutWhatWouldFlattenThem)
{
    using Values = std::pair<double, double>;
    // In each pair the first value fills ten minutes and the second one minute. Swimming 3 km/h
    // takes 60 / 3 = 20 minutes for a kilometre, or 2 for 100 m. A cadence of 85 counts one foot,
    // hence 170 steps. A contact of 0.25 s is 250 ms, and the 0.9 s belong to a minute without
    // steps.
    const struct {
        const char* chart;
        size_t series;
        std::string_view sport;
        std::map<std::string_view, Values> channels;
        double expected;
    } cases[] = {
        { "Workout/Best Pace", 0, Sport::run, { { Channel::speed, { 33, 60 } } }, 60. / 33 }, // a sprinter
        { "Athlete/Swim Pace Curve", 0, Sport::swim, { { Channel::speed, { 3, 27 } } }, 2 },
        { "Workout/Swim Lengths", 0, Sport::swim, { { Channel::speed, { 3, 27 } } }, 2 },
        // 200 W / (90 / min * 2 * pi * 172.5 mm)
        { "Workout/Force and Cadence", 1, Sport::roadBike,
            { { Channel::power, { 200, 200 } }, { Channel::cadence, { 90, 2 } } }, 123 },
        { "Workout/Running Form", 0, Sport::run, { { Channel::cadence, { 85, 20 } } }, 170 },
        { "Workout/Running Form", 1, Sport::run,
            { { Channel::cadence, { 85, 0 } }, { Channel::stancetime, { 0.25, 0.9 } } }, 250 },
    };
    for (const auto& [chart, series, sport, channels, expected] : cases) {
        PKWorkoutDocument& workout = addWorkout([&](PKWorkoutDocument& workout) {
            constexpr uint32_t count = 660;
            auto frame = std::make_unique<PKDataFrame>();
            frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, count, 1));
            for (const auto& [channel, values] : channels) {
                std::vector<double> samples(count, values.first);
                // Samples 300 to 359 lie in the middle, so leaving out the start or the end of a
                // workout would not remove them.
                std::fill(samples.begin() + 300, samples.begin() + 360, values.second);
                frame->addVector(channel, PKVector(std::move(samples)));
            }
            EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
            workout.setSportType(sport);
            workout.addEntireWorkoutRange();
        });
        PKDocumentBase* const documents[] = { &workout, athlete };
        // The comparison gives 0 or 1, which picks the workout or the athlete. Charts of the
        // athlete also see the workouts of the cases before, so the fast run must not get into the
        // swim curve.
        const BuiltChart built(
            *defaultChart(chart), *documents[std::string_view(chart).starts_with("Athlete")]);
        const PKPlotSamples::Column& y = built.plots().at(series)->samples()->y;
        // Had the other minute been drawn, one end would be off: 60 km/h, for one, is a pace of 1
        // instead of 1.82.
        EXPECT_NEAR(y.minimum, expected, 0.5) << chart;
        EXPECT_NEAR(y.maximum, expected, 0.5) << chart;
    }
}

// Three laps at 5:00 /km. The first goes on for 3 m after its kilometre, the second for 67 m. The heart beats
// faster with each kilometre.
TEST_F(DefaultCharts, SplitsOfLapsHaveNoRowForAFewMetres)
{
    // Start and end in seconds. At 12 km/h a second is 3.3 m, so the first kilometre ends at 300
    // and Lap 1 runs on for 1 s, or 3 m. Lap 2 goes 20 s past the second kilometre, which is 67 m.
    const std::tuple<const char*, unsigned, unsigned> laps[]
        = { { "Lap 1", 0, 301 }, { "Lap 2", 301, 620 }, { "Lap 3", 620, 900 } };
    PKWorkoutDocument& run = addWorkout([&](PKWorkoutDocument& workout) {
        auto frame = std::make_unique<PKDataFrame>();
        frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, 900, 1));
        frame->addVector(Channel::speed, PKVector::makeFilled(900, 12));
        frame->addVector(Channel::elapseddistance, PKVector::makeRange(1 / 300., 3, 1 / 300.));
        std::vector<double> heartRate(900, 130);
        // The second fill overwrites the end of the first, which leaves 300 samples each of 130,
        // 140 and 150.
        std::fill(heartRate.begin() + 300, heartRate.end(), 140);
        std::fill(heartRate.begin() + 600, heartRate.end(), 150);
        frame->addVector(Channel::heartrate, PKVector(std::move(heartRate)));
        EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
        workout.setSportType(Sport::run);
        for (const auto& [name, start, end] : laps)
            workout.addRange(std::make_shared<PKWorkoutRangeItem>(
                name, name, PKWorkoutRangeItem::Kind::User, start, end - start));
    });
    const BuiltChart splits(
        *defaultChart("Workout/Splits"), run, { .ranges = { "Lap 1", "Lap 2", "Lap 3" } });
    std::string rows = splits.report.at(0).text;
    // The style marks are taken out, so the text compared below holds words, numbers and tabs
    // alone.
    for (const std::string_view style : { ReportStyle::normal, ReportStyle::accent })
        app.replace(rows, style, "");
    // Kilometres are counted over the whole run, not from the start of a lap. The third is shared,
    // so it has a row in Lap 2 and one in Lap 3. The 3 m of the second kilometre that fall into
    // Lap 1 get no row.
    EXPECT_THAT(rows,
        EndsWith("\tLap 1\t1\t5:00\t130\n\tLap 2\t2\t5:00\t140\n\t\t3\t5:00\t150\n\tLap 3\t3\t5:00\t150\n"));
}

// At 12 km/h, with a pause of ten minutes. At first the watch tells no speed, and its distance stays 0.
TEST_F(DefaultCharts, SplitsCountTheFirstSecondsOfAnyWatch)
{
    // If the distance starts at second 6, the first kilometre takes 5 s longer, hence 5:05. If it
    // starts at second 30, it is still 5:05: of a long wait for the satellites only a little
    // counts. The third case shows that the distance decides and not the speed.
    const struct {
        unsigned firstSpeed, firstDistance; // seconds
        const char* firstKilometre;
    } cases[] = { { 1, 1, "5:00" }, { 6, 6, "5:05" }, { 20, 6, "5:05" }, { 30, 30, "5:05" } };
    for (const auto& [firstSpeed, firstDistance, firstKilometre] : cases) {
        PKWorkoutDocument& run = addWorkout([&](PKWorkoutDocument& workout) {
            constexpr unsigned pause = 100;
            std::vector<double> time, speed, distance;
            // The last case moves from row 30 on and loses one row to the pause, so its second
            // kilometre ends at row 630. With 640 rows both kilometres are complete in each case.
            for (unsigned row = 1; row <= 640; ++row) {
                // From the row of the pause on, the clock is ten minutes ahead. The distance
                // stands still in that row, so the pause must not show up in the first kilometre.
                time.push_back(row + (row >= pause ? 600 : 0));
                speed.push_back(row < firstSpeed || row == pause ? missingValue : 12);
                distance.push_back((distance.empty() ? 0 : distance.back())
                    + (row < firstDistance || row == pause ? 0 : 1 / 300.));
            }
            auto frame = std::make_unique<PKDataFrame>();
            frame->addVector(Channel::elapsedtime, PKVector(std::move(time)));
            frame->addVector(Channel::speed, PKVector(std::move(speed)));
            frame->addVector(Channel::elapseddistance, PKVector(std::move(distance)));
            EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
            workout.setSportType(Sport::run);
            workout.addEntireWorkoutRange();
        });
        std::string rows = BuiltChart(*defaultChart("Workout/Splits"), run).report.at(0).text;
        for (const std::string_view style : { ReportStyle::normal, ReportStyle::accent })
            app.replace(rows, style, "");
        // The second kilometre must be 5:00 in each case, so the seconds of the start are added to
        // the first alone.
        EXPECT_THAT(rows, HasSubstr(formatString("\t1\t%s\n\t\t2\t5:00\n", firstKilometre)))
            << firstSpeed << ' ' << firstDistance;
    }
}

TEST_F(DefaultCharts, IntervalTargetsNameNoneWithoutAPowerCurve)
{
    const auto chart = defaultChart("Athlete/Interval Targets");
    // Builds the chart again at each call, so the second call sees the season that was added after
    // the first.
    const auto textOf = [&] {
        std::string text;
        for (const PKReportGroup& group : BuiltChart(*chart, *athlete).report)
            text += group.text;
        return text;
    };
    // Without rides there is no curve to take the power from, and the row must be missing rather
    // than name a target of nothing.
    EXPECT_THAT(textOf(), testing::Not(HasSubstr("Max Aerobic")));
    makeUpSeason(*athlete, 3);
    EXPECT_THAT(textOf(), HasSubstr("Max Aerobic"));
}

// Laid over each other, the bars of one range would hide those of another.
TEST_F(DefaultCharts, GiveEachRangeItsOwnBarsAndMonths)
{
    // Reads as an implication: a chart with a series of bars must give each range a facet of its
    // own.
    forEachChart(3, [&](const std::string&, PKGraphConfig& chart, PKDocumentBase&) {
        for (const PKDataSeriesConfig& series : chart.series)
            EXPECT_TRUE(!series.chartType.ends_with("bar") || chart.rangeMode == RangeMode::Facet);
    });

    std::vector<std::string> ranges;
    // Both months have 31 days, so the same last day fits both ranges.
    for (const unsigned month : { 3, 8 }) {
        addWorkout([&](PKWorkoutDocument& workout) {
            workout.setStartDateTime({ PKDate(2025, month, 10), PKTime(10, 0, 0) });
            workout.setCompletedTotals({ .stress = 100, .duration = 3600 });
        });
        PKDateRange dates;
        dates.setDates(PKDate(2025, month, 1), PKDate(2025, month, 31));
        ranges.push_back(formatString("range%u", month));
        athlete->addAthleteRange(std::make_shared<PKAthleteRangeItem>("", ranges.back(), dates, true));
    }
    const BuiltChart totals(*defaultChart("Athlete/Monthly Totals"), *athlete, { .ranges = ranges });
    std::string text;
    for (const PKReportGroup& group : totals.report)
        text += group.text;
    // Both months must be named in the report. If the ranges were merged or laid over each other,
    // one of them could go missing.
    EXPECT_THAT(text, testing::AllOf(HasSubstr("March 2025"), HasSubstr("August 2025")));
}

// The ride has distance and cadence but neither power nor elevation. Charts that need one of these
// must say that there is no data, even Force and Cadence, for which half of the input is there.
TEST_F(DefaultCharts, DrawNothingOfSensorsThatARideLacks)
{
    PKWorkoutDocument& ride = addWorkout([](PKWorkoutDocument& workout) {
        auto frame = std::make_unique<PKDataFrame>();
        frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, 100, 1));
        // The end lies a little past 1, so the hundredth step is kept whichever way the sum of the
        // steps is rounded, and the column is as long as the others.
        frame->addVector(Channel::elapseddistance, PKVector::makeRange(0.01, 1.001, 0.01));
        frame->addVector(Channel::cadence, PKVector::makeFilled(100, 90));
        EXPECT_TRUE(workout.addDataFrame(std::move(frame)));
        workout.setSportType(Sport::roadBike);
        workout.addEntireWorkoutRange();
    });
    const std::pair<const char*, PKDocumentBase*> charts[] = { { "Workout/Best Power", &ride },
        { "Workout/Elevation Profile", &ride }, { "Workout/Force and Cadence", &ride },
        { "Athlete/Power Profile", athlete }, { "Athlete/Power Model History", athlete } };
    for (const auto& [title, document] : charts)
        EXPECT_EQ(BuiltChart(*defaultChart(title), *document).facet().title(), noDataMessage) << title;
}

// The ride with power lies 20 days back and thus outside the range; the week itself holds just a
// run. The three plots must have data all the same, so the power has to come from the days before
// the range.
TEST_F(DefaultCharts, AWeekOfRunsKeepsTheFTPBesideItsModel)
{
    addWorkout([](PKWorkoutDocument& workout) {
        workout.setStartDateTime({ PKDate::today() - 20, PKTime(9, 0, 0) });
        makeUpRide(workout, { { 600, 0.6 }, { 20, 3 }, { 600, 0.6 }, { 300, 1.2 }, { 1200, 1.06 } }, 250, 1);
    });
    addWorkout([](PKWorkoutDocument& workout) { makeUpRun(workout, { { 1800, 0.8 } }, 4.66, 1); });
    const BuiltChart history(
        *defaultChart("Athlete/Power Model History"), *athlete, { .ranges = { "last7days" } });
    ASSERT_EQ(history.plots().size(), 3u);
    for (const PKPlotContent* plot : history.plots())
        EXPECT_TRUE(plot->hasData()) << plot->name();
}

TEST_F(DefaultCharts, OverRealRecordings)
{
    const char* folder = std::getenv("ZEQ_RECORDINGS");
    if (!folder)
        GTEST_SKIP() << "ZEQ_RECORDINGS names no folder";
    const auto import = [&](const std::string& name) -> PKWorkoutDocument& {
        return addWorkout([&](PKWorkoutDocument& workout) {
            // The brackets matter: folder is a plain pointer, and adding a character to it
            // directly would move the pointer instead of joining text.
            PKFileReader reader(folder + ('/' + name));
            std::string error;
            EXPECT_TRUE(workout.loadDocument(reader, "fit", error)) << error;
        });
    };
    PKWorkoutDocument& indoors = import("sample-activity-indoor-trainer.fit");
    const BuiltChart levels(*defaultChart("Workout/Power Levels"), indoors, { .size = { 1000, 500 } });
    EXPECT_THAT(levels.plots().at(0)->samples()->y.values,
        testing::Pointwise(testing::DoubleNear(0.01), { 8., 8.03, 1.5, 11.43, 7.52, 0.55 }));
    EXPECT_THAT(tickLabels(*levels.plots().at(0)->yAxis()), testing::Contains("10"));
    // Every category must have its label at this width; one dropped for lack of room would be
    // missing from the ticks.
    EXPECT_THAT(
        tickLabels(*levels.facet().xAxis()), testing::IsSupersetOf(levels.facet().xAxis()->categories()));

    // Ranges are chosen by their internal names, so these are looked up by the names that are
    // displayed.
    std::vector<std::string> laps;
    for (const auto& range : indoors.ranges())
        if (range->displayName() == "Lap 1" || range->displayName() == "Lap 2")
            laps.push_back(range->name());
    const std::string report
        = BuiltChart(*defaultChart("Workout/Range Report"), indoors, { .ranges = laps }).report.at(0).text;
    // This recording was made indoors, so the report must have no column for distance.
    EXPECT_THAT(report,
        testing::AllOf(
            HasSubstr("0:06:17\t150"), HasSubstr("0:10:01\t258"), testing::Not(HasSubstr("Distance"))));
    EXPECT_EQ(BuiltChart(*defaultChart("Workout/Elevation Profile"), indoors).facet().title(), noDataMessage);

    PKWorkoutDocument& outdoors = import("garmin-edge-500-activity.fit");
    const auto lanes = defaultChart("Workout/All Channels");
    lanes->updateFromDocument(&outdoors);
    // This recording has no power, so adapting the chart to it must switch that series off and
    // leave five lanes.
    EXPECT_EQ(BuiltChart(*lanes, outdoors).graph->facets().size(), 5u);
    EXPECT_FALSE(lanes->findSeries("series@power")->isEnabled);
    for (const char* ofPower : { "Workout/Best Power", "Workout/Force and Cadence" })
        EXPECT_EQ(BuiltChart(*defaultChart(ofPower), outdoors).facet().title(), noDataMessage) << ofPower;
}

// ZEQ_SOAK asks for more of them; fuzz/run has a target that searches.
TEST_F(DefaultCharts, DamagedFilesAreRefusedOrDrawn)
{
    const OpenedDocument<PKDocumentBase> run(makeUpSeason(*athlete, 3).run);
    std::vector<std::string> files;
    for (const auto& [path, bytes] : defaultChartFiles()) {
        PKChartDocument document;
        document.setConfiguration(chartFromBytes(bytes));
        document.configuration()->setPreviewImage(nullptr); // it would take nearly all the blows
        PKMemoryWriter writer;
        ASSERT_TRUE(document.writeDocument(writer));
        files.push_back(writer.takeBytes());
    }
    const int rounds = soakRounds(80);
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    int loaded = 0;
    for (int round = 0; round < rounds; ++round) {
        // Takes the files in turn, so each of them is used once there are as many rounds as files.
        std::string bytes = files[round % files.size()];
        // One to eight bytes are hit. With so few, much of the file stays intact and the damage
        // gets past the first checks of the reader.
        for (unsigned blows = 1 + random() % 8; blows > 0; --blows)
            bytes[random() % bytes.size()] = char(random());
        loaded += showChartBytes(bytes, *athlete, *run);
    }
    // More than half of the files must still load; otherwise the test would mostly try the refusal
    // and hardly any drawing.
    EXPECT_GT(loaded, rounds / 2);
}

// The whole season takes a while, so this runs when asked for with ZEQ_GALLERY_OF_CHARTS.
TEST_F(DefaultCharts, GalleryOverTheSeason)
{
    if (!qEnvironmentVariableIsSet("ZEQ_GALLERY_OF_CHARTS"))
        GTEST_SKIP() << "not asked for";
    // A picture may be asked for twice, and the count of the calls tells which set of tiles it
    // belongs to. The two sets hold as long as no picture is asked for more often.
    std::vector<QImage> tiles[2];
    forEachChart(120, [&](const std::string& title, PKGraphConfig& chart, PKDocumentBase& document) {
        if (chart.type == GraphType::Report)
            return;
        // Starts again at 0 for each chart, so the first call for every chart adds to the first
        // set.
        int picture = 0;
        writeGalleryPicture("default-chart-" + title, [&] {
            // Each call draws a small tile for the sheet besides the large picture it returns, so
            // both are drawn under the same conditions.
            tiles[picture++].push_back(BuiltChart(chart, document, { .size = { 480, 210 } }).draw());
            return QPixmap::fromImage(BuiltChart(chart, document, { .size = { 1100, 600 } }).draw());
        });
    });
    int picture = 0;
    // Runs after all charts, when both sets are full, and again takes one set for each call.
    writeGalleryPicture("default-chart-tiles", [&] { return sheetOf(tiles[picture++], 3); });
}
