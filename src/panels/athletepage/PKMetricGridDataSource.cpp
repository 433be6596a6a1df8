/*
 * Serves a grid with one metric's dated values and writes edits back to the athlete's document.
 * The rows are a copy, so a change in the document shows only after reload(). rowValue() gives a
 * day or a value as the bare text that setCellValue() reads, while cellText() makes it readable.
 * setCellValue() hands an edit to moveValue() or changeValue(); if that succeeds, it reloads the
 * rows and starts the document's update.
 */
#include "panels/athletepage/PKMetricGridDataSource.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/units/parseEntry.h"

#include <algorithm>

PKMetricGridDataSource::PKMetricGridDataSource(PKAthleteDocument& athlete, const PKAthleteMetric& metric)
    : _athlete(athlete)
    , _metric(metric)
{
    PKMetricGridDataSource::reload();
}

void PKMetricGridDataSource::reload()
{
    const PKDataFrame steps = _athlete.datedValues(_metric.key);
    const PKVector& days = *steps.findVector(Attribute::date);
    const PKVector& values = *steps.findVector(_metric.key);
    _rows.clear();
    // Counts down, as the rows run the other way round than the frame: with three entries, i is 2,
    // 1, 0. With none, the loop is not entered.
    for (auto i = days.count(); i-- > 0;)
        _rows.push_back({ PKDate(roundToUnsigned(days.valueAt(i))), values.valueAt(i) });
}

std::string PKMetricGridDataSource::rowValue(int row, std::string_view column) const
{
    if (!hasRow(row))
        return {};
    if (column == Attribute::date || column == tagColumn)
        return std::to_string(_rows[row].day.dayNumber());
    return column == _metric.key ? _athlete.unitsForVariable(column).formatDisplay(_rows[row].value) : "";
}

std::string PKMetricGridDataSource::cellText(int row, std::string_view column) const
{
    if (!hasRow(row))
        return {};
    if (column == Attribute::date)
        return shownDay(row).friendlyDateString();
    return column == _metric.key ? _athlete.unitsForVariable(column).formatDisplayWithLabel(_rows[row].value)
                                 : "";
}

// Shows the base value from her first workout on: its own day means nothing to the user.
PKDate PKMetricGridDataSource::shownDay(int row) const
{
    const PKDate day = _rows[row].day;
    if (row + 1 < rowCount())
        return day;
    // Only the last row, the oldest value, gets here. Say its own day is far back and the first
    // workout is on day 45000: with the next value on day 45100 it shows 45000, with the next
    // value on day 44990 it shows 44989, so the dates still descend.
    const PKDate firstWorkout = _athlete.firstWorkoutDate();
    if (day == baseValueDay() && firstWorkout < day)
        return PKDate::today();
    // The next value may be older than her first workout.
    return std::max(day, row > 0 ? std::min(firstWorkout, _rows[row - 1].day - 1) : firstWorkout);
}

bool PKMetricGridDataSource::isCellEditable(int row, std::string_view column) const
{
    return column != Attribute::date || row + 1 < rowCount();
}

bool PKMetricGridDataSource::setCellValue(int row, std::string_view column, std::string_view text)
{
    if (!hasRow(row))
        return false;
    // A copy, as reload() below rebuilds the rows.
    const PKDate day = _rows[row].day;
    const bool isMove = column == Attribute::date;
    const PKDate target = isMove ? PKDate(roundToUnsigned(parseDouble(text))) : day;
    if (!(isMove ? moveValue(day, target) : changeValue(day, text)))
        return false;
    // Set on success only, so a refused edit leaves the day of the last good one.
    _editedDay = target;
    reload();
    _athlete.startUpdateDocument();
    return true;
}

bool PKMetricGridDataSource::moveValue(const PKDate& from, const PKDate& to)
{
    const double value = _athlete.datedValue(_metric.key, from, true);
    // A value moved before the base value would take its place as the row that cannot be moved or deleted.
    const bool isInRange
        = to > std::max(_athlete.firstWorkoutDate(), baseValueDay()) && to <= PKDate::today();
    if (!isInRange || isMissingValue(value) || !isMissingValue(_athlete.datedValue(_metric.key, to, true)))
        return false;
    _athlete.setDatedValue(value, _metric.key, to); // first: a save in between must not find it gone
    _athlete.removeDatedValue(_metric.key, from);
    return true;
}

bool PKMetricGridDataSource::changeValue(const PKDate& day, std::string_view text)
{
    const std::optional<double> value = parseEntry(_athlete.unitsForVariable(_metric.key), text);
    // Typing the same value again is no change: nothing is stored and no update starts.
    if (!value || !_metric.admits(*value) || nearlyEqual(*value, _athlete.datedValue(_metric.key, day)))
        return false;
    _athlete.setDatedValue(*value, _metric.key, day);
    return true;
}
