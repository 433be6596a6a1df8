/*
 * Gives the names in a workout's expressions their values. A name is tried as it stands, then
 * without its sport prefix, and at last by the base parser. Each try asks for metrics, channels,
 * values of the athlete and attributes in this order, and the first answer that is not null
 * counts. Null passes the name on, while a known name without data still gets a value with its
 * units. While _unitsOnly is set, samples are not read and ranges are not measured.
 */
#include "core/channelTables.h"
#include "core/text/isAmong.h"
#include "core/text/text.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/derivedChannels.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/PKWorkoutExpressionParser.h"
#include "workout/workoutAttributes.h"

#include <algorithm>

namespace {
using Value = PKExpressionValue;

// A pace, and how many minutes it is at 1 km/h.
struct PaceVariable {
    std::string_view name;
    // Divided by the speed in km/h it gives the pace: 60 / 12 is 5 minutes for a kilometre, 6 / 3
    // is 2 minutes for 100 m.
    double atOneKph;
};
constexpr PaceVariable paceVariables[] = {
    { Channel::pace, 60 }, // a kilometre
    { Channel::swimpace, 6 }, // 100 m
    { Channel::rowpace, 60 }, // its units count 500 m
};

struct PlannedMetric {
    std::string_view name;
    // A pointer to the member, so that one lookup serves all planned metrics.
    double PKWorkoutTotals::*value;
};
constexpr PlannedMetric plannedMetrics[] = {
    { Metric::plannedtss, &PKWorkoutTotals::stress },
    { Metric::plannedduration, &PKWorkoutTotals::duration },
    { Metric::planneddistance, &PKWorkoutTotals::distance },
    { Metric::plannedwork, &PKWorkoutTotals::work },
};

// A number is a vector of one row. A missing number is a row as well, not an empty vector.
PKVector single(double value)
{
    return PKVector::makeFilled(1, value);
}

// "elapsedtime" and the channel; nothing when the workout has none.
std::optional<PKDataFrame> recording(const PKWorkoutDocument& workout, std::string_view name)
{
    const auto frame = workout.findDataFrame(name);
    const PKVector* time = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
    // Speed takes this way even when a frame holds it, and so does a channel whose frame has no
    // times.
    if (!time || name == Channel::speed)
        return deriveChannel(workout, name);
    PKDataFrame pair;
    pair.addVector(Channel::elapsedtime, *time);
    pair.addVector(name, *frame->findVector(name));
    return pair;
}

// A device's own channel, in whatever case it spells the name.
std::string foreignChannel(const PKWorkoutDocument& workout, std::string_view name)
{
    const auto names = workout.allChannelNames();
    const auto found = std::ranges::find_if(
        names, [&](const std::string& other) { return equalsIgnoreCase(other, name); });
    // Returns the device's own spelling, by which the frames are searched afterwards. Of names
    // that differ only in case the first one wins.
    return found == names.end() ? std::string() : *found;
}

// Standing still has no pace: speeds of 0 or less become missing values instead of a division by
// zero.
PKVector paceOf(const PKVector& speed, double atOneKph)
{
    auto values = speed.values();
    for (double& value : values)
        value = isMissingValue(value) || value <= 0 ? missingValue : atOneKph / value;
    return PKVector(std::move(values));
}
} // namespace

// Takes the whole text for a name where the workout has a channel that is called so: a column of a CSV file
// may be "@core temp".
Value PKWorkoutExpressionParser::evaluateStatements()
{
    const auto* workout = dynamic_cast<PKWorkoutDocument*>(_document);
    const std::string text = characterText(0, uint32_t(_characters.size()));
    // The text has to match a channel's name as a whole. "@core temp * 2" is parsed as usual
    // unless a channel is called just that.
    if (!workout || !text.starts_with(foreignChannelPrefix) || foreignChannel(*workout, text).empty())
        return PKExpressionParser::evaluateStatements();
    advance(); // so that editors colour the first word
    _currentToken.reset();
    _position = uint32_t(_characters.size());
    return evaluateSymbol(text);
}

Value PKWorkoutExpressionParser::evaluateSymbol(std::string_view name)
{
    const auto* workout = dynamic_cast<PKWorkoutDocument*>(_document);
    // The tables are searched in lower case, while the base parser gets the name as it was
    // written.
    const std::string key = toLowerCase(name);
    // What the user has assigned wins over a channel that a device named the same.
    if (!workout || _variables.contains(key))
        return PKExpressionParser::evaluateSymbol(name);

    const auto own = [&](std::string_view wanted) { return workoutSymbol(*workout, wanted); };
    // A failure ends the search too, so that no other meaning of the name is tried after it.
    if (Value value = own(key); value || hasFailed())
        return value;

    // "bikepower" is the power of a ride and nothing in a run.
    std::string_view rest = key;
    const std::string_view group = cutSportPrefix(rest);
    if (!group.empty()) {
        const bool isOther = group != sportGroup(workout->sportType());
        // An outer evaluation may have set the flag already, so it is only added to here and put
        // back to its former state below.
        const bool unitsOnly = std::exchange(_unitsOnly, _unitsOnly || isOther);
        Value value = own(rest);
        _unitsOnly = unitsOnly;
        // Planned metrics, settings and attributes have values even with units only. Emptying y
        // makes them count as nothing in another sport, while the name stays known and keeps its
        // units.
        if (value && isOther && value->deleteVector("y"))
            value->addEmptyVector("y");
        if (value || hasFailed())
            return value;
    }
    return PKExpressionParser::evaluateSymbol(name);
}

Value PKWorkoutExpressionParser::workoutSymbol(const PKWorkoutDocument& workout, std::string_view name)
{
    // Metrics come first, so a name that is also a channel means the metric.
    if (isAmong(name, Metric::all))
        return symbolOnce(name, [&] { return rangeMetric(workout, name); });
    if (Value value = channel(workout, name))
        return value;
    if (Value value = athleteValue(workout, name))
        return value;
    return attribute(workout, name);
}

std::shared_ptr<const PKRangeItemBase> PKWorkoutExpressionParser::currentRange(
    const PKWorkoutDocument& workout) const
{
    // The range belongs to the caller of the evaluation, so the pointer owns nothing.
    if (_rangeItem)
        return { std::shared_ptr<void>(), _rangeItem };
    return workout.entireRange();
}

std::shared_ptr<const PKRangeItemBase> PKWorkoutExpressionParser::measuredRange(
    const PKWorkoutDocument& workout) const
{
    const auto range = currentRange(workout);
    if (!range)
        return nullptr;
    // Charts move copies of ranges without measuring them, so a copy of the range is measured here. The range
    // itself is left to its owner.
    std::shared_ptr<PKRangeItemBase> measured = range->clone();
    // Only a range of this type is measured against the workout; a copy of another type keeps what
    // clone() gave it.
    if (auto* stretch = dynamic_cast<PKWorkoutRangeItem*>(measured.get()))
        stretch->updateMetrics(workout);
    return measured;
}

Value PKWorkoutExpressionParser::rangeMetric(const PKWorkoutDocument& workout, std::string_view name)
{
    const auto* planned = std::ranges::find(plannedMetrics, name, &PlannedMetric::name);
    // The plan is for the whole workout, so the current range plays no part.
    if (planned != std::end(plannedMetrics))
        return displayValue(name, single(workout.plannedTotals().*planned->value));
    if (_unitsOnly)
        return displayValue(name, {});
    const auto range = measuredRange(workout);
    return displayValue(name, single(range ? range->metricValue(name) : missingValue));
}

Value PKWorkoutExpressionParser::channel(const PKWorkoutDocument& workout, std::string_view name)
{
    const auto* pace = std::ranges::find(paceVariables, name, &PaceVariable::name);
    const bool isPace = pace != std::end(paceVariables);
    const bool isStandard = isPace || isAmong(name, Channel::recorded) || isAmong(name, Channel::derived)
        || isAmong(name, Channel::hidden);
    // A pace is read from the speed, but name stays the pace's own, since it decides the units.
    std::string recorded(isPace ? Channel::speed : name);
    if (!isStandard && name.starts_with(foreignChannelPrefix))
        recorded = foreignChannel(workout, name);
    else if (!isStandard)
        return nullptr;
    if (recorded.empty())
        return nullptr;

    return symbolOnce(name, [&] {
        const auto readWhole = [&] {
            std::optional<PKDataFrame> whole = recording(workout, recorded);
            if (!whole)
                return PKDataFrame();
            PKVector& y = *whole->findVector(recorded);
            // Pace and units are converted on the whole channel, before it is cut. Values
            // interpolated at the ends of a range thus lie between paces, not between speeds.
            y = *displayValue(name, isPace ? paceOf(y, pace->atOneKph) : y)->findVector("y");
            return std::move(*whole);
        };
        std::optional<PKDataFrame> samples;
        // Without a range, or with units only, samples stays unset, and the value gets its units
        // and an empty x.
        if (const auto range = _unitsOnly ? nullptr : currentRange(workout))
            samples = wholeChannel(name, readWhole)
                          .sliceByKeyInterpolated(range->start(), range->length(), Channel::elapsedtime);
        Value value = displayValue(name, {});
        if (samples)
            replaceVector(*value, "y", *samples->findVector(recorded));
        value->addVector("x", samples ? *samples->findVector(Channel::elapsedtime) : PKVector());
        value->addVector("unitsx", unitsVector(UnitsKey::hhmmss));
        return value;
    });
}

Value PKWorkoutExpressionParser::athleteValue(const PKWorkoutDocument& workout, std::string_view name)
{
    // Settings and daily values are those of the day the workout started, not of today.
    const PKDate day = workout.startDateTime().date;
    if (isAmong(name, AthleteSetting::dated))
        return displayValue(name, single(*workout.currentAthleteValues().forSetting(name)));
    if (Value value = athleteAttribute(name, day))
        return value;

    // Their units are those of the functions that compute them.
    static constexpr std::pair<std::string_view, std::string_view> dailySeries[] = {
        { AthleteSeries::ctl, AthleteSeries::tl },
        { AthleteSeries::atl, AthleteSeries::tl },
        { AthleteSeries::tsb, AthleteSeries::tl },
        { AthleteSeries::ramprate, AthleteSeries::ramp },
        { AthleteSeries::stamina, AthleteSeries::stamina },
    };
    for (const auto& [series, variable] : dailySeries)
        if (name == series) {
            // Without an athlete's document the value is missing but keeps its units. The series
            // is read by its own name and shown in the units of its variable: ctl in those of tl.
            const PKAthleteDocumentBase* athlete = athleteDocument();
            return displayValue(variable, single(athlete ? athlete->dailyValue(name, day) : missingValue));
        }
    return nullptr;
}

Value PKWorkoutExpressionParser::attribute(const PKWorkoutDocument& workout, std::string_view name)
{
    const auto read = workoutAttributeReader(name);
    if (!read)
        return nullptr;
    // The facts hold only references and views, so these locals have to live until read() has
    // returned.
    const PKWorkoutFields fields = workout.fields();
    const auto channels = workout.channelNames();
    std::vector<std::string> notes;
    for (const PKWorkoutNote& note : workout.notes())
        notes.push_back(note.text());
    const std::string path = workout.relativePath();
    const std::string build = workout.createdBuild();
    PKWorkoutAttribute value = read({ fields, path, build, channels, notes });
    if (const double* number = std::get_if<double>(&value))
        return displayValue(name, single(*number));
    return displayValue(name, PKVector(std::move(std::get<std::vector<std::string>>(value))));
}
