#include "charts/definitions/PKRideGraphConfig.h"
#include "charts/definitions/seriesUnits.h"
#include "core/app/PKApp.h"
#include "defaultCharts/ChartRow.h"
#include "season/madeUpWorkouts.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// $W numbers the weeks, as sums by "week" lie on days and draw as hairlines. Paces come from speeds: the
// highest mean of a pace is the slowest.
constexpr std::pair<std::string_view, std::string_view> abbreviations[] = {
    { "$W", "floor(weekval(date))" },
    { "$M", "floor(monthval(date))" },
    // Numbers the kilometres or miles. Many watches tell no distance at first: that belongs to the first one.
    { "$K", "if(elapseddistance>0,ceil(elapseddistance),1)" },
    // $F is fitness and $A fatigue. Days to come count as planned, or both would fall over weeks that are
    // full of plans.
    { "$F", "tl($T,ctlconstant)" },
    { "$A", "tl($T,atlconstant)" },
    { "$T", "if(floor(date)>today,plannedtss,tss)" },
    { "$P", "meanmax(bikepower)" },
    { "$B", "meanmax(bikepower/weight)" },
    // $R leaves out seconds too fast for a runner, which then count as a stop. $D also leaves out whole
    // drives that a watch recorded as runs, as their slow minutes would pass for running. A drive is known by
    // its best 20 s: jumps of the satellites are shorter, and a sprint that was recorded alone has no 20 s.
    // $L is the limit, as who runs 100 m in 12 s reaches 33 km/h. Without metric(...) it would be miles an
    // hour for some.
    { "$D", "$R and count(metric(meanmax(runspeed,20))>$L)=0" },
    { "$R", "metric(runspeed)<$L" },
    { "$L", "36" },
    // Leaves out lengths that watches count, but nobody swam.
    { "$S", "(6/metric(meanmax(if(metric(swimspeed)<9,swimspeed))))\"/100m\"" },
    // While she runs, and does not wait at the lights
    { "$C", "cadence>0.8*avg(nozero(cadence))" },
};

struct LookRow {
    Look look;
    std::string_view chartType, lineStyle, lineWeight, symbol, symbolSize, annotation;
    float opacity = 1;
};
constexpr LookRow looks[] = {
    { Look::Line, "line", "solid", "medium", "none", "medium", "none" },
    { Look::Thin, "line", "solid", "thin", "none", "medium", "none" },
    { Look::Thick, "line", "solid", "thick", "none", "medium", "none" },
    { Look::Dash, "line", "dash", "medium", "none", "medium", "none" },
    { Look::ThinDash, "line", "dash", "thin", "none", "medium", "none" },
    { Look::Trend, "line", "dash", "medium", "none", "medium", "none" },
    { Look::Dots, "line", "none", "medium", "circle", "small", "none", 0.5f },
    { Look::Points, "line", "solid", "medium", "circle", "medium", "none" },
    { Look::Area, "area", "solid", "thin", "none", "medium", "none", 0.35f },
    { Look::Bars, "bar", "solid", "medium", "none", "medium", "none" },
    { Look::StackedBars, "stackedbar", "solid", "medium", "none", "medium", "none" },
    { Look::ThinSteps, "squareline", "solid", "thin", "none", "medium", "none" },
    { Look::LevelOfFallingCurve, "line", "dot", "thin", "none", "medium", "belowleft" },
    { Look::Note, "line", "none", "medium", "none", "medium", "topright" },
};

void dress(PKDataSeriesConfig& series, Look look, std::string_view ink)
{
    const LookRow& row = *std::ranges::find(looks, look, &LookRow::look);
    series.chartType = row.chartType;
    series.lineStyle = row.lineStyle;
    series.lineWeight = row.lineWeight;
    series.symbol = row.symbol;
    series.symbolSize = row.symbolSize;
    series.annotation = row.annotation;
    series.showsInLegend = row.annotation == "none" && look != Look::Trend;
    series.color = PKColor::fromHex(ink, row.opacity);
}

void addSeries(PKGraphConfig& chart, const SeriesRow& row, std::string_view xUnitsKey)
{
    const PKApp& app = *PKApp::current();
    const std::string key = row.unitsKey.empty() ? chart.series.back().unitsY() : std::string(row.unitsKey);
    PKDataSeriesConfig& series = chart.addSeries();
    series.title = row.title;
    series.expression = row.expression;
    for (const auto& [abbreviation, text] : abbreviations)
        app.replace(series.expression, abbreviation, text);
    series.setUnitsX(xUnitsKey);
    series.setUnitsY(key);
    const bool isWhole = key == UnitsKey::hhmmss || key == UnitsKey::meters;
    series.rounding = row.rounding.value_or(isWhole ? 0 : app.unitsByName(key).precision());
    dress(series, row.look, row.ink);
}

void addAxes(PKGraphConfig& chart)
{
    constexpr std::string_view fromZero[] = { UnitsKey::watts, UnitsKey::wattskg, UnitsKey::kj, UnitsKey::tss,
        UnitsKey::n, UnitsKey::hhmmss, hoursKey, minutesKey };
    std::map<std::string, int> seriesOnAxis;
    for (const PKDataSeriesConfig& series : chart.series) {
        chart.xAxis(series.unitsX());
        chart.yAxis(series.unitsY()).minimum
            = std::ranges::count(fromZero, series.unitsY()) ? 0 : missingValue;
        if (series.lineStyle != "none" || series.symbol != "none")
            ++seriesOnAxis[series.unitsY()];
    }
    chart.yAxis(chart.series.front().unitsY()).showsGridLines = true;
    // The axis with the grid lines stays grey, as they have its color.
    if (chart.type == GraphType::Chart && seriesOnAxis.size() > 1)
        for (PKDataSeriesConfig& series : chart.series)
            series.colorsAxis
                = seriesOnAxis[series.unitsY()] == 1 && !chart.yAxis(series.unitsY()).showsGridLines;
}

void fillFromTable(PKGraphConfig& chart, const ChartRow& row)
{
    chart.type = row.type;
    chart.rangeMode = row.rangeMode;
    chart.seriesLayout = row.seriesLayout;
    for (const SeriesRow& series : row.series)
        addSeries(chart, series, row.xUnitsKey);
    addAxes(chart);
    if (row.isMagnified)
        chart.yAxis(chart.series.front().unitsY()).minimum = missingValue;
}

// Finds the row whose channel begins the series' expression; runners' cadence goes on with units.
template <class Rows, class Name = std::identity>
auto findChannel(const Rows& rows, const PKDataSeriesConfig& series, Name name = {})
{
    const auto isPlotted = [&](std::string_view channel) { return series.expression.starts_with(channel); };
    return std::ranges::find_if(rows, isPlotted, name);
}

// How deep a series lies; the first one lies on top. Power and cadence drop to zero whenever the rider
// coasts: over some hours their lines would fill the plot and hide all beneath.
int depthOf(const PKDataSeriesConfig& series)
{
    constexpr std::string_view beneath[] = { Channel::power, Channel::cadence, Channel::elevation };
    const auto* const found = findChannel(beneath, series);
    return found == std::end(beneath) ? -1 : int(found - beneath);
}

// Keeps cadence, bounce and ground contact in the lower half: on axes that fit them, all steady channels
// would crowd at the top. Cadence also gets faint, for the others to show through.
void spreadChannels(PKRideGraphConfig& layout)
{
    constexpr std::pair<std::string_view, double> tops[]
        = { { UnitsKey::rpm, 250 }, { UnitsKey::cm, 40 }, { UnitsKey::milliseconds, 2000 } };
    for (const auto& [key, top] : tops)
        layout.yAxis(key).maximum = PKApp::current()->unitsByName(key).fromDisplay(top);
    constexpr float faint = 0.6f;
    for (PKDataSeriesConfig& series : layout.series)
        if (series.expression.starts_with(Channel::cadence))
            series.color = PKColor::fromHex(Ink::green, faint);
}

// Begins with what tells most about a workout. Channels that only few devices record come last.
void sortForReading(PKRideGraphConfig& layout)
{
    constexpr std::string_view order[] = { Channel::power, Channel::heartrate, Channel::speed, "60/speed",
        Channel::swimpace, Channel::rowpace, Channel::cadence, Channel::elevation };
    std::ranges::stable_sort(
        layout.series, {}, [&](const auto& series) { return findChannel(order, series) - order; });
}

// Keeps the heart rate at the top, speed or pace in the middle and cadence at the bottom. Power may use the
// whole height.
void partChannels(PKRideGraphConfig& layout)
{
    sortForReading(layout);
    layout.findSeries("series@power")->lineWeight = "medium";
    layout.findSeries("series@elevation")->rounding = 0;

    // If the axis of a pace gets shorter, hasRoomyEnd in fitAxes.cpp must know.
    constexpr std::tuple<std::string_view, double, double> limits[]
        = { { UnitsKey::rpm, 0, 450 }, { UnitsKey::stepsPerMinute, 0, 900 }, { UnitsKey::kph, 0, 80 },
              { UnitsKey::pacekm, 2, 12 }, { UnitsKey::pace100m, 0.75, 4 }, { UnitsKey::pace500m, 1, 4 } };
    for (const auto& [key, low, high] : limits) {
        const PKUnits& units = PKApp::current()->unitsByName(key);
        layout.yAxis(key).minimum = units.fromDisplay(low);
        layout.yAxis(key).maximum = units.fromDisplay(high);
    }
}

// Gives the layout all channels of a ride, a run, a swim and a row, or the first look at one would change it.
void fillLayout(PKRideGraphConfig& layout)
{
    const MadeUpLaps laps { { 60, 0.7 } };
    PKWorkoutDocument ride, run, swim, row;
    makeUpRide(ride, laps, 250, 0);
    makeUpRun(run, laps, 5, 0);
    makeUpSwim(swim, laps, 2, 0);
    makeUpRide(row, laps, 250, 0); // a boat records the same channels
    row.setSportType(Sport::row);
    for (PKWorkoutDocument* workout : { &ride, &run, &swim, &row })
        layout.updateFromDocument(workout);

    using ChannelInk = std::pair<std::string_view, std::string_view>;
    constexpr ChannelInk inks[] = { { Channel::power, Ink::amber }, { Channel::heartrate, Ink::red },
        { Channel::cadence, Ink::green }, { Channel::speed, Ink::blue }, { "60/speed", Ink::blue },
        { Channel::swimpace, Ink::blue }, { Channel::rowpace, Ink::blue },
        { Channel::temperature, Ink::violet }, { Channel::stancetime, Ink::pink },
        { Channel::verticaloscillation, Ink::teal }, { Channel::strokecount, Ink::amber } };
    for (PKDataSeriesConfig& series : layout.series) {
        const auto* own = findChannel(inks, series, &ChannelInk::first);
        dress(series, series.expression == Channel::elevation ? Look::Area : Look::Thin,
            own != std::end(inks) ? own->second : Ink::grey);
    }
    if (layout.seriesLayout == SeriesLayout::Overlap) {
        std::ranges::stable_sort(layout.series, {}, depthOf);
        spreadChannels(layout);
        constexpr double walkingPace = 15; // a stop at the lights would flatten the rest
        layout.yAxis(UnitsKey::pacekm).minimum = missingValue;
        layout.yAxis(UnitsKey::pacekm).maximum = walkingPace;
    } else {
        sortForReading(layout);
        layout.yAxis(UnitsKey::bpm).minimum = missingValue; // from 0, every effort would look the same
    }
    if (dynamic_cast<PKWorkoutActivityPanelConfig*>(&layout))
        partChannels(layout);
}

// Leaves out the titles of axes whose labels speak for themselves: "date" below "12/24/2026" is no news, and
// would take a line from the plots. A single letter, as of watts, is hard to read on its side, and the legend
// tells it, too.
template <class Axes> void hideNeedlessTitles(Axes& axes)
{
    constexpr std::string_view datesAndTimes[] = { UnitsKey::date, UnitsKey::week, UnitsKey::month,
        UnitsKey::hhmmss, UnitsKey::hmsshort, minutesKey };
    for (auto& [key, axis] : axes)
        if (std::ranges::count(datesAndTimes, key) || PKApp::current()->unitsByName(key).label().size() == 1)
            axis.showsLabel = false;
}

// Copies the axes for English units, unchanged, as their limits are stored values.
template <class Axes> void addEnglishAxes(Axes& axes)
{
    for (const auto& [key, axis] : Axes(axes))
        if (const std::string english = englishUnitsKey(key); english != key)
            axes[english] = axis;
}

} // namespace

std::unique_ptr<PKPanelConfig> makeDefinition(const ChartRow& row, std::string_view documentKind)
{
    const std::string_view chartClass
        = documentKind == DocumentKind::athlete ? "PKAthleteGraphConfig" : "PKWorkoutGraphConfig";
    auto definition = createPanelConfig(row.className.empty() ? chartClass : row.className);
    const auto fileName = [](std::string_view title) { return formatString("%s.%s", title, chartExtension); };
    definition->setName(fileName(row.title));
    definition->setAuthor("ZEQ4");
    definition->setDescription(row.description);
    definition->setTagSet(row.tags);
    for (const std::string_view tile : row.tiles)
        definition->linkedCharts().push_back(fileName(tile));

    if (auto* chart = dynamic_cast<PKGraphConfig*>(definition.get())) {
        if (auto* layout = dynamic_cast<PKRideGraphConfig*>(chart))
            fillLayout(*layout);
        else
            fillFromTable(*chart, row);
        hideNeedlessTitles(chart->xAxes);
        hideNeedlessTitles(chart->yAxes);
        chart->smoothing = row.smoothing;
        chart->unitsSystem = "metric";
        addEnglishAxes(chart->xAxes);
        addEnglishAxes(chart->yAxes);
    }
    return definition;
}
