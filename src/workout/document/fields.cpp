/*
 * Gives access to a workout's plain fields from several threads, and chooses between the athlete's
 * dated values and those kept in the workout. Getters copy a member or the whole struct under a
 * shared lock; the setters of single fields compare and replace under an exclusive one, and mark
 * the document modified after releasing it. One table ties each athlete value to its setting name,
 * field number and member, and serves lookup, storage and the merge in currentAthleteValues. The
 * thresholds come out of that merge.
 */
#include "core/app/PKApp.h"
#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/text/text.h"
#include "expression/PKAthleteDocumentBase.h"
#include "workout/document/PKWorkoutDocument.h"

// The athlete's values

namespace {

// One row for each value of PKAthleteValues. A value without a row is neither found by its
// setting, nor written, nor read back, nor replaced by the athlete's dated one.
struct StoredValue {
    std::string_view setting;
    uint32_t field;
    double PKAthleteValues::*value;
};
constexpr StoredValue storedValues[] = {
    { AthleteSetting::weight, Field::weight, &PKAthleteValues::weight },
    { AthleteSetting::height, Field::height, &PKAthleteValues::height },
    { AthleteSetting::sftp, Field::thresholdPower, &PKAthleteValues::thresholdPower },
    { AthleteSetting::tcadence, Field::thresholdCadence, &PKAthleteValues::thresholdCadence },
    { AthleteSetting::thr, Field::thresholdHeartRate, &PKAthleteValues::thresholdHeartRate },
    { AthleteSetting::mhr, Field::maximumHeartRate, &PKAthleteValues::maximumHeartRate },
    { AthleteSetting::tpace, Field::thresholdPace, &PKAthleteValues::thresholdPace },
    { AthleteSetting::tswimpace, Field::thresholdSwimPace, &PKAthleteValues::thresholdSwimPace },
};

} // namespace

double* PKAthleteValues::forSetting(std::string_view key)
{
    for (const auto& [setting, field, value] : storedValues)
        if (setting == key)
            return &(this->*value);
    return nullptr;
}

void PKAthleteValues::encode(PKEncoder& encoder) const
{
    // Missing values are not written; a reader that starts from a fresh struct finds them missing
    // again.
    for (const auto& [setting, field, value] : storedValues)
        if (!isMissingValue(this->*value))
            encoder.encodeDouble(field, this->*value);
}

// The answer tells decodeRecord whether to go on to its own cases, so a number outside the table
// must leave the values alone.
bool PKAthleteValues::decodeField(uint32_t number, double decoded)
{
    for (const auto& [setting, field, value] : storedValues)
        if (field == number) {
            this->*value = decoded;
            return true;
        }
    return false;
}

// Access

template <class Value> Value PKWorkoutDocument::field(Value PKWorkoutFields::*member) const
{
    // Hands out a copy made under the lock and not a reference, since another thread may replace
    // the member right after.
    PKSharedLock lock("PKWorkoutDocument::field", updateMutex());
    return _fields.*member;
}

template <class Value> void PKWorkoutDocument::setField(Value PKWorkoutFields::*member, Value value)
{
    {
        // Comparing and replacing share one lock, so no other thread can change the member in
        // between. An equal value returns early and leaves the document unmarked.
        PKUniqueLock lock("PKWorkoutDocument::setField", updateMutex());
        if (_fields.*member == value)
            return;
        _fields.*member = std::move(value);
    }
    setModified(true);
}

void PKWorkoutDocument::insertText(PKTagSet PKWorkoutFields::*member, std::string_view text)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::insertText", updateMutex());
        if (!(_fields.*member).emplace(text).second)
            return;
    }
    setModified(true);
}

PKWorkoutFields PKWorkoutDocument::fields() const
{
    PKSharedLock lock("PKWorkoutDocument::fields", updateMutex());
    return _fields;
}

void PKWorkoutDocument::editFields(const std::function<void(PKWorkoutFields&)>& edit)
{
    {
        PKUniqueLock lock("PKWorkoutDocument::editFields", updateMutex());
        // The edit runs with the mutex held exclusively, so threads that read under the lock see
        // all its changes or none. Nothing is compared afterwards: the document counts as modified
        // even when the edit changed nothing.
        edit(_fields);
    }
    setModified(true);
}

PKDateTime PKWorkoutDocument::startDateTime() const
{
    return field(&PKWorkoutFields::start);
}

void PKWorkoutDocument::setStartDateTime(PKDateTime start)
{
    // An unset start stays as it is. Midnight on a set date is taken to mean a day without a time,
    // so a start at exactly 0:00 cannot be stored through here.
    if (start.isSet() && !start.time.millisecondsOfDay())
        start.time = noTimeOfDay;
    setField(&PKWorkoutFields::start, start);
}

std::string PKWorkoutDocument::title() const
{
    return field(&PKWorkoutFields::title);
}

void PKWorkoutDocument::setTitle(std::string_view title)
{
    setField(&PKWorkoutFields::title, std::string(title));
}

std::string PKWorkoutDocument::sportType() const
{
    return field(&PKWorkoutFields::sport);
}

void PKWorkoutDocument::setSportType(std::string_view sport)
{
    setField(&PKWorkoutFields::sport, std::string(sport));
}

std::string PKWorkoutDocument::description() const
{
    return field(&PKWorkoutFields::description);
}

void PKWorkoutDocument::setDescription(std::string_view description)
{
    setField(&PKWorkoutFields::description, std::string(description));
}

std::string PKWorkoutDocument::code() const
{
    return field(&PKWorkoutFields::code);
}

void PKWorkoutDocument::setCode(std::string_view code)
{
    setField(&PKWorkoutFields::code, std::string(code));
}

void PKWorkoutDocument::setDeviceMakeAndModel(std::string_view make, std::string_view model)
{
    setField(&PKWorkoutFields::deviceMake, std::string(make));
    setField(&PKWorkoutFields::deviceModel, std::string(model));
}

void PKWorkoutDocument::setRecordingInterval(double seconds)
{
    setField(&PKWorkoutFields::recordingInterval, seconds);
}

void PKWorkoutDocument::setCrankLength(double metres)
{
    setField(&PKWorkoutFields::crankLength, metres);
}

PKTagSet PKWorkoutDocument::tags() const
{
    return field(&PKWorkoutFields::tags);
}

void PKWorkoutDocument::addTag(std::string_view tag)
{
    insertText(&PKWorkoutFields::tags, tag);
}

void PKWorkoutDocument::setTags(const PKTagSet& tags)
{
    setField(&PKWorkoutFields::tags, tags);
}

PKTagSet PKWorkoutDocument::devices() const
{
    return field(&PKWorkoutFields::devices);
}

void PKWorkoutDocument::addDevice(std::string_view device)
{
    insertText(&PKWorkoutFields::devices, device);
}

PKWorkoutTotals PKWorkoutDocument::plannedTotals() const
{
    return field(&PKWorkoutFields::planned);
}

void PKWorkoutDocument::setPlannedTotals(const PKWorkoutTotals& totals)
{
    setField(&PKWorkoutFields::planned, totals);
}

PKWorkoutTotals PKWorkoutDocument::completedTotals() const
{
    return field(&PKWorkoutFields::completed);
}

void PKWorkoutDocument::setCompletedTotals(const PKWorkoutTotals& totals)
{
    setField(&PKWorkoutFields::completed, totals);
}

int PKWorkoutDocument::serviceWorkoutId() const
{
    return field(&PKWorkoutFields::serviceWorkoutId);
}

// The id that means "none" in older files, and in JSON without the number.
constexpr int olderNone = 2147483647;

void PKWorkoutDocument::setServiceWorkoutId(int id)
{
    setField(&PKWorkoutFields::serviceWorkoutId, id == olderNone || id < 0 ? 0 : id);
}

int PKWorkoutDocument::serviceAthleteId() const
{
    return field(&PKWorkoutFields::serviceAthleteId);
}

// Turns just the older mark into 0; unlike the workout's id, a negative one is kept.
void PKWorkoutDocument::setServiceAthleteId(int id)
{
    setField(&PKWorkoutFields::serviceAthleteId, id == olderNone ? 0 : id);
}

std::string PKWorkoutDocument::createdBuild() const
{
    PKSharedLock lock("PKWorkoutDocument::createdBuild", updateMutex());
    return _createdBuild;
}

// Names

std::string PKWorkoutDocument::documentType() const
{
    return std::string(DocumentKind::workout);
}

std::string PKWorkoutDocument::documentTitle() const
{
    return workoutTitle(fields());
}

std::string workoutTitle(const PKWorkoutFields& fields)
{
    if (!fields.title.empty())
        return fields.title;
    // Without a line break find_first_of gives npos, which std::min cuts to the whole length.
    // "Easy spin\r\nHome by six" gives "Easy spin"; a description that opens with a line break
    // gives an empty line, and so the sport and the date.
    const size_t lineEnd = std::min(fields.description.find_first_of("\r\n"), fields.description.size());
    std::string line = fields.description.substr(0, lineEnd);
    trimText(line);
    return line.empty() ? fields.sport + ' ' + fields.start.date.shortDateString() : line;
}

std::string PKWorkoutDocument::documentKey() const
{
    return relativePath();
}

// The athlete

PKAthleteValues PKWorkoutDocument::currentAthleteValues() const
{
    // One snapshot, so that the kept values and the start date belong together, and this method
    // holds no lock while it asks the athlete.
    const PKWorkoutFields fields = this->fields();
    PKAthleteValues values = fields.athleteValues;
    // Decided value by value: with a weight of 70 and a threshold power of 250 kept here, and only
    // a dated power of 260 for the day, the result is 70 and 260. Without an athlete the kept
    // values stand.
    if (const auto* athlete = athleteOf(parentDocument()))
        for (const auto& [setting, number, value] : storedValues)
            if (const double dated = athlete->datedValue(setting, fields.start.date); !isMissingValue(dated))
                values.*value = dated;
    return values;
}

double PKWorkoutDocument::thresholdPower() const
{
    return currentAthleteValues().thresholdPower;
}

double PKWorkoutDocument::thresholdPace() const
{
    return currentAthleteValues().thresholdPace;
}

double PKWorkoutDocument::thresholdSwimPace() const
{
    return currentAthleteValues().thresholdSwimPace;
}

std::string PKWorkoutDocument::athleteFirstName() const
{
    // An athlete document wins even if its name is empty; the name kept here serves only when
    // there is none.
    const auto* athlete = athleteOf(parentDocument());
    return athlete ? athlete->personName().first : field(&PKWorkoutFields::firstName);
}

std::string PKWorkoutDocument::athleteLastName() const
{
    const auto* athlete = athleteOf(parentDocument());
    return athlete ? athlete->personName().last : field(&PKWorkoutFields::lastName);
}
