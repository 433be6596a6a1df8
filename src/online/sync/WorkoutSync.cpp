#include "online/sync/WorkoutSync.h"

#include "core/app/PKNotices.h"
#include "core/network/logFailure.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/mergeNotes.h"
#include "online/sync/rules/serviceRecord.h"

#include <algorithm>

namespace {

const PKDate earliestDay(1980, 1, 1);

} // namespace

SyncWindow syncWindow(const PKAthleteFields& athlete, const PKDate& today)
{
    constexpr uint32_t daysBack = 30;
    constexpr int daysAhead = 90;
    const PKDate lastSync = std::max(athlete.lastFullSync, athlete.lastQuickSync).date;
    const PKDate first = athlete.lastFullSync.isSet() ? std::min(today - daysBack, lastSync) : earliestDay;
    return { std::max(first, earliestDay), today + daysAhead };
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
    , _troubles(client)
{
}

bool WorkoutSync::syncAthleteWorkouts(const SyncWindow& window, std::string& error)
{
    _app.log("[SYNC]    Syncing workouts for athlete %s", _athlete.documentTitle());
    _progress.message = formatString("%s workouts...checking", _athlete.athleteName());
    _app.postProgressHint(_progress);
    _app.log("[SYNC]    Date range is %s to %s.", window.first.friendlyDateString(),
        window.last.friendlyDateString());
    listLatestEdits();
    const PKAthleteFields athlete = _athlete.fields();
    _deletedIds = athlete.deletedServiceWorkoutIds;
    _deletionsToSend = athlete.deletionsToSend;
    const std::vector<SyncWindow> lists = listsToAskFor(window);
    if (!discover(lists, error))
        return false;

    sendDeletions();
    _troubles.passOverOutages();
    matchByIds(localWorkouts(lists));
    if (_permissions.upload)
        reclaimOwnRecords();
    reopenPairs();
    for (size_t done = 0; done < _pairs.size() && !shouldStop(); ++done) {
        syncPair(_pairs[done]);
        _troubles.noteIfLeft(_pairs[done].record);
        stepProgress(_pairs.size() - done - 1 + std::max(_newRecords.size(), _unpaired.size()));
    }
    // Of two recordings of one ride, the one with power chooses first: a ride here that has it
    // would suit both.
    std::ranges::stable_sort(_newRecords, {}, [](const PKJsonMember& record) {
        return std::tuple(!hasResults(record), !hasWork(record), serviceStartDateTime(record));
    });
    std::ranges::stable_sort(_unpaired, {}, [](const Unpaired& ours) { return ours.item->fields.start; });
    if (!_permissions.download)
        skipWhatIsThere();
    // Records choose their workouts in this order: those with a device file, which is compared with our
    // samples, then those with typed results, and plans take what is left.
    size_t toDo = _newRecords.size();
    for (const Turn turn : { Turn::Recordings, Turn::Others })
        std::erase_if(_newRecords, [&](const PKJsonMember& record) {
            if (shouldStop() || !takeFromService(record, turn))
                return false;
            _troubles.noteIfLeft(record);
            stepProgress(std::max(--toDo, _unpaired.size()));
            return true;
        });
    std::erase_if(_unpaired, [](const Unpaired& ours) { return ours.isTaken || ours.waits; });
    for (size_t done = 0; done < _unpaired.size() && !shouldStop(); ++done) {
        sendToService(*_unpaired[done].item);
        _troubles.noteIfLeft(*_unpaired[done].item);
        stepProgress(_unpaired.size() - done - 1);
    }
    stepProgress(0);
    // Some records of older days may not have had their turn, and nothing else would ask for them again.
    if (shouldStop())
        for (const SyncWindow& list : lists)
            if (list.last < window.first)
                _troubles.leaveDay(list.last - 1u); // for which listsToAskFor answers the same list

    error = _client.lastOutage();
    return !_client.isCutOff();
}

// Saves open workouts: the athlete's list hears of edits only then, and the user may ask for a sync before.
void WorkoutSync::listLatestEdits()
{
    std::vector<PKWorkouts::Item> open;
    {
        PKSharedLock tree("WorkoutSync::listLatestEdits", _app.documentMutex());
        for (const PKDocumentBase* document : _app.openDocuments())
            if (document->parentDocument() == &_athlete)
                open.push_back(_athlete.findWorkoutByPath(document->relativePath()));
    }
    for (const auto& listed : open) {
        const Workout workout = listed ? this->open(*listed) : Workout();
        if (!workout)
            continue;
        if (std::string error; workout->isModified() && !workout->saveDocumentNow(error))
            _app.log("Error saving %s: %s", workout->path(), error);
        else
            _athlete.updateFromChildDocument(*workout);
    }
}

bool WorkoutSync::isKnownThere(const PKWorkoutCacheItem& workout) const
{
    const int owner = workout.fields.serviceAthleteId;
    return workout.fields.serviceWorkoutId != 0 && (owner == 0 || owner == _athleteId);
}

// The days of the window, those that an earlier run has left unfinished, and those of older workouts that the
// service may not have.
std::vector<SyncWindow> WorkoutSync::listsToAskFor(const SyncWindow& window) const
{
    constexpr uint32_t mostDays = 91; // that the service allows
    std::vector<SyncWindow> lists;
    for (PKDate last = window.last; last >= window.first; last = lists.back().first - 1u)
        lists.push_back({ std::max(window.first, last - (mostDays - 1)), last });
    std::multimap<PKDate, PKWorkouts::Item, std::greater<>> older;
    for (const PKDate& day : _athlete.fields().daysToSyncAgain)
        older.emplace(day, nullptr);
    for (const auto& workout : _athlete.workouts())
        if (_permissions.upload && !isKnownThere(*workout) && workout->fields.start.date >= earliestDay)
            older.emplace(workout->fields.start.date, workout);
    for (const auto& [day, workout] : older)
        if (const PKDate covered = lists.back().first; day < covered && (!workout || open(*workout))) {
            const PKDate last = std::min(day + 1, covered - 1u);
            lists.push_back({ std::max(earliestDay, last - (mostDays - 1)), last });
        }
    return lists;
}

bool WorkoutSync::discover(const std::vector<SyncWindow>& lists, std::string& error)
{
    for (const auto& [first, last] : lists) {
        PKJson& list = _answers.emplace_back();
        const bool isAnswered = _client.discoverWorkouts(_athleteId, first, last, list, error);
        if (!isAnswered || !(list.isArray() || list.equals({}))) {
            if (isAnswered)
                error = "The answer is no list of workouts.";
            logFailure(error, "[SYNC]        ERROR ATTEMPTING TO GET WORKOUTS BETWEEN %s AND %s. %s",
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
    // Of a record in two lists the later copy stays: it was moved to another day between the requests.
    std::ranges::reverse(_records);
    std::ranges::stable_sort(_records, {}, workoutIdOf);
    _records.erase(std::ranges::unique(_records, {}, workoutIdOf).begin(), _records.end());
    _app.log("[SYNC]        Received a total of %u workouts.", _records.size());
    return true;
}

// The workouts that this run looks at, by id: those of the days asked for, and any whose record has moved
// into these days or lacks something that is here.
std::vector<PKWorkouts::Item> WorkoutSync::localWorkouts(const std::vector<SyncWindow>& lists) const
{
    const auto isOnDayAskedFor = [&](const PKWorkoutCacheItem& workout) {
        const PKDate day = workout.fields.start.date;
        return std::ranges::any_of(
            lists, [&](const SyncWindow& list) { return day >= list.first && day <= list.last; });
    };
    const auto hasNews = [&](const PKWorkoutCacheItem& workout) {
        return _permissions.upload && isKnownThere(workout)
            && (workout.hasServiceNews || wasDeletedBefore(workout.fields.serviceWorkoutId));
    };
    std::vector<PKWorkouts::Item> workouts;
    for (const auto& workout : _athlete.workouts())
        if (isOnDayAskedFor(*workout) || hasNews(*workout)
            || std::ranges::binary_search(_records, workout->fields.serviceWorkoutId, {}, workoutIdOf))
            workouts.push_back(workout);
    std::ranges::stable_sort(
        workouts, {}, [](const auto& workout) { return workout->fields.serviceWorkoutId; });
    return workouts;
}

void WorkoutSync::matchByIds(const std::vector<PKWorkouts::Item>& workouts)
{
    auto ours = workouts.begin();
    auto theirs = _records.begin();
    while ((ours != workouts.end() || theirs != _records.end()) && !shouldStop()) {
        const int64_t ourId = ours == workouts.end() ? INT64_MAX : (*ours)->fields.serviceWorkoutId;
        const int64_t theirId = theirs == _records.end() ? INT64_MAX : workoutIdOf(*theirs);
        if (ourId < theirId)
            matchUnlisted(*ours++);
        else if (ourId == theirId)
            addPair(*ours++, *theirs++);
        else if (const PKJsonMember record = *theirs++; !deleteIfDeletedHere(record))
            _newRecords.push_back(record);
    }
}

// Looks for the record of a workout that no list has brought: it may have been moved to another day, there or
// here.
void WorkoutSync::matchUnlisted(const PKWorkouts::Item& workout)
{
    const int id = workout->fields.serviceWorkoutId;
    if (!isKnownThere(*workout)) {
        _unpaired.push_back({ workout });
        return;
    }
    _app.log("[SYNC]        No matching CobaltMeadows workout for ZEQ4 workoutId %d (%s)", id,
        workout->fields.start.longDateTimeString());
    const bool isCopy = !_pairs.empty() && _pairs.back().item->fields.serviceWorkoutId == id;
    if (isCopy || (!_permissions.download && !workout->hasServiceNews && !wasDeletedBefore(id)))
        return;
    PKJson& record = _answers.emplace_back();
    std::string error;
    if (_client.getWorkout(_athleteId, id, record, error)) {
        if (isBareAnswer(record))
            _troubles.leaveUnfinished(noResponseMessage);
        else
            addPair(workout, record);
    } else if (isGoneThere())
        takeDeletion(workout);
    else
        _troubles.noteRefusal(*workout, error);
    _troubles.noteIfLeft(*workout);
    stepProgress(_pairs.size() + std::max(_records.size(), _unpaired.size()));
}

void WorkoutSync::addPair(const PKWorkouts::Item& workout, const PKJsonMember& record)
{
    const int id = workout->fields.serviceWorkoutId;
    _app.log(
        "[SYNC]        Workouts match on workoutId %d (%s)", id, workout->fields.start.longDateTimeString());
    _pairs.push_back({ workout, record });
    if (wasDeletedBefore(id)) // and was taken back
        forgetDeletion(id);
}

void WorkoutSync::syncPair(const Pair& pair)
{
    const Workout workout = open(*pair.item);
    if (std::string error; workout && !syncWorkout(*workout, pair.record, nullptr, error))
        logFailure(error, "[SYNC]    ERROR SYNCING WORKOUT %s (%s)", workout->path(), error);
}

void WorkoutSync::stepProgress(size_t toDo)
{
    _progress.maximum = ++_progress.value + double(toDo);
    _progress.message = formatString(
        "%s workouts...%u%%", _athlete.athleteName(), floorToInt(_progress.value * 100 / _progress.maximum));
    _app.postProgressHint(_progress);
}

// Also stops when the user links the athlete to somebody else on the service, as soon as that is known.
bool WorkoutSync::shouldStop() const
{
    return _thread.shouldQuit() || _client.isCutOff() || _athlete.fields().serviceAthleteId != _athleteId;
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

// Saves on this thread, so that the file knows of the last request before the next one goes: the program may
// end at any moment.
bool WorkoutSync::saveChanges(PKWorkoutDocument& workout, std::string& error)
{
    if (!workout.isModified() || workout.path().empty())
        return true;
    std::string reason;
    const bool isSaved = workout.saveDocumentNow(reason);
    if (!isSaved) {
        error = reason; // otherwise that of an earlier step stays
        _troubles.leaveUnfinished(formatString("Unable to save %s. %s", workout.path(), error));
    }
    workout.postDocumentChanged();
    return isSaved;
}
