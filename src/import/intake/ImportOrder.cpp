#include "import/intake/ImportOrder.h"

#include "core/text/numbers.h"
#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/intake/Recording.h"
#include "import/intake/WaitingRecording.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double mostApart = 300; // s; between the lengths of a ride and its copy

// How long the recording in a TCX or PWX file is. Missing where it has power, and for files of other types.
// The text is only searched: to open such a file takes as long as to import it.
double lengthWithoutPower(const std::string& path)
{
    auto& app = *PKApp::current();
    const std::string type = app.fileExtension(path);
    const bool isTcx = equalsIgnoreCase(type, "tcx");
    std::string text, error;
    if ((!isTcx && !equalsIgnoreCase(type, "pwx")) || !app.readFile(path, text, error)
        || text.find(isTcx ? "Watts>" : "<pwr>") != text.npos)
        return missingValue;
    const std::string_view element = isTcx ? "<Time>" : "<timeoffset>";
    const size_t first = text.find(element), last = text.rfind(element);
    if (first == text.npos)
        return missingValue;
    const auto secondsAt = [&](size_t place) {
        const size_t begin = place + element.size();
        const std::string value = text.substr(begin, text.find('<', begin) - begin);
        PKDateTime time;
        return !isTcx                     ? parseDouble(value)
            : time.parseISO8601Utc(value) ? toSeconds(time.millisecondsSinceStart())
                                          : 0;
    };
    return secondsAt(last) - secondsAt(first);
}

} // namespace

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
            PlanDistance distance
                = hasOpenPlans && kind != Kind::Plan ? distanceToPlan(file.name) : PlanDistance();
            if (isCopyWithoutPower(file)) // which may be a little nearer to the plan than its ride
                distance.second += mostApart;
            return std::pair(kind, distance);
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

// Whether another program may have made it of a ride with power of that day, and left the power out, as TCX
// and PWX files often do. A FIT file without any is no copy: indoors it is the watch's, and the app's TCX
// file has the power. Nor is a TCX file beside such a FIT file: of a run on a treadmill it may be the one
// with the distance. The length tells which ride it is, as the starts do not agree: abroad a FIT file keeps
// the time there, and a TCX file gets that of this computer.
bool ImportOrder::isCopyWithoutPower(const File& file)
{
    const auto [known, isNew] = _copies.try_emplace(file.name, false);
    if (!isNew)
        return known->second;
    const auto pathOf = [this](const File& file) { return PKApp::current()->joinPath(_folder, file.name); };
    const double length = lengthWithoutPower(pathOf(file));
    return known->second = !isMissingValue(length) && std::ranges::any_of(_files, [&](const File& other) {
        if (other.day != file.day || !isMissingValue(lengthWithoutPower(pathOf(other))))
            return false;
        const WaitingRecording ride(pathOf(other));
        return ride && std::abs(ride->recordedLength() - length) < mostApart && hasPower(Recording(*ride));
    });
}
