#include "import/formats/tcxTrackpoints.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace {

bool isCounted(const TcxTrackpoint& point)
{
    return !isMissingValue(point.metres);
}

// Also drops trackpoints before the lap's start, which cannot be its own.
void sortTrackpoints(TcxLap& lap)
{
    if (lap.start)
        std::erase_if(lap.trackpoints, [&](const TcxTrackpoint& point) { return point.time < *lap.start; });
    std::ranges::stable_sort(lap.trackpoints, {}, [](const TcxTrackpoint& point) {
        return std::pair(point.time, isMissingValue(point.metres) ? -1 : point.metres);
    });
}

// Drops distances that stay 0: indoors they would say that she paused all the time.
void dropIdleDistances(TcxActivity& activity)
{
    const auto hasMoved
        = [](const TcxTrackpoint& point) { return point.metres != 0 && !isMissingValue(point.metres); };
    for (const TcxLap& lap : activity.laps)
        if (std::ranges::any_of(lap.trackpoints, hasMoved))
            return;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints)
            point.metres = missingValue;
    activity.values.erase("DistanceMeters");
}

// Whether the samples tell next to no distances, as in the pool. There some watches take one each second, but
// write the distance at most twice a lap, and late: when the next lap has begun.
bool tellsDistanceByLap(const TcxActivity& activity)
{
    constexpr size_t fewestSamples = 10, mostDistances = 2; // a lap
    const size_t laps = activity.laps.size();
    size_t samples = 0;
    double metres = 0;
    for (const TcxLap& lap : activity.laps) {
        samples += lap.trackpoints.size();
        metres += lap.totalMetres;
    }
    const auto isRare = [&](std::string_view value) {
        const auto found = activity.values.find(value);
        return found == activity.values.end() || found->second <= mostDistances * laps;
    };
    return metres > 0 && !activity.values.empty() && samples >= fewestSamples * laps
        && isRare("DistanceMeters") && isRare("Speed") && !activity.values.contains("LatitudeDegrees");
}

// Replaces all distances by those at both ends of each lap, which follow from the laps' totals. Drops the few
// speeds, too: they would say that she stood still in between.
void setLapDistances(TcxActivity& activity)
{
    double metres = 0;
    for (TcxLap& lap : activity.laps) {
        const double metresBefore = std::exchange(metres, metres + lap.totalMetres);
        if (lap.trackpoints.empty())
            continue;
        for (TcxTrackpoint& point : lap.trackpoints)
            point.metres = missingValue;
        lap.trackpoints.front().metres = metresBefore;
        lap.trackpoints.back().metres = metres;
    }
    activity.values.try_emplace("DistanceMeters");
    activity.values.erase("Speed");
}

std::vector<TcxTrackpoint*> countedPoints(TcxActivity& activity)
{
    std::vector<TcxTrackpoint*> points;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints)
            if (isCounted(point))
                points.push_back(&point);
    return points;
}

double secondsBetween(const TcxTrackpoint& first, const TcxTrackpoint& next)
{
    return toSeconds(next.time - first.time);
}

constexpr double longestSample = 10; // after a longer gap nobody knows when a distance was counted

// Whether a phone adds the metres of many seconds at once, and writes samples in between: most distances last
// for 10 s or longer, and are repeated again and again. Where fewer are repeated she stood still, as a
// swimmer at the wall, and must not seem to move. A gap hides how often a distance was repeated, so a
// distance with one does not count.
bool repeatsDistances(TcxActivity& activity)
{
    constexpr double shortest = 10;
    constexpr size_t fewestRepeats = 4; // of a distance, on average
    constexpr double leastWhole
        = 0.25; // share of the distances; in a sparse recording fewer are without a gap
    const auto points = countedPoints(activity);
    size_t distances = 0, whole = 0, lasting = 0, repeats = 0;
    bool isWhole = true;
    for (size_t first = 0, next = 1; next < points.size(); ++next) {
        const bool isAfterGap = secondsBetween(*points[next - 1], *points[next]) > longestSample;
        isWhole = isWhole && !isAfterGap;
        if (points[next]->metres == points[first]->metres)
            continue;
        ++distances;
        if (isWhole) {
            ++whole;
            repeats += next - first - 1;
            lasting += secondsBetween(*points[first], *points[next]) >= shortest;
        }
        first = next;
        isWhole = !isAfterGap;
    }
    return double(whole) >= leastWhole * double(distances) && 2 * lasting >= whole
        && repeats >= fewestRepeats * whole;
}

// Keeps each distance only where it was counted, and the last one. One with speed 0 stays, too, or a swimmer
// would seem to move at the wall. But speeds that are always 0 tell nothing.
void dropRepeatedDistances(TcxActivity& activity)
{
    const auto points = countedPoints(activity);
    const bool tellsRests = std::ranges::any_of(points, [](const TcxTrackpoint* point) {
        return !isMissingValue(point->metresPerSecond) && point->metresPerSecond > 0;
    });
    for (size_t row = points.size(); row-- > 1;) {
        const bool isRest = tellsRests && points[row]->metresPerSecond == 0;
        const bool isRepeated = !isRest && points[row]->metres == points[row - 1]->metres;
        const bool isAfterGap = secondsBetween(*points[row - 1], *points[row]) > longestSample;
        if (row + 1 < points.size() && (isRepeated || isAfterGap))
            points[row]->metres = missingValue;
    }
}

struct Stop {
    size_t first, last; // trackpoints
    bool isAt0; // although she has moved before
};

// Finds where the distance stands still for at least so many seconds. Raises the farthest distance so far,
// which is handed on from lap to lap.
std::vector<Stop> findStops(const std::vector<TcxTrackpoint>& points, double shortest, double& farthestMetres)
{
    std::vector<Stop> stops;
    for (size_t first = 0, next = 0; first < points.size(); first = next) {
        next = first + 1;
        if (!isCounted(points[first]))
            continue;
        const double metres = points[first].metres;
        size_t last = first;
        for (; next < points.size() && (points[next].metres == metres || !isCounted(points[next])); ++next)
            if (isCounted(points[next]))
                last = next;
        if (toSeconds(points[last].time - points[first].time) >= shortest)
            stops.push_back({ first, last, metres == 0 && farthestMetres > 0 });
        farthestMetres = std::max(farthestMetres, metres);
    }
    return stops;
}

// Leaves out what some devices record while they are paused: where the distance stands still, only the first
// and the last trackpoint stay, with a pause between them. Some wristbands say 0 m in their pauses: then no
// other stop, as at a light, is one. Where the lap's total time counts the stops, as in many files, none of
// them is a pause.
void leaveOutPauses(TcxLap& lap, double shortestPause, double& farthestMetres)
{
    constexpr double tolerance = 0.1; // of the time that is left out
    const std::vector<TcxTrackpoint>& points = lap.trackpoints;
    std::vector<Stop> pauses = findStops(points, shortestPause, farthestMetres);
    if (std::ranges::any_of(pauses, &Stop::isAt0))
        std::erase_if(pauses, [](const Stop& stop) { return !stop.isAt0; });
    if (pauses.empty() || lap.totalTime <= 0)
        return;
    std::vector<TcxTrackpoint> kept;
    double leftOut = 0;
    auto next = points.begin();
    for (const Stop& pause : pauses) {
        leftOut += toSeconds(points[pause.last].time - points[pause.first].time);
        kept.insert(kept.end(), next, points.begin() + pause.first + 1);
        next = points.begin() + pause.last;
    }
    kept.insert(kept.end(), next, points.end());
    const Milliseconds start = lap.start.value_or(points.front().time);
    const double length = toSeconds(points.back().time - start);
    if (std::fabs(length - lap.totalTime - leftOut) <= leftOut * tolerance)
        lap.trackpoints = std::move(kept);
}

// Finds the gaps in which a phone slept while she moved on: the laps' time counts them, and between the
// distances around them she was faster than so many m/s.
void findSleeps(const std::vector<TcxTrackpoint*>& points, double metresPerSecond, const PauseRule& pauseRule)
{
    const double longestStep = std::max(pauseRule.longestStep, longestSample);
    size_t before = 0; // the last point with a distance
    for (size_t next = 0; next < points.size(); ++next) {
        if (!isCounted(*points[next]))
            continue;
        const double metres = points[next]->metres - points[before]->metres;
        const bool hasMoved = isCounted(*points[before])
            && metres > metresPerSecond * secondsBetween(*points[before], *points[next]);
        for (size_t i = before + 1; hasMoved && i <= next; ++i) {
            const double gap = secondsBetween(*points[i - 1], *points[i]);
            points[i]->isAfterSleep = gap > longestStep && gap <= pauseRule.longestSleep;
        }
        before = next;
    }
}

// Also tells the pauses from the gaps in which a phone slept.
void fillDistances(TcxActivity& activity, double farthestMetres)
{
    std::vector<TcxTrackpoint*> points;
    SampleSteps steps;
    for (TcxLap& lap : activity.laps)
        for (TcxTrackpoint& point : lap.trackpoints) {
            if (!points.empty())
                steps.add(secondsBetween(*points.back(), point));
            points.push_back(&point);
        }
    const double interval = steps.dominant(0.9, steps.count());
    const PauseRule pauseRule = steps.pauseRule(interval, activity.riddenTime, SampleSteps::limit);
    // Where power was measured each gap stays a pause: a sprint after it would last for minutes.
    constexpr double leastShare = 0.5; // of her usual speed
    if (activity.riddenTime > 0 && !activity.values.contains("Watts"))
        findSleeps(points, leastShare * farthestMetres / activity.riddenTime, pauseRule);

    std::vector<double> times, metres; // the times without the pauses
    std::vector<bool> hasValues;
    double time = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        const double step = i ? secondsBetween(*points[i - 1], *points[i]) : 0;
        const bool isPause = step > pauseRule.longestStep && !points[i]->isAfterSleep;
        times.push_back(time += isPause ? pauseRule.stepBeside : step);
        hasValues.push_back(points[i]->hasValues);
        metres.push_back(points[i]->metres);
    }
    constexpr double forever = std::numeric_limits<double>::infinity();
    fillMetres(times, hasValues, metres, { forever, 0 });
    for (size_t i = 0; i < points.size(); ++i)
        points[i]->metres = metres[i];
}

} // namespace

void mendTrackpoints(TcxActivity& activity)
{
    for (TcxLap& lap : activity.laps)
        sortTrackpoints(lap);
    dropIdleDistances(activity);
    if (tellsDistanceByLap(activity))
        setLapDistances(activity);
    // She moves while a phone repeats a distance, so only longer stops are pauses there.
    const double shortestPause = repeatsDistances(activity) ? 60 : 10;
    double farthestMetres = 0;
    for (TcxLap& lap : activity.laps)
        leaveOutPauses(lap, shortestPause, farthestMetres);
    if (repeatsDistances(activity)) // still, now that the pauses are left out
        dropRepeatedDistances(activity);
    fillDistances(activity, farthestMetres);
}
