#include "core/app/PKNotices.h"
#include "core/text/text.h"
#include "core/units/parseEntry.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"
#include "widgets/entries/PKTextFieldWidget.h"

#include <algorithm>

namespace {
// One line of the page: "ptss", "ctss" and "tssunits".
struct TotalRow {
    std::string_view metric;
    double PKWorkoutTotals::*value;
    double highest; // in stored units
    bool isRounded;
    int shownPrecision = ownPrecision;

    std::string plannedField() const { return 'p' + std::string(metric); }
    std::string completedField() const { return 'c' + std::string(metric); }
};

// In the order of the page's Total.
constexpr TotalRow totalRows[] = {
    { Metric::tss, &PKWorkoutTotals::stress, 5000, true },
    { Metric::duration, &PKWorkoutTotals::duration, 359999, true, 0 }, // in whole seconds, as in the lists
    { Metric::distance, &PKWorkoutTotals::distance, 9999, false },
    { Metric::work, &PKWorkoutTotals::work, 99999000, true },
};

// A total as recorded, whatever the user has typed in its place. Only the stress follows the typed distance,
// as in the lists.
double recordedTotal(const PKWorkoutDocument& workout, std::string_view metric)
{
    const auto all = workout.entireRange();
    if (!all || isMissingValue(all->start()))
        return missingValue;
    if (metric != Metric::tss)
        return all->metricValue(metric);
    PKWorkoutRangeItem corrected(*all);
    if (const double typed = workout.completedTotals().distance; !isMissingValue(typed))
        corrected.setMetricValue(Metric::distance, typed);
    return rangeTrainingStressScore(corrected, workout.sportType(), workout.thresholdPower(),
        workout.thresholdPace(), workout.thresholdSwimPace(), missingValue);
}

// The kilometres from which on a number without a unit means metres, in which swimmers and rowers think
double fewestMetres(std::string_view sport)
{
    return sport == Sport::swim ? 100 : sport == Sport::row ? 500 : missingValue;
}

// Nobody covers thousands of kilometres or miles: on an Italian keypad "42.195" means a marathon.
std::optional<double> longDistance(const PKUnits& units, std::string_view text)
{
    return parseEntry(units, withOwnDecimalMark(text));
}

// The kilometres of "1500 m" or "26.2 miles", whatever the units of the field; nothing without a unit.
std::optional<double> distanceWithUnits(std::string_view sport, std::string_view text)
{
    static const std::pair<double, std::vector<std::string_view>> unitsInKilometre[] = {
        { 1, { "km", "kms", "k", "kilometer", "kilometers", "kilometre", "kilometres" } },
        { 0.621371, { "mi", "mile", "miles" } },
        { 1000, { "m", "meter", "meters", "metre", "metres" } },
        { 1093.613, { "yd", "yds", "yard", "yards" } },
    };
    const double shortest = sport == Sport::swim ? 0.025 : 0.4; // "200 m" may mean miles, but not in a pool
    const size_t end = text.find_last_of("0123456789") + 1;
    if (end == 0) // "km" alone is no empty entry
        return std::nullopt;
    const std::string_view number = text.substr(0, end);
    const std::string name = toLowerCase(trimmedText(text.substr(end)));
    for (const auto& [count, names] : unitsInKilometre)
        if (std::ranges::find(names, name) != names.end()) {
            const PKUnits units({}, 0, {}, count);
            const auto kilometres = count > 1 ? parseEntry(units, number) : longDistance(units, number);
            return name != "m" || kilometres >= shortest ? kilometres : std::nullopt;
        }
    return std::nullopt;
}

std::optional<double> typedDistance(const PKUnits& units, std::string_view sport, std::string_view text)
{
    if (const auto kilometres = distanceWithUnits(sport, text))
        return kilometres;
    const std::optional<double> value = parseEntry(units, text);
    if (value && !isMissingValue(*value) && *value >= fewestMetres(sport))
        return units.toDisplay(*value) / 1000;
    return longDistance(units, text);
}

// In stored units, within its limits.
std::optional<double> typedTotal(
    const TotalRow& row, const PKUnits& units, std::string_view sport, std::string_view text)
{
    const std::optional<double> value
        = row.metric == Metric::distance ? typedDistance(units, sport, text) : parseEntry(units, text);
    if (!value || isMissingValue(*value))
        return value;
    return std::clamp(row.isRounded ? units.roundToPrecision(*value) : *value, 0.0, row.highest);
}

std::string fieldText(double value, const PKUnits& units, int precision = ownPrecision)
{
    return isMissingValue(value) ? std::string() : units.formatDisplay(value, precision);
}
} // namespace

void PKWorkoutSettingsPage::showValue(
    std::string_view name, double value, const PKUnits& units, int precision)
{
    refillText(name, fieldText(value, units, precision));
}

void PKWorkoutSettingsPage::showHint(std::string_view name, double value, const PKUnits& units, int precision)
{
    widgetNamed<PKTextFieldWidget>(name).nativeWidget()->setPlaceholder(fieldText(value, units, precision));
}

void PKWorkoutSettingsPage::showTotals(const PKWorkoutFields& fields)
{
    for (const TotalRow& row : totalRows) {
        const PKUnits& units = _workout->unitsForVariable(row.metric);
        showValue(row.plannedField(), fields.planned.*row.value, units, row.shownPrecision);
        showValue(row.completedField(), fields.completed.*row.value, units, row.shownPrecision);
    }
}

void PKWorkoutSettingsPage::showTotalHints()
{
    for (const TotalRow& row : totalRows) {
        const PKUnits& units = _workout->unitsForVariable(row.metric);
        showHint(row.completedField(), recordedTotal(*_workout, row.metric), units, row.shownPrecision);
        setTextForName(std::string(row.metric) + "units", units.label());
    }
}

void PKWorkoutSettingsPage::storeTotal(Total total, PKWorkoutTotals PKWorkoutFields::*totals)
{
    const TotalRow& row = totalRows[size_t(total)];
    const bool isCompleted = totals == &PKWorkoutFields::completed;
    const PKUnits& units = _workout->unitsForVariable(row.metric);
    const std::string text = textForName(isCompleted ? row.completedField() : row.plannedField());
    const std::optional<double> value = typedTotal(row, units, _workout->sportType(), text);
    const double stored = _workout->fields().*totals.*row.value;
    if (!value || *value == stored || text == fieldText(stored, units, row.shownPrecision))
        return;

    _workout->editFields([&](PKWorkoutFields& fields) { fields.*totals.*row.value = *value; });
    if (isCompleted) {
        _workout->addEntireWorkoutRange(); // without samples it takes its values from these
        PKApp::current()->postNotice(
            Notice::rangesChanged); // not at once: a pane that closes ends the edit, too
    }
    _workout->startUpdateDocument();
}
