/*
 * Reads and writes rows kept in memory, each a map from column to text; an absent column or row
 * reads as empty.
 */
#include "widgets/grids/PKGridDataSource.h"

std::string PKGridDefaultDataSource::rowValue(int row, std::string_view column) const
{
    if (row < 0 || row >= rowCount())
        return {};
    const auto cell = _rows[row].find(column);
    return cell != _rows[row].end() ? cell->second : std::string();
}

int PKGridDefaultDataSource::addRow(std::string_view tag)
{
    _rows.emplace_back().emplace(tagColumn, tag);
    return rowCount() - 1;
}

bool PKGridDefaultDataSource::setCellText(int row, std::string_view column, std::string_view text)
{
    if (row < 0 || row >= rowCount())
        return false;
    // Adds the column when this row has none yet.
    _rows[row][std::string(column)] = text;
    return true;
}
