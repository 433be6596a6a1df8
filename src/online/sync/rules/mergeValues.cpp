/*
 * Decides for each value of a workout whether it comes from the service's record into the fields
 * or goes from the fields into the body. Three states are compared: the fields, the record, and
 * the snapshot of what both sides last agreed on. ValueMerger reads the record once into a
 * snapshot of its own; its merge methods ask wayOf for a direction, move the value, let conclude
 * update the stored snapshot and add to the log. The totals go through tables of rows, with
 * Quantity converting the units. takeServiceTotals has to note the file's totals beforehand, or
 * the service's own results look like typed overrides.
 */
#include "online/sync/rules/mergeValues.h"

#include "core/channelTables.h"
#include "core/text/formatString.h"
#include "core/text/paragraphs.h"
#include "core/text/text.h"
#include "online/sync/rules/descriptionParts.h"
#include "online/sync/rules/serviceRecord.h"

#include <algorithm>

namespace {

constexpr std::string_view noCode = "Custom";
// With any other source serviceOverride ignores the record's stress.
constexpr int typedStress = 0; // a "tssSource"

// One of the four totals, planned or done, in the units of both sides.
struct Quantity {
    // The pointer picks the same total out of the planned, completed, measured and snapshot
    // totals, so one Quantity serves them all.
    double PKWorkoutTotals::*total;
    // For work these are 1000 and 1: 250 of the service's kilojoules make 250 * 1000 / 1 = 250000
    // here.
    double localUnits, serviceUnits; // so many of the one make so many of the other
    Exponent step; // the precision with which the service's number is kept
    // In local units: a stress of 6000 is cut to 5000.
    double largest;

    double toLocal(double number) const
    {
        return isMissingValue(number) ? number : finiteOrMissing(number * localUnits / serviceUnits);
    }
    double toService(double value) const
    {
        return isMissingValue(value) ? value : value * serviceUnits / localUnits;
    }
    double limited(double value) const
    {
        return isMissingValue(value) ? value : std::clamp(value, 0.0, largest);
    }
    // Rounds first and clamps afterwards. The file's totals pass through here, and so do the
    // overrides other than stress, which makes them comparable: 40214 m become 40.214 km and then
    // 40.2.
    double kept(double number) const { return limited(roundToDecimals(step, toLocal(number))); }
};
constexpr Quantity stressQuantity { &PKWorkoutTotals::stress, 1, 1, Exponent(0), 5000 };
constexpr Quantity workQuantity { &PKWorkoutTotals::work, 1000, 1, Exponent(3), 99999000 };
constexpr Quantity durationQuantity { &PKWorkoutTotals::duration, 3600, 1, Exponent(0), 359999 };
constexpr Quantity distanceQuantity { &PKWorkoutTotals::distance, 1, 1000, Exponent(-1), 9999 };

// How the log speaks of a value.
struct ValueWords {
    std::string_view name;
    std::string_view unit = {};
    std::string_view sentUnit = {};
    // Its default reads the name, so it has to be declared after it: members are initialised in
    // the order of their declaration.
    std::string_view sentName = name;
    std::string_view skip = "Skip";
    std::string_view service = "COBALTMEADOWS";
};

struct NumberRow {
    // A reference and not a copy, as isStress and the tests for duration and distance compare
    // addresses.
    const Quantity& quantity;
    std::string_view member;
    double PKServiceSnapshot::*snapshot;
    Exponent precision; // at which the two sides count as equal
    ValueWords words;
    // Counts for planned values only. Where it is false, mergePlanned rounds to the row's
    // precision instead of the quantity's step, and clamps nothing.
    bool isLimited = true;
};
constexpr NumberRow plannedRows[] = {
    { stressQuantity, "tssPlanned", &PKServiceSnapshot::plannedStress, Exponent(0),
        { .name = "planned TSS", .skip = "Skipping" } },
    { workQuantity, "energyPlanned", &PKServiceSnapshot::plannedKilojoules, Exponent(0),
        { .name = "planned work", .sentName = "planned Work" } },
    { durationQuantity, "totalTimePlanned", &PKServiceSnapshot::plannedHours, Exponent(0),
        { "planned duration", " seconds." }, false },
    { distanceQuantity, "distancePlanned", &PKServiceSnapshot::plannedMetres, Exponent(-3),
        { "planned distance", " km.", " km." }, false },
};
// A sent distance is in metres here but in kilometres among the planned rows: sendOverride logs
// the number that the service gets, mergePlanned the local one.
constexpr NumberRow overrideRows[] = {
    { stressQuantity, "tssActual", &PKServiceSnapshot::actualStress, Exponent(0),
        { .name = "override TSS", .skip = "Skipping" } },
    { workQuantity, "energy", &PKServiceSnapshot::actualKilojoules, Exponent(0),
        { "override work", " kJ", " kJ" } },
    { durationQuantity, "totalTime", &PKServiceSnapshot::actualHours, Exponent(0), { "override duration" } },
    { distanceQuantity, "distance", &PKServiceSnapshot::actualMetres, Exponent(-1),
        { "override distance", " km", " m" } },
};

bool areEqualAt(Exponent precision, double a, double b)
{
    return nearlyEqual(roundToDecimals(precision, a), roundToDecimals(precision, b));
}

std::string numberText(double number)
{
    return isMissingValue(number) ? "nothing" : formatString("%f", number);
}

// The source to send along with a stress that was measured here. Sports outside the three groups
// have no source of their own, so their measured stress goes out as a typed one.
int computedStressSource(std::string_view sport)
{
    const std::string_view group = sportGroup(sport);
    return group == SportGroup::bike ? 1
        : group == SportGroup::run   ? 2
        : group == SportGroup::swim  ? 3
                                     : typedStress;
}

// Looks at neither start nor code: a workout that has nothing but those is still blank and sends
// nothing.
bool isBlank(const PKWorkoutFields& fields, const MeasuredWorkout& measured)
{
    return !measured.hasSamples && fields.sport == Sport::other && fields.planned == PKWorkoutTotals()
        && fields.completed == PKWorkoutTotals() && fields.description.empty() && fields.title.empty();
}

class ValueMerger {
public:
    // Settles _mayUpload before anything is merged, so a blank workout that receives a title does
    // not begin to send in the same run.
    ValueMerger(const ValueMerge& merge, PKWorkoutFields& fields, PKJson& body)
        : _merge(merge)
        , _mayUpload(merge.permissions.upload && !isBlank(fields, merge.measured))
        , _service(snapshotOf(merge.record))
        , _fields(fields)
        , _snapshot(fields.serviceSnapshot)
        , _body(body)
    {
    }

    std::string mergeAll()
    {
        // The start comes first because the later lines of the log name the workout by it.
        mergeStart();
        mergeText({ "title" }, "title", _fields.title, &PKServiceSnapshot::title);
        mergeDescription();
        // Has to run before the overrides: a cleared stress is replaced by the one measured for
        // the merged sport.
        mergeSport();
        mergeCode();
        for (const NumberRow& row : plannedRows)
            mergePlanned(row);
        for (const NumberRow& row : overrideRows)
            mergeOverride(row);
        return _log;
    }

private:
    enum class Way { Same, Down, Up, Neither };

    // Asks for equality first, so the same edit on both sides is no conflict. With 50 in the
    // snapshot, 60 on the service and 70 here, 60 comes down; if the service still has 50, 70 goes
    // up. Without the right to download, a change on the service does not hold back ours, which is
    // why mergeValues then passes a record made from the snapshot.
    Way wayOf(bool isEqual, bool hasServiceChanged, bool isWorthSending = true) const
    {
        if (isEqual)
            return Way::Same;
        if (_merge.permissions.download && hasServiceChanged)
            return Way::Down;
        return _mayUpload && isWorthSending ? Way::Up : Way::Neither;
    }

    // The snapshot follows whenever both sides end up agreeing, or the next edit here would look like one of
    // the service's.
    template <class Value> void conclude(Way way, Value PKServiceSnapshot::*member)
    {
        // After Up the old value stays until confirmValues finds the sent one in the record. If
        // the upload gets lost, the next merge sees the same difference and sends it again.
        if (way == Way::Same || way == Way::Down)
            _snapshot.*member = _service.*member;
    }

    void report(Way way, const ValueWords& words, std::string_view value, std::string_view subject = {})
    {
        if (way == Way::Same)
            return;
        const bool isUp = way == Way::Up;
        _log += formatString("[SYNC]                %s %s %s for %s to %s%s\n",
            way == Way::Neither ? words.skip : "Set", isUp ? words.service : "ZEQ4",
            isUp ? words.sentName : words.name,
            subject.empty() ? _fields.start.longDateTimeString() : std::string(subject), value,
            isUp ? words.sentUnit : words.unit);
    }

    void mergeStart()
    {
        constexpr ValueWords words { .name = "date/time", .service = "CobaltMeadows" };
        // The two sides mark a missing time differently. Both are brought to the service's marker
        // for the comparison, or a workout with only a date would differ from its own record;
        // asLocalStart turns it back on the way down.
        const PKDateTime service = asServiceStart(serviceStartDateTime(_merge.record));
        PKDateTime known;
        known.parseISO8601(_snapshot.start, true);
        // Starts of the same minute are equal, as the service may tell one without its seconds.
        const Way way = wayOf(service.compareToMinute(asServiceStart(_fields.start)) == 0,
            service.isSet() && service.compareToMinute(asServiceStart(known)) != 0);
        conclude(way, &PKServiceSnapshot::start);
        if (way == Way::Down)
            _fields.start = asLocalStart(service);
        if (way == Way::Up)
            sendStart();
        report(way, words, _fields.start.longDateTimeString(), _merge.relativePath);
    }

    void sendStart()
    {
        const PKDateTime start = asServiceStart(_fields.start);
        _body.member("workoutDay").setString(PKDateTime(start.date, PKTime()).isoString());
        // Where the record has a time, sends ours even if the workout has none: the old one would overrule
        // the new day.
        if (hasTimeOfDay(start) || _body.hasMember("startTime") || _body.hasMember("startTimePlanned"))
            _body.member("startTime").setString(start.isoString());
    }

    // Unlike in mergePart, an empty text does travel: clearing the title on one side clears it on
    // the other.
    void mergeText(const ValueWords& words, std::string_view member, std::string& local,
        std::string PKServiceSnapshot::*text)
    {
        const Way way = wayOf(local == _service.*text, _service.*text != _snapshot.*text);
        if (way == Way::Down)
            local = _service.*text;
        if (way == Way::Up)
            _body.member(member).setString(local);
        conclude(way, text);
        report(way, words, local);
    }

    // Merges the description or the coach's comments. An empty text never travels, in either direction.
    void mergePart(std::string_view member, std::string& local, std::string PKServiceSnapshot::*text)
    {
        // The comparable forms decide and the trimmed text is stored, so a difference that
        // comparableText evens out moves nothing.
        const std::string service = trimmedText(_service.*text), lines = comparableText(service);
        const Way way = wayOf(comparableText(local) == lines,
            !service.empty() && comparableText(_snapshot.*text) != lines, !local.empty());
        if (way == Way::Up)
            _body.member(member).setString(local);
        if (way == Way::Down) {
            // Both sides may have written: paragraphs that only she has stay, and the service gets them.
            // Without a snapshot the coach's comments may be in here, too.
            const std::string hers
                = paragraphsNotIn({ _service.description, _service.coachComments, _snapshot.*text }, local);
            // With "A" in the snapshot, "A" and "B" here and "A2" on the service, only "B" is
            // hers, and the result is "B" followed by "A2". "A" goes because the snapshot knows
            // it, so a paragraph that the service has removed does not come back.
            local = joinParagraphs(hers, service);
            if (_mayUpload && !hers.empty())
                _body.member(member).setString(local);
        }
        // After Down the snapshot gets the service's text without her paragraphs. Should the
        // joined text not arrive, it still differs and goes up next time.
        conclude(way, text);
        report(way, { member }, local);
    }

    void mergeDescription()
    {
        // Needs the snapshot as it was, so it has to come before the two merges, which may change
        // it.
        DescriptionParts parts = splitDescription(
            _fields.description, { _snapshot.description, _snapshot.coachComments }, _service.coachComments);
        mergePart("description", parts.description, &PKServiceSnapshot::description);
        mergePart("coachComments", parts.coachComments, &PKServiceSnapshot::coachComments);
        _fields.description = parts.joined();
    }

    void mergeSport()
    {
        constexpr std::string_view member = "workoutTypeValueId";
        // Compares sports and not type numbers: 2 and 6 are both a road bike here, so a race on
        // the service is not overwritten with a plain ride.
        const Way way
            = wayOf(_fields.sport == sportForWorkoutType(_merge.record.lookupMember(member).intValue()),
                !_service.workoutType.empty() && _service.workoutType != _snapshot.workoutType);
        // Has to come before conclude: takeChangedSport does nothing once the snapshot holds the
        // record's type.
        if (way == Way::Down)
            takeChangedSport(_fields, _merge.record);
        if (way == Way::Up)
            _body.member(member).setInt(workoutTypeForSport(_fields.sport));
        conclude(way, &PKServiceSnapshot::workoutType);
        report(way, { "sporttype" }, _fields.sport);
    }

    void mergeCode()
    {
        // An empty code and "Custom" mean the same in the fields, the record and the snapshot.
        // Otherwise a workout without a code would differ from a record that says "Custom".
        const auto orNoCode
            = [](const std::string& code) { return code.empty() ? std::string(noCode) : code; };
        const std::string service = orNoCode(_service.code);
        const Way way = wayOf(orNoCode(_fields.code) == service, service != orNoCode(_snapshot.code));
        if (way == Way::Down)
            _fields.code = service == noCode ? std::string() : service;
        if (way == Way::Up)
            _body.member("code").setString(orNoCode(_fields.code));
        conclude(way, &PKServiceSnapshot::code);
        report(way, { "code" }, _fields.code);
    }

    void mergePlanned(const NumberRow& row)
    {
        double& local = _fields.planned.*row.quantity.total;
        const double number = _service.*row.snapshot;
        const double service = row.isLimited ? row.quantity.kept(number)
                                             : roundToDecimals(row.precision, row.quantity.toLocal(number));
        // Agreement is tested in local units, a change of the service in the service's own, so
        // that a conversion cannot pass for an edit. 1.5 planned hours become 5400 seconds and
        // equal 5400 here.
        const Way way
            = wayOf(areEqualAt(row.precision, local, service), !nearlyEqual(number, _snapshot.*row.snapshot));
        if (way == Way::Down)
            local = service;
        if (way == Way::Up)
            setNumberOrNull(_body.member(row.member), row.quantity.toService(local));
        conclude(way, row.snapshot);
        report(way, row.words, numberText(local));
    }

    static bool isStress(const NumberRow& row) { return &row.quantity == &stressQuantity; }

    // What somebody has typed there; missing when it is the service's own result from the file.
    double serviceOverride(const NumberRow& row) const
    {
        const double number = _service.*row.snapshot;
        // If the file made 40.2 km, a record with 40214 m is kept as 40.2 and holds no override;
        // 45000 m make 45, which somebody has typed.
        const double computed = _snapshot.totals.*row.quantity.total;
        if (isStress(row) && _service.stressSource != typedStress)
            return missingValue;
        const double value = isStress(row) ? row.quantity.limited(number) : row.quantity.kept(number);
        // A zero where the file gave no distance is nobody's entry either.
        const bool isNoDistance
            = &row.quantity == &distanceQuantity && nearlyEqual(value, 0) && isMissingValue(computed);
        return isNoDistance || nearlyEqual(value, computed) ? missingValue : value;
    }

    bool hasActualChanged(const NumberRow& row) const
    {
        // Compares durations in seconds: whole hours would hide nearly every change.
        const bool isDuration = &row.quantity == &durationQuantity;
        // 1.6 and 1.9 hours would both round to 2, but 5760 and 6840 seconds differ.
        const auto compared
            = [&](double number) { return isDuration ? row.quantity.toLocal(number) : number; };
        const double number = _service.*row.snapshot;
        // A number that has gone from the record is no change, so by itself it clears no override
        // here.
        return !isMissingValue(number)
            && !areEqualAt(Exponent(0), compared(number), compared(_snapshot.*row.snapshot));
    }

    double measuredValue(const NumberRow& row) const
    {
        const MeasuredWorkout& measured = _merge.measured;
        if (!measured.hasSamples)
            return missingValue;
        return isStress(row) ? measured.stress(_fields.sport) : measured.totals.*row.quantity.total;
    }

    void mergeOverride(const NumberRow& row)
    {
        double& local = _fields.completed.*row.quantity.total;
        const double service = serviceOverride(row);
        // What nobody has typed there is no news when it is first seen.
        if (isMissingValue(service) && isMissingValue(_snapshot.*row.snapshot))
            _snapshot.*row.snapshot = _service.*row.snapshot;
        const Way way = wayOf(areEqualAt(row.precision, local, service), hasActualChanged(row));
        conclude(way, row.snapshot);
        // The source goes with its number: recordOf makes a record from the snapshot, and
        // serviceOverride needs the source there to tell typed stress from computed.
        if (isStress(row))
            conclude(way, &PKServiceSnapshot::stressSource);
        // Leaves the log to sendOverride, which may find that there is nothing to send.
        if (way == Way::Up)
            return sendOverride(row, local, service);
        // May be missing: when the service goes back to the file's own number, the override here
        // is cleared.
        if (way == Way::Down)
            local = service;
        report(way, row.words, numberText(local));
    }

    // In place of a cleared override, sends what the samples say, but only once: afterwards the service's
    // number only looks like an override.
    void sendOverride(const NumberRow& row, double local, double service)
    {
        const bool isCleared = isMissingValue(local);
        const double value = isCleared ? measuredValue(row) : local;
        // Say 90 was typed on the service, the samples give 75 and the override here is cleared:
        // 75 goes out. For a sport without a source of its own, 75 then looks typed there and
        // differs from the empty override again, but it equals the measured value, so the sending
        // ends here.
        if (isCleared && (!_merge.measured.hasRange || areEqualAt(row.precision, value, service)))
            return;
        const double number = row.quantity.toService(value);
        setNumberOrNull(_body.member(row.member), number);
        if (isStress(row))
            _body.member("tssSource")
                .setInt(
                    isCleared && !isMissingValue(value) ? computedStressSource(_fields.sport) : typedStress);
        report(Way::Up, row.words, numberText(number));
    }

    // Only a reference: when it is bound to a temporary, as in mergeValues, mergeAll has to run
    // within the same expression.
    const ValueMerge& _merge;
    const bool _mayUpload;
    const PKServiceSnapshot _service;
    PKWorkoutFields& _fields;
    // Part of _fields, so what takeChangedSport writes to the fields' snapshot shows here at once.
    PKServiceSnapshot& _snapshot;
    PKJson& _body;
    std::string _log;
};

} // namespace

// The snapshot learns only those numbers of the record that are the file's: others were typed, and must count
// as changes of the service's.
void takeServiceTotals(PKServiceSnapshot& snapshot, const PKJsonMember& totalStats,
    const PKJsonMember& record, double recordedDuration)
{
    const PKServiceSnapshot service = snapshotOf(record);
    const auto take
        = [&](const Quantity& quantity, std::string_view name, double PKServiceSnapshot::*actual) {
              const double number = totalStats.lookupMember(name).numberValue();
              // Rounded by kept because serviceOverride compares the record's rounded numbers with
              // it.
              snapshot.totals.*quantity.total = quantity.kept(number);
              // With 40214 m from the file and 40214.3 in the record, the snapshot learns 40214.
              // With 45000 in the record it learns nothing, and the next merge sees a change.
              if (areEqualAt(Exponent(0), number, service.*actual))
                  snapshot.*actual = number;
          };
    take(distanceQuantity, "distance", &PKServiceSnapshot::actualMetres);
    take(workQuantity, "energy", &PKServiceSnapshot::actualKilojoules);
    take(stressQuantity, "trainingStressScoreActual", &PKServiceSnapshot::actualStress);

    // The service tells no duration of the file, so the record's counts while it is near the recorded one.
    constexpr double tolerance = 0.1;
    const double duration = durationQuantity.kept(service.actualHours);
    // For a recorded 3600 seconds, 1.05 hours are 180 away, less than the 360 allowed, and count
    // as the file's. 1.2 hours are 720 away and count as typed, so the snapshot's hours stay as
    // they were.
    if (!isMissingValue(recordedDuration)
        && std::fabs(duration - recordedDuration) >= recordedDuration * tolerance)
        snapshot.totals.duration = roundToDecimals(durationQuantity.step, recordedDuration);
    else {
        snapshot.totals.duration = duration;
        snapshot.actualHours = service.actualHours;
    }
}

std::string mergeValues(const ValueMerge& merge, PKWorkoutFields& fields, PKJson& body)
{
    if (merge.permissions.download)
        return ValueMerger(merge, fields, body).mergeAll();
    // Merges twice, as what only the service has changed must stay there. The first merge moves nothing: it
    // tells the snapshot where both sides agree. The second one sends what differs from the snapshot.
    PKJson unchanged;
    // Without permissions a difference ends as Neither, and only the snapshot can change. Its log
    // is dropped, as the second merge writes the real one.
    ValueMerger({ merge.record, merge.measured, {}, {} }, fields, unchanged).mergeAll();
    // Stands in for the record. With 50 in the snapshot and here but 60 on the service, both sides
    // now agree on 50, and the body keeps its 60. With 70 here, 70 goes into the body.
    const PKJson agreed = recordOf(fields.serviceSnapshot);
    return ValueMerger({ agreed, merge.measured, merge.permissions, merge.relativePath }, fields, body)
        .mergeAll();
}
