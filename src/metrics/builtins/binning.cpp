/*
 * Sums how much of a series' x falls to each bin of its y values. PKExpressionParser::bin picks
 * one of three builders by the second argument: text names a training level scheme, a single
 * number is a width, anything else is a list of edges. The builder returns a Bins, whose find
 * turns a value into an index into labels and numbers, or nullopt after a failure or a request to
 * quit. sumSteps then adds up the samples through find.
 */
#include "core/app/PKApp.h"
#include "expression/PKWorkoutDocumentBase.h"
#include "metrics/builtins/levelArguments.h"

#include <algorithm>

namespace {
constexpr uint32_t maximumBins = 10'000;

struct Bins {
    std::vector<std::string> labels;
    // As long as labels. Holds where each bin starts for a width, 1, 2, 3 for edges and 0, 1, 2
    // for training levels.
    std::vector<double> numbers;
    std::function<size_t(double)> find; // past the last bin for a value that belongs to none
};

// Bins begin at multiples of the width, from the lowest value to the highest.
std::optional<Bins> binsOfWidth(
    PKExpressionParser& parser, const std::vector<double>& values, const PKUnits& units, double width)
{
    if (width < 0) {
        parser.fail("Unrecognized arguments to bin");
        return std::nullopt;
    }
    double lowest = missingValue;
    double highest = -missingValue;
    for (double value : values) {
        if (!isMissingValue(value)) {
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    }
    // With every value missing there are no bins and find stays empty. Calling it would throw, but
    // sumSteps skips missing values before it gets there.
    if (isMissingValue(lowest))
        return Bins();
    const bool isEndless = width == 0 || isMissingValue(width); // one bin for everything
    const auto number = [=](double value) {
        // Rounding leaves 0.3 / 0.1 just below 3: it counts as 3.
        const double quotient = isEndless ? 0 : value / width;
        const double nearest = std::round(quotient);
        return nearlyEqual(quotient, nearest) ? nearest : std::floor(quotient);
    };
    // Width 20 with values from 95 to 210 gives 4 here and 10 for the highest, so seven bins from
    // 80 to 220.
    const double first = number(lowest);
    const double count = number(highest) - first + 1;
    // The negation also refuses a count that is not a number. The check must come before the loop,
    // or a tiny width would fill memory with labels.
    if (!(count <= maximumBins)) {
        parser.fail("A series has at most %u bins.", maximumBins);
        return std::nullopt;
    }
    Bins bins;
    for (uint32_t i = 0; i < count; ++i) {
        const double from = isEndless ? std::min(lowest, 0.0) : (first + i) * width;
        const double to = isEndless ? missingValue : (first + i + 1) * width;
        bins.labels.push_back(formatString("%s - %s", units.format(from), units.format(to)));
        bins.numbers.push_back(from);
    }
    // Copies number and first, so find works after this function has returned. It expects values
    // no lower than lowest: a negative difference has no defined conversion to size_t.
    bins.find = [=](double value) { return size_t(number(value) - first); };
    return bins;
}

// One bin below the first edge, one from each edge on.
std::optional<Bins> binsBetween(PKExpressionParser& parser, std::vector<double> edges)
{
    // greater_equal also catches equal neighbours, between which a bin could hold nothing.
    if (std::ranges::adjacent_find(edges, std::greater_equal()) != edges.end()) {
        parser.fail("Bins must be increasing order.");
        return std::nullopt;
    }
    if (edges.size() >= maximumBins) {
        parser.fail("A series has at most %u bins.", maximumBins);
        return std::nullopt;
    }
    Bins bins;
    for (size_t number = 1; number <= edges.size() + 1; ++number) {
        bins.labels.push_back(std::to_string(number));
        bins.numbers.push_back(double(number));
    }
    // Edges 100 and 200 make three bins: 99 finds index 0, 100 finds 1 and 200 finds 2, so an edge
    // belongs to the bin above it. The move must stay after the loop, which reads edges.size().
    bins.find = [edges = std::move(edges)](
                    double value) { return size_t(std::ranges::upper_bound(edges, value) - edges.begin()); };
    return bins;
}

// The athlete's levels on the day of the workout, lowest first.
std::optional<Bins> binsOfScheme(PKExpressionParser& parser, const PKDataFrame& schemeKey)
{
    PKAthleteDocumentBase* athlete = parser.athleteDocument();
    const PKWorkoutDocumentBase* workout = parser.workoutDocument();
    const std::shared_ptr scheme = trainingLevelScheme(schemeKey);
    if (!athlete)
        parser.fail("Internal error athlete document.");
    else if (!workout)
        parser.fail("Internal error workout document.");
    else if (!scheme)
        parser.fail("Unknown training levels.");
    else
        scheme->buildLevels(*athlete, workout->startDateTime().date, parser.thread());
    if (!athlete || !workout || !scheme || parser.shouldQuit())
        return std::nullopt;
    Bins bins;
    const unsigned count = scheme->levelCount();
    for (unsigned number = 0; number < count; ++number) {
        bins.labels.emplace_back(scheme->levelDescription(count - 1 - number));
        bins.numbers.push_back(number);
    }
    // Levels are stored highest first, so the distance from the last one is the bin: with seven
    // levels, index 5 gives 6 - 5 = 1, which the loop labelled with description 5. Capturing the
    // shared pointer keeps the scheme alive for as long as find exists.
    bins.find = [=](double value) {
        const PKTrainingLevel* level = scheme->findLevel(value);
        return level ? size_t(&scheme->levels().back() - level) : count;
    };
    return bins;
}

// How much of x falls into each bin. A sample covers x from the one before.
std::vector<double> sumSteps(const std::vector<double>& values, const PKVector& positions, const Bins& bins)
{
    std::vector<double> sums(bins.numbers.size());
    double previous = positions.previousValue();
    const std::vector<double> x = positions.values();
    for (size_t i = 0; i < std::min(x.size(), values.size()); ++i) {
        // previous moves on even when the sample is skipped, so the stretch of a missing value is
        // not added to the next one. Positions 1, 2, 5 after a previous 0, with the second value
        // missing, add 1 and 3.
        const double from = std::exchange(previous, x[i]);
        if (isMissingValue(values[i]) || isMissingValue(from) || isMissingValue(x[i]) || !(x[i] > from))
            continue;
        const size_t bin = bins.find(values[i]);
        if (bin < sums.size())
            sums[bin] += x[i] - from;
    }
    return sums;
}
} // namespace

PKExpressionValue PKExpressionParser::bin(const PKDataFrame& series, const PKDataFrame& specification)
{
    const PKVector* y = series.findVector("y");
    const PKVector* x = series.findVector("x");
    const PKVector* wanted = specification.findVector("y");
    if (!y || !x || !wanted)
        return fail("Unrecognized arguments to bin");
    const std::string unitsX = unitsText(series, "unitsx");
    const std::string unitsY = unitsText(series);
    if (unitsX.empty() || unitsY.empty())
        return fail("Internal error.");

    PKVector sums;
    PKVector labels;
    std::optional<Bins> bins;
    if (!_unitsOnly) {
        const std::vector<double> values = y->values();
        if (wanted->isText())
            bins = binsOfScheme(*this, specification);
        else if (wanted->isNumeric() && wanted->count() == 1)
            bins = binsOfWidth(*this, values, PKApp::current()->unitsByName(unitsY), wanted->valueAt(0));
        else
            bins = binsBetween(*this, wanted->values());
        if (!bins)
            return nullptr;
        sums = PKVector(sumSteps(values, *x, *bins));
        labels = PKVector(std::move(bins->labels));
    }
    Value result = makeValue(std::move(sums), unitsX);
    result->addVector("x", std::move(labels));
    result->addVector("unitsx", unitsVector(wanted->isText() ? std::string(UnitsKey::none) : unitsY));
    if (bins)
        result->addVector("xbin", PKVector(std::move(bins->numbers)));
    return result;
}
