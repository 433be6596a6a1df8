#include "import/intake/ImportOrder.h"

#include "core/text/text.h"
#include "import/intake/WaitingRecording.h"

#include <algorithm>

ImportOrder::ImportOrder(
    const PKAthleteDocument& athlete, std::string folder, const std::vector<std::string>& names)
    : _athlete(athlete)
    , _folder(std::move(folder))
{
    for (const std::string& name : names)
        _files.push_back({ name, dayOf(name) });
    std::ranges::stable_sort(_files, std::greater(), &File::day);
}

std::string ImportOrder::takeNext()
{
    const PKDate day = _files.front().day;
    const auto endOfDay = std::ranges::find_if(_files, [day](const File& file) { return file.day != day; });
    auto next = _files.begin();
    if (endOfDay - next > 1) {
        const bool hasPlans = std::any_of(
            next, endOfDay, [this](const File& file) { return kindOf(file.name) == Kind::Plan; });
        const bool hasOpenPlans = hasOpenPlan(_athlete, day);
        next = std::ranges::min_element(next, endOfDay, {}, [&](const File& file) {
            const Kind kind = hasPlans ? kindOf(file.name) : Kind::Recording;
            return std::pair(
                kind, hasOpenPlans && kind != Kind::Plan ? distanceToPlan(file.name) : PlanDistance());
        });
    }
    std::string name = std::move(next->name);
    _files.erase(next);
    return name;
}

PKDate ImportOrder::dayOf(const std::string& name)
{
    std::string owner;
    PKDateTime start;
    parseWorkoutFileName(name, owner, start);
    const std::string path = PKApp::current()->joinPath(_folder, name);
    if (firstStartOf(path).date == start.date || kindOf(name) != Kind::FinishedWorkout)
        return start.date;
    const WaitingRecording workout(path);
    if (!workout)
        return start.date;
    workout.applyWhatElseIsKnown();
    return workout.plannedStart().date;
}

ImportOrder::Kind ImportOrder::kindOf(const std::string& name)
{
    const auto [known, isNew] = _kinds.try_emplace(name, Kind::Recording);
    Kind& kind = known->second;
    auto& app = *PKApp::current();
    const std::string path = app.joinPath(_folder, name), type = app.fileExtension(name);
    const bool isWorkout = equalsIgnoreCase(type, workoutExtension);
    if (!isNew || (!isWorkout && !equalsIgnoreCase(type, "pwx")))
        return kind;
    if (isWorkout)
        kind = Kind::FinishedWorkout;
    constexpr uint64_t largestPlan = 100'000; // bytes; a recording takes a while to open
    PKFileAttributes file;
    if (app.fileAttributes(path, file) && file.size <= largestPlan)
        if (const WaitingRecording workout(path); workout && workout->isPlan())
            kind = Kind::Plan;
    return kind;
}

PlanDistance ImportOrder::distanceToPlan(const std::string& name)
{
    const auto [opened, isNew] = _opened.try_emplace(name);
    if (isNew) {
        // The recording has to be opened, as its name does not tell the sport.
        const WaitingRecording recording(PKApp::current()->joinPath(_folder, name));
        if (recording) {
            recording.applyWhatElseIsKnown();
            opened->second.emplace(recording);
        }
    }
    return opened->second ? ::distanceToPlan(_athlete, *opened->second) : noPlan;
}
