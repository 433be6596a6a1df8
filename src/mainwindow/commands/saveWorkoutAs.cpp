/*
 * Saves a workout, or the device's file kept inside it, to a place that the user picks. Both
 * commands run the export dialog, check the target with mayWriteTo, and hand finished bytes to the
 * export hook. The bytes are complete before the target is touched, so an export that fails leaves
 * an existing file as it was.
 */
#include "mainwindow/commands/saveWorkoutAs.h"

#include "core/app/PKCoreHooks.h"
#include "core/encoding/PKWriter.h"
#include "mainwindow/commands/PKExportPage.h"
#include "mainwindow/mayReplaceFile.h"
#include "workout/document/PKWorkoutDocument.h"

namespace {

// The first type is the one that the dialog offers. exportPWX writes neither planned values nor a
// description, which is all that a plan has.
std::string fileTypesFor(const PKWorkoutDocument& workout)
{
    // Each entry is a type and its label. The type comes back from the dialog and picks the
    // exporter in bytesOfWorkout.
    constexpr std::string_view pwx = "pwx|CobaltMeadows PWX (.pwx)", zeq4 = "zeq4|ZEQ4 (.zeq4)";
    const bool isRecording = workout.isRecording();
    return formatString("%s|%s|txt|Fixed-width text (.txt)|csv|CSV (.csv)", isRecording ? pwx : zeq4,
        isRecording ? zeq4 : pwx);
}

constexpr std::pair<std::string_view, bool (PKWorkoutDocument::*)(PKWriter&) const> workoutExporters[] = {
    { "pwx", &PKWorkoutDocument::exportPWX },
    { "txt", &PKWorkoutDocument::exportText },
    { "csv", &PKWorkoutDocument::exportCSV },
};

[[nodiscard]] bool bytesOfWorkout(
    PKWorkoutDocument& workout, std::string_view type, std::string& bytes, std::string& error)
{
    // A type in the table is written to memory by its exporter. Any other type, which is zeq4
    // among those offered, falls through to the workout's own file, which is saved and then read
    // back.
    for (const auto& [exportedType, exportTo] : workoutExporters) {
        if (type != exportedType)
            continue;
        PKMemoryWriter writer;
        const bool isWhole = (workout.*exportTo)(writer);
        bytes = writer.takeBytes();
        return isWhole;
    }
    // Saves even an unmodified workout: a save that was started may not have reached the disk yet.
    return workout.saveDocumentNow(error) && PKApp::current()->readFile(workout.path(), bytes, error);
}

void showSaveFailure(std::string_view target, std::string_view reason)
{
    PKApp::current()->showError(formatString("Unable to save %s. %s", target, reason));
}

// Refuses the workout's own file, however its path is spelled, as an export would overwrite the
// open document. A target that does not exist is free; another existing file needs the user's
// consent.
bool mayWriteTo(std::string_view target, const PKWorkoutDocument& workout)
{
    const auto& app = *PKApp::current();
    if (!app.isSameExistingPath(target, workout.path()))
        return !app.fileExists(target) || mayReplaceFile(app.fileName(target));
    showSaveFailure(target, "It is the workout's own file.");
    return false;
}

} // namespace

void saveWorkoutAs(PKWidgetBase& parent, PKWorkoutDocument& workout)
{
    std::string target, type, bytes, error;
    // Cancelling the dialog skips the check of the target, so no second question follows.
    if (!runExportDialog(&parent, formatString("Save %s As", workout.documentTitle()), workout.path(),
            fileTypesFor(workout), target, type)
        || !mayWriteTo(target, workout))
        return;
    if (!bytesOfWorkout(workout, type, bytes, error) || !coreHooks().exportFile(target, bytes, error))
        showSaveFailure(target, error);
}

// Both the type and the data must be there: the type serves as the extension that the dialog
// offers.
bool hasOriginalFile(const PKWorkoutDocument& workout)
{
    return !workout.originalFileType().empty() && !workout.originalFileData().value_or("").empty();
}

void saveOriginalAs(PKWidgetBase& parent, const PKWorkoutDocument& workout)
{
    if (!hasOriginalFile(workout))
        return;
    const std::string bytes = workout.originalFileData().value_or("");
    std::string target, type = workout.originalFileType(), error;
    // The list offers only the original's own type, as these bytes are written without conversion.
    if (!runExportDialog(&parent, formatString("Save Original %s As", workout.documentTitle()),
            workout.path(), formatString("%s|Original File (.%s)", type, type), target, type)
        || !mayWriteTo(target, workout))
        return;
    if (!coreHooks().exportFile(target, bytes, error))
        showSaveFailure(target, error);
}
