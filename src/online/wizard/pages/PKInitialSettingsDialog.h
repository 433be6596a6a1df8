/*
 * Declares the preferences page, which keeps its values in widgets: unitSystem reads one of them
 * without storing anything, and store writes the choices out.
 */
#pragma once

#include "online/wizard/pages/PKWizardPage.h"

class PKHomeDocument;
class PKSettingsDocument;

// The first preferences. Only the appearance shows at once.
class PKInitialSettingsDialog : public PKWizardPage {
public:
    explicit PKInitialSettingsDialog(PKCustomWidget* frame);
    const PKActionMap& actionMap() const override;
    int unitSystem() const;
    void store(PKSettingsDocument&, PKHomeDocument&) const;

private:
    void onInitialUpdate() override;
    void onAppearanceChanged(std::string_view);
};
