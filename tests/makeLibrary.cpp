// Makes settings and a library with one athlete where the program will look for them, as the wizard would.
// With --season she has trained, and the path of a ride that looks good is printed.
// With --coach two more athletes join her, one of them with 3,000 rides.

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/waitUntilIdle.h"
#include "platform/app/PACoreApp.h"
#include "platform/app/PASession.h"
#include "registerRooms.h"
#include "season/madeUpSeason.h"

#include <QCoreApplication>

#include <functional>

static bool makeHome(PKApp& app, std::string& error)
{
    // The handle keeps the new document in use until it is closed below. The path has to be set
    // before the save, which writes to it, and the library is opened only if that save succeeds.
    auto* home = app.newDocument(homeExtension);
    const std::string homeHandle = home->addHandle({});
    home->setPath(app.settingsDocument()->homeDocumentPath());
    const bool isMade = home->saveDocumentNow(error) && app.openHomeDocument();
    // The result is already stored, so the handle is given back after a failure too.
    home->closeDocument(homeHandle);
    return isMade;
}

// Adds one athlete and lets train fill the document while its handle is still held. The result of
// train is not looked at, so only a failed add returns false.
static bool addAthlete(PKApp& app, const std::string& lastName, const std::string& firstName,
    std::string& error, const std::function<void(PKAthleteDocument&)>& train)
{
    std::string handle;
    auto* athlete = app.homeDocument()->addAthlete(lastName, firstName, handle);
    if (!athlete) {
        // When no athlete comes back, handle carries the error message instead of a handle.
        error = handle;
        return false;
    }
    train(*athlete);
    athlete->closeDocument(handle);
    waitUntilIdle();
    return true;
}

static bool makeLibrary(PKApp& app, const QStringList& options, std::string& error)
{
    const auto trainAnn = [&](PKAthleteDocument& ann) {
        // Ann trains with --coach as well, so her ride's path is printed for either option.
        if (options.contains("--season") || options.contains("--coach"))
            std::puts(makeUpSeason(ann).ride.c_str());
    };
    if (!makeHome(app, error) || !addAthlete(app, "Smith", "Ann", error, trainAnn))
        return false;
    if (!options.contains("--coach"))
        return true;
    // If Ben can't be added, Cora isn't tried, and error keeps his message.
    return addAthlete(app, "Novak", "Ben", error, [](PKAthleteDocument& ben) { makeUpSeason(ben, 21); })
        && addAthlete(
            app, "Adler", "Cora", error, [](PKAthleteDocument& cora) { makeUpCyclistsYears(cora, 3000); });
}

int main(int argc, char** argv)
{
    QCoreApplication qtApp(argc, argv);
    const QStringList options = qtApp.arguments().sliced(1);
    for (const QString& option : options)
        if (option != "--season" && option != "--coach") {
            std::fputs("usage: makeLibrary [--season | --coach]\n"
                       "Makes a library with one athlete, where ZEQ4 will look for it. With --season she has "
                       "trained, with --coach two more athletes join her.\n",
                stderr);
            // Wrong options end with 2 before anything is made, while a failed start or library
            // ends with 1.
            return 2;
        }
    PACoreApp app;
    registerRooms();
    PASession session;
    std::string error;
    if (session.start(error) && makeLibrary(app, options, error))
        return 0;
    app.showError(error);
    return 1;
}
