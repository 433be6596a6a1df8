/*
 * Builds chart and panel configurations, writes them as records of numbered fields, reads them
 * back, and lets workout layouts fill themselves from documents. The record tests take the encoded
 * bytes apart with fieldsOf() and fieldOf(), while the round trips decode them into a second
 * object and compare the two with objectsEqual(). The layout tests give workouts a few short
 * channels and compare the enabled series as lines of text. The units system on show belongs to
 * the library's home, so tests that expect kilometres or miles set it before they update or
 * convert a chart.
 */
#include "charts/contents/plots/seriesTypes.h"
#include "charts/definitions/PKRideGraphConfig.h"
#include "core/encoding/storedMembers.h"
#include "core/graphics/colorConstants.h"
#include "core/objects/PKClassRegistry.h"
#include "support/TestLibrary.h"
#include "widgets/contents/PKContent.h"
#include "widgets/contents/PKImage.h"
#include "workout/document/PKWorkoutDocument.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace std::string_literals;

namespace {

// Lists the numbers of the outermost fields in stored order, repeating a number when its field is
// repeated. A nested record counts as one field, and fieldOf() has to take it out before its own
// fields can be listed. Callers compare the list with ElementsAre, so a changed order of writing
// fails a test just as a lost field does.
std::vector<uint32_t> fieldsOf(std::string_view record)
{
    std::vector<uint32_t> fields;
    for (PKDecoder decoder(record); decoder.readNext();)
        fields.push_back(decoder.fieldNumber());
    return fields;
}

// Returns the bytes of the first field with this number, so that nested calls go down through
// records within records. A missing field and an empty one both give an empty string. In a nested
// call each temporary string lives until the whole expression ends, which keeps the views passed
// on valid.
std::string fieldOf(std::string_view record, uint32_t field)
{
    for (PKDecoder decoder(record); decoder.readNext();)
        if (decoder.fieldNumber() == field)
            return decoder.stringValue();
    return {};
}

// No field has the value that it starts with.
PKWorkoutGraphConfig unusualChart()
{
    PKWorkoutGraphConfig chart;
    chart.setAuthor("Ann");
    chart.setDescription("Read me");
    chart.setHelpUrl("help.html");
    chart.setTagSet({ "climb", "Bike" });
    chart.linkedCharts() = { "b", "a" };
    chart.seriesLayout = SeriesLayout::Facet;
    chart.rangeMode = RangeMode::Combine;
    chart.isStacked = true;
    chart.type = GraphType::Report;
    chart.smoothing = 2.5;
    chart.layoutDirection = "horizontal";
    chart.fontStep = "+2";
    chart.unitsSystem = "english";
    PKDataSeriesConfig& series = chart.addSeries();
    series.chartType = "area";
    series.lineStyle = "dot";
    series.lineWeight = "thick";
    series.symbol = "square";
    series.symbolSize = "large";
    series.colorsAxis = true;
    series.expression = "power";
    series.setUnitsX("HHMMSS");
    series.setUnitsY("WATTS");
    series.rounding = -2;
    series.extraText = "more";
    series.smoothing = 3;
    series.showsInLegend = false;
    series.annotation = "topleft";
    // The axes are asked for by the same keys that the series got from setUnitsX() and
    // setUnitsY().
    chart.xAxis("HHMMSS").maximum = 60;
    PKAxisConfig& axis = chart.yAxis("WATTS");
    axis.minimum = missingValue;
    axis.scaleType = ScaleType::Logarithmic;
    axis.showsGridLines = axis.isInverted = true;
    axis.showsLabel = false;
    return chart;
}

// Gives the workout one frame of three samples, at the times 1, 2 and 3, with a single value
// throughout each channel. The map hands the channels over sorted by byte value, whatever order
// the caller wrote them in. A failing ASSERT_TRUE leaves only this function, and the calling test
// goes on.
void giveChannels(PKWorkoutDocument& workout, std::string_view sport, std::map<std::string, double> channels)
{
    auto frame = std::make_unique<PKDataFrame>();
    frame->addVector("elapsedtime", PKVector::makeRange(1, 3, 1));
    for (const auto& [name, value] : channels)
        frame->addVector(name, PKVector::makeFilled(3, value));
    ASSERT_TRUE(workout.addDataFrame(std::move(frame)));
    workout.setSportType(sport);
    workout.addEntireWorkoutRange();
}

// Writes each enabled series as its expression, X units and Y units with spaces between, in the
// order of the chart, and passes over disabled ones. An empty key keeps its spaces: sftp without X
// units and with NONE for Y reads "sftp  NONE", with two spaces.
std::vector<std::string> enabledSeries(const PKGraphConfig& chart)
{
    std::vector<std::string> texts;
    for (const PKDataSeriesConfig& series : chart.series)
        if (series.isEnabled)
            texts.push_back(series.expression + ' ' + series.unitsX() + ' ' + series.unitsY());
    return texts;
}

} // namespace

// Looks at a clone and not at the object first made, so a row passes only if createPanelConfig()
// and clone() both keep the real type behind the base pointer.
TEST(PanelDefinitions, EveryKindIsMadeAndClonedUnderItsName)
{
    const char* const kinds[][3] = {
        { "PKPanelConfig", "New Chart", "basicmain" },
        { "PKSensorDataPanelConfig", "Sensor Data", "basicmain" },
        { "PKMapPanelConfig", "Map", "basicmain" },
        { "PKAthleteConsolePanelConfig", "Athlete Console", "basicmain" },
        { "PKWorkoutConsolePanelConfig", "Workout Console", "basicmain" },
        { "PKAthleteSettingsPanelConfig", "Athlete Details", "basicmain" },
        { "PKWorkoutSettingsPanelConfig", "Workout Details", "basicmain" },
        { "PKDocumentPanelConfig", "Web Page", "documentmain" },
        { "PKDashboardConfig", "Dashboard", "basicmain" },
        { "PKDashboard5Config", "Dashboard5", "basicmain" },
        { "PKCalendar5Config", "Calendar5", "basicmain" },
        { "PKAthleteGraphConfig", "New Chart", "chartmain" },
        { "PKWorkoutGraphConfig", "New Chart", "chartmain" },
        { "PKWorkoutStackedPanelConfig", "Stacked", "stackedmain" },
        { "PKWorkoutActivityPanelConfig", "Activity", "horzmain" },
        { "PKWorkoutHorizontalPanelConfig", "Horizontal", "horzmain" },
        { "PKWorkoutLanesPanelConfig", "Lanes", "lanesmain" },
    };
    for (const auto& [className, defaultName, typeKey] : kinds) {
        const auto made = createPanelConfig(className);
        ASSERT_TRUE(made) << className;
        const auto copy = made->clone();
        EXPECT_EQ(objectClassName(*copy), className);
        EXPECT_EQ(copy->defaultName(), defaultName);
        EXPECT_EQ(copy->typeKey(), typeKey);
        // True for just two rows, PKDashboardConfig and PKDashboard5Config.
        EXPECT_EQ(copy->isDashboard(), std::string_view(className).starts_with("PKDashboard"));
    }
    // PKGraphConfig is the common type through which enabledSeries() reads charts, but it cannot
    // be made by name.
    EXPECT_FALSE(createPanelConfig("PKGraphConfig"));
}

// Holds the records to fixed field numbers in a fixed order. A round trip alone would not notice a
// new number, because the writer and the reader would change together.
TEST(PanelDefinitions, RecordsHaveTheirPublishedFields)
{
    // The s suffix keeps all 15 bytes; taken as a C string, the literal would end at its first
    // zero, after two bytes.
    EXPECT_EQ(encodedPayload(PKPanelConfig()), "\xDB\x1A\0\xE3\x1A\0\xFB\x1A\0\xBC\x1A\0\xC4\x1A\0"s);
    EXPECT_THAT(fieldsOf(encodedPayload(PKDocumentPanelConfig())), ElementsAre(4804, 403));
    EXPECT_THAT(fieldsOf(encodedPayload(PKAthleteGraphConfig())),
        ElementsAre(412, 413, 422, 418, 419, 420, 421, 426, 4903, 424, 415, 416, 417, 402));

    const std::string chart = encodedPayload(unusualChart());
    // One series lies in 450 within 415, and 450 is also the number under which
    // SeriesOfOlderFilesAreUnderstood builds its records.
    EXPECT_THAT(fieldsOf(fieldOf(fieldOf(chart, 415), 450)),
        ElementsAre(109, 454, 459, 464, 463, 466, 465, 462, 461, 470, 471, 469, 467, 420, 472, 473, 458));
    // An axis is stored in two parts within 108: its units key in 101 and its settings in 102.
    const std::string axis = fieldOf(fieldOf(chart, 417), 108);
    EXPECT_EQ(fieldOf(axis, 101), "WATTS");
    EXPECT_THAT(fieldsOf(fieldOf(axis, 102)), ElementsAre(502, 503, 504, 505, 506, 507, 458));
}

TEST(PanelDefinitions, AChartComesBackButForAxisColours)
{
    PKWorkoutGraphConfig chart = unusualChart();
    const auto picture = createByName<PKImage>("PAImage");
    PKContent square;
    // The picture takes its size from this frame, hence the width of 30 that is expected after
    // decoding.
    square.setFrame({ 0, 0, 30, 20 });
    picture->renderContent(square);
    chart.setPreviewImage(picture.get());

    PKWorkoutGraphConfig read;
    // Decoding has to replace what is there: if this series stayed beside the decoded one, the
    // charts would not be equal.
    read.addSeries();
    ASSERT_TRUE(read.decode(encodedPayload(chart)));
    EXPECT_TRUE(objectsEqual(read, chart));
    // objectsEqual() disregards the preview and the counter, so the bytes are compared as well.
    EXPECT_EQ(encodedPayload(read), encodedPayload(chart));
    ASSERT_TRUE(previewImage(read));
    EXPECT_EQ(previewImage(read)->width(), 30);

    // Neither the preview nor the counter makes a chart another one.
    read.setPreviewImage(nullptr);
    EXPECT_TRUE(read.removeSeries(read.addSeries().name()));
    EXPECT_TRUE(objectsEqual(read, chart));
    // Removing a series does not turn the counter back, so the next name skips the number that the
    // removed series had.
    EXPECT_EQ(read.addSeries().name(), "series2");
    // unusualChart() gives the series no colour, so this hue is the one it was created with.
    EXPECT_NEAR(read.series[0].color.hue(), 0.618, 0.001);

    // An axis colour is not carried over by the record, yet objectsEqual() does compare it. The
    // equalities above therefore hold only while unusualChart() leaves the axis colours unset.
    chart.yAxis("WATTS").color = Colors::white;
    ASSERT_TRUE(read.decode(encodedPayload(chart)));
    EXPECT_FALSE(read.yAxis("WATTS").color.isSet());
    EXPECT_FALSE(objectsEqual(read, chart));
}

TEST(PanelDefinitions, AWebPageKeepsItsAddress)
{
    PKDocumentPanelConfig page, read;
    page.setUrl("file:///a.html");
    page.setAuthor("Ann");
    ASSERT_TRUE(read.decode(encodedPayload(page)));
    EXPECT_EQ(read.author(), "Ann");
    EXPECT_TRUE(objectsEqual(read, page));
    page.setUrl("file:///b.html");
    EXPECT_FALSE(objectsEqual(read, page));
    // reset() empties the author but leaves the address. That is still a.html, because b.html was
    // given to page alone.
    read.reset();
    EXPECT_EQ(read.author(), "");
    EXPECT_EQ(read.url(), "file:///a.html");
}

TEST(PanelDefinitions, LinkedChartsKeepTheirOrder)
{
    PKDashboardConfig dashboard;
    dashboard.insertLinkedChart("a", "");
    // An unknown neighbour does not prevent the insertion: "c" is in the list afterwards.
    dashboard.insertLinkedChart("c", "nowhere");
    dashboard.insertLinkedChart("b", "a");
    // "a" is already linked, and inserting it again must not list it twice.
    dashboard.insertLinkedChart("a", "c");
    dashboard.moveLinkedChartUp("a");
    dashboard.moveLinkedChartDown("c");
    dashboard.moveLinkedChartUp("nowhere");
    EXPECT_THAT(dashboard.linkedCharts(), ElementsAre("a", "b", "c"));
    // From a, b, c, moving "c" up gives a, c, b, moving "a" down gives c, a, b, and without "b"
    // there remain c, a.
    dashboard.moveLinkedChartUp("c");
    dashboard.moveLinkedChartDown("a");
    dashboard.removeLinkedChart("b");
    EXPECT_THAT(dashboard.linkedCharts(), ElementsAre("c", "a"));
    EXPECT_EQ(dashboard.indexOfLinkedChart("a"), 1);
    EXPECT_EQ(dashboard.indexOfLinkedChart("b"), -1);
}

// Older records tell the series type as a number in 459, and decoding turns it into a chart type,
// line style and symbol. The unknown code 9 ends like 0, as a solid line. The bar in the stored
// name "series|7" is dropped, and the "CM" of field 471 does not reach unitsX().
TEST(PanelDefinitions, SeriesOfOlderFilesAreUnderstood)
{
    const std::pair<uint32_t, const char*> cases[] = { { 0, "line solid none" }, { 1, "bar solid none" },
        { 2, "scatter none circle" }, { 3, "squareline solid none" }, { 9, "line solid none" } };
    for (const auto& [code, expected] : cases) {
        PKEncoder record(450);
        record.encodeString(109, "series|7");
        record.encodeVarint(459, code);
        record.encodeString(471, "CM");
        // Field 456 is not among those listed for a series in RecordsHaveTheirPublishedFields;
        // here its 100000 ends as a rounding of -1.
        record.encodeVarint(456, 100'000);
        PKDataSeriesConfig series;
        ASSERT_TRUE(series.decode(record.payload()));
        EXPECT_EQ(series.chartType + ' ' + series.lineStyle + ' ' + series.symbol, expected);
        EXPECT_TRUE(findSeriesType(series.chartType)) << "or it is not drawn";
        EXPECT_EQ(series.name(), "series7");
        EXPECT_EQ(series.rounding, -1);
        EXPECT_EQ(series.unitsX(), "");
    }
}

TEST(PanelDefinitions, UnitsKeysFollowOnlyWhatTheExpressionAnswers)
{
    TestLibrary library;
    library.home->setDefaultUnitsSystem(0);
    PKAthleteGraphConfig chart;
    for (const char* expression : { "distance", "metric(distance)", "distance +" }) {
        chart.addSeries().expression = expression;
        chart.series.back().setUnitsX("DATE");
        chart.series.back().setUnitsY("KM");
    }
    // System 0 is english. Plain distance answers in the system asked for, so KM becomes MI.
    // metric(distance) stays metric, and "distance +" is no complete expression, so both keep KM.
    chart.convertUnitsSystem(0, library.addAthlete("Smith", "Ann"));
    EXPECT_EQ(chart.unitsSystem, "english");
    EXPECT_THAT(enabledSeries(chart),
        ElementsAre("distance DATE MI", "metric(distance) DATE KM", "distance + DATE KM"));
}

TEST(WorkoutLayouts, HaveTheChannelsOfTheWorkoutAndRememberTheOthers)
{
    TestLibrary library;
    library.home->setDefaultUnitsSystem(1);
    PKWorkoutDocument run, ride;
    giveChannels(run, Sport::run, { { "speed", 12 }, { "heartrate", 150 }, { "power", missingValue } });
    giveChannels(
        ride, Sport::roadBike, { { "speed", 30 }, { "@Zest", 1 }, { "@core temp", 38 }, { "elevation", 9 } });

    PKWorkoutLanesPanelConfig lanes;
    lanes.addSeries().expression = "sftp";
    // The power of this run is missing in all three samples and gets no series. The sftp series
    // added by hand is kept in front, although no channel has that name.
    lanes.updateFromDocument(&run);
    EXPECT_THAT(
        enabledSeries(lanes), ElementsAre("sftp  NONE", "60/speed HHMMSS PACEKM", "heartrate HHMMSS BPM"));
    EXPECT_TRUE(lanes.yAxis("PACEKM").isInverted);
    EXPECT_EQ(lanes.yAxis("PACEKM").maximum, 60);
    EXPECT_EQ(lanes.name(), "Lanes.zeq4chart");
    EXPECT_EQ(lanes.seriesLayout, SeriesLayout::Facet);
    EXPECT_EQ(lanes.rangeMode, RangeMode::Highlight);

    // The series made for a channel is found under "series@" and the channel's name. This title
    // and the axis minimum below are edits that have to outlast a workout without heart rate.
    lanes.findSeries("series@heartrate")->title = "Pulse";
    lanes.yAxis("BPM").minimum = 80;
    lanes.updateFromDocument(&ride);
    // "@core temp" stands before "@Zest", although Z precedes c in byte order and so in the map of
    // giveChannels(): the layout sorts without regard to case.
    EXPECT_THAT(enabledSeries(lanes),
        ElementsAre("sftp  NONE", "@core temp HHMMSS NONE", "@Zest HHMMSS NONE", "elevation HHMMSS METERS",
            "speed HHMMSS KPH"));
    EXPECT_EQ(lanes.findSeries("series@elevation")->chartType, "area");
    // missingValue equals itself here, so it is an ordinary number and not a NaN.
    EXPECT_EQ(lanes.yAxis("METERS").minimum, missingValue);

    // Heart rate was not enabled for the ride, but its series and axis stayed in the configuration
    // and return with the edits made above.
    lanes.updateFromDocument(&run);
    EXPECT_EQ(enabledSeries(lanes).size(), 3u);
    EXPECT_EQ(lanes.findSeries("series@heartrate")->title, "Pulse");
    EXPECT_EQ(lanes.yAxis("BPM").minimum, 80);

    PKWorkoutStackedPanelConfig stacked;
    // Without a document the layout still has to take its own look, here the stacking.
    stacked.updateFromDocument(nullptr);
    EXPECT_TRUE(stacked.isStacked);
}

// A text channel cannot be drawn as a line, so stroketype is left out, and elapsedtime serves as
// the X axis of the others. Neither a sport nor a range is set here, and the layout does without
// them.
TEST(WorkoutLayouts, HaveNoSeriesForTexts)
{
    TestLibrary library;
    PKWorkoutDocument swim;
    auto frame = std::make_unique<PKDataFrame>();
    frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, 3, 1));
    frame->addVector(Channel::strokecount, PKVector::makeFilled(3, 12));
    frame->addVector(Channel::stroketype, PKVector::makeFilledText(3, "Freestyle"));
    ASSERT_TRUE(swim.addDataFrame(std::move(frame)));
    PKWorkoutLanesPanelConfig lanes;
    lanes.updateFromDocument(&swim);
    EXPECT_THAT(enabledSeries(lanes), ElementsAre("strokecount HHMMSS NONE"));
}

TEST(WorkoutLayouts, AnActivityHasFewChannels)
{
    TestLibrary library;
    library.home->setDefaultUnitsSystem(1);
    const std::pair<std::string_view, std::string_view> speeds[]
        = { { Sport::roadBike, "speed HHMMSS KPH" }, { Sport::run, "60/speed HHMMSS PACEKM" },
              { Sport::swim, "swimpace HHMMSS PACE100M" }, { Sport::row, "rowpace HHMMSS PACE500M" } };
    for (const auto& [sport, speed] : speeds) {
        PKWorkoutDocument workout;
        giveChannels(
            workout, sport, { { "speed", 4 }, { "heartrate", 150 }, { "powerleft", 90 }, { "@Zest", 1 } });
        PKWorkoutActivityPanelConfig activity;
        activity.updateFromDocument(&workout);
        // powerleft and "@Zest" are left out. The order is not compared, because the speed
        // expression changes with the sport and may stand before or after heartrate.
        EXPECT_THAT(enabledSeries(activity), testing::UnorderedElementsAre("heartrate HHMMSS BPM", speed));
    }

    // Many files tell the way and no speed.
    PKWorkoutDocument ride;
    // The frame has time and distance but no speed channel, so the expected speed series must come
    // from those two.
    auto frame = std::make_unique<PKDataFrame>();
    frame->addVector(Channel::elapsedtime, PKVector::makeRange(1, 3, 1));
    frame->addVector(Channel::elapseddistance, PKVector::makeRange(0.01, 0.03, 0.01));
    ASSERT_TRUE(ride.addDataFrame(std::move(frame)));
    PKWorkoutActivityPanelConfig activity;
    activity.updateFromDocument(&ride);
    EXPECT_THAT(enabledSeries(activity), ElementsAre("speed HHMMSS KPH"));
}

TEST(WorkoutLayouts, AnActivityCountsBothFeetOfARunner)
{
    TestLibrary library;
    PKWorkoutDocument ride, run;
    giveChannels(ride, Sport::roadBike, { { "cadence", 90 } });
    giveChannels(run, Sport::run, { { "cadence", 86 } });
    PKWorkoutActivityPanelConfig activity;
    activity.updateFromDocument(&ride);
    activity.yAxis("RPM").maximum = 450; // as in charts from before there were steps
    activity.updateFromDocument(&run);
    // The cadence is doubled and relabelled, so 86 would show as 172 steps/min. The maximum set on
    // the RPM axis has to move along to the axis with the new key.
    EXPECT_THAT(enabledSeries(activity), ElementsAre("cadence\"steps/min\"*2 HHMMSS steps/min"));
    EXPECT_EQ(activity.yAxis("steps/min").maximum, 450);
}

// A chart that names its own units system keeps it whatever the home shows, and updating it again
// for the same workout must leave it equal. All four pairs of shown and own system are tried, each
// with a new chart.
TEST(WorkoutLayouts, ALookChangesNothingWhateverTheUnitsOnShow)
{
    TestLibrary library;
    PKWorkoutDocument ride;
    giveChannels(ride, Sport::roadBike, { { "speed", 30 }, { "torque", 9 }, { "leftppstart", 350 } });
    const std::pair<std::string_view, std::string_view> systems[]
        = { { "english", "speed HHMMSS MPH" }, { "metric", "speed HHMMSS KPH" } };
    for (const int onShow : { 0, 1 })
        for (const auto& [own, speed] : systems) {
            PKWorkoutLanesPanelConfig lanes;
            lanes.unitsSystem = own;
            library.home->setDefaultUnitsSystem(onShow);
            lanes.updateFromDocument(&ride);
            EXPECT_THAT(
                enabledSeries(lanes), ElementsAre("leftppstart HHMMSS DEGREES", speed, "torque HHMMSS NM"));
            // The copy is taken before the shown system changes, so the comparison reveals
            // anything the second update alters.
            const PKWorkoutLanesPanelConfig seen = lanes;
            library.home->setDefaultUnitsSystem(1 - onShow);
            lanes.updateFromDocument(&ride);
            EXPECT_TRUE(objectsEqual(lanes, seen)) << own;

            lanes.convertUnitsSystem(1 - onShow, &ride);
            // With onShow 1 the chart is converted to system 0, so its speed axis is then MPH;
            // with 0 it is KPH. The new axis must hide its label as the old one did.
            EXPECT_EQ(lanes.yAxis(onShow ? "MPH" : "KPH").showsLabel, false) << "like every channel's axis";
        }
}
