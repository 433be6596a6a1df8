#include "athlete/document/PKAthleteDocument.h"
#include "core/channelTables.h"
#include "core/units/parseEntry.h"
#include "panels/workoutpage/PKWorkoutSettingsPage.h"

// The field is empty unless a value was entered for this very day; its hint is the value that holds.
void PKWorkoutSettingsPage::showMetricRow(const PKAthleteMetric& metric)
{
    if (!athlete())
        return;
    const PKUnits& units = _workout->unitsForVariable(metric.key);
    const PKDate day = _workout->startDateTime().date;
    showValue(metric.key, athlete()->datedValue(metric.key, day, true), units);
    showHint(metric.key, athlete()->datedValue(metric.key, day), units);
    setTextForName(std::string(metric.key) + "units", units.label());
}

bool PKWorkoutSettingsPage::handleMetricAction(
    const PKAthleteMetric& metric, std::string_view sender, std::string_view action)
{
    if (sender != metric.key || action != "completed")
        return false;
    if (athlete())
        storeMetric(metric);
    return true;
}

void PKWorkoutSettingsPage::storeMetric(const PKAthleteMetric& metric)
{
    const PKUnits& units = _workout->unitsForVariable(metric.key);
    const PKDate day = _workout->startDateTime().date;
    const double stored = athlete()->datedValue(metric.key, day, true);
    const std::string text = textForName(metric.key);
    const std::optional<double> value = parseEntry(units, text);
    if (!value || *value == stored || text == units.formatDisplay(stored))
        return;

    if (metric.admits(*value))
        athlete()->setDatedValue(*value, metric.key, day);
    else if (isMissingValue(*value) && day != baseValueDay())
        athlete()->removeDatedValue(metric.key, day);
    _workout->setModified(true);
    _workout->startUpdateDocument();
    // Counts the value for her other workouts, too, and saves it. The athlete's update that follows from the
    // workout's save is not enough: it waits for the end of a sync.
    athlete()->startUpdateDocument();
}

std::string PKWorkoutSettingsPage::schemeSettingKey() const
{
    return formatString("%s|zones|%s", athlete()->relativeDirectory(), sportGroup(_workout->sportType()));
}

void PKWorkoutSettingsPage::setLevelsVisible(bool visible)
{
    if (athlete())
        setViewSetting("zonesgroup", athlete()->relativeDirectory() + "|visible", visible ? "1" : "0");
    PKDetailsPage::setLevelsVisible(visible);
}
