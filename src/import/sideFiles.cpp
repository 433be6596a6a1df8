/*
 * Keeps facts about a workout file in a small JSON file beside it. Writing stores only the start
 * time, while applying also takes service ids and a stress value if they are there.
 */
#include "import/sideFiles.h"

#include "core/PKApp.h"
#include "core/PKJson.h"
#include "workout/PKWorkoutDocument.h"

// The suffix follows the full name: ride.fit gives ride.fit.meta, so ride.tcx has a side file of
// its own.
std::string sideFilePath(std::string_view path)
{
    return std::string(path) + ".meta";
}

bool writeSideFile(std::string_view path, const PKDateTime& start, std::string& error)
{
    PKJson side;
    side.member("dateTime").setString(start.isoString());
    return PKApp::current()->writeFile(sideFilePath(path), side.stringify(), error);
}

void applySideFile(std::string_view path, PKWorkoutDocument& workout)
{
    std::string text, error;
    PKJson side;
    // A side file is optional, so one that cannot be read or parsed leaves the workout as it is,
    // without an error.
    if (!PKApp::current()->readFile(sideFilePath(path), text, error) || !side.parse(text))
        return;
    PKDateTime start;
    if (start.parseISO8601(side.lookupMember("dateTime").stringValue(), true))
        workout.setStartDateTime(start);
    if (side.hasMember("cobaltMeadowsId"))
        workout.setServiceWorkoutId(side.lookupMember("cobaltMeadowsId").intValue());
    if (side.hasMember("cobaltMeadowsAthleteId"))
        workout.setServiceAthleteId(side.lookupMember("cobaltMeadowsAthleteId").intValue());
    const double stress = side.lookupMember("tssOverride").numberValue();
    // This is a copy, so the change counts only once it is set back. Stress just fills a gap: a
    // workout with 80 keeps it even if the side file says 95.
    auto totals = workout.completedTotals();
    if (isMissingValue(totals.stress) && !isMissingValue(stress)) {
        totals.stress = stress;
        workout.setCompletedTotals(totals);
    }
}
