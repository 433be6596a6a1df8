/*
 * Finds what a name stands for in an athlete's expression. Variables come first, then the
 * athlete's own names, then the same names after a sport prefix, and last those of the base class.
 * Metrics and workout attributes become a row for each selected workout, dated settings a row for
 * each change. Samples yield only units and leave their name in _sampledName for the enclosing
 * call. Null without an error means that the next place is to be tried, so each step also asks
 * hasFailed.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "core/channelTables.h"
#include "core/text/isAmong.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "workout/workoutAttributes.h"

#include <algorithm>

namespace {
using Value = PKExpressionValue;

PKWorkoutAttribute attributeOf(const PKWorkoutCacheItem& workout, PKWorkoutAttributeReader read)
{
    return read({ workout.fields, workout.path, workout.createdBuild, workout.channels,
        std::span(&workout.notes, 1) });
}
} // namespace

Value PKAthleteExpressionParser::evaluateSymbol(std::string_view name)
{
    // Variables and athlete names are looked up in lower case, so their spelling does not matter.
    const std::string key = toLowerCase(name);
    const auto variable = _variables.find(key);
    if (_athlete && variable != _variables.end() && needsWholeHistory(variable->second))
        return overWholeHistory(variable->second);
    if (!_athlete || variable != _variables.end())
        return PKExpressionParser::evaluateSymbol(name);
    if (Value value = athleteSymbol(*_athlete, key, {}); value || hasFailed())
        return value;
    // The whole name has been tried before, so a prefix is only cut off when the name means
    // nothing as it stands. What remains in rest is looked up for that group of sports.
    std::string_view rest = key;
    if (const std::string_view group = cutSportPrefix(rest); !group.empty())
        if (Value value = athleteSymbol(*_athlete, rest, group); value || hasFailed())
            return value;
    return PKExpressionParser::evaluateSymbol(name);
}

// Only dated values depend on the range; a variable that holds a plain number keeps it. For units
// alone the stored value is good enough.
bool PKAthleteExpressionParser::needsWholeHistory(const Variable& variable) const
{
    return _wholeRangeDepth && !_unitsOnly && !variable.source.empty()
        && unitsText(variable.value, "unitsx") == UnitsKey::date;
}

// Evaluates a variable once more, over all workouts: "tl(@t, 42)" needs them, but "@t := tss" has only seen
// those of the range.
Value PKAthleteExpressionParser::overWholeHistory(const Variable& variable)
{
    // A parser of its own leaves the position and the variables of this one untouched.
    PKAthleteExpressionParser parser(thread());
    Value value = parser.evaluate(variable.source, _athlete, _rangeItem, _selection);
    if (!value)
        return fail(parser.errorText());
    // The other parser's list of step dates ends with it. Without this entry mergeDataFrames would
    // take the setting for values of single days.
    if (parser.isSteps(*value))
        _stepDates.push_back(*value->findVector("x"));
    return value;
}

Value PKAthleteExpressionParser::athleteSymbol(
    const PKAthleteDocument& athlete, std::string_view name, std::string_view sportGroup)
{
    // The key includes the sport group, so that a metric of one group is not mistaken for the same
    // metric of all workouts.
    if (isAmong(name, Metric::all) || workoutAttributeReader(name))
        return symbolOnce(
            std::string(sportGroup) + std::string(name), [&] { return workoutSeries(name, sportGroup); });
    if (isAmong(name, AthleteSetting::dated))
        return symbolOnce(name, [&] { return settingOverTime(athlete, name); });
    // A single value as of today, not a series.
    if (Value value = athleteAttribute(name, PKDate::today()))
        return value;
    if (!isSampled(athlete, name))
        return nullptr;
    // Tells evaluateFunctionCall that samples are involved. The empty x in hhmmss marks the value
    // as lying along a workout's time.
    _sampledName = toLowerCase(sportGroup) + std::string(name);
    Value value = displayValue(name, {});
    value->addEmptyVector("x");
    value->addVector("unitsx", unitsVector(UnitsKey::hhmmss));
    return value;
}

Value PKAthleteExpressionParser::workoutSeries(std::string_view name, std::string_view group)
{
    const auto readAttribute = workoutAttributeReader(name);
    std::vector<double> dates, numbers;
    std::vector<std::string> texts, links;
    // An evaluation that asks for units alone reads no workout.
    for (const auto& workout : _unitsOnly ? Workouts() : selectedWorkouts(_athlete->workouts(), _rangeItem)) {
        dates.push_back(workout->fields.start.fractionalDayNumber());
        if (wantsLinks())
            links.push_back(linkTo(*workout));
        // Workouts of other sports keep their row, with a missing value or an empty text. Series
        // of different groups thus have the same dates and merge row by row: a ride, a run and a
        // ride with 80, 50 and 60 give 80, missing, 60 for the rides.
        const bool isOther = !group.empty() && group != sportGroup(workout->fields.sport);
        if (!readAttribute) {
            numbers.push_back(isOther ? missingValue : workout->metricValue(name));
            continue;
        }
        // An attribute has to be of one kind, number or text, for all workouts: one of the two
        // columns is used, and its rows must match the dates.
        const auto attribute = attributeOf(*workout, readAttribute);
        if (const double* number = std::get_if<double>(&attribute))
            numbers.push_back(isOther ? missingValue : *number);
        else
            texts.push_back(
                isOther ? std::string() : joinStrings(", ", std::get<std::vector<std::string>>(attribute)));
    }
    Value value
        = displayValue(name, texts.empty() ? PKVector(std::move(numbers)) : PKVector(std::move(texts)));
    value->addVector("x", PKVector(std::move(dates)));
    value->addVector("unitsx", unitsVector(_athlete->unitsForVariable(Attribute::date).key()));
    if (!links.empty())
        value->addVector("link", PKVector(std::move(links)));
    return value;
}

// The days on which the setting changed, after the value that held when the range began.
Value PKAthleteExpressionParser::settingOverTime(const PKAthleteDocument& athlete, std::string_view name)
{
    std::vector<double> dates, values;
    if (!_unitsOnly) {
        // Without a range, the setting is followed from day 0 through the last day there is.
        const double start = _rangeItem ? _rangeItem->start() : 0;
        const double end = _rangeItem ? start + _rangeItem->length() : lastDayNumber + 1;
        const PKDataFrame steps = athlete.datedValues(name);
        const auto days = steps.findVector(Attribute::date)->values();
        const auto settings = steps.findVector(name)->values();
        // Relies on ascending days, as it stops at the first one after the end.
        for (size_t i = 0; i < days.size() && days[i] <= end; ++i) {
            // Each value up to the start replaces the one before, so a single row remains there.
            // With a start of 100 and the values 250, 260 and 270 from days 50, 80 and 120, the
            // rows are 260 at 100 and 270 at 120.
            if (days[i] <= start) {
                dates.assign(1, start);
                values.assign(1, settings[i]);
            } else {
                dates.push_back(days[i]);
                values.push_back(settings[i]);
            }
        }
    }
    const auto count = uint32_t(dates.size());
    PKVector x(count, count, ElementKind::Double);
    x.setValues(dates);
    // The entry shares its storage with the x that goes into the value below, and by that isSteps
    // recognises the series.
    _stepDates.push_back(x);
    Value value = displayValue(name, PKVector(std::move(values)));
    value->addVector("x", std::move(x));
    value->addVector("unitsx", unitsVector(UnitsKey::date));
    return value;
}

bool PKAthleteExpressionParser::isSampled(const PKAthleteDocument& athlete, std::string_view name) const
{
    if (isAmong(name, Channel::recorded) || isAmong(name, Channel::derived) || isAmong(name, Channel::hidden)
        || name == Channel::pace || name == Channel::swimpace || name == Channel::rowpace)
        return true;
    // Only the workouts know the names that devices gave to channels of their own.
    return name.starts_with(foreignChannelPrefix)
        && std::ranges::any_of(athlete.workouts(), [name](const auto& workout) {
               // The name arrives in lower case, the channels as the workouts have them.
               return std::ranges::any_of(workout->channels,
                   [name](const std::string& channel) { return equalsIgnoreCase(channel, name); });
           });
}
