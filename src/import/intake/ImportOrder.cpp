#include "import/intake/ImportOrder.h"

#include "core/text/text.h"
#include "import/intake/WaitingRecording.h"

#include <algorithm>

static PKDate dayOf(const std::string& name)
{
    std::string owner;
    PKDateTime start;
    parseWorkoutFileName(name, owner, start);
    return start.date;
}

ImportOrder::ImportOrder(
    const PKAthleteDocument& athlete, std::string folder, const std::vector<std::string>& names)
    : _athlete(athlete)
    , _folder(std::move(folder))
    , _names(names.begin(), names.end())
{
}

std::string ImportOrder::takeNext()
{
    const PKDate day = dayOf(_names.front());
    const auto endOfDay
        = std::ranges::find_if(_names, [day](const std::string& name) { return dayOf(name) != day; });
    auto next = _names.begin();
    if (endOfDay - next > 1) {
        const auto findFirst = [&](Kind kind) {
            return std::find_if(
                next, endOfDay, [&](const std::string& name) { return kindOf(name) == kind; });
        };
        if (const auto plan = findFirst(Kind::Plan); plan != endOfDay) {
            const auto workout = findFirst(Kind::FinishedWorkout);
            next = workout == endOfDay ? plan : workout;
        } else if (hasOpenPlan(_athlete, day)) {
            next = std::ranges::min_element(
                next, endOfDay, {}, [this](const std::string& name) { return secondsToPlan(name); });
        }
    }
    std::string name = std::move(*next);
    _names.erase(next);
    return name;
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

double ImportOrder::secondsToPlan(const std::string& name)
{
    const auto [opened, isNew] = _opened.try_emplace(name);
    if (isNew) {
        // The recording has to be opened, as its name does not tell the sport.
        const WaitingRecording recording(PKApp::current()->joinPath(_folder, name));
        if (recording) {
            recording.applyWhatElseIsKnown();
            opened->second.emplace(*recording);
        }
    }
    return opened->second ? ::secondsToPlan(_athlete, *opened->second) : missingValue;
}
