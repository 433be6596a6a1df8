#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// Raises "changed" at every step of an edit and "completed" at its end. A dialog page takes a pause for the
// end. The classes of this kind are small: their code is in entryWidgets.cpp.
class PKEntryWidget : public PKWidgetBase {
public:
    using PKWidgetBase::PKWidgetBase;

    // True from the user's first change until Return in an entry of one line, loss of the focus or
    // commitPending; a pause does not end it. In a token field, true while a tag is half typed.
    bool hasPendingEdit() const { return nativeWidget() && nativeWidget()->hasPendingEdit(); }
};
