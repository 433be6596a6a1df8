/*
 * Implements the aggregate functions of the expression language and the table that lists them.
 * Functions of one series go through reduceSeries or countSeries, which check the argument and
 * compute one vector or number. With a second series as keys, answerGroups merges both and gathers
 * a Group for each key, from which a small function picks the answer. first, last, greatest and
 * least share selectedCount, which limits the number of rows. When only units are asked for,
 * values stay empty but units are still filled in; null means an error or a request to quit.
 */
#include "core/text/text.h"
#include "expression/builtins.h"
#include "expression/TreeArena.h"
#include "expression/unlessQuitting.h"
#include "metrics/builtins/builtinArguments.h"

#include <algorithm>
#include <climits>
#include <map>
#include <numeric>
#include <set>

namespace {
using P = PKExpressionParser;
using Value = PKExpressionValue;

// Numbers this close count as the same, as keys of groups and for unique().
constexpr Exponent keyPrecision { -7 };
// unique() measures distances with this, whereas groups round their keys by the exponent above.
constexpr double keyTolerance = 1e-7;

// Texts that differ only in case are one key, and the spelling met first is the one that appears
// in the result.
struct LessNoCase {
    bool operator()(std::string_view a, std::string_view b) const { return compareNoCase(a, b) < 0; }
};

// One element for a whole series, in its units; countSeries answers a plain number.
template <class Compute> Value reduceSeries(P& parser, const PKDataFrame& series, Compute compute)
{
    // The unchecked look-ups of "y" and "unitsy" below rely on this.
    if (!parser.requireSeries(series))
        return nullptr;
    auto result = std::make_unique<PKDataFrame>();
    // The computation is skipped while only units are wanted, so it never sees the empty series of
    // that pass.
    result->addVector("y", parser.unitsOnly() ? PKVector() : compute(*series.findVector("y")));
    result->addVector("unitsy", *series.findVector("unitsy"));
    return result;
}

template <class Compute> Value countSeries(P& parser, const PKDataFrame& series, Compute compute)
{
    if (!parser.requireSeries(series))
        return nullptr;
    return parser.unitsOnly() ? makeValue() : makeNumber(double(compute(*series.findVector("y"))));
}

template <PKVector (PKVector::*statistic)() const> Value statisticOf(P& parser, const PKDataFrame& series)
{
    // The statistic is a template argument, so this lambda needs no capture.
    return reduceSeries(parser, series, [](const PKVector& y) { return (y.*statistic)(); });
}

// Weighs each sample by the time since the one before, so that a pause or a change of the recording rate does
// not shift the mean. Where times run backwards, the samples were sorted: they count alike, as nobody can
// tell how long they lasted.
PKVector timeWeightedMean(const PKVector& y, const PKVector& x)
{
    const std::vector<double> values = y.values();
    std::vector<double> times = x.values();
    // Samples without a time get a missing one and are passed over in the loop.
    times.resize(values.size(), missingValue);
    double weight = 0;
    double sum = 0;
    // The time before the first sample, without which nobody could say how long that sample
    // lasted.
    double before = x.previousValue();
    // The step runs after "continue" as well, so a sample that follows a missing value is weighed
    // by its own gap only. After a missing time the next sample is passed over too, since its gap
    // is unknown.
    for (size_t i = 0; i < values.size(); before = times[i++]) {
        if (isMissingValue(values[i]) || isMissingValue(times[i]) || isMissingValue(before))
            continue;
        if (times[i] < before)
            return y.mean();
        // With 0 as the time before, times 1, 2 and 12 and values 100, 200 and 300 give (100 + 200
        // + 3000) / 13, about 254, where the plain mean is 200.
        weight += times[i] - before;
        sum += (times[i] - before) * values[i];
    }
    // No usable sample, or no time passing at all, gives a missing mean instead of a division by
    // zero.
    return PKVector::makeFilled(1, weight > 0 ? sum / weight : missingValue);
}

// --- Groups

struct Group {
    // Gathers everything that the answers need in one pass, so one loop serves avg, count, sum,
    // max and min alike.
    double count = 0;
    double sum = 0;
    // Both extremes start at the far end, so that the first value replaces them.
    double greatest = -missingValue;
    double least = missingValue;

    void add(double value)
    {
        ++count;
        sum += value;
        greatest = std::max(greatest, value);
        least = std::min(least, value);
    }
};
using Answer = double (*)(const Group&);

// Fills the result with the answer for each group of values that share a key, in the order of the keys. These
// are looked up as Views, which copies no text. False after an error or a request to quit.
template <class View, class Less, class Key>
bool groupValues(P& parser, const std::vector<double>& values, const std::vector<Key>& keys, Answer answer,
    PKDataFrame& result)
{
    // Limits the map by an estimate of bytes for each group: with doubles as keys, 8 + 2 * 32 =
    // 72.
    constexpr size_t mostGroups = P::maximumBytes / (sizeof(View) + 2 * sizeof(Group));
    const TreeArena<std::pmr::map<View, Group, Less>> groups;
    // Keys mostly come in runs: the rides of a week, the samples of a lap.
    auto group = groups->end();
    for (size_t i = 0; i < std::min(values.size(), keys.size()); ++i) {
        // Comes before the look-up, so a key that has only missing values gets no group. Every
        // group that is answered thus has a count of at least 1, and avg can divide by it.
        if (isMissingValue(values[i]))
            continue;
        // Looks up only when the key changes. Inserting into a map leaves its iterators valid, so
        // the remembered group can be used on. A text that differs just in case is looked up
        // again, but finds the existing group.
        if (group == groups->end() || group->first != keys[i])
            group = groups->try_emplace(keys[i]).first;
        if (groups->size() > mostGroups)
            parser.fail("There are too many groups.");
        // fail() above does not leave the function, so the error is noticed here, before more is
        // added.
        if (parser.shouldQuit() || parser.hasFailed())
            return false;
        group->second.add(values[i]);
    }
    // The map may hold only views into the keys passed in. The result needs texts of its own, as
    // those keys do not outlive the call in answerGroups.
    std::vector<Key> x;
    std::vector<double> y;
    x.reserve(groups->size());
    y.reserve(groups->size());
    for (const auto& [key, members] : *groups) {
        if (parser.shouldQuit())
            return false;
        x.emplace_back(key);
        // The map is sorted, so x comes out in ascending order and y keeps step with it.
        y.push_back(answer(members));
    }
    result.addVector("y", PKVector(std::move(y)));
    result.addVector("x", PKVector(std::move(x)));
    return true;
}

std::vector<double> roundedKeys(const P& parser, const PKVector& keys)
{
    // Results of arithmetic that should be equal often differ in the last digits: 0.1 + 0.2 and
    // 0.3 would form two groups if they were not rounded.
    std::vector<double> rounded = valuesUnlessQuitting(parser, keys);
    for (size_t i = 0; i < rounded.size() && !parser.shouldQuit(); ++i)
        rounded[i] = roundToDecimals(keyPrecision, rounded[i]);
    return rounded;
}

// One element for each key, in the order of the keys.
Value answerGroups(P& parser, const PKDataFrame& series, const PKDataFrame& keys, Answer answer)
{
    // Counts a frame without any "y" as empty, too.
    const auto isEmpty = [](const PKDataFrame& value) {
        const PKVector* y = value.findVector("y");
        return !y || y->isEmpty();
    };
    if (parser.unitsOnly())
        parser.foreseeMerging(series, keys);
    auto result = std::make_unique<PKDataFrame>();
    // An empty series or empty keys are no error: the answer is then empty, but still carries its
    // units.
    if (parser.unitsOnly() || isEmpty(series) || isEmpty(keys)) {
        result->addEmptyVector("y");
        result->addEmptyVector("x");
    } else {
        // Values and keys may have different rows. After merging, "y1" holds the values and "y2"
        // the key that belongs to each.
        const Value merged = parser.mergeDataFrames(series, keys);
        const PKVector* values = merged ? merged->findVector("y1") : nullptr;
        const PKVector* groups = merged ? merged->findVector("y2") : nullptr;
        if (!values || !groups)
            return nullptr;
        if (values->isText())
            return parser.fail("Expected numbers.");
        const std::vector<double> numbers = valuesUnlessQuitting(parser, *values);
        // The kind of the keys selects the map: texts are compared without case, numbers after
        // rounding.
        const bool isGrouped = groups->isText() ? groupValues<std::string_view, LessNoCase>(
                                   parser, numbers, textsUnlessQuitting(parser, *groups), answer, *result)
                                                : groupValues<double, std::less<>>(parser, numbers,
                                                    roundedKeys(parser, *groups), answer, *result);
        if (!isGrouped)
            return nullptr;
    }
    if (const PKVector* units = series.findVector("unitsy"))
        result->addVector("unitsy", *units);
    // The keys become the x of the result, so their units of y turn into its units of x.
    if (const PKVector* units = keys.findVector("unitsy"))
        result->addVector("unitsx", *units);
    return result;
}

// --- Selections

// How many elements to take, or nothing after an error. Without a number it is one.
std::optional<uint32_t> selectedCount(
    P& parser, const PKDataFrame& series, const PKDataFrame& number, unsigned (*toWhole)(double))
{
    if (!parser.requireSeries(series))
        return {};
    const PKVector* y = number.findVector("y");
    // Anything but exactly one element counts as no number, which includes the empty argument of a
    // pass for units.
    const double count = y && y->count() == 1 ? y->valueAt(0) : 1;
    // The negation refuses NaN along with negative counts. The upper limit comes before the
    // conversion, so that the whole number fits an int.
    if (!(count >= 0 && count <= INT_MAX)) {
        parser.fail("Count of elements must be 0 or greater.");
        return {};
    }
    // Never more than there are rows. last() depends on this, because it subtracts the count from
    // the end without a check.
    return std::min(toWhole(count), series.findVector("y")->count());
}

unsigned wholeBelow(double number)
{
    return unsigned(floorToInt(number));
}

PKVector takeRows(const PKVector& vector, uint32_t from, uint32_t end)
{
    // The whole vector is returned as it is, which avoids picking every row.
    if (!from && end >= vector.count())
        return vector;
    end = std::min(end, vector.count());
    // The inner minimum prevents unsigned wrap-around when the vector is shorter than the start:
    // from 10 with 5 rows gives 0 rows.
    std::vector<uint32_t> rows(end - std::min(from, end));
    std::iota(rows.begin(), rows.end(), from);
    PKVector taken = vector.pick(rows);
    // Keeps the value before the first row taken. In avg(last(power, 60)) the oldest sample can
    // thus still be weighed by the time since the one before it.
    if (from)
        taken.setPreviousValue(vector.valueAt(from - 1));
    return taken;
}

Value takeRows(const P& parser, const PKDataFrame& series, uint32_t from, uint32_t end)
{
    auto result = std::make_unique<PKDataFrame>();
    // Both channels are cut by the same row numbers, so each y keeps its x. A series without x
    // simply stays without.
    for (std::string_view channel : { "y", "x" })
        if (const PKVector* vector = series.findVector(channel))
            result->addVector(channel, parser.unitsOnly() ? PKVector() : takeRows(*vector, from, end));
    for (std::string_view channel : { "unitsy", "unitsx" })
        if (const PKVector* units = series.findVector(channel))
            result->addVector(channel, *units);
    return result;
}

// The rows that rank highest for direction 1, lowest for -1. Missing numbers rank last either way.
Value selectBest(P& parser, const PKDataFrame& series, const PKDataFrame& number, int direction)
{
    const auto count = selectedCount(parser, series, number, wholeBelow);
    if (!count)
        return nullptr;
    const PKVector& y = *series.findVector("y");
    // For a count of 0 the ranking is skipped; the result has no rows but keeps its units, with an
    // x only if the series has both x and its units.
    if (parser.unitsOnly() || !*count) {
        auto result = std::make_unique<PKDataFrame>();
        result->addVector("y", takeRows(y, 0, 0));
        result->addVector("unitsy", *series.findVector("unitsy"));
        if (series.findVector("x") && series.findVector("unitsx")) {
            result->addEmptyVector("x");
            result->addVector("unitsx", *series.findVector("unitsx"));
        }
        return result;
    }
    const auto compareNumbers = [direction](double a, double b) {
        // Leaves the direction out, so a missing number stays behind a known one for greatest and
        // least alike, and two missing ones tie.
        if (isMissingValue(a) || isMissingValue(b))
            return int(isMissingValue(b)) - int(isMissingValue(a));
        // A positive answer means that a ranks ahead of b. For direction 1 the comparison of 300
        // with 200 gives 1, for -1 it gives -1.
        return nearlyEqual(a, b) ? 0 : a < b ? -direction : direction;
    };
    const auto compareTexts = [direction](std::string_view a, std::string_view b) {
        // Swapping the two texts reverses the order for least.
        return direction > 0 ? a.compare(b) : b.compare(a);
    };
    auto selected = y.isText() ? series.selectRowsByText("y", *count, compareTexts)
                               : series.selectRows("y", *count, compareNumbers);
    return std::make_unique<PKDataFrame>(std::move(*selected));
}

// A name may stand here twice, once for each number of arguments; one() and two() tell the
// overloads apart. "limit" is a second name for the function behind "first".
constexpr Builtin aggregateTable[] = {
    { "avg", one(&P::avg), argumentUnits,
        "Average; over time, each sample counts for as long as it lasted. The average pace is 60/avg(speed)",
        "avg(power)" },
    { "avg", two(&P::avg), argumentUnits, "Average for each value of a second series",
        "avg(heartrate, round(power, 1))" },
    { "count", one(&P::count), UnitsKey::none, "How many values there are that are not zero",
        "count(power)" },
    { "count", two(&P::count), argumentUnits, "How many values there are for each value of a second series",
        "count(heartrate, round(power, 1))" },
    { "sum", one(&P::sum), argumentUnits, "Sum", "sum(tss)" },
    { "sum", two(&P::sum), argumentUnits, "Sum for each value of a second series",
        "sum(tss, dayofweek(xx(tss)))" },
    { "max", one(&P::max), argumentUnits, "The greatest value", "max(power)" },
    { "max", two(&P::max), argumentUnits, "The greatest value for each value of a second series",
        "max(power, round(heartrate, 1))" },
    { "min", one(&P::min), argumentUnits, "The least value", "min(heartrate)" },
    { "min", two(&P::min), argumentUnits, "The least value for each value of a second series",
        "min(heartrate, round(power, 1))" },
    { "length", one(&P::length), UnitsKey::none, "How many elements there are, with and without a value",
        "length(power)" },
    { "stddev", one(&P::stddev), argumentUnits, "Standard deviation of a sample", "stddev(power)" },
    { "pstddev", one(&P::pstddev), argumentUnits, "Standard deviation of a whole population",
        "pstddev(power)" },
    { "variance", one(&P::variance), argumentUnits, "Variance of a sample", "variance(power)" },
    { "pvariance", one(&P::pvariance), argumentUnits, "Variance of a whole population", "pvariance(power)" },
    { "first", two(&P::first), argumentUnits, "The first elements, by their number", "first(power, 60)" },
    { "limit", two(&P::first), argumentUnits, "The first elements, by their number", "limit(power, 60)" },
    { "last", two(&P::last), argumentUnits, "The last elements, by their number", "last(power, 60)" },
    { "greatest", two(&P::greatest), argumentUnits, "The greatest elements, by their number",
        "greatest(power, 10)" },
    { "least", two(&P::least), argumentUnits, "The least elements, by their number", "least(power, 10)" },
    { "unique", one(&P::unique), argumentUnits, "Every different element once", "unique(power)" },
    { "string", one(&P::string), UnitsKey::none, "Numbers as texts", "string(power)" },
};
} // namespace
// Initialised at compile time, so static objects of other source files can use it during their own
// start.
constinit const std::span<const Builtin> aggregateBuiltins = aggregateTable;

PKExpressionValue PKExpressionParser::avg(const PKDataFrame& series)
{
    return reduceSeries(*this, series, [&](const PKVector& y) {
        const PKVector* x = series.findVector("x");
        // Weighing needs both a time before the first sample and an x in elapsed time. Any other
        // series, such as one by date, gets the plain mean.
        const bool isOverTime = x && !isMissingValue(x->previousValue())
            && unitsText(series, "unitsx") == unitsOfVariable(*this, Channel::elapsedtime, UnitsKey::hhmmss);
        return isOverTime ? timeWeightedMean(y, *x) : y.mean();
    });
}

PKExpressionValue PKExpressionParser::avg(const PKDataFrame& series, const PKDataFrame& keys)
{
    // Every value counts alike here, even over time: the samples of a key need not be neighbours,
    // and their durations are not gathered.
    return answerGroups(*this, series, keys, [](const Group& group) { return group.sum / group.count; });
}

PKExpressionValue PKExpressionParser::count(const PKDataFrame& series)
{
    // Zeros, missing numbers and empty texts do not count: 0, missing and 150 give 1, while
    // length() gives 3.
    return countSeries(*this, series, [](const PKVector& y) {
        if (y.isText())
            return std::ranges::count_if(y.texts(), [](const std::string& text) { return !text.empty(); });
        return std::ranges::count_if(
            y.values(), [](double value) { return !isMissingValue(value) && !nearlyEqual(value, 0); });
    });
}

PKExpressionValue PKExpressionParser::count(const PKDataFrame& series, const PKDataFrame& keys)
{
    // In contrast to the count of one series, zeros are included, as Group::add takes every value
    // that is not missing.
    return answerGroups(*this, series, keys, [](const Group& group) { return group.count; });
}

PKExpressionValue PKExpressionParser::sum(const PKDataFrame& series)
{
    return statisticOf<&PKVector::sum>(*this, series);
}

PKExpressionValue PKExpressionParser::sum(const PKDataFrame& series, const PKDataFrame& keys)
{
    return answerGroups(*this, series, keys, [](const Group& group) { return group.sum; });
}

PKExpressionValue PKExpressionParser::max(const PKDataFrame& series)
{
    return statisticOf<&PKVector::maximum>(*this, series);
}

PKExpressionValue PKExpressionParser::max(const PKDataFrame& series, const PKDataFrame& keys)
{
    return answerGroups(*this, series, keys, [](const Group& group) { return group.greatest; });
}

PKExpressionValue PKExpressionParser::min(const PKDataFrame& series)
{
    return statisticOf<&PKVector::minimum>(*this, series);
}

PKExpressionValue PKExpressionParser::min(const PKDataFrame& series, const PKDataFrame& keys)
{
    return answerGroups(*this, series, keys, [](const Group& group) { return group.least; });
}

PKExpressionValue PKExpressionParser::length(const PKDataFrame& series)
{
    return countSeries(*this, series, [](const PKVector& y) { return y.count(); });
}

PKExpressionValue PKExpressionParser::stddev(const PKDataFrame& series)
{
    return statisticOf<&PKVector::stddev>(*this, series);
}

PKExpressionValue PKExpressionParser::pstddev(const PKDataFrame& series)
{
    return statisticOf<&PKVector::populationStddev>(*this, series);
}

PKExpressionValue PKExpressionParser::variance(const PKDataFrame& series)
{
    return statisticOf<&PKVector::variance>(*this, series);
}

PKExpressionValue PKExpressionParser::pvariance(const PKDataFrame& series)
{
    return statisticOf<&PKVector::populationVariance>(*this, series);
}

PKExpressionValue PKExpressionParser::first(const PKDataFrame& series, const PKDataFrame& number)
{
    // A count above the length gives the whole series, a count of 0 an empty one.
    const auto count = selectedCount(*this, series, number, wholeBelow);
    return count ? takeRows(*this, series, 0, *count) : nullptr;
}

PKExpressionValue PKExpressionParser::last(const PKDataFrame& series, const PKDataFrame& number)
{
    const auto count = selectedCount(*this, series, number, roundToUnsigned);
    if (!count)
        return nullptr;
    const uint32_t end = series.findVector("y")->count();
    // Cannot go below 0, as selectedCount has capped the count at the same length.
    return takeRows(*this, series, end - *count, end);
}

PKExpressionValue PKExpressionParser::greatest(const PKDataFrame& series, const PKDataFrame& number)
{
    return selectBest(*this, series, number, 1);
}

PKExpressionValue PKExpressionParser::least(const PKDataFrame& series, const PKDataFrame& number)
{
    return selectBest(*this, series, number, -1);
}

PKExpressionValue PKExpressionParser::unique(const PKDataFrame& series)
{
    return reduceSeries(*this, series, [this](const PKVector& y) {
        // Collects row numbers instead of values, so the answer keeps the order in which elements
        // first appear, and numbers keep their original digits.
        std::vector<uint32_t> firstRows;
        firstRows.reserve(y.count());
        if (y.isText()) {
            // Must outlive the set below, which holds views into these texts.
            const std::vector<std::string> texts = textsUnlessQuitting(*this, y);
            const TreeArena<std::pmr::set<std::string_view, LessNoCase>> seen;
            for (uint32_t i = 0; i < texts.size() && !shouldQuit(); ++i)
                if (seen->insert(texts[i]).second)
                    firstRows.push_back(i);
        } else {
            const std::vector<double> values = valuesUnlessQuitting(*this, y);
            const TreeArena<std::pmr::set<double>> seen;
            for (uint32_t i = 0; i < values.size() && !shouldQuit(); ++i) {
                const auto isSame
                    = [value = values[i]](double other) { return std::fabs(value - other) < keyTolerance; };
                // The elements seen all differ, so only the two neighbours can be the same.
                const auto above = seen->lower_bound(values[i]);
                // lower_bound finds the nearest element that is not smaller; the one before it is
                // the nearest smaller one. Comparison is with elements kept, not with those
                // dropped: after 1, 1.00000005 is dropped, yet 1.00000012 is kept.
                if ((above != seen->end() && isSame(*above))
                    || (above != seen->begin() && isSame(*std::prev(above))))
                    continue;
                // The position just found serves as a hint, which spares the set a second search.
                seen->insert(above, values[i]);
                firstRows.push_back(i);
            }
        }
        // An interrupted pass answers with nothing rather than with part of the elements.
        return shouldQuit() ? PKVector() : y.pick(firstRows);
    });
}

PKExpressionValue PKExpressionParser::string(const PKDataFrame& series)
{
    if (!requireSeries(series))
        return nullptr;
    const PKVector& y = *series.findVector("y");
    Value result;
    if (_unitsOnly) {
        result = makeValue();
    } else if (!y.isNumeric()) {
        // Texts pass through unchanged.
        result = makeValue(y);
    } else {
        std::vector<std::string> texts;
        texts.reserve(y.count());
        double characters = 0;
        for (double value : valuesUnlessQuitting(*this, y)) {
            // Six decimals, so 2.5 becomes "2.500000". A missing number becomes an empty text,
            // which count() does not count either.
            texts.push_back(isMissingValue(value) ? std::string() : formatString("%f", value));
            // Checked with the running total after each text, so that a long series is stopped
            // while it grows and not once it has used the memory.
            if (shouldQuit() || !allowsTexts(y.count(), characters += double(texts.back().size())))
                return nullptr;
        }
        result = makeValue(PKVector(std::move(texts)));
    }
    // There is still one element for each row, so the x of the series continues to fit, unlike
    // after a reduction to one value.
    carryX(series, *result);
    return result;
}
