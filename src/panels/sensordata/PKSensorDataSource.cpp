/*
 * Turns a workout's recordings into the rows and columns of a grid, and writes edited cells back.
 * A reload pairs each channel worth showing with the times of its own frame, then merges those
 * times into one sorted list, which becomes the rows. A cell is found by looking up its row's time
 * in the columns of that name, so recordings with different times can share a table that has gaps.
 * An edit is parsed, limited and stored in the document, and a reload then brings the new value
 * into the columns.
 */
#include "panels/sensordata/PKSensorDataSource.h"

#include "core/channelTables.h"
#include "core/units/parseEntry.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {
bool isDisplayable(std::string_view channel, const PKVector& values)
{
    // The elapsed time is left out here because columns() puts it first by itself.
    return !channel.empty() && channel != Channel::elapsedtime && channel != Channel::hrv
        && !channel.starts_with('_') && !values.isEmpty();
}

// Changes a copy of the channel, as charts and saves may be reading the old one.
void storeSample(PKDataFrameList& frames, std::string_view channel, double time, double value)
{
    PKDataFrame* const frame = frames.findFrameWithChannel(channel);
    const PKVector* const times = frame ? frame->findVector(Channel::elapsedtime) : nullptr;
    // Without a frame that has both the channel and its times, nothing is stored.
    if (!times)
        return;
    PKVector& values = *frame->findVector(channel);
    values = values.clone();
    values.setValueAt(times->findValueSorted(time), value);
}
} // namespace

PKSensorDataSource::PKSensorDataSource(OpenedDocument<PKWorkoutDocument> workout)
    : _workout(std::move(workout))
{
}

PKSensorDataSource::~PKSensorDataSource() = default;

void PKSensorDataSource::reload()
{
    if (!_workout)
        return;
    _columns.clear();
    std::vector<double> rowTimes;
    for (const auto& frame : _workout->frames()) {
        const PKVector* const times = frame->findVector(Channel::elapsedtime);
        const size_t columnsBefore = _columns.size();
        for (const auto& [channel, values] : frame->channels()) {
            // The column keeps the address of the units, which therefore have to outlive it.
            if (times && isDisplayable(channel, values))
                _columns.push_back({ channel, &_workout->unitsForVariable(channel), *times, values });
        }
        // A frame that gave no column adds no times either, or the table would get rows without a
        // single value.
        if (_columns.size() > columnsBefore)
            std::ranges::copy(times->values(), std::back_inserter(rowTimes));
    }
    if (!std::ranges::is_sorted(rowTimes))
        std::ranges::sort(rowTimes);
    // This drops equal neighbours only, hence the sorting before it. Times 0, 2, 4 from one frame
    // and 0, 1, 2 from another are sorted to 0, 0, 1, 2, 2, 4 and leave the rows 0, 1, 2, 4.
    rowTimes.erase(std::unique(rowTimes.begin(), rowTimes.end()), rowTimes.end());
    _rowTimes = PKVector(std::move(rowTimes));
}

std::vector<std::string> PKSensorDataSource::columns() const
{
    if (_rowTimes.isEmpty())
        return {};
    std::vector<std::string> channels { std::string(Channel::elapsedtime) };
    for (const Column& column : _columns)
        channels.push_back(column.channel);
    return channels;
}

auto PKSensorDataSource::findSample(int row, std::string_view channel) const
    -> std::pair<const Column*, uint32_t>
{
    const double time = timeOfRow(row);
    for (const Column& column : _columns) {
        if (column.channel != channel || isMissingValue(time))
            continue;
        // A recording that has the channel but no sample at this time is passed over, and the next
        // one with that channel is tried. The check against the count also covers a channel with
        // fewer values than times.
        if (const uint32_t index = column.times.findValueSorted(time); index < column.values.count())
            return { &column, index };
    }
    return { nullptr, noIndex };
}

std::string PKSensorDataSource::rowValue(int row, std::string_view channel) const
{
    // The time has no entry in _columns, so it is answered from the rows themselves.
    if (channel == Channel::elapsedtime && row < rowCount())
        return _workout->unitsForVariable(channel).formatDisplay(timeOfRow(row));
    const auto [column, index] = findSample(row, channel);
    if (!column || column->values.isMissing(index))
        return {};
    return column->values.isText() ? column->values.textAt(index)
                                   : column->units->formatDisplay(column->values.valueAt(index));
}

bool PKSensorDataSource::isCellEditable(int row, std::string_view channel) const
{
    const Column* const column = findSample(row, channel).first;
    // The time cannot be edited, as findSample finds no column for it. A missing value can,
    // provided that its recording has a sample at the row's time.
    return column && !column->values.isText() && channel != Channel::elapseddistance;
}

bool PKSensorDataSource::setCellValue(int row, std::string_view channel, std::string_view text)
{
    if (!isCellEditable(row, channel))
        return false;
    const auto [column, index] = findSample(row, channel);
    const std::optional<double> entered = parseEntry(*column->units, text);
    if (!entered)
        return false;
    const double value = clampChannelValue(channel, *entered);
    // The entry is limited before it is compared, so one beyond the limit changes nothing if the
    // limit is already stored. The document is then left untouched, yet the entry counts as
    // accepted.
    if (nearlyEqual(value, column->values.valueAt(index)))
        return true;
    _workout->editFrames(
        [&](PKDataFrameList& frames) { storeSample(frames, channel, timeOfRow(row), value); });
    // This clears _columns, into which column points, so column must not be used from here on.
    reload();
    _workout->startUpdateDocument();
    return true;
}
