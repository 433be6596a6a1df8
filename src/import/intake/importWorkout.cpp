#include "athlete/athleteLink.h"
#include "athlete/document/PKAthleteDocument.h"
#include "athlete/unreadableWorkouts.h"
#include "core/documents/OpenedDocument.h"
#include "core/documents/PKDocumentHost.h"
#include "core/documents/PKDocumentKind.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/text/countOf.h"
#include "core/text/paragraphs.h"
#include "import/intake/duplicates.h"
#include "import/intake/PKImportFilesThread.h"
#include "import/intake/plans.h"
#include "import/intake/sideFiles.h"
#include "import/intake/WaitingRecording.h"
#include "workout/serviceLink.h"
#include "workout/workoutFileNames.h"

#include <algorithm>
#include <iterator>

namespace {

void fillMissing(PKWorkoutTotals& totals, const PKWorkoutTotals& others)
{
    for (const auto total : { &PKWorkoutTotals::stress, &PKWorkoutTotals::duration,
             &PKWorkoutTotals::distance, &PKWorkoutTotals::work })
        if (isMissingValue(totals.*total))
            totals.*total = others.*total;
}

// A note that she has changed since she got the plan stays one, and says what both say: of two, one would
// come back to her.
void addNotes(std::vector<PKWorkoutNote>& notes, const std::vector<PKWorkoutNote>& others)
{
    std::ranges::copy(notesNotIn(notes, others), std::back_inserter(notes));
    for (PKWorkoutNote& note : notes) {
        const auto hers = std::ranges::find(others, note.name(), &PKWorkoutNote::name);
        if (hers != others.end())
            note.setText(joinParagraphs(hers->text(), paragraphsNotIn({ hers->text() }, note.text())));
    }
}

// What somebody has typed in the workout, or on its device, joins what the plan says. The title and the code
// that she has given a ZEQ4 workout win. Her text stands first: below the coach's it would be taken for his.
void addWhatWasTyped(PKWorkoutFields& plan, const PKWorkoutFields& workout, bool isZeq4File)
{
    for (const auto text : { &PKWorkoutFields::title, &PKWorkoutFields::code })
        if ((plan.*text).empty() || (isZeq4File && !(workout.*text).empty()))
            plan.*text = workout.*text;
    plan.description = plan.description.empty()
        ? workout.description
        : joinParagraphs(paragraphsNotIn({ plan.description }, workout.description), plan.description);
    fillMissing(plan.planned, workout.planned);
    fillMissing(plan.completed, workout.completed);
}

void takeServiceLink(PKWorkoutFields& plan, std::vector<PKWorkoutNote>& notes, const PKWorkoutFields& workout)
{
    const int athleteId = workout.serviceAthleteId ? workout.serviceAthleteId : plan.serviceAthleteId;
    if (workout.serviceWorkoutId != 0 && workout.serviceWorkoutId != plan.serviceWorkoutId) {
        linkToRecord(plan, notes, workout.serviceWorkoutId, athleteId);
        plan.serviceSnapshot = workout.serviceSnapshot;
        plan.serviceHasDeviceFile = workout.serviceHasDeviceFile;
    }
    plan.serviceAthleteId = athleteId;
}

// Edits a workout of the library and saves it. When that fails, the workout is as it was.
bool editAndSave(PKWorkoutDocument& workout, const std::function<void()>& edit, std::string& error)
{
    const bool wasModified = workout.isModified();
    PKMemoryWriter before(workout.path());
    if (!workout.writeDocument(before)) {
        error = "Unable to write the contents.";
        return false;
    }
    edit();
    const bool isSaved = workout.saveDocumentNow(error);
    if (!isSaved) {
        PKMemoryReader reader(before.bytes(), workout.path());
        std::string ignored;
        (void)workout.loadDocument(reader, workoutExtension, ignored);
        workout.setModified(wasModified);
    }
    workout.postDocumentChanged(); // she may be looking at it
    return isSaved;
}

// The plan keeps its name and everything that its coach wrote. When it cannot be saved it is a plan again.
bool saveIntoPlan(PKWorkoutDocument& plan, const WaitingRecording& workout, std::string& error)
{
    const auto fill = [&] {
        plan.copySensorDataFrom(*workout);
        plan.setStartDateTime(workout->startDateTime());
        plan.editFieldsAndNotes([&, theirs = workout->fields(), theirNotes = workout->notes()](
                                    PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
            takeServiceLink(fields, notes, theirs);
            addWhatWasTyped(fields, theirs, workout.isZeq4File());
            addNotes(notes, theirNotes);
            return true;
        });
        plan.fastUpdateDocument();
    };
    return editAndSave(plan, fill, error);
}

// Adds the notes that a known workout lacks, and a title and a description where it has none. What is there
// stays as it is, also a note that somebody has changed since. Answers whether it lacked anything.
bool addMissingWords(PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes,
    const PKWorkoutFields& theirs, const std::vector<PKWorkoutNote>& theirNotes)
{
    const std::vector<PKWorkoutNote> missing = notesNotIn(notes, theirNotes);
    std::ranges::copy(missing, std::back_inserter(notes));
    bool isChanged = !missing.empty();
    for (const auto text : { &PKWorkoutFields::title, &PKWorkoutFields::description })
        if ((fields.*text).empty() && !(theirs.*text).empty()) {
            fields.*text = theirs.*text;
            isChanged = true;
        }
    return isChanged;
}

enum class Words { Known, Taken, NotSaved };

// A coach writes on her ride and gives her its ZEQ4 file, or she writes and gives it to him: the ride is
// known, the words are new.
Words takeWords(const std::string& path, const PKWorkoutDocument& workout, std::string& error)
{
    const OpenedDocument<PKWorkoutDocument> known(path);
    if (!known) {
        error = known.error();
        return Words::NotSaved;
    }
    const auto add = [theirs = workout.fields(), theirNotes = workout.notes()](
                         PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
        return addMissingWords(fields, notes, theirs, theirNotes);
    };
    PKWorkoutFields fields = known->fields();
    std::vector<PKWorkoutNote> notes = known->notes();
    if (!add(fields, notes))
        return Words::Known;
    return editAndSave(
               *known, [&] { known->editFieldsAndNotes(add); }, error)
        ? Words::Taken
        : Words::NotSaved;
}

// Puts aside a damaged workout of the recording's name that the duplicate test cannot find: her list may lack
// it after her file came back from a backup. It would be complained of at every start.
bool clearUnlistedDamage(
    const PKAthleteDocument& athlete, const std::string& relativePath, std::string& error)
{
    const std::string path = PKApp::current()->joinPath(athlete.folderPath(), relativePath);
    return athlete.findWorkoutByPath(relativePath) || !PKApp::current()->fileExists(path)
        || !isDamagedWorkout(path) || putDamagedWorkoutAside(path, error);
}

bool saveAsNewWorkout(
    PKWorkoutDocument& workout, const std::string& folder, std::string_view stem, std::string& error)
{
    constexpr unsigned mostNames = 100;
    auto& app = *PKApp::current();
    workout.fastUpdateDocument();
    for (unsigned number = 1; number <= mostNames; ++number) {
        const std::string path = app.joinPath(folder, numberedFileName(stem, number, workoutExtension));
        if (!app.isMissing(path) || app.findOpenDocument(path))
            continue;
        workout.setPath(path);
        workout.host()->expectNewFile();
        if (workout.saveDocumentNow(error))
            return true;
        if (!app.fileExists(path))
            return false;
    }
    error = "Unable to make a unique filename.";
    return false;
}

// A device's clock may be wrong. A plan may be for the race of the year after the next.
std::string reasonAgainstDate(const PKWorkoutDocument& workout, std::string_view fileName)
{
    constexpr uint32_t twoYears = 2 * 366;
    const uint32_t mostDaysAhead = workout.isPlan() ? twoYears : 90;
    const PKDate day = workout.startDateTime().date;
    if (day >= PKDate(1980, 1, 1) && day.dayNumber() <= PKDate::today().dayNumber() + mostDaysAhead)
        return {};
    return formatString("Invalid date %s for %s", day.friendlyDateString(), fileName);
}

// What the user reads when the duplicate in the library is not the whole workout: it may have been cut off,
// or recorded without the power meter. Empty when less than a minute is missing.
std::string reasonAgainstPartOfWorkout(const KnownWorkout& known)
{
    const int minutes = int(known.missingTime / 60);
    const std::string less = countOf(unsigned(std::abs(minutes)), "minute") + " less";
    std::vector<std::string> missing;
    if (minutes > 0)
        missing.push_back(less + " of it");
    if (known.lacksPower)
        missing.push_back("without its power");
    return missing.empty()
        ? std::string()
        : formatString(
            "The library has this workout already, but %s. To have %s, delete that one first, with "
            "all that was written on it, and import this again.",
            joinStrings(" and ", missing), minutes < 0 ? "the power, but " + less : "the whole");
}

} // namespace

std::optional<PKImportReport> PKImportFilesThread::importWorkoutFile(
    PKAthleteDocument& athlete, const std::string& name)
{
    using enum PKImportReport::Result;
    auto& app = *PKApp::current();
    const std::string importPath = app.joinPath(_importFolder, name);
    const auto refuse = [&](const std::string& reason, PKImportReport::Result result = Failed) {
        return PKImportReport { result, {}, name, reason, moveToFailFolder(importPath, reason) };
    };
    const auto postpone = [&](const std::string& reason) {
        return PKImportReport { Waiting, {}, name, reason, importPath };
    };

    const auto* kind = findDocumentKind(app.fileExtension(name));
    if (!kind || kind->extension != workoutExtension)
        return refuse(formatString("%s is not a recognized workout file.", name));
    const WaitingRecording workout(importPath);
    if (!workout) {
        PKImportReport report = refuse(workout.error());
        report.cause = reasonOfReader(report.path);
        return report;
    }
    if (workout.isZeq4File())
        unlinkWorkout(*workout, athlete); // it may be a copy, or come back from the trash long afterwards
    workout.applyWhatElseIsKnown();
    if (const std::string reason = reasonAgainstDate(*workout, name); !reason.empty())
        return refuse(reason);

    const std::string year = formatString("%04u", workout->startDateTime().date.year());
    const std::string folder = app.joinPath(athlete.folderPath(), year);
    std::string error;
    if (!app.makeFolder(folder, error))
        return postpone(formatString("Unable to create %s. %s", folder, error));
    KnownWorkout known;
    const DuplicateTest test = findDuplicate(athlete, workout, *this, known, error);
    if (test == DuplicateTest::Interrupted)
        return {};
    if (test == DuplicateTest::Failed)
        return postpone(error);
    if (test == DuplicateTest::Duplicate) {
        const Words words
            = workout.isFinishedZeq4File() ? takeWords(known.path, *workout, error) : Words::Known;
        if (words == Words::NotSaved)
            return postpone(error);
        PKImportReport report = refuse(formatString("Skipped DUPLICATE file %s%s", workout->documentTitle(),
                                           words == Words::Taken ? ", but for what was written on it" : ""),
            Duplicate);
        report.hasNewWords = words == Words::Taken;
        report.original = known.path;
        report.cause = reasonAgainstPartOfWorkout(known);
        return report;
    }

    // The start for which a workout was planned stays in its name: it may go on to the library with the plan.
    const std::string stem = workout.isFinishedZeq4File()
        ? workoutFileStem(athlete.relativeDirectory(), workout.plannedStart())
        : app.removeExtension(name);
    if (!clearUnlistedDamage(athlete, app.joinPath(year, numberedFileName(stem, 1, workoutExtension)), error))
        return postpone(error);

    const auto plan = openPlanFor(athlete, DoneWorkout(workout));
    const bool isSaved
        = plan ? saveIntoPlan(*plan, workout, error) : saveAsNewWorkout(*workout, folder, stem, error);
    if (!isSaved)
        return postpone(error);

    if (!app.deleteFile(importPath, error))
        app.log("IMPORT:         Error deleting file from import directory: %s", error);
    if (const std::string side = sideFilePath(importPath); app.fileExists(side))
        app.deleteFile(side, error);
    return PKImportReport { Imported, {}, name, {}, plan ? plan->path() : workout->path() };
}
