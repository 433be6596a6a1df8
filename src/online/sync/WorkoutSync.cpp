#include "online/sync/WorkoutSync.h"

#include "core/app/PKNotices.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/mergeNotes.h"
#include "online/sync/rules/serviceRecord.h"

#include <algorithm>

SyncWindow syncWindow(const PKAthleteFields& athlete, const PKDate& today)
{
    constexpr uint32_t daysBack = 30;
    constexpr int daysAhead = 90;
    const PKDate earliest(1980, 1, 1);
    const PKDate lastSync = std::max(athlete.lastFullSync, athlete.lastQuickSync).date;
    const PKDate first = athlete.lastFullSync.isSet() ? std::min(today - daysBack, lastSync) : earliest;
    return { std::max(first, earliest), today + daysAhead };
}

bool editWorkout(PKWorkoutDocument& workout,
    const std::function<void(PKWorkoutFields&, std::vector<PKWorkoutNote>&)>& edit)
{
    return workout.editFieldsAndNotes([&](PKWorkoutFields& fields, std::vector<PKWorkoutNote>& notes) {
        const PKWorkoutFields oldFields = fields;
        const std::vector<PKWorkoutNote> oldNotes = notes;
        edit(fields, notes);
        return fields != oldFields || !areSameNotes(notes, oldNotes);
    });
}

bool hasSensorData(const PKWorkoutDocument& workout)
{
    return workout.findDataFrame(Channel::elapsedtime) != nullptr;
}

WorkoutSync::WorkoutSync(const PKThread& thread, CobaltMeadows& client, PKAthleteDocument& athlete,
    int serviceAthleteId, SyncPermissions permissions, PKProgressHint& progress)
    : _thread(thread)
    , _client(client)
    , _athlete(athlete)
    , _athleteId(serviceAthleteId)
    , _permissions(permissions)
    , _progress(progress)
{
}

bool WorkoutSync::syncAthleteWorkouts(const SyncWindow& window, std::string& error)
{
    _app.log("[SYNC]    Syncing workouts for athlete %s", _athlete.documentTitle());
    _progress.message = formatString("%s workouts...checking", _athlete.athleteName());
    _app.postProgressHint(_progress);
    _app.log("[SYNC]    Date range is %s to %s.", window.first.friendlyDateString(),
        window.last.friendlyDateString());
    if (!discover(window, error))
        return false;

    std::vector<PKJsonMember> newRecords = walkByIds(localWorkouts(window));
    std::ranges::stable_sort(newRecords, {}, serviceStartDateTime);
    std::ranges::stable_sort(_unpaired, {}, [](const Unpaired& ours) { return ours.item->fields.start; });
    if (_permissions.upload)
        reclaimOwnRecords(newRecords);
    for (size_t done = 0; done < newRecords.size() && !shouldStop(); ++done) {
        takeFromService(newRecords[done]);
        stepProgress(std::max(newRecords.size() - done - 1, _unpaired.size()));
    }
    std::erase_if(_unpaired, [](const Unpaired& ours) { return ours.isTaken || ours.waits; });
    for (size_t done = 0; done < _unpaired.size() && !shouldStop(); ++done) {
        sendToService(*_unpaired[done].item);
        stepProgress(_unpaired.size() - done - 1);
    }
    stepProgress(0);

    error = _client.firstOutage().empty() ? _unfinished : _client.firstOutage();
    return error.empty();
}

// From the newest days back, as many at a time as the service allows.
bool WorkoutSync::discover(const SyncWindow& window, std::string& error)
{
    constexpr uint32_t mostDays = 91;
    for (PKDate last = window.last, first; last >= window.first; last = first - 1u) {
        first = std::max(window.first, last - (mostDays - 1));
        PKJson& list = _lists.emplace_back();
        const bool isAnswered = _client.discoverWorkouts(_athleteId, first, last, list, error);
        if (!isAnswered || !(list.isArray() || list.equals({}))) {
            if (isAnswered)
                error = "The answer is no list of workouts.";
            _app.log("[SYNC]        ERROR ATTEMPTING TO GET WORKOUTS BETWEEN %s AND %s. %s",
                first.shortDateString(), last.shortDateString(), error);
            return false;
        }
        const size_t before = _records.size();
        for (unsigned index = 0; index < list.size(); ++index) {
            const PKDate day = serviceStartDateTime(list.at(index)).date;
            if (day >= first && day <= last && isServiceId(workoutIdOf(list.at(index))))
                _records.push_back(list.at(index));
        }
        _app.log("[SYNC]        Received list of %u workouts between %s and %s. (%u)",
            _records.size() - before, first.shortDateString(), last.shortDateString(), list.size());
    }
    // One that was moved between two of the requests is in both lists; the later one is the newer.
    std::ranges::reverse(_records);
    std::ranges::stable_sort(_records, {}, workoutIdOf);
    _records.erase(std::ranges::unique(_records, {}, workoutIdOf).begin(), _records.end());
    _app.log("[SYNC]        Received a total of %u workouts.", _records.size());
    return true;
}

// By id. With them are those that have moved into the window only on the service.
std::vector<PKWorkouts::Item> WorkoutSync::localWorkouts(const SyncWindow& window) const
{
    std::vector<PKWorkouts::Item> workouts;
    for (const auto& workout : _athlete.workouts()) {
        const PKDate day = workout->fields.start.date;
        if ((day >= window.first && day <= window.last)
            || std::ranges::binary_search(_records, workout->fields.serviceWorkoutId, {}, workoutIdOf))
            workouts.push_back(workout);
    }
    std::ranges::stable_sort(
        workouts, {}, [](const auto& workout) { return workout->fields.serviceWorkoutId; });
    return workouts;
}

std::vector<PKJsonMember> WorkoutSync::walkByIds(const std::vector<PKWorkouts::Item>& workouts)
{
    std::vector<PKJsonMember> newRecords;
    auto ours = workouts.begin();
    auto theirs = _records.begin();
    while ((ours != workouts.end() || theirs != _records.end()) && !shouldStop()) {
        const int64_t ourId = ours == workouts.end() ? INT64_MAX : (*ours)->fields.serviceWorkoutId;
        const int64_t theirId = theirs == _records.end() ? INT64_MAX : workoutIdOf(*theirs);
        const size_t passedOver = _unpaired.size() + newRecords.size();
        if (ourId < theirId)
            syncUnlisted(*ours++);
        else if (ourId == theirId)
            syncPair(**ours++, *theirs++);
        else if (const PKJsonMember record = *theirs++; !deleteIfDeletedHere(record))
            newRecords.push_back(record);
        if (passedOver == _unpaired.size() + newRecords.size())
            stepProgress(std::max(size_t(workouts.end() - ours) + _unpaired.size(),
                size_t(_records.end() - theirs) + newRecords.size()));
    }
    return newRecords;
}

void WorkoutSync::syncUnlisted(const PKWorkouts::Item& workout)
{
    const int id = workout->fields.serviceWorkoutId, owner = workout->fields.serviceAthleteId;
    if (id == 0 || (owner != 0 && owner != _athleteId)) {
        _unpaired.push_back({ workout });
        return;
    }
    const std::string start = workout->fields.start.longDateTimeString();
    _app.log("[SYNC]        No matching CobaltMeadows workout for ZEQ4 workoutId %d (%s)", id, start);
    constexpr int unknownWorkout = 400;
    PKJson record;
    std::string error;
    if (_permissions.download && !_client.getWorkout(_athleteId, id, record, error)
        && _client.lastStatus() == unknownWorkout) {
        _app.forwardToRootWidget("root", "trashworkout", pathOf(*workout));
        _app.log("[SYNC]        Moved ZEQ4 workout to trash %d (%s)", id, start);
    }
}

bool WorkoutSync::deleteIfDeletedHere(const PKJsonMember& record)
{
    const int id = workoutIdOf(record);
    if (!std::ranges::count(_athlete.fields().deletedServiceWorkoutIds, id))
        return false;
    const std::string start = serviceStartDateTime(record).longDateTimeString();
    _app.log("[SYNC]        No matching ZEQ4 workout for CobaltMeadows workoutId %d (%s)", id, start);
    if (!_permissions.upload)
        return true;
    if (std::string error; _client.deleteWorkout(_athleteId, id, error))
        _app.log("[SYNC]        Deleted CobaltMeadows workout %d (%s)", id, start);
    else
        _app.log(
            "[SYNC]        ERROR ATTEMPTING TO DELETE COBALTMEADOWS WORKOUT %d (%s). %s", id, start, error);
    return true;
}

void WorkoutSync::syncPair(const PKWorkoutCacheItem& item, const PKJsonMember& record)
{
    _app.log("[SYNC]        Workouts match on workoutId %d (%s)", item.fields.serviceWorkoutId,
        item.fields.start.longDateTimeString());
    const Workout workout = open(item);
    if (std::string error; workout && !syncWorkout(*workout, record, nullptr, error))
        _app.log("[SYNC]    ERROR SYNCING WORKOUT %s (%s)", workout->path(), error);
}

void WorkoutSync::stepProgress(size_t toDo)
{
    _progress.maximum = ++_progress.value + double(toDo);
    _progress.message = formatString(
        "%s workouts...%u%%", _athlete.athleteName(), floorToInt(_progress.value * 100 / _progress.maximum));
    _app.postProgressHint(_progress);
}

bool WorkoutSync::shouldStop() const
{
    return _thread.shouldQuit() || _client.isCutOff();
}

void WorkoutSync::leaveUnfinished(const std::string& reason)
{
    if (_unfinished.empty())
        _unfinished = reason;
}

std::string WorkoutSync::pathOf(const PKWorkoutCacheItem& item) const
{
    return _app.joinPath(_athlete.folderPath(), item.path);
}

WorkoutSync::Workout WorkoutSync::open(const PKWorkoutCacheItem& item) const
{
    Workout workout(pathOf(item));
    if (!workout)
        _app.log("[SYNC]    ERROR OPENING WORKOUT %s (%s)", pathOf(item), workout.error());
    return workout;
}

// On this thread: the next request may rely on the file knowing of it, whenever the program ends.
bool WorkoutSync::saveChanges(PKWorkoutDocument& workout, std::string& error)
{
    if (!workout.isModified() || workout.path().empty())
        return true;
    const bool isSaved = workout.saveDocumentNow(error);
    if (!isSaved)
        leaveUnfinished(formatString("Unable to save %s. %s", workout.path(), error));
    workout.postDocumentChanged();
    return isSaved;
}
