/*
 * Registers workouts as a kind of document, and takes a workout into and out of the document tree.
 * A new one is saved in two stages: its name is found and claimed under the document mutex, and
 * its file is written after that lock is released. The caller's string carries the outcome, which
 * is the tree handle on success and the error message on failure.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKDocumentHost.h"
#include "core/documents/PKDocumentKind.h"
#include "core/objects/PKClassRegistry.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/workoutFileNames.h"

void registerWorkoutDocumentKind()
{
    registerClass<PKWorkoutDocument>("PAWorkoutDocument"); // in memory, without a file
    registerDocumentKind({ .name = "Workout",
        .extension = workoutExtension,
        .create = []() -> std::unique_ptr<PKDocumentBase> { return std::make_unique<PKWorkoutDocument>(); },
        .findParent = findOwningAthlete,
        .isListed = true,
        .parentFollowsSaves = true,
        .takesWhatIsMissing = true });
}

bool PKWorkoutDocument::saveDocumentAsNew(std::string& handle)
{
    auto& app = *PKApp::current();
    const auto* athlete = parentDocument();
    if (!athlete) {
        handle = "The workout belongs to no athlete.";
        return false;
    }
    const PKDateTime start = startDateTime();
    // One folder for each year of the start, inside the athlete's: a ride of 2023 goes to "2023".
    const std::string folder = app.joinPath(athlete->folderPath(), formatString("%04u", start.date.year()));
    const std::string stem = workoutFileStem(athlete->relativeDirectory(), start);
    constexpr unsigned mostFiles = 1000;
    {
        // Nobody else may take the name between the search and its use.
        PKUniqueLock lock("PKWorkoutDocument::saveDocumentAsNew", app.documentMutex());
        std::string path;
        for (unsigned number = 1; number <= mostFiles && path.empty(); ++number) {
            path = app.joinPath(folder, numberedFileName(stem, number, workoutExtension));
            // An open document may hold a path that has no file yet, so both are asked. Emptying
            // the path keeps the search going: with numbers 1 and 2 taken, 3 ends it.
            if (app.fileExists(path) || app.findOpenDocument(path))
                path.clear();
        }
        if (path.empty()) {
            handle = formatString("Unable to generate a unique filename for %s.", stem);
            return false;
        }
        setPath(path);
        if (host())
            host()->expectNewFile();
        handle = addHandleToTree({});
    }
    std::string error;
    if (saveDocumentNow(error))
        return true;
    // The handle must leave the workout and each of its ancestors before the message overwrites
    // it.
    for (PKDocumentBase* open = this; open; open = open->parentDocument())
        open->removeHandle(handle);
    handle = error;
    return false;
}

void PKWorkoutDocument::discardDocument()
{
    if (auto* parent = parentDocument())
        parent->removeChildDocument(*this);
    // A workout that was made without the document store is destroyed by its maker.
    if (host())
        const auto discarded = host()->disconnect(false);
}
