#pragma once

#include "athlete/document/PKAthleteDocument.h"
#include "core/documents/OpenedDocument.h"
#include "core/encoding/PKJson.h"
#include "online/sync/rules/SyncPermissions.h"
#include "online/sync/SyncTroubles.h"

#include <deque>

class CobaltMeadows;

struct SyncWindow {
    PKDate first;
    PKDate last;
};
// All days until a full sync has got through. From then on the last 30, or all since the last sync if that
// was earlier.
SyncWindow syncWindow(const PKAthleteFields&, const PKDate& today);

bool hasSensorData(const PKWorkoutDocument&);

// Brings the workouts of one athlete together with those on the service, once. One source file per kind of
// work.
class WorkoutSync {
public:
    WorkoutSync(const PKThread&, CobaltMeadows&, PKAthleteDocument&, int serviceAthleteId, SyncPermissions,
        PKProgressHint&);
    // False when it was cut off: then the next run must look at the same days again.
    [[nodiscard]] bool syncAthleteWorkouts(const SyncWindow&, std::string& error);
    const SyncTroubles& troubles() const { return _troubles; }

private:
    using Workout = OpenedDocument<PKWorkoutDocument>;
    // The workout in the service's device file; without a path.
    struct ServiceWorkout : PKWorkoutDocument {
        bool hasUnreadableFile = false; // then it has no samples
        bool hasFile() const { return hasUnreadableFile || hasSensorData(*this); }
    };
    using ServiceVersion = std::unique_ptr<ServiceWorkout>;
    enum class Outcome { Synced, Failed, Overtaken }; // by somebody who has changed the record meanwhile
    enum class Turn { Recordings, Others }; // of the new records
    struct Pair {
        PKWorkouts::Item item;
        PKJsonMember record;
    };
    // A workout of ours that the service does not know by its id, or that may belong to another record.
    struct Unpaired {
        PKWorkouts::Item item;
        bool isTaken = false;
        bool waits = false; // for the next run: it may belong to a record that this one leaves
    };

    // The two lists (WorkoutSync.cpp)
    void listLatestEdits();
    bool isKnownThere(const PKWorkoutCacheItem&) const; // as far as we know
    std::vector<SyncWindow> listsToAskFor(const SyncWindow&) const; // the newest days first
    bool discover(const std::vector<SyncWindow>&, std::string& error);
    std::vector<PKWorkouts::Item> localWorkouts(const std::vector<SyncWindow>&) const;
    void matchByIds(const std::vector<PKWorkouts::Item>&);
    void matchUnlisted(const PKWorkouts::Item&);
    void addPair(const PKWorkouts::Item&, const PKJsonMember& record);
    void syncPair(const Pair&);
    void stepProgress(size_t toDo);
    bool shouldStop() const;
    std::string pathOf(const PKWorkoutCacheItem&) const;
    Workout open(const PKWorkoutCacheItem&) const;
    bool saveChanges(PKWorkoutDocument&, std::string& error);

    // What was deleted on one side (deletions.cpp)
    void sendDeletions();
    void sendDeletion(int workoutId, const std::string& knownModification);
    bool deleteThere(const PKJsonMember& record);
    bool deleteIfDeletedHere(const PKJsonMember& record);
    void takeDeletion(const PKWorkouts::Item&);
    void moveToTrash(const PKWorkoutCacheItem&);
    PKWorkouts::Item saveUnlinked(PKWorkoutDocument&);
    bool releaseRecord(Unpaired&);
    void forgetDeletion(int workoutId);
    bool wasDeletedBefore(int workoutId) const;
    bool isGoneThere() const; // after a request for it
    void noteRefusalToShow(const PKJsonMember& record, const std::string& error); // of the last request

    // What is new on one side (newWorkouts.cpp)
    void reclaimOwnRecords(); // takes them out of the new ones
    void reopenPairs();
    bool hasChangedThere(const Pair&) const;
    bool hasUnsentRecording(const PKWorkoutCacheItem&) const;
    bool isRecordOf(const PKWorkoutCacheItem&, const PKJsonMember& record) const; // as far as we know
    void skipWhatIsThere(); // takes them out of the new records
    bool isThereAlready(const PKWorkoutCacheItem&, const PKJsonMember& record) const;
    void noteThereAlready(const PKWorkoutCacheItem&, const PKJsonMember& record);
    bool takeFromService(const PKJsonMember& record, Turn); // false when this is not its turn
    void joinOrDownload(const PKJsonMember& record, std::vector<Unpaired*> candidates, ServiceVersion);
    void leaveForNextRun(const PKJsonMember& record, const std::vector<Unpaired*>& waiting);
    std::vector<Unpaired*> candidatesFor(const PKJsonMember& record);
    Unpaired* firstCandidate(
        const std::vector<Unpaired*>&, const std::function<bool(const PKWorkoutDocument&)>& fits) const;
    bool keepsRecord(
        const PKWorkoutCacheItem&, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const;
    bool isDayEnough(
        const PKWorkoutCacheItem&, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const;
    Unpaired* likelyCandidate(
        std::vector<Unpaired*>, const PKJsonMember& record, const ServiceWorkout* serviceVersion) const;
    void attach(const PKWorkoutCacheItem&, const PKJsonMember& record, ServiceVersion);
    void downloadAsNew(const PKJsonMember& record, ServiceVersion);
    void sendToService(const PKWorkoutCacheItem&);
    bool createServiceWorkout(PKWorkoutDocument&, PKJson& record, std::string& error);

    // Samples (sensorData.cpp)
    bool syncSensorData(PKWorkoutDocument&, PKJson& record, ServiceVersion, std::string& error);
    bool uploadSamples(PKWorkoutDocument&, PKJson& record, std::string& error);
    void takeSamples(PKWorkoutDocument&, const PKJson& record, const PKWorkoutDocument& serviceVersion);
    ServiceVersion downloadServiceWorkout(const PKJsonMember& record, std::string& error);
    bool downloadDetailData(
        const PKJsonMember& record, std::string& name, std::string& data, std::string& error);

    // One workout, and its values and notes (metadata.cpp)
    bool syncWorkout(PKWorkoutDocument&, const PKJsonMember& record, ServiceVersion, std::string& error);
    Outcome syncWorkoutMetaData(PKWorkoutDocument&, PKJson& record, std::string& error);
    Outcome fetchAgain(PKJson& record, std::string& error);
    bool putWorkout(PKWorkoutDocument&, const PKJson& body, const PKJson& noteEdits, std::string& error);
    bool fetchIfBare(int workoutId, PKJson& answer, std::string& error);

    PKApp& _app = *PKApp::current();
    const PKThread& _thread;
    CobaltMeadows& _client;
    PKAthleteDocument& _athlete;
    const int _athleteId;
    const SyncPermissions _permissions;
    PKProgressHint& _progress;
    std::vector<int> _deletedIds; // these two as they were when the run began
    std::map<int, std::string> _deletionsToSend;
    std::deque<PKJson> _answers; // as the service sent them
    std::vector<PKJsonMember> _records; // in those answers; by id
    std::vector<Pair> _pairs;
    std::vector<PKJsonMember> _newRecords;
    std::vector<Unpaired> _unpaired;
    unsigned _trashedRecordings = 0;
    SyncTroubles _troubles;
};

// Decides and writes in one step what depends on a workout's values: the user may edit it at any moment.
// Answers whether anything differs afterwards; only then it counts as modified.
bool editWorkout(
    PKWorkoutDocument&, const std::function<void(PKWorkoutFields&, std::vector<PKWorkoutNote>&)>&);
