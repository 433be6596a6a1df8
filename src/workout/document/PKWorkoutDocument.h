#pragma once

#include "core/documents/PKDocumentUpdates.h"
#include "core/documents/PKPanelConfig.h"
#include "core/keys.h"
#include "core/samples/PKDataFrameList.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "workout/PKWorkoutNote.h"
#include "workout/PKWorkoutRangeItem.h"

#include <functional>
#include <optional>
#include <set>
#include <utility>

class PKAthleteDocument;

// The athlete's values on the day of the workout, kept so that the file stands on its own.
struct PKAthleteValues {
    double weight = missingValue;
    double height = missingValue;
    double thresholdPower = missingValue;
    double thresholdCadence = missingValue;
    double thresholdHeartRate = missingValue;
    double maximumHeartRate = missingValue;
    double thresholdPace = missingValue;
    double thresholdSwimPace = missingValue; // min/100 m

    double* forSetting(std::string_view key); // "sftp" ...; null for others
    void encode(PKEncoder&) const;
    bool decodeField(uint32_t field, double value); // false when the field is none of theirs
    bool operator==(const PKAthleteValues&) const = default;
};

struct PKWorkoutTotals {
    double stress = missingValue;
    double duration = missingValue;
    double distance = missingValue;
    double work = missingValue;
    bool operator==(const PKWorkoutTotals&) const = default;
};

// What the online service last said of the workout, for finding out which side changed.
struct PKServiceSnapshot {
    std::string start, title, description, coachComments, code, lastModification, workoutType;
    double plannedStress = missingValue, plannedHours = missingValue, plannedMetres = missingValue,
           plannedKilojoules = missingValue;
    double actualStress = missingValue, actualHours = missingValue, actualMetres = missingValue,
           actualKilojoules = missingValue;
    double stressSource = missingValue; // 0 when somebody typed the actual stress
    PKWorkoutTotals totals;
    std::string unconfirmed; // the body of a request that got no good answer, and may have arrived
    bool operator==(const PKServiceSnapshot&) const = default;
};

inline const PKTime noTimeOfDay(0, 0, 1); // how the start of a workout says that it has none

// The plain fields of a workout: one struct, so that readers, sync and cache copy them in one go.
struct PKWorkoutFields {
    PKDateTime start; // local
    std::string title;
    std::string sport = std::string(Sport::other);
    std::string subsport;
    std::string code;
    std::string description;
    std::string deviceMake;
    std::string deviceModel;
    double recordingInterval = missingValue;
    double crankLength = 0.1725; // m
    PKWorkoutTotals planned;
    PKWorkoutTotals completed; // as typed or stored; they win over computed ones
    std::string firstName; // of the athlete, for a workout on its own
    std::string lastName;
    PKAthleteValues athleteValues;
    int serviceWorkoutId = 0; // 0: none
    int serviceAthleteId = 0;
    bool serviceHasDeviceFile = false;
    PKServiceSnapshot serviceSnapshot;
    PKTagSet tags;
    PKTagSet devices;
    bool operator==(const PKWorkoutFields&) const = default;
};

// One workout with its recordings, ranges and notes. Any thread may call the operations: they take the update
// mutex for themselves. What they hand out is a copy or a snapshot that no update changes in place.
class PKWorkoutDocument : public PKWorkoutDocumentBase {
public:
    using Ranges = std::vector<std::shared_ptr<PKWorkoutRangeItem>>;

    PKWorkoutDocument();
    ~PKWorkoutDocument() override;

    // Fields (fields.cpp). The setters mark the document modified when the value differs.
    PKWorkoutFields fields() const;
    void editFields(const std::function<void(PKWorkoutFields&)>&);
    PKDateTime startDateTime() const override;
    void setStartDateTime(PKDateTime); // exactly midnight becomes noTimeOfDay
    std::string title() const;
    void setTitle(std::string_view);
    std::string sportType() const;
    void setSportType(std::string_view);
    std::string description() const;
    void setDescription(std::string_view);
    std::string code() const;
    void setCode(std::string_view);
    void setDeviceMakeAndModel(std::string_view make, std::string_view model);
    void setRecordingInterval(double seconds);
    void setCrankLength(double metres);
    PKTagSet tags() const;
    void addTag(std::string_view);
    void setTags(const PKTagSet&);
    PKTagSet devices() const;
    void addDevice(std::string_view);
    PKWorkoutTotals plannedTotals() const;
    void setPlannedTotals(const PKWorkoutTotals&);
    PKWorkoutTotals completedTotals() const;
    void setCompletedTotals(const PKWorkoutTotals&);
    double stressOverride() const { return completedTotals().stress; }
    int serviceWorkoutId() const;
    void setServiceWorkoutId(int); // 2147483647 and negatives mean none
    int serviceAthleteId() const;
    void setServiceAthleteId(int);
    std::string createdBuild() const;

    PKAthleteDocument* athleteDocument() const; // defined in the athlete room, which knows it
    std::string athleteFirstName() const;
    std::string athleteLastName() const;
    double thresholdPower() const; // the athlete's on the day, else the value kept here
    double thresholdPace() const;
    double thresholdSwimPace() const;
    PKAthleteValues currentAthleteValues() const;

    // Recordings (recordings.cpp)
    // A loop over frames() keeps the list alive, one over frames()->frames() does not.
    std::shared_ptr<const PKDataFrameList> frames() const;
    // Changes the samples, on a copy that shares its elements and takes the place of the old list.
    void editFrames(const std::function<void(PKDataFrameList&)>&);
    double recordedLength() const; // the last elapsed time; missing without samples
    bool isRecording() const; // no plan, and not typed in; its device may have written no samples
    bool isPlan() const; // neither recorded nor typed in as done
    [[nodiscard]] bool addDataFrame(std::unique_ptr<PKDataFrame>); // false when a channel is taken
    std::shared_ptr<const PKDataFrame> findDataFrame(std::string_view channel) const;
    std::vector<std::string> allChannelNames() const; // per frame
    std::vector<std::string> channelNames() const; // without the hidden ones
    std::string guessSportType() const;
    void copySensorDataFrom(const PKWorkoutDocument&); // the original file comes along
    void cutSamples(const PKRangeItemBase&, std::string_view channel) override;
    double endOfCut(const PKRangeItemBase&) const; // where cutSamples ends, and a copy of the range
    void updateRangesFromData();

    // The file as the device wrote it, kept byte for byte.
    void setOriginalFile(std::string_view type, std::string_view bytes); // an empty type clears it
    std::optional<std::string> originalFileData() const; // inflated; nothing when it is damaged
    std::string originalFileType() const;

    // Ranges (ranges.cpp)
    Ranges ranges() const;
    std::string newRangeId();
    std::string uniqueRangeName() const;
    bool addRange(std::shared_ptr<PKWorkoutRangeItem>); // false for an empty or known id
    bool removeRange(std::string_view id);
    void addEntireWorkoutRange();
    std::vector<std::string> rangeTags() const;
    std::shared_ptr<PKRangeItemBase> findRange(std::string_view id) const override;
    std::shared_ptr<PKWorkoutRangeItem> entireRange() const;
    std::shared_ptr<PKRangeItemBase> transientRange() const override; // null when cleared
    void setTransientRange(double start, double length) override;
    std::unique_ptr<PKRangeItemBase> makeRange(double start, double length) const override;

    // Notes (notes.cpp)
    std::vector<PKWorkoutNote> notes() const;
    std::string addNote(std::string_view id, std::string_view text); // an empty id makes one
    void setNote(const PKWorkoutNote&); // replaces the one of the same id, or adds it
    bool removeNote(std::string_view id);
    void clearNotes();
    std::string noteText(std::string_view id) const;
    void setNoteText(std::string_view id, std::string_view text);
    void addNotesFromText(std::string_view text);
    // Edits both in one step that nobody can come between. The edit answers whether it changed anything.
    bool editFieldsAndNotes(const std::function<bool(PKWorkoutFields&, std::vector<PKWorkoutNote>&)>&);

    // Documents on disk (loading.cpp, saving.cpp)
    std::string documentType() const override;
    std::string documentTitle() const override;
    std::string documentKey() const override;
    void clearDocument() override;
    bool loadDocument(PKReader&, std::string_view fileType, std::string& error) override;
    bool writeDocument(PKWriter&) override;
    void documentWritten() override; // otherVersions.cpp
    bool takeWhatIsMissing(const PKDocumentBase& version) override;
    // Gives the workout its dated name under the athlete's folder. Never replaces a file.
    [[nodiscard]] bool saveDocumentAsNew(std::string& handle);
    void discardDocument();

    // One reader a format, each in its own file in the import room, which registers them below. False when it
    // fails, with a text where the reader knows more.
    bool loadFIT(PKReader&, std::string& error);
    bool loadPWX(PKReader&, std::string& error);
    bool loadTCX(PKReader&, std::string& error);
    bool loadJSON(PKReader&, std::string& error);
    bool loadSRM(PKReader&, std::string& error);
    bool loadCSV(PKReader&, std::string& error);
    bool loadFactorLog(PKReader&, std::string& error);
    bool loadZEQ(PKReader&, std::string& error);
    [[nodiscard]] bool exportPWX(PKWriter&) const;
    [[nodiscard]] bool exportText(PKWriter&) const;
    [[nodiscard]] bool exportCSV(PKWriter&) const;

    // Updates (updating.cpp)
    void startUpdateDocument() override;
    void updateDocument(PKThread*) override;
    void fastUpdateDocument(); // what lists need of it at once
    bool quitThreadsNoWait() override;

    std::unique_ptr<PKDataFrame> evaluateExpression(PKThread*, const PKRangeItemBase*,
        const std::vector<std::string>& selection, std::string_view text) override;

private:
    template <class Value> Value field(Value PKWorkoutFields::*member) const;
    template <class Value> void setField(Value PKWorkoutFields::*member, Value value);
    bool insertRange(std::shared_ptr<PKWorkoutRangeItem>); // false for an empty or known id
    void insertText(PKTagSet PKWorkoutFields::*member, std::string_view text);
    void dropRangeStamps(); // the caller holds the update mutex
    bool refreshAthleteValues();
    bool refreshHiddenChannels();
    bool refreshComputedRanges(PKThread*);
    bool loadNative(PKReader&, std::string& error);
    bool decodeRecord(std::string_view record);
    void rememberWords(const PKWorkoutFields&, const std::vector<PKWorkoutNote>&);

    static constexpr uint32_t firstRangeNumber = 13;

    PKWorkoutFields _fields;
    std::shared_ptr<const PKDataFrameList> _frames; // never null; replaced, never changed
    Ranges _ranges;
    std::shared_ptr<PKWorkoutRangeItem> _transientRange;
    std::vector<PKWorkoutNote> _notes;
    std::string _originalFileType;
    std::string _originalFile; // gzipped
    std::string _createdBuild;
    uint32_t _nextRangeNumber = firstRangeNumber;
    std::string _hiddenChannelStamp;
    std::string _computedRangeStamp;
    // Not in the file, as it changes with each ride of the weeks before that this computer measures.
    std::optional<uint64_t> _levelsBehindRanges;
    // What people have written, in any version of the file that was read or written here since the workout
    // was opened: each text with the name of its field or note. Another computer's version must not bring
    // back what is deleted.
    std::set<std::pair<std::string, std::string>> _words;
    PKDocumentUpdates _updates { *this };
};

inline auto begin(const std::shared_ptr<const PKDataFrameList>& list)
{
    return list->frames().begin();
}
inline auto end(const std::shared_ptr<const PKDataFrameList>& list)
{
    return list->frames().end();
}

// Which reader loads files of a type: registerWorkoutReader("fit", &PKWorkoutDocument::loadFIT). The first
// registration of a type stays.
using PKWorkoutReader = std::function<bool(PKWorkoutDocument&, PKReader&, std::string& error)>;
void registerWorkoutReader(std::string_view fileType, PKWorkoutReader);

// Called at start-up, so that the document store can open workouts.
void registerWorkoutDocumentKind();

// The title, else what stands in its place in lists.
std::string workoutTitle(const PKWorkoutFields&);

// "zeq4", "fit" ...: what the first bytes say of a file without a telling name; empty when they say nothing.
std::string workoutFileTypeFromData(std::string_view bytes);
