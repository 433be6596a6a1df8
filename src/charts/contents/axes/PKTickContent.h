#pragma once

#include "widgets/contents/PKContent.h"

enum class TickKind { LeftAxis = 0, RightAxis = 1, XAxis = 2 };

inline constexpr float gridStrength = 0.5f; // how opaque grid lines are, and the marks that they start from

// A mark on an axis with its label. With a fill colour it is the label of the cursor, and lies in a box.
class PKTickContent : public PKContent {
public:
    PKTickContent(PKContent* parent, TickKind, std::string_view text);

    // The row or column of pixels of the axis that the mark is on. A label at an end may lie beside it.
    float markPosition() const { return _markPosition; }
    void setMarkPosition(float pixel) { _markPosition = pixel; }
    float lowered() const { return _lowered; }
    void lowerLabel(float pixels) { _lowered = pixels; } // the mark stays at the axis
    PKRect labelRect() const; // the frame without the mark
    float boxWidth() const; // that the text needs as the label of the cursor
    static float markRoom(const PKFont&); // between the axis and a label

    void setFont(const PKFont*) override;
    void draw(PKDrawingContext&) override;
    void drawMark(PKDrawingContext&) const;
    void refresh() override;

private:
    TickKind _kind;
    float _markPosition = 0;
    float _lowered = 0;
};
