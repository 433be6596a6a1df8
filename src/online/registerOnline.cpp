/*
 * Connects the online code with the rest of the program: two thread classes are registered under
 * names by which others create them, and the dialogs and a check for news are put into hooks. It
 * has to run before anybody uses those names or hooks.
 */
#include "online/registerOnline.h"

#include "core/app/PKCoreHooks.h"
#include "core/objects/PKClassRegistry.h"
#include "online/dialogs/PKAboutDialog.h"
#include "online/dialogs/PKCobaltMeadowsDialog.h"
#include "online/dialogs/PKHomeSettingsDialog.h"
#include "online/service/PKPostUsageThread.h"
#include "online/sync/PKCobaltMeadowsThread.h"
#include "online/sync/rules/serviceNews.h"
#include "online/wizard/PKFirstTimeDialog.h"
#include "widgets/dialogs/PKDialogHooks.h"
#include "workout/document/PKWorkoutDocument.h"

void registerOnline()
{
    registerClass<PKPostUsageThread>("PKPostUsageThread");
    registerClass<PACobaltMeadowsThread>("PACobaltMeadowsThread");

    // For a document that is no workout the cast gives null, and the answer is false.
    coreHooks().hasServiceNews = [](const PKDocumentBase& document) {
        const auto* const workout = dynamic_cast<const PKWorkoutDocument*>(&document);
        return workout && hasServiceNews(*workout);
    };

    PKDialogHooks& hooks = dialogHooks();
    hooks.runFirstTimeDialog = runFirstTimeDialog;
    hooks.runPreferencesDialog = runPreferencesDialog;
    hooks.runAboutDialog = runAboutDialog;
    hooks.runLinkAthleteDialog = runLinkAthleteDialog;
}
