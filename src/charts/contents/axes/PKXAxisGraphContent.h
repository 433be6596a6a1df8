#pragma once

#include "charts/contents/axes/PKAxisGraphContent.h"

struct XTick;

// The axis below the plots, named "xaxis" and its units: linear, logarithmic, or a row of categories.
class PKXAxisGraphContent : public PKAxisGraphContent {
public:
    PKXAxisGraphContent(PKContent* parent, const PKUnits&);
    PKXAxisGraphContent(PKContent* parent, PKXAxisGraphContent& master); // a linked copy

    void registerPlot(PKPlotContent&);
    bool hasBars() const;
    // Whether bars stand for days: each around its midnight, so that days begin and end at noon here.
    bool hasBarsOfDays() const;

    // The next layout adds half a unit at each end when there are bars.
    void setRange(double minimum, double maximum) override;
    // Moves the shown stretch, which includes the room for bars already.
    void panTo(double minimum, double maximum) { PKAxisGraphContent::setRange(minimum, maximum); }
    bool isLogarithmic() const { return shown()._logarithmic; }
    void setLogarithmic(bool logarithmic) { shown()._logarithmic = logarithmic; }
    // If there are any, values are indexes into these.
    const std::vector<std::string>& categories() const { return shown()._categories; }
    void setCategories(std::vector<std::string> names) { shown()._categories = std::move(names); }
    void setShowLabels(bool show) { state().showLabels = show; }
    // From now on the axis has a pixel for each unit of its range, whatever width it is offered.
    void setPixelForEachUnit() { setSizingMode(SizingMode::FitToContent); }
    // How far labels may reach beyond the two ends.
    void setLabelRoom(float before, float after);

    AxisScale scale() const override;
    double pixelToValue(float pixel) const; // missing without a range
    double computeScale() const; // pixels for a unit at the present width
    bool setWidthForScale(double pixelsPerUnit); // true when that changed the width

    // A value that is missing or outside the range hides the label. Without a text it shows the value.
    void setCursorValue(double value, std::string_view text = {});

    void layout() override;
    PKRect displayRect() const override;

private:
    PKXAxisGraphContent& shown() { return static_cast<PKXAxisGraphContent&>(master()); }
    const PKXAxisGraphContent& shown() const { return static_cast<const PKXAxisGraphContent&>(master()); }
    double span() const;
    float labelHeight() const;
    void makeRoomForBars();
    void addTicks(const std::vector<XTick>&);
    std::string cursorText(double value) const;

    bool _logarithmic = false;
    bool _barPadded = false;
    float _roomBefore = 0;
    float _roomAfter = 0;
    std::vector<std::string> _categories;
};
