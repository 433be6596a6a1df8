#include "import/formats/tcxTrackpoints.h"

#include "import/formats/fillWorkout.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Nothing of a lap can lie before its start.
void sortTrackpoints(TcxLap& lap)
{
    if (lap.start)
        std::erase_if(lap.trackpoints, [&](const TcxTrackpoint& point) { return point.time < *lap.start; });
    std::ranges::stable_sort(lap.trackpoints, {}, [](const TcxTrackpoint& point) {
        return std::pair(point.time, isMissingValue(point.distance) ? -1 : point.distance);
    });
}

// A distance that stays 0 is none: indoors it would say that she paused all the time.
void dropIdleDistances(TcxActivity& activity)
{
    const auto hasMoved
        = [](const TcxTrackpoint& point) { return point.distance != 0 && !isMissingValue(point.distance); };
    for (const TcxLap& lap : activity.laps)
        if (std::ranges::any_of(lap.trackpoints, hasMoved))
            return;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints)
            point.distance = missingValue;
    activity.values.erase("DistanceMeters");
}

// In a pool some watches take a sample each second, but tell the way at most once a lap, when the next one
// has begun already.
bool tellsWayByLap(const TcxActivity& activity)
{
    constexpr size_t fewestSamples = 10, mostDistances = 2; // a lap
    const size_t laps = activity.laps.size();
    size_t samples = 0;
    double way = 0;
    for (const TcxLap& lap : activity.laps) {
        samples += lap.trackpoints.size();
        way += lap.totalDistance;
    }
    const auto isRare = [&](std::string_view value) {
        const auto found = activity.values.find(value);
        return found == activity.values.end() || found->second <= mostDistances * laps;
    };
    return way > 0 && !activity.values.empty() && samples >= fewestSamples * laps && isRare("DistanceMeters")
        && isRare("Speed") && !activity.values.contains("LatitudeDegrees");
}

// Keeps no more than the distances at both ends of each lap, which follow from its own. The few speeds would
// say that she stood still in between.
void setLapDistances(TcxActivity& activity)
{
    double way = 0;
    for (TcxLap& lap : activity.laps) {
        const double before = std::exchange(way, way + lap.totalDistance);
        if (lap.trackpoints.empty())
            continue;
        for (TcxTrackpoint& point : lap.trackpoints)
            point.distance = missingValue;
        lap.trackpoints.front().distance = before;
        lap.trackpoints.back().distance = way;
    }
    activity.values.try_emplace("DistanceMeters");
    activity.values.erase("Speed");
}

void fillDistances(TcxActivity& activity)
{
    std::vector<double> times, distances;
    std::vector<bool> hasValues;
    SampleSteps steps;
    for (const TcxLap& lap : activity.laps)
        for (const TcxTrackpoint& point : lap.trackpoints) {
            const double time = double(point.time) / 1000;
            if (!times.empty())
                steps.add(time - times.back());
            times.push_back(time);
            hasValues.push_back(point.hasValues);
            distances.push_back(point.distance);
        }
    const double interval = steps.dominant(0.9, steps.count());
    const PauseRule pauseRule = steps.pauseRule(interval, activity.riddenTime, SampleSteps::longest);
    ::fillDistances(times, hasValues, distances, pauseRule);
    auto distance = distances.begin();
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints)
            point.distance = *distance++;
}

// Some devices record on while they are paused. Where the way stands still, only the first and the last
// trackpoint stay, so that a pause lies between them. Wristbands say 0 m there: then any other stop, as at a
// light, is none. But many laps count their stops: only the total time of the lap tells that the device did
// not.
void leaveOutPauses(TcxLap& lap)
{
    constexpr int64_t shortestPause = 10000; // ms
    constexpr double tolerance = 0.1; // of the time that is left out
    const auto fallsTo0 = [](const TcxTrackpoint& before, const TcxTrackpoint& point) {
        return point.distance == 0 && before.distance > 0 && !isMissingValue(before.distance);
    };
    const bool are0 = std::ranges::adjacent_find(lap.trackpoints, fallsTo0) != lap.trackpoints.end();
    const auto isPause = [&](const TcxTrackpoint& first, const TcxTrackpoint& last) {
        return last.time - first.time >= shortestPause
            && (are0 ? first.distance == 0 : !isMissingValue(first.distance));
    };
    std::vector<TcxTrackpoint> kept;
    double leftOut = 0; // s
    for (auto first = lap.trackpoints.begin(); first != lap.trackpoints.end();) {
        const auto next = std::find_if(first, lap.trackpoints.end(),
            [&](const TcxTrackpoint& point) { return point.distance != first->distance; });
        const auto last = std::prev(next);
        if (isPause(*first, *last)) {
            leftOut += double(last->time - first->time) / 1000;
            kept.insert(kept.end(), { *first, *last });
        } else {
            kept.insert(kept.end(), first, next);
        }
        first = next;
    }
    if (kept.size() == lap.trackpoints.size() || lap.totalTime <= 0)
        return;
    const int64_t start = lap.start.value_or(lap.trackpoints.front().time);
    const double length = double(lap.trackpoints.back().time - start) / 1000;
    if (std::fabs(length - lap.totalTime - leftOut) <= leftOut * tolerance)
        lap.trackpoints = std::move(kept);
}

// Some phones repeat a distance for twenty seconds, and then add the whole way at once: only the first of
// equal distances was counted. Where fewer are repeated she stood still, and must not walk there.
void spreadLateDistances(TcxActivity& activity)
{
    constexpr double leastShare = 0.9;
    std::vector<TcxTrackpoint*> repeated;
    size_t count = 0;
    double before = missingValue;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints) {
            if (isMissingValue(point.distance))
                continue;
            ++count;
            if (std::exchange(before, point.distance) == point.distance)
                repeated.push_back(&point);
        }
    if (double(repeated.size()) < leastShare * double(count))
        return;
    for (TcxTrackpoint* point : repeated)
        point->distance = missingValue;
    fillDistances(activity);
}

} // namespace

void mendTrackpoints(TcxActivity& activity)
{
    for (TcxLap& lap : activity.laps)
        sortTrackpoints(lap);
    dropIdleDistances(activity);
    if (tellsWayByLap(activity))
        setLapDistances(activity);
    fillDistances(activity);
    for (TcxLap& lap : activity.laps)
        leaveOutPauses(lap); // in which distances are repeated, too
    spreadLateDistances(activity);
}
