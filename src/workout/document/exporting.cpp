/*
 * Writes a workout's samples as comma-separated or aligned text. SampleTable copies the times and
 * the channels worth showing out of the frames, then readRow merges them by taking the earliest
 * time not yet written. Both exports send the channel names through the same loop as the rows, so
 * a workout without samples still gives a heading. A failed write ends the export at once with
 * false.
 */
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/PKWriter.h"
#include "core/text/text.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

// The samples as text, all frames merged along the time.

namespace {

class SampleTable {
public:
    explicit SampleTable(const PKDataFrameList& frames)
    {
        for (const auto& frame : frames.frames())
            if (const PKVector* time = frame->findVector(Channel::elapsedtime))
                addFrame(*frame, time->values());
        std::ranges::sort(_columns, channelLess, &Column::name);
    }

    std::vector<std::string> names() const
    {
        std::vector<std::string> names { std::string(Channel::elapsedtime) };
        for (const Column& column : _columns)
            names.push_back(column.name);
        return names;
    }

    // The next row, with empty texts for what is missing; false after the last one.
    bool readRow(std::vector<std::string>& cells)
    {
        // Starts above every real time, so that std::min finds the earliest row still waiting; it
        // stays missing when all sources are used up. Times 0, 1, 2 beside 0, 2 give three rows,
        // and the second frame's cells are empty at 1.
        double time = missingValue;
        for (const Source& source : _sources)
            if (source.row < source.times.size())
                time = std::min(time, source.times[source.row]);
        if (isMissingValue(time))
            return false;
        cells.assign(1, numberText(time));
        for (const Column& column : _columns) {
            const Source& source = _sources[column.source];
            cells.push_back(isAt(source, time) ? column.textAt(source.row) : std::string());
        }
        // Only after all cells are read may the rows move on, because textAt uses the same
        // position.
        for (Source& source : _sources)
            if (isAt(source, time))
                ++source.row;
        return true;
    }

private:
    struct Source {
        std::vector<double> times;
        size_t row = 0;
    };
    struct Column {
        std::string name;
        size_t source;
        std::vector<double> values;
        std::vector<std::string> texts;

        std::string textAt(size_t row) const
        {
            if (!texts.empty())
                return texts[row] == missingText ? std::string() : texts[row];
            return numberText(values[row]);
        }
    };

    static std::string numberText(double value)
    {
        return isMissingValue(value) ? std::string() : trimTrailingZeros(formatStringLocale("%.7f", value));
    }
    static bool isAt(const Source& source, double time)
    {
        return source.row < source.times.size() && nearlyEqual(source.times[source.row], time);
    }
    void addFrame(const PKDataFrame& frame, std::vector<double> times)
    {
        for (const auto& [name, vector] : frame.channels()) {
            // The first frame with a channel wins; a later one of the same name is left out.
            const bool isKnown = std::ranges::find(_columns, name, &Column::name) != _columns.end();
            if (!name.starts_with('_') && name != Channel::elapsedtime && !isKnown)
                _columns.push_back({ name, _sources.size(), vector.values(),
                    vector.isText() ? vector.texts() : std::vector<std::string>() });
        }
        // Comes after the columns, which took _sources.size() as the index that this entry is
        // about to get.
        _sources.push_back({ std::move(times) });
    }

    std::vector<Source> _sources;
    std::vector<Column> _columns;
};

std::string quoted(std::string text)
{
    if (text.find_first_of(",\"\r\n") == text.npos)
        return text;
    // Doubles the inner quotes before the outer ones go on: a"b becomes "a""b".
    replaceAll(text, "\"", "\"\"");
    return '"' + text + '"';
}

} // namespace

bool PKWorkoutDocument::exportCSV(PKWriter& writer) const
{
    SampleTable table(*frames());
    auto cells = table.names();
    do {
        for (std::string& cell : cells)
            cell = quoted(std::move(cell));
        if (!writer.writeString(joinStrings(",", cells) + '\n'))
            return false;
    } while (table.readRow(cells));
    return true;
}

bool PKWorkoutDocument::exportText(PKWriter& writer) const
{
    constexpr size_t leastWidth = 12;
    SampleTable table(*frames());
    const auto names = table.names();
    auto cells = names;
    do {
        std::string text;
        for (size_t column = 0; column < cells.size(); ++column) {
            const size_t width = std::max(leastWidth, names[column].size());
            if (column)
                text += ' ';
            // The inner minimum keeps the unsigned difference from wrapping when a cell is wider
            // than its column; "250" in a column of 12 gets 9 blanks.
            text.append(width - std::min(width, cells[column].size()), ' ');
            text += cells[column];
        }
        text += '\n';
        if (!writer.writeString(text))
            return false;
    } while (table.readRow(cells));
    return true;
}
