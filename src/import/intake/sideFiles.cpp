#include "import/intake/sideFiles.h"

#include "core/app/PKApp.h"
#include "core/documents/PKHomeDocumentBase.h"
#include "core/encoding/PKJson.h"
#include "core/text/text.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/workoutFileNames.h"

constexpr std::string_view sideFileEnding = ".meta";
constexpr std::string_view firstStartMember = "firstDateTime";

static PKJson readSideFile(std::string_view path)
{
    const PKApp& app = *PKApp::current();
    const auto* home = app.homeBase();
    // Only the library has side files. A watch would be asked for all names of its folder to find none.
    if (!home || !app.isPathInFolder(path, home->folderPath()))
        return {};
    std::string text, error;
    PKJson side;
    if (!app.readFile(sideFilePath(path), text, error) || !side.parse(text))
        return {};
    return side;
}

std::string sideFilePath(std::string_view path)
{
    return std::string(path) + std::string(sideFileEnding);
}

bool isSideFile(std::string_view path)
{
    return equalsIgnoreCase(PKApp::current()->fileExtension(path), sideFileEnding.substr(1));
}

bool writeSideFile(
    std::string_view path, const PKDateTime& start, const PKDateTime& firstStart, std::string& error)
{
    PKJson side;
    side.member("dateTime").setString(start.isoString());
    if (firstStart.isSet())
        side.member(firstStartMember).setString(firstStart.isoString());
    return PKApp::current()->writeFile(sideFilePath(path), side.stringify(), error);
}

bool writeStressSideFile(std::string_view path, double stress, std::string& error)
{
    PKJson side;
    side.member("tssOverride").setDouble(stress);
    return PKApp::current()->writeFile(sideFilePath(path), side.stringify(), error);
}

void applySideFile(std::string_view path, PKWorkoutDocument& workout)
{
    const PKJson side = readSideFile(path);
    PKDateTime start;
    if (start.parseISO8601(side.lookupMember("dateTime").stringValue(), true))
        workout.setStartDateTime(start);
    if (side.hasMember("cobaltMeadowsId"))
        workout.setServiceWorkoutId(side.lookupMember("cobaltMeadowsId").intValue());
    if (side.hasMember("cobaltMeadowsAthleteId"))
        workout.setServiceAthleteId(side.lookupMember("cobaltMeadowsAthleteId").intValue());
    const double stress = side.lookupMember("tssOverride").numberValue();
    auto totals = workout.completedTotals();
    if (isMissingValue(totals.stress) && !isMissingValue(stress)) {
        totals.stress = stress;
        workout.setCompletedTotals(totals);
    }
}

PKDateTime firstStartOf(std::string_view path)
{
    std::string owner;
    PKDateTime start;
    if (!start.parseISO8601(readSideFile(path).lookupMember(firstStartMember).stringValue(), true))
        parseWorkoutFileName(PKApp::current()->fileName(path), owner, start);
    return start;
}

void deleteLeftSideFiles(std::string_view importFolder)
{
    constexpr double patience = 1; // days
    auto& app = *PKApp::current();
    const double now = app.utcNow().fractionalDayNumber();
    for (const auto& file : app.listFolder(importFolder, sideFileEnding, 0, ListKinds::Files)) {
        const std::string path = app.joinPath(importFolder, file.path);
        std::string error;
        if (now - file.modified.fractionalDayNumber() > patience && !app.fileExists(app.removeExtension(path))
            && !app.deleteFile(path, error))
            app.log("IMPORT: Unable to delete %s. %s", path, error);
    }
}
