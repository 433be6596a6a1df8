#pragma once

#include "charts/contents/legend/PKLegendItem.h"
#include "widgets/contents/PKTableContent.h"

// The series of a facet with their values: in one line while there is only one series or one range, else a
// row for each series and a column for each range. Where its frame is too narrow it says less, and takes
// more lines before the names get too short to read. A layout makes the labels anew ("series|" key, "range|"
// key) and empties the values.
class PKLegendGraphContent : public PKTableContent {
public:
    using PKTableContent::PKTableContent;

    // Plots with the same two keys share an item.
    void addItem(PKPlotContent&, const PKUnits&, int precision, std::string_view rowName,
        std::string_view rowKey, std::string_view columnText, std::string_view columnKey);

    // Names even a single range, since other panels show other ranges.
    void keepRangeName() { _keepsRangeName = true; }

    void layout() override;
    void refresh() override;
    void setFont(const PKFont*) override;

private:
    struct Series {
        std::string name;
        std::string key;
        const PKUnits* units;
        std::vector<PKWeakPointer<PKLegendItem>> items; // one for each range, or null
    };
    struct Range {
        std::string text;
        std::string key;
    };
    struct Brevity;

    float arrange(const Brevity&); // answers the width
    void removeLabels();
    void arrangeSingleItem(const Brevity&);
    void arrangeRangesInLine(const Brevity&);
    void arrangeSeriesInLine(const Brevity&);
    void arrangeGrid(const Brevity&);
    void placeItem(int row, int column, PKLegendItem*, float gap, std::string before, std::string after);
    PKContent& placeLabel(int row, int column, std::string_view name, std::string_view title, float gap);
    void placeText(int row, int column, std::string_view, float gap);
    void place(int row, int column, PKContent&, float gap);
    size_t mostLines() const;
    void shortenToFit(float width);
    void stretchItems();

    std::vector<Series> _series;
    std::vector<Range> _ranges;
    bool _keepsRangeName = false;
};
