#pragma once

#include "chartlibrary/library/PKChartGridSource.h"
#include "widgets/grids/PKVirtualGridWidget.h"

// Charts as pictures, each with its title, author and description, and with a ribbon while it is news.
class PKChartGridWidget : public PKVirtualGridWidget {
public:
    explicit PKChartGridWidget(PKCustomWidget* parent);

    PKChartGridSource& charts() const { return static_cast<PKChartGridSource&>(*dataSource()); }
    std::string selectedPath() const { return cellValue(selectedRow(), tagColumn); } // empty when none

    void refresh() override;
    void drawCell(PKDrawingContext&, int row, std::string_view column, bool selected) override;

private:
    const PKImage* ribbonFor(const PKChartLibraryItem&) const;

    std::unique_ptr<PKImage> _newRibbon;
    std::unique_ptr<PKImage> _updatedRibbon;
};
