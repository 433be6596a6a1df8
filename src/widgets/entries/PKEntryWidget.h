#pragma once

#include "widgets/PKNativeWidgets.h"
#include "widgets/PKWidgetBase.h"

// What the user edits over a while: "changed" at every step, "completed" at the end. A dialog page takes a
// pause for the end. The classes of this kind are small: their code is in entryWidgets.cpp.
class PKEntryWidget : public PKWidgetBase {
public:
    using PKWidgetBase::PKWidgetBase;

    // From the user's first change until Return in an entry of one line, the loss of the focus or
    // commitPending; not until a pause. A token field has it while a tag is half typed.
    bool hasPendingEdit() const { return nativeWidget() && nativeWidget()->hasPendingEdit(); }
};
