/*
 * Tells the user of workouts that cannot be read and gets damaged ones out of the way. One
 * function gathers the paths not yet told of into a single message, another tries to load a file
 * to tell damage from other failures, and the last leaves the work to putDamagedFileAside.
 */
#include "athlete/unreadableWorkouts.h"

#include "core/app/PKApp.h"
#include "core/documents/sideCopies.h"
#include "core/encoding/PKReader.h"
#include "core/text/shortList.h"
#include "workout/document/PKWorkoutDocument.h"

#include <mutex>
#include <set>

static bool isFirstMention(const std::string& path)
{
    static std::mutex mutex;
    static std::set<std::string> told;
    const std::lock_guard lock(mutex);
    // The insert succeeds once for each path, whichever thread comes first.
    return told.insert(path).second;
}

void tellOfUnreadableWorkouts(const std::vector<std::string>& paths)
{
    constexpr size_t mostNames = 5;
    auto& app = *PKApp::current();
    std::vector<std::string> news;
    // Missing files are sorted out first, so that they do not use up their one mention.
    for (const std::string& path : paths)
        if (!app.isMissing(path) && isFirstMention(path))
            news.push_back(path);
    if (!news.empty())
        app.showError(formatString("Unable to read %s:\n%s\n\nA damaged workout comes back when its "
                                   "recording is imported again.",
            news.size() == 1 ? "this workout" : "these workouts", shortList(news, mostNames)));
}

bool isDamagedWorkout(const std::string& path)
{
    std::string bytes, error;
    if (!PKApp::current()->readFile(path, bytes, error))
        return false;
    PKMemoryReader reader(bytes, path);
    PKWorkoutDocument workout;
    // A workout refused for the build fails to load as well, but is not damaged.
    return !workout.loadDocument(reader, workoutExtension, error) && !workout.isRefusedForBuild();
}

bool putDamagedWorkoutAside(const std::string& path, std::string& error)
{
    return putDamagedFileAside(
        path, "Its recording takes its place; what was edited in it is missing.", error);
}
