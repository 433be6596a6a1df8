/*
 * Builds the burger menu anew at each click and carries out the chosen item by its key. An item
 * whose address or dialog hook is lacking is shown disabled, and the handler tests the hook and
 * the product site once more before it uses them. A key that no branch knows ends in the report of
 * untaken clicks.
 */
#include "core/network/PKAddresses.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/untakenClicks.h"

void PKRootWidget::onBurgerButtonClicked(std::string_view argument)
{
    if (!argument.empty())
        return;
    PKPopupMenu menu("burgermenu");
    const PKAddresses addresses = PKApp::current()->addresses();
    menu.addItem(
        "synccobaltmeadows", "Sync with CobaltMeadows", addresses.hasService() ? 0 : PKMenuItem::disabled);
    menu.addItem("launchcobaltmeadows", "Launch CobaltMeadows",
        addresses.serviceSite.empty() ? PKMenuItem::disabled : 0);
    menu.addSeparator();
    menu.addItem("settings", "Preferences...", dialogHooks().runPreferencesDialog ? 0 : PKMenuItem::disabled);

    PKButtonWidget& button = _mainBar.burgerButton();
    menu.popup(button, { button.size().width, button.size().height }, MenuAlignment::Right);
}

void PKRootWidget::onBurgerMenuClicked(std::string_view key)
{
    if (key == "deviceagent")
        PKApp::current()->runDeviceAgent();
    else if (key == "synccobaltmeadows") {
        commitPending(); // what she has just typed goes along
        startSync();
    } else if (key == "launchcobaltmeadows")
        onProductButtonClicked({});
    else if (key == "settings" && dialogHooks().runPreferencesDialog) {
        // This widget may be gone when the dialog returns. The watch is therefore taken before the
        // call, and the timer is touched only while it still holds.
        const auto alive = life().watch();
        dialogHooks().runPreferencesDialog(this);
        if (alive)
            restartSyncTimer();
    } else
        reportUntakenClick("burgermenu", key);
}

void PKRootWidget::onProductButtonClicked(std::string_view)
{
    if (const std::string site = PKApp::current()->addresses().serviceSite; !site.empty())
        PKApp::current()->openUrl(site);
}
