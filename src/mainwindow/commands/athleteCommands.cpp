/*
 * Creates, deletes and resets athletes from the main window, and leads back from an athlete to the
 * library. Deleting has two steps: deleteAthlete takes the athlete out of the cached list and
 * posts an action with the file's path, and moveAthleteToTrash later moves the folder for such a
 * path. Commands that change the library or an athlete send a change notice, so that the lists
 * follow. The two destructive commands ask first and go on only when the first button is chosen.
 */
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "athlete/newAthleteName.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/import/athleteChoice.h"
#include "mainwindow/mainbar/PKMainBarWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/untakenClicks.h"

#include <algorithm>

namespace {

// Tries the plain last name, then "#2", "#3" and so on, and returns the first that is free. With
// the plain name and "#3" taken, it returns "#2", so gaps are filled. The loop needs no upper
// limit, as the list of athletes is finite.
std::string freeLastName(const PKHomeDocument::Athletes& athletes)
{
    const auto& app = *PKApp::current();
    for (unsigned number = 1;; ++number) {
        const std::string name
            = number == 1 ? std::string(newLastName) : formatString("%s #%u", newLastName, number);
        // A name is taken only when first and last name both match, ignoring case. The same last
        // name under another first name does not count.
        if (std::ranges::none_of(athletes, [&](const auto& athlete) {
                return app.compareNoCase(athlete->firstName, newFirstName) == 0
                    && app.compareNoCase(athlete->lastName, name) == 0;
            }))
            return name;
    }
}

bool mayDeleteAthlete(const PKAthleteCacheItem& athlete)
{
    auto& app = *PKApp::current();
    const std::vector<AthleteChoice> choices = athleteChoices();
    // Names the athlete by the label she has among the athlete choices, found by unique name, and
    // by her plain name when she is not among them.
    const auto choice = std::ranges::find(choices, athlete.uniqueName(), &AthleteChoice::uniqueName);
    const std::string name = choice == choices.end() ? athlete.athleteName() : choice->label;
    return app.alert(formatString("Delete %s?", name),
               formatString("This action will move %s, including all workouts and associated data, to %s.\n\n"
                            "Are you sure you want to delete %s?",
                   name, trashFolderForDocument(*app.homeDocument()), name),
               "Delete|Cancel")
        == 0;
}

bool mayResetRanges(const std::string& name)
{
    return PKApp::current()->alert("Reset Athlete Ranges to Default",
               formatString(
                   "Click the Reset button to delete the athlete ranges for %s and restore the default "
                   "ranges. Click the Cancel button to cancel.",
                   name),
               "Reset|Cancel")
        == 0;
}

} // namespace

void PKRootWidget::newAthlete(std::string_view)
{
    auto& app = *PKApp::current();
    PKHomeDocument& home = *app.homeDocument();
    const std::string lastName = freeLastName(home.athletes());
    // Has two uses: after success it is the handle that closes the new document, after failure it
    // is what the log prints as the reason.
    std::string handle;
    PKAthleteDocument* const athlete = home.addAthlete(lastName, newFirstName, handle);
    if (!athlete) {
        app.log("Unable to create a new athlete. %s", handle);
        app.alert(
            "ZEQ4 Error", "An error occurred trying to create a new athlete. Please report this bug.", {});
        return;
    }
    // Copied before the document is closed, as the pointer must not be used after that.
    const std::string key = athlete->relativePath();
    athlete->closeDocument(handle);
    // Remembered before the notice goes out, because the explorer restores its selection while it
    // lists again, and the new row exists only from then on.
    setRememberedSelection(key);
    home.sendDocumentChanged();
    selectInExplorer(key);
}

// Deletes the selected athlete, also when her file does not open.
void PKRootWidget::deleteAthlete(std::string_view)
{
    auto& app = *PKApp::current();
    PKHomeDocument& home = *app.homeDocument();
    const auto selected = explorer().selectedItems();
    // The key of a selected row is an athlete's path only while the explorer shows the library.
    // Otherwise this stays null and the command does nothing.
    const auto athlete = explorer().document() == &home && !selected.empty()
        ? home.findAthleteByPath(selected.front()->key())
        : nullptr;
    // The window may be closed while the question is open. This is tested right after the answer,
    // before a member is touched.
    const auto alive = life().watch();
    if (!athlete || !mayDeleteAthlete(*athlete) || !alive)
        return;
    app.log("User wants to delete athlete %s", athlete->athleteName());

    // Read before the removal, while the selected row still exists.
    const int row = explorer().selectedRow();
    home.safeRemoveAthleteFromCache(athlete->relativePath);
    home.sendDocumentChanged();
    // The next athlete moves up into the freed row, so the same index is selected. With five rows,
    // deleting row 1 selects row 1 again; deleting row 4 leaves four rows, and row 3 is selected.
    if (const int count = explorer().rowCount(); count > 0 && explorer().document() == &home)
        explorer().selectRow(row >= 0 && row < count ? row : count - 1);
    // The folder moves later, as it cannot while the pane has the athlete open.
    postAction(name(), "deleteathlete", app.joinPath(home.folderPath(), athlete->relativePath));
}

// Takes the full path of the athlete's file and ignores a path with another extension. The library
// wants it relative to its own folder.
void PKRootWidget::moveAthleteToTrash(std::string_view path)
{
    auto& app = *PKApp::current();
    if (app.fileExtension(path) != athleteExtension)
        return;
    PKHomeDocument& home = *app.homeDocument();
    std::string error;
    const bool isMoved = home.moveAthleteToTrash(app.relativePath(path, home.folderPath()), error);
    // Needed after a failed move too, as deleteAthlete has already taken the athlete out of the
    // cached list.
    home.startUpdateDocument();
    if (isMoved) {
        app.log("Moved athlete to trash %s", path);
        home.setModified(true);
        return;
    }
    home.sendDocumentChanged(); // lists her again
    app.showError(formatString("Unable to move %s to the trash. %s", app.parentFolder(path), error));
}

void PKRootWidget::showAthleteMenu(std::string_view)
{
    PKPopupMenu menu("athletemenu");
    menu.addItem("defaultranges", "Reset Athlete Ranges...", document() ? 0 : PKMenuItem::disabled);
    menu.popup(*this, PKApp::current()->cursorPosition(this));
}

void PKRootWidget::onAthletemenuClicked(std::string_view key)
{
    if (key != "defaultranges")
        return reportUntakenClick("athletemenu", key);
    if (!currentAthleteDocument())
        return;
    // Holds the document open by itself, so that the athlete stays valid while the question is on
    // the screen, whatever the pane shows by then.
    const OpenedDocument<PKAthleteDocument> athlete(currentAthleteDocument()->path());
    if (!athlete || !mayResetRanges(athlete->athleteName()))
        return;
    // The order matters: deleting after the defaults were added would delete those as well.
    athlete->deleteAllRanges();
    athlete->addDefaultAthleteRanges();
    saveChanged(*athlete);
    athlete->startUpdateDocument();
    athlete->sendDocumentChanged();
}

// Selects her in the library, where an import may have left somebody else selected.
void PKRootWidget::onBackButtonClicked(std::string_view)
{
    const auto& app = *PKApp::current();
    // The text is the parent document's path, a tab, and the path of the row to select in it. A
    // document without a parent, such as the library, leaves the click without effect.
    if (const PKDocumentBase* const place = explorer().document(); place && place->parentDocument())
        exploreForUser(formatString("%s\t%s", app.toUniformPath(place->parentDocument()->path()),
            app.toUniformPath(place->relativePath())));
}

void PKRootWidget::openTileDialog(TileDialog run)
{
    // Done before the athlete is looked up, so the highlight goes even when there is no athlete
    // and no dialog opens.
    _mainBar.unhighlightTiles();
    if (PKAthleteDocument* const athlete = currentAthleteDocument())
        run(this, *athlete);
}

void PKRootWidget::onSyncCompleted(std::string_view)
{
    if (PKHomeDocument* const home = PKApp::current()->homeDocument())
        home->startUpdateDocument();
}
