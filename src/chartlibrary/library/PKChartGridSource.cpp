/*
 * Keeps the charts in a map by path and shows them through a list of pointers into it. Clearing
 * the rows leaves the map alone, so a chart that is added again finds its preview, which chartAt
 * reads when it is first asked for.
 */
#include "chartlibrary/library/PKChartGridSource.h"

#include "chartlibrary/library/libraryRules.h"
#include "core/app/PKApp.h"

#include <algorithm>

std::string PKChartGridSource::rowValue(int row, std::string_view column) const
{
    return column == tagColumn && row >= 0 && row < rowCount() ? _rows[row]->path : std::string();
}

int PKChartGridSource::rowForKey(std::string_view path) const
{
    const auto found = std::ranges::find(_rows, path, &PKChartLibraryItemEx::path);
    return found != _rows.end() ? int(found - _rows.begin()) : -1;
}

void PKChartGridSource::addChart(
    const std::string& path, const PKDateTime& fileTime, const PKChartLibraryItem& item)
{
    // A map never moves its entries, so the pointers in _rows stay valid as it grows.
    PKChartLibraryItemEx& entry = _entries[path];
    // Assigns only the base part, which keeps the preview already read.
    static_cast<PKChartLibraryItem&>(entry) = item;
    entry.path = path;
    entry.title = PKApp::current()->fileName(PKApp::current()->removeExtension(path));
    // A different file time means that the file was rewritten, so its preview must be read again.
    if (std::exchange(entry.fileTime, fileTime) != fileTime)
        entry.preview.reset();
    _rows.push_back(&entry);
}

void PKChartGridSource::sortCharts(std::string_view sortKey)
{
    std::ranges::sort(_rows, PKChartSortComparator(sortKey, PKApp::current()->utcNow()));
}

const PKChartLibraryItemEx& PKChartGridSource::chartAt(int row)
{
    PKChartLibraryItemEx& entry = *_rows.at(row);
    if (!entry.preview)
        entry.preview = readChartPreview(entry.path);
    return entry;
}

// A step before the first or past the last row falls outside the range that rowValue accepts and
// gives an empty path.
std::string PKChartGridSource::pathBeside(std::string_view path, int step) const
{
    const int row = rowForKey(path);
    return row < 0 ? std::string() : rowValue(row + step, tagColumn);
}
