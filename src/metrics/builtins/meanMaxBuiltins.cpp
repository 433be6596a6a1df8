/*
 * Finds the stretches of a series that have the highest mean, and where these begin and end. A
 * call first has its series checked, then sets up a list of windows, from standard lengths or from
 * the caller's. The sweep writes the best mean and position into each window and removes those
 * without a result. Values and links are both read from that same list afterwards, so their rows
 * match. The parser methods at the end only choose between curve, values and positions, and how
 * gaps count.
 */
#include "core/app/PKApp.h"
#include "core/documents/PKRangeItemBase.h"
#include "expression/builtins.h"
#include "expression/linkText.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "metrics/PKMeanMaxSweep.h"

#include <algorithm>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// Only these two count as a distance axis. Metres and feet are accepted just for the lengths that
// a caller asks for.
bool isDistance(std::string_view units)
{
    return units == UnitsKey::km || units == UnitsKey::mi;
}

// The channels of a sampled series. Stretches are measured along x: in time, distance or days.
struct Series {
    // The pointers are borrowed from the frame given to readSeries, which has to outlive this
    // struct.
    const PKVector* x = nullptr;
    const PKVector* y = nullptr;
    const PKVector* secondX = nullptr; // seconds beside a distance
    std::string unitsX;
    std::string unitsY;
};

std::optional<Series> readSeries(P& parser, const PKDataFrame& frame)
{
    Series series { frame.findVector("x"), frame.findVector("y"), frame.findVector("x'"),
        unitsText(frame, "unitsx"), unitsText(frame) };
    const bool isOverTime
        = series.unitsX == UnitsKey::hhmmss || series.unitsX == UnitsKey::date || isDistance(series.unitsX);
    // Units of y have to be present, but which ones they are does not matter here. The units of x
    // decide how the sweep and the links work later.
    if (series.x && series.y && frame.findVector("unitsy") && isOverTime)
        return series;
    parser.fail("Expecting time series data in first parameter to meanmax.");
    return std::nullopt;
}

// Converts a length to the units of x; missing where that is impossible, as from a distance to a time.
double lengthInUnitsOf(std::string_view unitsX, std::string_view units, double length)
{
    // A plain number is taken to be in the units of the axis: 5 on an axis in kilometres means 5
    // km.
    if (units == UnitsKey::none || units == unitsX)
        return length;
    // Each row turns a length in the second units into the first: 1200 m become 1200 * 0.001 = 1.2
    // on an axis in kilometres, and about 0.746 on one in miles.
    static constexpr struct {
        std::string_view x, units;
        double factor;
    } conversions[] = {
        { UnitsKey::mi, UnitsKey::km, 0.621371 },
        { UnitsKey::mi, UnitsKey::meters, 0.000621371 },
        { UnitsKey::mi, UnitsKey::ft, 0.000189394 },
        { UnitsKey::km, UnitsKey::mi, 1.60934 },
        { UnitsKey::km, UnitsKey::meters, 0.001 },
        { UnitsKey::km, UnitsKey::ft, 0.0003048 },
    };
    for (auto& conversion : conversions) {
        if (conversion.x == unitsX && conversion.units == units)
            return length * conversion.factor;
    }
    return missingValue;
}

// Lengths that are missing, too small or impossible to convert are left out without an error, so
// there can be fewer windows than lengths. The caller must have made sure that durations has a y.
std::vector<PKMeanMaxEntry> windowsFor(const Series& series, const PKDataFrame& durations, bool anyTimeUnits)
{
    std::string units = unitsText(durations);
    if (units.empty())
        units = UnitsKey::none;
    // With anyTimeUnits, lengths in these units pass unchanged to an axis of times. Otherwise
    // lengthInUnitsOf would find no conversion and the window would be dropped.
    if (anyTimeUnits && series.unitsX == UnitsKey::hhmmss
        && (units == UnitsKey::hmsshort || units == UnitsKey::seconds))
        units = UnitsKey::hhmmss;

    std::vector<PKMeanMaxEntry> windows;
    for (double length : durations.findVector("y")->values()) {
        // The limit applies to the number as given, before conversion: 0.5 m passes, although it
        // becomes 0.0005 km.
        if (isMissingValue(length) || length < 0.001)
            continue;
        double target = lengthInUnitsOf(series.unitsX, units, length);
        if (!isMissingValue(target))
            windows.emplace_back(target);
    }
    return windows;
}

// Finds the best stretches, and drops windows that the data cannot fill. False after an error or a request to
// quit.
bool sweep(P& parser, const Series& series, GapMode gaps, std::vector<PKMeanMaxEntry>& windows)
{
    // Dates have a sweep of their own, which takes no gap mode. For times and distances the third
    // argument holds seconds if the series has them beside x, and x itself if not.
    if (series.unitsX == UnitsKey::date) {
        // An athlete who has not trained yet has no best week, but that is no error.
        if (!windows.empty() && !series.x->isEmpty()
            && !computeMeanMaxWindowsByStep(
                series.x->values(), series.y->values(), windows, parser.thread())) {
            parser.fail("Expecting dates from 1901 to 2099 in first parameter to meanmax.");
            return false;
        }
    } else if (!computeMeanMaxWindows(*series.x, *series.y, series.secondX ? *series.secondX : *series.x,
                   gaps, windows, parser.thread())) {
        parser.fail("Internal error.");
        return false;
    }
    // Has to happen before values and links are read, as both take one row from each window that
    // is left.
    std::erase_if(windows, [](auto& window) { return isMissingValue(window.bestMean); });
    return true;
}

// The member pointer picks which number of each window is wanted, so means, lengths and positions
// all come out in the same order.
PKVector collect(const std::vector<PKMeanMaxEntry>& windows, double PKMeanMaxEntry::*member)
{
    std::vector<double> values;
    for (auto& window : windows)
        values.push_back(window.*member);
    return PKVector(std::move(values));
}

// The seconds at which the positions of a distance series were passed; 0 when it has no times.
class PassingTimes {
public:
    explicit PassingTimes(const Series& series)
    {
        // Both lists then stay empty, which makes every position answer 0.
        if (!series.secondX)
            return;
        const std::vector<double> distances = series.x->values();
        const std::vector<double> seconds = series.secondX->values();
        // The values from before the first sample go in first, because the searches below need the
        // distances in ascending order.
        add(series.x->previousValue(), series.secondX->previousValue());
        for (size_t i = 0; i < distances.size() && i < seconds.size(); ++i)
            add(distances[i], seconds[i]);
    }

    // A stretch begins when the athlete leaves its first position, however long she stood there, and ends
    // when she reaches the last one.
    double leaving(double distance) const
    {
        // With distances 0, 1, 1, 2 at 0, 100, 160 and 300 seconds, the search for 1 stops at the
        // 2. The part is 0 and the answer 160, the end of the standstill.
        return before(std::ranges::upper_bound(_distances, distance), distance);
    }
    double reaching(double distance) const
    {
        // In the same example this search stops at the first 1. The part is 1 and the answer 100,
        // the moment of arrival.
        return before(std::ranges::lower_bound(_distances, distance), distance);
    }

private:
    void add(double distance, double seconds)
    {
        // A pair is dropped as a whole, so that the two lists keep equal lengths and the searches
        // meet no missing distance.
        if (isMissingValue(distance) || isMissingValue(seconds))
            return;
        _distances.push_back(distance);
        _seconds.push_back(seconds);
    }
    double before(std::vector<double>::const_iterator next, double distance) const
    {
        if (_seconds.empty())
            return 0;
        // Positions outside the list get the first or the last time instead of an extrapolated
        // one. This also keeps the index after - 1 valid below.
        const auto after = size_t(next - _distances.begin());
        if (!after || after == _seconds.size())
            return after ? _seconds.back() : _seconds.front();
        // The divisor is not zero: either search ends between two different distances, as long as
        // they ascend. Between 1 at 100 s and 2 at 300 s, the position 1.25 gives a part of 0.25
        // and 150 s.
        const double part = (distance - _distances[after - 1]) / (_distances[after] - _distances[after - 1]);
        return std::lerp(_seconds[after - 1], _seconds[after], part);
    }

    // Parallel lists: entry i of _seconds is the time at which entry i of _distances was passed.
    std::vector<double> _distances;
    std::vector<double> _seconds;
};

void addLinks(
    P& parser, const Series& series, const std::vector<PKMeanMaxEntry>& windows, PKDataFrame& result)
{
    if (!parser.wantsLinks())
        return;
    PKLinkText link;
    // Path and name are the same for all windows, so they are set once and the loop changes only
    // start and length.
    if (const PKDocumentBase* document = parser.document()) {
        link.path = PKApp::current()->toUniformPath(document->relativePath());
        const PKWorkoutDocumentBase* workout = parser.workoutDocument();
        link.name = workout ? workout->startDateTime().shortDateTimeString() : document->documentTitle();
    }
    // Links into a workout count seconds, also where the curve is one of distances.
    std::optional<PassingTimes> times;
    if (isDistance(series.unitsX))
        times.emplace(series);

    std::vector<std::string> texts;
    for (const PKMeanMaxEntry& window : windows) {
        // The start has to be set first, since the length is the end minus this start: left at 100
        // s and reached at 300 s gives 200 s.
        link.start = times ? times->leaving(window.bestStart) : window.bestStart;
        link.length = (times ? times->reaching(window.bestEnd) : window.bestEnd) - link.start;
        texts.push_back(link.text());
    }
    result.addVector("link", PKVector(std::move(texts)));
}

// The highest means of the current range, over all standard durations or distances.
Value meanMaxCurve(P& parser, const PKDataFrame& frame, GapMode gaps)
{
    auto series = readSeries(parser, frame);
    if (!series)
        return nullptr;

    std::vector<PKMeanMaxEntry> windows;
    // A units-only pass needs no range. It keeps windows empty and returns a curve without points
    // that still carries its units.
    if (!parser.unitsOnly()) {
        const PKRangeItemBase* range = parser.rangeItem();
        if (!range)
            return parser.fail("Internal error. Missing range.");
        // An axis of dates has no standard lengths here: windows stays empty and so does the
        // curve. For distances, the distance of the range is passed on only within a workout, and
        // 0 elsewhere.
        if (series->unitsX == UnitsKey::hhmmss)
            windows = buildMeanMaxDurations(range->length());
        else if (isDistance(series->unitsX))
            windows
                = buildMeanMaxDistances(parser.workoutDocument() ? range->metricValue(Metric::distance) : 0);
        if (!sweep(parser, *series, gaps, windows))
            return nullptr;
    }
    Value result = makeValue(collect(windows, &PKMeanMaxEntry::bestMean), series->unitsY);
    result->addVector("x", collect(windows, &PKMeanMaxEntry::targetSpan));
    // Times on the axis become durations here. isPowerCurve recognises a curve by this key, so the
    // power-duration built-ins depend on it.
    result->addVector(
        "unitsx", unitsVector(series->unitsX == UnitsKey::hhmmss ? UnitsKey::hmsshort : series->unitsX));
    if (!parser.unitsOnly())
        addLinks(parser, *series, windows, *result);
    return result;
}

// Gives one mean for each window that is left, in the units of y and without an x. The lengths
// asked for are not repeated in the result.
Value meanMaxValue(P& parser, const PKDataFrame& frame, const PKDataFrame& durations, GapMode gaps)
{
    auto series = readSeries(parser, frame);
    if (!series)
        return nullptr;
    const PKVector* lengths = durations.findVector("y");
    if (!lengths)
        return parser.fail("Internal error: Missing y.");
    // An empty series or list of lengths is no error; it gives an empty result in the right units.
    // This comes before the comparison of counts, so an empty y is not reported as a mismatch.
    if (parser.unitsOnly() || series->y->isEmpty() || lengths->isEmpty())
        return makeValue({}, series->unitsY);
    if (series->x->count() != series->y->count())
        return parser.fail("X and Y vector lengths must be equal");

    auto windows = windowsFor(*series, durations, true);
    if (!sweep(parser, *series, gaps, windows))
        return nullptr;
    Value result = makeValue(collect(windows, &PKMeanMaxEntry::bestMean), series->unitsY);
    addLinks(parser, *series, windows, *result);
    return result;
}

// Where the best stretches begin or end.
Value meanMaxPosition(
    P& parser, const PKDataFrame& frame, const PKDataFrame& durations, double PKMeanMaxEntry::*position)
{
    // The member pointer selects the beginning or the end, and the result is in the units of x: a
    // time, a date or a distance.
    auto series = readSeries(parser, frame);
    if (!series)
        return nullptr;
    if (!durations.findVector("y"))
        return parser.fail("Internal error: Missing y.");
    if (parser.unitsOnly())
        return makeValue({}, series->unitsX);

    auto windows = windowsFor(*series, durations, false);
    // Gaps count as zero, as in meanmax, so the positions belong to the means of meanmax and not
    // to those of meanmaxgaps.
    if (!sweep(parser, *series, GapMode::CountsAsZero, windows))
        return nullptr;
    Value result = makeValue(collect(windows, position), series->unitsX);
    addLinks(parser, *series, windows, *result);
    return result;
}

// meanmaxfrom and meanmaxto answer in units of x and are therefore marked derivedUnits; the means
// keep the units of the argument.
constexpr Builtin meanMaxTable[] = {
    { "meanmax", one(&P::meanmax), argumentUnits, "The highest mean for every standard duration or distance",
        "meanmax(bikepower)" },
    { "meanmax", two(&P::meanmax), argumentUnits,
        "The highest mean over each of the given durations or distances. The best pace is "
        "60/meanmax(runspeed, 1200)",
        "meanmax(bikepower, 300)" },
    { "meanmaxfrom", two(&P::meanmaxfrom), derivedUnits, "Where the stretch with the highest mean begins",
        "meanmaxfrom(bikepower, 300)" },
    { "meanmaxgaps", one(&P::meanmaxgaps), argumentUnits,
        "As meanmax, but gaps in the data do not count as zero", "meanmaxgaps(bikepower)" },
    { "meanmaxgaps", two(&P::meanmaxgaps), argumentUnits,
        "As meanmax, but gaps in the data do not count as zero", "meanmaxgaps(heartrate, 1200)" },
    { "meanmaxto", two(&P::meanmaxto), derivedUnits, "Where the stretch with the highest mean ends",
        "meanmaxto(bikepower, 300)" },
};
} // namespace
constinit const std::span<const Builtin> meanMaxBuiltins = meanMaxTable;

PKExpressionValue PKExpressionParser::meanmax(const PKDataFrame& series)
{
    return meanMaxCurve(*this, series, GapMode::CountsAsZero);
}

PKExpressionValue PKExpressionParser::meanmax(const PKDataFrame& series, const PKDataFrame& durations)
{
    return meanMaxValue(*this, series, durations, GapMode::CountsAsZero);
}

PKExpressionValue PKExpressionParser::meanmaxgaps(const PKDataFrame& series)
{
    // Half a minute at 200 watts and half a minute of gap have a mean of 100 over the minute if
    // the gap counts as zero. LeftOut keeps the gap from pulling the mean down like that.
    return meanMaxCurve(*this, series, GapMode::LeftOut);
}

PKExpressionValue PKExpressionParser::meanmaxgaps(const PKDataFrame& series, const PKDataFrame& durations)
{
    return meanMaxValue(*this, series, durations, GapMode::LeftOut);
}

// meanmaxfrom and meanmaxto run the same sweep and differ only in the member they read, so equal
// arguments give rows that belong together.
PKExpressionValue PKExpressionParser::meanmaxfrom(const PKDataFrame& series, const PKDataFrame& durations)
{
    return meanMaxPosition(*this, series, durations, &PKMeanMaxEntry::bestStart);
}

PKExpressionValue PKExpressionParser::meanmaxto(const PKDataFrame& series, const PKDataFrame& durations)
{
    return meanMaxPosition(*this, series, durations, &PKMeanMaxEntry::bestEnd);
}
