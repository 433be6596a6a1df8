/*
 * Shows a fixed greeting with advice for new, upgrading and syncing users; it has no input and
 * adds no checks of its own.
 */
#pragma once

#include "online/wizard/pages/PKWizardPage.h"

class PKWelcomeDialog : public PKWizardPage {
public:
    /* The layout can go to the base constructor although it is declared further down, since a
       static constexpr member exists before the object does. */
    explicit PKWelcomeDialog(PKCustomWidget* frame)
        : PKWizardPage(frame, layout, 1)
    {
    }

private:
    static constexpr std::string_view layout
        = R"(title, PKStaticTextFieldWidget, 5, 1, 60, 1, center, "Welcome to ZEQ4 Installer"
welcome, PKStaticWidget, 5, 2.5, 60, 12, left, "This installer will guide you through the steps necessary to install ZEQ4 on your computer.  To ensure a smooth installation:

•  If you are new to ZEQ4, just follow the instructions for each step.

•  If you are upgrading from a previous version of ZEQ+, we recommend you make a backup copy of your ZEQ+ data before proceeding.

•  If you are a current CobaltMeadows user, have your CobaltMeadows username and password available.

To continue, click Next.")";
};
