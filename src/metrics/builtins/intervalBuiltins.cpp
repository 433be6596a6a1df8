/*
 * Finds the work intervals of a workout and returns them as a step curve. findintervals resamples
 * the series, smooths it with two filters in turn and looks for edges in the smooth curve.
 * buildIntervals then gets the resampled values before smoothing, together with those edges and
 * the athlete's levels on the day of the workout. Steps collects the points of each interval, and
 * take hands them over after the last one.
 */
#include "core/app/PKApp.h"
#include "expression/builtins.h"
#include "expression/linkText.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "metrics/intervals.h"
#include "metrics/PKTrainingLevelCalculatorBase.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;

constexpr Builtin intervalTable[] = {
    { "findintervals", one(&P::findintervals), UnitsKey::none,
        "The work intervals of a workout, found by its changes of power", "findintervals(power)",
        { .settings = true, .otherWorkouts = true } },
};

// Draws each interval as a step: one point at its start and one at its end, both at its average. The second
// has the link. A gap in front keeps a chart from joining the step to the one before.
class Steps {
public:
    explicit Steps(double start)
        : _end(start)
    {
    }

    void add(const PKWorkInterval& interval, const std::string& link)
    {
        // With a start of 0, intervals from 0 to 60 and from 60 to 120 give four points. One from
        // 180 to 240 then adds three, the first at 180 with a missing y.
        if (!nearlyEqual(interval.start, _end))
            addPoint(interval.start, missingValue, {});
        addPoint(interval.start, interval.average, {});
        addPoint(interval.end, interval.average, link);
        _end = interval.end;
    }

    // Moves the vectors out, so it is to be called once, after the last add.
    PKExpressionValue take(bool withLinks)
    {
        PKExpressionValue value = makeValue(PKVector(std::move(_y)));
        value->addVector("x", PKVector(std::move(_x)));
        if (withLinks)
            value->addVector("link", PKVector(std::move(_links)));
        return value;
    }

private:
    // The three vectors grow together, so one index means the same point in each; a point without
    // a link gets an empty text.
    void addPoint(double x, double y, const std::string& link)
    {
        _x.push_back(x);
        _y.push_back(y);
        _links.push_back(link);
    }

    std::vector<double> _x;
    std::vector<double> _y;
    std::vector<std::string> _links;
    double _end;
};
} // namespace
constinit const std::span<const Builtin> intervalBuiltins = intervalTable;

PKExpressionValue PKExpressionParser::findintervals(const PKDataFrame& series)
{
    const PKVector* unitsY = series.findVector("unitsy");
    const PKVector* unitsX = series.findVector("unitsx");
    if (!series.findVector("y") || !unitsY)
        return nullptr;
    // Answered before the documents are asked for, so this needs neither an athlete nor a workout.
    if (_unitsOnly) {
        auto value = std::make_unique<PKDataFrame>();
        value->addEmptyVector("y");
        value->addVector("unitsy", *unitsY);
        value->addVector("link", PKVector(std::vector<std::string>()));
        carryX(series, *value);
        return value;
    }
    PKAthleteDocumentBase* athlete = athleteDocument();
    const PKWorkoutDocumentBase* workout = workoutDocument();
    if (!athlete || !workout)
        return nullptr;

    const Value rate = recordingrate(series);
    const double step = rate ? singleNumber(*rate) : missingValue;
    const Value samples = resample(series, *makeNumber(isMissingValue(step) ? 1 : step));
    const Value sides = makeNumber(2);
    const Value gaussian = this->gaussian(*makeNumber(10), *makeNumber(150));
    const Value exponential = isef(*makeNumber(0.5), *makeNumber(150));
    // A null from resample or from the first filter is passed on, so the one check below covers
    // the whole chain.
    const Value smoothed = samples ? filter(*samples, *gaussian, *sides) : nullptr;
    const Value smoother = smoothed ? filter(*smoothed, *exponential, *sides) : nullptr;
    if (!smoother || shouldQuit())
        return nullptr;

    std::vector<double> curve = smoother->findVector("y")->values();
    // findEdges gets 0 where the curve has no value. The replacement relies on missingValue being
    // equal to itself, which a NaN is not.
    std::ranges::replace(curve, missingValue, 0.0);
    const std::vector<double> edges = findEdges(curve);

    const auto levels = createTrainingLevelCalculator("vantreloptimized");
    levels->buildLevels(*athlete, workout->startDateTime().date, _thread);
    if (shouldQuit())
        return nullptr;

    const std::vector<double> positions = samples->findVector("x")->values();
    const double before = series.findVector("x")->previousValue();
    const double origin = isMissingValue(before) ? 0 : before;
    // Starting at the first position means that an interval beginning there gets no gap in front.
    Steps steps(positions.empty() ? origin : positions.front());
    // Without levels no interval is built, and the result has no points.
    if (!levels->levels().empty()) {
        PKLinkText link { PKApp::current()->toUniformPath(workout->relativePath()), {}, 0, 0 };
        for (const PKWorkInterval& interval :
            buildIntervals(samples->findVector("y")->values(), positions, origin, edges, *levels)) {
            const PKTrainingLevel* level = levels->findLevel(interval.average);
            link.name = level ? level->description : std::string_view();
            link.start = interval.start;
            link.length = interval.end - interval.start;
            steps.add(interval, link.text());
        }
    }
    Value result = steps.take(wantsLinks());
    result->addVector("unitsx", unitsX ? *unitsX : unitsVector(UnitsKey::none));
    return result;
}
