#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// Who made the program, and what it stands on.
class PKAboutDialog : public PKDialogPageBase {
public:
    explicit PKAboutDialog(PKCustomWidget* frame);
    const PKActionMap& actionMap() const override;

private:
    void onInitialUpdate(std::string_view);
};

std::string runAboutDialog(PKWidgetBase* parent);
