#pragma once

#include "charts/contents/axes/AxisScale.h"
#include "charts/contents/axes/PKTickContent.h"
#include "charts/contents/PKSelectableGraphContent.h"
#include "core/units/PKUnits.h"

class PKPlotContent;

// What x and y axes have in common. All values are display values of the units. A linked copy has the name of
// its master, reads and changes the master's state, and shows the master's ticks at its own place.
class PKAxisGraphContent : public PKSelectableGraphContent {
public:
    const PKUnits& unitsOf() const { return *state().units; }
    double minimum() const { return state().minimum; } // missing until set, as the maximum
    double maximum() const { return state().maximum; }
    virtual void setRange(double minimum, double maximum);
    bool isInverted() const { return state().inverted; }
    void setInverted(bool inverted) { state().inverted = inverted; }
    void setShowTitle(bool show) { state().showTitle = show; }
    PKColor color() const; // without one of its own, that of the interface
    void setColor(const PKColor&);

    virtual AxisScale scale() const = 0;
    float valueToPixel(double value) const { return scale().toPixel(value); }

    std::vector<PKPlotContent*> plots() const; // of all facets that share the axis
    std::vector<PKTickContent*> ticks() const; // of the last layout, without the cursor's label
    PKTickContent* cursorLabel() const { return state().cursorLabel.get(); }
    double cursorValue() const { return state().cursorValue; }

    // The display rectangle of an axis holds its labels and every place of the cursor's label: all there is
    // to repaint, in each facet, when the cursor has moved.
    PKRect bounds() const override { return frame(); }
    void draw(PKDrawingContext&) override;
    PKContent* hitTest(PKPoint) override;
    void setHighlighted(bool) override;
    void setSelected(bool) override;
    void updateColors() override;

protected:
    struct State {
        const PKUnits* units = &unitlessUnits();
        double minimum = missingValue;
        double maximum = missingValue;
        bool inverted = false;
        bool showLabels = true;
        bool showTitle = true;
        PKColor color { 0, 0, 0, 0 };
        std::vector<PKWeakPointer<PKPlotContent>> plots;
        double cursorValue = missingValue;
        PKWeakPointer<PKTickContent> cursorLabel;
    };

    PKAxisGraphContent(PKContent* parent, std::string_view namePrefix, const PKUnits&);
    PKAxisGraphContent(PKContent* parent, PKAxisGraphContent& master);

    State& state() { return static_cast<PKAxisGraphContent&>(master())._state; }
    const State& state() const { return static_cast<const PKAxisGraphContent&>(master())._state; }
    bool hasRange() const;
    bool hasTitle() const { return state().showTitle && !unitsOf().label().empty(); }
    PKTickContent& addTick(TickKind, std::string_view text);
    void addCursorLabel(TickKind, std::string_view name);
    void addTitle(const PKRect& frame, float angle);

private:
    State _state;
};
