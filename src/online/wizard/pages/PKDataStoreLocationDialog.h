/*
 * A wizard page whose text field is the only store of the chosen location, filled with the default
 * at the start and judged by validate().
 */
#pragma once

#include "online/wizard/pages/PKWizardPage.h"

// Where the new library goes.
class PKDataStoreLocationDialog : public PKWizardPage {
public:
    explicit PKDataStoreLocationDialog(PKCustomWidget* frame);
    const PKActionMap& actionMap() const override;
    bool validate() override;
    std::string location() const { return textForName("location"); }

private:
    void onInitialUpdate() override { onDefault({}); }
    void onDefault(std::string_view);
    void onBrowse(std::string_view);
};
