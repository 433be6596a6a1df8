#pragma once

#include "online/wizard/pages/PKWizardPage.h"

class PKHomeDocument;

// Where the older product keeps its data.
class PKUpgradeInstallDialog : public PKWizardPage {
public:
    explicit PKUpgradeInstallDialog(PKCustomWidget* frame);
    const PKActionMap& actionMap() const override;
    bool validate() override;
    std::string location() const { return textForName("location"); }
    // Fills a document that has no path: one that the store had opened could be saved over the older file.
    [[nodiscard]] bool loadOlderLibrary(PKHomeDocument&, std::string& error) const;

private:
    void onInitialUpdate() override;
    void onVisible() override { onLocationChanged({}); }
    void onBrowse(std::string_view);
    void onLocationChanged(std::string_view);

    bool _dataFound = false;
};
