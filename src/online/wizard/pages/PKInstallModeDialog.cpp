/*
 * Lets the user pick one of three sources for the first athletes and reports the pick as a mode
 * name. The radio buttons are the only state: onInitialUpdate checks the proposed one, and mode
 * reads them back. Both find the buttons by the constants of InstallMode, so a constant and its
 * row in the layout must change together.
 */
#include "online/wizard/pages/PKInstallModeDialog.h"

#include "core/app/PKApp.h"
#include "widgets/PKButtonWidget.h"

namespace {
constexpr std::string_view modeLayout
    = R"(title, PKStaticTextFieldWidget, 3, 1, 70, 1, center, "ZEQ4 Data Import/Sync Options"
    instructions, PKStaticWidget, 3, 3, 70, 2, left|top, "Choose to set up as new ZEQ4, upgrade from a previous version of ZEQ or sync with an existing CobaltMeadows account."
    fresh, PKButtonWidget, 3, 5.5, 70, 1, radio, "New Install"
    freshinfo, PKStaticWidget, 3, 6.7, 70, 3.2, left|top, "For users neither upgrading from a previous version of ZEQ nor syncing with an existing CobaltMeadows account. You will need to download your workout files from your device or a location on your computer after the installation is finished."
    upgrade, PKButtonWidget, 3, 10, 70, 1, radio, "Upgrade From a Previous Version of ZEQ+"
    upgradeinfo, PKStaticWidget, 3, 11.2, 70, 3.2, left|top, "Athlete and workout data will be extracted from stored ZEQ+ files.  You will need a copy of your ZEQ+ data folder on a USB stick or known location on this computer. If you have a CobaltMeadows account you can configure it later."
    sync, PKButtonWidget, 3, 14.5, 70, 1, radio, "Sync with your CobaltMeadows Account"
    syncinfo, PKStaticWidget, 3, 15.7, 70, 3, left|top, "Athlete and workout files will be downloaded automatically from your CobaltMeadows account.")";
} // namespace

PKInstallModeDialog::PKInstallModeDialog(PKCustomWidget* frame)
    : PKWizardPage(frame, modeLayout, 4)
{
}

void PKInstallModeDialog::onInitialUpdate()
{
    const auto& app = *PKApp::current();
    // A data folder of the older product makes the upgrade the proposal; an empty path leaves a
    // new install.
    const auto proposed = app.olderProductDataFolder().empty() ? InstallMode::fresh : InstallMode::upgrade;
    for (const std::string_view name : { InstallMode::fresh, InstallMode::upgrade, InstallMode::sync }) {
        auto& radio = *dynamic_cast<PKButtonWidget&>(*childNamed(name)).nativeWidget();
        radio.setFont(app.font(100, true, false, false));
        // Set for all three, so that exactly one is checked: with an older folder, fresh gets
        // false, upgrade true and sync false.
        radio.setChecked(name == proposed);
    }
    // Without a service sync is still listed but disabled.
    childNamed(InstallMode::sync)->setEnabled(app.addresses().hasService());
}

std::string_view PKInstallModeDialog::mode() const
{
    // Fresh is what remains when neither of the others is checked, so the result is always one of
    // the three names.
    if (isCheckedForName(InstallMode::sync))
        return InstallMode::sync;
    return isCheckedForName(InstallMode::upgrade) ? InstallMode::upgrade : InstallMode::fresh;
}
