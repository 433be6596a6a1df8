#pragma once

#include "charts/contents/legend/PKLegendGraphContent.h"

class PKPlotContent;
class PKUnits;
class PKXAxisGraphContent;
class PKYAxisGraphContent;

inline constexpr std::string_view noDataMessage
    = "This chart is blank because there is no data in the selected range.";

// One panel of a chart: a legend on top, a free line for the labels of ranges, the plots between their y
// axes, the x axis below. All its children take part.
class PKFacetContent : public PKContent {
public:
    explicit PKFacetContent(PKContent* parent);

    std::vector<PKPlotContent*> plots() const; // grid lines among them
    std::vector<PKYAxisGraphContent*> yAxes() const;
    PKYAxisGraphContent* findYAxis(std::string_view unitsKey) const;
    PKXAxisGraphContent* xAxis() const;
    PKLegendGraphContent* legend() const { return _legend.get(); }
    // In the facet's coordinates. Empty before the first layout, and while there is no data to show.
    const PKRect& plotRect() const { return _plotRect; }
    bool isBlank() const { return !_title.empty(); } // the last layout found no data

    void addLegendItem(PKPlotContent&, const PKUnits&, int precision, std::string_view rowName,
        std::string_view rowKey, std::string_view columnText, std::string_view columnKey);

    void layout() override;
    void draw(PKDrawingContext&) override;
    PKContent* hitTest(PKPoint) override;
    void refresh() override;

private:
    void drawMessage(PKDrawingContext&) const;
    void placeLegend(PKRect& area);
    void placeAxes(PKRect& area);
    void reserveXAxis(PKRect& area, float width);
    void placeYAxes(PKRect& area);
    void placeXAxis(PKRect& area);

    PKWeakPointer<PKLegendGraphContent> _legend;
    PKRect _plotRect;
};
