/*
 * Fits a power-duration model to the best efforts of the days up to a date and derives levels from
 * it. Results are kept by day, together with a stamp that is read before the efforts are collected
 * and compared again afterwards. divideModel first lets the base class lay out all rows from the
 * threshold, then gives the four highest their durations and whatever bounds the scheme leaves
 * out.
 */
#include "metrics/PKVantrelOptimizedPowerLevels.h"

#include "core/documents/PKRangeItemBase.h"
#include "core/objects/PKThread.h"
#include "expression/PKAthleteDocumentBase.h"
#include "metrics/builtins/powerDurationArguments.h"
#include "metrics/PKLevelsByDay.h"

namespace {
// The duration, from one second to the longest, at which a falling value becomes 0.
template <class Function> double findZero(double longest, Function value)
{
    // Bisects over the logarithm of time, with positive values expected at the short end. Without
    // a change of sign the search closes in on one of the ends.
    double shorter = 1;
    double longer = longest;
    auto middle = [&] { return std::pow(10, (std::log10(longer) + std::log10(shorter)) / 2); };
    double seconds = middle();
    double there = value(seconds);
    while (std::fabs(there) > 0.0001 && longer - shorter > 0.5) {
        (there > 0 ? shorter : longer) = seconds;
        seconds = middle();
        there = value(seconds);
    }
    return seconds;
}

// Null after an error.
PKExpressionValue bestEfforts(PKAthleteDocumentBase& athlete, const PKDate& date, PKThread* thread)
{
    if (!expressionHooks().makeAthleteParser)
        return nullptr;
    // The day itself counts: day 100 gives days 11 to 100, which are 90. Early dates are cut off
    // at day 0 and get a shorter range.
    const double first
        = std::max(double(date.dayNumber()) + 1 - PKVantrelOptimizedPowerLevels::daysOfBestEfforts, 0.0);
    const auto range = athlete.makeRange(first, date.dayNumber() + 1 - first);
    return expressionHooks().makeAthleteParser(thread)->evaluate("meanmax(bikepower)", &athlete, range.get(),
        { std::string(Sport::roadBike), std::string(Sport::mountainBike) });
}
} // namespace

void PKVantrelOptimizedPowerLevels::buildLevels(
    PKAthleteDocumentBase& athlete, const PKDate& date, PKThread* thread)
{
    // Set before the early return below, since levels taken from the store need units for their
    // text as well.
    _units = &units(&athlete);
    _levels.clear();
    const uint64_t stamp = athlete.levelsStamp(date);
    if (const auto known = athlete.levelsByDay().find(date, stamp)) {
        _levels = *known;
        return;
    }
    const PKExpressionValue curve = bestEfforts(athlete, date, thread);
    // Leaves no levels and keeps nothing, so that the next call tries again.
    if (!curve || (thread && thread->shouldQuit()))
        return;
    // Without a model the levels stay empty, and that empty answer is kept too, which saves
    // repeating the search while the stamp holds.
    if (curve->findVector("x") && curve->findVector("y"))
        if (const PKFittedPowerDuration model = modelOf(*curve))
            divideModel(*model);
    // Levels are not kept when a ride has come or gone meanwhile: nobody knows whether the efforts count it.
    if (athlete.levelsStamp(date) == stamp)
        athlete.levelsByDay().keep(date, stamp, std::make_shared<std::vector<PKTrainingLevel>>(_levels));
}

void PKVantrelOptimizedPowerLevels::divideModel(const PKPowerDuration& model)
{
    // Must come first: it creates the rows that the loop below changes. The scheme needs at least
    // four.
    divideThreshold(model.ftp);

    // After this time half of the reserve is spent, after three times as long seven eighths. A
    // tau1 of 20 gives about 14 and 42 seconds.
    const double halfLife = model.tau1 * std::log(2);
    // Where the aerobic part reaches 63.2 per cent of the power. The difference is taken this way
    // round because findZero expects a falling value.
    const double mostlyAerobic = findZero(model.dmax,
        [&](double seconds) { return 0.632 - model.aerobicPower(seconds) / model.modelPower(seconds); });
    const double nearThreshold
        = findZero(model.dmax, [&](double seconds) { return model.modelPower(seconds) - 1.05 * model.ftp; });
    double shorter = 1;
    double higherBound = missingValue;
    size_t index = 0;
    for (double seconds : { halfLife, 3 * halfLife, mostlyAerobic, nearThreshold }) {
        PKTrainingLevel& level = _levels[index++];
        level.fromDuration = seconds;
        level.toDuration = shorter;
        level.to = higherBound;
        // A bound that is a share of the threshold stands; others take the model's power.
        // Fractions are left missing, so levelsText shows no percentage for them.
        if (isMissingValue(level.from))
            level.from = model.modelPower(seconds);
        shorter = seconds;
        higherBound = level.from;
    }
}
