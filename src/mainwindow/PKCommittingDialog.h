#pragma once

#include "widgets/dialogs/PKDialogFrameBase.h"

// A dialog whose edits count at once and cannot be taken back: however it ends, what was typed last counts
// too.
class PKCommittingDialog : public PKModalDialog {
public:
    using PKModalDialog::PKModalDialog;
    void endDialog(std::string_view result) override
    {
        commitPending();
        PKModalDialog::endDialog(result);
    }
};
