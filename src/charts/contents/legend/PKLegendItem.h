#pragma once

#include "charts/contents/PKSelectableGraphContent.h"

class PKPlotContent;
class PKUnits;

// The value under the cursor, underlined in the plot's colour and named "legend|" series "|" range. Ranges
// that were combined and lie apart have a plot each, and share one item. It is as wide as the widest value
// that they have, so that the legend stands still.
class PKLegendItem : public PKSelectableGraphContent {
public:
    PKLegendItem(PKContent* parent, PKPlotContent&, std::string_view rowKey, std::string_view columnKey,
        const PKUnits&, int precision);

    void addPlot(PKPlotContent&);

    std::string text() const { return _text.title(); }
    void setText(std::string_view valueText);
    void setValue(double);
    void setFormat(std::string before, std::string after); // what stands around the value

    void layout() override; // without a width it takes the one it needs
    PKContent* hitTest(PKPoint point) override { return PKContent::hitTest(point) ? this : nullptr; }
    PKRect bounds() const override { return frame(); }

private:
    std::string valueText(double) const;
    float widestText() const;
    float widestTextOf(const PKPlotContent&) const;
    float widthOf(double value) const;

    PKContent& _swatch;
    PKContent& _text;
    std::string _before;
    std::string _after;
    const PKUnits& _units;
    int _precision;
    std::vector<PKWeakPointer<PKPlotContent>> _plots;
};
