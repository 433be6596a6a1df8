#pragma once

#include "core/objects/PKObject.h"

#include <map>
#include <vector>

// The column that no grid shows: what identifies the row, and the argument of the grid's actions.
inline constexpr std::string_view tagColumn = "tag";

// Rows and columns behind a grid, which asks for every text when it shows it.
class PKGridDataSource : public PKObject {
public:
    virtual int rowCount() const = 0;
    virtual std::string rowValue(int row, std::string_view column) const = 0;
    // The value as it is shown.
    virtual std::string cellText(int row, std::string_view column) const { return rowValue(row, column); }
    virtual bool isCellEditable(int /*row*/, std::string_view /*column*/) const { return false; }
    virtual bool setCellValue(int /*row*/, std::string_view /*column*/, std::string_view) { return false; }
    virtual void reload() { } // reads the rows again from what they mirror
    virtual int rowForKey(std::string_view) const { return -1; }
};

// Keeps its rows itself.
class PKGridDefaultDataSource : public PKGridDataSource {
public:
    int rowCount() const override { return int(_rows.size()); }
    std::string rowValue(int row, std::string_view column) const override;

    int addRow(std::string_view tag);
    bool setCellText(int row, std::string_view column, std::string_view text);
    void removeAllRows() { _rows.clear(); }

private:
    std::vector<std::map<std::string, std::string, std::less<>>> _rows;
};
