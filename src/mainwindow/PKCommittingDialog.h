#pragma once

#include "widgets/dialogs/PKDialogFrameBase.h"

// Its edits count at once, so there is nothing to take back: however it ends, what was typed last counts too.
class PKCommittingDialog : public PKModalDialog {
public:
    using PKModalDialog::PKModalDialog;
    void endDialog(std::string_view result) override
    {
        commitPending();
        PKModalDialog::endDialog(result);
    }
};
