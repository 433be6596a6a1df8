/*
 * Weighs how well a workout here and a record on the service match, by day, sport, label, start
 * and length. The functions change nothing and keep no state; numbers of the record are first
 * converted to local seconds and kilometres. Day, sport and label build up to areSurelyTheSame,
 * while sharedLength and isPartOfPlan go by duration and distance. hasPlanMovedAway compares the
 * record with the last known one, rebuilt from the snapshot, and wereRecordedApart sets the
 * recorded spans of two documents against each other.
 */
#include "online/sync/rules/sameWorkout.h"

#include "athlete/PKWorkoutCacheItem.h"
#include "core/text/paragraphs.h"
#include "core/text/text.h"
#include "core/units/conversions.h"
#include "online/sync/rules/serviceRecord.h"
#include "workout/planLength.h"

#include <algorithm>

namespace {

constexpr double secondsPerHour = 3600;

// A missing number stays missing: multiplied, it could pass for a real one. With the factor 0.001,
// 42195 m become 42.195 km.
double numberOf(const PKJsonMember& record, std::string_view member, double factor)
{
    const double number = record.lookupMember(member).numberValue();
    return isMissingValue(number) ? number : number * factor;
}

// Both need a real time, or two workouts that only have a date would seem to begin together.
// Exactly five minutes apart is already too far.
bool haveSameTimeOfDay(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    constexpr Milliseconds fiveMinutes = 300000;
    const PKDateTime ours = local.fields.start, theirs = serviceStartDateTime(record);
    return hasTimeOfDay(ours) && hasTimeOfDay(theirs)
        && std::abs(ours.millisecondsSinceStart() - theirs.millisecondsSinceStart()) < fiveMinutes;
}

} // namespace

bool haveSameDayAndSport(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    return local.fields.start.date == serviceStartDateTime(record).date
        && local.fields.sport == sportForWorkoutType(record.lookupMember("workoutTypeValueId").intValue());
}

bool haveSameLabel(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    const auto isSame = [&](std::string_view name, const std::string& ours) {
        const std::string theirs = comparableText(record.lookupMember(name).stringValue());
        // An empty text on the service matches nothing; otherwise two workouts without a title
        // would count as the same.
        return !theirs.empty() && compareNoCase(theirs, comparableText(ours)) == 0;
    };
    return isSame("title", local.title()) || isSame("description", local.fields.description)
        || haveSameTimeOfDay(local, record);
}

bool areSurelyTheSame(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    const bool haveSameName = haveSameDayAndSport(local, record) && haveSameLabel(local, record);
    if (!local.hasWorkoutData)
        return haveSameName;
    constexpr double tolerance = 0.1;
    const double ours = local.metricValue(Metric::duration);
    const double theirs = numberOf(record, "totalTime", secondsPerHour);
    // The tolerance is a tenth of our duration: against 3600 seconds here, 3900 there passes and
    // 3960 does not. With a duration of zero here nothing passes. Once there are channels, the
    // name no longer does, and the starts have to be close.
    return std::fabs(ours - theirs) < ours * tolerance
        && (haveSameTimeOfDay(local, record) || (haveSameName && local.channels.empty()));
}

double sharedLength(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    const auto compare = [](double ours, double theirs) {
        const double shorter = std::min(ours, theirs), longer = std::max(ours, theirs);
        // A zero on either side tells nothing, so it is no share of 0 but a missing one, and
        // sharedLength goes on to the distance. 3000 and 4000 seconds share 0.75.
        return shorter > 0 && !isMissingValue(longer) ? shorter / longer : missingValue;
    };
    const double ofTimes
        = compare(local.metricValue(Metric::duration), numberOf(record, "totalTime", secondsPerHour));
    const double share = isMissingValue(ofTimes)
        ? compare(local.metricValue(Metric::distance), numberOf(record, "distance", 0.001))
        : ofTimes;
    return isMissingValue(share) ? leastSharedLength : share;
}

bool haveOtherTitles(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    const std::string ours = trimmedText(local.fields.title),
                      theirs = trimmedText(record.lookupMember("title").stringValue());
    // False does not mean that the titles agree, as one of them may be empty.
    return !ours.empty() && !theirs.empty() && compareNoCase(ours, theirs) != 0;
}

bool isPartOfPlan(const PKWorkoutCacheItem& local, const PKJsonMember& record)
{
    const auto totalsOf = [&](const char* hours, const char* metres) {
        return PKWorkoutTotals { .duration = numberOf(record, hours, secondsPerHour),
            .distance = numberOf(record, metres, 0.001) };
    };
    // Without data here the workout is the plan and the record the ride; below it is the other way
    // round, and a record that has results is no plan.
    if (!local.hasWorkoutData)
        return isTooShortForPlan(totalsOf("totalTime", "distance"), local.fields.planned);
    const PKWorkoutTotals done { .duration = local.metricValue(Metric::duration),
        .distance = local.metricValue(Metric::distance) };
    return !hasResults(record) && isTooShortForPlan(done, totalsOf("totalTimePlanned", "distancePlanned"));
}

bool hasPlanMovedAway(const PKWorkoutFields& ride, const PKJsonMember& record)
{
    static constexpr std::string_view type = "workoutTypeValueId";
    const auto sportOf
        = [](const PKJsonMember& plan) { return sportForWorkoutType(plan.lookupMember(type).intValue()); };
    const PKJson known = recordOf(ride.serviceSnapshot); // without day and sport in older files
    const PKDateTime start = serviceStartDateTime(record), knownStart = serviceStartDateTime(known);
    // The day has to differ from the known one and from the ride's. A plan known for Monday whose
    // ride was on Tuesday may move to Tuesday, but not to Wednesday.
    const bool hasNewDay
        = knownStart.isSet() && start.date != knownStart.date && start.date != ride.start.date;
    // Compares sports, so a change between two types of the same sport does not count.
    const bool hasNewSport
        = known.hasMember(type) && sportOf(record) != sportOf(known) && sportOf(record) != ride.sport;
    return !hasResults(record) && (hasNewDay || hasNewSport);
}

bool wereRecordedApart(
    const PKWorkoutDocument& local, const PKJsonMember& record, const PKWorkoutDocument& serviceVersion)
{
    constexpr double shortRide = 300;
    double ourLength = local.recordedLength();
    const double theirLength = serviceVersion.recordedLength();
    // A recording whose samples nobody can read counts as a short ride: it began at some time all the same.
    if (isMissingValue(ourLength) && local.isRecording())
        ourLength = shortRide;
    if (isMissingValue(ourLength) || isMissingValue(theirLength))
        return false;
    PKDateTime theirStart = serviceStartDateTime(record);
    // Takes only the time from the device file; the day stays the record's.
    if (!hasTimeOfDay(theirStart) && serviceVersion.startDateTime().isSet())
        theirStart.time = serviceVersion.startDateTime().time;
    // Positive when theirs began later. Each ride is then asked whether it was over when the other
    // began, hence the changed sign in the second call.
    const double lead
        = toSeconds(theirStart.millisecondsSinceStart() - local.startDateTime().millisecondsSinceStart());
    // One ride may reach into the next by up to a minute: the service may tell a start without its seconds.
    const auto hasEndedAfter = [](double length, double seconds) {
        constexpr double mostOverlap = 60;
        // A ride of 3600 seconds counts as over from 3540 on. The overlap is at most half the
        // length, so a ride of 40 seconds may reach only 20 into the next.
        return seconds >= length - std::min(mostOverlap, length / 2);
    };
    return hasEndedAfter(ourLength, lead) || hasEndedAfter(theirLength, -lead);
}
