#pragma once

#include "charts/contents/axes/PKAxisGraphContent.h"

enum class AxisSide { Left = 0, Right = 1 };

inline constexpr float gapBesidePlots = 3; // between them and the y axes

// An axis beside the plots, named "yaxis" and its units. It is always linear; inverted, its values grow
// downwards, as a pace does.
class PKYAxisGraphContent : public PKAxisGraphContent {
public:
    PKYAxisGraphContent(PKContent* parent, const PKUnits&);
    PKYAxisGraphContent(PKContent* parent, PKYAxisGraphContent& master); // a linked copy

    void registerPlot(PKPlotContent&);
    bool measuresAnything() const;

    AxisSide side() const { return static_cast<const PKYAxisGraphContent&>(master())._side; }
    void setSide(AxisSide);
    void setShowLabels(bool); // without them it has no line; the ticks stay

    AxisScale scale() const override;
    void setCursorValue(double value); // a missing one hides the label

    void layout() override;
    PKRect displayRect() const override;

private:
    void updateLine();
    TickKind tickKind() const;
    float titleWidth() const;
    float overhang() const;
    void addTicks(const std::vector<double>& values);
    std::string cursorText(double value) const;

    AxisSide _side = AxisSide::Left;
};
