/*
 * Gathers the values of a file in one vector per channel, lengthens them together a row at a time,
 * and finally turns each into a vector of a new data frame.
 */
#include "import/formats/SampleColumns.h"

SampleColumns::Column& SampleColumns::add(std::string_view channel, size_t expectedRows)
{
    Column& column = _columns[std::string(channel)];
    // Reserves room but adds no rows: a column added after the first appendRow starts out shorter
    // than the others.
    column.reserve(expectedRows);
    return column;
}

SampleColumns::Column* SampleColumns::find(std::string_view channel)
{
    const auto found = _columns.find(channel);
    return found == _columns.end() ? nullptr : &found->second;
}

void SampleColumns::appendRow()
{
    for (auto& [channel, column] : _columns)
        column.push_back(missingValue);
    ++_rows;
}

std::unique_ptr<PKDataFrame> SampleColumns::makeFrame() const
{
    auto frame = std::make_unique<PKDataFrame>();
    for (const auto& [channel, column] : _columns) {
        const auto rows = uint32_t(column.size());
        frame->createVector(channel, rows, rows)->setValues(column);
    }
    return frame;
}
