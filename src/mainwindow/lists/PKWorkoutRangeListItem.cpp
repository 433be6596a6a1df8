/*
 * Copies a range's figures when it is made and later turns them into a card, so the range itself
 * is not needed for drawing. The constructor settles which totals count, the recorded ones or
 * those typed by the owner, and the pace methods derive from these. fillCard() then stacks three
 * parts: the name with a headline, a line of figures, and a table of averages above maxima. The
 * sport's group chooses the contents of each part.
 */
#include "mainwindow/lists/PKWorkoutRangeListItem.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "mainwindow/lists/RowCard.h"

#include <algorithm>

namespace {
constexpr double longestRowInKilometres = 10.1; // shown in metres: a piece of 10,000 m, and a little more
constexpr double shortestNormalized = 29.995; // seconds, which the card shows as 30

// Guards the divisions by speed and distance, where zero is as useless as a missing value.
bool isPositive(double value)
{
    return !isMissingValue(value) && value > 0;
}

std::string labelled(double value, std::string_view variable)
{
    return libraryUnits(variable).formatDisplayWithLabel(value);
}

std::string labelledIn(double value, std::string_view unitsKey)
{
    return PKApp::current()->unitsByName(unitsKey).formatDisplayWithLabel(value);
}

bool hasAverageAndMaximum(const PKMinMaxAvg& channel)
{
    return !isMissingValue(channel.average) && !isMissingValue(channel.maximum);
}
} // namespace

// Members are initialised in the order of their declaration, so _duration is set before
// _distanceDuration copies it. A plan is known by being the whole workout without a start.
// _sportGroup is a view, so the text that sportGroup() returns must outlive the item.
PKWorkoutRangeListItem::PKWorkoutRangeListItem(const PKWorkoutRangeItem& range, std::string_view sport,
    const PKAthleteValues& athlete, const PKWorkoutTotals& typed)
    : PKExplorerListItem(range.name())
    , _displayName(range.displayName())
    , _sportGroup(sportGroup(sport))
    , _isPlan(range.name() == RangeId::all && isMissingValue(range.start()))
    , _isSpeedPeak(range.tags().contains(std::string(RangeTag::best).append(Channel::speed)))
    , _duration(range.metricValue(Metric::duration))
    , _distanceDuration(_duration)
    , _distance(range.metricValue(Metric::distance))
    , _power(range.channelSummary(Channel::power))
    , _heartRate(range.channelSummary(Channel::heartrate))
    , _cadence(range.channelSummary(Channel::cadence))
    , _speed(range.channelSummary(Channel::speed))
{
    // Only a plan passes on the typed stress; a recorded range passes a missing value instead.
    const auto underThresholds = [&](auto metric) {
        return metric(range, sport, athlete.thresholdPower, athlete.thresholdPace, athlete.thresholdSwimPace,
            _isPlan ? typed.stress : missingValue);
    };
    // Over less time they say nothing: 5 seconds at 326 W would have "NP 145 W".
    if (_isPlan || _duration >= shortestNormalized) {
        _normalizedPower = underThresholds(rangeNormalizedPower);
        _normalizedGradedPace = underThresholds(rangeNormalizedGradedPace);
    }
    // Typed totals describe the whole workout, so a lap or a peak keeps its own.
    if (range.name() != RangeId::all)
        return;
    // Runs after the test for the shortest normalized range, which therefore judges the recorded
    // time. Say 3600 s were recorded. If only 3000 s are typed, the pace uses 3000 s; if 4000 s
    // are typed, it stays with 3600 s. If a distance is typed too, the pace uses the 4000 s that
    // go with it.
    for (const auto& [shown, total] :
        { std::pair(&_duration, typed.duration), std::pair(&_distance, typed.distance) })
        if (!isMissingValue(total))
            *shown = total;
    // The time for the shown distance. A recorded distance lacks what a dead watch missed, and took neither
    // longer than recorded nor longer than she says.
    _distanceDuration = isMissingValue(typed.distance) ? std::min(_distanceDuration, _duration) : _duration;
}

int PKWorkoutRangeListItem::heightClass() const
{
    // For sports without a table of their own this is the same condition on which summaries()
    // returns rows, so cards with and without that table get different heights. Change the two
    // together.
    return hasAverageAndMaximum(_speed) || hasAverageAndMaximum(_heartRate);
}

void PKWorkoutRangeListItem::fillCard(RowCard& card) const
{
    using namespace Setting;
    card.addHeading({ { h2 }, { h3 } }, { _displayName, headline() });
    card.addSpace(2);

    const float character = RowCard::characterWidth(h4);
    // Six columns serve the longest line: time, distance, its unit, caption, normalized figure,
    // its unit. figures() may give fewer texts but must not give more.
    card.addTable({ { h4 }, { h4, 1.5f * character }, { h3, character / 8 }, { h4, 1.5f * character },
                      { h4, character / 2 }, { h3, character / 2 } },
        { figures() });
    card.addSpace(3);

    const RowCard::Column value { h3, 1.125f * RowCard::characterWidth(h3) };
    // A caption and up to four values, as many as rowing can have: pace, power, stroke rate and
    // pulse.
    const RowCard::Columns columns { { h3, 0, HorizontalAlignment::Right }, value, value, value, value };
    std::vector<Texts> texts = summaries();
    // Only rowing has a shorter form to fall back on. If that is still too wide, addTable()
    // tightens it and in the end cuts it.
    if (_sportGroup == SportGroup::row && !card.hasRoomFor(columns, texts))
        texts = rowingSummaries(StrokeRate::Bare);
    card.addTable(columns, texts);
}

// In minutes per kilometre. 1500 s over 5 km give 1500 / 5 / 60 = 5, and a speed of 12 km/h gives
// the same through 60 / 12.
double PKWorkoutRangeListItem::averagePace() const
{
    // A peak takes the speed by which it was found: over seconds a watch's distance lags behind.
    if (_isSpeedPeak && isPositive(_speed.average))
        return 60 / _speed.average;
    return isPositive(_distanceDuration) && isPositive(_distance) ? _distanceDuration / _distance / 60
                                                                  : missingValue;
}

// The highest speed gives the lowest pace, so the "Max" row holds the smaller number.
double PKWorkoutRangeListItem::bestPace() const
{
    return isPositive(_speed.maximum) ? 60 / _speed.maximum : missingValue;
}

std::string PKWorkoutRangeListItem::headline() const
{
    // The second text of the heading is then empty but still there, so addHeading() keeps its gap
    // beside the name.
    if (_isPlan)
        return {};
    if (_sportGroup == SportGroup::bike)
        return labelled(_power.average, Channel::power);
    if (_sportGroup == SportGroup::run)
        return labelled(averagePace(), Channel::pace);
    return _sportGroup == SportGroup::row ? labelled(averagePace(), Channel::rowpace) : std::string();
}

PKWorkoutRangeListItem::Texts PKWorkoutRangeListItem::distanceTexts() const
{
    const bool isSwim = _sportGroup == SportGroup::swim;
    // A swim without distance shows its time alone. Other sports go on and format even a missing
    // distance.
    if (isSwim && !isPositive(_distance))
        return {};
    // Rowing 2 km reads as 2000 and 10.05 km as 10050 in metres, while 12 km goes on to the
    // library's units. A swim is in metres at every length.
    if (isSwim
        || (_sportGroup == SportGroup::row && isPositive(_distance) && _distance < longestRowInKilometres)) {
        const PKUnits& metres = PKApp::current()->homeDocument()->unitsWithTag(UnitsKey::meters);
        return { metres.formatDisplay(_distance * 1000, 0), metres.label() };
    }
    const PKUnits& units = libraryUnits(Metric::distance);
    return { units.formatDisplay(_distance, -1), units.label() };
}

PKWorkoutRangeListItem::Texts PKWorkoutRangeListItem::figures() const
{
    Texts texts = distanceTexts();
    // The time goes in front of either no texts or a figure with its unit, so it always takes the
    // first column.
    texts.insert(texts.begin(), libraryUnits(Metric::duration).formatDisplay(_duration, -2));
    const auto append = [&](const char* caption, double value, std::string_view metric) {
        const PKUnits& units = libraryUnits(metric);
        texts.insert(texts.end(), { caption, units.formatDisplay(value), units.label() });
    };
    if (_sportGroup == SportGroup::bike)
        append("NP", _normalizedPower, Metric::np);
    else if (_sportGroup == SportGroup::run)
        append("NGP", _normalizedGradedPace, Metric::ngp);
    return texts;
}

std::vector<PKWorkoutRangeListItem::Texts> PKWorkoutRangeListItem::summaries() const
{
    using namespace Channel;
    const std::string averagePulse = labelled(_heartRate.average, heartrate);
    const std::string highestPulse = labelled(_heartRate.maximum, heartrate);
    if (_sportGroup == SportGroup::bike)
        return { { "Avg", labelled(_power.average, power), averagePulse,
                     labelled(_cadence.average, cadence) },
            { "Max", labelled(_power.maximum, power), highestPulse, labelled(_cadence.maximum, cadence) } };
    // Cadence is formatted in steps per minute here, not in the units that the library has for the
    // channel.
    if (_sportGroup == SportGroup::run)
        return { { "Avg", labelled(averagePace(), pace), averagePulse,
                     labelledIn(_cadence.average, UnitsKey::stepsPerMinute) },
            { "Max", labelled(bestPace(), pace), highestPulse,
                labelledIn(_cadence.maximum, UnitsKey::stepsPerMinute) } };
    if (_sportGroup == SportGroup::row)
        return rowingSummaries(StrokeRate::WithUnits);
    if (hasAverageAndMaximum(_speed))
        return { { "Avg", labelled(_speed.average, speed), averagePulse },
            { "Max", labelled(_speed.maximum, speed), highestPulse } };
    // The empty text holds the place of the speed, so that the pulse stays in the third column.
    if (hasAverageAndMaximum(_heartRate))
        return { { "Avg", "", averagePulse }, { "Max", "", highestPulse } };
    return {};
}

// Shows only what was recorded: boats and machines record very different things. Where room is short, the
// stroke rate stands without its units: a rower knows what 26 is.
std::vector<PKWorkoutRangeListItem::Texts> PKWorkoutRangeListItem::rowingSummaries(
    StrokeRate strokeRate) const
{
    std::vector<Texts> rows { Texts { "Avg" }, Texts { "Max" } };
    const auto append = [&](double average, double maximum, const PKUnits& units, bool isLabelled = true) {
        // The average decides for both rows. Leaving out the column in both keeps them equally
        // long, so each maximum stays below its own average.
        if (isMissingValue(average))
            return;
        for (const auto& [row, value] : { std::pair { 0, average }, { 1, maximum } })
            rows[row].push_back(
                isLabelled ? units.formatDisplayWithLabel(value) : units.formatDisplay(value));
    };
    append(averagePace(), bestPace(), libraryUnits(Channel::rowpace));
    append(_power.average, _power.maximum, libraryUnits(Channel::power));
    // Only the stroke rate can lose its units; the other columns keep theirs in both forms.
    append(_cadence.average, _cadence.maximum, PKApp::current()->unitsByName(UnitsKey::strokesPerMinute),
        strokeRate == StrokeRate::WithUnits);
    append(_heartRate.average, _heartRate.maximum, libraryUnits(Channel::heartrate));
    return rows;
}
