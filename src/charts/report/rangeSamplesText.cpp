/*
 * Writes the samples of one channel, or of all listed ones, within the given ranges as
 * tab-separated lines. For each recording, sampleColumns picks the channels and copies their
 * samples, appendRows adds the lines of one range after another, and the headings are put in front
 * once it is known that there are rows. Samples in overlapping ranges are therefore repeated, once
 * for each range.
 */
#include "charts/report/rangeSamplesText.h"

#include "core/channelTables.h"
#include "core/text/plainNumbers.h"
#include "core/units/PKUnits.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/rows.h"

#include <algorithm>

namespace {
class SampleColumn {
public:
    SampleColumn(std::string_view channel, const PKVector& samples, const PKUnits& units)
        : _heading(channelDisplayName(channel))
        , _units(units)
    {
        if (samples.isText())
            _texts = samples.texts();
        else
            _values = samples.values();
    }

    const std::string& heading() const { return _heading; }

    std::string cell(uint32_t row) const
    {
        // Only one of the two vectors is filled, so a column of numbers falls through to the check
        // below.
        if (row < _texts.size())
            return _texts[row] == missingText ? std::string() : _texts[row];
        if (row >= _values.size() || isMissingValue(_values[row]))
            return {};
        const int precision = _units.hasKey(UnitsKey::balance) ? ownPrecision : automaticPrecision;
        return withPlainNumbers(_units.format(_values[row], precision));
    }

private:
    std::string _heading;
    const PKUnits& _units;
    std::vector<double> _values;
    std::vector<std::string> _texts;
};

std::vector<SampleColumn> sampleColumns(
    const PKWorkoutDocument& workout, const PKDataFrame& frame, std::string_view wanted)
{
    std::vector<SampleColumn> columns;
    for (const auto& [channel, samples] : frame.channels()) {
        // This filter counts for "all" only: a channel that begins with an underscore is left out
        // there, but is found when asked for by name.
        const bool isListed = channel.size() > 1 && !channel.starts_with('_');
        if (channel == Channel::elapsedtime || channel == wanted || (wanted == RangeId::all && isListed))
            columns.emplace_back(channel, samples, workout.unitsForVariable(channel));
    }
    return columns;
}

template <class CellOf>
void appendLine(std::string& text, const std::vector<SampleColumn>& columns, CellOf cellOf)
{
    for (const SampleColumn& column : columns) {
        text += cellOf(column);
        text += &column == &columns.back() ? '\n' : '\t';
    }
}

void appendRows(std::string& text, const std::vector<SampleColumn>& columns, const PKVector& time,
    const PKRangeItemBase& range, double end)
{
    // The time must not be empty, as count() - 1 would wrap around to a huge row. A range that
    // starts after the last row to be written adds nothing.
    if (isMissingValue(range.start()) || isMissingValue(range.length()))
        return;
    // A last lap often ends after the last sample.
    const uint32_t last = std::min(time.findFirstAtOrAbove(end), time.count() - 1);
    for (uint32_t row = firstRowAfter(time, range.start()); row <= last; ++row)
        appendLine(text, columns, [&](const SampleColumn& column) { return column.cell(row); });
}
} // namespace

std::string rangeSamplesText(const PKWorkoutDocument& workout,
    const std::vector<std::shared_ptr<PKRangeItemBase>>& ranges, std::string_view channel)
{
    std::string text;
    for (const auto& frame : workout.frames()) {
        const PKVector* const time = frame->findVector(Channel::elapsedtime);
        if (!time || time->isEmpty())
            continue;
        const std::vector<SampleColumn> columns = sampleColumns(workout, *frame, channel);
        // The elapsed time is taken along in any case, so a single column means that the recording
        // lacks the wanted channel.
        if (columns.size() < 2)
            continue;
        // Gathered apart from the text, so that a recording without rows in these ranges leaves no
        // lone header behind.
        std::string rows;
        for (const auto& range : ranges)
            appendRows(rows, columns, *time, *range, workout.endOfCut(*range));
        if (rows.empty() && !ranges.empty())
            continue;
        appendLine(text, columns, [](const SampleColumn& column) { return column.heading(); });
        text += rows;
    }
    return text;
}
