#pragma once

#include "widgets/PKCustomWidget.h"

#include <array>

// Two of its children with a splitter between them. A pane below the least size is collapsed, and the other
// one takes the whole area. Raises "changed" when a pane comes or goes and, with the argument "dragged", when
// the user has moved the splitter, which raises "doubleclicked" under the same name.
class PKTwoUpWidget : public PKCustomWidget {
public:
    enum class Orientation { SideBySide, Stacked };
    enum class Resizing { InProportion, KeepsFirst, KeepsSecond };
    static constexpr std::string_view dragged = "dragged";
    PKTwoUpWidget(PKCustomWidget* parent, Orientation, Resizing);

    void setName(std::string_view) override;
    // Null for none. The view before is hidden and stays a child.
    void setFirstView(PKWidgetBase* view) { setView(first, view); }
    void setSecondView(PKWidgetBase*); // the views hear "hide" and "show"

    // Widths, or heights of stacked panes
    float minimumSize() const { return _minimumSize; }
    float firstSize() const { return _panes[first].size; }
    float secondSize() const { return _panes[second].size; }
    void setFirstSize(float size) { setPaneSize(first, size); }
    void setSecondSize(float size) { setPaneSize(second, size); }
    void setSplitRatio(float);
    float splitterThickness() const { return _thickness; }
    // The size that one pane keeps when the area changes. A new one shows at the next layout.
    float keptSize() const { return _panes[keptSide()].size; }
    void setKeptSize(float size) { _panes[keptSide()].size = size; }

    bool isFirstCollapsed() const { return isCollapsed(first); }
    bool isSecondCollapsed() const { return isCollapsed(second); }
    // These need both views. A pane comes back as large as it was.
    void collapseFirst() { collapse(first); }
    void collapseSecond() { collapse(second); }
    void expandFirst() { expand(first); }
    void expandSecond() { expand(second); }

    void layoutContent() override;
    void splitterDragBegan() override;
    void splitterMoved(float position) override { setFirstSize(position); }
    void splitterDragEnded() override;

private:
    enum Side { first, second };
    struct Pane {
        PKWeakPointer<PKWidgetBase> view;
        float size = 1;
        float savedSize = 1; // when both panes were last open and at rest
    };

    Side keptSide() const { return _resizing == Resizing::KeepsSecond ? second : first; }
    Pane& otherPane(Side side) { return _panes[side == first ? second : first]; }
    bool hasBothViews() const { return _panes[first].view && _panes[second].view; }
    float room() const; // for both panes; not above 0 until the window has a size
    PKRect strip(float start, float length) const;
    void setView(Side, PKWidgetBase*);
    void setPaneSize(Side, float size);
    bool isCollapsed(Side) const;
    void collapse(Side);
    void expand(Side);
    void distributeSizes();
    void placeViews();
    void showAlone(Side);

    const Orientation _orientation;
    const Resizing _resizing;
    const float _thickness;
    const float _minimumSize;
    PKWidgetBase& _splitter;
    std::array<Pane, 2> _panes;
    bool _isDragging = false;
    float _firstSizeBeforeDrag = 0;
};
