/*
 * Adds two exponentially weighted averages to the expression language: one over the samples of any
 * series, one over the daily stress of an athlete. Each value depends on those before it, so both
 * are computed over everything they are given, or over all workouts, and only then cut to the
 * range of the parser. When only units are wanted, both answer with empty vectors that still carry
 * their units, after the checks that need no data.
 */
#include "core/documents/PKRangeItemBase.h"
#include "expression/builtins.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/builtins/builtinArguments.h"
#include "metrics/trainingLoad.h"

namespace {
using P = PKExpressionParser;

// How long the load is shown after the last workout, as it fades.
constexpr double daysAfterLastWorkout = 90;

// Units count as present only as a single text. A vector with several entries or with numbers is
// treated like a missing one.
bool hasUnits(const PKDataFrame& series, std::string_view channel)
{
    const PKVector* units = series.findVector(channel);
    return units && units->count() == 1 && units->isText();
}

// Cuts the result back to the range asked for. It covers the whole history, as every day depends on all days
// before it.
PKDataFrame cutToRange(const P& parser, PKDataFrame whole, std::string_view unitsX)
{
    // Times of day are cut with interpolation at the borders, dates by whole keys. Without a
    // range, or with other units on x, the series goes back uncut.
    const PKRangeItemBase* range = parser.rangeItem();
    std::optional<PKDataFrame> part;
    if (range && unitsX == UnitsKey::hhmmss)
        part = whole.sliceByKeyInterpolated(range->start(), range->length(), "x");
    else if (range && unitsX == UnitsKey::date)
        part = whole.sliceByKeyRange(range->start(), range->length(), "x");
    return part ? std::move(*part) : std::move(whole);
}

constexpr Builtin trainingLoadTable[] = {
    { "ewma", two(&P::ewma), argumentUnits, "Exponentially weighted moving average over a number of samples",
        "ewma(power, 30)", { .wholeHistory = true } },
    { "tl", two(&P::tl), derivedUnits,
        "Training load: the exponential average of the daily stress over a number of days", "tl(tss, 42)",
        { .wholeHistory = true } },
};
} // namespace
constinit const std::span<const Builtin> trainingLoadBuiltins = trainingLoadTable;

PKExpressionValue PKExpressionParser::tl(const PKDataFrame& stress, const PKDataFrame& constant)
{
    constexpr std::string_view wrongLevel = "The tl function only works at the athlete level.";
    // Null for a document of another kind. That is accepted when only units are asked for, as
    // these don't depend on the athlete.
    const bool isOfAthlete = dynamic_cast<PKAthleteDocumentBase*>(_document);
    if (!isOfAthlete && !_unitsOnly)
        return fail(wrongLevel);
    if (!_rangeItem)
        return fail("Range is required.");
    if (!isNonZeroNumber(*this, constant))
        return fail("Training load constant must be non-zero.");
    const PKVector* x = stress.findVector("x");
    if (!x)
        return fail(isOfAthlete ? "Missing X value with date." : wrongLevel);
    const PKVector* y = stress.findVector("y");
    if (!y)
        return fail("Missing Y value with TSS.");

    // Empty and filled results both pass through here, so they carry the same units.
    auto makeResult = [&](PKDataFrame frame) {
        frame.addVector(
            "unitsy", unitsVector(unitsOfVariable(*this, AthleteSeries::tl, UnitsKey::tssperday)));
        frame.addVector("unitsx", unitsVector(unitsOfVariable(*this, Attribute::date, UnitsKey::date)));
        return std::make_unique<PKDataFrame>(std::move(frame));
    };
    PKDataFrame days;
    // The negated comparison also catches a length that is NaN, which "<= 0" would let through.
    if (_unitsOnly || !(_rangeItem->length() > 0) || x->isEmpty()) {
        days.addEmptyVector("y");
        days.addEmptyVector("x");
        return makeResult(std::move(days));
    }
    // The average has to start at the first workout, not at the first day shown, or the load built
    // up earlier would be lost.
    const auto everything = _document->findRange(RangeId::all);
    if (!everything)
        return fail("Missing All Workouts range.");
    if (isMissingValue(everything->start()) || isMissingValue(everything->length()))
        return fail("Unable to determine date range.");
    const unsigned firstDay = roundToUnsigned(everything->start());
    // A history of 100 days gives 190 days, so the load can be followed while it fades.
    const double dayCount = roundToUnsigned(everything->length()) + daysAfterLastWorkout;
    // Checked before anything is allocated, since the number of days sets the size of the vectors.
    if (firstDay > lastDayNumber || dayCount > lastDayNumber + daysAfterLastWorkout)
        return fail("The workouts must lie between 1901 and 2099.");

    std::vector<double> loads
        = dailyTrainingLoad(x->values(), y->values(), firstDay, uint32_t(dayCount), singleNumber(constant));
    // The end is inclusive, hence the -1: 190 days from day 1000 run up to day 1189.
    days.addVector("x", PKVector::makeRange(firstDay, firstDay + dayCount - 1, 1));
    days.addVector("y", PKVector(std::move(loads)));
    // The first day of the range counts whole: its load belongs to the day, at whatever hour the range
    // begins.
    const double first = std::floor(_rangeItem->start());
    // Taken from the unrounded start, so that rounding down moves only the beginning. A range from
    // 100.5 of length 2 is cut from 100 to 102.5.
    const double end = _rangeItem->start() + _rangeItem->length();
    return makeResult(*days.sliceByKeyRange(first, end - first, "x"));
}

PKExpressionValue PKExpressionParser::ewma(const PKDataFrame& series, const PKDataFrame& constant)
{
    if (!isNonZeroNumber(*this, constant))
        return fail("Constant must be non-zero.");
    const PKVector* x = series.findVector("x");
    const PKVector* y = series.findVector("y");
    if (!y || !hasUnits(series, "unitsy"))
        return fail("Missing Y units.");
    if (x && !hasUnits(series, "unitsx"))
        return fail("Missing X units.");
    const std::string unitsX = unitsText(series, "unitsx");

    PKDataFrame averages;
    if (_unitsOnly || !x || x->isEmpty()) {
        averages.addEmptyVector("y");
        if (x)
            averages.addEmptyVector("x");
    } else {
        // With a constant of 30 each sample moves the average by a thirtieth of its distance: from
        // 100, a value of 130 leads to 101.
        const double share = 1 / singleNumber(constant);
        const std::vector<double> values = y->values();
        std::vector<double> positions = x->values();
        // Values and positions must be of equal length, as both are shortened by the same count
        // below.
        positions.resize(values.size(), missingValue);
        // Continues from the value before the first sample. If that is missing, the first value
        // present becomes the average as it is.
        double average = y->previousValue();
        std::vector<double> result;
        for (double value : values) {
            // A missing sample leaves the average unchanged but still gets an entry, so gaps in
            // the middle are bridged.
            if (!isMissingValue(value))
                average = isMissingValue(average) ? value : average + (value - average) * share;
            if (!isMissingValue(average))
                result.push_back(average);
        }
        // Samples in front of the first value have no average, and the first average begins where they end.
        const size_t without = values.size() - result.size();
        // For two missing samples followed by 200 and 210, two positions are dropped and the
        // second of them becomes the beginning.
        const double begin = without ? positions[without - 1] : x->previousValue();
        positions.erase(positions.begin(), positions.begin() + ptrdiff_t(without));
        averages.addVector("y", PKVector(std::move(result)));
        averages.addVector("x", PKVector(std::move(positions), begin));
        averages = cutToRange(*this, std::move(averages), unitsX);
    }
    averages.addVector("unitsy", *series.findVector("unitsy"));
    if (x)
        averages.addVector("unitsx", *series.findVector("unitsx"));
    return std::make_unique<PKDataFrame>(std::move(averages));
}
