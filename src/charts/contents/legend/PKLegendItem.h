#pragma once

#include "charts/contents/PKSelectableGraphContent.h"

class PKPlotContent;
class PKUnits;

// The value of one plot under the cursor, underlined in the plot's colour and named "legend|" series "|"
// range. It is as wide as the widest value that the plot has, so that the legend stands still.
class PKLegendItem : public PKSelectableGraphContent {
public:
    PKLegendItem(PKContent* parent, PKPlotContent&, std::string_view rowKey, std::string_view columnKey,
        const PKUnits&, int places);

    std::string text() const { return _text.title(); }
    void setText(std::string_view valueText);
    void setValue(double);
    void setFormat(std::string before, std::string after); // what stands around the value

    void layout() override; // without a width it takes the one it needs
    PKContent* hitTest(PKPoint point) override { return PKContent::hitTest(point) ? this : nullptr; }
    PKRect bounds() const override { return frame(); }

private:
    float widestText() const;

    PKContent& _swatch;
    PKContent& _text;
    std::string _before;
    std::string _after;
    const PKUnits& _units;
    int _places;
    PKWeakPointer<PKPlotContent> _plot;
};
