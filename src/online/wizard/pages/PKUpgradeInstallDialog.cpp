/*
 * Finds the data folder of the older product and proves it by loading its library. onInitialUpdate
 * and onBrowse only set the location; onLocationChanged tries it, keeps the result in _dataFound
 * and says in the status what to do next. validate uses that flag, so it needs no load of its own.
 */
#include "online/wizard/pages/PKUpgradeInstallDialog.h"

#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "online/upgrade/PKUpgradeZEQ3Thread.h"

namespace {
constexpr std::string_view upgradeLayout
    = R"(title, PKStaticTextFieldWidget, 3, 1, 65, 1, center, "Upgrade from a Previous Version of ZEQ+"
    instructions, PKStaticWidget, 3, 3, 64, 5, left, "You have selected to upgrade from a previous version of ZEQ+. You will need your entire ZEQ+ data folder on a USB stick or known location on your computer. Click ... below to navigate to your ZEQ+ data folder and select the Marrowbright.dat file inside it."
    location, PKTextFieldWidget, 3, 9, 60.5, 1, disable
    browse, PKButtonWidget, 64, 9, 3, 1, , ...
    status, PKStaticWidget, 3, 10.4, 64, 2, left|top)";
} // namespace

PKUpgradeInstallDialog::PKUpgradeInstallDialog(PKCustomWidget* frame)
    : PKWizardPage(frame, upgradeLayout, 5)
{
}

const PKActionMap& PKUpgradeInstallDialog::actionMap() const
{
    static constexpr PKActionEntry entries[] = {
        { "browse", "clicked", actionHandler<&PKUpgradeInstallDialog::onBrowse> },
        { "location", "changed", actionHandler<&PKUpgradeInstallDialog::onLocationChanged> },
    };
    static const PKActionMap map { &PKWizardPage::actionMap(), entries };
    return map;
}

void PKUpgradeInstallDialog::onInitialUpdate()
{
    setTextForName("location", PKApp::current()->olderProductDataFolder());
}

void PKUpgradeInstallDialog::onBrowse(std::string_view)
{
    auto& app = *PKApp::current();
    // The page could be gone when the file dialog returns, so alive is tested before anything of
    // the page is used again.
    const auto alive = life().watch();
    const std::string file = app.fileDialog(false, "Choose Marrowbright.dat", {}, location());
    // Keeps only the folder: for /stick/data/Marrowbright.dat the location becomes /stick/data,
    // and loadOlderLibrary appends the file name again.
    if (alive && !file.empty())
        setTextForName("location", app.parentFolder(file));
}

bool PKUpgradeInstallDialog::loadOlderLibrary(PKHomeDocument& home, std::string& error) const
{
    return loadOlderFile(home, PKApp::current()->joinPath(location(), "Marrowbright.dat"), error);
}

void PKUpgradeInstallDialog::onLocationChanged(std::string_view)
{
    // Local and dropped at the end: only the success of the load counts here, and the error text
    // is not shown.
    PKHomeDocument trial;
    std::string error;
    _dataFound = !location().empty() && loadOlderLibrary(trial, error);
    if (_dataFound)
        setTextForName("status", "Found data from a previous version of ZEQ+. Click Next to continue.");
    else if (location().empty())
        setTextForName("status", "Click the ... button to browse to and select a Marrowbright.dat file.");
    else
        setTextForName(
            "status", "That location does not contain ZEQ+ data. Click ... to choose a different location.");
}

bool PKUpgradeInstallDialog::validate()
{
    // The base check runs first, then _dataFound decides about the label; _valid is returned as it
    // stands after both.
    PKWizardPage::validate();
    setLabelValid("status", _dataFound);
    return _valid;
}
