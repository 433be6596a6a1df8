#include "import/formats/tcxTrackpoints.h"

#include <algorithm>
#include <cmath>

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

int64_t startOf(const TcxLap& lap)
{
    return lap.start.value_or(lap.trackpoints.front().time);
}

double distanceAt(int64_t time, const TcxTrackpoint& from, const TcxTrackpoint& to)
{
    const double share = to.time > from.time ? double(time - from.time) / double(to.time - from.time) : 1;
    return std::lerp(from.distance, to.distance, std::clamp(share, 0.0, 1.0));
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
    return way > 0 && samples >= fewestSamples * laps && isRare("DistanceMeters") && isRare("Speed")
        && !activity.values.contains("LatitudeDegrees");
}

// Each lap's own distance, evenly over its samples. The few speeds would say that she stood still in between.
void spreadLapDistances(TcxActivity& activity)
{
    double before = 0;
    for (TcxLap& lap : activity.laps) {
        const double after = before + lap.totalDistance;
        if (!lap.trackpoints.empty()) {
            const TcxTrackpoint start { nullptr, startOf(lap), before };
            const TcxTrackpoint end { nullptr, lap.trackpoints.back().time, after };
            for (TcxTrackpoint& point : lap.trackpoints)
                point.distance = distanceAt(point.time, start, end);
        }
        before = after;
    }
    activity.values.try_emplace("DistanceMeters");
    activity.values.erase("Speed");
}

// Some apps write a heart rate into a trackpoint of its own, between those with a distance. There the way
// goes on evenly, else she would seem to stop for each of them.
void fillDistances(TcxActivity& activity)
{
    const TcxTrackpoint* before = nullptr;
    std::vector<TcxTrackpoint*> between;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints) {
            if (isMissingValue(point.distance)) {
                between.push_back(&point);
                continue;
            }
            if (before && before->distance > 0 && point.distance == 0)
                continue; // see DistanceCounter
            if (before && before->distance <= point.distance)
                for (TcxTrackpoint* unknown : between)
                    unknown->distance = distanceAt(unknown->time, *before, point);
            between.clear();
            before = &point;
        }
}

// Some devices record on while they are paused. Where the way stands still, only the first and the last
// trackpoint stay, so that a pause lies between them. But many laps count their stops: only the total time of
// the lap tells that the device did not.
void leaveOutPauses(TcxLap& lap)
{
    constexpr int64_t shortestPause = 10000; // ms
    constexpr double tolerance = 0.1; // of the time that is left out
    std::vector<TcxTrackpoint> kept;
    double leftOut = 0; // s
    for (auto first = lap.trackpoints.begin(); first != lap.trackpoints.end();) {
        const auto next = std::find_if(first, lap.trackpoints.end(),
            [&](const TcxTrackpoint& point) { return point.distance != first->distance; });
        const auto last = std::prev(next);
        if (last->time - first->time >= shortestPause && !isMissingValue(first->distance)) {
            leftOut += double(last->time - first->time) / 1000;
            kept.insert(kept.end(), { *first, *last });
        } else {
            kept.insert(kept.end(), first, next);
        }
        first = next;
    }
    if (kept.size() == lap.trackpoints.size() || lap.totalTime <= 0)
        return;
    const double length = double(lap.trackpoints.back().time - startOf(lap)) / 1000;
    if (std::fabs(length - lap.totalTime - leftOut) <= leftOut * tolerance)
        lap.trackpoints = std::move(kept);
}

} // namespace

void mendTrackpoints(TcxActivity& activity)
{
    for (TcxLap& lap : activity.laps)
        sortTrackpoints(lap);
    if (tellsWayByLap(activity))
        spreadLapDistances(activity);
    fillDistances(activity);
    for (TcxLap& lap : activity.laps)
        leaveOutPauses(lap);
}
