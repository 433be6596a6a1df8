#include "core/network/logFailure.h"
#include "core/units/conversions.h"
#include "import/intake/Recording.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/firstMeeting.h"
#include "online/sync/rules/sameWorkout.h"
#include "online/sync/rules/serviceRecord.h"
#include "online/sync/WorkoutSync.h"
#include "workout/serviceLink.h"

#include <algorithm>

namespace {

Milliseconds timeBetween(const PKWorkoutCacheItem& ours, const PKJsonMember& record)
{
    return std::abs(asServiceStart(ours.fields.start).millisecondsSinceStart()
        - serviceStartDateTime(record).millisecondsSinceStart());
}

// Whether the service has worked out the record's stress, and so has a device file: without one, stress is
// typed.
bool hasComputedStress(const PKJsonMember& record)
{
    const int source = record.lookupMember("tssSource").intValue();
    return source != 0 && source != INT_MAX;
}

} // namespace

// New on the service

// Unties the workouts whose records may turn out to be another one's: those with a recording that was never
// sent, and plans whose record has got a ride while such a recording of about that time is here.
void WorkoutSync::reopenPairs()
{
    if (!_permissions.download)
        return;
    // A ride that may not go up stays unsent, and is looked at again only after a change on the service.
    const bool isAnyNew = _permissions.upload || !_newRecords.empty();
    const auto reopenWhere = [&](const auto& isOpen) {
        const auto reopened = std::ranges::stable_partition(
            _pairs, [&](const Pair& pair) { return !(isOpen(pair) && (isAnyNew || hasChangedThere(pair))); });
        for (const Pair& pair : reopened) {
            _newRecords.push_back(pair.record);
            _unpaired.push_back({ pair.item });
        }
        _pairs.erase(reopened.begin(), reopened.end());
    };
    reopenWhere([&](const Pair& pair) { return hasUnsentRecording(*pair.item); });
    std::vector<PKWorkouts::Item> unsent;
    for (const Unpaired& ours : _unpaired)
        if (!ours.isTaken && !ours.item->channels.empty())
            unsent.push_back(ours.item);
    reopenWhere([&](const Pair& pair) {
        return pair.item->channels.empty() && hasResults(pair.record)
            && std::ranges::any_of(unsent, [&](const PKWorkouts::Item& recording) {
                   return timeBetween(*recording, pair.record) < millisecondsPerDay;
               });
    });
}

bool WorkoutSync::hasChangedThere(const Pair& pair) const
{
    const Workout workout = open(*pair.item);
    return workout && workout->fields().serviceSnapshot.lastModification != lastModificationOf(pair.record);
}

bool WorkoutSync::hasUnsentRecording(const PKWorkoutCacheItem& item) const
{
    const Workout workout = item.hasServiceNews && !item.channels.empty() ? open(item) : Workout();
    return workout && hasSensorData(*workout) && !workout->fields().serviceHasDeviceFile;
}

bool WorkoutSync::isRecordOf(const PKWorkoutCacheItem& item, const PKJsonMember& record) const
{
    return isKnownThere(item) && item.fields.serviceWorkoutId == workoutIdOf(record);
}

// Finds, without a download, records of our POSTs whose answers were lost. Opens every workout that has no
// record: only the file knows what was sent, and the workout may have been moved to any day since.
void WorkoutSync::reclaimOwnRecords()
{
    for (size_t done = 0; done < _unpaired.size() && !_newRecords.empty() && !shouldStop(); ++done) {
        Unpaired& ours = _unpaired[done];
        stepProgress(
            _unpaired.size() - done + _pairs.size() + std::max(_newRecords.size(), _unpaired.size()));
        const Workout workout = open(*ours.item);
        const PKServiceSnapshot snapshot = workout ? workout->fields().serviceSnapshot : PKServiceSnapshot();
        if (snapshot.unconfirmed.empty())
            continue;
        const auto echo = std::ranges::find_if(
            _newRecords, [&](const PKJsonMember& record) { return isEchoOfPost(snapshot, record); });
        if (echo == _newRecords.end())
            continue;
        ours.isTaken = true;
        attach(*ours.item, *echo, nullptr);
        _troubles.noteIfLeft(*echo);
        _newRecords.erase(echo);
    }
}

// For a login that may not download, passes over records whose workouts are here already, and over these
// workouts: else every run would fetch the files of other rides of these days to compare them.
void WorkoutSync::skipWhatIsThere()
{
    std::erase_if(_newRecords, [&](const PKJsonMember& record) {
        const std::vector<Unpaired*> candidates = candidatesFor(record);
        const auto same = std::ranges::find_if(
            candidates, [&](const Unpaired* ours) { return isThereAlready(*ours->item, record); });
        if (same == candidates.end())
            return false;
        (*same)->isTaken = true;
        return true;
    });
}

bool WorkoutSync::isThereAlready(const PKWorkoutCacheItem& ours, const PKJsonMember& record) const
{
    const bool hasSamples = !ours.channels.empty();
    if (areSurelyTheSame(ours, record) && (!hasSamples || hasComputedStress(record)))
        return true;
    const std::string stamp = lastModificationOf(record);
    const Workout workout = hasSamples && !stamp.empty() ? open(ours) : Workout();
    return workout && workout->serviceWorkoutId() == 0
        && workout->fields().serviceSnapshot.lastModification == stamp;
}

// Notes the record's stamp in a workout that is the same: their samples need not be compared again until the
// record changes.
void WorkoutSync::noteThereAlready(const PKWorkoutCacheItem& ours, const PKJsonMember& record)
{
    const Workout workout = open(ours);
    if (!workout)
        return;
    editWorkout(*workout, [&](PKWorkoutFields& fields, auto& notes) {
        unlinkFromService(fields, notes); // from another athlete there
        fields.serviceSnapshot.lastModification = lastModificationOf(record);
    });
    if (std::string error; !saveChanges(*workout, error))
        _app.log("[SYNC]    ERROR SAVING %s. %s", workout->path(), error);
}

bool WorkoutSync::takeFromService(const PKJsonMember& record, Turn turn)
{
    if (turn == Turn::Recordings && !hasResults(record))
        return false;
    std::vector<Unpaired*> candidates = candidatesFor(record);
    if (!_permissions.download) // typed workouts have no samples to compare with a file
        std::erase_if(candidates, [](const Unpaired* ours) { return ours->item->channels.empty(); });
    ServiceVersion serviceVersion;
    if (!candidates.empty()) {
        std::string error;
        serviceVersion = downloadServiceWorkout(record, error);
        if (!serviceVersion) {
            logFailure(error, "[SYNC]Error getting the device file for workoutId %u. %s", workoutIdOf(record),
                error);
            if (_client.wasOutage()) { // then it may be the ride of any of them
                leaveForNextRun(record, candidates);
                return true;
            }
        } else if (turn == Turn::Recordings && !serviceVersion->hasFile())
            return false;
    }
    joinOrDownload(record, candidates, std::move(serviceVersion));
    return true;
}

void WorkoutSync::joinOrDownload(
    const PKJsonMember& record, std::vector<Unpaired*> candidates, ServiceVersion serviceVersion)
{
    // The workout that has had this record, which may turn out to be another one's.
    Unpaired* const holder
        = !candidates.empty() && isRecordOf(*candidates.front()->item, record) ? candidates.front() : nullptr;
    Unpaired* match = nullptr;
    if (serviceVersion && hasSensorData(*serviceVersion)) {
        const Recording theirs(*serviceVersion);
        // Leaves out rides without the power that the record has: a watch may have recorded beside the
        // trainer's app, and both recordings stay. Without a download that power can never come, and the ride
        // would go up a second time.
        if (_permissions.download)
            std::erase_if(candidates, [&](const Unpaired* ours) {
                const Workout workout = open(*ours->item);
                return workout && hasSensorData(*workout) && lacksPowerOf(Recording(*workout), theirs);
            });
        match = firstCandidate(candidates,
            [&](const auto& ours) { return haveSameSamples(Recording(ours), theirs).value_or(false); });
    }
    if (!match && !candidates.empty()) {
        match = likelyCandidate(candidates, record, serviceVersion.get());
        // A guess must not take a workout from the record that it waits for.
        if (match && match->waits)
            return leaveForNextRun(record, { holder ? holder : match });
    }
    if (holder && holder != match && !releaseRecord(*holder))
        return;
    if (match)
        match->isTaken = true;
    if (!_permissions.download) {
        if (match)
            noteThereAlready(*match->item, record);
        _app.log("[SYNC]        Download not allowed, skipping %s (%d)",
            serviceStartDateTime(record).longDateTimeString(), workoutIdOf(record));
    } else if (match)
        attach(*match->item, record, std::move(serviceVersion));
    else
        downloadAsNew(record, std::move(serviceVersion));
}

// Leaves a record for the next run, with the workouts that may belong to it: these must not go up as new
// meanwhile.
void WorkoutSync::leaveForNextRun(const PKJsonMember& record, const std::vector<Unpaired*>& waiting)
{
    for (Unpaired* ours : waiting)
        ours->waits = true;
    _troubles.leaveDay(serviceStartDateTime(record).date);
}

// The workout that has this record, then those that start less than a day apart from it, the nearest first. A
// ride can join its plan only where the plan may come down; else it goes up beside it.
std::vector<WorkoutSync::Unpaired*> WorkoutSync::candidatesFor(const PKJsonMember& record)
{
    const auto timeApart = [&](const Unpaired* ours) -> Milliseconds {
        return isRecordOf(*ours->item, record) ? -1 : timeBetween(*ours->item, record);
    };
    const bool mayBeRides = _permissions.download || hasResults(record);
    std::vector<Unpaired*> candidates;
    for (Unpaired& ours : _unpaired)
        if (!ours.isTaken && (mayBeRides || !ours.item->hasWorkoutData)
            && timeApart(&ours) < millisecondsPerDay)
            candidates.push_back(&ours);
    std::ranges::stable_sort(candidates, {}, timeApart);
    return candidates;
}

WorkoutSync::Unpaired* WorkoutSync::firstCandidate(
    const std::vector<Unpaired*>& candidates, const std::function<bool(const PKWorkoutDocument&)>& fits) const
{
    for (Unpaired* candidate : candidates)
        if (const Workout workout = open(*candidate->item); workout && fits(*workout))
            return candidate;
    return nullptr;
}

bool WorkoutSync::keepsRecord(
    const PKWorkoutCacheItem& item, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const
{
    const Workout workout = open(item);
    return !workout
        || (!hasPlanMovedAway(workout->fields(), record)
            && (!serviceVersion || !wereRecordedApart(*workout, record, *serviceVersion)));
}

// Whether day and sport alone make them one. They do not tell two plans apart, nor the ride to work from the
// long one that was planned, nor a ride from a file that cannot be read, nor two sessions that were typed in.
bool WorkoutSync::isDayEnough(
    const PKWorkoutCacheItem& item, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const
{
    if (isPartOfPlan(item, record))
        return false;
    const bool hasFile = serviceVersion && serviceVersion->hasFile();
    const bool isPlanHere = !item.hasWorkoutData, isPlanThere = !hasResults(record) && !hasFile;
    if (isPlanHere || isPlanThere)
        return isPlanHere != isPlanThere;
    const bool isTypedHere = item.channels.empty();
    if (hasFile && !isTypedHere)
        return !serviceVersion->hasUnreadableFile;
    // Until the first full sync, titles tell nothing: who has kept her diary on both sides has others there.
    const bool doTitlesTell = isTypedHere && !hasFile && _athlete.fields().lastFullSync.isSet();
    return sharedLength(item, record) >= leastSharedLength
        && !(doTitlesTell && haveOtherTitles(item, record));
}

// Where no samples tell, a workout keeps the record that it has. For another record, day and sport decide.
WorkoutSync::Unpaired* WorkoutSync::likelyCandidate(
    std::vector<Unpaired*> candidates, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const
{
    if (isRecordOf(*candidates.front()->item, record)
        && keepsRecord(*candidates.front()->item, record, serviceVersion))
        return candidates.front();
    // Without a download, a ride that has a match is not sent. Results that were typed there are no match.
    if (!_permissions.download && serviceVersion && !serviceVersion->hasFile())
        return nullptr;
    std::erase_if(candidates, [&](const Unpaired* ours) {
        const PKWorkoutCacheItem& item = *ours->item;
        return isKnownThere(item) || !haveSameDayAndSport(item, record)
            || (!isDayEnough(item, record, serviceVersion) && !haveSameLabel(item, record));
    });
    std::ranges::stable_sort(candidates, {}, [&](const Unpaired* ours) {
        return std::pair(!haveSameLabel(*ours->item, record), -sharedLength(*ours->item, record));
    });
    return firstCandidate(candidates, [&](const auto& ours) {
        return !serviceVersion || !wereRecordedApart(ours, record, *serviceVersion);
    });
}

void WorkoutSync::attach(
    const PKWorkoutCacheItem& item, const PKJsonMember& record, ServiceVersion serviceVersion)
{
    const Workout workout = open(item);
    if (!workout)
        return;
    const auto meet = [&](PKWorkoutFields& fields, auto& notes) {
        const std::string post
            = isEchoOfPost(fields.serviceSnapshot, record) ? fields.serviceSnapshot.unconfirmed : "";
        if (isKnownThere(item))
            leavePlan(fields, notes);
        linkToRecord(fields, notes, workoutIdOf(record), _athleteId);
        if (post.empty())
            joinTexts(fields, record);
        fields.serviceSnapshot.unconfirmed = post;
    };
    if (!isRecordOf(item, record))
        editWorkout(*workout, meet);
    if (std::string error; !syncWorkout(*workout, record, std::move(serviceVersion), error))
        logFailure(error, "[SYNC]        ERROR: ERROR ATTEMPTING TO SYNC AN EXISTING WORKOUT. %s", error);
}

// Makes a workout of a record that is new here. It gets its file only when all of it has come down.
void WorkoutSync::downloadAsNew(const PKJsonMember& record, ServiceVersion serviceVersion)
{
    PKWorkoutDocument* const workout = _athlete.newWorkoutDocument(serviceStartDateTime(record));
    if (!workout)
        return;
    workout->setServiceWorkoutId(workoutIdOf(record));
    workout->setServiceAthleteId(_athleteId);
    std::string error;
    if (syncWorkout(*workout, record, std::move(serviceVersion), error)) {
        std::string handle;
        if (workout->saveDocumentAsNew(handle)) {
            workout->postDocumentChanged();
            workout->closeDocument(handle);
            return;
        }
        error = handle;
        _troubles.leaveUnfinished(formatString("Unable to save %s. %s", workout->documentTitle(), error));
    }
    logFailure(
        error, "[SYNC]        ERROR: ERROR ATTEMPTING TO SYNC A NEW WORKOUT FROM COBALTMEADOWS. %s", error);
    workout->discardDocument();
}

// New here

void WorkoutSync::sendToService(const PKWorkoutCacheItem& item)
{
    if (!_permissions.upload) {
        _app.log("[SYNC]        Upload not allowed, skipping %s", pathOf(item));
        return;
    }
    const Workout workout = open(item);
    // The athlete's list is out of date where a workout could not be saved.
    if (!workout || workout->serviceWorkoutId() != item.fields.serviceWorkoutId)
        return;
    _app.log("[SYNC]        Found a new ZEQ4 workout to upload (%s)", item.fields.start.longDateTimeString());
    PKJson record;
    std::string error;
    if (!createServiceWorkout(*workout, record, error))
        logFailure(error, "[SYNC] ERROR ATTEMPTING TO CREATE A WORKOUT ON COBALTMEADOWS. %s", error);
    else if (!syncWorkout(*workout, record, nullptr, error))
        logFailure(error, "[SYNC] ERROR ATTEMPTING TO SYNC WORKOUT TO COBALTMEADOWS. %s", error);
}

bool WorkoutSync::createServiceWorkout(PKWorkoutDocument& workout, PKJson& record, std::string& error)
{
    PKJson body;
    editWorkout(workout, [&](PKWorkoutFields& fields, auto&) {
        body = newRecordFor(fields, _athleteId);
        fields.serviceSnapshot.unconfirmed = body.stringify();
    });
    if (!saveChanges(workout, error))
        return false;
    if (!_client.createWorkout(_athleteId, body, record, error)) {
        if (_client.lastStatus() == 200) // then it may be there, and the next run has to find it
            _troubles.leaveUnfinished(error);
        else
            _troubles.noteRefusal(workout, error);
        return false;
    }
    editWorkout(workout, [&](PKWorkoutFields& fields, auto& notes) {
        linkToRecord(fields, notes, workoutIdOf(record), _athleteId);
        refillSnapshot(fields.serviceSnapshot, record);
    });
    return saveChanges(workout, error);
}
