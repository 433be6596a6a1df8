/*
 * Reads a table of samples from delimited text into the workout. The first line picks the
 * delimiter and becomes the list of columns, which keeps the order of the file, so that a cell
 * finds its column by position. Each further line that has cells adds one value to every column
 * with a channel, so these stay equally long. At the end they move into a frame, which
 * addRecording puts into the document. A table without a time column is refused.
 */
#include "core/app/PKApp.h"
#include "core/channelTables.h"
#include "core/encoding/PKReader.h"
#include "core/text/isAmong.h"
#include "core/text/text.h"
#include "import/formats/fillWorkout.h"
#include "import/formats/SampleColumns.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// Names are in lower case, as columnFor lowers a header before it looks here. The factor leads to
// the unit that the channel is stored in: 10 in a "mi/h" column becomes 16.0934. An empty channel
// drops the column.
struct HeaderName {
    std::string_view name;
    std::string_view channel;
    double factor = 1;
};
constexpr HeaderName headerNames[] = {
    { "", "" },
    { "id", "" },
    { "watts", Channel::power },
    { "hrate", Channel::heartrate },
    { "km/h", Channel::speed },
    { "mi/h", Channel::speed, 1.60934 },
    { "km", Channel::elapseddistance },
    { "mi", Channel::elapseddistance, 1.60934 },
    { "torq (n-m)", Channel::torqueHub },
    { "minutes", Channel::elapsedtime, 60 },
    { "seconds", Channel::elapsedtime },
};

struct Column {
    std::string channel;
    double factor = 1;
    bool isText = false;
    std::vector<double> numbers;
    std::vector<std::string> texts;

    bool isKept() const { return !channel.empty(); }
    void append(std::string_view cell)
    {
        if (isText) {
            texts.push_back(
                cell.empty() ? std::string(missingText) : PKApp::current()->textFromLegacyBytes(cell));
            return;
        }
        // The product is checked again, since the factor can lift a number that just passed beyond
        // what counts as a measurement. isMeasured comes last because it judges the stored unit.
        const double stored = outsideNumber(outsideNumber(cell) * factor);
        numbers.push_back(isMeasured(channel, stored) ? stored : missingValue);
    }
    // Takes the place of a cell that a short line lacks; without it, later rows would slip upwards
    // in this column.
    void appendMissing()
    {
        if (isText)
            texts.emplace_back(missingText);
        else
            numbers.push_back(missingValue);
    }
};

Column columnFor(std::string_view header)
{
    const PKApp& app = *PKApp::current();
    std::string name = app.lower(app.textFromLegacyBytes(header));
    trimText(name);
    Column column;
    const auto* known = std::ranges::find(headerNames, name, &HeaderName::name);
    if (known != std::end(headerNames)) {
        column.channel = known->channel;
        column.factor = known->factor;
    } else {
        // A name that is no recorded channel keeps its column under foreignChannelPrefix instead
        // of losing it. elevation3 is treated as such a name, too.
        const bool isRecorded = name != Channel::elevation3 && isAmong(name, Channel::recorded);
        column.channel = isRecorded ? name : foreignChannelPrefix + name;
    }
    column.isText = storageForChannel(column.channel).kind == ElementKind::Text;
    return column;
}

char delimiterOf(std::string_view line)
{
    // The order decides where several occur: "Minutes, Torq (N-m)" holds a comma and spaces, and
    // is split at the comma.
    for (const char delimiter : { '\t', ',', ' ' })
        if (line.find(delimiter) != line.npos)
            return delimiter;
    return 0;
}

// Without the white space at its ends, but with the tabs that separate cells.
std::string_view trimmedLine(std::string_view line, char delimiter)
{
    const std::string_view blanks = delimiter == '\t' ? " \v\f" : " \t\v\f";
    const size_t first = line.find_first_not_of(blanks);
    return first == line.npos ? std::string_view()
                              : line.substr(first, line.find_last_not_of(blanks) - first + 1);
}

// The first cells of a line, however long it is.
std::vector<std::string> cellsOf(std::string_view line, char delimiter, size_t most)
{
    // Inside quotes a delimiter is plain text, and a doubled quote within the text stands for one.
    // What follows the closing quote is dropped up to the next delimiter. So "a ""b"" c",5 gives
    // the cells a "b" c and 5.
    enum { Outside, Inside, Closed } state = Outside;
    std::vector<std::string> cells;
    std::string cell;
    for (size_t i = 0; i < line.size() && cells.size() < most; ++i) {
        const bool isPair = line.substr(i, 2) == "\"\"";
        if (line[i] == delimiter && state != Inside) {
            cells.push_back(std::exchange(cell, {}));
            state = Outside;
        } else if (isPair && cell.empty()) {
            ++i;
        } else if (line[i] == '"' && state == Outside && cell.empty()) {
            state = Inside;
        } else if (isPair && state == Inside) {
            cell += line[++i];
        } else if (line[i] == '"' && state == Inside) {
            state = Closed;
        } else if (state != Closed) {
            cell += line[i];
        }
    }
    if (!cell.empty()) // a delimiter at the end begins no cell
        cells.push_back(std::move(cell));
    return cells;
}

} // namespace

bool PKWorkoutDocument::loadCSV(PKReader& reader, std::string& error)
{
    std::string bytes;
    reader.readAll(bytes);
    setOriginalFile("csv", bytes);
    setSportType(Sport::roadBike);
    // Spreadsheets begin their files with a mark of the encoding.
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    // Left in place, the mark would become part of the first name, and "Seconds" would not be
    // recognized there.
    PKMemoryReader lines(std::string_view(bytes).substr(bytes.starts_with(byteOrderMark) ? 3 : 0));
    std::string line;
    if (!lines.readLine(line))
        return true;
    const char delimiter = delimiterOf(trimmedLine(line, ' '));
    if (!delimiter) {
        error = "Unable to determine delimiter.";
        return false;
    }

    std::vector<Column> columns;
    for (const std::string& header : cellsOf(trimmedLine(line, delimiter), delimiter, mostColumns)) {
        Column column = columnFor(header);
        // Of two columns for one channel, such as Minutes and Seconds, the first wins. The later
        // one stays in the list without a channel, as removing it would shift the cells after it.
        if (std::ranges::find(columns, column.channel, &Column::channel) != columns.end())
            column.channel.clear();
        columns.push_back(std::move(column));
    }
    if (std::ranges::find(columns, Channel::elapsedtime, &Column::channel) == columns.end()) {
        error = "No column tells the time: the first line names neither Seconds nor Minutes.";
        return false;
    }
    if (columns.size() == mostColumns)
        PKApp::current()->log("%s: no more than %u columns are read.", reader.path(), mostColumns);
    size_t rows = 0;
    while (lines.readLine(line)) {
        const std::vector<std::string> cells
            = cellsOf(trimmedLine(line, delimiter), delimiter, columns.size());
        if (cells.empty())
            continue;
        // Dropped columns count towards the limit, too. The row that would exceed it is counted
        // but not read, hence rows - 1 in the message.
        if (++rows * columns.size() > mostCells) {
            PKApp::current()->log("%s: only the first %u rows were read.", reader.path(), rows - 1);
            break;
        }
        for (size_t i = 0; i < columns.size(); ++i) {
            if (!columns[i].isKept())
                continue;
            if (i < cells.size())
                columns[i].append(cells[i]);
            else
                columns[i].appendMissing();
        }
    }

    auto frame = std::make_unique<PKDataFrame>();
    for (Column& column : columns) {
        if (!column.isKept())
            continue;
        if (column.isText) {
            frame->addVector(column.channel, PKVector(std::move(column.texts)));
            continue;
        }
        const auto count = uint32_t(column.numbers.size());
        frame->createVector(column.channel, count, count)->setValues(column.numbers);
    }
    addRecording(*this, std::move(frame));
    return true;
}
