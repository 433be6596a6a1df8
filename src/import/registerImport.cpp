/*
 * Connects the import code to the rest of the program by filling tables of functions, and reads no
 * file itself while doing so. One table maps a format key to the PKWorkoutDocument method that
 * loads a whole workout; the other, in the core hooks, maps a key to a function that finds just
 * the start time. The remaining hooks cover file names, device files and older documents. Since
 * all of them are called later, registration has to come before the first file is read.
 */
#include "import/registerImport.h"

#include "athlete/document/PKAthleteDocument.h"
#include "athlete/library/PKHomeDocument.h"
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/app/PKDevice.h"
#include "core/encoding/PKReader.h"
#include "core/objects/PKClassRegistry.h"
#include "import/fit/fitFiles.h"
#include "import/formats/dateSniffers.h"
#include "import/intake/PKImportFilesThread.h"
#include "import/intake/PKScanFilesThread.h"
#include "import/older/olderFiles.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/workoutFileNames.h"

// For this program's own workouts, as from another library.
static bool nativeWorkoutDateTime(PKReader& reader, PKDateTime& start)
{
    // Loads the whole workout into a temporary document just to get its start. If loading fails,
    // start is left alone and the error text is dropped. If the workout loads but has no date,
    // start is overwritten with an unset value, so callers must go by the result.
    PKWorkoutDocument workout;
    std::string error;
    if (!workout.loadDocument(reader, workoutExtension, error))
        return false;
    start = workout.startDateTime();
    return start.isSet();
}

void registerImport()
{
    registerClass<PAImportFilesThread>("PAImportFilesThread");
    registerClass<PAScanFilesThread>("PAScanFilesThread");

    registerWorkoutReader("fit", &PKWorkoutDocument::loadFIT);
    registerWorkoutReader("csv", &PKWorkoutDocument::loadCSV);
    registerWorkoutReader("json", &PKWorkoutDocument::loadJSON);
    registerWorkoutReader("log", &PKWorkoutDocument::loadFactorLog);
    registerWorkoutReader("pwx", &PKWorkoutDocument::loadPWX);
    registerWorkoutReader("srm", &PKWorkoutDocument::loadSRM);
    registerWorkoutReader("tcx", &PKWorkoutDocument::loadTCX);
    registerWorkoutReader("zeq", &PKWorkoutDocument::loadZEQ);

    // CSV files are not among these, as they hold no date; their name may.
    PKCoreHooks& hooks = coreHooks();
    // The file's own contents come first; the name is tried only if they give no date.
    hooks.workoutDateSniffers["fit"] = [](PKReader& reader, PKDateTime& start) {
        return garminWorkoutDateTime(reader, start) || dateTimeFromDeviceFileName(reader.path(), start);
    };
    hooks.workoutDateSniffers["json"] = jsonWorkoutDateTime;
    hooks.workoutDateSniffers["log"] = factorLogWorkoutDateTime;
    hooks.workoutDateSniffers["pwx"] = pwxWorkoutDateTime;
    hooks.workoutDateSniffers["srm"] = srmWorkoutDateTime;
    hooks.workoutDateSniffers["tcx"] = tcxWorkoutDateTime;
    hooks.workoutDateSniffers["zeq"] = zeqWorkoutDateTime;
    // The key is the same constant that nativeWorkoutDateTime passes to loadDocument, so the two
    // stay in step.
    hooks.workoutDateSniffers[std::string(workoutExtension)] = nativeWorkoutDateTime;
    hooks.parseWorkoutFileName = parseWorkoutFileName;
    // The device is replaced only when an identity was found; on false it keeps its former value.
    hooks.readDeviceFile = [](std::string_view path, PKDevice& device) {
        const auto identity = garminDeviceinfo(path);
        if (identity)
            device = PKDevice(identity->make, identity->model, identity->serialNumber);
        return identity.has_value();
    };
    hooks.writeDeviceLevels = writePowerZones;
    // The hook's signature knows only the base document. The cast to a reference throws
    // std::bad_cast if a caller passes another kind of document.
    hooks.loadOlderAthlete = [](PKDocumentBase& athlete, PKReader& reader, std::string& error) {
        return loadZEQ3Athlete(dynamic_cast<PKAthleteDocument&>(athlete), reader, error);
    };
    hooks.loadOlderHome = [](PKDocumentBase& home, PKReader& reader, std::string& error) {
        return loadZEQApplicationFile(dynamic_cast<PKHomeDocument&>(home), reader, error);
    };
}
