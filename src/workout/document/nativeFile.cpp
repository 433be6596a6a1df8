/*
 * Writes and reads the native workout file as a tree of numbered fields. Tables pair plain members
 * with their numbers and both directions go through them, while ranges, notes, the original file
 * and the samples are handled one by one. writeDocument gathers everything into an encoder and
 * then lets DocumentFile write it. loadNative takes the root record from DocumentFile, passes it
 * to decodeRecord, and at last has the creating build checked. decodeRecord counts on a document
 * that loadDocument has just cleared, since it appends ranges and notes.
 */
#include "core/app/PKApp.h"
#include "core/documents/DocumentFile.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKWriter.h"
#include "workout/document/PKWorkoutDocument.h"
#include "workout/document/storedTotals.h"
#include "workout/repairFrames.h"

// Workouts as this program keeps them. Each table below serves for writing and for reading.

namespace {

// The numbers are what stands in files, while the order of the rows does not matter for reading. A
// new number for an old member would make earlier files lose that value.
constexpr StoredMember<PKWorkoutFields, std::string> texts[] = {
    { Field::title, &PKWorkoutFields::title },
    { Field::sport, &PKWorkoutFields::sport },
    { Field::subsport, &PKWorkoutFields::subsport },
    { Field::code, &PKWorkoutFields::code },
    { Field::description, &PKWorkoutFields::description },
    { Field::deviceMake, &PKWorkoutFields::deviceMake },
    { Field::workoutDeviceModel, &PKWorkoutFields::deviceModel },
    { Field::workoutFirstName, &PKWorkoutFields::firstName },
    { Field::workoutLastName, &PKWorkoutFields::lastName },
};
constexpr StoredMember<PKWorkoutFields, double> numbers[] = {
    { Field::recordingInterval, &PKWorkoutFields::recordingInterval },
    { Field::crankLength, &PKWorkoutFields::crankLength },
};
constexpr StoredMember<PKWorkoutFields, int> integers[] = {
    { Field::serviceWorkoutId, &PKWorkoutFields::serviceWorkoutId },
    { Field::workoutServiceAthleteId, &PKWorkoutFields::serviceAthleteId },
};
constexpr StoredMember<PKWorkoutFields, PKTagSet> textSets[] = {
    { Field::workoutTags, &PKWorkoutFields::tags },
    { Field::workoutDevices, &PKWorkoutFields::devices },
};

// These numbers count from the base passed along with the table, so coachComments is stored as
// Field::snapshotStart + 3. The last row lies apart from the run: subtracting the base makes the
// sum come out as Field::snapshotUnconfirmed itself.
constexpr StoredMember<PKServiceSnapshot, std::string> snapshotTexts[] = {
    { 0, &PKServiceSnapshot::start },
    { 1, &PKServiceSnapshot::title },
    { 2, &PKServiceSnapshot::description },
    { 3, &PKServiceSnapshot::coachComments },
    { 4, &PKServiceSnapshot::code },
    { 5, &PKServiceSnapshot::lastModification },
    { 6, &PKServiceSnapshot::workoutType },
    { Field::snapshotUnconfirmed - Field::snapshotStart, &PKServiceSnapshot::unconfirmed },
};
// Counted from Field::snapshotPlannedTss in the same way: actualHours is that number plus 5.
// Texts, numbers and totals share one record, so no sum may equal a number of another group.
constexpr StoredMember<PKServiceSnapshot, double> snapshotNumbers[] = {
    { 0, &PKServiceSnapshot::plannedStress },
    { 1, &PKServiceSnapshot::plannedHours },
    { 2, &PKServiceSnapshot::plannedMetres },
    { 3, &PKServiceSnapshot::plannedKilojoules },
    { 4, &PKServiceSnapshot::actualStress },
    { 5, &PKServiceSnapshot::actualHours },
    { 6, &PKServiceSnapshot::actualMetres },
    { 7, &PKServiceSnapshot::actualKilojoules },
    { Field::snapshotStressSource - Field::snapshotPlannedTss, &PKServiceSnapshot::stressSource },
};

void encodeSnapshot(PKEncoder& encoder, const PKServiceSnapshot& snapshot)
{
    encodeAll(encoder, snapshot, snapshotTexts, Field::snapshotStart);
    encodeAll(encoder, snapshot, snapshotNumbers, Field::snapshotPlannedTss);
    encodeAll(encoder, snapshot.totals, storedTotals, Field::snapshotTotalTss);
}

PKServiceSnapshot decodeSnapshot(std::string_view bytes)
{
    PKServiceSnapshot snapshot;
    PKDecoder record(bytes);
    // The first table that knows the number takes the field and ends the chain; a number that none
    // knows is passed over without an error.
    while (record.readNext())
        (void)(decodeOne(record, snapshot, snapshotTexts, Field::snapshotStart)
            || decodeOne(record, snapshot, snapshotNumbers, Field::snapshotPlannedTss)
            || decodeOne(record, snapshot.totals, storedTotals, Field::snapshotTotalTss));
    return snapshot;
}

} // namespace

bool PKWorkoutDocument::writeDocument(PKWriter& writer)
{
    PKEncoder root = DocumentFile::makeRoot(Field::workoutRoot);
    {
        // The lock covers the whole gathering, so fields, ranges, notes and samples belong to one
        // state of the document. It ends before the write, which therefore holds no setter up.
        PKSharedLock lock("PKWorkoutDocument::writeDocument", updateMutex());
        _fields.start.encode(root.addObject(Field::startDateTime));
        // The build that created the workout is kept through later saves; the next field names the
        // program that writes now, and decodeRecord does not read it back.
        root.encodeString(Field::createdBuild, _createdBuild);
        root.encodeString(Field::writtenBuild, PKApp::current()->versionString());
        root.encodeVarint(Field::documentVersion, 1);
        root.encodeVarint(Field::nextWorkoutRange, _nextRangeNumber);
        encodeAll(root, _fields, texts);
        encodeAll(root, _fields, numbers);
        encodeAll(root, _fields, integers);
        encodeAll(root, _fields, textSets);
        encodeAll(root, _fields.planned, storedTotals, Field::plannedTss);
        encodeAll(root, _fields.completed, storedTotals, Field::completedTss);
        root.encodeBool(Field::serviceHasDeviceFile, _fields.serviceHasDeviceFile);
        _fields.athleteValues.encode(root);
        encodeSnapshot(root.addObject(Field::serviceSnapshot), _fields.serviceSnapshot);
        root.encodeString(Field::hiddenChannelStamp, _hiddenChannelStamp);
        root.encodeString(Field::computedRangeStamp, _computedRangeStamp);
        PKEncoder& ranges = root.addObject(Field::workoutRanges);
        for (const auto& range : _ranges)
            range->encode(ranges.addObject(Field::value));
        PKEncoder& notes = root.addObject(Field::workoutNotes);
        for (const auto& note : _notes)
            note.encode(notes.addObject(Field::value));
        if (!_originalFileType.empty()) {
            PKEncoder& original = root.addObject(Field::originalFile);
            original.encodeString(Field::key, _originalFileType);
            original.encodeString(Field::value, _originalFile);
        }
        _frames->encode(root.addObject(Field::workoutFrames));
    }
    return DocumentFile::write(writer, workoutExtension, root);
}

bool PKWorkoutDocument::loadNative(PKReader& reader, std::string& error)
{
    const DocumentFile file(reader, workoutExtension, Field::workoutRoot);
    if (!file.rootRecord() || !decodeRecord(*file.rootRecord())) {
        error = "Invalid workout file.";
        return false;
    }
    documentWritten(); // it says what the file says
    return checkCreatedBuild(createdBuild(), error);
}

bool PKWorkoutDocument::decodeRecord(std::string_view bytes)
{
    PKUniqueLock lock("PKWorkoutDocument::loadDocument", updateMutex());
    // clearDocument put this program's own version there; a file without the field must not pass
    // for one created by it.
    _createdBuild.clear();
    PKDecoder root(bytes);
    while (root.readNext()) {
        // Each test takes the field only if the number is its own, and the first taker ends the
        // chain. doubleValue() is read for every field that gets as far as decodeField, whatever
        // its kind, and dropped when the number is not in that table. Members whose fields are
        // absent keep their defaults, such as 0.1725 for crankLength.
        if (decodeOne(root, _fields, texts) || decodeOne(root, _fields, numbers)
            || decodeOne(root, _fields, integers) || decodeOne(root, _fields, textSets)
            || decodeOne(root, _fields.planned, storedTotals, Field::plannedTss)
            || decodeOne(root, _fields.completed, storedTotals, Field::completedTss)
            || _fields.athleteValues.decodeField(root.fieldNumber(), root.doubleValue()))
            continue;
        switch (root.fieldNumber()) {
        case Field::startDateTime:
            _fields.start.decode(root.valueSpan());
            break;
        case Field::createdBuild:
            _createdBuild = root.stringValue();
            break;
        case Field::nextWorkoutRange:
            _nextRangeNumber = root.unsignedValue();
            break;
        case Field::serviceHasDeviceFile:
            _fields.serviceHasDeviceFile = root.boolValue();
            break;
        case Field::serviceSnapshot:
            _fields.serviceSnapshot = decodeSnapshot(root.valueSpan());
            break;
        case Field::hiddenChannelStamp:
            _hiddenChannelStamp = root.stringValue();
            break;
        // A stamp without a blank is kept whole, since find then gives npos; "a1 b2" gives "a1".
        case Field::computedRangeStamp:
            // In older files the stamp of the levels follows, after a blank.
            _computedRangeStamp = root.valueSpan().substr(0, root.valueSpan().find(' '));
            break;
        case Field::workoutRanges:
            forEachRecord(root.valueSpan(), [this](std::string_view record) {
                auto range = std::make_shared<PKWorkoutRangeItem>();
                // A range that does not decode is left out, and the others still load.
                if (range->decode(record))
                    _ranges.push_back(std::move(range));
            });
            break;
        case Field::workoutNotes:
            forEachRecord(root.valueSpan(), [this](std::string_view record) {
                PKWorkoutNote note;
                if (note.decode(record))
                    _notes.push_back(std::move(note));
            });
            break;
        case Field::originalFile: {
            PKDecoder original(root.valueSpan());
            // Any number but the key's counts as the content, in whichever order the two come.
            while (original.readNext())
                (original.fieldNumber() == Field::key ? _originalFileType : _originalFile)
                    = original.stringValue();
            break;
        }
        case Field::workoutFrames: {
            auto frames = std::make_shared<PKDataFrameList>();
            frames->decode(root.valueSpan());
            // Repaired while the list is still private to this function: once in _frames it may be
            // shared with readers and must not change.
            for (const auto& frame : frames->frames())
                repairFrame(*frame);
            _frames = std::move(frames);
            break;
        }
        }
    }
    setServiceWorkoutId(serviceWorkoutId()); // older files have another way to say that there is none
    setServiceAthleteId(serviceAthleteId());
    // Damage is judged after the loop, so what was read before it is already in the document when
    // the answer is false.
    return !root.isDamaged();
}
