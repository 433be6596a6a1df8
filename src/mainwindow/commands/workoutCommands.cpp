/*
 * Creates and deletes workouts and runs the workout menu. Deleting goes two ways after the
 * question: a workout that opens is marked for the trash and its file moves once nobody holds it,
 * while one that does not open has its file moved at once. Both ways note the deletion for the
 * service, move the selection off the row, and only then take the workout out of the athlete's
 * list. The athlete and the workout are held open while a dialog runs, because the pane may move
 * on meanwhile.
 */
#include "panels/calendar/workoutCommands.h"

#include "athlete/athleteLink.h"
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/documents/saveChanged.h"
#include "mainwindow/commands/saveWorkoutAs.h"
#include "mainwindow/explorer/PKExplorerWidget.h"
#include "mainwindow/root/PKRootWidget.h"
#include "widgets/menus/PKPopupMenu.h"
#include "widgets/untakenClicks.h"
#include "workout/document/PKWorkoutDocument.h"

#include <algorithm>

namespace {

// Picks today, or the day after the last workout if that is today or later. With today the 12th, a
// last workout on the 10th gives the 12th, one on the 12th gives the 13th, and one planned for the
// 15th gives the 16th.
PKDate dayOfNewWorkout(const PKAthleteDocument& athlete)
{
    const PKDate last = athlete.lastWorkoutDate(), today = PKApp::current()->now().date;
    return last < today ? today : last + 1;
}

// The workout of the selected row, also when its file does not open.
PKWorkouts::Item selectedWorkout(const PKExplorerWidget& explorer)
{
    const auto* const athlete = dynamic_cast<const PKAthleteDocument*>(explorer.document());
    const auto selected = explorer.selectedItems();
    return athlete && !selected.empty() ? athlete->findWorkoutByPath(selected.front()->key()) : nullptr;
}

bool mayDeleteWorkout(const PKAthleteDocument& athlete, const std::string& title)
{
    return PKApp::current()->alert(formatString("Delete %s?", title),
               formatString(
                   "This action will move the workout %s to %s.\n\nAre you sure you want to delete %s?",
                   title, trashFolderForDocument(athlete), title),
               "Delete|Cancel")
        == 0;
}

// Has the next sync delete the workout on the service, too: else it would bring the workout back.
void markDeletedAtService(PKAthleteDocument& athlete, const PKWorkoutFields& deleted)
{
    const int id = deleted.serviceWorkoutId;
    // Without an id there is nothing at the service to delete.
    if (id == 0)
        return;
    PKApp::current()->log("Marking workout to be deleted from CobaltMeadows %d (%s on %s)", id,
        athlete.athleteName(), deleted.start.longDateTimeString());
    athlete.editFields([&](PKAthleteFields& fields) {
        // Keeps each id in the list once, even if the workout is deleted again after a return from
        // the trash.
        if (std::ranges::count(fields.deletedServiceWorkoutIds, id) == 0)
            fields.deletedServiceWorkoutIds.push_back(id);
        // Goes with the id to the service: the last modification that was known here. A repeated
        // deletion replaces the older value.
        fields.deletionsToSend[id] = deleted.serviceSnapshot.lastModification;
    });
}

// Acts only if the explorer lists this athlete and its first selected row is this workout; any
// other selection stays. Has to run while the workout is still listed, as it counts from its row.
void moveSelectionOff(
    PKExplorerWidget& explorer, const PKAthleteDocument& athlete, const std::string& workout)
{
    const auto selected = explorer.selectedItems();
    if (explorer.document() != &athlete || selected.empty()
        || PKApp::current()->comparePaths(selected.front()->key(), workout) != 0)
        return;
    const int row = explorer.selectedRow();
    // Prefers the row below. Of five rows, row 2 leads to 3, and the last, row 4, leads to 3 as
    // well. A lone row 0 gives -1, which is no row.
    explorer.selectRow(row + 1 < explorer.rowCount() ? row + 1 : row - 1);
}

void takeFromList(PKAthleteDocument& athlete, const std::string& workout, const PKDateTime& start)
{
    athlete.safeRemoveWorkoutFromCache(workout);
    // Ranges of dates that include this start have counted the workout, so their results no longer
    // hold.
    athlete.invalidateRangesContaining(start);
    // The shortened list is saved before the notice and the update go out.
    saveChanged(athlete);
    athlete.sendDocumentChanged();
    athlete.startUpdateDocument();
}

void markAllRead(PKAthleteDocument& athlete)
{
    // The count of workouts that changed. With none, the file is not written and no lists are fed
    // again.
    if (athlete.setWorkoutRead({}) == 0)
        return;
    saveChanged(athlete);
    athlete.sendDocumentChanged();
}

} // namespace

void PKRootWidget::newWorkout(std::string_view)
{
    auto* const athlete = dynamic_cast<PKAthleteDocument*>(explorer().document());
    if (!athlete)
        return;
    std::string error;
    const std::string path = addWorkoutOnDay(*athlete, dayOfNewWorkout(*athlete), error);
    // An empty path is the sign of failure, and the error then holds the reason.
    if (path.empty())
        return PKApp::current()->showError(formatString("Unable to create a new workout. %s", error));
    // As with a new athlete, remembered before the notice so that the relisting finds it.
    setRememberedSelection(path);
    athlete->sendDocumentChanged();
    selectInExplorer(path);
}

void PKRootWidget::deleteWorkout(std::string_view)
{
    const auto listed = selectedWorkout(explorer());
    if (!listed)
        return;
    auto& app = *PKApp::current();
    // A hold of its own, beside the explorer's, keeps the athlete open while the question waits
    // for its answer.
    const OpenedDocument<PKAthleteDocument> athlete(explorer().document()->path());
    const std::string path = app.joinPath(athlete->folderPath(), listed->path);
    // May fail to open. Then the title and the fields come from the list's entry instead.
    const OpenedDocument<PKWorkoutDocument> workout(path);
    const auto alive = life().watch();
    if (!mayDeleteWorkout(*athlete, workout ? workout->documentTitle() : listed->title()) || !alive)
        return;
    // The trash is made before the list and the service forget the workout, as its disk may be away.
    if (std::string error; !app.makeFolder(trashFolderForDocument(*athlete), error))
        return app.showError(formatString("Unable to move %s to the trash. %s", path, error));
    // A copy, so the log and the note for the service do not depend on which of the two sources it
    // came from.
    const PKWorkoutFields deleted = workout ? workout->fields() : listed->fields;
    app.log(
        "User wants to delete workout %d (%s)", deleted.serviceWorkoutId, deleted.start.longDateTimeString());
    if (!workout)
        return trashUnreadableWorkout(*athlete, *listed);
    // Must precede trashWorkout, which unlinks the workout; the copied fields still have its id at
    // the service.
    markDeletedAtService(*athlete, deleted);
    trashWorkout(workout->path());
}

// For a workout whose file cannot be opened, so no document can carry the mark for the trash. The
// file is moved first, and a failure returns before the service or the list has changed. A file
// that is already missing counts as moved.
void PKRootWidget::trashUnreadableWorkout(PKAthleteDocument& athlete, const PKWorkoutCacheItem& workout)
{
    auto& app = *PKApp::current();
    const std::string path = app.joinPath(athlete.folderPath(), workout.path);
    if (std::string error; !app.isMissing(path) && !app.trashFile(path, error))
        return app.showError(formatString("Unable to move %s to the trash. %s", path, error));
    markDeletedAtService(athlete, workout.fields);
    // Lasts until the function returns, so it covers both the change of selection and the
    // relisting.
    const ProgramMove leaving(*this);
    moveSelectionOff(explorer(), athlete, workout.path);
    takeFromList(athlete, workout.path, workout.fields.start);
}

// Marks a workout for the trash. Its file moves when the last holder closes it: the pane, a chart's thread or
// an update.
void PKRootWidget::trashWorkout(std::string_view path)
{
    const OpenedDocument<PKWorkoutDocument> workout(path);
    // Null if the workout does not open or belongs to no athlete; then nothing is done.
    PKAthleteDocument* const athlete = workout ? workout->athleteDocument() : nullptr;
    if (!athlete)
        return;
    const ProgramMove leaving(*this);
    moveSelectionOff(explorer(), *athlete, workout->relativePath());
    workout->setDisposition("trash"); // first, or a save of it would put it back into her list
    unlinkWorkout(*workout, *athlete); // somebody may take it out of the trash
    takeFromList(*athlete, workout->relativePath(), workout->startDateTime());
}

void PKRootWidget::showWorkoutMenu(std::string_view)
{
    const auto* const workout = dynamic_cast<const PKWorkoutDocument*>(document());
    // The name ties the menu to onWorkoutmenuClicked, which compares the keys given here.
    PKPopupMenu menu("workoutmenu");
    menu.addItem("saveas", "Save Workout As...", workout ? 0 : PKMenuItem::disabled);
    menu.addItem("saveoriginalas", "Save Original As...",
        workout && hasOriginalFile(*workout) ? 0 : PKMenuItem::disabled);
    menu.addSeparator();
    menu.addItem("markallread", "Mark all workouts read");
    menu.popup(*this, PKApp::current()->cursorPosition(this));
}

void PKRootWidget::onWorkoutmenuClicked(std::string_view key)
{
    // Takes in a value still being typed, so that the saved copy has it.
    commitPending();
    // Keeps the shown workout open through the save dialogs, as saveWorkoutAs and saveOriginalAs
    // require of their caller.
    const auto workout = holdShown<PKWorkoutDocument>();
    auto* const athlete = dynamic_cast<PKAthleteDocument*>(explorer().document());
    if (key == "markallread" && athlete)
        markAllRead(*athlete);
    else if (key == "saveas" && workout)
        saveWorkoutAs(*this, *workout);
    else if (key == "saveoriginalas" && workout)
        saveOriginalAs(*this, *workout);
    else
        reportUntakenClick("workoutmenu", key);
}
