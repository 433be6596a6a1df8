#pragma once

#include "widgets/dialogs/PKDialogFrameBase.h"

class PKDataStoreLocationDialog;
class PKFreshInstallDialog;
class PKHomeDocument;
class PKInitialSettingsDialog;
class PKInstallModeDialog;
class PKSummaryAndConfirmDialog;
class PKSyncInstallDialog;
class PKUpgradeInstallDialog;

// The wizard of a start without a library. It writes nothing before Finished; when that fails, it takes back
// what it did, says why and stays. A library that the user points at is opened at once.
class PKFirstTimeDialog : public PKModelessDialog {
public:
    PKFirstTimeDialog();
    const PKActionMap& actionMap() const override;
    void endDialog(std::string_view result) override;

private:
    void onNext(std::string_view);
    void onPrevious(std::string_view);
    PKDialogPageBase* pageOfMode() const;

    // installation.cpp
    void openLibrary(); // the one that is at the location already
    // What "Finished" does
    [[nodiscard]] bool install(std::string& error);
    [[nodiscard]] bool makeLibrary(std::string& error);
    [[nodiscard]] bool fillLibrary(PKHomeDocument&, std::string& error);
    [[nodiscard]] bool addFreshAthlete(PKHomeDocument&, std::string& error);
    void addServiceAthletes(PKHomeDocument&);
    void beginWork();

    // In the order in which they are shown
    PKDialogPageBase& _welcome;
    PKDataStoreLocationDialog& _location;
    PKInitialSettingsDialog& _settings;
    PKInstallModeDialog& _mode;
    PKFreshInstallDialog& _fresh;
    PKUpgradeInstallDialog& _upgrade;
    PKSyncInstallDialog& _sync;
    PKSummaryAndConfirmDialog& _summary;
    std::string _firstAthletePath;
};

void runFirstTimeDialog(); // returns at once
