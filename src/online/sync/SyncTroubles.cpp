/*
 * Gathers what one sync run could not do for single workouts, as one text for the next run and one
 * for good. Every trouble is logged, but a text holds only the first and a count. Outages are
 * found by comparing the client's counter with the count last seen, so noteIfLeft must follow each
 * workout's step.
 */
#include "online/sync/SyncTroubles.h"

#include "athlete/PKWorkoutCacheItem.h"
#include "core/app/PKApp.h"
#include "core/text/text.h"
#include "online/service/CobaltMeadows.h"
#include "online/sync/rules/serviceRecord.h"

TroubledWorkout::TroubledWorkout(const PKJsonMember& record)
    : title(serviceTitle(record))
    , day(serviceStartDateTime(record).date)
{
}

TroubledWorkout::TroubledWorkout(const PKWorkoutCacheItem& workout)
    : title(workout.title())
    , day(workout.fields.start.date)
{
}

TroubledWorkout::TroubledWorkout(const PKWorkoutDocument& workout)
    : title(workout.documentTitle())
    , day(workout.startDateTime().date)
{
}

SyncTroubles::SyncTroubles(const CobaltMeadows& client)
    : _client(client)
{
}

void SyncTroubles::Workouts::add(const TroubledWorkout& workout, const std::string& reason)
{
    const std::string date = workout.day.shortDateString();
    const std::string name
        = workout.title.ends_with(date) ? workout.title : formatString("%s (%s)", workout.title, date);
    const std::string trouble = formatString("%s: %s", name, reason);
    PKApp::current()->log("[SYNC]        %s", trouble);
    if (names.empty())
        first = trouble;
    // A workout with two troubles is logged twice but counted once, as are two of the same title
    // and day.
    names.insert(name);
}

std::string SyncTroubles::Workouts::text() const
{
    return names.size() < 2
        ? first
        : formatString("%s See Help > Locations > Log File for %u more.", first, names.size() - 1);
}

void SyncTroubles::noteForGood(const TroubledWorkout& workout, const std::string& reason)
{
    _forGood.add(workout, reason);
}

static std::string refusalText(const std::string& error)
{
    return formatString("CobaltMeadows has refused it (%s).", error);
}

void SyncTroubles::noteRefusal(const TroubledWorkout& workout, const std::string& error)
{
    // An outage is no refusal; noteIfLeft finds it by the counter and leaves the day for the next
    // run.
    if (!_client.wasOutage())
        _forNextRun.add(workout, refusalText(error));
}

void SyncTroubles::noteRefusalForGood(const TroubledWorkout& workout, const std::string& error)
{
    if (!_client.wasOutage())
        noteForGood(workout, refusalText(error));
}

void SyncTroubles::noteIfLeft(const TroubledWorkout& workout)
{
    const unsigned outages = _client.outageCount();
    // Storing the new count charges an outage to one workout only: with 2 seen and 3 now, this
    // call finds an outage, the next none.
    const bool wasOutage = std::exchange(_outagesSeen, outages) != outages;
    std::string reason = std::exchange(_unfinished, {});
    if (!wasOutage && reason.empty())
        return;
    // A reason from leaveUnfinished goes before the outage.
    if (reason.empty())
        reason = _client.lastOutage();
    leaveDay(workout.day);
    _forNextRun.add(workout, formatString("%s The next sync tries it again.", asSentence(reason)));
}

void SyncTroubles::passOverOutages()
{
    // Otherwise the next noteIfLeft would blame its workout for earlier outages.
    _outagesSeen = _client.outageCount();
}
