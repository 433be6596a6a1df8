#pragma once

#include "chartlibrary/library/PKChartLibraryItemEx.h"
#include "widgets/grids/PKGridDataSource.h"

// The rows of the chart library; a row's tag is its chart's path. Entries outlast the rows, so that searching
// and sorting read no file again.
class PKChartGridSource : public PKGridDataSource {
public:
    int rowCount() const override { return int(_rows.size()); }
    std::string rowValue(int row, std::string_view column) const override;
    int rowForKey(std::string_view path) const override;

    void removeAllRows() { _rows.clear(); }
    void addChart(const std::string& path, const PKDateTime& fileTime, const PKChartLibraryItem&);
    void sortCharts(std::string_view sortKey);
    const PKChartLibraryItemEx& chartAt(int row); // with its preview; the row must exist

    // Empty when there is none.
    std::string nextPath(std::string_view path) const { return pathBeside(path, 1); }
    std::string previousPath(std::string_view path) const { return pathBeside(path, -1); }

private:
    std::string pathBeside(std::string_view path, int step) const;

    std::map<std::string, PKChartLibraryItemEx> _entries; // by path
    std::vector<PKChartLibraryItemEx*> _rows;
};
