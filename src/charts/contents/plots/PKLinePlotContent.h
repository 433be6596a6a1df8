#pragma once

#include "charts/contents/plots/PKPlotContent.h"

class PolylineBuilder;

// Lines and symbols, in the words of a series' definition.
struct PKLineLook {
    std::string_view lineStyle = "solid";
    std::string_view lineWeight = "thin";
    std::string_view symbol = "none";
    std::string_view symbolSize = "medium";
};

// A line through the samples, symbols on them, or the area between the line and zero. Values without an x
// are levels across the plot, and those without a y are upright lines.
//
// Over days, longer periods or names, what stands alone between two gaps is a dot, be it one value or a few
// that a dot covers: rides between runs would be specks of a pixel. Along a recording they stay specks, as a
// sensor that drops out leaves hundreds of them.
class PKLinePlotContent : public PKPlotContent {
public:
    PKLinePlotContent(PKContent* parent, PKPlotSource, const PKLineLook&, bool filled = false);

    const std::vector<PKPoint>& points() const { return _points; } // pieces, with noPoint between them

    bool isFilled() const override;
    void layout() override;
    PKRect displayRect() const override;
    void draw(PKDrawingContext&) override;

protected:
    // Adds the corners up to the next sample; "from" is noPoint where a piece begins.
    virtual void addStep(PolylineBuilder&, PKPoint from, PKPoint to) const;
    virtual void addEnd(PolylineBuilder&, PKPoint /*last*/) const { }
    virtual bool breaksAtMissingX() const { return false; }

private:
    bool hasLine() const override { return _lineStyle != LineStyle::None; }

    enum class Symbol { None, Circle, Square, Triangle };

    void layoutLine();
    bool showsDots() const;
    void addDots(const std::vector<PKRect>& stretches);
    void layoutLevels();
    void layoutSymbols();
    float overhang() const;
    void drawLine(PKDrawingContext&) const;
    float areaEnd() const;
    void drawSymbols(PKDrawingContext&, const PKRect& area) const;

    LineStyle _lineStyle;
    float _lineWidth;
    Symbol _symbol;
    float _symbolSize; // without symbols, that of the dots
    bool _filled;
    std::vector<PKPoint> _points;
    std::vector<PKPoint> _symbolPoints;
};
