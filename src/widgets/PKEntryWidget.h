#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// What the user edits over a while: "changed" at every step, "completed" at the end. A dialog page takes a
// pause for the end. The classes of this kind are small: their code is in entryWidgets.cpp.
class PKEntryWidget : public PKWidgetBase {
public:
    using PKWidgetBase::PKWidgetBase;
};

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
    template <class Peer> void showColors(Peer*);

private:
    bool _ofInterface = true;
    PKColor _text;
    PKColor _background { 1, 1, 1, 1 };
};
