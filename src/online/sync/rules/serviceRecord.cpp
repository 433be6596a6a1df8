/*
 * Translates between the service's JSON records and the snapshot and fields of a workout,
 * including starts, sports and missing numbers. The tables of texts and numbers drive snapshotOf,
 * recordOf, changesOf and confirmValues, which therefore cover the same members. newRecordFor
 * makes the body for a new workout and isEchoOfPost recognises its record later. changesOf reduces
 * an edited body to what differs from the record, and confirmValues moves the snapshot on for what
 * has demonstrably arrived.
 */
#include "online/sync/rules/serviceRecord.h"

#include "core/text/paragraphs.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

// Searched in both directions. What is not listed becomes otherType on the way out and
// Sport::other on the way in.
constexpr std::pair<int, std::string_view> workoutTypes[] = {
    { 1, Sport::swim },
    { 2, Sport::roadBike },
    { 3, Sport::run },
    { 7, Sport::dayOff },
    { 8, Sport::mountainBike },
    { 9, Sport::strength },
    { 11, Sport::xCSki },
    { 12, Sport::row },
    { 13, Sport::walk },
};
// Kept out of the table because the way back is lost: it is read as a road bike, and a road bike
// is written as 2.
constexpr int raceType = 6;
constexpr int otherType = 100;

// A row added here is at once read, written, compared and confirmed by the four functions that
// loop over the table.
constexpr std::pair<std::string_view, std::string PKServiceSnapshot::*> recordTexts[] = {
    { "title", &PKServiceSnapshot::title },
    { "description", &PKServiceSnapshot::description },
    { "coachComments", &PKServiceSnapshot::coachComments },
    { "code", &PKServiceSnapshot::code },
};
// In the service's units, hours, metres and kilojoules; nothing is converted between snapshot and
// record.
constexpr std::pair<std::string_view, double PKServiceSnapshot::*> recordNumbers[] = {
    { "tssPlanned", &PKServiceSnapshot::plannedStress },
    { "totalTimePlanned", &PKServiceSnapshot::plannedHours },
    { "distancePlanned", &PKServiceSnapshot::plannedMetres },
    { "energyPlanned", &PKServiceSnapshot::plannedKilojoules },
    { "tssActual", &PKServiceSnapshot::actualStress },
    { "tssSource", &PKServiceSnapshot::stressSource },
    { "totalTime", &PKServiceSnapshot::actualHours },
    { "distance", &PKServiceSnapshot::actualMetres },
    { "energy", &PKServiceSnapshot::actualKilojoules },
};

// A zero counts as no number, so a record full of zeros has no results.
bool hasNumber(const PKJsonMember& record, std::string_view name)
{
    const double number = record.lookupMember(name).numberValue();
    return !isMissingValue(number) && !nearlyEqual(number, 0);
}

// An empty text tells a record without a type from one that has any; the number alone could not.
// mergeSport and takeChangedSport rely on it.
std::string workoutTypeText(const PKJsonMember& record)
{
    constexpr std::string_view name = "workoutTypeValueId";
    return record.hasMember(name) ? std::to_string(record.lookupMember(name).intValue()) : std::string();
}

} // namespace

int workoutIdOf(const PKJsonMember& record)
{
    return record.lookupMember("workoutId").intValue();
}

std::string serviceStartText(const PKJsonMember& record)
{
    // The first text that can be read wins, so a start that does not parse gives way to the
    // planned one and then to the mere day.
    for (const char* name : { "startTime", "startTimePlanned", "workoutDay" })
        if (auto text = record.lookupMember(name).stringValue(); PKDateTime().parseISO8601(text, true))
            return text;
    return {};
}

PKDateTime serviceStartDateTime(const PKJsonMember& record)
{
    PKDateTime start;
    // The time stamp is the last resort. serviceStartText does not know it, so it never gets into
    // a snapshot.
    if (!start.parseISO8601(serviceStartText(record), true))
        start.parseISO8601(record.lookupMember("timeStamp").stringValue(), true);
    return start;
}

bool hasResults(const PKJsonMember& record)
{
    return std::ranges::any_of(std::array { "tssActual", "totalTime", "distance", "energy" },
        [&](const char* name) { return hasNumber(record, name); });
}

bool hasWork(const PKJsonMember& record)
{
    return hasNumber(record, "energy");
}

// Fills in just enough fields for workoutTitle, so a record gets its title by the rule that holds
// for workouts here.
std::string serviceTitle(const PKJsonMember& record)
{
    PKWorkoutFields fields;
    fields.start = serviceStartDateTime(record);
    fields.sport = sportForWorkoutType(record.lookupMember("workoutTypeValueId").intValue());
    fields.title = record.lookupMember("title").stringValue();
    fields.description = record.lookupMember("description").stringValue();
    return workoutTitle(fields);
}

std::string lastModificationOf(const PKJsonMember& record)
{
    // Cuts after the seconds: the literal has 20 characters with its closing null, which leaves
    // 19. Fractions or a zone behind them thus make no difference, and a shorter text stays whole.
    return record.lookupMember("lastModifiedDate")
        .stringValue()
        .substr(0, std::size("2018-04-27T10:30:00") - 1);
}

// Knows the markers of both sides for a missing time. A workout that really begins at the default
// PKTime counts as having none.
bool hasTimeOfDay(const PKDateTime& start)
{
    return start.time != PKTime() && start.time != noTimeOfDay;
}

PKDateTime asServiceStart(PKDateTime start)
{
    return hasTimeOfDay(start) ? start : PKDateTime(start.date, PKTime());
}

PKDateTime asLocalStart(PKDateTime start)
{
    return hasTimeOfDay(start) ? start : PKDateTime(start.date, noTimeOfDay);
}

int workoutTypeForSport(std::string_view sport)
{
    const auto found = std::ranges::find(workoutTypes, sport, [](const auto& row) { return row.second; });
    return found == std::end(workoutTypes) ? otherType : found->first;
}

std::string_view sportForWorkoutType(int type)
{
    if (type == raceType)
        return Sport::roadBike;
    const auto found = std::ranges::find(workoutTypes, type, [](const auto& row) { return row.first; });
    return found == std::end(workoutTypes) ? Sport::other : found->second;
}

// Compares with the snapshot and not with the sport here, so a sport that was changed only here
// stays. It updates the snapshot itself, and a second call with the same record answers false.
bool takeChangedSport(PKWorkoutFields& fields, const PKJsonMember& record)
{
    const std::string typeText = workoutTypeText(record);
    if (typeText.empty() || typeText == fields.serviceSnapshot.workoutType)
        return false;
    const int type = record.lookupMember("workoutTypeValueId").intValue();
    fields.sport = sportForWorkoutType(type);
    fields.serviceSnapshot.workoutType = typeText;
    // The sport cannot tell a race from another road ride, so the tag keeps that.
    if (type == raceType)
        fields.tags.emplace("Race");
    return true;
}

// The member exists in either case: a missing value is written as null and not left out.
void setNumberOrNull(PKJsonMember member, double number)
{
    if (isMissingValue(number))
        member.setNull();
    else
        member.setDouble(number);
}

PKJson newRecordFor(const PKWorkoutFields& fields, int athleteId)
{
    const std::string start = asServiceStart(fields.start).isoString();
    PKJson record;
    record.member("athleteId").setInt(athleteId);
    record.member("startTime").setString(start);
    // The same text as the start, so without a time both carry only the day.
    record.member("workoutDay").setString(start);
    record.member("completed").setInt(0);
    record.member("title").setString(fields.title);
    record.member("workoutTypeValueId").setInt(workoutTypeForSport(fields.sport));
    record.member("description").setString(fields.description);
    record.member("coachComments").setString({});
    record.member("code").setString(fields.code.empty() ? "Custom" : fields.code);
    // Multiplies and divides into the service's units: 5400 seconds make 5400 * 1 / 3600 = 1.5
    // hours, and 40 km make 40000 m.
    const auto setPlanned = [&](std::string_view name, double value, double times, double per) {
        setNumberOrNull(record.member(name), isMissingValue(value) ? value : value * times / per);
    };
    setPlanned("tssPlanned", fields.planned.stress, 1, 1);
    setPlanned("energyPlanned", fields.planned.work, 1, 1000);
    setPlanned("totalTimePlanned", fields.planned.duration, 1, 3600);
    setPlanned("distancePlanned", fields.planned.distance, 1000, 1);
    return record;
}

bool isEchoOfPost(const PKServiceSnapshot& snapshot, const PKJsonMember& record)
{
    PKJson sent;
    const auto agrees
        = [&](std::string_view name) { return sent.lookupMember(name).equals(record.lookupMember(name)); };
    // Parsing has to come first, as the other tests read what it fills in. A body with a
    // "workoutId" changed a known record and was no post. Starts are compared as date-times, so
    // the service may write them in another form.
    return sent.parse(snapshot.unconfirmed) && !sent.hasMember("workoutId") && agrees("athleteId")
        && agrees("workoutTypeValueId") && snapshotOf(sent).title == snapshotOf(record).title
        && serviceStartDateTime(sent) == serviceStartDateTime(record);
}

// Leaves the totals of the device file and the unconfirmed body at their defaults, as a record
// does not tell them.
PKServiceSnapshot snapshotOf(const PKJsonMember& record)
{
    PKServiceSnapshot snapshot;
    snapshot.start = serviceStartText(record);
    snapshot.workoutType = workoutTypeText(record);
    snapshot.lastModification = lastModificationOf(record);
    for (const auto& [name, text] : recordTexts)
        snapshot.*text = record.lookupMember(name).stringValue();
    for (const auto& [name, number] : recordNumbers)
        snapshot.*number = record.lookupMember(name).numberValue();
    return snapshot;
}

PKJson recordOf(const PKServiceSnapshot& snapshot)
{
    PKJson record;
    record.member("startTime").setString(snapshot.start);
    const std::string& typeText = snapshot.workoutType;
    // A text that is no number leaves the type out instead of sending a wrong one; mergeSport and
    // hasPlanMovedAway then see that none is known.
    if (int type; std::from_chars(typeText.data(), typeText.data() + typeText.size(), type).ec == std::errc())
        record.member("workoutTypeValueId").setInt(type);
    for (const auto& [name, text] : recordTexts)
        record.member(name).setString(snapshot.*text);
    for (const auto& [name, number] : recordNumbers)
        setNumberOrNull(record.member(name), snapshot.*number);
    return record;
}

// Saves the file's totals across the refill, since without them the service's own results would
// look typed. The unconfirmed body is not saved and so is dropped.
void refillSnapshot(PKServiceSnapshot& snapshot, const PKJsonMember& answer)
{
    const PKWorkoutTotals totals = snapshot.totals;
    snapshot = snapshotOf(answer);
    snapshot.totals = totals;
}

// Looks only at the members named here and in the two tables; a difference elsewhere in the body
// is not taken.
PKJson changesOf(const PKJsonMember& body, const PKJsonMember& record)
{
    PKJson changes;
    const auto take = [&](std::string_view name) {
        if (const PKJsonMember value = body.lookupMember(name); !value.equals(record.lookupMember(name)))
            changes.member(name).assignValue(value);
    };
    for (const char* name : { "startTime", "workoutDay", "workoutTypeValueId" })
        take(name);
    for (const auto& row : recordTexts)
        take(row.first);
    for (const auto& row : recordNumbers)
        take(row.first);
    return changes;
}

// Takes over only what was sent and is found again in the record. Anything else keeps its old
// value in the snapshot, so the next merge still sees the difference.
void confirmValues(PKServiceSnapshot& snapshot, const PKJsonMember& sent, const PKJsonMember& record)
{
    const PKServiceSnapshot ours = snapshotOf(sent), theirs = snapshotOf(record);
    const auto wasSent = [&](std::string_view name) { return sent.lookupMember(name).exists(); };
    if (serviceStartDateTime(sent) == serviceStartDateTime(record))
        snapshot.start = theirs.start;
    if (ours.workoutType == theirs.workoutType)
        snapshot.workoutType = theirs.workoutType;
    // The blank line added to both keeps "Ride" from being confirmed by "Ride hard", while "Ride"
    // with another paragraph after it does confirm it. The snapshot gets our text and not theirs,
    // so the added paragraph counts as a change of the service's.
    for (const auto& [name, text] : recordTexts) // somebody else's paragraphs may follow ours
        if (wasSent(name)
            && (comparableText(theirs.*text) + "\n\n").starts_with(comparableText(ours.*text) + "\n\n"))
            snapshot.*text = ours.*text;
    // Takes the service's number even where it is only nearly ours, as the next merge compares the
    // record with it.
    for (const auto& [name, number] : recordNumbers)
        if (wasSent(name) && nearlyEqual(ours.*number, theirs.*number))
            snapshot.*number = theirs.*number;
}
