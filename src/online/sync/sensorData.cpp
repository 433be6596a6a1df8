#include "athlete/library/folderNames.h"
#include "core/encoding/PKReader.h"
#include "core/encoding/PKWriter.h"
#include "core/network/logFailure.h"
#include "core/text/text.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/deviceFiles.h"
#include "online/sync/rules/serviceRecord.h"
#include "online/sync/WorkoutSync.h"

namespace {

// Why the samples of an unchanged record can be passed over. Empty when the service's file is worth a look
// all the same.
std::string_view reasonToSkipSamples(bool hasOurs, bool hasTheirs, SyncPermissions may)
{
    if (hasOurs == hasTheirs)
        return hasOurs ? "both ZEQ4 and CobaltMeadows have device data"
                       : "neither ZEQ4 nor CobaltMeadows have device data";
    if (hasOurs)
        return may.upload ? "" : "upload not allowed";
    return may.download ? "" : "download not allowed";
}

// Notes that the record has a device file. Its duration at that moment is the service's reading of the file,
// not somebody's edit.
void noteDeviceFile(PKWorkoutDocument& workout, const PKJsonMember& record)
{
    editWorkout(workout, [&, hasOwnSamples = hasSensorData(workout)](PKWorkoutFields& fields, auto&) {
        if (std::exchange(fields.serviceHasDeviceFile, true))
            return;
        fields.serviceSnapshot.totals = {}; // to be asked for
        if (hasOwnSamples)
            fields.serviceSnapshot.actualHours = record.lookupMember("totalTime").numberValue();
    });
}

// Where somebody has moved the record since it was last seen: the day, and the hour if the record tells when
// the ride began. Unset if nobody has. A plan's start tells nothing of it, as it stays behind in a move.
PKDateTime newStartOf(const PKJsonMember& record, const PKServiceSnapshot& snapshot)
{
    if (serviceStartText(record) == snapshot.start) // which may be that of a plan on another day
        return {};
    PKDateTime start, known;
    known.parseISO8601(snapshot.start, true);
    const bool hasStart = record.hasMember("startTime");
    start.parseISO8601(record.lookupMember(hasStart ? "startTime" : "workoutDay").stringValue(), true);
    if (!hasStart)
        start.time = PKTime();
    const bool isSame = hasTimeOfDay(start) ? start == known : start.date == known.date;
    return isSame ? PKDateTime() : start;
}

// Settles the start of a ride where that of its record may be a plan's. The ride keeps its own, unless its
// recording was deleted there and the record was moved: then it moves along. The snapshot learns the record's
// start, so the ride's goes up where it differs.
void settleStart(PKWorkoutDocument& workout, const PKJsonMember& record, bool mayDownload)
{
    editWorkout(workout, [&](PKWorkoutFields& fields, auto&) {
        const PKDateTime moved = newStartOf(record, fields.serviceSnapshot);
        if (moved.isSet() && !mayDownload)
            return; // the two stay apart, and only a move here goes up
        if (moved.isSet() && fields.serviceHasDeviceFile)
            fields.start = { moved.date, hasTimeOfDay(moved) ? moved.time : fields.start.time };
        fields.serviceSnapshot.start = serviceStartText(record);
    });
}

// The recording as its device wrote it, else an export of the samples.
bool fileToUpload(const PKWorkoutDocument& workout, std::string& type, std::string& bytes)
{
    if (auto original = workout.originalFileData(); original && !original->empty()) {
        type = workout.originalFileType();
        bytes = std::move(*original);
        return true;
    }
    PKMemoryWriter writer(workout.fileName());
    const bool isExported = workout.exportPWX(writer);
    type = "pwx";
    bytes = writer.takeBytes();
    return isExported;
}

void takeThresholds(PKAthleteValues& values, const PKJsonMember& details)
{
    for (const auto& [zones, value] : { std::pair("timeInHeartRateZones", &values.thresholdHeartRate),
             std::pair("timeInPowerZones", &values.thresholdPower),
             std::pair("timeInSpeedZones", &values.thresholdPace) })
        if (details.lookupMember(zones).hasMember("threshold"))
            *value = details.lookupMember(zones).lookupMember("threshold").numberValue();
}

} // namespace

// Brings the samples to the side that lacks them. After an upload, the record is the service's answer.
bool WorkoutSync::syncSensorData(
    PKWorkoutDocument& workout, PKJson& record, ServiceVersion serviceVersion, std::string& error)
{
    _app.log("[SYNC]            Syncing sensor data for workoutId %d (%s)", workoutIdOf(record),
        workout.documentTitle());
    const PKWorkoutFields fields = workout.fields();
    const double length = workout.recordedLength();
    const std::string_view reason = reasonToSkipSamples(
        !isMissingValue(length) && !nearlyEqual(length, 0), fields.serviceHasDeviceFile, _permissions);
    const std::string& known = fields.serviceSnapshot.lastModification;
    if (!known.empty() && known == lastModificationOf(record) && !reason.empty()) {
        _app.log("[SYNC]                Skipping, %s.", reason);
        return true;
    }
    if (!serviceVersion && !(serviceVersion = downloadServiceWorkout(record, error)))
        return false;

    const bool hasOurs = hasSensorData(workout), hasTheirs = hasSensorData(*serviceVersion);
    if (serviceVersion->hasUnreadableFile) {
        if (known != lastModificationOf(record))
            _troubles.noteForGood(record, "Its device file on CobaltMeadows cannot be read.");
        if (hasOurs) // they are not sent beside such a file, so they are no news
            noteDeviceFile(workout, record);
        return true;
    }
    const bool isHourPlanned
        = !hasTheirs || (!fields.serviceHasDeviceFile && !hasTimeOfDay(serviceStartDateTime(record)));
    if (hasOurs && isHourPlanned)
        settleStart(workout, record, _permissions.download);
    // A recording that was deleted there goes up as it did the first time. The file has to know that first:
    // the program may end before the answer.
    const bool isUpload = _permissions.upload && hasOurs && !hasTheirs;
    if (isUpload
        && editWorkout(workout, [](PKWorkoutFields& fields, auto&) { fields.serviceHasDeviceFile = false; })
        && !saveChanges(workout, error))
        return false;
    if (isUpload)
        return uploadSamples(workout, record, error);
    if (_permissions.upload)
        _app.log("[SYNC]                %s",
            hasOurs ? "There already is a device file in CobaltMeadows."
                    : "ZEQ4 has no sensor data to upload for this workout.");
    if (!hasTheirs)
        return true;

    noteDeviceFile(workout, record);
    if (!_permissions.download)
        _app.log("[SYNC]                Skipping download, account is upload only.");
    else if (hasOurs)
        _app.log("[SYNC]                The ZEQ4 workout already has device data.");
    else
        takeSamples(workout, record, *serviceVersion);
    return true;
}

// A file that is refused does not hold up the workout's values.
bool WorkoutSync::uploadSamples(PKWorkoutDocument& workout, PKJson& record, std::string& error)
{
    std::string type, bytes;
    if (!fileToUpload(workout, type, bytes)) {
        _app.log("[SYNC]                ERROR: Unable to convert workout to PWX format for upload.");
        return true;
    }
    const std::string name = _app.removeExtension(workout.fileName()) + '.' + type;
    PKJson answer;
    if (!_client.uploadWorkoutFile(_athleteId, workoutIdOf(record), name, bytes, answer, error)) {
        logFailure(error, "[SYNC]                ERROR: Unable to upload workout: %s", error);
        _troubles.noteRefusal(workout, error);
        return !shouldStop();
    }
    _app.log("[SYNC]                Uploaded device file %s", name);
    if (!fetchIfBare(workoutIdOf(record), answer, error))
        return false;
    record = answer;
    noteDeviceFile(workout, record);
    return true;
}

void WorkoutSync::takeSamples(
    PKWorkoutDocument& workout, const PKJson& record, const PKWorkoutDocument& serviceVersion)
{
    workout.copySensorDataFrom(serviceVersion);
    if (editWorkout(workout, [&](PKWorkoutFields& fields, auto&) { takeChangedSport(fields, record); }))
        _app.log("[SYNC]                Set ZEQ4 sporttype for %s to %s",
            workout.startDateTime().longDateTimeString(), workout.sportType());
    workout.fastUpdateDocument();
}

// The workout in the service's device file. It has no samples when there is no file, or none that can be
// read; null when the service could not be asked.
WorkoutSync::ServiceVersion WorkoutSync::downloadServiceWorkout(
    const PKJsonMember& record, std::string& error)
{
    const int id = workoutIdOf(record);
    PKJson details;
    if (!_client.getWorkoutDetails(_athleteId, id, details, error)) {
        logFailure(error, "[SYNC]                ERROR: Unable to get workout details: %s", error);
        noteRefusalToShow(record, error);
        return nullptr;
    }
    const DeviceFileChoice file = chooseDeviceFile(details.lookupMember("workoutDeviceFileInfos"));
    _app.logText(file.log);

    std::string name = file.name, bytes, type;
    if (!file.id.empty() && !_client.getWorkoutFileData(_athleteId, id, file.id, bytes, error)) {
        logFailure(error, "[SYNC]                ERROR ATTEMPTING TO DOWNLOAD FILE FOR WORKOUT %d (%s). %s",
            id, name, error);
        if (_client.wasOutage())
            return nullptr;
        bytes.clear();
    } else if (!file.id.empty()) {
        _app.log("[SYNC]                Downloaded %u bytes of device data for workoutId %d (%s)",
            bytes.size(), id, name);
        type = workoutFileTypeFromData(bytes);
        if (!type.empty() && !equalsIgnoreCase(type, _app.fileExtension(name))) {
            _app.log("[SYNC]                Changing %s to %s based on file contents.", name, type);
            name = _app.removeExtension(name) + '.' + type;
        }
    }

    auto workout = std::make_unique<ServiceWorkout>();
    const auto isRead = [&](const std::string& data) {
        PKMemoryReader reader(data, name);
        if (!data.empty() && workout->loadDocument(reader, _app.fileExtension(name), error))
            return true;
        _app.log("[SYNC] ERROR reading file: %s\n", data.empty() ? "It is empty." : error);
        workout->clearDocument();
        return false;
    };
    const bool hasFile = !file.id.empty();
    if (file.needsDetailData || (hasFile && !isRead(bytes))) {
        const std::string fileName = name;
        std::string detailData;
        if (downloadDetailData(record, name, detailData, error))
            (void)isRead(detailData);
        else if (_client.wasOutage())
            return nullptr;
        // Reads the file itself when the service has no samples of it: other libraries also send files that
        // the service cannot read, SRM or CSV for instance.
        if (file.needsDetailData && !bytes.empty() && !hasSensorData(*workout)) {
            name = fileName;
            (void)isRead(bytes);
        }
        workout->hasUnreadableFile = hasFile && !hasSensorData(*workout);
    }
    // The original file is set after loading, which clears a document. Most readers have kept the file
    // themselves.
    if (!type.empty() && workout->originalFileType().empty())
        workout->setOriginalFile(type, bytes);
    workout->editFields([&](PKWorkoutFields& fields) { takeThresholds(fields.athleteValues, details); });
    return workout;
}

// The samples as the service has read them, in the form of a workout's JSON file.
bool WorkoutSync::downloadDetailData(
    const PKJsonMember& record, std::string& name, std::string& data, std::string& error)
{
    PKJson detailData;
    if (!_client.getWorkoutDetailData(_athleteId, workoutIdOf(record), detailData, error)) {
        logFailure(error, "[SYNC]                ERROR: Unable to download detail data: %s", error);
        return false;
    }
    const PKPersonName athlete = _athlete.personName();
    const PKDateTime start = serviceStartDateTime(record);
    name = formatString("%s_%04u_%02u_%02u_%02u_%02u_%02u.json",
        makeFileNameStem(athlete.last, athlete.first), start.date.year(), start.date.month(),
        start.date.day(), start.time.hour(), start.time.minute(), start.time.second());
    PKJson file(record);
    file.member("detaildata").assignValue(detailData);
    data = file.stringify();
    _app.log("[SYNC]                Downloaded JSON data for workoutId %d (%s)", workoutIdOf(record), name);
    return true;
}
