#pragma once

#include "core/graphics/PKColor.h"
#include "core/units/PKUnits.h"

// One expression of a chart and how it is drawn. The styles are the words that files and menus use.
class PKDataSeriesConfig final : public PKObject {
public:
    bool compareObjects(const PKObject& other) const override; // all but the name and isEnabled
    void encode(PKEncoder&) const override; // adds a record of its own to the list
    bool decode(std::string_view bytes) override;
    void reset(); // to what an empty record means, which is not a new series

    const std::string& unitsX() const { return _unitsX; }
    void setUnitsX(std::string_view key) { _unitsX = key; }
    std::string unitsY() const; // "NONE" for an empty key
    void setUnitsY(std::string_view key) { _unitsY = key; }

    std::string title;
    std::string chartType = "line"; // "area", "squareline", "bar", "stackedbar"; of old files "scatter"
    std::string lineStyle = "solid"; // "none", "dot", "dash"
    std::string lineWeight = "thin"; // "medium", "thick"
    std::string symbol = "none"; // "circle", "square", "triangle"
    std::string symbolSize = "medium"; // "small", "large"
    PKColor color;
    bool colorsAxis = false;
    std::string expression;
    int32_t rounding = automaticPrecision;
    std::string extraText;
    double smoothing = 0; // 0 takes the chart's
    bool showsInLegend = true;
    std::string annotation = "none"; // "top", "bottom", "above" or "below", with "left" or "right"
    bool isEnabled = true; // not stored: layouts switch off the channels that a workout lacks

private:
    void takeOlderChartType(uint32_t code);

    std::string _unitsX;
    std::string _unitsY;
};
