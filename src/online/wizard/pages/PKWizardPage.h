#pragma once

#include "widgets/dialogs/PKDialogPageBase.h"

// A page of the first-run wizard. It keeps what was entered in its widgets; nothing is stored before the end.
class PKWizardPage : public PKDialogPageBase {
public:
    using PKDialogPageBase::PKDialogPageBase;
    bool sendAction(std::string_view sender, std::string_view action, std::string_view argument) override;

protected:
    virtual void onInitialUpdate() { }
    virtual void onVisible() { } // each time the user comes to it
    void updateNextButton();
    void showWidgets(std::initializer_list<std::string_view> names, bool show); // they keep their places
};
