#include "athlete/unreadableWorkouts.h"

#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "workout/document/PKWorkoutDocument.h"

#include <mutex>
#include <set>

static bool isFirstMention(const std::string& path)
{
    static std::mutex mutex;
    static std::set<std::string> told;
    const std::lock_guard lock(mutex);
    return told.insert(path).second;
}

void tellOfUnreadableWorkouts(const std::vector<std::string>& paths)
{
    constexpr unsigned mostNames = 5;
    auto& app = *PKApp::current();
    std::string names;
    unsigned count = 0;
    for (const std::string& path : paths)
        if (!app.isMissing(path) && isFirstMention(path) && ++count <= mostNames)
            names += path + '\n';
    if (count > mostNames)
        names += formatString("... and %u more. See Help > Locations > Log File.\n", count - mostNames);
    if (count)
        app.showError(formatString("Unable to read %s:\n%s\nA damaged workout comes back when its recording "
                                   "is imported again.",
            count == 1 ? "this workout" : "these workouts", names));
}

bool isDamagedWorkout(const std::string& path)
{
    std::string bytes, error;
    if (!PKApp::current()->readFile(path, bytes, error))
        return false;
    PKMemoryReader reader(bytes, path);
    PKWorkoutDocument workout;
    return !workout.loadDocument(reader, workoutExtension, error) && !workout.isRefusedForBuild();
}

bool putDamagedWorkoutAside(const std::string& path, std::string& error)
{
    return putDamagedFileAside(
        path, "Its recording takes its place; what was edited in it is missing.", error);
}
