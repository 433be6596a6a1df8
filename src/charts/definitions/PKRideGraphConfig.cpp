#include "charts/definitions/PKRideGraphConfig.h"

#include "charts/definitions/seriesUnits.h"
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/graphics/colorConstants.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/rows.h"

#include <algorithm>

namespace {

constexpr std::string_view runningPace = "60/speed";
constexpr std::string_view runningCadence = R"(cadence"steps/min"*2)"; // recorded as that of one foot
// In minutes a kilometre. Slower paces, as before a stop, would press all others against the top.
constexpr double slowestRowingPace = 8;

bool isElevation(std::string_view channel)
{
    return channel == "elevation" || channel == "_elevation" || channel == "elevation3";
}

// Whether a chart can draw anything of the channel. Some hold texts, as that of the strokes does, and head
// units write channels for missing sensors.
bool hasAnyNumber(const PKVector& channel)
{
    return !channel.isText() && !channel.firstValid().isMissing(0);
}

void setUpChannelAxis(PKYAxisConfig& axis, std::string_view expression)
{
    constexpr std::string_view paces[] = { "pace", "rowpace", "swimpace", runningPace };
    axis.isInverted = std::ranges::count(paces, expression);
    axis.minimum = isElevation(expression) || expression == "temperature" ? missingValue : 0;
    axis.maximum = expression == runningPace ? slowestRunningPace
        : expression == Channel::rowpace     ? slowestRowingPace
                                             : missingValue;
    axis.showsLabel = false;
}

std::string unitsOfChannel(std::string_view expression, bool isMetric)
{
    if (expression == runningCadence)
        return std::string(UnitsKey::stepsPerMinute);
    const std::string_view variable = expression == runningPace ? Channel::pace : expression;
    return PKApp::current()->allUnits().defaultUnitsByVariable(isMetric).unitsForVariable(variable).key();
}

} // namespace

void PKRideGraphConfig::updateFromDocument(PKDocumentBase* document)
{
    if (auto* workout = dynamic_cast<PKWorkoutDocument*>(document)) {
        xAxis("HHMMSS").minimum = 0;
        for (PKDataSeriesConfig& one : series)
            if (one.name().starts_with(channelSeriesPrefix))
                one.isEnabled = false;
        const std::string_view group = sportGroup(workout->sportType());
        // Many files tell the distance, but no speed.
        const PKDataFrameList recordings = withSpeed(*workout->frames(), group);
        for (const auto& frame : recordings.frames())
            for (const std::string& expression : expressionsFor(*frame, group))
                fillChannel(expression, *workout);
    }
    seriesLayout = forcedLayout();
    rangeMode = RangeMode::Highlight;
    if (name().empty())
        setName(formatString("%s.%s", defaultName(), chartExtension));
}

PKTagSet PKRideGraphConfig::expressionsFor(const PKDataFrame& frame, std::string_view sportGroup) const
{
    PKTagSet expressions;
    for (const auto& [name, channel] : frame.channels())
        if (hasAnyNumber(channel))
            expressions.insert(expressionFor(name, sportGroup));
    expressions.erase("");
    return expressions;
}

std::string PKRideGraphConfig::expressionFor(std::string_view channel, std::string_view sportGroup) const
{
    if (!isPlottedChannel(channel))
        return {};
    return std::string(channel == Channel::speed && sportGroup == SportGroup::run ? runningPace : channel);
}

std::string PKWorkoutActivityPanelConfig::expressionFor(
    std::string_view channel, std::string_view sportGroup) const
{
    constexpr std::string_view shown[]
        = { Channel::power, Channel::heartrate, Channel::cadence, Channel::speed, Channel::elevation };
    if (!std::ranges::count(shown, channel))
        return {};
    constexpr struct {
        std::string_view sportGroup, channel, expression;
    } inTermsOfTheSport[] = {
        { SportGroup::run, Channel::cadence, runningCadence },
        { SportGroup::swim, Channel::speed, Channel::swimpace },
        { SportGroup::row, Channel::speed, Channel::rowpace },
    };
    for (const auto& [sport, recorded, expression] : inTermsOfTheSport)
        if (sport == sportGroup && recorded == channel)
            return std::string(expression);
    return PKRideGraphConfig::expressionFor(channel, sportGroup);
}

void PKRideGraphConfig::fillChannel(const std::string& expression, PKDocumentBase& workout)
{
    const std::string seriesName = std::string(channelSeriesPrefix) + expression;
    const SeriesUnits units = evaluateSeriesUnits(expression, &workout);
    const auto addAxis = [&](const std::string& key) {
        const std::string_view known = key.empty() ? UnitsKey::none : key;
        if (yAxes.contains(known))
            return;
        // Steps keep the axis of an older chart, which showed them as revolutions.
        if (known == UnitsKey::stepsPerMinute && yAxes.contains(UnitsKey::rpm))
            yAxis(known) = yAxis(UnitsKey::rpm); // whose stored limits are the same
        else
            setUpChannelAxis(yAxis(known), expression);
    };
    PKDataSeriesConfig* channel = findSeries(seriesName);
    if (!channel) {
        channel = &addSeries();
        channel->setName(seriesName);
        channel->title = channelDisplayName(expression);
        channel->color = defaultChannelColor(expression);
        channel->chartType = isElevation(expression) ? "area" : "line";
        if (!units.y.empty())
            channel->rounding = PKApp::current()->unitsByName(units.y).precision();
        for (const bool isMetric : { false, true })
            addAxis(unitsOfChannel(expression, isMetric));
    }
    // Rounds angles of the pedal stroke to whole degrees: only positions need seven decimals.
    if (units.y == UnitsKey::degrees
        && channel->rounding == PKApp::current()->unitsByName(units.y).precision())
        channel->rounding = 0;
    channel->expression = expression;
    channel->colorsAxis = true;
    channel->setUnitsX(units.x);
    // A chart with its own system of units keeps it while it is shown in the other one: looking at a chart
    // must not change its file.
    channel->setUnitsY(
        unitsSystem.empty() ? units.y : unitsOfChannel(expression, unitsSystem == Setting::metric));
    channel->isEnabled = true;
    addAxis(units.y);
    if (!xAxes.contains(units.x))
        xAxis(units.x).showsLabel = false;
}

void PKWorkoutStackedPanelConfig::updateFromDocument(PKDocumentBase* document)
{
    PKRideGraphConfig::updateFromDocument(document);
    isStacked = true;
}
