#include "import/formats/SampleColumns.h"

SampleColumns::Column& SampleColumns::add(
    std::string_view name, std::string_view channel, size_t expectedRows)
{
    Entry& entry = _columns.try_emplace(std::string(name), Entry { std::string(channel), {} }).first->second;
    entry.values.reserve(expectedRows);
    return entry.values;
}

SampleColumns::Column* SampleColumns::find(std::string_view name)
{
    const auto found = _columns.find(name);
    return found == _columns.end() ? nullptr : &found->second.values;
}

void SampleColumns::appendRow()
{
    for (auto& [name, entry] : _columns)
        entry.values.push_back(missingValue);
    ++_rows;
}

std::unique_ptr<PKDataFrame> SampleColumns::makeFrame() const
{
    auto frame = std::make_unique<PKDataFrame>();
    for (const auto& [name, entry] : _columns) {
        const auto rows = uint32_t(entry.values.size());
        PKVector* vector = frame->createVector(entry.channel, rows, rows);
        if (vector) // null for a second name of the same channel: the first one counts
            vector->setValues(entry.values);
    }
    return frame;
}
