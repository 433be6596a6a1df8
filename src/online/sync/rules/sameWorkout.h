#pragma once

class PKJsonMember;
class PKWorkoutCacheItem;
class PKWorkoutDocument;
struct PKWorkoutFields;

// Where no samples tell: signs that a record on the service belongs to a workout that the athlete has here,
// or does not. The service's version is the workout that its device file makes.

bool haveSameDayAndSport(const PKWorkoutCacheItem&, const PKJsonMember& record);
// The title, the description or nearly the time of day.
bool haveSameLabel(const PKWorkoutCacheItem&, const PKJsonMember& record);
// Tells without a look at the samples. Rides are the same that began together and lasted as long; for typed
// ones, day, sport and label do in place of the start. Plans need only day, sport and label.
bool areSurelyTheSame(const PKWorkoutCacheItem&, const PKJsonMember& record);

// The shorter time of two finished workouts as a share of the longer one, or the distance where one has no
// time. Below the least share they are two; where nothing tells, it answers just that one.
inline constexpr double leastSharedLength = 2. / 3;
double sharedLength(const PKWorkoutCacheItem&, const PKJsonMember& record);
bool haveOtherTitles(const PKWorkoutCacheItem&, const PKJsonMember& record); // both have one

// One of them is a ride that covers only a small part of what the other one plans.
bool isPartOfPlan(const PKWorkoutCacheItem&, const PKJsonMember& record);
// The plan that the ride was imported into has got another day or sport there since, and not the ride's.
bool hasPlanMovedAway(const PKWorkoutFields& ride, const PKJsonMember& record);

// The sure sign of two different workouts: both were recorded, at different hours.
bool wereRecordedApart(
    const PKWorkoutDocument& local, const PKJsonMember& record, const PKWorkoutDocument& serviceVersion);
