#pragma once

#include "core/graphics/PKColor.h"

// Combos and pull-downs take the interface's colours, until others are set; these show from the next refresh
// on.
class PKListColors {
public:
    void setTextColor(const PKColor& color)
    {
        _ofInterface = false;
        _text = color;
    }
    void setBackgroundColor(const PKColor& color)
    {
        _ofInterface = false;
        _background = color;
    }

protected:
    template <class Peer> void showColors(Peer*); // in entryWidgets.cpp, like its only users

private:
    bool _ofInterface = true;
    PKColor _text;
    PKColor _background { 1, 1, 1, 1 };
};
