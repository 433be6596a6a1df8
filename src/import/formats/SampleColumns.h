#pragma once

#include "core/samples/PKDataFrame.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// Files name as many columns as they like; no workout needs more.
inline constexpr size_t mostColumns = 1000;
inline constexpr size_t mostCells = 50'000'000;

// The columns of a file by their channels, filled row by row until they become a data frame.
class SampleColumns {
public:
    using Column = std::vector<double>;

    Column& add(std::string_view channel, size_t expectedRows);
    Column* find(std::string_view channel);

    size_t rowCount() const { return _rows; }
    void appendRow(); // of missing values
    static void setLast(Column* column, double value)
    {
        if (column)
            column->back() = value;
    }
    static double last(const Column* column)
    {
        return column && !column->empty() ? column->back() : missingValue;
    }

    std::unique_ptr<PKDataFrame> makeFrame() const;

private:
    std::map<std::string, Column, std::less<>> _columns;
    size_t _rows = 0;
};
