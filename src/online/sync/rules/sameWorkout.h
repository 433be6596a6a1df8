#pragma once

class PKJsonMember;
class PKWorkoutCacheItem;
class PKWorkoutDocument;

// Signs that a workout which is new on the service is one that the athlete has here, the surest first. The
// service's version is the workout that its device file makes.

bool haveSameSamples(const PKWorkoutDocument& local, const PKWorkoutDocument& serviceVersion);
bool haveSameDayAndSport(const PKWorkoutCacheItem&, const PKJsonMember& record);
// The title, the description or nearly the time of day.
bool haveSameLabel(const PKWorkoutCacheItem&, const PKJsonMember& record);
// Tells without a look at the samples: rides are the same that began together and lasted as long, typed ones
// also by their label; plans by their label alone.
bool areSurelyTheSame(const PKWorkoutCacheItem&, const PKJsonMember& record);

// The sure sign of two different workouts: both were recorded, at different hours.
bool wereRecordedApart(
    const PKWorkoutDocument& local, const PKJsonMember& record, const PKWorkoutDocument& serviceVersion);
