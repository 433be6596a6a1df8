// Makes settings and a library with one athlete where the program will look for them, as the wizard would.
// With --season she has trained, and the path of a ride that looks good is printed.

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/waitUntilIdle.h"
#include "platform/app/PACoreApp.h"
#include "platform/app/PASession.h"
#include "registerRooms.h"
#include "season/madeUpSeason.h"

#include <QCoreApplication>

static bool makeLibrary(PKApp& app, bool hasSeason, std::string& error)
{
    auto* home = app.newDocument(homeExtension);
    const std::string homeHandle = home->addHandle({});
    home->setPath(app.settingsDocument()->homeDocumentPath());
    const bool isMade = home->saveDocumentNow(error) && app.openHomeDocument();
    home->closeDocument(homeHandle);
    if (!isMade)
        return false;

    std::string handle;
    auto* athlete = app.homeDocument()->addAthlete("Smith", "Ann", handle);
    if (!athlete) {
        error = handle;
        return false;
    }
    if (hasSeason)
        std::puts(makeUpSeason(*athlete).ride.c_str());
    athlete->closeDocument(handle);
    waitUntilIdle();
    return true;
}

int main(int argc, char** argv)
{
    QCoreApplication qtApp(argc, argv);
    PACoreApp app;
    registerRooms();
    PASession session;
    std::string error;
    if (session.start(error) && makeLibrary(app, qtApp.arguments().contains("--season"), error))
        return 0;
    app.showError(error);
    return 1;
}
