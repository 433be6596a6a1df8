/*
 * Finds the user's library at start, locks it and opens its home document. When the settings name
 * no folder, the newest library in Documents is written into them first; without one, the function
 * ends with true and nothing locked or opened. After that it loops: a missing folder or a failed
 * opening becomes a question, and a folder chosen there reaches the next round through the
 * settings, not through a return value. The lock comes before the home document opens.
 */
#include "platform/app/openLibrary.h"

#include "athlete/library/PKHomeDocument.h"
#include "athlete/library/PKSettingsDocument.h"
#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "platform/files/libraryLock.h"

namespace {

constexpr std::string_view title = "ZEQ4";

std::string documentsFolder()
{
    auto& app = *PKApp::current();
    return app.parentFolder(app.newLibraryFolder());
}

// The newest library in Documents with a name that new ones get. A user who has lost the settings still has
// the library.
std::string newestLibrary()
{
    auto& app = *PKApp::current();
    std::string newest;
    PKDateTime lastUse;
    for (const PKFileAttributes& entry : app.listFolder(documentsFolder(), {}, 0, ListKinds::Folders)) {
        const std::string folder = app.joinPath(documentsFolder(), entry.path);
        // "ZEQ4" and "ZEQ4(2)" pass, "ZEQ4 old" does not. The disk is asked last, for fitting
        // names alone.
        if ((entry.path != "ZEQ4" && !entry.path.starts_with("ZEQ4(")) || !holdsLibrary(folder))
            continue;
        PKFileAttributes home;
        app.fileAttributes(app.joinPath(folder, homeFileName), home);
        // The first library counts whatever its time, as lastUse is not set yet. Of two equal
        // times the one listed first stays.
        if (newest.empty() || lastUse < home.modified) {
            newest = folder;
            lastUse = home.modified;
        }
    }
    return newest;
}

void nameLibrary(const std::string& folder)
{
    PKSettingsDocument& settings = *PKApp::current()->settingsDocument();
    settings.setDataLocation(folder);
    PKApp::current()->log("The library was found in %s", folder);
    // A failed save is logged and no more: this run goes on with the location set above.
    if (std::string error; !settings.saveDocumentNow(error))
        PKApp::current()->log("Error saving %s: %s", settings.path(), error);
}

// Locks the library. False when another program has it, and the user chooses to quit.
bool takeLibrary(const std::string& folder)
{
    // In the order of the buttons, as alert returns their position. Escape, or an alert that
    // nobody attends, gives the last one: 1, Quit.
    enum Answer { OpenAnyway, Quit };
    auto& app = *PKApp::current();
    std::string place;
    std::string_view reason
        = "Quit it there first. \"Open Anyway\" is for a computer that was switched off meanwhile.";
    while (!lockLibrary(folder, place)) {
        const int answer = app.alert(
            title, formatString("The library is open in ZEQ4 on %s. %s", place, reason), "Open Anyway|Quit");
        if (answer != OpenAnyway)
            return false;
        // When this fails, the loop tries the plain lock again before it asks, so a library
        // released meanwhile opens without another question.
        if (takeOverLibrary(folder))
            return true;
        reason = "Quit it there first: on one computer it opens only once.";
    }
    return true;
}

// The values are button positions too, 0 to 2, so a new button must go into both lists at the same
// place.
enum class Choice { OtherFolder, NewLibrary, Quit };

// Asks what to do about a library that does not open. Where the user chooses another folder, the settings
// name it afterwards.
Choice askForLibrary(const std::string& question)
{
    auto& app = *PKApp::current();
    const std::string place = app.settingsDocument()->dataLocation();
    const bool wasThere = holdsLibrary(place);
    std::string refusal;
    while (true) {
        const auto choice
            = Choice(app.alert(title, refusal + question, "Choose Folder...|New Library...|Quit"));
        // A user who has connected the disk meanwhile need not look for the folder.
        const bool isBack = !wasThere && holdsLibrary(place);
        // With the disk back, OtherFolder returns with the settings unchanged, and openLibrary
        // tries the same folder again.
        if (choice != Choice::OtherFolder || isBack)
            return choice;
        const std::string folder = app.folderDialog("Choose the Library Folder", documentsFolder());
        if (!folder.empty() && holdsLibrary(folder)) {
            nameLibrary(folder);
            return choice;
        }
        // A cancelled folder dialog is no error: the question returns without a refusal before it.
        refusal = folder.empty() ? "" : formatString("%s is not a valid ZEQ4 data store.\n\n", folder);
    }
}

} // namespace

bool openLibrary()
{
    auto& app = *PKApp::current();
    const PKSettingsDocument& settings = *app.settingsDocument();
    if (settings.nextDataLocation().empty()) {
        const std::string newest = newestLibrary();
        if (newest.empty())
            return true;
        nameLibrary(newest);
    }
    while (true) {
        const std::string folder = settings.dataLocation();
        std::string question;
        if (!holdsLibrary(folder)) {
            question = formatString("The library folder %s is not there. Is its disk connected? If not, "
                                    "connect it, and click \"Choose Folder...\".",
                folder);
        } else {
            if (!takeLibrary(folder))
                return false;
            if (app.openHomeDocument()) {
                app.homeDocument()->fillEmptyChartLibrary();
                app.homeDocument()->addUsageRecord();
                return true;
            }
            // The next round may lock another folder, so this lock must not outlast the failed
            // opening.
            unlockLibrary();
            question = formatString("Unable to open the library %s.", folder);
        }
        if (const Choice choice = askForLibrary(question); choice != Choice::OtherFolder)
            return choice == Choice::NewLibrary;
    }
}
