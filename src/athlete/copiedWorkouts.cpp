/*
 * Finds workouts whose file name extends that of another workout with the same start, and reports
 * them together. Each path is looked up in the athlete's list and compared with the workouts of
 * its start; a copy is logged and collected for the message.
 */
#include "athlete/copiedWorkouts.h"

#include "athlete/document/PKAthleteDocument.h"
#include "core/app/PKApp.h"
#include "core/text/shortList.h"

#include <algorithm>

namespace {

std::string nameOf(const PKWorkoutCacheItem& workout)
{
    const auto& app = *PKApp::current();
    return app.composed(app.removeExtension(app.fileName(workout.path)));
}

// "Ride (1)" is a copy of "Ride"; "Ride#2" is the next workout of that minute.
bool isNameOfCopy(const std::string& name, const std::string& original)
{
    return name != original && name.starts_with(original)
        && stripNumberSuffix(name) != stripNumberSuffix(original);
}

bool isCopy(const PKWorkoutCacheItem& workout, const PKWorkouts& workouts)
{
    // The binary search relies on the list being sorted by start. The range includes the workout
    // itself, which isNameOfCopy rules out because the names are equal.
    const auto sameStart = std::ranges::equal_range(
        workouts, workout.fields.start, {}, [](const auto& other) { return other->fields.start; });
    return std::ranges::any_of(sameStart,
        [name = nameOf(workout)](const auto& other) { return isNameOfCopy(name, nameOf(*other)); });
}

} // namespace

void tellOfCopiedWorkouts(const PKAthleteDocument& athlete, const std::vector<std::string>& relativePaths)
{
    constexpr size_t mostNames = 5;
    auto& app = *PKApp::current();
    // Holds one list for the whole loop, even if the athlete's is replaced meanwhile. A path that
    // she no longer has is passed over.
    const PKWorkouts workouts = athlete.workouts();
    std::vector<std::string> copies;
    for (const std::string& path : relativePaths)
        if (const auto workout = athlete.findWorkoutByPath(path); workout && isCopy(*workout, workouts)) {
            copies.push_back(app.joinPath(athlete.folderPath(), path));
            app.log("%s is a copy of another workout.", copies.back());
        }
    if (!copies.empty())
        app.showError(
            formatString("%s a second time:\n%s\n\nA program that keeps folders in step leaves a copy "
                         "when a workout has changed in two places. Compare both in the list of "
                         "workouts, and delete the one that you do not need.",
                copies.size() == 1 ? "This copy of a workout counts" : "These copies of workouts count",
                shortList(copies, mostNames)));
}
