#pragma once

#include "widgets/contents/PKContent.h"

enum class BarDirection { Horizontal = 0, Vertical = 1 };

// The background of bars: a band between two lines along its long sides.
class PKBevelContent : public PKContent {
public:
    using PKContent::PKContent;
    void draw(PKDrawingContext&) override;

protected:
    BarDirection _direction = BarDirection::Horizontal;
};
