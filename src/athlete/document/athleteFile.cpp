/*
 * Writes an athlete to a file and reads it back. Tables tie field numbers to members, so that one
 * entry serves both directions, while lists, maps and devices are coded by hand in a matching pair
 * of functions. Writing gathers everything into one root record under the shared lock and then
 * stores it. Loading first resets the contents, then takes each field as it comes, and only
 * afterwards derives what depends on several fields, such as the load of each workout and the
 * metrics of the ranges.
 */
#include "athlete/document/athleteContents.h"
#include "athlete/library/folderNames.h"
#include "core/app/PKApp.h"
#include "core/app/PKCoreHooks.h"
#include "core/documents/DocumentFile.h"
#include "core/encoding/PKWriter.h"
#include "core/encoding/storedMembers.h"

// Athletes as this program keeps them. Each table below serves for writing and for reading.

namespace {

using Fields = PKAthleteFields;

constexpr StoredMember<Fields, std::string> texts[] = {
    { Field::lastName, &Fields::lastName },
    { Field::firstName, &Fields::firstName },
    { Field::gender, &Fields::gender },
    { Field::photoFileName, &Fields::photoFileName },
    { Field::serviceLoginName, &Fields::serviceLoginName },
    { Field::serviceFirstName, &Fields::serviceFirstName },
    { Field::serviceLastName, &Fields::serviceLastName },
    { Field::serviceUserName, &Fields::serviceUserName },
    { Field::serviceFirstNameSeen, &Fields::serviceFirstNameSeen },
    { Field::serviceLastNameSeen, &Fields::serviceLastNameSeen },
    { Field::serviceGenderSeen, &Fields::serviceGenderSeen },
    { Field::serviceBirthdaySeen, &Fields::serviceBirthdaySeen },
    { Field::servicePhotoUrlSeen, &Fields::servicePhotoUrlSeen },
};
constexpr StoredMember<Fields, int> integers[] = {
    { Field::serviceAthleteId, &Fields::serviceAthleteId },
    { Field::serviceUserType, &Fields::serviceUserType },
};
constexpr StoredMember<Fields, double> numbers[] = {
    { Field::ctlConstant, &Fields::ctlConstant },
    { Field::atlConstant, &Fields::atlConstant },
    { Field::rampConstant, &Fields::rampConstant },
};
constexpr StoredMember<Fields, PKTagSet> textSets[] = {
    { Field::athleteTags, &Fields::tags },
};
constexpr StoredMember<Fields, PKDateTime> moments[] = {
    { Field::lastFullSync, &Fields::lastFullSync },
    { Field::lastQuickSync, &Fields::lastQuickSync },
};
// Each entry names the first of four successive field numbers. The table of limit members below
// gives the offsets from it.
constexpr StoredMember<Fields, PKAlertLimits> limits[] = {
    { Field::ctlAlertLow, &Fields::ctlLimits },
    { Field::atlAlertLow, &Fields::atlLimits },
    { Field::tsbAlertLow, &Fields::tsbLimits },
    { Field::rampAlertLow, &Fields::rampLimits },
};
// The first column is an offset, not a field number of its own. With ctlAlertLow as the base,
// warningLow is stored under ctlAlertLow + 2. The offsets are part of the file format, so they
// must not be renumbered.
constexpr StoredMember<PKAlertLimits, double> limitMembers[] = {
    { 0, &PKAlertLimits::alertLow },
    { 1, &PKAlertLimits::alertHigh },
    { 2, &PKAlertLimits::warningLow },
    { 3, &PKAlertLimits::warningHigh },
};

void encodeFields(PKEncoder& encoder, const Fields& fields)
{
    encodeAll(encoder, fields, texts);
    encodeAll(encoder, fields, integers);
    encodeAll(encoder, fields, numbers);
    encodeAll(encoder, fields, textSets);
    for (const auto& [field, member] : limits)
        encodeAll(encoder, fields.*member, limitMembers, field);
    encodeAll(encoder, fields, moments);
    encodeMember(encoder, Field::birthDate, fields.birthDate);
    // The ids stand one after another in a single field, without a field number for each. The
    // reader therefore has to use the same zigzag form.
    PKEncoder& deleted = encoder.addPackedArray(Field::deletedServiceWorkoutIds);
    for (const int id : fields.deletedServiceWorkoutIds)
        deleted.writeZigzag(id);
    PKEncoder& toSend = encoder.addObject(Field::deletionsToSend);
    // Each deletion is a key followed by its value, in one flat object without an entry around the
    // pair. The order matters, because the reader files a value under the key it saw last.
    for (const auto& [id, modification] : fields.deletionsToSend) {
        toSend.encodeInt(Field::key, id);
        toSend.encodeString(Field::value, modification);
    }
    PKEncoder& days = encoder.addPackedArray(Field::daysToSyncAgain);
    for (const PKDate& day : fields.daysToSyncAgain)
        days.writeZigzag(int(day.dayNumber()));
    PKEncoder& devices = encoder.addObject(Field::athleteDevices);
    for (const PKDevice& device : fields.devices)
        device.encode(devices.addObject(Field::value));
}

// Tries the tables first, then the limits with their base numbers, and last the fields coded by
// hand. A field number that none of them knows is passed over without an error. A new field that
// is not in a table needs a case here as well as a line in encodeFields.
void decodeField(const PKDecoder& record, Fields& fields)
{
    if (decodeOne(record, fields, texts) || decodeOne(record, fields, integers)
        || decodeOne(record, fields, numbers) || decodeOne(record, fields, textSets)
        || decodeOne(record, fields, moments))
        return;
    for (const auto& [field, member] : limits)
        if (decodeOne(record, fields.*member, limitMembers, field))
            return;
    switch (record.fieldNumber()) {
    case Field::birthDate:
        decodeMember(record, fields.birthDate);
        break;
    case Field::deletedServiceWorkoutIds: {
        PKDecoder ids(record.valueSpan());
        for (int id; ids.readZigzag(id);)
            fields.deletedServiceWorkoutIds.push_back(id);
        break;
    }
    case Field::deletionsToSend: {
        // Outlives the single steps of the loop, since key and value arrive as separate fields.
        // The keys and values 5, "a", 8, "b" give the entries 5 to "a" and 8 to "b". If an id
        // comes twice, its later value stays.
        int id = 0;
        for (PKDecoder deletions(record.valueSpan()); deletions.readNext();)
            if (deletions.fieldNumber() == Field::key)
                id = deletions.intValue();
            else if (deletions.fieldNumber() == Field::value)
                fields.deletionsToSend[id] = deletions.stringValue();
        break;
    }
    case Field::daysToSyncAgain: {
        PKDecoder days(record.valueSpan());
        // Day numbers were written as signed integers and are turned back into unsigned ones here.
        for (int day; days.readZigzag(day);)
            fields.daysToSyncAgain.insert(PKDate(uint32_t(day)));
        break;
    }
    case Field::athleteDevices:
        // A device that cannot be decoded is left out, and the others are still read.
        forEachRecord(record.valueSpan(), [&](std::string_view bytes) {
            if (PKDevice device; device.decode(bytes))
                fields.devices.push_back(std::move(device));
        });
        break;
    }
}

} // namespace

// Replaces the whole contents, including the load mutex and the cached load table. No other thread
// may be using the document meanwhile. The new contents begin with the default ranges and with
// this program's build as the one that created them.
void PKAthleteDocument::clearDocument()
{
    PKAthleteDocumentBase::clearDocument();
    _contents = std::make_unique<Contents>();
    _contents->createdBuild = PKApp::current()->versionString();
    _contents->ranges = makeDefaultRanges();
}

bool PKAthleteDocument::writeDocument(PKWriter& writer)
{
    // The record is built outside the locked block because it is still needed after the lock has
    // ended. Storing it then does not keep editors waiting.
    PKEncoder root = DocumentFile::makeRoot(Field::athleteRoot);
    {
        PKSharedLock lock("PKAthleteDocument::writeDocument", updateMutex());
        // The creating build is carried along unchanged from load to save, while the writing build
        // is that of the running program.
        root.encodeString(Field::createdBuild, _contents->createdBuild);
        root.encodeString(Field::writtenBuild, PKApp::current()->versionString());
        // Saved so that numbering goes on after loading, instead of starting again from 13.
        root.encodeVarint(Field::nextAthleteRange, _contents->nextRangeNumber);
        encodeFields(root, _contents->fields);
        _contents->datedValues.encode(root.addObject(Field::datedValues));
        PKEncoder& ranges = root.addObject(Field::athleteRanges);
        for (const auto& range : _contents->ranges)
            range->encode(ranges.addObject(Field::value));
        encodeMember(root, Field::athleteMetrics, _contents->metrics);
        root.encodeVarint(Field::athleteMetricsDay, _contents->metricsDay.dayNumber());
        PKEncoder& charts = root.addObject(Field::chartLists);
        for (const auto& [view, names] : _contents->chartLists) {
            PKEncoder& entry = charts.addObject(Field::mapEntry);
            entry.encodeString(Field::key, view);
            encodeTexts(entry, Field::value, names);
        }
        PKEncoder& workouts = root.addObject(Field::workoutCache);
        // Workouts go in as the bytes they already hold in encoded form, without being encoded
        // afresh.
        for (const auto& workout : _contents->workouts.items())
            workouts.addObject(Field::value)
                .writeRawBytes(workout->encoded().data(), workout->encoded().size());
    }
    return DocumentFile::write(writer, athleteExtension, root);
}

bool PKAthleteDocument::loadDocument(PKReader& reader, std::string_view, std::string& error)
{
    // Must come first, since both ways of loading fill the contents that this creates. What a file
    // doesn't mention keeps its value from here.
    clearDocument();
    constexpr std::string_view olderMagic = "Marrowbright Athlete File\x1A";
    // The buffer has exactly the length of the older mark, 26 bytes with the closing control
    // character, so that the whole of it is compared.
    std::string magic(olderMagic.size(), '\0');
    reader.readBytes(magic.data(), uint32_t(magic.size()), true);
    // The older format is read only if a hook for it is installed. Without one, even a file with
    // the older mark goes on to the reading below.
    if (const auto& loadOlder = coreHooks().loadOlderAthlete; loadOlder && magic == olderMagic)
        return loadOlder(*this, reader, error);

    const DocumentFile file(reader, athleteExtension, Field::athleteRoot);
    if (!file.rootRecord() || !decodeRecord(*file.rootRecord())) {
        error = "Invalid athlete file.";
        return false;
    }
    return checkCreatedBuild(std::string(_contents->createdBuild), error);
}

// Fills contents that clearDocument has just made. Single ranges, workouts and devices that fail
// to decode are dropped, but damage to the root record makes the whole load fail.
bool PKAthleteDocument::decodeRecord(std::string_view bytes)
{
    // No lock: nobody else knows the document yet.
    Contents& contents = *_contents;
    // Otherwise a file that names no creating build would pass for one made by the running
    // program.
    contents.createdBuild.clear();
    std::vector<std::shared_ptr<PKWorkoutCacheItem>> workouts;
    PKDecoder root(bytes);
    while (root.readNext()) {
        switch (root.fieldNumber()) {
        case Field::createdBuild:
            contents.createdBuild = root.stringValue();
            break;
        case Field::nextAthleteRange:
            contents.nextRangeNumber = root.unsignedValue();
            break;
        case Field::datedValues:
            contents.datedValues.decode(root.valueSpan());
            break;
        case Field::athleteRanges:
            // Drops the default ranges, which stay only if the file has no field for ranges.
            contents.ranges.clear();
            forEachRecord(root.valueSpan(), [&](std::string_view record) {
                auto range = std::make_shared<PKAthleteRangeItem>();
                if (range->decode(record))
                    contents.ranges.push_back(std::move(range));
            });
            break;
        case Field::athleteMetrics:
            decodeMember(root, contents.metrics);
            break;
        case Field::athleteMetricsDay:
            contents.metricsDay.setDayNumber(root.unsignedValue());
            break;
        case Field::chartLists:
            for (PKDecoder lists(root.valueSpan()); lists.readNext();) {
                // Declared inside the loop, so that each entry starts with an empty key. Within an
                // entry the key has to come before its texts, as writeDocument puts it.
                std::string view;
                for (PKDecoder entry(lists.valueSpan()); entry.readNext();)
                    if (entry.fieldNumber() == Field::key)
                        view = entry.stringValue();
                    else if (entry.fieldNumber() == Field::value)
                        contents.chartLists[view] = decodeTexts<std::vector<std::string>>(entry.valueSpan());
            }
            break;
        case Field::workoutCache:
            forEachRecord(root.valueSpan(), [&](std::string_view record) {
                auto workout = std::make_shared<PKWorkoutCacheItem>();
                if (workout->decode(record))
                    workouts.push_back(std::move(workout));
            });
            break;
        default:
            decodeField(root, contents.fields);
        }
    }
    contents.fields.photoFileName = plainFileName(contents.fields.photoFileName);
    // Has to happen before the loop below, which asks for the values on the day of each workout.
    contents.datedValues.fillDefaults();
    for (const auto& workout : workouts) {
        // Done after all fields are read, because a workout's load rests on the dated values, and
        // the reading loop takes fields in whatever order they come.
        workout->updateLoad(contents.datedValues.valuesOn(workout->fields.start.date));
        contents.announcedSports.insert(workout->fields.sport);
    }
    contents.workouts.assign({ workouts.begin(), workouts.end() });
    // Older versions listed a workout once for each spelling of its path, and her metrics counted it twice.
    _updateNeeded = contents.workouts.items().size() != workouts.size();
    // Lists show these metrics at once, and hear only of updates that change the athlete.
    for (const auto& range : contents.ranges)
        calculateRangeMetrics(*range);
    // What was read up to the damage stays in the contents, but the caller reports the file as
    // invalid.
    return !root.isDamaged();
}
