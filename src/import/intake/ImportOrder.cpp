#include "import/intake/ImportOrder.h"

#include "core/text/text.h"
#include "core/units/conversions.h"
#include "import/intake/WaitingRecording.h"

#include <algorithm>
#include <cmath>

// Whether two recordings of a day may have begun together, within minutes. Abroad a FIT file keeps the time
// there, and a TCX file gets that of this computer: whole quarters of an hour lie between them.
static bool mayHaveBegunTogether(const PKDateTime& a, const PKDateTime& b)
{
    constexpr double mostApart = 300, quarterHour = 900;
    return std::abs(std::remainder(toSeconds(a.millisecondsBetween(b)), quarterHour)) < mostApart;
}

ImportOrder::ImportOrder(
    const PKAthleteDocument& athlete, std::string folder, const std::vector<std::string>& names)
    : _athlete(athlete)
    , _folder(std::move(folder))
{
    for (const std::string& name : names) {
        std::string owner;
        PKDateTime start;
        parseWorkoutFileName(name, owner, start);
        _files.push_back({ name, start, dayOf(name, start.date) });
    }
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
    // This ends, however many there are: tellsMore ranks power over distance, and that over the kind of file.
    for (auto better = findBetter(*next); better != _files.end(); better = findBetter(*next))
        next = better;
    std::string name = std::move(next->name);
    _files.erase(next);
    return name;
}

PKDate ImportOrder::dayOf(const std::string& name, const PKDate& named)
{
    const std::string path = PKApp::current()->joinPath(_folder, name);
    if (firstStartOf(path).date == named || kindOf(name) != Kind::FinishedWorkout)
        return named;
    const WaitingRecording workout(path);
    if (!workout)
        return named;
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

const RecordingSummary& ImportOrder::summaryOf(File& file)
{
    if (!file.summary)
        file.summary.emplace(PKApp::current()->joinPath(_folder, file.name));
    return *file.summary;
}

// Finds a file that may be of the same ride and tells more of it; of several the one with the nearest start.
// One of the two is a TCX or PWX file: FIT files come from different devices, and a ZEQ4 file holds what she
// has made of a ride. Only the day of the file counts: a ride of another day that lasted as long would put it
// behind the others of its day, and these would take its plan.
ImportOrder::Files::iterator ImportOrder::findBetter(File& file)
{
    const bool isXml = isXmlRecording(file.name);
    if (!isXml && !equalsIgnoreCase(PKApp::current()->fileExtension(file.name), "fit"))
        return _files.end();
    std::vector<Files::iterator> others;
    for (auto other = _files.begin(); other != _files.end(); ++other)
        if (&*other != &file && other->day == file.day && mayHaveBegunTogether(other->start, file.start)
            && (isXml || isXmlRecording(other->name)))
            others.push_back(other);
    std::ranges::stable_sort(others, {},
        [&](const auto& other) { return std::abs(other->start.millisecondsBetween(file.start)); });
    const auto better = std::ranges::find_if(others, [&](const auto& other) {
        return !summaryOf(file).isComplete() && tellsMore(summaryOf(*other), summaryOf(file));
    });
    return better == others.end() ? _files.end() : *better;
}
