/*
 * Carries out what the wizard's pages have gathered. install() points the settings at the new
 * location, has makeLibrary() create and open the home document and fillLibrary() put settings,
 * charts, accounts and athletes into it, and undoes this when a step fails. beginWork() then opens
 * the main window or starts the upgrade, and uses _firstAthletePath, which is set while athletes
 * are added, to choose what to show. openLibrary() is the separate way for a location that has a
 * library already.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/sideCopies.h"
#include "core/objects/PKClassRegistry.h"
#include "core/text/text.h"
#include "mainwindow/root/PKRootWidget.h"
#include "online/dialogs/preferenceChoices.h"
#include "online/upgrade/PKUpgradeZEQ3Thread.h"
#include "online/wizard/pages/PKDataStoreLocationDialog.h"
#include "online/wizard/pages/PKFreshInstallDialog.h"
#include "online/wizard/pages/PKInitialSettingsDialog.h"
#include "online/wizard/pages/PKInstallModeDialog.h"
#include "online/wizard/pages/PKSummaryAndConfirmDialog.h"
#include "online/wizard/pages/PKSyncInstallDialog.h"
#include "online/wizard/pages/PKUpgradeInstallDialog.h"
#include "online/wizard/PKFirstTimeDialog.h"

namespace {
// Last and first name
std::pair<std::string, std::string> localNamesOf(PKCobaltMeadowsAthlete athlete)
{
    // Trims the copy that was passed by value; the caller's record keeps its names just as the
    // service sent them.
    for (std::string* text : { &athlete.firstName, &athlete.lastName, &athlete.userName })
        trimText(*text);
    // Without a first and a last name the user name serves as last name: "rider7" gives {
    // "rider7", "" }, and three blank texts give { "Unknown", "" }. One of the two names is enough
    // to avoid this.
    if (athlete.firstName.empty() && athlete.lastName.empty())
        return { athlete.userName.empty() ? "Unknown" : athlete.userName, {} };
    return { athlete.lastName, athlete.firstName };
}

// Changes the location and writes the settings at once. A save that fails is only logged, so
// callers go on as if it had worked.
void nameLibrary(const std::string& location)
{
    auto& app = *PKApp::current();
    app.settingsDocument()->setDataLocation(location);
    if (std::string error; !app.settingsDocument()->saveDocumentNow(error))
        app.log("Error saving %s: %s", app.settingsDocument()->path(), error);
}
} // namespace

void PKFirstTimeDialog::openLibrary()
{
    auto& app = *PKApp::current();
    // Opening a library can bring up questions to the user, and this dialog may be gone when the
    // call returns. No member may be used after it until this has been checked.
    const auto alive = life().watch();
    const std::string oldLocation = app.settingsDocument()->nextDataLocation();
    nameLibrary(_location.location());
    coreHooks().openLibrary();
    // Uses a local copy of the old location and no member, so it is right even when the dialog no
    // longer exists.
    if (!app.homeDocument()) // the user has been asked, and knows why
        return nameLibrary(oldLocation);
    if (!alive)
        return;
    app.newMainWindow(); // first, or the program would end with its only window
    // Calls the base class directly, because the wizard's own endDialog() would start an
    // installation on "close".
    PKModelessDialog::endDialog("close");
}

bool PKFirstTimeDialog::install(std::string& error)
{
    auto& app = *PKApp::current();
    PKSettingsDocument& settings = *app.settingsDocument();
    const std::string oldLocation = settings.nextDataLocation();
    // makeLibrary() takes its path from the settings, so the location must be set before it runs.
    // The settings file is not written until fillLibrary().
    settings.setDataLocation(_location.location());
    // The order matters: app.homeDocument() is asked for only after makeLibrary() has opened one.
    if (makeLibrary(error) && fillLibrary(*app.homeDocument(), error))
        return true;

    // Takes all back: the next start would skip the wizard for half a library, and refuse a location that is
    // not there.
    if (PKHomeDocument* const home = app.homeDocument()) {
        home->setDisposition("delete");
        app.closeHomeDocument();
    }
    coreHooks().unlockLibrary();
    // Saves as well as sets, because fillLibrary() may already have written the new location to
    // disk.
    nameLibrary(oldLocation);
    return false;
}

bool PKFirstTimeDialog::makeLibrary(std::string& error)
{
    auto& app = *PKApp::current();
    const std::string path = app.settingsDocument()->homeDocumentPath();
    const std::string folder = app.parentFolder(path);
    if (!app.makeFolder(folder, error))
        return false;
    // The folder is examined before it is locked, so one that holds a library is left unlocked.
    // Both cases give the user the same message.
    if (std::string place; holdsLibrary(folder) || !coreHooks().lockLibrary(folder, place)) {
        error = "Another ZEQ4 data store is found at that location.";
        return false;
    }
    auto* const home = dynamic_cast<PKHomeDocument*>(app.newDocument(homeExtension));
    if (!home)
        return false;
    // The handle must be given back by closeDocument() whether or not the steps below succeed.
    // That is why they record their result in isMade and do not return early.
    const std::string handle = home->addHandle({});
    // Only an upgrade reads the older library. It does so before the document has a path, so a
    // failed load leaves no new home document on disk.
    bool isMade = _mode.mode() != InstallMode::upgrade || _upgrade.loadOlderLibrary(*home, error);
    if (isMade) {
        home->setPath(path);
        isMade = home->saveDocumentNow(error) && app.openHomeDocument();
    }
    home->setModified(false); // closing would try once more to save what could not be saved
    home->closeDocument(handle);
    return isMade;
}

bool PKFirstTimeDialog::fillLibrary(PKHomeDocument& home, std::string& error)
{
    PKSettingsDocument& settings = *PKApp::current()->settingsDocument();
    _settings.store(settings, home); // first: the athletes' charts follow from the level
    // A failure here or at the fresh athlete makes install() take everything back. The steps after
    // those no longer fail the setup: an athlete of the service who cannot be added is logged and
    // skipped.
    if (!settings.saveDocumentNow(error) || !home.saveDocumentNow(error))
        return false;
    home.fillEmptyChartLibrary(); // also where an earlier attempt was cut short among its charts
    if (_mode.mode() == InstallMode::fresh && !addFreshAthlete(home, error))
        return false;

    if (_summary.login().hasSucceeded())
        home.setServiceAccount(_summary.login().account());
    if (_mode.mode() == InstallMode::sync) {
        // Set after the account of the summary page, so in this mode the account of the sync page
        // is the one that stays.
        home.setServiceAccount(_sync.login().account());
        addServiceAthletes(home);
    }
    home.setModified(true);
    home.saveDocument(error);
    home.startUpdateDocument();
    return true;
}

bool PKFirstTimeDialog::addFreshAthlete(PKHomeDocument& home, std::string& error)
{
    std::string handle;
    // The last argument has two uses: it receives the handle on success and the reason when no
    // athlete is returned, which is why it becomes the error below.
    auto* const athlete = home.addAthlete(_fresh.textForName("last"), _fresh.textForName("first"), handle);
    if (!athlete) {
        error = handle;
        return false;
    }
    _fresh.describe(*athlete);
    // Read while the document is still open, because the pointer is not to be used once the handle
    // is given back.
    _firstAthletePath = athlete->path();
    athlete->saveDocument(error);
    athlete->closeDocument(handle);
    return true;
}

void PKFirstTimeDialog::addServiceAthletes(PKHomeDocument& home)
{
    auto& app = *PKApp::current();
    for (const PKCobaltMeadowsAthlete& listed : _sync.login().athletes()) {
        const auto [lastName, firstName] = localNamesOf(listed);
        std::string handle;
        auto* const athlete = home.addAthlete(lastName, firstName, handle);
        if (!athlete) {
            app.log("Onboarding sync skipped athlete \"%s, %s\": %s", lastName, firstName, handle);
            continue;
        }
        // Stores the link to the service with the names as listed, untrimmed, while the athlete's
        // own name comes from localNamesOf(). The login is the same for each athlete of the list.
        athlete->editFields([&](PKAthleteFields& fields) {
            fields.serviceLoginName = _sync.login().account().userName;
            fields.serviceAthleteId = listed.athleteId;
            fields.serviceFirstName = listed.firstName;
            fields.serviceLastName = listed.lastName;
            fields.serviceUserName = listed.userName;
        });
        // The sync finds linked athletes in the library's list, which learns of the link by the save.
        if (std::string error; !athlete->saveDocumentNow(error))
            app.log("Error saving %s: %s", athlete->path(), error);
        home.updateFromChildDocument(*athlete);
        // Keeps the first athlete who could be made, not the first listed: if the first of three
        // is skipped, the window opens at the second.
        if (_firstAthletePath.empty())
            _firstAthletePath = athlete->path();
        athlete->closeDocument(handle);
        app.log("Onboarding sync created athlete \"%s, %s\"", lastName, firstName);
    }
}

void PKFirstTimeDialog::beginWork()
{
    auto& app = *PKApp::current();
    if (_mode.mode() == InstallMode::upgrade) // its dialog brings the main window when it is done
        return app.queueThread(std::make_unique<PKUpgradeZEQ3Thread>(_upgrade.location()));
    // The window comes before the root widget is asked for. Without a root or an athlete's path,
    // it just opens without going to anyone.
    app.newMainWindow();
    if (PKRootWidget* const root = app.rootWidget(); root && !_firstAthletePath.empty())
        root->exploreTo(app.toUniformPath(_firstAthletePath));
    // Queued last, when the athletes have been through their saves. The thread is created by its
    // registered name, so its class need not be known here.
    if (_mode.mode() == InstallMode::sync)
        app.queueThread(createByName<PKThread>("PACobaltMeadowsThread"));
}
