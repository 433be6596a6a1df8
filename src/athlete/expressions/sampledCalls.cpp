#include "athlete/expressions/PKAthleteExpressionParser.h"
#include "athlete/expressions/sampledResults.h"
#include "core/app/PKApp.h"
#include "core/samples/vectorOperations.h"
#include "core/text/text.h"
#include "core/units/PKUnits.h"
#include "expression/builtins.h"
#include "expression/ChannelBuilder.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {
using Value = PKExpressionValue;
using Workouts = PKWorkouts::Items;

// Brings together what belongs to the same bin, or else to the same x: times in a zone add up, the highest
// power at a cadence stays the highest.
void combineBins(std::string_view function, const std::vector<PackedFrame>& results, PKDataFrame& total)
{
    struct Bin {
        double value = 0;
        std::string label;
    };
    const auto isCalled = [function](std::string_view name) { return equalsIgnoreCase(function, name); };
    const bool isMax = isCalled("max"), isMin = isCalled("min");
    std::map<std::pair<double, std::string>, Bin> combined;
    bool hasLabels = false;
    for (const PackedFrame& packed : results) {
        const PKDataFrame result = packed.unpacked();
        const PKVector* x = result.findVector("x");
        const PKVector* y = result.findVector("y");
        if (!x || !y || y->isText())
            continue;
        const PKVector* bins = result.findVector("xbin");
        const auto labels = x->isText() ? x->texts() : std::vector<std::string>();
        const auto keys = bins ? bins->values() : x->isText() ? std::vector<double>() : x->values();
        const auto values = y->values();
        hasLabels |= x->isText();
        for (size_t i = 0; i < std::min<size_t>(values.size(), x->count()); ++i) {
            if (isMissingValue(values[i]))
                continue;
            const std::string label = labels.empty() ? std::string() : labels[i];
            const auto [place, isNew] = combined.try_emplace(
                i < keys.size() ? std::pair(keys[i], std::string()) : std::pair(0., label));
            Bin& bin = place->second;
            const double value = values[i];
            if (!isNew && (isMax || isMin))
                bin.value = isMax ? std::max(bin.value, value) : std::min(bin.value, value);
            else
                bin.value += value;
            bin.label = label;
        }
    }
    std::vector<double> x, y;
    std::vector<std::string> labels;
    for (const auto& [key, bin] : combined) {
        x.push_back(key.first);
        labels.push_back(bin.label);
        y.push_back(bin.value);
    }
    total.addVector("y", PKVector(std::move(y)));
    total.addVector("x", hasLabels ? PKVector(std::move(labels)) : PKVector(std::move(x)));
}

// The best of each duration, whichever workout it comes from.
void combineCurves(
    const Workouts& workouts, const std::vector<PackedFrame>& results, bool withLinks, PKDataFrame& total)
{
    BestEfforts best;
    for (size_t i = 0; i < results.size(); ++i)
        addEfforts(best, readCurve(results[i]), i);
    std::vector<double> x, y;
    std::vector<std::string> links;
    for (const auto& [span, effort] : best) {
        x.push_back(span);
        y.push_back(effort.value);
        if (withLinks)
            links.push_back(
                resultLink(*workouts[effort.curve], results[effort.curve].unpacked(), effort.element));
    }
    total.addVector("x", PKVector(std::move(x)));
    total.addVector("y", PKVector(std::move(y)));
    if (withLinks)
        total.addVector("link", PKVector(std::move(links)));
}

// A row for each workout, also for those without an answer.
void listByDate(
    const Workouts& workouts, const std::vector<PackedFrame>& packed, bool withLinks, PKDataFrame& total)
{
    std::vector<PKDataFrame> results(packed.size());
    std::ranges::transform(packed, results.begin(), &PackedFrame::unpacked);
    const auto hasTexts = [](const PKDataFrame& result) {
        const PKVector* y = result.findVector("y");
        return y && y->isText();
    };
    ChannelBuilder y;
    y.start(std::ranges::any_of(results, hasTexts));
    std::vector<double> dates;
    std::vector<std::string> links;
    for (size_t i = 0; i < workouts.size(); ++i) {
        const PKVector* values = results[i].findVector("y");
        const uint32_t count = values ? std::max(values->count(), 1u) : 1;
        if (values && values->count() && values->isText() == y.isText())
            y.appendAll(*values);
        else
            y.appendMissing(count);
        for (uint32_t element = 0; element < count; ++element) {
            dates.push_back(workouts[i]->fields.start.fractionalDayNumber());
            if (withLinks)
                links.push_back(resultLink(*workouts[i], results[i], element));
        }
    }
    total.addVector("y", y.take());
    total.addVector("x", PKVector(std::move(dates)));
    if (withLinks)
        total.addVector("link", PKVector(std::move(links)));
}

// Limits: an expression that names a variable twice doubles its text, and the next variable doubles it again.
constexpr size_t longestSource = 10'000;
constexpr uint32_t longestList = 100;
constexpr uint32_t longestListWithoutSource = 10'000;

// Puts values in the place of names.
class NameReplacer : private PKTokenizer {
public:
    template <class Replacement> std::string replaceIn(std::string_view source, Replacement replacementOf)
    {
        setText(source);
        std::string result;
        uint32_t copied = 0;
        while (const auto token = nextToken()) {
            const auto replacement = token->kind == TokenKind::Variable && !startsAssignment()
                ? replacementOf(toLowerCase(token->text))
                : std::string();
            if (replacement.empty())
                continue;
            const auto first = uint32_t(_spans.back().first);
            result += characterText(copied, first - copied) + replacement;
            copied = _position;
        }
        return result + characterText(copied, uint32_t(_characters.size()) - copied);
    }
};

// With every digit that the number needs, but without the exponent, which no expression knows.
std::string plainDecimals(double value)
{
    std::array<char, 400> digits; // the smallest number has 326
    const auto end = std::to_chars(digits.begin(), digits.end(), value, std::chars_format::fixed).ptr;
    return { digits.begin(), end };
}

// Curves, bins, and whatever else has an x that is no date.
bool isCurve(const PKDataFrame& value)
{
    return value.findVector("x") && unitsText(value, "unitsx") != UnitsKey::date;
}

// Empty for what no literal of that length can say.
std::string literalOf(const PKVector& y, std::string_view unitsKey, uint32_t longest = longestList)
{
    if (y.isEmpty() || y.count() > longest)
        return {};
    std::string text;
    if (y.isText())
        for (const std::string& element : y.texts()) {
            text += (text.empty() ? "\"" : ",\"") + element + '"';
            if (element.find('"') != element.npos || text.size() > longestSource)
                return {};
        }
    else
        for (double value : y.values())
            text += (text.empty() ? "" : ",") + (isMissingValue(value) ? "na" : plainDecimals(value));
    const std::string label = unitsKey.empty() ? "" : PKApp::current()->unitsByName(unitsKey).label();
    return "({" + text + "}" + (label.empty() ? ")" : " \"" + label + "\")");
}
} // namespace

// The source with values in the place of variables: the parser of a workout does not know what the athlete's
// expression has assigned or is repeating.
std::string PKAthleteExpressionParser::withVariables(const std::string& source, Curves curves) const
{
    std::map<std::string, std::string> known;
    return NameReplacer().replaceIn(source, [&](const std::string& name) -> std::string {
        if (const auto variable = _variables.find(name); variable != _variables.end()) {
            const auto [replacement, isNew] = known.try_emplace(name);
            if (isNew)
                replacement->second = replacementOf(variable->second, curves);
            return replacement->second;
        }
        const auto& stack = name == "r" ? _repeatStack : _indexStack;
        return (name == "r" || name == "n") && !stack.empty() ? literalOf(stack.back(), {}) : "";
    });
}

std::string PKAthleteExpressionParser::replacementOf(const Variable& variable, Curves curves) const
{
    const auto& [value, source] = variable;
    const PKVector* y = value.findVector("y");
    const bool isSingle = y && y->count() == 1;
    // No literal for settings over time: the weight of the workout's day counts.
    if (y && (isSingle || !value.findVector("x")) && !isSteps(value)) {
        const std::string literal
            = literalOf(*y, unitsText(value), source.empty() ? longestListWithoutSource : longestList);
        if (isSingle || !literal.empty())
            return literal;
    }
    // A curve over all workouts is her best, and not what she did on the day of a single one.
    const bool isRefused = source.empty()
        || (isCurve(value) ? curves == Curves::Refused : !isSteps(value) && !holdsForWorkoutsAlone(variable));
    return isRefused ? std::string() : '(' + source + ')';
}

// Whether the source gives the same for each workout alone; "tss/max(tss)" would be 1. The least and the
// greatest number tell, or the first text: that shows whether texts were chosen by their number.
bool PKAthleteExpressionParser::holdsForWorkoutsAlone(const Variable& variable) const
{
    const PKVector* x = variable.value.findVector("x");
    const PKVector* y = variable.value.findVector("y");
    if (!x || !y || y->isEmpty() || x->count() != y->count())
        return true;
    const auto dates = x->values();
    const bool hasSettings = needsOfCallsIn(variable.source).settings;
    const auto isSameAlone = [&](size_t row) {
        // Two devices may have recorded the same ride, and ranges count in minutes.
        const auto minuteOf = [](double date) { return std::floor((date + 1e-5) * 24 * 60); };
        std::vector<uint32_t> rows;
        for (uint32_t other = 0; other < dates.size(); ++other)
            if (minuteOf(dates[other]) == minuteOf(dates[row]))
                rows.push_back(other);
        // Levels lie on whole days.
        const bool isDay = hasSettings && dates[row] == std::floor(dates[row]);
        const auto its = _athlete->makeRange(dates[row], isDay);
        const auto alone = clone()->evaluate(variable.source, _athlete, its.get(), _selection);
        const PKVector* found = alone ? alone->findVector("y") : nullptr;
        return found && found->equals(y->pick(rows));
    };
    if (y->isText())
        return isSameAlone(0);
    const auto values = y->values();
    const auto presentFirst = [](double value) { return isMissingValue(value) ? -missingValue : value; };
    const auto rowOf = [&](auto found) { return size_t(found - values.begin()); };
    return isSameAlone(rowOf(std::ranges::min_element(values)))
        && isSameAlone(rowOf(std::ranges::max_element(values, {}, presentFirst)));
}

Value PKAthleteExpressionParser::assign(
    std::string_view name, const PKDataFrame& value, const std::string& source)
{
    // Variables in the source are replaced before the assignment: the source may name the very variable that
    // gets a new value.
    const std::string whole = withVariables(source, isCurve(value) ? Curves::OfEachWorkout : Curves::Refused);
    return PKExpressionParser::assign(name, value, whole.size() > longestSource ? "" : whole);
}

std::string PKAthleteExpressionParser::assignmentsForDates(const std::string& expression) const
{
    const std::string lower = toLowerCase(expression);
    std::string assignments;
    for (const auto& [name, variable] : _variables) {
        if (lower.find(name) == lower.npos || unitsText(variable.value, "unitsx") != UnitsKey::date)
            continue;
        if (const std::string replacement = replacementOf(variable, Curves::Refused); !replacement.empty())
            assignments += (assignments.empty() ? "" : ", ") + name + " := " + replacement;
    }
    return assignments;
}

// In an average of the workouts' averages ten seconds would count as much as an hour.
Value PKAthleteExpressionParser::averageOfAllSamples(const Call& call, const PKDataFrame& units)
{
    const std::string arguments = call.source.substr(call.name.size());
    const Value sum = evaluateSampledCall({ "sum", {}, "sum" + arguments }, units);
    const Value count = sum ? evaluateSampledCall({ "count", {}, "count" + arguments }, units) : nullptr;
    Value average = count ? combineSeries(*sum, *count, vectorDivide) : nullptr;
    if (average)
        average->addVector("unitsy", unitsVector(unitsText(units)));
    return average;
}

Value PKAthleteExpressionParser::evaluateSampledCall(const Call& call, const PKDataFrame& units)
{
    if (equalsIgnoreCase(call.name, "avg") && units.findVector("x"))
        return averageOfAllSamples(call, units);
    const Workouts workouts = selectedWorkouts(_athlete->workouts(), _rangeItem);
    std::vector<PackedFrame> results;
    std::string error;
    if (!SampledResults(*_athlete, withVariables(call.source)).evaluate(workouts, thread(), results, error)) {
        if (!error.empty())
            fail(error);
        return nullptr;
    }

    auto answer = std::make_unique<PKDataFrame>();
    answer->addVector("unitsy", unitsVector(unitsText(units)));
    const bool isCurve = call.arguments.size() == 1
        && (equalsIgnoreCase(call.name, "meanmax") || equalsIgnoreCase(call.name, "meanmaxgaps"));
    std::string unitsX = unitsText(units, "unitsx");
    if (isCurve) {
        combineCurves(workouts, results, wantsLinks(), *answer);
    } else if (units.findVector("x")) {
        combineBins(call.name, results, *answer);
    } else {
        listByDate(workouts, results, wantsLinks(), *answer);
        unitsX = _athlete->unitsForVariable(Attribute::date).key();
    }
    answer->addVector("unitsx", unitsVector(unitsX));
    return answer;
}
