#include "core/channelTables.h"
#include "core/network/logFailure.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/firstMeeting.h"
#include "online/sync/rules/measuredWorkout.h"
#include "online/sync/rules/serviceNews.h"
#include "online/sync/rules/serviceRecord.h"
#include "online/sync/WorkoutSync.h"
#include "workout/serviceLink.h"

#include <algorithm>

namespace {

// Whether the service has read a file without power for a ride that has it: a watch may have recorded beside
// the trainer's app. Results in the record itself prove no file, as they may have been typed.
bool lackedPower(const PKWorkoutDocument& workout)
{
    const PKWorkoutFields fields = workout.fields();
    const PKWorkoutTotals& read = fields.serviceSnapshot.totals;
    const auto isSet = [](double total) { return total > 0 && !isMissingValue(total); };
    return sportGroup(fields.sport) == SportGroup::bike && isSet(measureWorkout(workout).totals.work)
        && (isSet(read.stress) || isSet(read.distance)) && !isSet(read.work);
}

} // namespace

// Whether the service has just answered that it has no such workout, or no longer.
bool WorkoutSync::isGoneThere() const
{
    constexpr int badRequest = 400;
    return _client.lastStatus() == badRequest;
}

// A workout that was deleted there since the run began is no trouble: the next run finds it gone. After a
// full sync, no run asks for one of long ago again.
void WorkoutSync::noteRefusalToShow(const PKJsonMember& record, const std::string& error)
{
    if (isGoneThere())
        return;
    PKAthleteFields synced;
    synced.lastFullSync = _app.now();
    if (serviceStartDateTime(record).date < syncWindow(synced, PKDate::today()).first)
        _troubles.noteRefusalForGood(record, error);
    else
        _troubles.noteRefusal(record, error);
}

bool WorkoutSync::wasDeletedBefore(int workoutId) const
{
    return std::ranges::count(_deletedIds, workoutId) > 0;
}

// Deleted here

void WorkoutSync::sendDeletions()
{
    std::vector<int> ours;
    for (const auto& workout : _athlete.workouts())
        ours.push_back(workout->fields.serviceWorkoutId);
    for (const auto& [id, modification] : _deletionsToSend)
        if (_permissions.upload && !std::ranges::count(ours, id) && !shouldStop())
            sendDeletion(id, modification);
}

// Deletes a record on the service, unless it has changed since the workout was deleted here: then somebody
// wants it, and it comes down as a new one.
void WorkoutSync::sendDeletion(int workoutId, const std::string& knownModification)
{
    PKJson& record = _answers.emplace_back();
    std::string error;
    const bool isFound = _client.getWorkout(_athleteId, workoutId, record, error);
    if (isFound ? isBareAnswer(record) : !isGoneThere())
        return;
    if (isFound && !knownModification.empty() && knownModification != lastModificationOf(record)) {
        const auto listed = std::ranges::lower_bound(_records, workoutId, {}, workoutIdOf);
        if (listed != _records.end() && workoutIdOf(*listed) == workoutId)
            *listed = record;
        else
            _records.insert(listed, record);
        forgetDeletion(workoutId);
    } else if (!isFound || deleteThere(record))
        _athlete.editFields(
            [workoutId](PKAthleteFields& fields) { fields.deletionsToSend.erase(workoutId); });
}

bool WorkoutSync::deleteThere(const PKJsonMember& record)
{
    const int id = workoutIdOf(record);
    const std::string start = serviceStartDateTime(record).longDateTimeString();
    std::string error;
    if (_client.deleteWorkout(_athleteId, id, error) || isGoneThere()) {
        _app.log("[SYNC]        Deleted CobaltMeadows workout %d (%s)", id, start);
        return true;
    }
    logFailure(error, "[SYNC]        ERROR ATTEMPTING TO DELETE COBALTMEADOWS WORKOUT %d (%s). %s", id, start,
        error);
    if (_client.lastStatus() != 200) // else the answer was only empty
        _troubles.noteRefusal(record, error);
    return false;
}

// Deletes a record that no workout here has, if its workout was deleted here. Answers whether it was.
bool WorkoutSync::deleteIfDeletedHere(const PKJsonMember& record)
{
    const int id = workoutIdOf(record);
    const PKAthleteFields athlete = _athlete.fields();
    if (!std::ranges::count(athlete.deletedServiceWorkoutIds, id))
        return false;
    _app.log("[SYNC]        No matching ZEQ4 workout for CobaltMeadows workoutId %d (%s)", id,
        serviceStartDateTime(record).longDateTimeString());
    // Leaves out deletions still to be sent: they have had their turn, or were made since the run began.
    const bool isOlder = !_deletionsToSend.contains(id) && !athlete.deletionsToSend.contains(id);
    if (_permissions.upload && isOlder)
        deleteThere(record);
    _troubles.noteIfLeft(record);
    return true;
}

void WorkoutSync::forgetDeletion(int workoutId)
{
    _athlete.editFields([workoutId](PKAthleteFields& fields) {
        std::erase(fields.deletedServiceWorkoutIds, workoutId);
        fields.deletionsToSend.erase(workoutId);
    });
}

// Deleted there

// Trashes a workout that is gone there, if the service had it whole. Any other, or one taken out of the
// trash, is new to it from now on.
void WorkoutSync::takeDeletion(const PKWorkouts::Item& item)
{
    const Workout workout = open(*item);
    if (!workout)
        return;
    const int id = item->fields.serviceWorkoutId;
    if (!wasDeletedBefore(id) && !hasServiceNews(*workout) && !lackedPower(*workout)) {
        if (_permissions.download)
            moveToTrash(*item);
        return;
    }
    if (wasDeletedBefore(id))
        forgetDeletion(id);
    editWorkout(*workout, unlinkFromService);
    if (const auto unlinked = saveUnlinked(*workout))
        _unpaired.push_back({ unlinked });
}

// Moves only a few recordings in a run: a service in trouble may answer for an hour as if it had nothing.
void WorkoutSync::moveToTrash(const PKWorkoutCacheItem& item)
{
    constexpr unsigned mostRecordings = 10; // plans have no limit: a coach may take back a whole season
    if (item.hasWorkoutData && _trashedRecordings == mostRecordings)
        return _troubles.leaveUnfinished(formatString(
            "CobaltMeadows no longer has it, like %u others that are in the trash now.", mostRecordings));
    _trashedRecordings += item.hasWorkoutData;
    _app.forwardToRootWidget("root", "trashworkout", pathOf(item));
    _app.log("[SYNC]        Moved ZEQ4 workout to trash %d (%s)", item.fields.serviceWorkoutId,
        item.fields.start.longDateTimeString());
}

// Saves a workout that has lost its record. Answers its new item in the athlete's list, or null when that
// fails.
PKWorkouts::Item WorkoutSync::saveUnlinked(PKWorkoutDocument& workout)
{
    std::string error;
    return saveChanges(workout, error) ? _athlete.findWorkoutByPath(workout.relativePath()) : nullptr;
}

// Takes the record from a workout, before another one gets it. The other way round, a program that is killed
// in between would leave two workouts with its id, and only one of them would ever be synchronised. A ride
// leaves the plan's words behind; a plan without news goes to the trash, as the other workout gets all of it.
bool WorkoutSync::releaseRecord(Unpaired& ours)
{
    const Workout workout = open(*ours.item);
    if (!workout)
        return false;
    const bool hasNews = hasServiceNews(*workout), isRide = hasSensorData(*workout);
    editWorkout(*workout, [&](PKWorkoutFields& fields, auto& notes) {
        if (isRide)
            leavePlan(fields, notes);
        unlinkFromService(fields, notes);
    });
    const auto unlinked = saveUnlinked(*workout);
    if (!unlinked)
        return false;
    if (!hasNews)
        moveToTrash(*ours.item);
    ours.item = unlinked;
    ours.isTaken = !hasNews;
    return true;
}
